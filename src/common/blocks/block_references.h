// Block references as shared cells and referenced files of all versions see them: what their blocks are, and their
// clips. A clip is a polygon in a plane of its own with distances in front and behind.
#pragma once

#include <vector>

#include "core/session/trans_context.h"
#include "platform/host/database/db_object.h"

class KyDbBlockReference;
class KyDbEntity;

bool isInsideBlock(MsBlockStack references, KyDbObjectId block);  // a damaged drawing can lead there again
// Both false for a null id and a record that cannot be opened.
bool isNonLayoutBlock(KyDbObjectId block);
bool isExternalReferenceBlock(KyDbObjectId block);  // attached or overlaid

// Images, underlays and external references. Design files attach them to a model, never to a cell.
bool isAttached(const KyDbEntity& entity);
KyString fileOfAttached(const KyDbEntity& attached);

bool hasArea(const KyDbBlockReference& reference);  // none with a scale of 0 along X or Y
// As its own, but a scale of 0 along Z counts as 1: what is flat looks the same, and the host can move it.
KyGeMatrix3d transformOfBlock(const KyDbBlockReference& reference);

inline constexpr double kNoClipDistance = 1e300;  // nothing is clipped in front or behind

struct MsBlockClip {
  std::vector<KyGePoint2d> points;     // UORs, in clip space; the last one repeats the first
  KyGeMatrix3d inverseBlockTransform;  // of the reference when it was clipped
  KyGeMatrix3d clipToWorld;
  double frontDistance = kNoClipDistance;
  double backDistance = kNoClipDistance;
  bool isInverted = false;          // what lies inside is hidden
  std::vector<KyGePoint2d> hidden;  // once it is turned: the points as they were
};

// The transform carries the points (x, y, 0) into the drawing. Ok and no filter when the boundary has no area. The
// reference is open for write or in no drawing.
[[nodiscard]] Status addClipFilter(KyDbBlockReference& reference, const KyArray<KyGePoint2d>& boundary,
                                   const KyGeMatrix3d& transform, const KyGeVector3d& normal, double frontDistance,
                                   double backDistance, bool isInverted);
// Found is false for a reference that shows whole, as one does whose clip is switched off.
[[nodiscard]] Status readClipFilterOfBlockReference(const KyDbBlockReference* reference, bool& found,
                                                    MsBlockClip& clip);
// Whether the clip of the reference hides all of a flat outline. The transform is that of the reference's owner, and
// leads to where the outline lies.
bool isBeyondClip(const KyDbBlockReference& reference, const KyGeMatrix3d& transform,
                  const std::vector<KyGePoint3d>& outline);
// For a copy that was moved by the offset, in no drawing: its clip goes back to where it was.
void moveClipBack(KyDbBlockReference& copy, const KyGeVector3d& offset);
// Design files have no clips that hide what lies inside: such a clip becomes one around the whole reference with the
// polygon as a hole.
void turnInvertedClip(const KyDbBlockReference& reference, MsBlockClip& clip);
// Appends the boundary to the polygon, closed and in world points behind the given transform.
[[nodiscard]] Status getClipPolygonOfBlockReference(const KyDbBlockReference* reference, const KyGeMatrix3d& transform,
                                                    bool& found, std::vector<KyGePoint3d>& polygon);

// ---- No conversion calls these.
// addClipFilter for a reference that is closed.
[[nodiscard]] Status addClipFilterToBlockReference(const KyArray<KyGePoint2d>& boundary, const KyGeMatrix3d& transform,
                                                   const KyGeVector3d& normal, KyDbObjectId reference,
                                                   double frontDistance, double backDistance, bool isInverted);
