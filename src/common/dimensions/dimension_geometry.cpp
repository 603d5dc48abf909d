#include "common/dimensions/dimension_geometry.h"

#include <cmath>
#include <numbers>

#include "core/values/units.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_tables.h"

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kTiny = 1e-7;

double obliqueOf(const KyDbLinearDimension& dimension) {
  return std::abs(dimension.oblique()) < kTiny ? std::numbers::pi / 2 : dimension.oblique();
}

// The paragraph texts that the dimension draws.
template <class Visit>
Status forEachDrawnText(const KyDbDimension& dimension, Visit visit) {
  if (dimension.block().isNull()) return Status::NullObjectId;
  const KyDbOpened<KyDbBlockTableRecord> block(dimension.block(), OpenMode::Read);
  if (!block) return block.status();
  for (KyDbObjectId id : block->entityIds()) {
    if (const KyDbOpened<KyDbMText> text(id, OpenMode::Read); text) visit(*text);
  }
  return Status::Ok;
}

double drawnTextWidth(const KyDbDimension& dimension) {
  std::optional<double> width;
  // Without a drawing there is no width, and the text is centred where it begins.
  (void)forEachDrawnText(dimension, [&](const KyDbMText& text) { width = width.value_or(text.actualWidth()); });
  return width.value_or(0.0);
}

// The two ends of the line that a dimension of a circle measures; false for other classes, derived ones too.
bool getCircleLine(const KyDbDimension& dimension, KyGePoint3d& start, KyGePoint3d& end) {
  if (dimension.isA() == KyDbRadialDimension::desc()) {
    const auto& radial = static_cast<const KyDbRadialDimension&>(dimension);
    return start = radial.center(), end = radial.chordPoint(), true;
  }
  if (dimension.isA() == KyDbRadialDimensionLarge::desc()) {
    const auto& radial = static_cast<const KyDbRadialDimensionLarge&>(dimension);
    return start = radial.center(), end = radial.chordPoint(), true;
  }
  if (dimension.isA() == KyDbDiametricDimension::desc()) {
    const auto& diametric = static_cast<const KyDbDiametricDimension&>(dimension);
    return start = diametric.chordPoint(), end = diametric.farChordPoint(), true;
  }
  return false;
}

}  // namespace

double angleInPlane(const KyGeVector3d& direction, const KyGeVector3d& normal) {
  return normal.perpendicularVector().angleTo(direction, normal);
}

Status measureDimensionText(const KyDbDimension& dimension, double textHeight, KyGePoint2d& size) {
  KyString shown;
  if (Status status = dimension.formatMeasurement(shown, dimension.textOverride()); failed(status)) return status;
  KyDbMText text;
  if (Status status = text.setContents(shown); failed(status)) return status;
  if (Status status = text.setTextHeight(std::abs(convertLengthDgn2Dwg(textHeight))); failed(status)) return status;
  if (Status status = text.setTextStyle(dimension.dimtxsty()); failed(status)) return status;
  size = {text.actualWidth(), text.actualHeight()};
  return Status::Ok;
}

double computeDimensionTextSpace(const KyDbDimension& dimension, double textHeight, double textOffset,
                                 DimTextDirection direction) {
  const double height = std::abs(convertLengthDgn2Dwg(textHeight));
  const double offset = std::abs(convertLengthDgn2Dwg(textOffset));
  KyGePoint2d size;
  const bool isMeasured = succeeded(measureDimensionText(dimension, textHeight, size));
  const auto* rotated = KyDbRotatedDimension::cast(&dimension);
  if (!rotated) return isMeasured && size.y > 2.0 * height ? offset + size.y : 2.0 * height;
  if (direction == DimTextDirection::AlongLine) {
    return isMeasured && size.y > 2.5 * height ? offset + size.y + height : 2.5 * height;
  }
  const double slope = std::sin(rotated->rotation());
  if (!isMeasured || std::abs(slope) < kTiny) return 3.0 * height;
  const double across = std::sin(obliqueOf(*rotated));
  if (2.5 * height > std::abs(slope * size.x) && std::abs(across) > kTiny) return std::abs(2.5 * height / across);
  return std::abs(std::cos(obliqueOf(*rotated) + rotated->rotation()) * size.x);
}

Status computeRotatedTextPosition(const KyDbRotatedDimension& dimension, const KyGeVector3d& along,
                                  const KyGeVector3d& offset, KyGePoint3d& position) {
  KyGeMatrix3d toWorld;
  dimension.planeMatrix(toWorld);
  const KyGeMatrix3d toPlane = toWorld.inverse();
  const KyGePoint3d measured = dimension.firstExtensionPoint().transformBy(toPlane);
  const KyGePoint3d onLine = dimension.dimensionLinePoint().transformBy(toPlane);
  const auto atAngle = [](double angle) { return KyGeVector2d{std::cos(angle), std::sin(angle)}; };
  const KyGeVector2d line = atAngle(dimension.rotation());
  const KyGeVector2d extension = atAngle(dimension.rotation() + obliqueOf(dimension));
  const double across = line.cross(extension);
  if (std::abs(across) < kTiny) return Status::InvalidInput;
  const double reach = line.cross({onLine.x - measured.x, onLine.y - measured.y}) / across;
  KyGePoint3d start{measured.x + extension.x * reach, measured.y + extension.y * reach, onLine.z};
  position = start.transformBy(toWorld) + along * (0.5 * drawnTextWidth(dimension)) + offset;
  return Status::Ok;
}

KyGePoint3d computeTextCentre(const KyDbDimension& dimension, const KyGePoint3d& location,
                              const KyGeVector3d& direction, TextAttachment attachment) {
  const int column = (static_cast<int>(attachment) - 1) % 3;  // left, centre, right
  return location + direction * (drawnTextWidth(dimension) / 2 * (1 - column));
}

KyGePoint3d findRadialTextPoint(const KyDbDimension& dimension) {
  KyGePoint3d start;
  KyGePoint3d end;
  if (!getCircleLine(dimension, start, end)) return dimension.textPosition();
  if (start.distanceTo(end) < kTiny) return {};
  KyGeMatrix3d plane;
  dimension.planeMatrix(plane);
  const KyGeVector3d level = KyGeVector3d(KyGeVector3d::kUnitX).transformBy(plane);
  KyGePoint3d point;
  const KyGeLine3d line(start, end - start);
  return line.intersectWith(KyGeLine3d(dimension.textPosition(), level), point) ? point : dimension.textPosition();
}

Status computeLinearTextPoint(const KyDbDimension& dimension, double rotation, double extension, KyGePoint3d& point) {
  KyArray<KyGePoint3d> corners;
  Status measured = Status::InvalidInput;
  const Status status =
      forEachDrawnText(dimension, [&](const KyDbMText& text) { measured = text.getBoundingPoints(corners); });
  if (failed(status)) return status;
  if (failed(measured) || corners.length() != 4) return Status::InvalidInput;
  const double slope = std::abs(std::sin(extension - rotation));
  const double length = dimension.dimgap() / (slope < kTiny ? 1.0 : slope);
  point = corners[2] - KyGeVector3d{std::cos(extension), std::sin(extension), 0.0} * length;
  return Status::Ok;
}

Status findToleranceMode(const KyDbDimension& dimension, DimTolerance& mode) {
  mode = dimension.dimlim() ? DimTolerance::Limits : DimTolerance::None;
  if (dimension.dimlim() || !dimension.dimtol()) return Status::Ok;
  mode = DimTolerance::Deviations;
  return forEachDrawnText(dimension, [&](const KyDbMText& text) {
    const KyString& contents = text.contentsText();
    if (contents.contains(L"\\U+00B1") || contents.contains(L"\u00B1")) mode = DimTolerance::Symmetric;
  });
}

std::pair<KyGePoint3d, KyGePoint3d> computeAngularExtensionPoints(DimLineEnds first, DimLineEnds second,
                                                                  const KyGePoint3d& centre,
                                                                  const KyGePoint3d& arcPoint,
                                                                  const KyGeVector3d& normal) {
  if ((first.end - first.start).dotProduct(second.end - second.start) < 0.0) std::swap(first.start, first.end);
  double angle = (first.end - first.start).angleTo(second.end - second.start, normal);
  if (angle > kPi) {
    angle = 2 * kPi - angle;
    std::swap(first, second);
  }
  const KyGeVector3d toArc = arcPoint - centre;
  // On the arc, on the side of the centre where the arc point lies between the lines.
  const auto onArc = [&](const DimLineEnds& line, bool isFirst) {
    const bool isStartFarther = centre.distanceTo(line.start) > centre.distanceTo(line.end);
    const KyGeVector3d direction = ((isStartFarther ? line.start : line.end) - centre).normal();
    if (direction.isZeroLength()) return line.end;
    const double turn = isFirst ? direction.angleTo(toArc, normal) : toArc.angleTo(direction, normal);
    const bool isOnThisSide = turn < angle || turn > angle + kPi;
    return centre + direction * (isOnThisSide ? toArc.length() : -toArc.length());
  };
  std::pair<KyGePoint3d, KyGePoint3d> points{onArc(first, true), onArc(second, false)};
  if ((points.first - centre).angleTo(points.second - centre, normal) > kPi) std::swap(points.first, points.second);
  return points;
}

bool angularPointsNeedSwap(const KyGePoint3d& centre, const KyGePoint3d& arcPoint, const KyGePoint3d& first,
                           const KyGePoint3d& second, const KyGeVector3d& normal) {
  const double radius = centre.distanceTo(arcPoint);
  if (radius < kTiny || first.isEqualTo(centre) || second.isEqualTo(centre)) return false;
  const KyGeVector3d toFirst = centre + (first - centre).normal() * radius - arcPoint;
  const KyGeVector3d toSecond = centre + (second - centre).normal() * radius - arcPoint;
  return !toFirst.isZeroLength() && !toSecond.isZeroLength() && toFirst.angleTo(toSecond, normal) < kPi;
}

MsQuaternion linearPlaneQuaternion(const KyGeVector3d& normal, double angle) {
  const KyGeMatrix3d toWorld = KyGeMatrix3d::planeToWorld(normal);
  KyGeMatrix3d axes;
  axes.setAxes({}, KyGeVector3d{std::cos(angle), std::sin(angle), 0.0}.transformBy(toWorld).normal(),
               KyGeVector3d{-std::sin(angle), std::cos(angle), 0.0}.transformBy(toWorld).normal(), normal);
  return MsQuaternion().setFromMatrix(axes.transpose());
}

KyGeVector3d dimensionNormal(const MsQuaternion& orientation) {
  const KyGeVector3d normal = orientation.rotateVector(KyGeVector3d::kUnitZ);
  return normal.z < 0.0 ? -normal : normal;
}
