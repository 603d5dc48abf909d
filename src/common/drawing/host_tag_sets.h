// The host's tag sets on their way into a design file, where the extended data of entities finds them.
#pragma once

#include <cstdint>
#include <unordered_map>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class DgnTagSet;
class DgnTagSets;
struct MsTagSetDefinition;

struct MsExportedTagSet {
  struct Tag {
    std::uint16_t index = 0;
    std::uint16_t type = 0;
  };
  std::unordered_map<KyString, Tag> tags;
  std::uint64_t elementId = 0;  // of the definition in the design file; 0: there is none
};
using MsExportedTagSets = std::unordered_map<KyString, MsExportedTagSet>;

MsTagSetDefinition describeTagSet(DgnTagSet& set);  // tags are numbered from 0, columns that cannot be read counted

// Writes the host's tag sets into the current design file and lists them. The first failure is returned.
[[nodiscard]] Status exportTagSetDefinitions(DgnTagSets* sets, MsExportedTagSets& exported);
