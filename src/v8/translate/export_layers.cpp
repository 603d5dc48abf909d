// Linetypes become line styles and layers levels: the drawing's own in the file's tables, those of external references
// in the tables of their attachments.
#include <unordered_set>

#include "common/drawing/symbol_tables.h"
#include "common/references/reference_modes.h"
#include "core/session/drawing_symbols.h"
#include "core/session/losses.h"
#include "core/session/name_maps.h"
#include "core/session/scopes.h"
#include "core/values/line_style_bridge.h"
#include "core/values/line_styles.h"
#include "core/values/name_rules.h"
#include "core/values/standard_linetypes.h"
#include "core/values/symbol_mapping.h"
#include "core/values/text_helpers.h"
#include "core/values/tolerance.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/tables/levels.h"
#include "platform/dgn/tables/line_styles.h"
#include "v8/file/dictionary.h"
#include "v8/file/known_design.h"
#include "v8/tables/level.h"
#include "v8/tables/line_style.h"
#include "v8/translate/conversion.h"
#include "v8/translate/export_tables.h"

namespace {

// Case does not matter: "BYLAYER" gives kStyleByLevel. Nothing comes back for a linetype with a
// pattern of its own, which then has to be looked up by name.
std::optional<std::int32_t> inheritedLineStyle(const KyString& name) {
  if (name.equalsNoCase(L"ByLayer")) return v8::kStyleByLevel;
  if (name.equalsNoCase(L"ByBlock")) return v8::kStyleByCell;
  return std::nullopt;
}

// A name that does not split into reference and own part comes back unchanged.
KyString withoutReference(const KyString& name) {
  KyString reference, own;
  return splitDependentName(name, reference, own) ? own : name;
}

// The mark lies in the extension dictionary; a linetype whose dictionary cannot be opened counts
// as unmarked.
bool cameFromLineStyle(const KyDbLinetypeTableRecord& linetype) {
  const KyDbOpened<KyDbDictionary> extras(linetype.extensionDictionaryId(), OpenMode::Read);
  return extras && extras->has(kLineStyleMark);
}

// The counts are compared first, which keeps the index valid for both. Lengths may differ by
// kTiny, while texts and shape numbers must match exactly. Two linetypes without dashes are the
// same.
bool haveSameDashes(const KyDbLinetypeTableRecord& one, const KyDbLinetypeTableRecord& other) {
  if (one.numDashes() != other.numDashes()) return false;
  for (int i = 0; i < one.numDashes(); ++i) {
    if (std::abs(one.dashLengthAt(i) - other.dashLengthAt(i)) > kTiny || one.textAt(i) != other.textAt(i) ||
        one.shapeNumberAt(i) != other.shapeNumberAt(i))
      return false;
  }
  return true;
}

// Gives the drawing's linetypes their line style numbers. A name is tried as an inherited style,
// then as a standard one, then in the file's table, and only after that is a new style made,
// either by name alone or from the dashes. The numbers end up in the file, where the export of
// layers reads them.
class LinetypeExport {
 public:
  // The table is dereferenced here, so exportLinetypesToV8 checks for it before constructing this.
  LinetypeExport(MsDatabase& file, MsNameMap userMap)
      : m_file(file),
        m_known(file.conversionData<MsKnownDesign>()),
        m_styles(*file.getLineStyles()),
        m_userMap(std::move(userMap)) {}

  // Dependent linetypes are left to their attachments. The user's target outranks the linetype's
  // own name and is looked up among the standard styles by a different function. When two
  // linetypes are mapped to the same new name, the first makes the style and the second finds it
  // in the table, so both get one number.
  void add(const KyDbLinetypeTableRecord& linetype) {
    if (linetype.isDependent()) return;
    const KyString* target = userTarget(m_userMap, linetype.name());
    const KyString name = target ? stripBoundXrefPrefix(*target) : unboundName(linetype);
    std::optional<std::int32_t> number = inheritedLineStyle(name);
    if (!number) number = target ? standardLineStyle(name) : standardLineStyleOfImport(name);
    if (!number) {
      const MsLineStyle* style = m_styles.findByName(name);
      if (!style) {
        // The order matters for cost: isStillDefined translates a whole definition and is asked
        // only when neither the user nor the mark has settled the question.
        const bool hasDefinition = target || cameFromLineStyle(linetype) || isStillDefined(linetype, name);
        style = hasDefinition ? useByName(name) : define(linetype, name);
      }
      // Without a style the linetype gets no number at all, and setLineStyle later leaves a level
      // with this linetype as it is.
      if (!style) return;
      m_file.setElementIdForDwgId(linetype.objectId(), style->getElementId());
      m_file.setLineStyleNameMapping(linetype.name(), style->getName(), TransDirection::Export);
      number = style->getStyleNumber();
    } else {
      // A linetype that the user mapped keeps its dashes under its own name, not under that of the
      // target.
      defineStandard(linetype, target ? linetype.name() : name);
    }
    m_file.setLineStyleForLinetype(linetype.objectId(), static_cast<std::uint32_t>(*number));
  }

  // The drawing that references this one may have given its layers linetypes that this one lacks.
  Status addThoseOfReferencingDrawing(const KyDbDatabase& outer, const KyString& referenceName) {
    std::unordered_set<KyDbObjectId> met;
    // Only name mappings are recorded here, no ids or numbers, since the linetypes are objects of
    // the outer drawing.
    return forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(outer, [&](const auto& layer) {
      KyString reference, layerName;
      // The insertion stands last on purpose: a linetype counts as met only when a layer of this
      // very reference uses it. Placed earlier, a layer of another reference could use up its
      // turn.
      if (!layer.isDependent() || !splitDependentName(layer.name(), reference, layerName) ||
          !reference.equalsNoCase(referenceName) || !met.insert(layer.linetype()).second) {
        return Status::Ok;
      }
      const KyDbOpened<KyDbLinetypeTableRecord> linetype(layer.linetype(), OpenMode::Read);
      if (!linetype) return linetype.status();
      const KyString name = withoutReference(linetype->name());
      const MsLineStyle* style = m_styles.findByName(name);
      if (!style) style = define(*linetype, name);
      if (style) m_file.setLineStyleNameMapping(name, style->getName(), TransDirection::Export);
      return Status::Ok;
    });
  }

 private:
  // What a bound drawing brought gets its name back, unless this drawing or another bound one has other dashes by it.
  KyString unboundName(const KyDbLinetypeTableRecord& linetype) {
    // The bearer of a plain name is the drawing's own linetype if there is one, otherwise the
    // first bound one. Say two bound drawings each brought a DASH and the drawing has none: the
    // first becomes the bearer, is compared with itself and gets "DASH"; the second gets it only
    // with the same dashes and otherwise keeps its full name. The key is lower-cased so that
    // spelling does not create a second bearer.
    const KyString name = stripBoundXrefPrefix(linetype.name());
    if (name == linetype.name()) return name;
    KyDbObjectId& bearer = m_bearers[toLowerCase(name)];
    if (bearer.isNull()) bearer = findRecord(*linetype.database(), SymbolTable::Linetype, name);
    if (bearer.isNull()) bearer = linetype.objectId();
    return haveSameDashes(linetype, *kydbPeek<KyDbLinetypeTableRecord>(bearer)) ? name : linetype.name();
  }

  // The table owns the style from here on, and callers hold a plain pointer into it.
  MsLineStyle* keep(std::unique_ptr<MsLineStyle> made) {
    MsLineStyle* style = m_styles.addLineStyle(std::move(made));
    m_file.registerElement(*style);
    return style;
  }

  // Null when it cannot be defined, for lack of room for its temporary file, say.
  MsLineStyle* define(const KyDbLinetypeTableRecord& linetype, const KyString& name) {
    auto style = std::make_unique<MsLineStyle>(name);
    bool handled = false;
    const Status status = style->fromDwgEntity(&linetype, handled);
    // A linetype without dashes loses nothing by becoming solid, so only one with dashes counts as
    // a loss.
    if (failed(status) && linetype.numDashes() != 0) recordLossOnce(MsLoss::SolidLineStyle, name);
    return succeeded(status) && handled ? keep(std::move(style)) : nullptr;
  }

  // Elements keep the plain number, which tells nothing of the dashes: an import takes them from the style of this
  // name.
  void defineStandard(const KyDbLinetypeTableRecord& linetype, const KyString& name) {
    // Does nothing for names that an import would not take for standard ones, or when a style of
    // that name exists. A failure to define it is harmless to the number, which is already known.
    if (standardLineStyleOfImport(name) && !m_styles.findByName(name)) define(linetype, name);
  }

  // For the user's choice, and for what is a line style already: not a copy of the dashes, but the name, which whoever
  // opens the file finds a definition for. Without an entry in the file the number would stand for nothing.
  MsLineStyle* useByName(const KyString& name) {
    LsMap& map = *m_file.getDgnFile()->GetLineStyleMapP();
    const LsMapEntry* known = m_known.findLineStyle(name);
    auto made = std::make_unique<MsLineStyle>(known ? known->name : name);
    // The known design's number is taken over only while this file's map has no entry for it, and
    // it has to be set before the table receives the style.
    if (known && !map.Find(known->id)) made->setStyleNumber(known->id);
    MsLineStyle* style = keep(std::move(made));
    // Built from the style and not from the known entry, because the number may differ when the
    // known one was taken.
    const LsMapEntry entry{style->getStyleNumber(), style->getName(), known ? known->definition : std::nullopt};
    return succeeded(map.AddEntry(entry)) ? style : nullptr;
  }

  // Line styles have widths, symbols and further lines, which a linetype lacks: where it is still what an import makes
  // of the known definition, that one stays.
  bool isStillDefined(const KyDbLinetypeTableRecord& linetype, const KyString& name) {
    // The known definition is translated into a scratch drawing, as an import would do it, and the
    // outcome is compared with the linetype. If someone has edited the dashes since, they differ
    // and add defines a new style from them.
    const LsMapEntry* known = m_known.findLineStyle(name);
    if (!known || !known->definition) return false;
    // Made on first need and kept for the linetypes that follow.
    if (!m_imported) m_imported = std::make_unique<KyDbDatabase>();
    // Holds the known file until the function returns, which covers the translation.
    const MsLoadedDgnFileScope loaded(m_known.getFile()->GetFileName());
    KyDbObjectId id;
    bool translated = false;
    const Status status =
        translateDefinition(*m_imported, known->name, linetype.name(), linetype.comments(), id, translated);
    return succeeded(status) && translated && haveSameDashes(linetype, *kydbPeek<KyDbLinetypeTableRecord>(id));
  }

  MsDatabase& m_file;
  const MsKnownDesign& m_known;
  MsLineStyles& m_styles;
  MsNameMap m_userMap;
  std::unordered_map<KyString, KyDbObjectId> m_bearers;  // of the names of bound linetypes
  std::unique_ptr<KyDbDatabase> m_imported;              // for a look at what known definitions become
};

// Makes levels from layers by a mapping that is worked out for all of them first, since several
// layers may share one level.
class LayerExport {
 public:
  // m_known is read through m_file, so m_file has to stay declared ahead of it.
  explicit LayerExport(const MsV8Conversion& conversion)
      : m_file(*conversion.file), m_known(m_file.conversionData<MsKnownDesign>()), m_drawing(*conversion.drawing) {}

  Status addAll() {
    const std::uint32_t option = m_file.getTransOptions().translationOption;
    // With references skipped or attached, their layers do not belong in the file's own table;
    // exportXrefLayersToV8 puts those of attachments into tables of their own.
    const bool withDependent = option != exportmode::kSkip && option != exportmode::kAttach;
    std::vector<MsLevelOfLayer> levels;
    Status status = buildExportLayerMapping(m_drawing, layerEntries(TransDirection::Export),
                                            m_file.namesOf(MsNameKind::Layer, NameSide::Dgn), levels, knownLevels(),
                                            withDependent ? DependentLayers::Include : DependentLayers::LeaveOut);
    for (std::size_t i = 0; succeeded(status) && i < levels.size(); ++i) status = add(levels[i]);
    return status;
  }

 private:
  // In our designs the default level is called "0", and the description holds the name that it had.
  MsKnownLevels knownLevels() const {
    MsKnownLevels known;
    // Captures this, so the result must not outlive the LayerExport. The pointer it returns leads
    // into the known design, and null means that the layer is unknown there.
    known.find = [this](const KyString& layer) {
      const LevelDefinition* level = m_known.findLevel(layer);
      return level ? &level->name : nullptr;
    };
    if (const LevelDefinition* level = m_known.getDefaultLevel())
      known.namesOfDefault = {level->name, level->GetDescription()};
    return known;
  }

  Status add(const MsLevelOfLayer& wanted) {
    const KyDbOpened<KyDbLayerTableRecord> layer(findRecord(m_drawing, SymbolTable::Layer, wanted.layer),
                                                 OpenMode::Read);
    if (!layer) return layer.status();
    if (wanted.layer.equalsNoCase(L"DEFPOINTS")) m_file.setDefpointsLayerId(layer->objectId());
    MsLevels& levels = *m_file.getLevelHeader();
    // The first layer of a shared level finds nothing and makes the level; those after it find it
    // by name and are read into the same one.
    MsLevel* level = wanted.isShared ? levels.findByName(wanted.level) : nullptr;
    std::unique_ptr<MsLevel> made = level ? nullptr : std::make_unique<MsLevel>();
    bool handled = false;
    const Status status = (level ? *level : *made).fromDwgEntity(layer.get(), handled);
    // An unhandled layer is no error, but its name is not reported as exported, so entities on it
    // are left out as well.
    if (failed(status) || !handled) return status;
    if (made) {
      // Layer "0" gets the number of the default level, which must be set before the table takes
      // the level.
      if (wanted.layer == L"0") made->setLevelId(v8::kDefaultLevel);
      made->setName(wanted.level);
      level = levels.addLevel(std::move(made));
      if (!level) return Status::Ok;
      m_file.registerElement(*level);
    }
    // On a shared level the first layer's name stays.
    if (level->getDwgName().isEmpty()) level->setDwgName(wanted.wholeName);
    m_file.setElementIdForDwgId(layer->objectId(), level->getElementId());
    // EntityExport::isOnExportedLayer depends on this entry.
    m_file.addExportedLayerName(wanted.layer);
    m_file.setLevelNameMapping(wanted.layer, level->getName(), TransDirection::Export);
    return Status::Ok;
  }

  MsDatabase& m_file;
  const MsKnownDesign& m_known;
  const KyDbDatabase& m_drawing;
};

// The records keep some names as they are and some lower-cased.
template <class Map>
const typename Map::mapped_type* findName(const Map& map, const KyString& name) {
  // The name is tried as given, then in lower case. With "WALLS" an entry "WALLS" or "walls" is
  // found, but not "Walls".
  auto found = map.find(name);
  if (found == map.end()) found = map.find(toLowerCase(name));
  return found == map.end() ? nullptr : &found->second;
}

// The level table of one attachment, and what is known of the file that it attaches.
class AttachmentLevels {
 public:
  // Reuses the attachment's level table if it exists and adds one otherwise. The maps of the
  // attached file may be missing, so each use of m_attached tests for null.
  AttachmentLevels(MsDatabase& file, std::uint64_t attachment, KyDbObjectId blockReference)
      : m_file(&file), m_table(file.getDictionary().findReferenceLevelTable(attachment)) {
    if (!m_table) m_table = file.getDictionary().addReferenceLevelHeader(attachment);
    m_attached = MsDatabase::getXrefLevelMaps(blockReference);
  }

  // Told of all layers before the first is added.
  void recordShown(const KyDbLayerTableRecord& layer, const KyString& name) {
    const KyString* known = m_attached ? findName(m_attached->levelNames, name) : nullptr;
    if (known && !isHidden(layer)) m_shownLevels.insert(*known);
  }

  Status add(const KyDbLayerTableRecord& layer, const KyString& name) {
    auto made = std::make_unique<MsLevel>();
    bool handled = false;
    if (Status status = made->fromDwgEntity(&layer, handled); failed(status) || !handled) return status;
    const KyString* known = m_attached ? findName(m_attached->levelNames, name) : nullptr;
    // Several layers may stand for one level of the attached file. If A is hidden and B is shown,
    // both known as "Plan", the level made for A is switched on and thawed as well, since hiding
    // it would take B's contents away; the loss is recorded under A.
    if (known && isHidden(layer) && m_shownLevels.contains(*known)) {
      recordLossOnce(MsLoss::ShownLevel, layer.name());
      MsLevelRecord shown = made->toLevelRecord();
      shown.displayed = true;
      shown.frozen = false;
      made->fromLevelRecord(shown);
    }
    // A name known from the attached file is used unchanged so that it still matches there; other
    // names are made unique within this attachment.
    made->setName(known ? *known : makeUniqueName(name, levelNameRules(), m_names));
    MsLevel* level = m_table->addLevel(std::move(made));
    if (!level) return Status::Ok;
    if (const std::uint32_t* code = m_attached ? findName(m_attached->levelCodes, name) : nullptr)
      level->setLevelCode(*code);
    setLineStyle(layer.linetype(), *level);
    m_file->setElementIdForDwgId(layer.objectId(), level->getElementId());
    return Status::Ok;
  }

 private:
  // The attached file has numbers of its own for the linetypes that came with it.
  void setLineStyle(KyDbObjectId id, MsLevel& level) const {
    // A dependent linetype takes the attached file's number, and one of the drawing itself the
    // number that LinetypeExport::add recorded, as an override. That makes the export of linetypes
    // a precondition. Where no number is found the level is left alone.
    const KyDbOpened<KyDbLinetypeTableRecord> linetype(id, OpenMode::Read);
    if (!linetype) return;
    KyString reference, name;
    if (splitDependentName(linetype->name(), reference, name)) {
      if (const std::uint32_t* number = m_attached ? findName(m_attached->lineStyles, name) : nullptr)
        level.setLineStyle(*number);
    } else if (const std::optional<std::uint32_t> number = m_file->getLineStyleForLinetype(id)) {
      level.overrideLineStyle(*number);
    }
  }

  MsDatabase* m_file;
  MsLevels* m_table;
  const MsSymbolNumbers* m_attached = nullptr;
  MsNameRegistry m_names;
  std::unordered_set<KyString> m_shownLevels;  // by one of their layers at least
};

// Needs the entities exported already, because attachments are found through the element ids of
// the block references. The type is checked since a reference's id can also lead to other
// elements, such as its tags. An external reference that is not attached gives an empty list, and
// its layers are then passed over.
std::vector<AttachmentLevels> attachmentsOf(const KyString& blockName, const MsV8Conversion& conversion) {
  std::vector<AttachmentLevels> attachments;
  const KyDbObjectId block = findRecord(*conversion.drawing, SymbolTable::Block, blockName);
  for (KyDbObjectId reference : conversion.drawing->referencesTo(block)) {
    std::vector<std::uint64_t> ids;  // several when the block that holds the reference is placed more than once
    if (!conversion.file->findElementIdsForDwgId(reference, ids)) continue;
    for (std::uint64_t id : ids) {
      const MsElement* element = conversion.file->findElement(id);
      if (element && element->getType() == dgntype::kReference)
        attachments.emplace_back(*conversion.file, id, reference);
    }
  }
  return attachments;
}

void resolveAttachments(MsDatabase& file) {
  for (std::uint32_t m = 0; m < file.getModels().getCount(HiddenModels::Included); ++m) {
    MsModel& model = *file.getModels().getAt(HiddenModels::Included, m);
    // Each model is the active one while its attachments are resolved; the scope ends with the
    // pass. Hidden models are included because they can hold attachments too.
    const MsActiveModelScope active(&model);
    for (std::uint32_t i = 0; i < model.getReferenceCount(); ++i) {
      MsElement& control = *model.getReferenceAt(i);
      // One that fails stays attached as it was written.
      if (control.getType() == dgntype::kReference) (void)control.resolveDependencies();
    }
  }
}

}  // namespace

Status exportLinetypesToV8() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::Busy;
  if (!conversion.file->getLineStyles()) return Status::InvalidInput;
  // Without a mapping setup nothing is exported, and that counts as success.
  const IDgnMappingSetup* mapping = currentMappingSetup(TransDirection::Export);
  if (!mapping) return Status::Ok;
  LinetypeExport linetypes(*conversion.file, exportLineTypeEntries(*mapping));
  // The lambda reports success for each linetype, so one that cannot be defined does not end the
  // walk.
  const Status status = forEachRecord<KyDbLinetypeTable, KyDbLinetypeTableRecord>(
      *conversion.drawing, [&](const auto& linetype) { return linetypes.add(linetype), Status::Ok; });
  // Only a drawing exported on behalf of another has an outer context with a drawing and a
  // reference name; otherwise the work ends here.
  const MsTransContext* outer = MsTransContext::current()->previous();
  if (failed(status) || !outer || !outer->dwgDatabase() || outer->getReferenceName().isEmpty()) return status;
  return linetypes.addThoseOfReferencingDrawing(*outer->dwgDatabase(), outer->getReferenceName());
}

Status exportLayersToV8() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  return LayerExport(conversion).addAll();
}

Status exportXrefLayersToV8() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  // Shared by both passes, so the second meets the same objects in which the first recorded the
  // shown levels.
  std::unordered_map<KyString, std::vector<AttachmentLevels>> attachments;  // by the name of the external reference
  const auto forEachAttachment = [&](const auto& action) {
    return forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(*conversion.drawing, [&](const auto& layer) {
      KyString reference, name;
      // Layers whose reference was not resolved are passed over along with the drawing's own.
      if (!layer.isDependent() || !layer.isResolved() || !splitDependentName(layer.name(), reference, name))
        return Status::Ok;
      const auto [known, isNew] = attachments.try_emplace(reference);
      if (isNew) known->second = attachmentsOf(reference, conversion);
      for (AttachmentLevels& levels : known->second) {
        if (Status status = action(levels, layer, name); failed(status)) return status;
      }
      return Status::Ok;
    });
  };
  // Runs over all layers before any level is made: whether a hidden layer's level must be shown
  // can depend on a layer that comes later in the table.
  Status status = forEachAttachment([](AttachmentLevels& levels, const KyDbLayerTableRecord& layer,
                                       const KyString& name) { return levels.recordShown(layer, name), Status::Ok; });
  if (succeeded(status)) {
    status = forEachAttachment([](AttachmentLevels& levels, const KyDbLayerTableRecord& layer, const KyString& name) {
      return levels.add(layer, name);
    });
  }
  // Comes last because the attachments are resolved against the level tables just filled.
  if (succeeded(status)) resolveAttachments(*conversion.file);
  return status;
}
