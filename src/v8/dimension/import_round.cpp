// Dimensions of angles, arcs, radii and diameters, and centre marks.
#include "core/values/tolerance.h"
#include "v8/dimension/dimension_import.h"

namespace {

// The host can tell no direction from a point in the centre.
KyGePoint3d offCentre(const KyGePoint3d& point, const KyGePoint3d& centre) {
  return point.isEqualTo(centre) ? point + KyGeVector3d::kUnitX : point;
}

std::optional<double> radiusOf(const KyDbEntity* entity) {
  if (const auto* circle = KyDbCircle::cast(entity)) return circle->radius();
  if (const auto* arc = KyDbArc::cast(entity)) return arc->radius();
  const auto* ellipse = KyDbEllipse::cast(entity);
  if (!ellipse || std::abs(ellipse->majorAxis().length() - ellipse->minorAxis().length()) >= kTiny) return std::nullopt;
  return ellipse->majorAxis().length();
}

// A text that the host would put there by itself gets no place of its own, so that it moves with its size. The host
// counts the leader up to the text, a design up to its middle; one in the circle needs none.
template <class Dimension>
void putTextAt(Dimension& dimension, const KyGePoint3d& position) {
  constexpr double kSlack = 1e-6;  // lengths went through the units of the design
  const double leader = dimension.leaderLength();
  const double tooFar = dimension.textPosition().distanceTo(position);
  if (tooFar <= kSlack) return;
  for (const double other : {leader - tooFar, 0.0}) {
    if (other < 0.0 || other == leader) continue;
    dimension.setLeaderLength(other);
    if (dimension.textPosition().distanceTo(position) <= kSlack) return;
  }
  dimension.setLeaderLength(leader);
  (void)dimension.setTextPosition(position);  // takes any
}

}  // namespace

Status MsDimensionImport::convertAngular() {
  if (m_points.size() < 3) return Status::Ok;
  const KyGeVector3d axis = m_record.isClockwise ? -m_record.axisZ() : m_record.axisZ();
  const KyGePoint3d centre = hostPoint(0);
  const DimArcMeasure measure = m_style.measuresAngle ? DimArcMeasure::Angle : DimArcMeasure::Length;
  double radius = convertLengthDgn2Dwg(m_points[1].point.distanceTo(m_points[0].point) + m_record.height);
  if (std::abs(radius) < kTiny) radius = 1.0;
  for (std::size_t i = 2; i < m_points.size(); ++i) {
    const std::size_t first = m_style.isStacked ? 1 : i - 1;
    const KyGePoint3d from = offCentre(hostPoint(first), centre);
    const KyGePoint3d to = offCentre(hostPoint(i), centre);
    const auto dimension = append(makeArcDimension(measure, {centre, from, to, radius, axis}, m_dimStyle));
    if (!dimension) return dimension.status();
    recordSegment(*dimension, i);
    placeInPlane(*dimension, centre);
    const DimPoint& at = m_points[i];
    dimension->setDimse1(m_points[first].isWitnessHidden);
    dimension->setDimse2(at.isWitnessHidden);
    applyJustification(*dimension, at.justification);
    if (at.justification == DimJustification::Free) {
      const double turn = convertLengthDgn2Dwg(at.textOffset.x) / radius;
      dimension->setTextPosition(pointOnArc(centre, from, radius + convertLengthDgn2Dwg(at.textOffset.y), turn, axis));
    }
    applyText(*dimension, i);
    applyDimensionOverrides(*dimension, {i, i == 2 ? DimPlace::First : DimPlace::Middle});
    if (m_style.isStacked) radius += stackStep(*dimension);
  }
  return Status::Ok;
}

// The third point lies on the line of the radius or diameter; a free text stands at an offset from it.
Status MsDimensionImport::convertRadial() {
  if (m_points.size() < 3) return Status::InvalidInput;
  const double leader = computeLeaderLength(hostPoint(0), hostPoint(1), hostPoint(2));
  const auto dimension =
      append(std::make_unique<KyDbRadialDimension>(hostPoint(0), hostPoint(1), leader, nullptr, m_dimStyle));
  if (!dimension) return dimension.status();
  placeInPlane(*dimension, hostPoint(0));
  applyText(*dimension, 0);
  applyDimensionOverrides(*dimension, {});
  const bool isFree = m_points[0].justification == DimJustification::Free;
  putTextAt(*dimension, isFree ? hostPoint(2) + hostTextOffset(0) : hostPoint(2));
  return Status::Ok;
}

Status MsDimensionImport::convertDiametric() {
  if (m_points.size() < 2) return Status::InvalidInput;
  const KyGePoint3d centre = hostPoint(0);
  const KyGePoint3d onCircle = hostPoint(1);
  const bool hasTextPoint = m_points.size() > 2;
  const double leader = hasTextPoint ? computeLeaderLength(centre, onCircle, hostPoint(2)) : 0.0;
  const auto dimension = append(
      std::make_unique<KyDbDiametricDimension>(onCircle, centre - (onCircle - centre), leader, nullptr, m_dimStyle));
  if (!dimension) return dimension.status();
  placeInPlane(*dimension, onCircle);
  applyText(*dimension, 0);
  applyDimensionOverrides(*dimension, {});
  if (hasTextPoint && m_points[0].justification == DimJustification::Free)
    putTextAt(*dimension, hostPoint(2) + hostTextOffset(0));
  return Status::Ok;
}

// Of the circle that the centre is tied to, where it is tied to one of this file.
double MsDimensionImport::measuredRadius() const {
  const double measured = hostPoint(0).distanceTo(hostPoint(1));
  const MsAttrDependencyBase* ties = m_element.dependencies().findGenericByAppValue(dimassoc::kPoints);
  const auto* root = ties && ties->getRootCount() == 1 ? ties->getRoot(0) : nullptr;
  if (!root) return measured;
  std::uint32_t outerType = 0;
  (void)m_file.findElementType(m_file.findDependencyTarget(root->assocElementId2), outerType);  // most have none
  KyDbObjectId circle;
  if (outerType == dgntype::kReference ||
      !m_file.findDwgIdForElement(m_file.findDependencyTarget(root->assocElementId), circle)) {
    return measured;
  }
  return radiusOf(KyDbOpened<KyDbEntity>(circle, OpenMode::Read).get()).value_or(measured);
}

Status MsDimensionImport::convertCenterMark() {
  if (m_points.size() < 2) return Status::InvalidInput;
  const DimCentreMark mark{.centre = hostPoint(0),
                           .normal = getNormal(),
                           .size = convertLengthDgn2Dwg(m_style.centreSize),
                           .gap = convertLengthDgn2Dwg(m_style.extensionOffset),
                           .reach = measuredRadius() + convertLengthDgn2Dwg(m_style.extensionBeyond),
                           .sides = m_style.centreSize < 0.0 ? centremark::kAllSides : std::uint8_t{0}};
  for (const DimLineEnds& ends : computeCentreMarkLines(mark)) {
    if (const auto line = append(std::make_unique<KyDbLine>(ends.start, ends.end)); !line) return line.status();
  }
  return Status::Ok;
}
