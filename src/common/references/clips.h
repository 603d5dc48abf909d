// Clips of references. A design file has a boundary and any number of masks; an external reference and an underlay have
// one polygon, so that masks become holes which a bridge joins to the boundary.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/status.h"

class KyDbEntity;

using MsClipRing = std::vector<KyGePoint2d>;  // it may repeat its first point

struct MsReferenceClip {  // in drawing units
  MsClipRing boundary;    // empty: without bounds
  std::vector<MsClipRing> masks;
  KyGeMatrix3d toWorld;  // of the points (x, y, 0); the clip reaches without end along its z axis
};

// Of a block reference or an underlay that is open for write. Rings of fewer than three points are passed over.
[[nodiscard]] Status setReferenceClip(KyDbEntity& reference, const MsReferenceClip& clip);
// One that shows nothing of it.
[[nodiscard]] Status hideByClip(KyDbEntity& reference, const KyGeMatrix3d& toWorld = {});

// A clip in the world, as a closed polygon; empty for what shows whole.
struct MsWorldClip {
  std::vector<KyGePoint3d> polygon;
  bool isMask = false;  // it hides what lies inside

  // To what another clip, seen along the axis of this one, leaves too. False when that is nothing.
  [[nodiscard]] bool narrow(const MsWorldClip& other);
};

// The clip of a block reference or an underlay as a closed polygon in the world; empty when it shows whole.
[[nodiscard]] Status readReferenceClip(const KyDbEntity& reference, std::vector<KyGePoint3d>& polygon, bool& isMask);
KyGeMatrix3d planeOfOutline(const std::vector<KyGePoint3d>& outline);  // to the world; a rotation only

// What a clip cuts: the attached drawing, whose contents lie between two heights of its own.
struct MsClippedSpace {
  KyGeMatrix3d toWorld;
  double bottom = 0.0, top = 0.0;
};
// Moves the polygon so that a clip which reaches straight up and down cuts the drawing where its own did, which reaches
// along the normal of the polygon. -> by how much it is off at the bottom and the top; nothing, and the polygon stays,
// when no such clip cuts alike. A clip that does so anyway asks for no space.
std::optional<double> standClipUpright(std::vector<KyGePoint3d>& polygon,
                                       const std::function<MsClippedSpace()>& measure);

// Appends the outline of a curve, a face, or of those in a block; nothing for other kinds.
[[nodiscard]] Status boundaryFromEntities(const KyDbEntity& entity, std::vector<KyGePoint3d>& points);
