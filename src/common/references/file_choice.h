// Which file a reference becomes: one of its own name. Where that belongs to something else, it takes a number.
#pragma once

#include <functional>

#include "common/references/sources.h"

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
