#include "v7/geometry/ellipse.h"

#include <numbers>

#include "core/geometry/geometry.h"
#include "platform/host/entities/db_hatch.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/hatch_loops.h"

namespace {

constexpr double kTiny = 1e-7;
constexpr double kSmallestRatio = 1e-6;

// Any direction in the plane of a circle serves as its x axis.
KyGeVector3d axisAcross(const KyGeVector3d& normal) {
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

}  // namespace

template <class Point>
std::uint32_t MsV7Ellipse<Point>::estimateWords() const {
  const bool is3D = kV7Axes<Point> == 3;
  return MsV7GrElement::estimateWords() + (is3D ? 28 : 18) + this->wordListLinkageWords(is3D ? 4 : 1, false);
}

template <class Point>
Status MsV7Ellipse<Point>::fromDwgEntity(const KyDbObject* object, bool& handled, MsBlockStack blocks) {
  handled = false;
  const KyDbCircle* circle = KyDbCircle::cast(object);
  const KyDbEllipse* ellipse = KyDbEllipse::cast(object);
  if (!circle && !ellipse) return Status::Ok;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled, blocks); failed(status) || !handled) return status;

  if (circle) {
    m_origin = toDgnPoint<Point>(circle->center());
    m_primary = m_secondary = convertLengthDwg2Dgn(circle->radius());
    m_orientation = {};
    if constexpr (kV7Axes<Point> == 3) m_orientation.setAxes(axisAcross(circle->normal()), circle->normal());
  } else {
    m_origin = toDgnPoint<Point>(ellipse->center());
    m_primary = convertLengthDwg2Dgn(ellipse->majorAxis().length());
    m_secondary = convertLengthDwg2Dgn(ellipse->minorAxis().length());
    m_orientation.setAxes(ellipse->majorAxis(), ellipse->normal());
  }
  this->computeRange();
  return Status::Ok;
}

// Null for an ellipse that is no more than a line.
template <class Point>
std::unique_ptr<KyDbEntity> MsV7Ellipse<Point>::createOutline() const {
  const KyGePoint3d center = toDwgPoint(m_origin);
  const KyGeVector3d normal = m_orientation.toDesign(KyGeVector3d::kUnitZ);
  const double primary = convertLengthDgn2Dwg(m_primary), secondary = convertLengthDgn2Dwg(m_secondary);
  if (kV7Axes<Point> == 3 && std::min(primary, secondary) <= kTiny) return std::make_unique<KyDbPoint>(center);
  if (std::abs(primary - secondary) < kTiny) return std::make_unique<KyDbCircle>(center, normal, primary);

  const double ratio = std::min(primary, secondary) / std::max(primary, secondary);
  if (ratio < kSmallestRatio) return nullptr;
  const KyGeVector3d major = secondary > primary ? KyGeVector3d{0.0, -secondary, 0.0} : KyGeVector3d{primary, 0.0, 0.0};
  return std::make_unique<KyDbEllipse>(center, normal, m_orientation.toDesign(major), ratio);
}

template <class Point>
Status MsV7Ellipse<Point>::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (m_primary < kTiny || m_secondary < kTiny) return Status::Ok;
  std::unique_ptr<KyDbEntity> outline = createOutline();
  if (!outline) return Status::Ok;
  if (Status status = this->postDwgEntity(std::move(outline), target, ids); failed(status)) return status;
  return this->createDwgHatches(target, ids, inSpace(m_origin));
}

template <class Point>
bool MsV7Ellipse<Point>::getNormal(KyGeVector3d& normal) const {
  normal = m_orientation.toDesign(KyGeVector3d::kUnitZ);
  return true;
}

template <class Point>
Status MsV7Ellipse<Point>::collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const {
  return appendAsLoop(*this, hatch, loops);
}

template <class Point>
Status MsV7Ellipse<Point>::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  if (m_primary < kTiny || m_secondary < kTiny) return Status::Ok;
  std::vector<KyGePoint2d> center;
  const Point origin[] = {m_origin};
  if (Status status = toDwgPlane<Point>(origin, hatch.normal(), center); failed(status)) return status;
  const double primary = convertLengthDgn2Dwg(m_primary), secondary = convertLengthDgn2Dwg(m_secondary);
  if (std::abs(primary - secondary) < kTiny) {
    const auto circle = std::make_shared<KyGeCircArc2d>(center[0], primary);
    loop.appendCurve(hatchloop::kDefault, circle, HatchEdgeType::CircularArc);
    return Status::Ok;
  }
  const KyGeVector3d longer = primary < secondary ? -KyGeVector3d::kUnitY : KyGeVector3d::kUnitX;
  KyGeVector2d major;
  const Status status = wcsToEcsVector2d(m_orientation.toDesign(longer), major, hatch.normal());
  if (failed(status)) return status;
  major.normalize();
  loop.appendCurve(hatchloop::kDefault,
                   std::make_shared<KyGeEllipArc2d>(center[0], major, KyGeVector2d{-major.y, major.x},
                                                    std::max(primary, secondary), std::min(primary, secondary)),
                   HatchEdgeType::EllipticalArc);
  return Status::Ok;
}

// A hexagon.
template <class Point>
void MsV7Ellipse<Point>::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                             double) const {
  std::vector<Point> corners;
  for (int i = 0; i < 6; ++i) corners.push_back(this->getPointAtAngle(i * std::numbers::pi / 3));
  corners.push_back(corners.front());
  appendStraightPieces<Point>(pieces, corners, normal);
}

template class MsV7Ellipse<KyGePoint2d>;
template class MsV7Ellipse<KyGePoint3d>;
