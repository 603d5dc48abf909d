/*
 * Reads a host polyline into an outline of plain vertices and cuts that outline into arcs, line
 * strings and lines. MsPolylineOutline::read picks a reader by the entity's class, and the flags
 * it sets decide how cutIntoComponents goes on. That function walks the vertices in order and
 * hands each pair to a Cutter, which appends to its list or lengthens the last line string. Points
 * stay in drawing coordinates until the Cutter converts them.
 */
#include "common/curves/components.h"

#include "common/curves/points.h"
#include "common/curves/polylines.h"
#include "core/geometry/geometry.h"
#include "core/geometry/polyline_vertices.h"
#include "core/values/tolerance.h"
#include "platform/host/geometry/ge.h"

namespace {

using Vertex = MsPolylineOutline::Vertex;

Status readOutline(const KyDbPolyline& polyline, MsPolylineOutline& outline) {
  outline.isLightweight = true;
  outline.normal = polyline.normal();
  outline.thickness = polyline.thickness();
  outline.hasPlinegen = polyline.hasPlinegen();
  outline.hasWidths = polyline.hasWidth();
  // No constant width means that the widths differ, so each straight segment must be a component
  // with widths of its own. Otherwise evenWidth holds for every line string.
  outline.isOnlyLines = outline.hasWidths && failed(polyline.getConstantWidth(outline.evenWidth));
  outline.vertices.resize(static_cast<std::size_t>(polyline.numVerts()));
  for (int i = 0; i < polyline.numVerts(); ++i) {
    Vertex& vertex = outline.vertices[static_cast<std::size_t>(i)];
    if (Status status = polyline.getPointAt(i, vertex.point); failed(status)) return status;
    if (Status status = polyline.getBulgeAt(i, vertex.bulge); failed(status)) return status;
    if (Status status = polyline.getWidthsAt(i, vertex.widths.start, vertex.widths.end); failed(status)) return status;
  }
  return Status::Ok;
}

Status readOutline(const KyDb2dPolyline& polyline, MsPolylineOutline& outline) {
  outline.normal = polyline.normal();
  outline.thickness = polyline.thickness();
  outline.hasPlinegen = polyline.isLinetypeGenerationOn();
  // This also keeps evenWidth out of use, which stays 0 here: no line strings arise.
  outline.isOnlyLines = true;
  return visitVertices<KyDb2dVertex>(polyline, [&](const KyDb2dVertex& vertex) {
    const MsWidths widths{vertex.startWidth(), vertex.endWidth()};
    outline.vertices.push_back({polyline.vertexPosition(vertex), vertex.bulge(), widths});
    outline.hasWidths |= widths.isVisible();
  });
}

Status readOutline(const KyDb3dPolyline& polyline, MsPolylineOutline& outline) {
  return visitVertices<KyDb3dPolylineVertex>(polyline, [&](const KyDb3dPolylineVertex& vertex) {
    outline.vertices.push_back({.point = vertex.position(), .widths = {}});
  });
}

// Holds references to the outline and the rules, so both must outlive it. Segments must come in
// the order of the polyline, as a line string grows without a check that the next segment starts
// at its end.
class Cutter {
 public:
  Cutter(const MsPolylineOutline& outline, const MsComponentRules& rules) : m_outline(outline), m_rules(rules) {}

  void addSegment(const Vertex& from, const KyGePoint3d& to) {
    const bool hasLength = !(from.point == to);
    if (!hasLength && m_rules.isShape) return;
    // When addArc finds no arc it has added nothing yet, and the segment goes on as a straight
    // one.
    if (hasLength && std::abs(from.bulge) > m_rules.flattestBulge && addArc(from, to)) return;
    // A segment without length becomes a line with two equal ends, which also ends the current
    // line string.
    if (m_outline.isOnlyLines || !hasLength) {
      add(MsComponent::Kind::Line, from.widths).points = {toDgn(from.point), toDgn(to)};
    } else {
      extendLineString(from.point, to);
    }
  }

  std::vector<MsComponent> components;

 private:
  KyGePoint3d toDgn(const KyGePoint3d& point) const { return toDgnPoint(point, m_rules.is3D); }

  MsComponent& add(MsComponent::Kind kind, const MsWidths& widths) {
    MsComponent& component = components.emplace_back();
    component.kind = kind;
    if (m_outline.hasWidths) component.widths = widths;
    return component;
  }

  void extendLineString(const KyGePoint3d& from, const KyGePoint3d& to) {
    // A full string is followed by one that repeats its last vertex: with a limit of 3, the points
    // A B C D E give A B C and C D E. The default limit of 0 gives every segment its own string.
    if (components.empty() || components.back().kind != MsComponent::Kind::LineString ||
        components.back().points.size() >= m_rules.vertexLimit) {
      add(MsComponent::Kind::LineString, {m_outline.evenWidth, m_outline.evenWidth}).points.push_back(toDgn(from));
    }
    components.back().points.push_back(toDgn(to));
  }

  // From the start of the chord. Only lightweight polylines know their arcs, however flat.
  bool findCenter(const KyGePoint2d& end, double bulge, KyGePoint2d& center, double& radius) const {
    if (!m_outline.isLightweight) return computeArcFromBulge({}, end, bulge, radius, center);
    const KyGeCircArc2d arc = KyGeCircArc2d::fromBulge({}, end, bulge);
    center = arc.center();
    radius = arc.radius();
    return true;
  }

  // False for a bulge that makes no arc.
  bool addArc(const Vertex& from, const KyGePoint3d& to) {
    // In 2D the arc is laid out around +Z whatever the polyline's normal is. If that normal points
    // down, the arc is seen from behind, and the bulge must change its sign to keep the curve on
    // its side of the chord.
    const KyGeVector3d normal = m_rules.is3D ? m_outline.normal : KyGeVector3d::kUnitZ;
    const KyGeVector3d x = normal.perpendicularVector(), y = normal.crossProduct(x), chord = to - from.point;
    const double bulge = normal.dotProduct(m_outline.normal) < 0.0 ? -from.bulge : from.bulge;
    KyGePoint2d center;
    double radius = 0.0;
    if (!findCenter({chord.dotProduct(x), chord.dotProduct(y)}, bulge, center, radius)) return false;

    const MsWidths& widths = from.widths;  // wider than the diameter makes no sense
    // With a radius of 2, a width of 5 becomes 4.
    MsArcGeometry& arc =
        add(MsComponent::Kind::Arc, {std::min(widths.start, 2 * radius), std::min(widths.end, 2 * radius)}).arc;
    arc.is3D = m_rules.is3D;
    arc.center = toDgn(from.point + x * center.x + y * center.y);
    arc.setAxes(x, normal);
    arc.primary = arc.secondary = convertLengthDwg2Dgn(radius);
    // The arc starts at the origin of the plane coordinates, so the direction from the center to
    // there is the start angle, brought into the range from 0 to a full turn.
    const double angle = (KyGePoint2d() - center).angle();
    arc.start = angle < 0.0 ? angle + kTwoPi : angle;
    // A bulge is the tangent of a quarter of the sweep: 1 gives a half circle, and a negative one
    // runs clockwise.
    arc.sweep = 4 * std::atan(bulge);
    return true;
  }

  const MsPolylineOutline& m_outline;
  const MsComponentRules& m_rules;
};

}  // namespace

// Expects a fresh outline, since most readers append vertices. After a failure, the vertices read
// so far remain.
Status MsPolylineOutline::read(const KyDbEntity& entity) {
  if (const KyDbCurve* curve = KyDbCurve::cast(&entity)) isClosed = curve->isClosed();
  if (const auto* polyline = KyDbPolyline::cast(&entity)) return readOutline(*polyline, *this);
  if (const auto* polyline = KyDb2dPolyline::cast(&entity)) return readOutline(*polyline, *this);
  if (const auto* polyline = KyDb3dPolyline::cast(&entity)) return readOutline(*polyline, *this);
  bool isStraight;
  std::vector<KyGePoint3d> points;
  if (Status status = getPolylineVertices(entity, isStraight, points); failed(status)) return status;
  for (const KyGePoint3d& point : points) vertices.push_back({.point = point, .widths = {}});
  return isStraight ? Status::Ok : Status::WrongObjectType;
}

std::vector<MsComponent> cutIntoComponents(const MsPolylineOutline& outline, const MsComponentRules& rules) {
  const std::vector<Vertex>& vertices = outline.vertices;
  Cutter cutter(outline, rules);
  for (std::size_t i = 1; i < vertices.size(); ++i) cutter.addSegment(vertices[i - 1], vertices[i].point);
  // The closing segment takes its bulge and widths from the last vertex. If the last vertex
  // already repeats the first, it has no length: a shape drops it, other outlines get a line
  // without length.
  if ((outline.isClosed || rules.isShape) && !vertices.empty()) cutter.addSegment(vertices.back(), vertices[0].point);
  return std::move(cutter.components);
}
