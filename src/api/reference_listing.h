// The files that a V7 design refers to, read and changed in the file itself: the file need not load as a design.
#pragma once

#include "api/dgnio.h"

// Appends one record for each reference that names a file other than the design itself. The caller owns them.
void listV7ReferenceFiles(const KyString& designPath, KyArray<MsDgnReferenceRecord*>& records);

// The ids are those of the records. Nothing is written unless every new path fits into a design file.
[[nodiscard]] Status changeV7ReferencePaths(const KyString& designPath, const KyArray<std::uint64_t>& ids,
                                            const KyArray<KyString>& newPaths);
