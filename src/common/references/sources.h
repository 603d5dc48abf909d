// Which file a reference becomes: one of its own name. Where that belongs to something else, it takes a number. What is
// made tells of its source, by the way there, which stays right when the project moves; so each reference finds its own
// file again.
#pragma once

#include <cstdint>
#include <functional>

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
bool isMadeOf(const KyString& madeFile, const KyString& source);  // as it tells

enum class MsReferenceUse : std::uint8_t {
  Make,           // anew, in place of what may be there
  Keep,           // as it is
  KeepProtected,  // a drawing that would be made anew, but may not be written
  LeaveOut,       // the host doesn't want the reference
};
struct MsReferenceFile {
  KyString path;
  MsReferenceUse use;
};
struct MsReferenceWish {
  MsReferenceSource source;
  std::uint32_t existingFileOperation = 0;
  bool showsNested = true;  // with the references that the source has itself
};
// The first of the names, which count from 0 and lack the extension, where one of these lies:
//
//                                                     without leave    with --overwrite, or the host's leave
//   nothing                                           made             made
//   what was made of this source                      kept             made anew
//   the same, imported by the user                    kept             kept
//   what this source was made of, or a copy of it,
//     but no drawing by hand                          as the two rows above
//   what was made of this source's last delivery,
//     but not imported by the user                    next name        made anew
//   all else: drawn by somebody, made of another
//     source or in another unit, damaged              next name        next name
//
// The drawing of a reference that somebody saved under another name than its design's counts as drawn by him.
// A free name is left to another source of that name if there is one, in the same folder or beside the user's own.
MsReferenceFile chooseReferenceFile(const MsReferenceWish& wish, const std::function<KyString(int)>& nameOf);
// What stands behind a name at its next try, as in OG--1: plans named OG1 and OG-1 can still be delivered.
KyString furtherNumber(int number);
// What the user has made of this design himself: it lies to his target as the design lies to the one that he imports.
// Empty without one.
KyString findUsersDrawing(const MsReferenceWish& wish);
// What the user has imported by name meanwhile, with another run, stays. Both lock the source while they save.
[[nodiscard]] Status saveReferenceDrawing(KyDbDatabase& drawing, const KyString& path, const KyString& source);
