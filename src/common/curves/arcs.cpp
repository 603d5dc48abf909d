/*
 * Converts round curves between the host's entities and MsArcGeometry, which holds a center, two
 * axes with radii, a start and a signed sweep. Reading starts with the full curve in readFullTurn,
 * and readDwgArc adds the part that shows. Writing picks an arc or circle, an ellipse, a line or a
 * point by the radii. The host wants its arcs counter-clockwise and those of ellipses counted from
 * the longer axis, so Span sorts the ends and createDwgArc shifts the angles.
 */
#include "common/curves/arcs.h"

#include "common/curves/points.h"
#include "core/geometry/geometry.h"
#include "core/values/tolerance.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/geometry/ge.h"

namespace {

constexpr double kSmallestRatio = 1e-6;
constexpr double kShortestSweep = 1.001e-7;  // less than that, and the host takes the arc for a full turn

// What a counter-clockwise entity of the host has.
struct Span {
  // A negative sweep only swaps the ends: from 1 to -0.5 becomes -0.5 to 1. Equal ends stay equal
  // and so remain a full turn, while a very short arc is lengthened so as not to become one.
  Span(double from, double to) : start(std::min(from, to)), end(std::max(from, to)) {
    if (from != to) end = std::max(end, start + kShortestSweep);
  }
  double start, end;
};

// The direction of the point at a parameter, in the same turn.
double polarAngle(double parameter, double primary, double secondary) {
  // The correction is at most half a turn, so whole turns in the parameter survive. With equal
  // radii, 7 stays 7 and doesn't fall back to 0.717, which could put the end of an arc before its
  // start.
  return parameter + std::remainder(ellipseParamToAngle(parameter, primary, secondary) - parameter, kTwoPi);
}

// Any direction in the plane of a circle serves as its x axis.
KyGeVector3d axisAcross(const KyGeVector3d& normal) {
  // Starts from (1, 1, 1) and solves one coordinate so that the product with the normal is 0. It
  // divides by a coordinate above 0.5; if neither x nor y of a unit normal is, z is at least 0.7.
  // For (0, 0, 1) the result is (1, 1, 0), which setAxes brings to unit length.
  KyGeVector3d x{1.0, 1.0, 1.0};
  if (std::abs(normal.x) > 0.5) {
    x.x = -(normal.y + normal.z) / normal.x;
  } else if (std::abs(normal.y) > 0.5) {
    x.y = -(normal.x + normal.z) / normal.y;
  } else {
    x.z = -(normal.x + normal.y) / normal.z;
  }
  return x;
}

// The axis is for circles, which have none of their own.
MsArcGeometry readFullTurn(const KyDbRoundCurve& curve, bool is3D, const KyGeVector3d& axis) {
  MsArcGeometry arc;
  // Must be set before setAxes, which reads it.
  arc.is3D = is3D;
  arc.center = toDgnPoint(curve.center(), is3D);
  if (const KyDbEllipse* ellipse = KyDbEllipse::cast(&curve)) {
    arc.primary = convertLengthDwg2Dgn(ellipse->majorAxis().length());
    arc.secondary = convertLengthDwg2Dgn(ellipse->minorAxis().length());
    arc.setAxes(ellipse->majorAxis(), curve.normal());
    return arc;
  }
  // What is neither an ellipse nor a circle is taken for an arc without a check, so no other curve
  // may come here.
  const KyDbCircle* circle = KyDbCircle::cast(&curve);
  arc.primary = arc.secondary =
      convertLengthDwg2Dgn(circle ? circle->radius() : static_cast<const KyDbArc&>(curve).radius());
  arc.setAxes(axis, curve.normal());
  return arc;
}

// What shows of a round curve that is seen from its edge. Null for one without any size.
std::unique_ptr<KyDbEntity> createLineOfEdge(const MsArcGeometry& arc) {
  if (std::max(arc.primary, arc.secondary) < kTiny) return nullptr;
  const double tip = arc.primary >= arc.secondary ? 0.0 : kPi / 2;  // of the longer axis
  // The line must reach as far as the curve does: to its ends, and to the tips of the longer axis
  // that the sweep passes.
  std::vector<double> turns{arc.start, arc.start + arc.sweep};
  for (double angle : {tip, tip + kPi})
    if (arc.isAngleInSweep(angle)) turns.push_back(angle);
  // Sorts by the place along the longer axis, from its tip backwards. With radii 10 and 0, a sweep
  // from 0 to a quarter turn gives a line from 10 to 0, and one to half a turn a line from 10 to
  // -10.
  const auto [from, to] = std::ranges::minmax(turns, {}, [tip](double angle) { return -std::cos(angle - tip); });
  return std::make_unique<KyDbLine>(toDwgPoint(arc.pointAtAngle(from), arc.is3D),
                                    toDwgPoint(arc.pointAtAngle(to), arc.is3D));
}

}  // namespace

void MsArcGeometry::setAxes(const KyGeVector3d& xAxis, const KyGeVector3d& normal) {
  // The zero tolerance lets even a very short axis keep its direction; only one without any length
  // gets the x axis instead.
  x = (is3D ? xAxis : KyGeVector3d{xAxis.x, xAxis.y, 0.0}).normal({0.0, 0.0});
  if (x.isZeroLength()) x = KyGeVector3d::kUnitX;
  // In 2D the normal is ignored and y is x turned by a quarter counter-clockwise. A curve seen
  // from below must therefore show that in its sweep.
  y = is3D ? normal.crossProduct(x).normal() : KyGeVector3d{-x.y, x.x, 0.0};
}

KyGePoint3d MsArcGeometry::pointAtAngle(double angle) const {
  return center + (x * (primary * std::cos(angle)) + y * (secondary * std::sin(angle)));
}

bool MsArcGeometry::hasRadii() const { return primary >= kTiny && secondary >= kTiny; }

bool MsArcGeometry::isCircular() const { return std::abs(primary - secondary) <= kTiny; }

bool MsArcGeometry::isFullTurn() const {
  return sweep == 0.0 || std::abs(std::abs(sweep) - kTwoPi) <= 1e-6;  // some files leave it at 0
}

bool MsArcGeometry::isAngleInSweep(double angle) const {
  // Counts from the lower end of the sweep. For a start of 0 and a sweep of -90 degrees, an angle
  // of -45 lies 45 past that end and is inside. The added kTiny lets in an angle just before the
  // start, which is why the other end allows twice as much.
  const double turn = std::fmod(angle - (sweep < 0.0 ? start + sweep : start) + kTiny, kTwoPi);
  return isFullTurn() || (turn < 0.0 ? turn + kTwoPi : turn) <= std::abs(sweep) + 2 * kTiny;
}

KyDbExtents MsArcGeometry::extents() const {
  KyDbExtents box;
  box.addPoint(startPoint());
  box.addPoint(endPoint());
  for (double KyGeVector3d::*axis : {&KyGeVector3d::x, &KyGeVector3d::y, &KyGeVector3d::z}) {
    // Along this axis the curve has the same coordinate everywhere, and the end points have
    // already given it.
    if (x.*axis == 0.0 && y.*axis == 0.0) continue;
    // The coordinate is a sum of a cosine and a sine; it is greatest at this angle and least half
    // a turn further on. Both count only where the arc passes them.
    const double furthest = std::atan2(y.*axis * secondary, x.*axis * primary);
    for (double angle : {furthest, furthest + kPi}) {
      if (isAngleInSweep(angle)) box.addPoint(pointAtAngle(angle));
    }
  }
  return box;
}

void MsArcGeometry::appendDefiningPoints(std::vector<KyGePoint3d>& points) const {
  const double turn = sweep == 0.0 ? kTwoPi : sweep;
  const auto append = [&](double part) { points.push_back(toDwgPoint(pointAtAngle(start + turn * part), is3D)); };
  append(0.0);
  append(0.5);
  // The first and last points of a full turn coincide, so a point at two thirds gives the third
  // distinct one.
  if (isFullTurn()) append(1.0 / 1.5);
  append(1.0);
}

std::vector<KyGePoint3d> MsArcGeometry::chordPoints(int chords) const {
  const double turn = sweep == 0.0 ? kTwoPi : sweep;
  std::vector<KyGePoint3d> points;
  // Gives one point more than there are chords, both ends included. There must be at least one
  // chord, as the first point would come from 0 / 0 otherwise.
  for (int i = 0; i <= chords; ++i) points.push_back(pointAtAngle(start + turn * i / chords));
  return points;
}

Status readDwgArc(const KyDbRoundCurve& curve, bool is3D, MsArcGeometry& arc) {
  // The x axis has to be this vector, as the host counts the angles of an arc from it;
  // createDwgArc turns back from the same one.
  arc = readFullTurn(curve, is3D, curve.normal().perpendicularVector());
  double end;
  if (Status status = curve.startParam(arc.start); failed(status)) return status;
  if (Status status = curve.endParam(end); failed(status)) return status;
  arc.sweep = end - arc.start;
  // Seen from above, a curve whose normal points down runs the other way: from 0.5 to 2 becomes a
  // start of -0.5 and a sweep of -1.5.
  if (!is3D && curve.normal().z < 0.0) {
    arc.start = -arc.start;
    arc.sweep = -arc.sweep;
  }
  return Status::Ok;
}

MsArcGeometry readDwgEllipse(const KyDbRoundCurve& curve, bool is3D) {
  return readFullTurn(curve, is3D, is3D ? axisAcross(curve.normal()) : KyGeVector3d::kUnitX);
}

std::unique_ptr<KyDbEntity> createDwgArc(const MsArcGeometry& arc, double slack) {
  if (!arc.hasRadii()) return createLineOfEdge(arc);
  const double primary = convertLengthDgn2Dwg(arc.primary), secondary = convertLengthDgn2Dwg(arc.secondary);
  const KyGePoint3d center = toDwgPoint(arc.center, arc.is3D);
  // Measured again in drawing units, in which radii that passed hasRadii can still be too small.
  if (std::min(primary, secondary) <= kTiny) return std::make_unique<KyDbPoint>(center);
  const KyGeVector3d x = arc.x.normal(), normal = arc.normal();
  // Radii that differ by less than the slack, in drawing units, make a circular arc with the
  // primary one.
  if (std::abs(primary - secondary) < slack) {
    const double turn = normal.perpendicularVector().angleTo(x, normal);  // the host counts from there
    const Span span(turn + arc.start, turn + arc.start + arc.sweep);
    return std::make_unique<KyDbArc>(center, normal, primary, span.start, span.end);
  }

  const bool swapped = secondary > primary;
  const double ratio = swapped ? primary / secondary : secondary / primary;
  // Written as a negation so that a ratio that is not a number becomes a line too.
  if (!(ratio >= kSmallestRatio)) return createLineOfEdge(arc);

  const KyGeVector3d major = swapped ? normal.crossProduct(x) * secondary : x * primary;
  // With the secondary axis as the longer one, angles count from y: a start at 90 degrees becomes
  // 0.
  const double turn = swapped ? -kPi / 2 : 0.0;  // the host counts from the longer axis
  const Span span(turn + polarAngle(arc.start, primary, secondary),
                  turn + polarAngle(arc.start + arc.sweep, primary, secondary));
  return std::make_unique<KyDbEllipse>(center, normal, major, ratio, span.start, span.end);
}

std::unique_ptr<KyDbEntity> createDwgEllipse(const MsArcGeometry& ellipse) {
  if (!ellipse.hasRadii()) return createLineOfEdge(ellipse);
  const KyGePoint3d center = toDwgPoint(ellipse.center, ellipse.is3D);
  const double primary = convertLengthDgn2Dwg(ellipse.primary), secondary = convertLengthDgn2Dwg(ellipse.secondary);
  if (ellipse.is3D && std::min(primary, secondary) <= kTiny) return std::make_unique<KyDbPoint>(center);
  if (std::abs(primary - secondary) < kTiny) return std::make_unique<KyDbCircle>(center, ellipse.normal(), primary);

  const double ratio = std::min(primary, secondary) / std::max(primary, secondary);
  if (!(ratio >= kSmallestRatio)) return createLineOfEdge(ellipse);
  // Either end of the longer axis would do, as a full turn has no start that shows.
  const KyGeVector3d major = secondary > primary ? ellipse.y * -secondary : ellipse.x * primary;
  return std::make_unique<KyDbEllipse>(center, ellipse.normal(), major, ratio);
}
