// How long dashes are in a drawing that keeps a linetype scale of its own.
#pragma once

#include <unordered_set>

#include "core/values/symbol_mapping.h"

class KyDbDatabase;

// Linetypes that the user's mapping setup chose for line styles of the design.
void recordUsersLinetypes(const MsNameMap& linetypeOfStyle, const MsNameMap& userMap);

// What an import leaves behind for the dashes of its entities.
struct MsNewDashes {
  double designLinetypeScale = 1.0;  // that they are made for
  std::unordered_set<KyString> usersLinetypes{};
  std::uint64_t firstOfImport = 0;  // a handle
};
// A drawing can keep a linetype scale of its own: entities from this handle on get dashes as long as the design shows
// them. What shows the dashes of a layer that was there before the import, or of a linetype that the user chose, shows
// them as his own entities do. No layer may be locked.
void fitNewDashes(KyDbDatabase& drawing, std::uint64_t firstNew, const MsNewDashes& dashes);
