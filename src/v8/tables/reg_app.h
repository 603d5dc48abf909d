// Registered applications: the names under which extended data stands, in design files as in drawings.
#pragma once

#include "v8/tables/entry_table.h"

class DgnFile;

class MsRegApp final : public MsTableEntry {  // read from a file, its translator id is its DGN id
 public:
  MsRegApp() : MsTableEntry(dgntype::kTableEntry, dgntable::kRegApps) {}
  explicit MsRegApp(const KyString& name) : MsRegApp() { setName(name); }

  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& record) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* record, bool& handled) override;
};

class MsRegAppTable final : public MsEntryTable<MsRegApp> {
 public:
  // -> the table's application of that name: when there is one already, the new one is destroyed. Null when its
  // translator id is taken.
  MsRegApp* addRegApp(std::unique_ptr<MsRegApp> application);
  std::uint64_t findElementIdByName(const KyString& name) const;  // exactly; -> its translator id, 0 for none
  MsRegApp* findById(std::uint64_t translatorId) const { return findByEntryId(translatorId); }
};

class MsRegAppTableHeader final : public MsTableHeader {
 public:
  MsRegAppTableHeader() : MsTableHeader(dgntype::kTableHeader, dgntable::kRegApps) {}
  [[nodiscard]] Status setContext(MsDatabase& file) override { return m_table.bind(&file, this), Status::Ok; }
  MsRegAppTable& getTable() { return m_table; }

  [[nodiscard]] Status readFromFile(DgnFile& file);
  [[nodiscard]] Status writeToFile(DgnFile& file);  // afterwards findMappedId tells the DGN id of each

 private:
  MsRegAppTable m_table;
};
