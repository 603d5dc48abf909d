// The files that a design refers to, and new paths for them. Those of a V8 design are read and changed through
// the DGN library.
#pragma once

#include "api/dgnio.h"

class MsDatabase;

// Appends one record for each reference that names a file other than the design itself. The caller owns them.
void listV7ReferenceFiles(const KyString& designPath, KyArray<MsDgnReferenceRecord*>& records);
void listV8ReferenceFiles(MsDatabase& file, KyArray<MsDgnReferenceRecord*>& records);

// The ids are those of the records. The file must have been opened for writing. An attachment whose new path names no
// design stays as it is.
[[nodiscard]] Status changeV8ReferencePaths(MsDatabase& file, const KyArray<std::uint64_t>& ids,
                                            const KyArray<KyString>& newPaths);

// What the file is; and for showing, the name shrinks to its bare file name without a logical prefix.
void classifyReferenceRecord(MsDgnReferenceRecord& record);
