// Finds the file that a reference of a V7 design names.
#pragma once

#include "platform/host/runtime/ky_string.h"

// An empty name stands for the design itself. False, and an empty path, when there is no such file.
bool resolveV7ReferencePath(const KyString& designPath, const KyString& storedName, KyString& path);
