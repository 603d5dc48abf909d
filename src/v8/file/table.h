// The bases of a file's tables (levels, fonts, styles, applications, named views), of their entries and of the header
// elements that hold them.
#pragma once

#include <map>

#include "v8/element/element.h"

class MsDatabase;

class MsTableEntry : public MsElement {
 public:
  virtual const KyString& getName() const { return m_name; }  // in the design file
  virtual void setName(const KyString& name) { m_name = name; }
  // The name in the drawing; several kinds of entries keep their description here instead.
  virtual const KyString& getDwgName() const { return m_dwgName; }
  virtual void setDwgName(const KyString& name) { m_dwgName = name; }
  KyString getTrimmedName() const;

 protected:
  using MsElement::MsElement;  // (type, kind of table)

 private:
  KyString m_name;
  KyString m_dwgName;
};

class MsTableHeader : public MsElement {
 public:
  // Binds the header's table to its file; called once, right after the header is made.
  [[nodiscard]] virtual Status setContext(MsDatabase& file) = 0;

 protected:
  using MsElement::MsElement;
};

// Finds entries by translator id and by exact name. They belong to the header, as its children, or to the table.
class MsTable {
 public:
  MsTable() = default;
  virtual ~MsTable() = default;
  MsTable(const MsTable&) = delete;
  MsTable& operator=(const MsTable&) = delete;

  enum class Added : std::uint8_t { Yes = 0, IdTaken = 1, NameTaken = 2 };
  Added add(MsTableEntry& entry);  // under the id and name that it has now

  MsTableEntry* findEntry(std::uint64_t translatorId) const;
  MsTableEntry* findEntry(const KyString& name) const;
  const std::map<std::uint64_t, MsTableEntry*>& entriesById() const { return m_byId; }
  const std::map<KyString, MsTableEntry*>& entriesByName() const { return m_byName; }

  void bind(MsDatabase* file, MsTableHeader* header) { m_file = file, m_header = header; }
  MsDatabase* getDatabase() const { return m_file; }
  MsTableHeader* getHeader() const { return m_header; }

  // Tells the file the type of each entry and that it belongs to this header.
  void registerEntries(MsDatabase& file, std::uint64_t headerId) const;

 protected:
  void keep(std::unique_ptr<MsTableEntry> entry) { m_owned.push_back(std::move(entry)); }  // one that no header holds

 private:
  std::map<std::uint64_t, MsTableEntry*> m_byId;
  std::map<KyString, MsTableEntry*> m_byName;
  std::vector<std::unique_ptr<MsTableEntry>> m_owned;
  MsDatabase* m_file = nullptr;
  MsTableHeader* m_header = nullptr;
};
