/*
 * Derives the size, spacing and place of a dimension's value from the host dimension. The value is
 * measured in a temporary text, and the spacing of stacked lines follows from that size and from
 * the angles of the dimension. The text position comes from where the extension line meets the
 * dimension line, computed in the dimension's plane and then moved to the world. Text heights and
 * offsets given as design lengths are converted first, so sizes and spacings are lengths of the
 * drawing.
 */
#include "core/dimension_geometry.h"

#include <cmath>
#include <numbers>

#include "core/units.h"
#include "platform/host/db_dimension.h"
#include "platform/host/db_tables.h"
#include "platform/host/db_text.h"

namespace {

constexpr double kTiny = 1e-7;

double obliqueOf(const KyDbLinearDimension& dimension) {
  // An oblique angle of 0 means none is set: the extension lines then stand at right angles to the
  // dimension line.
  return std::abs(dimension.oblique()) < kTiny ? std::numbers::pi / 2 : dimension.oblique();
}

// Of the first paragraph text that the dimension draws; 0 without one.
double drawnTextWidth(const KyDbDimension& dimension) {
  const KyDbOpened<KyDbBlockTableRecord> block(dimension.block(), OpenMode::Read);
  if (!block) return 0.0;
  for (KyDbObjectId id : block->entityIds()) {
    if (const KyDbOpened<KyDbMText> text(id, OpenMode::Read); text) return text->actualWidth();
  }
  return 0.0;
}

}  // namespace

double angleInPlane(const KyGeVector3d& direction, const KyGeVector3d& normal) {
  return normal.perpendicularVector().angleTo(direction, normal);
}

Status measureDimensionText(const KyDbDimension& dimension, double textHeight, KyGePoint2d& size) {
  KyString shown;
  if (Status status = dimension.formatMeasurement(shown, dimension.textOverride()); failed(status)) return status;
  // Lives only for this call and belongs to no drawing. The size is written only after every step
  // has succeeded.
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
  // With a height of 2 and an offset of 1, a value 2 high gets 4, and one of several lines that is
  // 7 high gets 1 + 7 = 8.
  if (!rotated) return isMeasured && size.y > 2.0 * height ? offset + size.y : 2.0 * height;
  if (direction == DimTextDirection::AlongLine) {
    return isMeasured && size.y > 2.5 * height ? offset + size.y + height : 2.5 * height;
  }
  const double slope = std::sin(rotated->rotation());
  if (!isMeasured || std::abs(slope) < kTiny) return 3.0 * height;
  const double across = std::sin(obliqueOf(*rotated));
  // The first product is how far a horizontal value reaches across the sloping line. If that is
  // less than 2.5 heights, these are the minimum, stretched along slanted extension lines by the
  // division.
  if (2.5 * height > std::abs(slope * size.x) && std::abs(across) > kTiny) return std::abs(2.5 * height / across);
  // Without an oblique angle this is the width times the sine of the rotation: on a vertical line
  // a value 12 wide needs 12.
  return std::abs(std::cos(obliqueOf(*rotated) + rotated->rotation()) * size.x);
}

Status computeRotatedTextPosition(const KyDbRotatedDimension& dimension, const KyGeVector3d& along,
                                  const KyGeVector3d& offset, KyGePoint3d& position) {
  KyGeMatrix3d toWorld;
  dimension.planeMatrix(toWorld);
  // Rotation and oblique angle are measured in the dimension's plane, so both points must be
  // brought there before they meet these directions.
  const KyGeMatrix3d toPlane = toWorld.inverse();
  const KyGePoint3d measured = dimension.firstExtensionPoint().transformBy(toPlane);
  const KyGePoint3d onLine = dimension.dimensionLinePoint().transformBy(toPlane);
  const auto atAngle = [](double angle) { return KyGeVector2d{std::cos(angle), std::sin(angle)}; };
  const KyGeVector2d line = atAngle(dimension.rotation());
  const KyGeVector2d extension = atAngle(dimension.rotation() + obliqueOf(dimension));
  const double across = line.cross(extension);
  if (std::abs(across) < kTiny) return Status::InvalidInput;
  // How far to go from the measured point along the extension line to reach the dimension line.
  // With rotation 0, no oblique angle, a measured point 2,1 and a line through 9,5 it is 4, and
  // the start is 2,5.
  const double reach = line.cross({onLine.x - measured.x, onLine.y - measured.y}) / across;
  KyGePoint3d start{measured.x + extension.x * reach, measured.y + extension.y * reach, onLine.z};
  // Half the drawn width leads from the beginning of the value to its centre; without a drawn text
  // it adds nothing.
  position = start.transformBy(toWorld) + along * (0.5 * drawnTextWidth(dimension)) + offset;
  return Status::Ok;
}
