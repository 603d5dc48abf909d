// Which drawing or design a file was made of. What is made tells it, by the way there, which stays right when the
// project moves; so each reference finds its own file again.
#pragma once

#include <cstdint>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class KyDbDatabase;
class MsDatabaseBase;
class MsModelBase;

struct MsReferenceSource {
  KyString path;
  double unit = 1.0;              // metres in one unit of the drawing on either side: the user chooses it for each trip
  KyString model{};               // of a design
  bool keepsMasterUnits = false;  // an export, which goes on counting in those of a design that it replaces
};

MsReferenceSource sourceOfImport(MsModelBase& model, const KyString& path, const KyString& modelName);
// The drawing as the source of that design, or of one with the same units.
MsReferenceSource sourceOfExport(KyDbDatabase& drawing, MsDatabaseBase& design);

// Of a design that an export makes, and of a drawing that an import makes, before they are saved there.
void tellSource(MsDatabaseBase& design, KyDbDatabase& drawing);
void tellSource(KyDbDatabase& drawing, const KyString& drawingPath, const MsReferenceSource& source,
                bool showsNested = false);
// What the user has imported by name meanwhile, with another run, stays. Both lock the source while they save.
[[nodiscard]] Status saveReferenceDrawing(KyDbDatabase& drawing, const KyString& path, const KyString& source);

// What a file tells of its source. One that the user has named himself tells also where its source lay before: when the
// project comes from another folder now, what its references became is found from there.
struct MsToldSource {
  KyString path{};                // empty: nothing
  std::int64_t unit = 0;          // nanometres, which no locale spells otherwise; 0: not known
  bool keepsMasterUnits = false;  // see MsReferenceSource
  KyString model{};
  bool showsNested = false;  // the references of its source, too
  KyString formerPath{};     // of the user's own
  KyString replacedPath{};   // likewise, when its references were last replaced; empty: as now
  KyString originPath{};     // what the source itself was made of then
  bool isRenamed = false;    // it was made under another name
  bool isUnread = false;     // there is a file, which nobody could read

  bool isUsers() const { return !formerPath.isEmpty(); }
  bool countsAs(const MsReferenceSource& source) const;
};
MsToldSource askForSource(const KyString& madeFile);
bool isMadeOf(const KyString& madeFile, const KyString& source);  // as it tells
