// The drawing of an external reference becomes a design file of its own, by an export inside the running one, in the
// folder of the outermost target. Each drawing is exported once.
#pragma once

#include "common/references/reference_units.h"
#include "core/session/host_records.h"
#include "platform/host/database/db_object.h"
#include "platform/host/runtime/status.h"

class KyDbBlockReference;
class KyDbDatabase;

struct MsExportedReference {
  KyString drawingPath;
  KyString path;  // of the design file; for a drawing that is missing or cannot be read, its own
  KyString modelName;
  MsReferenceUnits units;  // those of the master when there is no file
  bool isFlat = false;     // known to be 2D
};

// Not handled: the options do not ask for it, or it has no size; the host is told.
[[nodiscard]] Status exportXrefToReferenceFile(const KyDbBlockReference& reference, const MsDgnExportOptions& options,
                                               bool& handled, MsExportedReference& exported);
// Not one that is unloaded, invisible or on a frozen layer. A layer that is off hides only what lies on its layer "0".
bool showsReference(const KyDbBlockReference& reference);
// Those that the model space of a drawing shows: version 7 shows none of them where its design is attached in turn.
enum class Overlays : bool { Hidden, Shown };  // there, whatever the version
void recordHiddenReferences(const KyDbDatabase& drawing, Overlays overlays, const KyDbObjectIdArray& frozenLayers = {});
// What the running export has made of a drawing so far. False: nothing.
bool findExportedReference(const KyString& drawingPath, MsExportedReference& exported);
