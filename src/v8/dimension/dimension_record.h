// All that a dimension element holds, between the DGN library on one side and the builders on the other. Lengths are
// UORs at the size at which they are drawn; a number in a name or a comment is that of the library's property.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "common/dimensions/arrowheads.h"
#include "common/dimensions/dimension_formats.h"
#include "common/dimensions/dimension_kinds.h"
#include "v8/dimstyle/dim_style_record.h"

class DimensionStyle;

struct DimPoint {
  KyGePoint3d point;
  KyGePoint2d textOffset{};  // of the segment that ends here: along the dimension line and across it
  DimJustification justification = DimJustification::Centred;
  bool isWitnessHidden = false;  // of an ordinate: the whole point
  bool usesAltSymbology = true;
};

struct DimToleranceBlock {
  bool areTwoValues = true;
  double textSize = 2500.0;
  double lower = 0.0;
  double upper = 0.0;
  double inlineMargin = 1250.0;
  double lift = 1250.0;
  std::uint16_t prefixChar = 0;
  std::uint16_t suffixChar = 0;
};

struct DimAffixBlock {  // characters around a value; 0 is none
  std::uint16_t prefix = 0;
  std::uint16_t suffix = 0;
};

struct DimUnitFormatBlock {  // of the values below a threshold
  DimValueFormat format = DimValueFormat::Master;
  std::uint8_t display = 0;
  double threshold = 0.0;
};

struct DimBallChainBlock {  // a text that was moved away from its line
  std::uint8_t alignment = 0;
  std::uint8_t terminator = 0;
  std::uint8_t chainType = 0;  // 0: no leader
  bool hasElbow = false;
};

namespace dimangle {
constexpr std::uint8_t kDegrees = 0, kMinutes = 1, kGradians = 2, kRadians = 3;
}
namespace dimfraction {
constexpr std::uint8_t kOfFont = 0, kStacked = 1, kDiagonal = 2;
}

// The element's own copy of the values of its style.
struct DimElementStyle {
  static constexpr std::uint8_t kInViewPlane = 0, kInOwnPlane = 2;  // of alignment

  // Lines.
  std::uint8_t alignment = kInViewPlane;
  std::int32_t extLineStyle = 0;
  std::uint32_t extLineWeight = 0;
  std::uint32_t extLineColor = 0;
  double extensionOffset = 1250.0;  // negative: extension lines of that fixed length
  double extensionBeyond = 1250.0;
  bool hasFirstExtension = true;
  bool hasSecondExtension = true;
  bool joinsWhenTextOutside = true;
  bool isStacked = false;  // each dimension starts at the first point, instead of where the last one ended
  double stackOffset = 0.0;
  bool hasCentreMark = false;
  double centreSize = 1250.0;  // negative: with centre lines
  bool generalFlag314 = false;

  // Terminators.
  DimTerminatorChoice terminators;
  std::array<DimSymbol, 4> terminatorSlots;  // in place of arrow, stroke, origin and dot
  std::uint8_t arrowheadForm = terminator::kOpen;
  std::uint8_t arrowOrientation = arrowplace::kUsual;
  double terminatorWidth = 2500.0;
  double terminatorHeight = 1250.0;

  // Text.
  double textWidth = 2500.0;
  double textHeight = 2500.0;
  std::uint32_t textFont = 1025;
  std::uint32_t textColor = 0;
  std::uint32_t textWeight = 0;
  bool hasTextColor = true;
  bool hasTextWeight = true;
  bool isTextInline = false;
  bool isTextHorizontal = false;
  double textLift = 1250.0;      // between the line and a text above it
  double inlineMargin = 1250.0;  // beside a text in the line
  bool textFlag802 = false;
  bool textFlag822 = false;
  std::optional<DimBallChainBlock> ballChainBlock;
  std::optional<std::int32_t> noteFrame;  // 401, of notes; without one the style's stays

  // The value.
  double linearScale = 1.0;
  bool measuresAngle = true;  // of an angular kind; else the length of the arc
  std::uint8_t angleMode = dimangle::kDegrees;
  std::uint8_t primaryAccuracy = 0x88;  // of an angle: its decimal places
  std::uint8_t secondaryAccuracy = 0x88;
  std::uint8_t toleranceAccuracy = 0x88;
  std::uint8_t secondaryToleranceAccuracy = 0x88;
  DimValueFormat primaryFormat = DimValueFormat::Master;
  DimValueFormat secondaryFormat = DimValueFormat::Master;
  bool hasSecondaryUnits = false;
  DimUnitBlock primaryUnits;
  std::optional<DimUnitBlock> secondaryUnits;
  std::optional<DimUnitFormatBlock> primarySmallFormat;
  std::optional<DimUnitFormatBlock> secondarySmallFormat;
  DimZeros primaryZeros{true, false};
  DimZeros secondaryZeros{false, false};
  DimZeros angleZeros{false, false};
  bool hasDecimalComma = false;
  bool usesSystemDecimals = false;
  std::uint8_t fractionFormat = dimfraction::kOfFont;
  std::uint8_t fractionAlignment = 0;
  bool hasUnstackedFractions = false;

  // Around the value.
  std::uint8_t prefixSign = 0;  // see dimSymbolText
  std::uint8_t suffixSign = 0;
  bool hasArcSymbol = false;
  DimAffixBlock symbolCharacters;
  std::uint16_t diameterCharacter = 0;
  DimAffixBlock mainAffixes;   // without secondary units
  DimAffixBlock upperAffixes;  // with them: of the primary value
  DimAffixBlock lowerAffixes;  // and of the secondary one
  std::optional<DimToleranceBlock> tolerance;
  bool showsLimits = false;

  DimStyleExtras settings{.noteSettings = DimNoteSettings()};
  DimNoteSettings& options() { return *settings.noteSettings; }
  const DimNoteSettings& options() const { return *settings.noteSettings; }
  bool hasStartValue() const { return options().flag1056; }  // of ordinates: what they show at the first point
  bool isTextFramed() const { return options().textFrame() == 1 || options().textFrame() == 2; }
  double getDimensionScale() const { return settings.scale; }
  void setDimensionScale(double scale) { settings.useScale = true, settings.scale = scale; }

  // InvalidInput: there is no text height, or a value is no number. The scale is the handler's, if it has one.
  [[nodiscard]] Status readFrom(const DimensionStyle& style, std::uint8_t kind, std::optional<double> annotationScale);
  void writeTo(DimensionStyle& style, std::uint8_t kind) const;
};

struct DimProxyCell {              // a shared cell definition that is shown in place of what the dimension would draw
  std::uint64_t definitionId = 0;  // read: the DGN id; exported: the translator's
  KyGePoint3d origin;
  KyGeMatrix3d rotation;
};

struct DimRecord {
  std::uint8_t kind = dimkind::kLinear;
  std::vector<DimPoint> points;
  double height = 0.0;  // from the first measured point to the dimension line
  bool isClockwise = false;
  KyGeMatrix3d dimRotation;  // its columns: along the dimension line, along the extension lines, the normal
  KyGeMatrix3d viewRotation;
  std::optional<double> textAngle;  // between the axes of the first text; it slants the extension lines in 3D
  std::uint64_t dimStyleId = 0;     // these two read: the DGN ids; exported: the translator's
  std::uint64_t textStyleId = 0;
  DimElementStyle style;
  std::optional<DimProxyCell> proxyCell;

  KyGeVector3d axis(KyGeVector3d unit) const { return unit.transformBy(dimRotation); }
  KyGeVector3d axisX() const { return axis(KyGeVector3d::kUnitX); }
  KyGeVector3d axisY() const { return axis(KyGeVector3d::kUnitY); }
  KyGeVector3d axisZ() const { return axis(KyGeVector3d::kUnitZ); }
};

namespace dimassoc {
constexpr std::uint16_t kPoints = 1;  // the value of the generic dependency that ties points
constexpr std::uint8_t kLinear = 1, kArc = 3, kBSpline = 5, kProjection = 6, kOrigin = 7, kIntersection = 8;  // types
constexpr std::uint8_t kOnArc = 0, kCentre = 1, kStart = 2, kEnd = 3;  // keys of an arc
constexpr std::uint16_t kNoteArrowCell = 8;  // values of the dependencies on cells; 1 to 4 are the terminators
}  // namespace dimassoc
