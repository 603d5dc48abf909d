// Which layer each level of a design file becomes and which linetype each line style, and which level each layer of a
// drawing: by the user's mapping setup where it has an entry, else by the built-in rules. The names are legal and
// unique on their side.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "core/session/host_records.h"
#include "core/values/names.h"
#include "platform/host/runtime/status.h"

class IDgnMappingSetup;
class KyDbDatabase;

using MsNameMap = std::map<KyString, KyString>;

// The user's entries, keyed by the lower-cased names of the side that is translated. Of two for one name the first
// counts. An empty target is no entry.
MsNameMap layerEntries(const IDgnMappingSetup& setup, TransDirection direction);
MsNameMap layerEntries(TransDirection direction);  // of the current setup; none without one
// Setups that are made from a design or a drawing name each of its line styles for itself. That asks for its own
// dashes, as does no entry; only a style without any finds the linetype that the drawing has by its name.
MsNameMap importLineTypeEntries(const IDgnMappingSetup& setup, const KyString& dgnFile,
                                const MsNameRegistry& linetypeNames);
MsNameMap exportLineTypeEntries(const IDgnMappingSetup& setup);
const KyString* userTarget(const MsNameMap& userMap, const KyString& name);  // in any letter case; null for none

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
  KyString wholeName{};   // of the level, where the file has room for a part of it
};
// For version 8 files, whose levels have any number. Layers that the user maps to one level share it; those that hide
// share another one where others show on it.
[[nodiscard]] Status buildExportLayerMapping(KyDbDatabase& drawing, const MsNameMap& userMap,
                                             MsNameRegistry& levelNames, std::vector<MsLevelOfLayer>& levels);

// For files of both versions: the line style of each linetype, without the prefix that binding a reference leaves.
MsNameMap buildExportLineTypeMapping(KyDbDatabase& drawing, const MsNameMap& userMap);
