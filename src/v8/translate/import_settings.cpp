#include "v8/translate/import_settings.h"

#include "common/drawing/readout.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/name_maps.h"
#include "core/values/colors.h"
#include "platform/host/database/db_layout.h"
#include "v8/file/dictionary.h"
#include "v8/file/doc_properties.h"
#include "v8/file/file_header.h"
#include "v8/tables/level.h"
#include "v8/tables/line_style.h"
#include "v8/translate/conversion.h"
#include "v8/translate/view_steps.h"

namespace {

template <class T>
using ByName = std::unordered_map<KyString, T, KyStringNoCaseHash, KyStringNoCaseEqual>;

// The one that shows the model, else the file's active one; null without either.
const MsViewGroup* findViewGroup(MsDatabase& file) {
  const MsDgnDictionary& dictionary = file.getDictionary();
  const MsModel* model = file.getActiveModel();
  if (const MsViewGroup* group = model ? dictionary.findViewGroupForModel(model->getIndex()) : nullptr) return group;
  return dictionary.findViewGroupById(file.getFileHeader()->getActiveViewGroupId());
}

// The levels of one attachment, by the names that their layers have in the drawing made of the attached file.
class AttachedLevels {
 public:
  AttachedLevels(const KyString& blockName, const MsV8Conversion& conversion) : m_file(*conversion.file) {
    const KyDbObjectId block = findRecord(*conversion.drawing, SymbolTable::Block, blockName);
    for (KyDbObjectId reference : conversion.drawing->referencesTo(block)) {
      if (m_file.findElementIdForDwgId(reference, m_attachment)) break;
    }
    m_record = m_attachment ? m_file.getReferenceLevelRecord(m_attachment) : nullptr;
    if (!m_record) return;
    if (const MsLevels* table = m_file.getDictionary().findReferenceLevelTable(m_attachment)) {
      collectLevels(*table);
    } else {
      collectLevelIds();
    }
  }

  Status applyTo(KyDbLayerTableRecord& layer, const KyString& name, const MsViewGroup* views) const {
    if (const auto level = m_levels.find(name); level != m_levels.end())
      return applyLevel(*level->second, layer, views);
    const auto id = m_levelIds.find(name);
    return id != m_levelIds.end() && isHidden(views, id->second) == true ? layer.setIsOff(true) : Status::Ok;
  }

 private:
  void collectLevels(const MsLevels& table) {
    for (const MsLevel* level : table.levels()) {
      const auto layer = m_record->levelNames.find(level->getLevelCode());
      if (layer != m_record->levelNames.end()) m_levels.try_emplace(layer->second, level);
    }
  }

  void collectLevelIds() {
    for (const auto& [level, id] : m_record->levelIds) {
      const auto layer = m_record->levelNameMap.find(level.toLower());
      if (layer != m_record->levelNameMap.end()) m_levelIds.try_emplace(layer->second, id);
    }
  }

  std::optional<bool> isHidden(const MsViewGroup* views, std::uint32_t levelId) const {
    return isLevelHidden(views, m_file.findMappedId(m_attachment), levelId);
  }

  // The number of a named style means something in this file only when the attachment has chosen it.
  bool overridesLineStyle(const MsLevel& level) const {
    constexpr std::uint32_t kLastStandardStyle = 7;
    if (level.getLineStyle() > kLastStandardStyle) return level.getCustomStyleFlag();
    const auto own = m_record->levelLineStyles.find(level.getLevelCode());
    return own == m_record->levelLineStyles.end() || own->second != level.getLineStyle();
  }

  Status applyLevel(const MsLevel& level, KyDbLayerTableRecord& layer, const MsViewGroup* views) const {
    if (!m_record->colorTable) return Status::Ok;
    KyCmColor color;
    const Status converted = level.getColor() > 255
                                 ? convertColorDgn2Dwg(level.getColor(), color)  // a true colour is in no table
                                 : colorTableToDwgColor(m_record->colorTable.get(), level.getColor(), color);
    if (failed(converted)) return converted;
    layer.setColor(color);
    KyDbObjectId linetype;
    if (overridesLineStyle(level) && succeeded(getDwgLinetypeId(level.getLineStyle(), linetype))) {
      (void)layer.setLinetype(linetype);  // it refuses only a null id
    }
    layer.setLineWeight(static_cast<std::int16_t>(convertLineWeightDgn2Dwg(level.getWeight())));
    layer.setIsOff(!level.isDisplayed() || isHidden(views, level.getLevelId()).value_or(layer.isOff()));
    return layer.setIsFrozen(level.isFrozen());
  }

  MsDatabase& m_file;
  std::uint64_t m_attachment = 0;
  const MsFileRecord* m_record = nullptr;
  ByName<const MsLevel*> m_levels;   // when the attachment has levels of its own,
  ByName<std::uint32_t> m_levelIds;  // else those of the attached file
};

}  // namespace

Status importUnits() {
  const MsV8Conversion conversion;
  MsModelBase* model = currentDgnModel();
  const MsModelSettingsBase* settings = conversion && model ? model->getSettings() : nullptr;
  if (!settings) return Status::Ok;
  const MsDgnFileHeader* header = conversion.file->getFileHeader();
  if (!header) return Status::MissingObject;
  const DrawingUnit unit = isDgnImportUnitConversionOn() ? DrawingUnit::OfModel : DrawingUnit::OfDrawing;
  if (Status status = importLinearUnits(*settings, unit, *conversion.drawing); failed(status)) return status;
  return importReadout(header->getReadoutPrecision(),
                       convertAngleFormatDgn2Dwg({header->getAnglePrecision(), header->getAngleMode()}),
                       *conversion.drawing);
}

Status applyReferenceLevelOverrides() {
  const MsV8Conversion conversion;
  if (!conversion || !conversion.file->getFileHeader()) return Status::InvalidInput;
  const MsViewGroup* views = findViewGroup(*conversion.file);
  ByName<AttachedLevels> attachments;
  const auto apply = [&](KyDbLayerTableRecord& layer) {
    KyString reference, name;
    if (!layer.isDependent() || !layer.isResolved() || !splitDependentName(layer.name(), reference, name)) {
      return Status::Ok;
    }
    return attachments.try_emplace(reference, reference, conversion).first->second.applyTo(layer, name, views);
  };
  return forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(*conversion.drawing, apply, OpenMode::Write);
}

Status importHeaderVariables() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::InvalidInput;
  if (!currentDgnModel()) return Status::Ok;
  const MsDgnFileHeader* header = conversion.file->getFileHeader();
  if (!header) return Status::InvalidInput;
  KyDbDatabase& drawing = *conversion.drawing;
  if (Status status = drawing.setPsltscale(header->getPaperSpaceLineStyleScale()); failed(status)) return status;
  // A scale that the drawing refuses is no reason to give up an import that is complete.
  if (header->getActiveLineStyleScaleOn()) (void)drawing.setCeltscale(header->getActiveLineStyleScale());
  const MsViewGroup* group = findViewGroup(*conversion.file);
  if (!group) return Status::Ok;
  drawing.setSplframe(!conversion.file->noSplineFrame());
  drawing.setFillmode(true);
  return importActiveSettings(*group);
}

Status importSummaryInfo() {
  const MsV8Conversion conversion;
  if (!conversion) return Status::MissingObject;
  KyDbDatabase& drawing = *conversion.drawing;
  KyDbSummaryInfo info;
  if (Status status = kydbGetSummaryInfo(&drawing, info); failed(status)) return status;
  if (Status status = conversion.file->getDocProperties().applyToHostSummaryInfo(info); failed(status)) return status;
  if (Status status = kydbPutSummaryInfo(info, &drawing); failed(status)) return status;

  const std::vector<std::uint8_t> thumbnail = conversion.file->readThumbnail();
  if (thumbnail.empty()) return Status::Ok;
  if (Status status = drawing.setThumbnailBitmap(thumbnail); failed(status)) return status;
  const KyDbOpened<KyDbBlockTableRecord> space(drawing.currentSpaceId(), OpenMode::Read);
  if (!space) return space.status();
  const KyDbOpened<KyDbLayout> layout(space->layout(), OpenMode::Write);
  return layout ? layout->setThumbnail(thumbnail) : layout.status();
}
