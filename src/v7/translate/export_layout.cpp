// The export of one layout: settings and tables, then its entities in drawing order.
#include "common/blocks/cell_contents.h"
#include "common/drawing/entity_export.h"
#include "common/drawing/entity_order.h"
#include "common/drawing/readout.h"
#include "common/drawing/symbol_tables.h"
#include "core/geometry/block_extents.h"
#include "core/session/losses.h"
#include "core/session/placement_note.h"
#include "core/session/trans_context.h"
#include "core/values/formats.h"
#include "core/values/placement.h"
#include "core/values/user_mapping.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/application.h"
#include "v7/element/dash_scales.h"
#include "v7/element/factories.h"
#include "v7/file/known_design.h"
#include "v7/translate/export.h"
#include "v7/translate/export_attributes.h"
#include "v7/translate/export_order.h"

namespace {

// Version 7 files get no groups from here, so each group with members is told as a loss by its
// name. An empty one is passed over, since nothing goes missing with it.
void recordLostGroups(const KyDbDatabase& drawing) {
  const KyDbOpened<KyDbDictionary> groups(drawing.groupDictionaryId(), OpenMode::Read);
  if (!groups) return;  // an old drawing without any
  for (const KyDbDictionary::Entry& entry : groups->entries()) {
    const KyDbOpened<KyDbGroup> group(entry.id, OpenMode::Read);
    if (group && !group->members().empty()) recordLoss(MsLoss::Group, entry.name);
  }
}

// Dashes take their length from it.
void setRange(const KyDbLayout& layout, MsV7ModelSettings& settings) {
  // Model space takes the extents that the drawing stores, while those of a sheet are computed
  // from its block. A sheet without extents leaves the range in the settings as it was.
  const KyDbDatabase& drawing = *layout.database();
  if (layout.modelType()) return settings.setRange(drawing.extmin(), drawing.extmax());
  const KyDbOpened<KyDbBlockTableRecord> sheet(layout.blockRecord(), OpenMode::Read);
  const KyDbExtents extents = computeBlockExtents(sheet.get());
  if (!extents.isEmpty()) settings.setRange(extents.minPoint(), extents.maxPoint());
}

// The first table that fails ends the export of the layout. Groups belong to the whole drawing, so
// they are told with the model only and not again for each sheet.
Status exportTables(const KyDbLayout& layout) {
  const bool isModel = layout.modelType();
  if (isModel) recordLostGroups(*layout.database());
  if (Status status = exportLinetypesToV7(); failed(status)) return status;
  if (Status status = exportLayersToV7(isModel); failed(status)) return status;
  if (Status status = exportBlocksToV7(isModel); failed(status)) return status;
  if (Status status = exportViewsToV7(); failed(status)) return status;
  if (Status status = exportViewportsToV7(layout); failed(status)) return status;
  if (Status status = exportMLineStyleToV7(); failed(status)) return status;
  if (isModel) return exportUcsToV7();
  // Declared this late so that it covers only the last call; what the tables above lose on a sheet
  // is not silenced here.
  const MsToldLossesScope told;  // the design of model space holds what a sheet has no room for, or has told of it
  return exportUcsToV7();
}

// How the drawing shows angles and lengths.
void exportReadout(const KyDbDatabase& drawing, MsV7Database& file) {
  // An angle format without a counterpart leaves the header and the precision code alone, but the
  // linear readout is set in either case.
  if (const auto angles = convertV7AngleFormatDwg2Dgn({drawing.aunits(), drawing.auprec()})) {
    file.getFileHeader()->setAngleFormat(static_cast<std::uint8_t>(angles->mode));
    if (MsV7ApplicationTcb* settings = file.getApplicationTcb())
      settings->setAnglePrecisionCode(static_cast<std::uint8_t>(angles->precision));
  }
  file.getFileHeader()->setLinearReadout(linearReadoutOf(drawing, file.getActiveModel()->getSettings()));
}

// As the sheet is plotted: one on a layer that is not stays away, since version 7 plots all of them. A clip has its
// outline in the drawing.
std::unique_ptr<KyDbPolyline> frameOfView(const KyDbViewport& view) {
  const KyDbOpened<KyDbLayerTableRecord> layer(view.layer(), OpenMode::Read);
  // A layer that cannot be opened counts as not plotted, and DEFPOINTS is ruled out by its name
  // whatever its plot flag says.
  const bool isPlotted = layer && layer->isPlottable() && !layer->name().equalsNoCase(L"DEFPOINTS");
  if (!isPlotted || view.isClipEntityOn()) return nullptr;
  auto frame = std::make_unique<KyDbPolyline>();
  if (failed(frame->setPropertiesFrom(view))) return nullptr;
  frame->setElevation(view.centerPoint().z);
  const double x = view.width() / 2, y = view.height() / 2;
  // The corners run counterclockwise from the lower left, as offsets from the centre. A view 10
  // wide and 6 high at (20, 10) gives (15, 7), (25, 7), (25, 13) and (15, 13), and closing adds
  // the fourth side. The vertices are flat, which is why the height of the centre went into the
  // elevation.
  for (const KyGeVector3d& corner : {KyGeVector3d{-x, -y, 0.0}, {x, -y, 0.0}, {x, y, 0.0}, {-x, y, 0.0}}) {
    const KyGePoint3d point = view.centerPoint() + corner;
    if (failed(frame->addVertexAt(frame->numVerts(), {point.x, point.y}))) return nullptr;
  }
  return succeeded(frame->setClosed(true)) ? std::move(frame) : nullptr;
}

// Takes the entities of one layout one by one through add, then finish judges the whole. The
// private overrides are the steps left for the base class to call. One object must serve the whole
// layout, because its flags and tag sets carry over from entity to entity.
class EntityExport final : MsEntityExport<MsV7Element> {
 public:
  EntityExport(MsV7Database& file, const MsExportRequest& request)
      : m_file(file), m_request(request), m_attributes(file) {
    // Without them the values that belong to tag sets are left out.
    m_hasTagSets = request.tagSets && succeeded(exportTagSetsToV7(*request.tagSets, m_tagSets));
    // Without an origin option neither flag is set, and then only the entities listed in m_leftOut
    // are skipped as outside the plane. With one, automatic fitting turns the range test off.
    const MsDgnExportOrigin* origin = getExportOriginOption();
    m_testsRange = origin && !origin->automaticFit;
    m_isMoved = origin && origin->moveToOrigin;
  }

  // The class is tested before the range, so an entity of a class that is not taken is told as
  // having no counterpart even if it also lies outside the plane.
  Status add(const KyDbEntity& entity) {
    if (!v7::takes(entity)) return skip(entity, MsDgnSkippedEntity::Reason::ClassNotExported);
    const bool isOutside = m_leftOut.contains(entity.objectId()) || (m_testsRange && exceedsDgnRange(entity));
    if (isOutside) return skip(entity, MsDgnSkippedEntity::Reason::OutsideDesignPlane);
    // Cleared for each entity and set by tie. A viewport from which no element was tied therefore
    // gets no outline either.
    m_isAdded = false;
    if (Status status = exportEntity(entity); failed(status) || !m_isAdded) return status;
    const KyDbViewport* view = KyDbViewport::cast(&entity);
    return view ? addFrameOf(*view) : Status::Ok;
  }

  // A base point that takes everything out of the plane is a mistake.
  Status finish() const {
    // All three must hold: the origin was moved, something was left out as outside, and the model
    // shows nothing. A layout that was empty from the start, or that lost only some entities,
    // still ends with Ok.
    return m_isMoved && m_leavesOut && !m_file.model().showsSomething() ? Status::NothingMade : Status::Ok;
  }

 private:
  Status skip(const KyDbEntity& entity, MsDgnSkippedEntity::Reason reason) {
    // The id is that of the drawing being converted, which may be a bound copy; Exporter changes
    // it to the id in the source afterwards. Skipping returns Ok, so one such entity does not end
    // the export.
    if (m_request.skipped) m_request.skipped->append({entity.objectId().asU64(), reason});
    const bool isOutside = reason == MsDgnSkippedEntity::Reason::OutsideDesignPlane;
    m_leavesOut |= isOutside;
    if (isOutside)
      recordLossOf(MsLoss::OutsideDesignPlane, toldFarEntity(entity));
    else
      recordLoss(MsLoss::NoCounterpart, entity);
    return Status::Ok;
  }

  // Ok does not promise an element: the pointer is also null when the factory makes none for the
  // entity or the element does not handle it. Callers must test both, as addFrameOf does. A
  // failure drops the partly filled element.
  Status convert(const KyDbEntity& entity, std::unique_ptr<MsV7Element>& element) override {
    element = MsV7Element::createFromDwgEntity(&entity, m_file.is3D());
    if (!element) return Status::Ok;
    element->setDefinition(&m_file);
    bool handled = false;
    const Status status = element->fromDwgEntity(&entity, handled);
    if (failed(status) || !handled) element.reset();
    return status;
  }

  MsV7Element& append(std::unique_ptr<MsV7Element> element) override {
    // Read before the call, since the order in which arguments are evaluated is not fixed and the
    // pointer may already have been moved from.
    const bool isSetting = element->getType() == v7::type::kSettings;
    return *m_file.model().appendElement(std::move(element),
                                         isSetting ? MsV7Model::Ids::Keep : MsV7Model::Ids::Register);
  }

  // An attachment has no frame: that of a view becomes an outline. It lies between the other entities as it did, but
  // leaves the views their place below or above all of these.
  Status addFrameOf(const KyDbViewport& view) {
    const std::unique_ptr<KyDbPolyline> frame = frameOfView(view);
    std::unique_ptr<MsV7Element> element;
    if (Status status = frame ? convert(*frame, element) : Status::Ok; failed(status) || !element) return status;
    // Appended without tie, so neither the element map nor MsV7ExportOrder is given the outline.
    append(std::move(element));
    return Status::Ok;
  }

  // Each call also feeds the order that exportLayoutToV7 writes out at the end, so an element that
  // skips this step has no entry of its own there.
  void tie(const KyDbEntity& entity, KyDbObjectId id, MsV7Element& element) override {
    m_file.mapElementToBlock(id, &element);
    m_file.conversionData<MsV7ExportOrder>().add(entity, element, m_file);
    m_isAdded = true;
  }

  void exportAttachmentsAbove() override { exportAttachmentsAboveToV7(m_file); }

  void exportData(const KyDbEntity& entity, MsV7Element& element) override {
    exportXDataToV7(entity, element, nullptr, m_hasTagSets ? &m_tagSets : nullptr);
  }

  void recordLost(const KyDbEntity& entity) const override {
    // An attribute definition that stands alone has added its text itself.
    const bool isText = entity.isA() == KyDbAttributeDefinition::desc() && entity.visibility() == Visibility::Visible;
    // Only a visible definition of exactly this class stays untold; a hidden one is recorded as
    // lost like other entities.
    if (!isText) recordLostV7Entity(entity);
  }

  Status exportAttributes(const KyDbEntity& entity, MsV7Element& element) override {
    const auto add = [&](const KyDbBlockReference& reference) {
      return m_attributes.exportReferenceAttributesToV7(reference, element);
    };
    // The array is tried first, so that its attributes are exported place by place. The tags of
    // all places point at the one element that the array became.
    if (const auto* array = KyDbMInsertBlock::cast(&entity)) return forEachPlace(*array, add);
    const auto* reference = KyDbBlockReference::cast(&entity);
    return reference ? add(*reference) : Status::Ok;
  }

  MsV7Database& m_file;
  const MsExportRequest& m_request;
  MsV7AttributeExport m_attributes;
  MsExportedTagSets m_tagSets;
  bool m_hasTagSets = false;
  // Initialised from m_file, which must therefore stay declared above it.
  const std::unordered_set<KyDbObjectId>& m_leftOut = m_file.conversionData<MsLeftOutOfPlane>().entities;
  bool m_testsRange = false;
  bool m_isMoved = false;
  bool m_leavesOut = false;  // what lies outside the plane
  bool m_isAdded = false;    // the last entity
};

Status exportEntities(const KyDbLayout& layout, MsV7Database& file, const MsExportRequest& request) {
  EntityExport entities(file, request);
  const auto add = [&](KyDbOpened<KyDbEntity>& entity, std::uint32_t) { return entities.add(*entity); };
  // Asked only when the pass succeeded, so that NothingMade does not hide an earlier failure.
  const Status status = forEachEntityToExport(layout, request.onlyThese, add);
  return succeeded(status) ? entities.finish() : status;
}

}  // namespace

Status exportLayoutToV7(KyDbDatabase& drawing, KyDbObjectId layoutId, MsV7Database& file,
                        const MsExportRequest& request) {
  if (!currentTransSetup()) return Status::NoDgnObject;
  if (!file.getFileHeader()) return Status::NotADesignFile;
  const KyDbOpened<KyDbLayout> layout(layoutId, OpenMode::Read);
  // An id of something other than a layout is the caller's mistake and is told as such; other
  // failures to open keep their own status.
  if (!layout) return layout.status() == Status::OtherClass ? Status::InvalidInput : layout.status();

  // Must stand before the tables: exports such as exportBlocksToV7 take no drawing or file, but
  // ask for the current ones.
  MsTransContext context(&drawing, &file, TransDirection::Export, nullptr, layout.get());
  const auto& known = file.conversionData<MsV7KnownDesign>();
  if (known.isMovedBy(file.model(), context.placement().scale())) recordLoss(MsLoss::MovedPlane, file.getFileName());
  context.setUnitScaleFromModel(&file.model());
  file.setDrawingScale(context.placement().scale());
  // The reset comes first, or it would wipe the known colours. Exporter passes on the colours of
  // the file written before, so a sheet starts with the table that the model ended with.
  file.getColorTable()->reset();
  if (known.getColors()) file.getColorTable()->setColors(*known.getColors());
  // Sheets have the table of the model, which has room for all of the drawing.
  if (layout->modelType()) file.getColorTable()->makeRoomFor(findUsedColors(drawing), mappedDgnColors());
  setRange(*layout, *file.model().getSettings());
  const double linetypeScale = linetypeScaleOfModel(drawing);
  file.setLinetypeScale(linetypeScale);  // of sheets too, which show the dashes of the model
  // On a sheet this differs from the line above: the file keeps the scale of the model, while the
  // dashes are given the drawing's own ltscale.
  file.conversionData<MsV7DashScales>().setScaleOfDrawing(layout->modelType() ? linetypeScale : drawing.ltscale());
  if (Status status = exportTables(*layout); failed(status)) return status;
  // Needed before the end of this function, where MsV7ExportOrder fills the sequence with what tie
  // collected from the entities.
  file.createUpdateSequence();
  // A failure returns before the readout and the order are written, yet Exporter may still write
  // such a design where it replaces no file.
  if (Status status = exportEntities(*layout, file, request); failed(status)) return status;
  if (Status status = layout->modelType() ? exportUnplacedBlocksToV7() : Status::Ok; failed(status)) return status;
  exportReadout(drawing, file);
  if (Status status = file.writeOleStorageToDesign(); failed(status)) return status;
  file.conversionData<MsV7ExportOrder>().finish(*file.getUpdateSequence());
  return Status::Ok;
}
