// Finds referenced files, and reads what the name maps keep about them.
#pragma once

#include <map>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/session/name_maps.h"

class KyDbDatabase;

// Looks for a file named in a reference: as given, beside the master file, by its bare name with the extension ".dgn".
// With the host search also where the host finds its files. Empty when nothing exists.
enum class HostSearch : bool { No, Yes };
KyString resolveReferenceFilePath(const KyString& secondName, const KyString& name, const KyString& masterPath,
                                  HostSearch search);
// The same for the two names that an attachment holds.
KyString findReferenceFile(const KyString& masterPath, const KyString& fullFileSpec, const KyString& attachName);

struct MsUnitsReading {
  double uorPerStorage = 10000.0;
  double storageUnitRatio = 1.0;
  double scale = 1.0;            // metres in a master or sub unit
  bool isUnknownSystem = false;  // the master unit is neither metric nor English
  int lunits = 2;
};
enum class UnitsChoice : std::uint8_t { Sub, Master };
MsUnitsReading readUnitsInfo(const MsUnitsInfo& info, UnitsChoice choice);

using MsReferenceBlocks = std::unordered_set<KyDbObjectId>;  // of external references
MsReferenceBlocks findReferenceBlocks(const KyDbDatabase& drawing);
// Turns the external references that are really used into blocks, but for the user's own. An import leaves those out
// that would put the drawing the user works on into itself.
[[nodiscard]] Status bindReferenceXrefs(KyDbDatabase& drawing, TransDirection direction,
                                        const MsReferenceBlocks& usersReferences = {});
// What is bound brings references of its own along that do not show in it: overlays, and what closes a ring. Those to
// drawings in a folder that is about to go are taken out.
void eraseReferencesInto(KyDbDatabase& drawing, const KyString& folder);

// ---- No conversion calls these.
// Which of the names a mapping renames, by the lower-cased name.
std::unordered_map<KyString, bool> flagMappedNames(const std::map<KyString, KyString>& mapping,
                                                   const std::vector<KyString>& names);
