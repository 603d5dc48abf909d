// Arcs and ellipses as design files have them, and the host's entities that stand for them.
#pragma once

#include <memory>
#include <vector>

#include "core/values/tolerance.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/status.h"

class KyDbEntity;
class KyDbRoundCurve;

// center + x primary cos t + y secondary sin t, in UORs. Either radius can be the longer one.
struct MsArcGeometry {
  KyGePoint3d center;
  KyGeVector3d x{1.0, 0.0, 0.0};  // unit vectors at a right angle
  KyGeVector3d y{0.0, 1.0, 0.0};
  double primary = 1.0;
  double secondary = 1.0;
  double start = 0.0;     // a parameter, not the direction of the point
  double sweep = kTwoPi;  // negative: clockwise
  bool is3D = false;      // else it lies at height 0, and its normal is +Z

  KyGeVector3d normal() const { return is3D ? x.crossProduct(y).normal() : KyGeVector3d{0.0, 0.0, 1.0}; }
  void setAxes(const KyGeVector3d& xAxis, const KyGeVector3d& normal);  // any length; in 2D the normal doesn't count
  KyGePoint3d pointAtAngle(double angle) const;
  KyGePoint3d startPoint() const { return pointAtAngle(start); }
  KyGePoint3d endPoint() const { return pointAtAngle(start + sweep); }

  bool hasRadii() const;    // neither is all but 0
  bool isCircular() const;  // in the file; the drawing may fail to tell other radii apart too
  bool isFullTurn() const;
  bool isAngleInSweep(double angle) const;
  KyDbExtents extents() const;

  // In the drawing: start, middle and end, and one more where these would give no plane.
  void appendDefiningPoints(std::vector<KyGePoint3d>& points) const;
  std::vector<KyGePoint3d> chordPoints(int chords) const;  // one more than chords, in UORs
};

// Of a circle, an arc or an ellipse. A 2D arc that is seen from behind runs clockwise.
[[nodiscard]] Status readDwgArc(const KyDbRoundCurve& curve, bool is3D, MsArcGeometry& arc);
// Of a circle or a whole ellipse.
MsArcGeometry readDwgEllipse(const KyDbRoundCurve& curve, bool is3D);

// An arc when the radii differ by less than the slack, in drawing units, else a part of an ellipse; either runs
// counter-clockwise. A line for one that is seen from its edge, a point when the drawing can't tell a radius from 0,
// null when there is none.
std::unique_ptr<KyDbEntity> createDwgArc(const MsArcGeometry& arc, double slack = kTiny);
// The same for the whole ellipse or circle.
std::unique_ptr<KyDbEntity> createDwgEllipse(const MsArcGeometry& ellipse);
