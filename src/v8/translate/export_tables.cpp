/*
 * Fills the tables, header and groups of a V8 file from the symbol tables, dictionaries and header
 * variables of a drawing. exportTablesToV8 runs its steps in a fixed order and hands the drawing
 * and file to the local ones, while the other entry points fetch both through an MsV8Conversion of
 * their own. The steps share the file's map between drawing ids and element ids: early ones enter
 * records there, and later ones look up the current layer or text style in it. The first failing
 * status ends a run, and nothing here takes back what was written before it.
 */
#include "v8/translate/export_tables.h"

#include "common/drawing/host_xdata.h"
#include "common/drawing/readout.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/name_maps.h"
#include "core/values/colors.h"
#include "platform/dgn/file/model.h"
#include "platform/host/database/db_layout.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/element/acs.h"
#include "v8/element/named_group.h"
#include "v8/file/colors.h"
#include "v8/file/dictionary.h"
#include "v8/file/file_header.h"
#include "v8/file/known_design.h"
#include "v8/tables/level.h"
#include "v8/tables/mline_style.h"
#include "v8/tables/reg_app.h"
#include "v8/text/text_style.h"
#include "v8/translate/conversion.h"
#include "v8/translate/table_entries.h"
#include "v8/translate/view_steps.h"

namespace {

Status exportRegAppsToV8(const KyDbDatabase& drawing, MsDatabase& file) {
  // The header takes over the new entry, so all later work goes through the plain pointer that it
  // returns.
  const auto add = [&](std::unique_ptr<MsRegApp> made) { return file.getRegAppHeader()->addRegApp(std::move(made)); };
  const Status status = forEachRecord<KyDbRegAppTable, KyDbRegAppTableRecord>(drawing, [&](const auto& record) {
    MsRegApp* application = nullptr;
    return exportRecord(record, file, add, application);
  });
  if (failed(status)) return status;
  // Two fixed applications follow those of the drawing. A null from add skips the registration of
  // that name without failing the export.
  for (const wchar_t* own : {kDgnApplication, kAnonymousApplication}) {
    if (MsRegApp* application = add(std::make_unique<MsRegApp>(own))) file.registerElement(*application);
  }
  return Status::Ok;
}

Status exportTextStylesToV8(const KyDbDatabase& drawing, MsDatabase& file) {
  const auto add = [&](std::unique_ptr<MsTextStyle> made) {
    return file.getTextStyleHeader()->addStyle(std::move(made));
  };
  return forEachRecord<KyDbTextStyleTable, KyDbTextStyleTableRecord>(drawing, [&](const auto& record) {
    // Records that belong to an external reference are passed over, and Ok lets the walk go on.
    if (record.isDependent()) return Status::Ok;
    MsTextStyle* style = nullptr;
    // Ok with a null style means that there is nothing to tie to the record; returning here keeps
    // the lines below from using the null pointer.
    if (Status status = exportRecord(record, file, add, style); failed(status) || !style) return status;
    file.setDwgIdForElement(style->getElementId(), record.objectId());
    (void)style->resolveDependencies();  // it serves its texts without its extended data too
    return Status::Ok;
  });
}

Status exportMLineStylesToV8(const KyDbDatabase& drawing, MsDatabase& file) {
  // Multiline styles are in a dictionary and not in a symbol table, so the entries are walked here
  // instead of through forEachRecord.
  const KyDbOpened<KyDbDictionary> dictionary(drawing.mlineStyleDictionaryId(), OpenMode::Read);
  if (!dictionary) return dictionary.status();
  const auto add = [&table = *file.getMLineStyleHeader()](std::unique_ptr<MsMLineStyle> made) {
    // A name that the table already has gives back the present style, and the new one is destroyed
    // with its unique_ptr. The table therefore gets no second style of that name from here.
    MsMLineStyle* present = table.findByName(made->getName());
    return present ? present : table.addStyle(std::move(made));
  };
  for (const KyDbDictionary::Entry& entry : dictionary->entries()) {
    const KyDbOpened<KyDbMlineStyle> record(entry.id, OpenMode::Read);
    // An entry of another class ends the export as a missing object; exportGroupsToV8 skips such
    // entries instead.
    if (!record) return record.status() == Status::OtherClass ? Status::MissingObject : record.status();
    MsMLineStyle* style = nullptr;
    if (Status status = exportRecord(*record, file, add, style); failed(status)) return status;
    // The current style is recognised by its id, not its name. The others are left as they are,
    // not switched off.
    if (style && entry.id == drawing.cmlstyleID()) style->setActive(true);
  }
  return Status::Ok;
}

Status exportDimStylesToV8(const KyDbDatabase& drawing, MsDatabase& file) {
  const auto add = [&table = file.getDimStyleHeader()->getTable()](std::unique_ptr<MsDimStyle> made) {
    return table.addEntry(std::move(made));
  };
  return forEachRecord<KyDbDimStyleTable, KyDbDimStyleTableRecord>(drawing, [&](const auto& record) {
    if (record.isDependent()) return Status::Ok;
    MsDimStyle* style = nullptr;
    const Status status = exportRecord(record, file, add, style);
    // The mark is set before the status goes back, and a style that was not made is simply not
    // marked.
    if (style && record.objectId() == drawing.dimstyle()) style->isActiveStyle = true;
    return status;
  });
}

Status exportPointDisplay(const KyDbDatabase& drawing, MsDatabase& file) {
  // How points look is a setting of the whole drawing; here it becomes a shared cell definition,
  // in 3D when the active model is 3D.
  auto made = std::make_unique<MsSharedCellDef>(file.getActiveModel()->getSettings()->is3D());
  // Taken before the move below: moving a unique_ptr hands over ownership but leaves the object
  // where it is, so the reference still serves for the dictionary model.
  MsSharedCellDef& definition = *made;
  const Status built = definition.buildPointDisplay(static_cast<std::uint16_t>(drawing.pdmode()), drawing.pdsize());
  if (failed(built)) return built;
  // The definition has to be in the dictionary before it goes into the dictionary model, and a
  // failure here leaves out that second step.
  if (Status status = file.getDictionary().addSharedCellDef(std::move(made)); failed(status)) return status;
  return file.getDictionary().addToDictionaryModel(definition);
}

Status exportHeaderVariablesToV8(const KyDbDatabase& drawing, MsDatabase& file) {
  MsDgnFileHeader& header = *file.getFileHeader();
  header.setTcbFlagBit6();
  header.setLineStyleScale(drawing.ltscale());
  header.setPaperSpaceLineStyleScale(drawing.psltscale());
  header.setActiveLineStyleScale(drawing.celtscale());
  // The scale counts only together with this switch: importHeaderVariables reads it back only when
  // the switch is on.
  header.setActiveLineStyleScaleOn(true);
  MsActiveSettings active;
  // Looks up the current layer and linetype among what was exported, so this has to come after the
  // linetypes and layers.
  if (Status status = findActiveSettings(active); failed(status)) return status;
  // An empty level or line style leaves the header's own value in place, whereas weight and colour
  // are written whenever the lookup succeeds.
  if (active.levelId) header.setActiveLevel(*active.levelId);
  if (active.lineStyle) header.setActiveLineStyle(*active.lineStyle);
  header.setActiveWeight(active.weight);
  header.setActiveColor(active.color);
  return exportPointDisplay(drawing, file);
}

Status exportViewports(std::span<const MsLayoutModel> layouts) {
  for (const MsLayoutModel& one : layouts) {
    const KyDbOpened<KyDbLayout> layout(one.layout, OpenMode::Read);
    if (!layout) return layout.status();
    // Both viewport exports find their model by its name in the file, which need not be the name
    // of the layout.
    const KyString name = one.model->getName();
    // The layout's own flag decides, not its place in the list: model space brings its model
    // viewports, any other layout its sheet viewport.
    const Status status = layout->modelType() ? exportModelViewportsToV8(name) : exportSheetViewportToV8(*layout, name);
    if (failed(status)) return status;
  }
  return Status::Ok;
}

Status exportCoordinateSystems(const KyDbDatabase& drawing, MsDatabase& file) {
  return forEachRecord<KyDbUCSTable, KyDbUCSTableRecord>(drawing, [&](const auto& record) {
    auto system = MsElement::createForTableType(dgntype::kGroupData, dgntable::kCoordinateSystem);
    bool handled = false;
    // A record that is not handled is left out with Ok, and the element made for it is destroyed
    // on return.
    if (Status status = system->fromDwgEntity(&record, handled); failed(status) || !handled) return status;
    // After the move, system is empty, so the element id is read through the pointer that
    // addReference returns.
    file.setElementIdForDwgId(record.objectId(),
                              file.getActiveModel()->addReference(std::move(system))->getElementId());
    return Status::Ok;
  });
}

void exportReadout(const KyDbDatabase& drawing, MsDatabase& file) {
  constexpr int kFinestCommonPrecision = 6;  // the header has codes for finer ones, which dimensions lack
  MsDgnFileHeader& header = *file.getFileHeader();
  // When the angle format has no counterpart, the header keeps its angle precision and mode, and
  // only the linear readout is written.
  if (const auto angles = convertAngleFormatDwg2Dgn({drawing.aunits(), drawing.auprec()})) {
    // Up to 6 places the converted precision is taken; above that the code is the number of places
    // plus one, so 8 places give 9.
    const int precision = drawing.auprec() > kFinestCommonPrecision ? drawing.auprec() + 1 : angles->precision;
    header.setAnglePrecision(static_cast<std::uint16_t>(precision));
    header.setAngleMode(static_cast<std::uint16_t>(angles->mode));
  }
  header.setReadoutPrecision(linearReadoutOf(drawing, file.getActiveModel()->getSettings()));
}

}  // namespace

Status findActiveSettings(MsActiveSettings& settings) {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  const KyDbDatabase& drawing = *conversion.drawing;
  std::uint64_t id = 0;
  // The way goes from the layer's id to the element id and from there to the level. If either
  // lookup finds nothing, levelId stays empty, and that is no failure.
  if (conversion.file->findElementIdForDwgId(drawing.clayer(), id)) {
    if (const MsLevel* level = conversion.file->getLevelHeader()->findByEntryId(id))
      settings.levelId = level->getLevelId();
  }
  settings.lineStyle = conversion.file->getLineStyleForLinetype(drawing.celtype());
  // A weight that cannot be converted ends the lookup here, so the colour keeps the value that the
  // caller gave it.
  if (Status status = convertLineWeightDwg2Dgn(drawing.celweight(), settings.weight); failed(status)) return status;
  return convertColorDwg2Dgn(drawing.cecolor(), settings.color);
}

namespace {

// True colours need no place in the table, but for white, which is the foreground's too.
std::vector<MsNumberedColor> numberedColors(const KyDbDatabase& drawing) {
  std::vector<MsNumberedColor> colors = findUsedColors(drawing);
  constexpr MsRgb kWhite{255, 255, 255};
  // Number 0 marks a colour without a place of its own: 0 with (255, 0, 0) is dropped, 0 with
  // (255, 255, 255) stays, and 5 stays whatever its RGB value is.
  std::erase_if(colors, [&](const MsNumberedColor& color) { return color.number == 0 && color.rgb != kWhite; });
  return colors;
}

}  // namespace

Status exportTablesToV8(std::span<const MsLayoutModel> layouts) {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  KyDbDatabase& drawing = *conversion.drawing;
  MsDatabase& file = *conversion.file;
  // The first layout is used without another check just below, and the header by later steps, so
  // both are required before anything is changed.
  if (layouts.empty() || !file.getFileHeader()) return Status::NotADesignFile;
  // Comes before the steps that ask the file for its active model, such as the point display, the
  // coordinate systems and the readout.
  MsTransContext::current()->activateModel(layouts.front().model);
  MsFileColorTable& colors = file.getDictionary().getColorTable();
  // The colour table is emptied and filled with the drawing's colours before the first table entry
  // is converted.
  colors.reset();
  colors.makeRoomFor(numberedColors(drawing));

  if (Status status = exportRegAppsToV8(drawing, file); failed(status)) return status;
  if (Status status = exportTextStylesToV8(drawing, file); failed(status)) return status;
  if (Status status = exportLinetypesToV8(); failed(status)) return status;
  if (Status status = exportLayersToV8(); failed(status)) return status;
  if (Status status = exportMLineStylesToV8(drawing, file); failed(status)) return status;
  if (Status status = exportDimStylesToV8(drawing, file); failed(status)) return status;
  // Needs the ids of the layers and linetypes that the steps above have entered.
  if (Status status = exportHeaderVariablesToV8(drawing, file); failed(status)) return status;
  if (Status status = exportViewsToV8(); failed(status)) return status;
  // Summary information that cannot be read is left out, and the export goes on.
  if (KyDbSummaryInfo info; succeeded(kydbGetSummaryInfo(&drawing, info))) file.copySummaryInfo(info);
  recordCurrentFileSymbols();
  if (Status status = exportViewports(layouts); failed(status)) return status;
  if (Status status = exportCoordinateSystems(drawing, file); failed(status)) return status;
  exportReadout(drawing, file);
  return Status::Ok;
}

void exportActiveTextStyle() {
  const MsV8Conversion conversion;
  std::uint64_t id = 0;
  // Without a context, or when the current style was not exported, the header keeps the text style
  // that it has.
  if (!conversion || !conversion.file->findElementIdForDwgId(conversion.drawing->textstyle(), id)) return;
  if (const MsTextStyle* style = conversion.file->getTextStyleHeader()->findByEntryId(id)) {
    // Two ids are at work: the style is found by the 64-bit element id from the map, but the
    // header takes the style's own id, cut to 32 bits.
    conversion.file->getFileHeader()->setActiveTextStyleId(static_cast<std::uint32_t>(style->getDgnElementId()));
  }
}

namespace {

const MsModel& modelOfGroup(const KyDbGroup& group, std::span<const MsLayoutModel> layouts) {
  // Only the first member decides: if it lies in the block of the second layout, the whole group
  // goes there, wherever the other members are.
  const std::vector<KyDbObjectId> members = group.members();
  const KyDbOpened<KyDbObject> first(members.empty() ? KyDbObjectId() : members.front(), OpenMode::Read);
  const auto found = std::ranges::find(layouts, first ? first->ownerId() : KyDbObjectId(), &MsLayoutModel::block);
  // Without a match, as for a first member nested in some other block, the first layout's model is
  // taken. The list must not be empty, which exportGroupsToV8 checks.
  return *(found == layouts.end() ? layouts.front() : *found).model;
}

}  // namespace

Status exportGroupsToV8(std::span<const MsLayoutModel> layouts) {
  const MsV8Conversion conversion;
  if (!conversion || layouts.empty()) return Status::InvalidInput;
  const KyDbOpened<KyDbDictionary> dictionary(conversion.drawing->groupDictionaryId(), OpenMode::Read);
  if (!dictionary) return dictionary.status();
  for (const KyDbDictionary::Entry& entry : dictionary->entries()) {
    const KyDbOpened<KyDbGroup> group(entry.id, OpenMode::Read);
    // An entry of another class is no group and is skipped, while a group that cannot be opened
    // ends the export.
    if (group.status() == Status::OtherClass) continue;
    if (!group) return group.status();
    auto made = std::make_unique<MsNamedGroupHeader>();
    bool handled = false;
    if (Status status = made->fromDwgEntity(group.get(), handled); failed(status)) return status;
    if (!handled) continue;
    // The model is set while the header is still owned here; the next line gives it to the
    // dictionary, and the returned pointer serves for the id.
    made->setModel(modelOfGroup(*group, layouts));
    MsNamedGroupHeader* header = conversion.file->getDictionary().addNamedGroup(std::move(made));
    conversion.file->setElementIdForDwgId(entry.id, header->getElementId());
  }
  // Saving waits until every group is in the dictionary and then goes through the models one by
  // one.
  for (const MsLayoutModel& layout : layouts) conversion.file->getDictionary().saveNamedGroups(*layout.model);
  return Status::Ok;
}
