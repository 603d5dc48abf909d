/*
 * Finds where two elements cross by turning them into host lines and ellipses and letting the host
 * intersect these. intersectV7Elements sorts each element into line or oval, tries the pairs from
 * the simplest on, and hands the selector of the association point to the function that fits.
 * Where there can be several results, the oval functions bring them into the order that the
 * selector counts in. Nothing is kept between calls, and place means something only after a result
 * of true.
 */
#include "v7/annotation/assoc_intersection.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/geometry.h"
#include "core/values/tolerance.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/geometry/ge.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/line_string.h"

namespace {

// Files hold whole UORs: lines in space that meet in the design pass each other by less than one.
constexpr KyGeTol kResolution{1.0, KyGeTol().equalVector};

using Points = std::vector<KyGePoint3d>;

// An ellipse or an arc. The host's ellipse always starts at the longer axis.
struct Oval {
  KyGePoint3d centre;
  KyGeVector3d x, y, normal;  // the element's own axes, of length 1
  double primary = 0.0, secondary = 0.0;
  double start = 0.0, sweep = kTwoPi;
  bool is3D = false;

  // Gives an arc a full turn as well; getOval puts in its start and sweep afterwards.
  template <class Point>
  static Oval of(const MsV7RoundElement<Point>& element) {
    const auto& orientation = element.getOrientation();
    return {inSpace(element.getOrigin()),
            orientation.toDesign(KyGeVector3d::kUnitX),
            orientation.toDesign(KyGeVector3d::kUnitY),
            orientation.toDesign(KyGeVector3d::kUnitZ),
            element.getPrimaryAxis(),
            element.getSecondaryAxis(),
            0.0,
            kTwoPi,
            kAxes<Point> == 3};
  }

  // Takes sweeps of either sign and forgives kTiny of rounding.
  bool isFullTurn() const { return std::abs(sweep) > kTwoPi - kTiny; }
  bool isCircle() const { return std::abs(primary - secondary) < kTiny; }
  // False for an axis without length.
  bool toHost(KyDbEllipse& ellipse) const {
    if (std::abs(primary) < kTiny || std::abs(secondary) < kTiny) return false;
    const double side = is3D ? 1.0 : -1.0;  // the half of the longer axis that the points are counted from
    const bool isUpright = secondary > primary;
    // The longer axis has to be the major one, with a ratio of at most 1, so angles are counted
    // from another axis when the secondary is longer. With primary 2 and secondary 4 in 3D, major
    // is y times 4, the ratio 0.5 and turn a quarter: a polar start of 90 degrees becomes 0. In 2D
    // major points along -y and the same start becomes 180. intersectOvals counts from this axis,
    // so side also decides which point a selector names.
    const KyGeVector3d major = isUpright ? y * (side * secondary) : x * primary;
    const double ratio = isUpright ? primary / secondary : secondary / primary;
    if (isFullTurn()) return succeeded(ellipse.set(centre, normal, major, ratio));
    const double turn = isUpright ? side * kPi / 2 : 0.0;
    // The host gets its arcs counter-clockwise, so a clockwise one is given from its end: on a
    // circle, start 90 and sweep -30 degrees become 60 to 90.
    double from = polar(sweep < 0.0 ? start + sweep : start) - turn;
    // An end that lies below the beginning is raised by full turns: 350 and 10 degrees become 350
    // and 370.
    double to = polar(sweep < 0.0 ? start : start + sweep) - turn;
    while (to < from) to += kTwoPi;
    // An arc without length still gets a little more than kTiny, so that its two ends stay apart.
    return succeeded(ellipse.set(centre, normal, major, ratio, from, std::max(to, from + 1.001 * kTiny)));
  }

 private:
  double polar(double parameter) const { return ellipseParamToAngle(parameter, primary, secondary); }
};

bool getOval(const MsV7GrElement& element, Oval& oval) {
  if (!visitAs<MsV7RoundElement>(element, [&](const auto& round) { return oval = Oval::of(round), true; }))
    return false;
  // A whole ellipse fails this visit and keeps the full turn from Oval::of, so the result is not
  // looked at.
  visitAs<MsV7Arc>(element, [&](const auto& arc) {  // an ellipse is whole
    oval.start = arc.getStartAngle();
    oval.sweep = arc.getSweepAngle();
    return true;
  });
  return true;
}

bool intersectLines(const KyDbLine& first, const KyDbLine& second, KyGePoint3d& place) {
  const KyGeLine3d line(first.startPoint(), first.endPoint());
  // Neither line ends at its points, so the crossing may lie outside both elements.
  return line.intersectWith(KyGeLine3d(second.startPoint(), second.endPoint()), place, kResolution);
}

// Both without end. Of two points the selector 0 names the one farther along the primary axis; in space, the one on the
// side that this angle from the axis marks.
bool intersectOvalLine(Oval oval, const KyDbLine& line, std::uint8_t selector, KyGePoint3d& place) {
  constexpr double kDividingAngle = 2.888519912050615;
  // The line may meet the part of the ellipse that an arc leaves out, so the arc is made whole.
  // oval is a copy, and the caller's arc keeps its sweep.
  oval.sweep = kTwoPi;
  KyDbEllipse ellipse;
  if (!oval.toHost(ellipse)) return false;
  // Only the direction of the plane counts, so it can pass through the origin.
  const KyGePlane plane({}, oval.normal);
  Points points;
  const Status status = ellipse.intersections(line, IntersectMode::ExtendBoth, points, oval.is3D ? &plane : nullptr);
  if (failed(status) || points.empty() || points.size() > 2) return false;
  bool isFirst = true;
  if (points.size() == 2) {
    // Take points at x = 5 and x = -5 on an unturned 2D oval: between is (-10, 0), its product
    // with x is negative, so points[0] lies farther along and selector 0 takes it. With a single
    // point the selector has no effect.
    const KyGeVector3d between = points[1] - points[0];
    if (oval.is3D) {
      // isFirst holds for the half turn that begins just above kDividingAngle: 3.0 and 4.0 give
      // points[0], 1.0 and 6.1 give points[1].
      const double angle = oval.x.angleTo(between, oval.normal);
      isFirst = angle <= kPi ? angle > kDividingAngle : angle - kPi <= kDividingAngle;
    } else {
      isFirst = between.dotProduct(oval.x) <= 0.0;
    }
    if (selector != 0) isFirst = !isFirst;
  }
  place = points[isFirst ? 0 : 1];
  return true;
}

// The selector counts the points on the second oval, counter-clockwise from where it starts; on an arc that runs
// clockwise it counts back from its end.
bool intersectOvals(const Oval& first, const Oval& second, std::size_t selector, KyGePoint3d& place) {
  KyDbEllipse a, b;
  if (!first.toHost(a) || !second.toHost(b)) return false;
  // The first oval counts as whole, an arc by being extended. The second keeps its ends, so a
  // point outside a second arc is neither found nor counted.
  const IntersectMode mode = first.isFullTurn() ? IntersectMode::OnBoth : IntersectMode::ExtendThis;
  const KyGePlane plane(b.center(), b.normal());
  Points points;
  if (failed(a.intersections(b, mode, points, &plane)) || selector >= points.size()) return false;

  KyGeVector3d reference = b.majorAxis();
  if (!second.isFullTurn()) {
    reference.rotateBy(b.startAngle(), b.normal());
    // The host arc starts where a clockwise arc ends, so the count is turned round: of two points,
    // selector 0 becomes 1.
    if (second.sweep < 0.0) selector = points.size() - 1 - selector;
  } else if (second.isCircle()) {
    // A circle has no longer axis to count from, so the count starts on the side away from the
    // first oval. With radius 6 about (0, 0) and (10, 0), and the normal upwards, the points (5,
    // 3.3) and (5, -3.3) stand at about 146 and 214 degrees, and selector 0 takes the upper one.
    reference = b.center() - a.center();
  }
  std::ranges::stable_sort(points, {},
                           [&](const KyGePoint3d& point) { return reference.angleTo(point - b.center(), b.normal()); });
  place = points[selector];
  return true;
}

template <class Point>
bool intersectLineString(const MsV7LineString<Point>& string, const KyDbLine& line, const KyGeVector3d& sight,
                         KyGePoint3d& place) {
  const KyGePlane plane({}, sight);
  // The first segment that gives exactly one point wins, and the selector has no say. A string of
  // one vertex or none never enters the loop.
  for (std::size_t i = 1; i < string.getVertexCount(); ++i) {
    const KyDbLine segment(inSpace(string.getVertexAt(i - 1)), inSpace(string.getVertexAt(i)));
    Points points;
    const Status status =
        line.intersections(segment, IntersectMode::ExtendThis, points, kAxes<Point> == 3 ? &plane : nullptr);
    if (failed(status) || points.size() != 1) continue;
    place = points.front();
    return true;
  }
  return false;
}

bool getSegment(const MsV7GrElement& element, std::size_t index, KyDbLine& line) {
  KyGePoint3d start, end;
  if (!getElementSegment(element, index, start, end)) return false;
  return succeeded(line.setStartPoint(start)) && succeeded(line.setEndPoint(end));
}

}  // namespace

bool intersectV7Elements(const MsV7GrElement& first, const MsV7GrElement& second, const MsV7AssocPoint& point,
                         const KyGeVector3d& normal, KyGePoint3d& place) {
  // By segments, a line, line string or shape counts as the one segment that its vertex names.
  // Otherwise only a true line passes hasLine, and line strings wait for the last case.
  const bool bySegments = point.kind == MsV7AssocPoint::Kind::SegmentIntersection;
  auto hasLine = [&](const MsV7GrElement& element, std::size_t segment, KyDbLine& line) {
    if (!bySegments && element.getType() != v7::type::kLine) return false;
    return getSegment(element, bySegments ? segment : 0, line);
  };
  KyDbLine firstLine, secondLine;
  const bool isFirstLine = hasLine(first, point.vertex, firstLine);
  const bool isSecondLine = hasLine(second, point.secondVertex, secondLine);
  if (isFirstLine && isSecondLine) return intersectLines(firstLine, secondLine, place);

  Oval firstOval, secondOval;
  const bool isFirstOval = getOval(first, firstOval);
  const bool isSecondOval = getOval(second, secondOval);
  if (isFirstLine && isSecondOval) return intersectOvalLine(secondOval, firstLine, point.selector, place);
  if (isFirstOval && isSecondLine) return intersectOvalLine(firstOval, secondLine, point.selector, place);
  // An oval has no segments, so for this kind one side must have been a line by now.
  if (bySegments) return false;
  if (isFirstOval && isSecondOval) return intersectOvals(firstOval, secondOval, point.selector, place);

  auto withLine = [&](const KyDbLine& line) {
    return [&](const auto& string) { return intersectLineString(string, line, normal, place); };
  };
  if (isFirstLine) return visitAs<MsV7LineString>(second, withLine(firstLine));
  // Without a true line on either side, as with two line strings, there is no result.
  return isSecondLine && visitAs<MsV7LineString>(first, withLine(secondLine));
}
