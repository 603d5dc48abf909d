// A dimension style as an entry of its file's table, and its conversions from and to the host's dimension styles.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "v8/dimstyle/dim_style_record.h"
#include "v8/tables/entry_table.h"

class DgnFile;
class DimensionStyle;

class MsDimStyle final : public MsTableEntry, public DimStyleRecord {  // its host-side name is its description
 public:
  MsDimStyle();
  using DimStyleRecord::extras;

  [[nodiscard]] Status readFromDgn(const DimensionStyle& style, const MsDatabase& file);
  [[nodiscard]] Status writeToDgn(DgnFile& target, const MsDatabase& file);

  // A new host style has only its name; finishDwgObject fills it, once it is in the drawing.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& style) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& style) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* style, bool& handled) override;
  // The number that the current file has for a linetype that was exported.
  [[nodiscard]] static Status lineStyleForLinetype(KyDbObjectId linetype, std::int32_t& lineStyle);

  // In the current drawing, under the name that the style has there. One that is there stays; none or a foreign one is
  // no failure.
  [[nodiscard]] Status writeRestoreRecord(const KyString& hostName) const;
  [[nodiscard]] Status readRestoreRecord(const KyString& hostName);

  bool isActiveStyle = false;  // becomes the file's active one when it is written
};

class MsDimStyles final : public MsEntryTable<MsDimStyle> {
 public:
  // -> the table's style of that name: when there is one already, the new one is destroyed. Null when its translator id
  // is taken. A style without a number gets the lowest free one.
  MsDimStyle* addEntry(std::unique_ptr<MsDimStyle> style);
  MsDimStyle* findByElementId(std::uint64_t dgnId) const;             // among those that were read or written
  std::uint64_t getActiveStyleId() const { return m_activeStyleId; }  // a DGN id; 0: none

  [[nodiscard]] Status loadFromFile(DgnFile& file);
  [[nodiscard]] Status saveToFile(DgnFile& file);

 private:
  std::unordered_map<std::uint64_t, MsDimStyle*> m_styleOfDgnId;
  std::unordered_set<std::uint32_t> m_numbers;
  std::uint32_t m_lowestFreeNumber = 1;  // none below it is free
  std::uint64_t m_activeStyleId = 0;
};

class MsDimStyleHeader final : public MsTableHeader {
 public:
  MsDimStyleHeader() : MsTableHeader(dgntype::kTableHeader, dgntable::kDimStyles) { setComplexHeader(true); }
  [[nodiscard]] Status setContext(MsDatabase& file) override { return m_table.bind(&file, this), Status::Ok; }
  MsDimStyles& getTable() { return m_table; }
  [[nodiscard]] Status writeToFile(DgnFile& file) { return m_table.saveToFile(file); }

 private:
  MsDimStyles m_table;
};
