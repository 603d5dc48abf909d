// Dimensions of V7 design files. One element can hold a chain or a stack of them: every further point makes one more.
// They are only read; drawings give cells of what a dimension draws.
#pragma once

#include "common/dimensions/dimension_formats.h"
#include "common/dimensions/dimension_kinds.h"
#include "v7/annotation/assoc_point.h"
#include "v7/element/graphic_element.h"

struct MsV7DimPoint {
  KyGePoint3d position;                       // UORs
  std::optional<MsV7AssocPoint> association;  // gives the position when there is one
  double offset = 0.0;                        // to the dimension line; what it means goes with the kind
  std::int16_t textOffset = 0;                // of the point's strings in the text area; negative: none
  bool isRelative = false;                    // to point 0
  bool isSuppressed = false;                  // its extension line, of an ordinate the whole point
  DimJustification text = DimJustification::Free;
  bool hasTwoStrings = false;
  bool hasSecondString = false;
  bool hasText = false;

  template <class Io>
  void fields(Io& io);  // from the offset on
};

// How the dimension looks and measures. Lengths are UORs before the scale; what no one here looks at is carried under
// its place in the element.
struct MsV7DimRecord {
  double scale = 1.0;
  std::uint8_t carried46 = 7;
  std::uint8_t kind = 1;
  std::uint8_t view = 0;  // where it was placed; none from 8 on
  std::uint8_t extensionStyle = 0;
  std::uint8_t extensionWeight = 0;
  std::uint8_t extensionColor = 0;
  std::array<std::uint8_t, 2> secondaryLabel{};
  double textWidth = 1250.0;
  double textHeight = 1250.0;
  std::uint8_t font = 0;
  std::uint8_t textColor = 0;
  std::uint8_t carried66 = 0;
  bool hasTextColor = false;
  bool carriedFlag66 = false;
  std::uint8_t englishAccuracy = 136;
  std::uint8_t metricAccuracy = 136;
  bool measuresAngle = false;  // of an angular kind; else the arc's length
  bool showsMinutes = false;
  std::uint8_t unitLabelMode = 0;
  bool hasDecimalComma = false;
  std::uint8_t alternateConversion = 0;
  bool carriedFlag70 = false;

  double extensionOffset = 625.0;  // negative: extension lines of that fixed length
  double extensionBeyond = 625.0;
  double textGap = 625.0;
  double stackedTextOffset = 625.0;
  double carried88 = 2500.0;
  double noteArrowSize = 1250.0;
  double terminatorSize = 625.0;
  double stackStep = 0.0;
  double centreMarkSize = 625.0;  // the sign tells the form

  bool forcesDimensionLine = false;
  std::uint8_t textFrame = 0;
  bool keepsLeadingZeros = false;
  bool keepsTrailingZeros = false;
  bool isMetricPrimary = false;
  bool hasSecondaryUnits = false;
  bool hasTolerance = false;
  bool showsLimits = false;
  enum class TextPlace : std::uint8_t {
    Above = 0,
    Inline = 1,
    Carried = 2,
    Horizontal = 3
  } textPlace = TextPlace::Above;
  bool showsSecondaryLabel = false;
  std::uint8_t planeSource = 0;
  std::uint8_t arrowheadForm = 0;  // 0 open, 1 closed; 2 a large dot
  std::array<bool, 3> carriedFlags110{};
  std::uint8_t arrowOrientation = 0;  // of arrowplace
  bool keepsAlternateLeadingZeros = false;
  bool keepsAlternateTrailingZeros = false;
  bool isInGradians = false;
  bool carriedFlag111 = false;
  std::array<std::uint8_t, 4> terminators{0, 1, 1, 0};  // as in DimTerminatorChoice
  std::uint8_t prefixSign = 0;
  bool isStacked = true;  // each dimension starts at the first point, instead of where the last one ended
  std::uint8_t suffixSign = 0;
  bool hasArcSymbolAbove = false;
  std::array<bool, 2> carriedFlags114{true, true};
  bool hasCentreMark = true;
  std::uint8_t centreMarkExtensions = 0;  // of centremark for round kinds, otherwise carried
  std::uint32_t carried116 = 1;
  std::array<double, 4> rotation{};  // 2D: the matrix by rows; 3D: a quaternion

  template <class Io>
  void fields(Io& io, std::uint8_t& pointCount, std::uint8_t& blockCount);

  std::uint8_t primaryAccuracy() const { return isMetricPrimary ? metricAccuracy : englishAccuracy; }
  std::uint8_t primaryAccuracyCode() const;  // as convertDimAccuracyDgn2Dwg takes it
  std::uint8_t secondaryAccuracyCode() const;
  DimZeros zeros() const { return {keepsLeadingZeros, keepsTrailingZeros}; }
  bool isTextFramed() const { return textFrame == 1 || textFrame == 2; }
};

// Metric accuracies count places by bits 0 to 5; as accuracy codes these would be fractions.
std::uint8_t decimalsToDimAccuracy(std::uint8_t accuracy);

// What only some dimensions have.
struct MsV7DimToleranceBlock {
  double textSize = 10000.0;
  double lower = 0.0;
  double upper = 0.0;
  std::array<double, 2> carried20{};
  std::array<std::uint8_t, 4> carried28{};
  template <class Io>
  void fields(Io& io);
};
struct MsV7DimTerminatorBlock {  // in place of arrow, stroke, origin and dot
  enum class Kind : std::uint8_t { Usual = 0, Symbol = 1, Cell = 2 };
  struct Terminator {
    Kind kind = Kind::Usual;
    std::array<std::uint8_t, 2> symbol{};  // font and character
    KyString cell;
  };
  std::array<Terminator, 4> items;
  template <class Io>
  void fields(Io& io);
};
struct MsV7DimSymbolBlock {
  std::uint8_t character = 0;
  std::uint8_t carried3 = 0;
  template <class Io>
  void fields(Io& io);
};
struct MsV7DimCellNameBlock {
  KyString name;
  template <class Io>
  void fields(Io& io);
};
struct MsV7DimOptionBlock8 {  // characters around the two values; 0 is none
  std::uint8_t primaryPrefix = 0;
  std::uint8_t primarySuffix = 0;
  std::uint8_t secondaryPrefix = 0;
  std::uint8_t secondarySuffix = 0;
  template <class Io>
  void fields(Io& io);
};
struct MsV7DimOptionBlock11 {
  std::uint8_t carriedFlags = 0;
  std::uint8_t lineStyle = 0;
  std::uint8_t carried6 = 0;
  std::uint8_t carried7 = 0;
  template <class Io>
  void fields(Io& io);
};
struct MsV7DimBlocks {
  std::optional<MsV7DimToleranceBlock> tolerance;
  std::optional<MsV7DimTerminatorBlock> terminators;
  std::optional<MsV7DimSymbolBlock> prefix, suffix, carried7;
  std::optional<MsV7DimCellNameBlock> carried5, carried6;
  std::optional<MsV7DimOptionBlock8> unitSymbols;
  std::optional<MsV7DimOptionBlock11> lineStyle;

  // Calls back with type, length in words and block, in the order in which a file has them.
  template <class Visit>
  void forEach(Visit visit) {
    visit(1, 16, tolerance);
    visit(2, 10, terminators);
    visit(3, 2, prefix);
    visit(4, 2, suffix);
    visit(7, 2, carried7);
    visit(5, 4, carried5);
    visit(6, 4, carried6);
    visit(8, 4, unitSymbols);
    visit(11, 4, lineStyle);
  }
};

class MsV7Dimension final : public MsV7GrElement {
 public:
  explicit MsV7Dimension(bool is3D);

  bool is3D() const { return m_is3D; }
  const MsV7DimRecord& record() const { return m_record; }
  const MsV7DimBlocks& blocks() const { return m_blocks; }
  const std::vector<MsV7DimPoint>& points() const { return m_points; }
  // The strings of a point are the text around its value, "*" standing for the value: one for the primary units and
  // behind it one for the secondary ones. Empty when it has none. Both answer contents of a paragraph text.
  enum class Units : std::uint8_t { Primary, Secondary };
  KyString getText(std::size_t point, Units units) const;
  KyString textAt(std::size_t offset) const;  // of the text area; empty out of range

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  void collectLineStyles(MsV7LineStyleUse& used, MsV7LineStyleSettings* settings) const override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;

 private:
  [[nodiscard]] Status readPoint(MsByteStream& stream);
  [[nodiscard]] Status writePoint(MsByteStream& stream, MsV7DimPoint& point) const;
  [[nodiscard]] Status readBlocks(MsByteStream& stream, unsigned count);
  std::uint8_t countBlocks();

  bool m_is3D;
  std::uint16_t m_check = 0;  // over the coordinates as read
  MsV7DimRecord m_record;
  std::vector<MsV7DimPoint> m_points;
  MsV7DimBlocks m_blocks;
  std::string m_texts;  // each ends with a 0 byte
};
