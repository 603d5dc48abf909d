// What a look into a design file finds, whatever its version.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/host/runtime/ky_string.h"

struct MsScanReference {
  KyString path;       // of a file that exists
  KyString modelName;  // empty: the file's default model
};

struct MsScanModelRecord {
  KyString name;
  bool isSheet = false;
  bool is3d = false;
  std::uint32_t convertibleCount = 0;
  std::uint32_t solidCount = 0;  // solids and surfaces
  std::vector<MsScanReference> references;
};

struct MsScanFileRecord {
  KyString defaultModelName;
  std::unordered_map<KyString, MsScanModelRecord> models;  // by lower-case name
};
