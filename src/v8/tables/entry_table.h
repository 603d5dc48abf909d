// A table whose entries are all of one class.
#pragma once

#include "v8/file/table.h"

class MsEntryTableBase : public MsTable {
 protected:
  // Gives the entry a translator id when it has none, and makes it a child of the header. False: its id or its name is
  // taken, and it is destroyed.
  bool adopt(std::unique_ptr<MsTableEntry> entry);
  void giveTranslatorId(MsTableEntry& entry) const;
};

template <class Entry>
class MsEntryTable : public MsEntryTableBase {
 public:
  Entry* findByName(const KyString& name) const { return static_cast<Entry*>(findEntry(name)); }  // exactly
  Entry* findByEntryId(std::uint64_t translatorId) const { return static_cast<Entry*>(findEntry(translatorId)); }

 protected:
  Entry* take(std::unique_ptr<Entry> entry) {  // null when it was refused
    Entry* taken = entry.get();
    return adopt(std::move(entry)) ? taken : nullptr;
  }
};
