// Levels, and the layers that they become and come from. A file has one table for its own levels and one for those of
// each attached file.
#pragma once

#include <unordered_map>

#include "core/design/level_base.h"
#include "v8/tables/entry_table.h"

class DgnFile;
class KyDbLayerTableRecord;
class LevelCache;
struct LevelDefinition;

struct MsLevelRecord {
  KyString name{};
  KyString description{};
  bool displayed = true;
  bool plotted = true;
  bool locked = false;
  bool frozen = false;
  std::uint32_t levelId = 0;            // 0: its table gives it one
  std::uint32_t overrideLineStyle = 0;  // of an attached file's level: the line style that it has here only
  std::uint32_t overrideWeight = 0;
  std::uint32_t overrideColor = 0;
  std::uint32_t lineStyle = 0;  // these three: by level
  std::uint32_t weight = 0;
  std::uint32_t color = 0;
  std::uint32_t levelCode = 0;
  std::uint32_t displayPriority = 0;
};

class MsLevel final : public MsTableEntry, public MsLevelbase {
 public:
  MsLevel() : MsTableEntry(dgntype::kTableEntry, dgntable::kLevels) {}

  static MsLevelRecord fromLevelDefinition(const LevelDefinition& definition);
  void fromLevelRecord(const MsLevelRecord& record) { m_record = record; }
  const MsLevelRecord& toLevelRecord() const { return m_record; }

  const KyString& getName() const override { return m_record.name; }
  void setName(const KyString& name) override { m_record.name = name; }
  const KyString& getDwgName() const override { return m_record.description; }
  void setDwgName(const KyString& description) override { m_record.description = description; }

  MsDatabaseBase* getDatabase() const override;
  void setDatabase(MsDatabase* file) { m_file = file; }
  const KyString& getLevelName() const override { return m_record.name; }
  std::uint32_t getLevelId() const override { return m_record.levelId; }
  void setLevelId(std::uint32_t id) { m_record.levelId = id; }  // before it is added to its table
  std::uint32_t getLevelCode() const override { return m_record.levelCode; }
  void setLevelCode(std::uint32_t code) { m_record.levelCode = code; }
  std::uint32_t getLineStyle() const override { return m_record.lineStyle; }
  void setLineStyle(std::uint32_t number) { m_record.lineStyle = number; }
  void overrideLineStyle(std::uint32_t number) { m_record.lineStyle = m_record.overrideLineStyle = number; }
  bool isLineStyleOverridden() const { return m_record.overrideLineStyle != 0; }
  std::uint32_t getColor() const { return m_record.color; }
  std::uint32_t getWeight() const { return m_record.weight; }
  std::uint32_t getDisplayPriority() const { return m_record.displayPriority; }
  bool isDisplayed() const { return m_record.displayed; }
  bool isFrozen() const { return m_record.frozen; }
  bool isShown() const { return isDisplayed() && !isFrozen(); }

  // A new layer has no name yet. Linetype and description come with finishDwgObject, once it is in the drawing.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& layer) override;
  [[nodiscard]] Status updateDwgRecord(KyDbObject& layer) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& layer) override;
  [[nodiscard]] Status applyToLayer(KyDbLayerTableRecord& layer) const;
  // Takes the layer's name too, unless the level stands in a table already.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* layer, bool& handled) override;

 private:
  friend class MsLevels;
  MsLevelRecord m_record;
  bool m_isInTable = false;
  MsDatabase* m_file = nullptr;
};

class MsLevels final : public MsEntryTable<MsLevel> {
 public:
  // -> the table's level of that name: when there is one already, the new one is destroyed. Null when its translator id
  // is taken. A level without an id gets what is reserved for its name, else the lowest free id, also as its code.
  MsLevel* addLevel(std::unique_ptr<MsLevel> level);
  void reserve(const MsLevelRecord& level);  // its id, code and priority for one of its name; the first has them
  void addLevels(const LevelCache& cache);   // those without a name are called "anonymous", "anonymous_1" ...

  MsLevel* findById(std::uint32_t levelId) const;
  std::int32_t resolveLineStyle(std::int32_t style, std::uint32_t levelId) const;  // the level's for one by level
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(m_levels.size()); }
  MsLevel* getAt(std::uint32_t index) const { return index < m_levels.size() ? m_levels[index] : nullptr; }
  const std::vector<MsLevel*>& levels() const { return m_levels; }  // in the order of adding
  std::vector<const MsLevel*> levelsToWrite() const;                // those that were reserved first, in their order

 private:
  std::vector<MsLevel*> m_levels;
  std::unordered_map<std::uint32_t, MsLevel*> m_levelOfId;
  std::unordered_map<KyString, MsLevelRecord, KyStringNoCaseHash, KyStringNoCaseEqual> m_reservedOfName;
  std::unordered_map<std::uint32_t, std::size_t> m_reserved;  // places in the order of reserving, by id
  std::uint32_t m_lowestFreeId = 1;                           // none below it is free
};

class MsLevelHeader final : public MsTableHeader {
 public:
  MsLevelHeader() : MsTableHeader(dgntype::kTableHeader, dgntable::kLevels) {}
  [[nodiscard]] Status setContext(MsDatabase& file) override { return m_levels.bind(&file, this), Status::Ok; }

  MsLevels& getLevels() { return m_levels; }
  void setAttachmentId(std::uint64_t id) { m_attachmentId = id; }  // a translator id; 0: the file's own levels

  [[nodiscard]] Status readFromFile(DgnFile& file);
  // Of an attachment only the levels that the attached file has; the attachment must have been written.
  [[nodiscard]] Status writeToFile(DgnFile& file);

 private:
  [[nodiscard]] Status writeToAttachment();

  MsLevels m_levels;
  std::uint64_t m_attachmentId = 0;
};
