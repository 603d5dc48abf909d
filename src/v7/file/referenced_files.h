// The names of other files in a V7 design, read and changed where they stand in its file.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/host/runtime/ky_array.h"
#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class MsV7Database;

struct MsV7ReferencedFile {
  enum class Kind : std::uint8_t { Design, Raster };
  Kind kind = Kind::Design;
  KyString name;         // as the design gives it
  KyString path;         // empty when the file was not found
  std::uint64_t id = 0;  // the position of its element in the file; all ones: the name stands elsewhere
};

std::vector<MsV7ReferencedFile> findReferencedFiles(const KyString& designPath);  // without the design itself

// Nothing is written unless every new path fits into a design file.
[[nodiscard]] Status changeV7ReferencePaths(const KyString& designPath, const KyArray<std::uint64_t>& ids,
                                            const KyArray<KyString>& newPaths);
// An open design takes over the names that its file has by now.
[[nodiscard]] Status rereadReferencedNames(MsV7Database& design);
