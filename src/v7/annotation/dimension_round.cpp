// Dimensions of angles, arcs, radii and diameters, and centre marks.
#include <cmath>

#include "common/dimensions/dimension_geometry.h"
#include "core/values/units.h"
#include "v7/annotation/dimension_import.h"
#include "v7/annotation/radius_point.h"
#include "v7/geometry/round_element.h"

namespace {

constexpr double kTiny = 1e-7;

// The point at a distance from the centre towards another one, turned about the centre.
KyGePoint3d onArc(const KyGePoint3d& centre, const KyGePoint3d& towards, double radius, double turn,
                  const KyGeVector3d& normal) {
  return centre + (towards - centre).normal().rotateBy(turn, normal) * radius;
}

}  // namespace

Status MsV7DimensionImport::createAngular() {
  KyGePoint3d centre;
  KyGePoint3d first;
  KyGePoint3d next;
  if (m_points.size() < 3 || !getPoint(0, centre) || !getPoint(1, first)) return Status::Ok;
  const KyGeVector3d normal = getNormal();
  double radius = convertLengthDgn2Dwg(centre.distanceTo(first) + m_points[1].offset);
  const bool hasStep = std::abs(m_record.stackStep) >= kTiny;
  double step = hasStep ? std::abs(convertLengthDgn2Dwg(m_record.stackStep)) : 0.0;
  const KyGePoint3d hostCentre = toHost(centre);
  const KyGePoint3d inPlane = toHost(first);
  KyGePoint3d from = inPlane;
  for (std::size_t i = 2; i < m_points.size(); ++i) {
    if (!getPoint(i, next)) return Status::Ok;
    if (i > 2 && m_record.isStacked) radius += step;
    const KyGePoint3d to = toHost(next);
    const KyGePoint3d arcPoint = onArc(hostCentre, from, radius, kTiny, normal);  // tells which side is measured
    std::unique_ptr<KyDbCenteredArcDimension> made;
    if (m_record.measuresAngle) {
      made = std::make_unique<KyDb3PointAngularDimension>(hostCentre, from, to, arcPoint, nullptr,
                                                          m_file->getDimStyleId());
    } else {
      made = std::make_unique<KyDbArcDimension>(hostCentre, from, to, arcPoint, nullptr, m_file->getDimStyleId());
    }
    const KyDbOpened<KyDbCenteredArcDimension> dimension = append(std::move(made));
    if (!dimension) return dimension.status();
    m_file->markDwgDimension(dimension->objectId(), i);
    placeInPlane(*dimension, normal, inPlane);
    applyText(*dimension, i);
    const MsV7DimPoint& point = m_points[i];
    applyJustification(*dimension, point.text);
    if (point.text == MsV7DimPoint::Text::Free) {
      const double turn = radius < kTiny ? 0.0 : convertLengthDgn2Dwg(point.offset) / radius;
      (void)dimension->setTextPosition(onArc(hostCentre, to, radius, turn, normal));  // cannot fail, like the next
    } else if (point.text == MsV7DimPoint::Text::Centred) {
      (void)dimension->setDimtix(true);
    }
    const Segment segment{
        .point = i, .place = i == 2 ? Place::First : Place::Middle, .isAngle = m_record.measuresAngle};
    if (Status status = applyStyle(*dimension, segment); failed(status)) return status;
    if (!hasStep) {
      step = computeDimensionTextSpace(*dimension, m_record.textHeight, m_record.stackedTextOffset,
                                       DimTextDirection::AlongLine);
    }
    if (!m_record.isStacked) from = to;
  }
  return Status::Ok;
}

Status MsV7DimensionImport::createRadial() {
  KyGePoint3d centre;
  KyGePoint3d onCircle;
  KyGePoint3d text;
  if (!getPoint(0, centre) || !getPoint(1, onCircle) || !getPoint(2, text)) return Status::Ok;
  const KyGeVector3d normal = getNormal();
  movePointOntoCircleDirection(centre, text, normal, onCircle);
  const KyGePoint3d hostCentre = toHost(centre);
  const KyGePoint3d chordPoint = toHost(onCircle);
  const KyGePoint3d textPoint = toHost(text);
  const bool isTextOutside = chordPoint.distanceTo(hostCentre) <= textPoint.distanceTo(hostCentre);
  const double leader = isTextOutside ? textPoint.distanceTo(chordPoint) : 0.0;
  const KyDbOpened<KyDbRadialDimension> dimension =
      append(std::make_unique<KyDbRadialDimension>(hostCentre, chordPoint, leader, nullptr, m_file->getDimStyleId()));
  if (!dimension) return dimension.status();
  placeInPlane(*dimension, normal, hostCentre);
  (void)dimension->setTextPosition(textPoint);  // cannot fail
  applyText(*dimension, 0);
  return applyStyle(*dimension, {});
}

Status MsV7DimensionImport::createDiametric() {
  KyGePoint3d centre;
  KyGePoint3d onCircle;
  if (!getPoint(0, centre) || !getPoint(1, onCircle)) return Status::Ok;
  const KyGeVector3d normal = getNormal();
  double leader = 0.0;
  if (m_points.size() > 2) {
    KyGePoint3d text;
    if (!getPoint(2, text)) return Status::Ok;
    const bool isTextOutside = onCircle.distanceTo(centre) <= text.distanceTo(centre);
    if (isTextOutside) leader = convertLengthDgn2Dwg(text.distanceTo(onCircle));
    movePointOntoCircleDirection(centre, text, normal, onCircle);
  }
  const KyDbOpened<KyDbDiametricDimension> dimension = append(std::make_unique<KyDbDiametricDimension>(
      toHost(onCircle), toHost(centre - (onCircle - centre)), leader, nullptr, m_file->getDimStyleId()));
  if (!dimension) return dimension.status();
  placeInPlane(*dimension, normal, toHost(centre));
  applyText(*dimension, 0);
  return applyStyle(*dimension, {});
}

// Of the circle that the centre is tied to, where it is tied to one.
double MsV7DimensionImport::measuredRadius(const KyGePoint3d& centre, const KyGePoint3d& onCircle) const {
  const auto& tie = m_points[0].association;
  const MsV7Element* circle =
      tie && tie->kind == MsV7AssocPoint::Kind::Arc ? m_file->findElementById(tie->elementId) : nullptr;
  const bool isRound = circle && (circle->getType() == v7::type::kArc || circle->getType() == v7::type::kEllipse);
  if (!isRound) return onCircle.distanceTo(centre);
  return m_element.is3D() ? static_cast<const MsV7RoundElement<KyGePoint3d>*>(circle)->getPrimaryAxis()
                          : static_cast<const MsV7RoundElement<KyGePoint2d>*>(circle)->getPrimaryAxis();
}

// A cross, and lines from it past the circle where the element asks for them.
Status MsV7DimensionImport::createCentreMark() {
  KyGePoint3d centre;
  KyGePoint3d onCircle;
  if (!getPoint(0, centre) || !getPoint(1, onCircle)) return Status::Ok;
  const KyGeVector3d normal = getNormal();
  const KyGeVector3d right = normal.perpendicularVector();
  const KyGeVector3d up = normal.crossProduct(right);
  const auto appendLine = [&](const KyGeVector3d& from, const KyGeVector3d& to) {
    auto line = std::make_unique<KyDbLine>(toHost(centre + from), toHost(centre + to));
    return append(std::move(line), Record::No).status();
  };

  const double size = std::abs(m_record.centreMarkSize);
  for (const KyGeVector3d& axis : {right, up}) {
    if (Status status = appendLine(axis * size, axis * -size); failed(status)) return status;
  }
  const bool isMarkAlone = m_record.kind == v7::dimension::kCentreMark;
  const double start = size + m_record.extensionOffset;
  const double end = measuredRadius(centre, onCircle) + m_record.extensionBeyond;
  if (end < start || (isMarkAlone && m_record.centreMarkSize >= 0.0)) return Status::Ok;
  const bool isRound = v7::dimension::isRound(m_record.kind);
  const std::pair<std::uint8_t, KyGeVector3d> sides[] = {{v7::centremark::kRight, right},
                                                         {v7::centremark::kLeft, -right},
                                                         {v7::centremark::kUp, up},
                                                         {v7::centremark::kDown, -up}};
  for (const auto& [flag, direction] : sides) {
    if (!isMarkAlone && !(isRound && m_record.centreMarkExtensions & flag)) continue;
    if (Status status = appendLine(direction * start, direction * end); failed(status)) return status;
  }
  return Status::Ok;
}
