/*
 * Gives new entries an id and hands them to the header, or to the table itself when there is no
 * header.
 */
#include "v8/tables/entry_table.h"

#include "v8/file/database.h"

void MsEntryTableBase::giveTranslatorId(MsTableEntry& entry) const {
  if (entry.getElementId() == 0 && getDatabase()) entry.setElementId(getDatabase()->nextElementId());
}

bool MsEntryTableBase::adopt(std::unique_ptr<MsTableEntry> entry) {
  // The id comes first, because add can refuse it.
  giveTranslatorId(*entry);
  if (add(*entry) != Added::Yes) return false;
  if (getHeader()) {
    getHeader()->addChild(std::move(entry));
    getHeader()->expectComponents(getHeader()->getChildCount());
  } else {
    keep(std::move(entry));
  }
  return true;
}
