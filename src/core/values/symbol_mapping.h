// Which layer each level of a design file becomes and which linetype each line style, and which level each layer of a
// drawing: by the user's mapping setup where it has an entry, else by the built-in rules. The names are legal and
// unique on their side.
#pragma once

#include <functional>
#include <set>
#include <vector>

#include "core/values/user_mapping.h"
#include "platform/host/runtime/status.h"

class KyDbDatabase;

// Levels that the user maps to one layer share it. Those that the design hides share another one, where the layer is
// there or others show on it.
MsNameMap buildImportLayerMapping(const std::vector<KyString>& levels, const MsNameMap& userMap,
                                  MsNameRegistry& layerNames, const std::set<KyString>& hiddenLevels = {});

// The host is told of styles that nothing can draw. The user's choice becomes "CONTINUOUS" then.
MsNameMap buildImportLineStyleMapping(const KyString& dgnFile, const std::vector<KyString>& lineStyles,
                                      const MsNameMap& userMap, MsNameRegistry& linetypeNames);

struct MsLevelOfLayer {
  KyString layer;
  KyString level;
  std::uint32_t levelNumber = 0;
  bool isShared = false;  // with a layer that has the better right to it
  bool isUsed = true;     // something lies on it, or there is a level for each layer
  bool isKnown = false;   // the design had this level before
  KyString wholeName{};   // of the level, where its name says less
};
// The levels of a version 8 design that are known before.
struct MsKnownLevels {
  std::function<const KyString*(const KyString& layer)> find;  // as the design spells it; null for none
  std::vector<KyString> namesOfDefault;                        // beside "0", whose layer can share it
};
enum class DependentLayers : bool { LeaveOut, Include };
// For version 8 files, whose levels have any number, in the order in which they are made. Layers that the user maps to
// one level share it; those that hide share another one where others show on it.
[[nodiscard]] Status buildExportLayerMapping(const KyDbDatabase& drawing, const MsNameMap& userMap,
                                             MsNameRegistry& levelNames, std::vector<MsLevelOfLayer>& levels,
                                             const MsKnownLevels& known = {},
                                             DependentLayers dependent = DependentLayers::LeaveOut);

// For files of both versions: the line style of each linetype, without the prefix that binding a reference leaves.
MsNameMap buildExportLineTypeMapping(KyDbDatabase& drawing, const MsNameMap& userMap);
