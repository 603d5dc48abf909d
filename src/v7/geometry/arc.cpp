/*
 * Carries arcs between design file and drawing, and supplies their end points, vertices and hatch
 * edges. Conversions and hatch edges go through one geometry description that serves circles and
 * ellipses alike, while the end points are taken at the start angle and at start plus sweep. An
 * arc from the drawing gets its geometry first and its range afterwards, as the one follows from
 * the other. On the way out, a clockwise circular arc in 2D is exchanged for a polyline.
 */
#include "v7/geometry/arc.h"

#include "core/values/tolerance.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/coordinates.h"

template <class Point>
void MsV7Arc<Point>::computeRange() {
  MsV7RoundElement<Point>::computeRange();
  if constexpr (kAxes<Point> == 3) {
    KyGePoint3d low = this->getRangeLow(), high = this->getRangeHigh();
    for (double KyGePoint3d::*axis : {&KyGePoint3d::x, &KyGePoint3d::y, &KyGePoint3d::z}) {
      // An axis without extent is made one unit thick: an arc that lies flat at z = 5 gets a range
      // from 5 to 6.
      if (high.*axis - low.*axis < kTiny) high.*axis = low.*axis + 1.0;
    }
    double start = 0.0, end = 0.0;
    (void)this->getStartWidth(start);  // without one it stays 0
    (void)this->getEndWidth(end);
    // Half of the larger width, cut to whole units, widens x and y but not z: widths of 4 and 7
    // give 3.
    const double half = std::trunc(std::max(start, std::abs(end)) / 2);
    this->setRange(low - KyGeVector3d{half, half, 0.0}, high + KyGeVector3d{half, half, 0.0});
  }
}

template <class Point>
std::uint32_t MsV7Arc<Point>::estimateWords() const {
  constexpr std::uint32_t body = kAxes<Point> == 3 ? 32 : 22, fractions = kAxes<Point> == 3 ? 6 : 3;
  return MsV7GrElement::estimateWords() + body + this->wordListLinkageWords(fractions, false);
}

template <class Point>
bool MsV7Arc<Point>::isPointOnArc(const Point& point) const {
  const KyGeVector3d x = m_orientation.toDesign(KyGeVector3d::kUnitX), y = m_orientation.toDesign(KyGeVector3d::kUnitY);
  // The axes trade places when the secondary one is longer, so the ratio stays at most 1: radii of
  // 2 and 5 give a major axis of 5 and a ratio of 0.4.
  const bool swapped = m_secondary > m_primary;
  KyDbEllipse ellipse;
  const Status status = ellipse.set(inSpace(m_origin), x.crossProduct(y), swapped ? y * m_secondary : x * m_primary,
                                    swapped ? m_primary / m_secondary : m_secondary / m_primary);
  double angle;
  if (failed(status) || failed(ellipse.getParamAtPoint(inSpace(point), angle))) return false;
  // The ellipse counts its parameter from the major axis. Where that is the secondary axis, a
  // quarter turn leads back to the primary one: parameter 0 of the ellipse is then pi / 2 of the
  // arc.
  return this->geometry().isAngleInSweep(swapped ? angle + kPi / 2 : angle);
}

template <class Point>
Status MsV7Arc<Point>::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbArc* arc = KyDbArc::cast(object);
  const KyDbEllipse* ellipse = KyDbEllipse::cast(object);
  // Ok with handled still false says that the object is of no kind taken here.
  if (!arc && !ellipse) return Status::Ok;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;

  const KyDbRoundCurve& curve = arc ? static_cast<const KyDbRoundCurve&>(*arc) : *ellipse;
  MsArcGeometry geometry;
  if (Status status = readDwgArc(curve, kAxes<Point> == 3, geometry); failed(status)) return status;
  this->setGeometry(geometry);
  this->computeRange();
  return Status::Ok;
}

template <class Point>
Status MsV7Arc<Point>::createDwgEntity(std::unique_ptr<KyDbObject>& object) const {
  const MsArcGeometry geometry = this->geometry();
  object = createDwgArc(geometry);
  // A full turn has no ends that could trade places, and a bulge describes only circles, so
  // neither a full turn nor an ellipse becomes a polyline.
  const bool isClockwise = kAxes<Point> == 2 && m_sweep < 0.0 && !geometry.isFullTurn();
  return isClockwise && KyDbArc::cast(object.get()) ? createDwgPolyline(object) : Status::Ok;
}

// The arcs of the host run counter-clockwise; in a plane drawing only a polyline keeps another direction.
template <class Point>
Status MsV7Arc<Point>::createDwgPolyline(std::unique_ptr<KyDbObject>& object) const {
  auto polyline = std::make_unique<KyDbPolyline>(2);
  const KyGePoint3d start = toDwgPoint(this->pointAtAngle(m_start));
  const KyGePoint3d end = toDwgPoint(this->pointAtAngle(m_start + m_sweep));
  // The bulge is the tangent of a quarter of the sweep, negative for clockwise: a sweep of -pi / 2
  // gives tan(-pi / 8), about -0.414.
  if (Status status = polyline->addVertexAt(0, {start.x, start.y}, std::tan(m_sweep / 4)); failed(status))
    return status;
  if (Status status = polyline->addVertexAt(1, {end.x, end.y}); failed(status)) return status;
  // The arc is given up only now, when both vertices are in.
  object = std::move(polyline);
  return Status::Ok;
}

template <class Point>
bool MsV7Arc<Point>::getStartPoint(KyGePoint3d& point) const {
  point = inSpace(this->pointAtAngle(m_start));
  return true;
}

template <class Point>
bool MsV7Arc<Point>::getEndPoint(KyGePoint3d& point) const {
  point = inSpace(this->pointAtAngle(m_start + m_sweep));
  return true;
}

template <class Point>
bool MsV7Arc<Point>::appendVertices(std::vector<KyGePoint3d>& points) const {
  this->geometry().appendDefiningPoints(points);
  return true;
}

template <class Point>
Status MsV7Arc<Point>::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  HatchEdge edge;
  if (Status status = createArcEdge(this->geometry(), hatch, edge); failed(status)) return status;
  loop.appendCurve(hatchloop::kExternal, std::move(edge.curve), edge.type);
  return Status::Ok;
}

template <class Point>
void MsV7Arc<Point>::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal, double) const {
  appendArcPieces(pieces, this->geometry(), 3, normal);
}

template class MsV7Arc<KyGePoint2d>;
template class MsV7Arc<KyGePoint3d>;
