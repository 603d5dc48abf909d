/*
 * Turns a chain of vertices into a polyline, or into a straight spline when its 3D vertices share
 * no plane, and reads polylines back. In toDwgEntity the plane test comes first, because the
 * normal it finds also orients the polyline and its thickness. On the way in, the look, the
 * vertices and the range are set before the base class takes the entity. The remaining methods
 * lend the vertices to hatch loops, strokes and outlines.
 */
#include "v8/geometry/line_string.h"

#include <algorithm>

#include "common/curves/lines.h"
#include "common/curves/outlines.h"
#include "common/curves/polylines.h"
#include "common/fills/boundaries.h"
#include "core/geometry/geometry.h"
#include "core/values/tolerance.h"
#include "platform/dgn/element/curves.h"

namespace {

// The distance from the plane, in drawing units, at which a vertex no longer counts as lying in
// it.
constexpr double kOffPlane = 1e-4;
constexpr double kNoPlace = 1e308;    // a vertex there voids the element
constexpr double kLeftOut = 1.7e300;  // and one there is passed over

// Gives 7 for (3, -7, 2). Unlike a length it squares nothing, so coordinates near 1e308 do not
// overflow.
double largestPart(const KyGeVector3d& v) { return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}); }

bool isLeftOut(const KyGePoint3d& point) { return largestPart(point.toVector()) >= kLeftOut; }

// The first three points that lie on no line give the plane, unless all lie level. Points on one line count as planar,
// and leave the normal as it is; two points do not.
bool isPlanar(const std::vector<KyGePoint3d>& points, KyGeVector3d& normal) {
  if (lieLevel(points)) {
    normal = KyGeVector3d::kUnitZ;
    return true;
  }
  if (points.size() == 2) return false;
  const KyGePoint3d& first = points[0];
  // Passes over repeats of the first point, which would give no direction.
  auto next =
      std::ranges::find_if(points, [&](const KyGePoint3d& point) { return largestPart(point - first) > kTiny; });
  if (next == points.end()) return true;
  const KyGeVector3d along = *next - first;
  const double x = std::abs(along.x), y = std::abs(along.y), z = std::abs(along.z);
  // The axis along which the direction is longest, y for (1, 4, 2). The division below is then by
  // more than kTiny.
  const auto axis = x > y && x > z ? &KyGeVector3d::x : y >= x && y > z ? &KyGeVector3d::y : &KyGeVector3d::z;

  bool hasNormal = false;
  for (++next; next != points.end(); ++next) {
    const KyGeVector3d reach = *next - first;
    // Takes away the part of reach that runs along the line. With along (2, 0, 0), a reach of (4,
    // 3, 0) leaves (0, 3, 0) and is off the line, while (6, 0, 0) leaves nothing.
    if (largestPart(reach - along * (reach.*axis / along.*axis)) <= kTiny) continue;
    if (!hasNormal) {
      const KyGeVector3d across = along.crossProduct(reach);
      // Keeps the division below from a zero length.
      if (across.length() == 0.0) return false;
      normal = across / across.length();
      hasNormal = true;
    }
    // The normal has length 1, so the product is a distance. Written as a negation so that a NaN
    // also counts as off the plane.
    if (!(std::abs(normal.dotProduct(reach)) < kOffPlane)) return false;
  }
  return true;
}

}  // namespace

Status MsLineString::fromElement(const ElementHandle& handle) { return readVertices(handle); }

Status MsLineString::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  object.reset();
  const auto hasNoPlace = [](const KyGePoint3d& point) { return largestPart(point.toVector()) >= kNoPlace; };
  // Ok without an object tells the caller that there is nothing to draw.
  if (std::ranges::any_of(points(), hasNoPlace)) return Status::Ok;
  std::vector<KyGePoint3d> vertices = getDwgPoints();

  std::optional<MsWidths> widths = getDwgWidths(LoneWidth::Even);
  if (widths && !drawsWidths()) widths.reset();
  const std::optional<double> thickness = is3d() ? getDwgThickness() : std::nullopt;
  // A strip skips isPlanar, so its normal is still zero below and comes from normalOfLine.
  const bool isStrip = vertices.size() == 2 && (thickness || (widths && widths->isVisible()));  // a spline has neither
  KyGeVector3d normal;
  if (is3d() && !isStrip && !isPlanar(vertices, normal)) {
    for (std::size_t i = 0; i < vertices.size(); ++i) {
      // The spline keeps its number of vertices: A, left out, B becomes A, A, B. At the very start
      // the origin steps in. The index serves both lists, so nothing may be erased before this
      // loop.
      if (isLeftOut(points()[i])) vertices[i] = i > 0 ? vertices[i - 1] : KyGePoint3d();
    }
    return complete(createStraightSpline(vertices), object);
  }
  // A polyline drops such vertices instead. This has to happen before it is built, so that the
  // width loop counts the same vertices as the polyline.
  if (is3d()) std::erase_if(vertices, isLeftOut);
  if (vertices.empty()) return Status::Ok;
  // Still zero for a strip and for points on one sloping line, which have no plane of their own.
  if (is3d() && normal.isZeroLength()) normal = normalOfLine(vertices);

  std::unique_ptr<KyDbPolyline> polyline;
  if (Status status = createPolyline(vertices, normal, polyline); failed(status)) return status;
  if (widths) {
    for (std::size_t i = 0; i < vertices.size(); ++i) {
      const MsWidths own = widths->step(i, vertices.size());
      if (Status status = polyline->setWidthsAt(static_cast<int>(i), own.start, own.end); failed(status)) return status;
    }
  }
  if (thickness) polyline->setThickness(upwardThickness(*thickness, normal));
  return complete(std::move(polyline), object);
}

Status MsLineString::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return Status::Ok;
  std::vector<KyGePoint3d> vertices;
  bool taken;
  // An entity without vertices is no error: the result is Ok and handled stays false.
  if (Status status = getPolylineVertices(*entity, taken, vertices); failed(status) || vertices.empty()) return status;
  if (Status status = takePolylineLook(*entity); failed(status)) return status;
  setDwgPoints(vertices);
  getRange();
  // Only this call can set handled, so the steps above must have succeeded first.
  return MsGrElement::fromDwgEntity(object, handled);
}

Status MsLineString::createElement(EditElementHandle& handle, DgnModelRef& model) {
  // A longer chain is refused, not split.
  if (getVertexCount() > kMaxDgnVertices) return Status::InvalidInput;
  const DgnLibraryStatus made = LineStringHandler::CreateLineStringElement(handle, points(), is3d(), &model);
  return failed(made) ? Status::DgnLibraryFailed : Status::Ok;
}

bool MsLineString::getStartPoint(KyGePoint3d& point) const {
  // Without vertices the caller's point stays untouched.
  if (points().empty()) return false;
  point = points().front();
  return true;
}

bool MsLineString::getEndPoint(KyGePoint3d& point) const {
  if (points().empty()) return false;
  point = points().back();
  return true;
}

Status MsLineString::getHatchLoopCurves(KyDbHatch& hatch, MsHatchLoop& loop) const {
  return appendStraightEdges(loop, points(), is3d(), hatch);
}

void MsLineString::strokeToSegments(std::vector<KyGeLineSeg2d>& segments, const KyGeVector3d& normal, double) const {
  appendStraightPieces<KyGePoint3d>(segments, points(), normal, is3d());
}

Status MsLineString::appendPolylineVertices(MsOutlineBuilder& outline, const MsWidths& widths) const {
  std::vector<KyGePoint3d> vertices = getDwgPoints();
  // The last vertex is the start of the next component, so a chain of three hands over two.
  if (!vertices.empty()) vertices.pop_back();
  return outline.addTaperedVertices(vertices, widths);
}
