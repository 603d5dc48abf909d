#include "v7/geometry/polyline_parts.h"

#include <numbers>

#include "core/geometry/geometry.h"
#include "core/geometry/polyline_vertices.h"
#include "v7/file/database.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/line.h"
#include "v7/geometry/line_string.h"
#include "v7/geometry/polylines.h"

namespace {

constexpr double kTiny = 1e-7;

struct Vertex {
  KyGePoint3d point;  // in the world
  double bulge = 0.0;
  MsV7Widths widths;  // of the segment that starts here, like the bulge
};

struct Outline {
  std::vector<Vertex> vertices;
  KyGeVector3d normal;
  bool hasWidths = false;
  double evenWidth = 0.0;
  bool isOnlyLines = false;  // every straight segment is a component of its own
  bool hasPlinegen = false;
};

Status readOutline(const KyDbPolyline& polyline, Outline& outline) {
  outline.normal = polyline.normal();
  outline.hasPlinegen = polyline.hasPlinegen();
  outline.hasWidths = polyline.hasWidth();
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

Status readOutline(const KyDb2dPolyline& polyline, Outline& outline) {
  outline.normal = polyline.normal();
  outline.hasPlinegen = polyline.isLinetypeGenerationOn();
  outline.isOnlyLines = true;
  return visitVertices<KyDb2dVertex>(polyline, [&](const KyDb2dVertex& vertex) {
    const MsV7Widths widths{vertex.startWidth(), vertex.endWidth()};
    outline.vertices.push_back({polyline.vertexPosition(vertex), vertex.bulge(), widths});
    outline.hasWidths |= widths.isVisible();
  });
}

Status readOutline(const KyDb3dPolyline& polyline, Outline& outline) {
  return visitVertices<KyDb3dPolylineVertex>(polyline, [&](const KyDb3dPolylineVertex& vertex) {
    outline.vertices.push_back({.point = vertex.position(), .widths = {}});
  });
}

Status readOutline(const KyDbEntity& entity, Outline& outline) {
  if (const auto* polyline = KyDbPolyline::cast(&entity)) return readOutline(*polyline, outline);
  if (const auto* polyline = KyDb2dPolyline::cast(&entity)) return readOutline(*polyline, outline);
  if (const auto* polyline = KyDb3dPolyline::cast(&entity)) return readOutline(*polyline, outline);
  return Status::WrongObjectType;
}

template <class Point>
class PartsBuilder {
 public:
  PartsBuilder(MsV7ComplexGraphBase& element, const Outline& outline) : m_element(element), m_outline(outline) {}

  Status build() {
    const std::vector<Vertex>& vertices = m_outline.vertices;
    std::size_t next = m_element.getChildCount();
    for (std::size_t i = 1; i < vertices.size(); ++i) {
      if (Status status = addSegment(vertices[i - 1], vertices[i].point); failed(status)) return status;
    }
    for (; next < m_element.getChildCount(); ++next) m_element.getChild(next)->computeRange();
    return Status::Ok;
  }

 private:
  Status addSegment(const Vertex& from, const KyGePoint3d& to) {
    const bool hasLength = !(from.point == to);
    if (!hasLength && m_element.isClosed()) return Status::Ok;
    if (hasLength && std::abs(from.bulge) > kTiny) {
      bool isArc = false;
      if (Status status = addArc(from, to, isArc); failed(status) || isArc) return status;
    }
    if (m_outline.isOnlyLines || !hasLength) {
      addLine(from, to);
    } else {
      extendLineString(from.point, to);
    }
    return Status::Ok;
  }

  void addLine(const Vertex& from, const KyGePoint3d& to) {
    auto line = std::make_unique<Line>();
    line->setStartPoint(toDgnPoint<Point>(from.point));
    line->setEndPoint(toDgnPoint<Point>(to));
    add(std::move(line), from.widths);
  }

  void extendLineString(const KyGePoint3d& from, const KyGePoint3d& to) {
    if (!m_lineString || m_lineString->getVertexCount() >= v7::vertexLimit(kV7Axes<Point> == 3)) {
      auto lineString = std::make_unique<MsV7LineString<Point>>();
      lineString->appendVertex(toDgnPoint<Point>(from));
      MsV7LineString<Point>* started = lineString.get();
      add(std::move(lineString), {m_outline.evenWidth, m_outline.evenWidth});
      m_lineString = started;
    }
    m_lineString->appendVertex(toDgnPoint<Point>(to));
  }

  // A bulge that makes no arc leaves the segment straight.
  Status addArc(const Vertex& from, const KyGePoint3d& to, bool& isArc) {
    const KyGeVector3d normal = kV7Axes<Point> == 3 ? m_outline.normal : KyGeVector3d::kUnitZ;
    const double bulge = normal.dotProduct(m_outline.normal) < 0.0 ? -from.bulge : from.bulge;
    KyGePoint2d start, end, center;
    if (Status status = wcsToEcsPoint2d(from.point, start, normal); failed(status)) return status;
    if (Status status = wcsToEcsPoint2d(to, end, normal); failed(status)) return status;
    double radius = 0.0;
    isArc = computeArcFromBulge(start, end, bulge, radius, center);
    if (!isArc) return Status::Ok;
    KyGePoint3d origin;
    const double elevation = normal.dotProduct(from.point.toVector());
    if (Status status = ecsToWcsPoint(center, origin, normal, elevation); failed(status)) return status;

    auto arc = std::make_unique<MsV7Arc<Point>>();
    arc->setOrigin(toDgnPoint<Point>(origin));
    arc->setRadius(convertLengthDwg2Dgn(radius));
    const double angle = (start - center).angle();
    arc->setStartAngle(angle < 0.0 ? angle + 2 * std::numbers::pi : angle);
    arc->setSweepAngle(4 * std::atan(bulge));
    if constexpr (kV7Axes<Point> == 3) {
      MsV7Orientation<Point> plane;
      plane.setAxes(KyGeVector3d(KyGeVector3d::kUnitX).transformBy(KyGeMatrix3d::planeToWorld(normal)), normal);
      arc->setOrientation(plane);
    }
    const MsV7Widths& widths = from.widths;  // wider than the diameter makes no sense
    add(std::move(arc), {std::min(widths.start, 2 * radius), std::min(widths.end, 2 * radius)});
    return Status::Ok;
  }

  void add(std::unique_ptr<MsV7GrElement> part, const MsV7Widths& widths) {
    m_lineString = nullptr;
    copyLevelAndSymbology(*part, m_element);
    if (m_outline.hasWidths) setDgnWidths(*part, widths);
    if (MsV7Database* file = currentV7Database()) {
      part->setLinkage7D2F(MsV7IdState::InMemory, file->nextSequenceNumber());
    }
    m_element.addChild(std::move(part));
  }

  using Line = std::conditional_t<kV7Axes<Point> == 3, MsV7Line3D, MsV7Line2D>;

  MsV7ComplexGraphBase& m_element;
  const Outline& m_outline;
  MsV7LineString<Point>* m_lineString = nullptr;  // the last component while straight segments can join it
};

}  // namespace

void copyLevelAndSymbology(MsV7GrElement& target, const MsV7GrElement& source) {
  target.setLevel(source.getLevel());
  target.setColor(source.getColor());
  target.setLineStyle(source.getLineStyle());
  target.setWeight(source.getWeight());
  if (std::uint32_t custom; source.getModifierStyle(custom) && custom > 7) target.setModifierStyle(custom);
}

Status addPolylineParts(MsV7ComplexGraphBase& element, const KyDbEntity& entity) {
  Outline outline;
  if (Status status = readOutline(entity, outline); failed(status)) return status;
  if (outline.evenWidth > 0.0) setDgnWidths(element, {outline.evenWidth, outline.evenWidth});
  if (outline.hasPlinegen) element.setModifierMode(false);

  const KyDbPolyline* polyline = KyDbPolyline::cast(&entity);
  const bool isClosed = element.isClosed() || (polyline && polyline->isClosed());
  if (isClosed && !outline.vertices.empty()) outline.vertices.push_back(outline.vertices.front());
  if (element.is3D()) return PartsBuilder<KyGePoint3d>(element, outline).build();
  return PartsBuilder<KyGePoint2d>(element, outline).build();
}
