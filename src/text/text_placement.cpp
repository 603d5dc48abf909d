#include "text/text_placement.h"
#include "core/values/tolerance.h"

namespace {

// Letters like "g" reach below the baseline: by this part of the height in a single line, and in a paragraph text.
constexpr double kLineDescent = 0.3;
constexpr double kParagraphDescent = 0.33;

}  // namespace

KyGeVector2d computeAlignmentOffset(const MsTextModes& modes, bool isVertical, double width, double height) {
  double along = 0.0;  // the start, also between two points
  if (modes.horizontal == TextHorizontalMode::Center || modes.horizontal == TextHorizontalMode::Middle) along = 0.5;
  if (modes.horizontal == TextHorizontalMode::Right) along = 1.0;
  if (isVertical) return {0.5 * width, -along * height};
  double up = 0.0;
  if (modes.vertical == TextVerticalMode::Bottom) up = -kLineDescent;
  if (modes.vertical == TextVerticalMode::Middle) up = 0.5;
  if (modes.vertical == TextVerticalMode::Top) up = 1.0;
  return {along * width, up * height};
}

MsQuaternion computeOrientation(const KyGeVector3d& normal, double rotation) {
  const KyGeMatrix3d frame =
      KyGeMatrix3d::planeToWorld(normal) * KyGeMatrix3d::rotation(rotation, KyGeVector3d::kUnitZ);
  return MsQuaternion().setFromMatrix(frame.transpose());
}

MsQuaternion alignTextOrientation(const KyGeVector3d& normal, const KyGeVector3d& direction) {
  KyGeMatrix3d frame;
  frame.setAxes({}, direction.normal(), normal.crossProduct(direction).normal(), normal.normal());
  return MsQuaternion().setFromMatrix(frame.transpose());
}

KyGePoint2d adjustBaselineOrigin2d(const KyGePoint2d& origin, int justification, double rotation, double height) {
  if (!isBaselineJustification(justification)) return origin;
  return origin + KyGeVector2d{0.0, -kParagraphDescent * height}.rotateBy(rotation);
}

KyGePoint3d shiftBaselineOrigin(const KyGePoint3d& origin, int justification, const MsQuaternion& orientation,
                                double height) {
  if (!isBaselineJustification(justification)) return origin;
  return origin + orientation.rotateVector({0.0, -kParagraphDescent * height, 0.0});
}

double getParagraphHang(TextAttachment attachment, double firstLine, double lastLine, double height) {
  const int row = (static_cast<int>(attachment) - 1) / 3;
  if (row == 2) return lastLine - kParagraphDescent * height;
  return row == 0 ? firstLine + height : 0.5 * (firstLine + height + lastLine);
}

KyGePoint3d fixUpsideDownOrigin(const KyGePoint3d& origin, const MsQuaternion& orientation, double height) {
  return origin + orientation.rotateVector({0.0, height, 0.0});
}

double getLineSpacingFactor(double spacing, double textHeight) {
  const double ratio = std::abs(spacing / textHeight);
  return ratio < kTiny ? 0.8 : (ratio + 1.0) * 0.6;
}
