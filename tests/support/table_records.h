// Records for the symbol tables of a test's drawing.
#pragma once

#include "data/drawing.h"

// Makes a named record, puts it into the given symbol table and returns it opened, so that the
// caller can go on to fill it in. addLinetype does so with the dashes of a linetype, while
// dashesOf and nameOf read records back in a form that tests can compare.
template <class Record>
KyDbOpened<Record> addRecord(Drawing& drawing, SymbolTable table, const KyString& name) {
  auto record = std::make_unique<Record>();
  (void)record->setName(name);  // without one the table refuses it
  return Drawing::write<KyDbSymbolTable>(drawing.database.symbolTableId(table))->add(std::move(record));
}

inline KyDbObjectId addLinetype(Drawing& drawing, const KyString& name, const std::vector<double>& dashes) {
  const auto linetype = addRecord<KyDbLinetypeTableRecord>(drawing, SymbolTable::Linetype, name);
  (void)linetype->setNumDashes(static_cast<int>(dashes.size()));
  // The number of dashes is set first, since each length goes to an index below it.
  for (int i = 0; const double dash : dashes) (void)linetype->setDashLengthAt(i++, dash);
  return linetype->objectId();
}

inline std::vector<double> dashesOf(const KyDbLinetypeTableRecord& linetype) {  // to nine places
  std::vector<double> dashes;
  // Rounding lets lists be compared exactly: 0.30000000000000004 becomes 0.3.
  for (int i = 0; i < linetype.numDashes(); ++i) dashes.push_back(std::round(linetype.dashLengthAt(i) * 1e9) / 1e9);
  return dashes;
}
inline std::vector<double> dashesOf(KyDbObjectId linetype) {
  return dashesOf(*kydbPeek<KyDbLinetypeTableRecord>(linetype));
}

inline KyString nameOf(KyDbObjectId record) {  // empty for the null id
  const auto* named = kydbPeek<KyDbSymbolTableRecord>(record);
  return named ? named->name() : KyString();
}
