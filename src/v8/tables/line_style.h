// The named line styles of a file, and the linetype that each line style number stands for. 0 is solid, 1 to 7 are the
// standard dashes; negative numbers are given here, to styles that the file has no definition for.
#pragma once

#include <unordered_map>

#include "v8/tables/entry_table.h"

class DgnFile;
class KyDbLinetypeTableRecord;
class LsResourceFileMap;
class MsLineStyleDef;

class MsLineStyleName final : public MsTableEntry {
 public:
  MsLineStyleName() : MsTableEntry(dgntype::kTableEntry, dgntable::kLineStyleNames) {}
  explicit MsLineStyleName(const KyString& name) : MsLineStyleName() { setName(name); }
  static MsLineStyleName* cast(MsElement* element) { return dynamic_cast<MsLineStyleName*>(element); }

  // 1 to 26, 0 for a name that is not built in. "{ Curtain }" is so only without a definition.
  int getBuiltInIndex() const;
  // A linetype with a legal name: the built-in pattern, else a solid one.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& linetype) override;

  std::int32_t styleNumber = 0;
  std::uint64_t definitionId = 0;  // a translator id; 0: none
};

class MsLineStyle final : public MsTableEntry {
 public:
  MsLineStyle();
  explicit MsLineStyle(const KyString& name);  // with a name entry
  ~MsLineStyle() override;

  const KyString& getName() const override;  // the name entry's, else the definition's, else its own
  void setName(const KyString& name) override;
  void setDwgName(const KyString& description) override;
  std::int32_t getStyleNumber() const { return m_number; }  // 0: none yet
  void setStyleNumber(std::int32_t number);                 // before it is added to its table
  void setTranslatorId(std::uint64_t id);                   // the name entry's too
  MsLineStyleName* getNameEntry() const { return m_nameEntry.get(); }
  void setNameEntry(std::unique_ptr<MsLineStyleName> entry);  // with its number
  std::uint64_t getDefinitionId() const { return m_nameEntry ? m_nameEntry->definitionId : 0; }
  MsLineStyleDef* getDefinition() const { return m_definition.get(); }
  void setDefinition(std::unique_ptr<MsLineStyleDef> definition);

  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& linetype) override;  // none without a name entry
  [[nodiscard]] Status finishDwgObject(KyDbObject& linetype) override;
  // Writes the linetype into the current file as a definition, and takes the name and the number that it has there.
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* linetype, bool& handled) override;

 private:
  std::int32_t m_number = 0;
  std::unique_ptr<MsLineStyleName> m_nameEntry;
  std::unique_ptr<MsLineStyleDef> m_definition;
};

// Names and definitions as a table of elements, before they are line styles.
class MsLineStyleNameHeader final : public MsTableHeader {
 public:
  MsLineStyleNameHeader() : MsTableHeader(dgntype::kTableHeader, dgntable::kLineStyleNames) {}
  [[nodiscard]] Status setContext(MsDatabase&) override { return Status::Ok; }
};
class MsLineStyleDefHeader final : public MsTableHeader {
 public:
  MsLineStyleDefHeader() : MsTableHeader(dgntype::kTableHeader, dgntable::kLineStyleDefs) {}
  [[nodiscard]] Status setContext(MsDatabase&) override { return Status::Ok; }
};

class MsLineStyles final : public MsEntryTable<MsLineStyle> {
 public:
  MsLineStyles() = default;
  ~MsLineStyles() override;
  void setDatabase(MsDatabase& file) { bind(&file, nullptr); }
  [[nodiscard]] Status collectStyleNumbers(DgnFile& file);  // the styles that the file names

  // Takes every style, also one whose name it has. A named one without a number gets a negative one.
  MsLineStyle* addLineStyle(std::unique_ptr<MsLineStyle> style);
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(m_styles.size()); }
  MsLineStyle* getAt(std::uint32_t index) const;  // the first for an index past the last
  MsLineStyle* findByNumber(std::int32_t number) const;
  const std::vector<MsLineStyle*>& styles() const { return m_styles; }  // in the order of adding

  // Made where the current drawing lacks it; "Continuous" for a style that nothing can draw. Never null on success.
  [[nodiscard]] Status getDwgLinetypeId(std::uint32_t number, KyDbObjectId& linetype) const;

  // Definitions reach a design file through a temporary file, which lives as long as the table. Null: none can be made.
  LsResourceFileMap* getResourceFileMap();

  // ---- No conversion calls these.
  // Takes the names and definitions out of their headers, a definition for the style that has its id. The names that
  // the line-style translator can draw get an empty one.
  [[nodiscard]] Status loadFromHeaders(MsLineStyleNameHeader* names, MsLineStyleDefHeader* definitions);

 private:
  void giveToItsStyle(std::unique_ptr<MsLineStyleDef> definition);

  std::vector<MsLineStyle*> m_styles;
  std::unordered_map<std::int32_t, MsLineStyle*> m_styleOfNumber;
  std::int64_t m_nextNegativeNumber = -1;
  std::shared_ptr<LsResourceFileMap> m_resourceFileMap;
  KyString m_resourceFilePath;
};

// The same for the current file's table; InvalidInput without one.
[[nodiscard]] Status getDwgLinetypeId(std::uint32_t lineStyle, KyDbObjectId& linetype);
