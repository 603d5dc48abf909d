// The names by which a V7 design knows other files.
#pragma once

#include "platform/host/runtime/ky_string.h"

// An empty name stands for the design itself. False, and an empty path, when there is no such file.
bool resolveV7ReferencePath(const KyString& designPath, const KyString& storedName, KyString& path);

// A path that the design cannot hold in so many bytes of its code page loses its folder. False when it is empty, or
// cannot be held even so.
bool fitFileName(KyString& path, std::size_t longest);
