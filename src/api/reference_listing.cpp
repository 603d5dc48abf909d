/*
 * Turns the references found in a V7 design into records that the caller takes over, and decides
 * whether a record stands for a design, a drawing or something else. A record starts as a raster,
 * and only design references are classified.
 */
#include "api/reference_listing.h"

#include "api/database_list.h"
#include "platform/system/paths.h"
#include "v7/file/referenced_files.h"

void classifyReferenceRecord(MsDgnReferenceRecord& record) {
  using Kind = MsDgnReferenceRecord::Kind;
  bool isV8 = false;
  // Read before the name is shortened below, since the name serves when there is no path.
  KyString extension = splitPath(record.path.isEmpty() ? record.name : record.path).extension;
  if (extension.equalsNoCase(L".dgn") || (!record.path.isEmpty() && getDatabaseList()->probe(record.path, isV8)))
    record.kind = Kind::DesignFile;
  else
    record.kind = extension.equalsNoCase(L".dwg") ? Kind::Drawing : Kind::Other;

  record.name = splitPath(record.name).name;
  // "abc:plan.dgn" becomes "plan.dgn"; a colon in first place is left alone.
  if (std::size_t colon = record.name.findLast(L":"); colon != KyString::npos && colon > 0)
    record.name = record.name.mid(colon + 1);
}

void listV7ReferenceFiles(const KyString& designPath, KyArray<MsDgnReferenceRecord*>& records) {
  for (const MsV7ReferencedFile& file : findReferencedFiles(designPath)) {
    auto record = std::make_unique<MsDgnReferenceRecord>(
        MsDgnReferenceRecord{MsDgnReferenceRecord::Kind::Raster, file.name, file.path, file.id});
    if (file.kind == MsV7ReferencedFile::Kind::Design) classifyReferenceRecord(*record);
    records.append(record.release());
  }
}
