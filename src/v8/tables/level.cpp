/*
 * Carries levels between the level cache of a design file, the records of MsLevel and the layers
 * of a drawing. Reading fills MsLevels from the cache; writing creates the file's own levels in
 * its cache, or updates those of an attached file by name. On the way to a drawing a level sets
 * most of the layer at once, and finishDwgObject adds what needs the drawing. MsLevels also gives
 * out ids, and a reservation takes effect just for levels that are added after it.
 */
#include "v8/tables/level.h"

#include <algorithm>

#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "platform/dgn/file/attachment.h"
#include "platform/host/database/db_database.h"
#include "v8/file/database.h"
#include "v8/tables/line_style.h"

namespace {

constexpr std::uint32_t kOpenAccess = 0, kLockedAccess = 1;
// Used at creation alone; applyLevelRecord then sets the code of the record.
constexpr std::uint32_t kNoLevelCode = 0xFFFFFFFF;

void applyLevelRecord(const MsLevelRecord& record, LevelDefinition& level) {  // all but name and id
  level.SetDisplay(record.displayed);
  level.SetPlot(record.plotted);
  level.SetFrozen(record.frozen);
  level.SetElementAccess(record.locked ? kLockedAccess : kOpenAccess);
  // The record keeps style numbers unsigned. The cast brings negative ones back: 0xFFFFFFFE
  // becomes -2.
  level.SetOverrideLineStyle({static_cast<std::int32_t>(record.overrideLineStyle)});
  level.SetOverrideWeight(record.overrideWeight);
  level.SetOverrideColor({record.overrideColor});
  level.SetByLevelLineStyle({static_cast<std::int32_t>(record.lineStyle)});
  level.SetByLevelWeight(record.weight);
  level.SetByLevelColor({record.color});
  level.SetDisplayPriority(static_cast<std::int32_t>(record.displayPriority));
  level.SetDescription(record.description);
  level.SetLevelCode(record.levelCode);
}

// A level whose id the file has already, as it always has the default level's, keeps its name.
void createLevelInFile(LevelCache& cache, const MsLevelRecord& record) {
  // Null means that the cache refused to create the level; the one that has this id is then
  // updated instead.
  LevelDefinition* level = cache.CreateLevel(record.name, kNoLevelCode, record.levelId);
  if (!level) {
    level = cache.GetLevel(record.levelId);
  } else if (const LevelDefinition* pattern = cache.GetLevel(kDefaultDgnLevel); pattern && pattern != level) {
    // A new level first takes over the data of the default level, so that what the record does not
    // hold has a value. The record must come afterwards, or the copy would overwrite it.
    level->CopyLevelData(*pattern);
  }
  if (level) applyLevelRecord(record, *level);
}

void updateLevelByName(LevelCache& cache, const MsLevelRecord& record) {
  // A name that the attached file does not have is passed over, as no level is created here.
  if (LevelDefinition* level = cache.GetLevelByName(record.name)) applyLevelRecord(record, *level);
}

Status write(LevelCache& cache) { return succeeded(cache.Write()) ? Status::Ok : Status::DgnLibraryFailed; }

// A level has a line style of its own: not by level, not by cell.
std::uint32_t lineStyleOf(const KyDbLayerTableRecord& layer, const MsDatabase& file) {
  std::uint32_t number = 0;
  // A linetype that no line style belongs to gives 0, like the two that are no style of their own.
  if (!file.findLineStyleForDwgLinetype(layer.linetype(), number)) return 0;
  return number == v8::kStyleByLevel || number == v8::kStyleByCell ? 0 : number;
}

}  // namespace

// The counterpart of applyLevelRecord, with name and id besides: a new field has to be added in
// both. An access value other than kLockedAccess is read as open and would be written back as
// kOpenAccess.
MsLevelRecord MsLevel::fromLevelDefinition(const LevelDefinition& definition) {
  return {.name = definition.GetName(),
          .description = definition.GetDescription(),
          .displayed = definition.GetDisplay(),
          .plotted = definition.GetPlot(),
          .locked = definition.GetElementAccess() == kLockedAccess,
          .frozen = definition.GetFrozen(),
          .levelId = definition.GetLevelId(),
          .overrideLineStyle = static_cast<std::uint32_t>(definition.GetOverrideLineStyle().GetStyle()),
          .overrideWeight = definition.GetOverrideWeight(),
          .overrideColor = definition.GetOverrideColor().GetColor(),
          .lineStyle = static_cast<std::uint32_t>(definition.GetByLevelLineStyle().GetStyle()),
          .weight = definition.GetByLevelWeight(),
          .color = definition.GetByLevelColor().GetColor(),
          .levelCode = definition.GetLevelCode(),
          .displayPriority = static_cast<std::uint32_t>(definition.GetDisplayPriority())};
}

MsDatabaseBase* MsLevel::getDatabase() const { return m_file; }

Status MsLevel::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  auto layer = std::make_unique<KyDbLayerTableRecord>();
  // The caller's pointer is set on success alone; a layer that fails halfway is destroyed here.
  if (Status status = applyToLayer(*layer); failed(status)) return status;
  object = std::move(layer);
  return Status::Ok;
}

// Name, description and linetype of the layer stay as they are.
Status MsLevel::updateDwgRecord(KyDbObject& object) {
  auto* layer = KyDbLayerTableRecord::cast(&object);
  return layer ? applyToLayer(*layer) : Status::InvalidInput;
}

Status MsLevel::applyToLayer(KyDbLayerTableRecord& layer) const {
  layer.setIsOff(!m_record.displayed);
  const KyDbDatabase* drawing = currentDwgDatabase();
  // A new layer is not in a drawing yet, so it is asked for its id only after isResident.
  const bool isCurrent = drawing && layer.isResident() && layer.objectId() == drawing->clayer();
  if (!isCurrent) {  // the host does not freeze that one
    if (Status status = layer.setIsFrozen(m_record.frozen); failed(status)) return status;
  }
  layer.setIsLocked(m_record.locked);
  KyCmColor color;
  if (Status status = convertColorDgn2Dwg(m_record.color, color); failed(status)) return status;
  layer.setColor(color);
  layer.setLineWeight(static_cast<std::int16_t>(convertLineWeightDgn2Dwg(m_record.weight)));
  return layer.setIsPlottable(m_record.plotted);
}

Status MsLevel::finishDwgObject(KyDbObject& object) {
  auto* layer = KyDbLayerTableRecord::cast(&object);
  if (!layer) return Status::OutOfMemory;
  // The description is set before the linetype is looked up, so it is kept when there is no
  // linetype to be found.
  layer->setDescription(limitLevelDescription(m_record.description, NameSide::Host));
  KyDbObjectId linetype;
  if (Status status = getDwgLinetypeId(m_record.lineStyle, linetype); failed(status)) return status;
  return layer->setLinetype(linetype);
}

Status MsLevel::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const auto* layer = KyDbLayerTableRecord::cast(object);
  if (!layer) return Status::Ok;
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;

  m_record.frozen = layer->isFrozen();
  m_record.displayed = !layer->isOff();
  m_record.plotted = layer->isPlottable();
  m_record.locked = layer->isLocked();
  m_record.lineStyle = lineStyleOf(*layer, *file);
  // When this or the colour fails, handled stays false, though the fields above have been taken
  // over.
  if (Status status = convertLineWeightDwg2Dgn(layer->lineWeight(), m_record.weight); failed(status)) return status;
  if (Status status = convertColorDwg2Dgn(layer->color(), m_record.color); failed(status)) return status;
  // A layer's values are the level's own, so they go into the by-level fields and the overrides
  // are cleared.
  m_record.overrideLineStyle = m_record.overrideWeight = m_record.overrideColor = 0;
  // The table finds its levels by name, so a level that stands in one must not be renamed behind
  // its back.
  if (!m_isInTable) m_record.name = layer->name();
  m_record.description = limitLevelDescription(layer->description(), NameSide::Dgn);
  handled = true;
  return Status::Ok;
}

MsLevel* MsLevels::addLevel(std::unique_ptr<MsLevel> level) {
  if (MsLevel* present = findByName(level->getName())) return present;
  level->setDatabase(getDatabase());
  if (level->getLevelId() == 0) {
    // Reserved ids count as taken even while no level has them, so that the level they belong to
    // can still get its own.
    const auto isTaken = [this](std::uint32_t id) {
      return id == v8::kDefaultLevel || m_reserved.contains(id) || findById(id);
    };
    while (isTaken(m_lowestFreeId)) ++m_lowestFreeId;
    // The lookup ignores case, so a level "walls" gets the id that was reserved for "WALLS".
    const auto reserved = m_reservedOfName.find(level->getName());
    const bool isKnown = reserved != m_reservedOfName.end();
    level->m_record.levelId = isKnown ? reserved->second.levelId : m_lowestFreeId;
    level->m_record.levelCode = isKnown ? reserved->second.levelCode : m_lowestFreeId;
    if (isKnown) level->m_record.displayPriority = reserved->second.displayPriority;
  }
  MsLevel* added = take(std::move(level));
  if (!added) return nullptr;
  // From now on fromDwgEntity leaves the name alone.
  added->m_isInTable = true;
  m_levelOfId[added->getLevelId()] = added;
  m_levels.push_back(added);
  return added;
}

void MsLevels::reserve(const MsLevelRecord& level) {
  // An id of this size or more is still reserved but does not move the lowest free one. Otherwise
  // 0xFFFFFFFF + 1 would wrap to 0, and huge ids would use up the range.
  constexpr std::uint32_t kHighest = 1u << 30;  // in a damaged design it can be any number
  // Lower ones can be of levels that others still hide.
  if (level.levelId < kHighest) m_lowestFreeId = std::max(m_lowestFreeId, level.levelId + 1);
  // The size before the insertion is the place: 0 for the first id, 1 for the second. An id that
  // comes again keeps its first place and reserves no further name.
  const bool isNew = m_reserved.try_emplace(level.levelId, m_reserved.size()).second;
  if (isNew && !level.name.isEmpty()) m_reservedOfName.try_emplace(level.name, level);
}

// An import numbers names that become alike by their order.
std::vector<const MsLevel*> MsLevels::levelsToWrite() const {
  std::vector<const MsLevel*> levels(m_levels.begin(), m_levels.end());
  // Levels that were not reserved get a place behind the last one, and the stable sort keeps them
  // in the order of adding. With 7 and 3 reserved in that order and 3, 9, 7 added, the result is
  // 7, 3, 9.
  std::ranges::stable_sort(levels, {}, [this](const MsLevel* level) {
    const auto reserved = m_reserved.find(level->getLevelId());
    return reserved == m_reserved.end() ? m_reserved.size() : reserved->second;
  });
  return levels;
}

void MsLevels::addLevels(const LevelCache& cache) {
  int nameless = 0;
  for (const LevelDefinition* definition : cache.GetLevels()) {
    auto level = std::make_unique<MsLevel>();
    // The id comes along from the file, so addLevel gives a new one only where it is 0.
    level->fromLevelRecord(MsLevel::fromLevelDefinition(*definition));
    if (level->getName().isEmpty()) {
      level->setName(nameless == 0 ? KyString(L"anonymous") : KyString().format(L"anonymous_%d", nameless));
      ++nameless;
    }
    addLevel(std::move(level));
  }
}

MsLevel* MsLevels::findById(std::uint32_t levelId) const {
  const auto found = m_levelOfId.find(levelId);
  return found == m_levelOfId.end() ? nullptr : found->second;
}

std::int32_t MsLevels::resolveLineStyle(std::int32_t style, std::uint32_t levelId) const {
  // Other values, by cell among them, come back unchanged. By level on an unknown level gives 0.
  if (style != v8::kStyleByLevel) return style;
  const MsLevel* level = findById(levelId);
  return level ? static_cast<std::int32_t>(level->getLineStyle()) : 0;
}

Status MsLevelHeader::readFromFile(DgnFile& file) {
  m_levels.addLevels(file.GetLevelCacheR());
  return Status::Ok;
}

Status MsLevelHeader::writeToFile(DgnFile& file) {
  // An empty table touches neither cache, and its attachment need not exist.
  if (m_levels.getCount() == 0) return Status::Ok;
  if (m_attachmentId != 0) return writeToAttachment();
  LevelCache& cache = file.GetDictionaryModel().GetFileLevelCacheR();
  for (const MsLevel* level : m_levels.levelsToWrite()) createLevelInFile(cache, level->toLevelRecord());
  return write(cache);
}

Status MsLevelHeader::writeToAttachment() {
  const MsDatabase* file = m_levels.getDatabase();
  if (!file) return Status::MissingObject;
  // The way leads from the translator id to the id in the written file, then to the model that
  // holds the attachment and to the attachment itself. If a link is missing, the status is
  // KeyNotFound.
  const std::uint64_t dgnId = file->findMappedId(m_attachmentId);
  const DgnModel* model = file->findDgnModelForElement(dgnId);
  DgnAttachment* attachment = model ? model->FindDgnAttachmentByElementId(dgnId) : nullptr;
  if (!attachment) return Status::KeyNotFound;
  LevelCache& cache = attachment->GetFileLevelCacheR();
  // The order of adding will do here, since existing levels are updated and none gets a new place.
  for (const MsLevel* level : m_levels.levels()) updateLevelByName(cache, level->toLevelRecord());
  return write(cache);
}
