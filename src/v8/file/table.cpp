/*
 * Indexes table entries by id and by name, and reports their types and owner to the file.
 */
#include "v8/file/table.h"

#include "core/values/names.h"
#include "util/maps.h"
#include "v8/file/database.h"

KyString MsTableEntry::getTrimmedName() const { return trimName(m_name); }

MsTable::Added MsTable::add(MsTableEntry& entry) {
  if (m_byId.contains(entry.getElementId())) return Added::IdTaken;
  // The id was checked first, so a refused entry leaves both maps untouched. An entry renamed
  // later is still found under its old name.
  if (!m_byName.try_emplace(entry.getName(), &entry).second) return Added::NameTaken;
  m_byId.emplace(entry.getElementId(), &entry);
  return Added::Yes;
}

MsTableEntry* MsTable::findEntry(std::uint64_t translatorId) const {
  return findValue(m_byId, translatorId).value_or(nullptr);
}

MsTableEntry* MsTable::findEntry(const KyString& name) const { return findValue(m_byName, name).value_or(nullptr); }

void MsTable::registerEntries(MsDatabase& file, std::uint64_t headerId) const {
  for (const auto& [id, entry] : m_byId) {
    file.setElementType(id, entry->getType());
    file.setTableOwner(id, headerId);
  }
}
