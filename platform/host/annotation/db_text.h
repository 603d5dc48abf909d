// Texts: single lines, and paragraphs with format codes and the fragments they are laid out in.
#pragma once

#include "platform/host/entities/db_entity.h"

enum class TextHorizontalMode : std::uint8_t { Left = 0, Center = 1, Right = 2, Aligned = 3, Middle = 4, Fit = 5 };
enum class TextVerticalMode : std::uint8_t { Baseline = 0, Bottom = 1, Middle = 2, Top = 3 };

// Baseline and left: the position places the text. Baseline and aligned or fit: both points do. Everything else: the
// alignment point alone, and updateAlignment computes the position (closing a resident text runs it as well).
// Codes inside the string ("%%u", "%%c", "%<...>%") are kept as they are.
class KyDbText : public KyDbEntity {
  KYDB_OBJECT(KyDbText, KyDbEntity)
  KYDB_PROPERTIES((KyGePoint3d, position, setPosition), (KyGePoint3d, alignmentPoint, setAlignmentPoint),
                  (KyDbNormal, normal, setNormal), (double, height, setHeight, 1.0),
                  (double, rotation, setRotation, 0.0), (double, thickness, setThickness, 0.0),
                  (KyString, textString, setTextString), (KyDbObjectId, textStyle, setTextStyle),
                  (TextHorizontalMode, horizontalMode, setHorizontalMode, TextHorizontalMode::Left),
                  (TextVerticalMode, verticalMode, setVerticalMode, TextVerticalMode::Baseline),
                  (bool, isMirroredInX, mirrorInX, false),  // backwards
                  (bool, isMirroredInY, mirrorInY, false))  // upside down
  KYDB_RANGED_PROPERTIES((double, widthFactor, setWidthFactor, 1.0, 1e-5, 1e300),
                         (double, oblique, setOblique, 0.0, -1.48335, 1.4835))
  KyDbText() = default;
  KyDbText(const KyGePoint3d& position, const KyString& text, KyDbObjectId textStyle = {}, double height = 1.0,
           double rotation = 0.0);

  bool hasDefaultAlignment() const {
    return m_horizontalMode == TextHorizontalMode::Left && m_verticalMode == TextVerticalMode::Baseline;
  }
  Status updateAlignment(const KyDbDatabase* database = nullptr);
  [[nodiscard]] Status setDefaultsFrom(const KyDbDatabase* database);  // the drawing's current text style
  double actualWidth() const;
  void copyTextFrom(const KyDbText& text);  // string, style, size and place; not layer and colour

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  void closing() override;

 private:
};

Status kydbForceTextAdjust(const KyDbObjectIdArray& texts);  // runs updateAlignment on each, locked layers or not

// A piece of a laid-out paragraph text: one font, one size, one line.
struct KyDbMTextFragment {
  KyGePoint3d location;  // left end of the baseline, world
  KyGeVector3d normal;
  KyGeVector3d direction;
  KyString text;
  KyString fontName;  // a font file, or else the typeface
  KyString bigFontName;
  KyString typeface;
  bool bold = false;
  bool italic = false;
  KyGePoint2d extents;
  double height = 0.0;
  double widthFactor = 1.0;
  double obliqueAngle = 0.0;
  double trackingFactor = 1.0;
  KyCmEntityColor color;
  bool isStackTop = false;  // the numerator of a stacked fraction
  bool isStackBottom = false;
  bool isUnderlined = false;
  bool isOverlined = false;
};

enum class TextAttachment : std::uint8_t {
  TopLeft = 1,
  TopCenter,
  TopRight,
  MiddleLeft,
  MiddleCenter,
  MiddleRight,
  BottomLeft,
  BottomCenter,
  BottomRight
};
enum class TextFlow : std::uint8_t { LeftToRight = 1, TopToBottom = 3, ByStyle = 5 };
enum class LineSpacing : std::uint8_t { AtLeast = 1, Exactly = 2 };

class KyDbMText : public KyDbEntity {
  KYDB_OBJECT(KyDbMText, KyDbEntity)
  KYDB_PROPERTIES((KyGePoint3d, location, setLocation), (double, textHeight, setTextHeight, 1.0),
                  (double, height, setHeight, 0.0),  // of the box
                  (double, width, setWidth, 0.0),    // where lines wrap, 0 = nowhere
                  (TextAttachment, attachment, setAttachment, TextAttachment::TopLeft),
                  (KyDbObjectId, textStyle, setTextStyle),
                  (TextFlow, flowDirection, setFlowDirection, TextFlow::LeftToRight),
                  (LineSpacing, lineSpacingStyle, setLineSpacingStyle, LineSpacing::AtLeast),
                  (bool, backgroundFillOn, setBackgroundFill, false),
                  (bool, useBackgroundColorOn, setUseBackgroundColor, false),  // the drawing's own background
                  (int, columnType, setColumnType, 0),                         // 0 = none
                  (int, columnCount, setColumnCount, 1), (bool, showsBorders, setShowsBorders, false),
                  (bool, wordBreak, setWordBreak, true))
  KYDB_RANGED_PROPERTIES((double, lineSpacingFactor, setLineSpacingFactor, 1.0, 0.25, 4.0))
  const KyGeVector3d& normal() const { return m_normal; }
  Status setNormal(const KyGeVector3d& normal);
  const KyGeVector3d& direction() const { return m_direction; }  // a unit vector in the plane of the normal
  [[nodiscard]] Status setDirection(const KyGeVector3d& direction);
  double rotation() const;  // of the direction, from the x axis of the plane
  Status setRotation(double angle);
  Status getBackgroundFillColor(KyCmColor& color) const;
  Status setBackgroundFillColor(const KyCmColor& color);
  Status getBackgroundScaleFactor(double& factor) const;
  [[nodiscard]] Status setBackgroundScaleFactor(double factor);

  wchar_t* contents() const;  // a new buffer, freed with kyutDelBuffer
  const KyString& contentsText() const { return m_contents; }
  Status setContents(const KyString& contents);

  static const wchar_t* obliqueChange() { return L"\\Q"; }
  static const wchar_t* underlineOn() { return L"\\L"; }
  static const wchar_t* underlineOff() { return L"\\l"; }
  static const wchar_t* overlineOn() { return L"\\O"; }
  static const wchar_t* overlineOff() { return L"\\o"; }
  static const wchar_t* colorChange() { return L"\\C"; }
  static const wchar_t* trackChange() { return L"\\T"; }
  static const wchar_t* heightChange() { return L"\\H"; }
  static const wchar_t* widthChange() { return L"\\W"; }
  static const wchar_t* alignChange() { return L"\\A"; }
  static const wchar_t* stackStart() { return L"\\S"; }
  static constexpr double kStackHeight = 0.7;  // of a half of a fraction, in letter heights

  double actualWidth() const;
  double actualHeight() const;
  // Top left, top right, bottom left, bottom right, seen along the direction.
  Status getBoundingPoints(KyArray<KyGePoint3d>& points) const;
  // Lays the text out and hands every piece over in the order of the contents, until the visitor answers false.
  void explodeFragments(const std::function<bool(const KyDbMTextFragment&)>& visit) const;

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;  // single-line texts
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 private:
  KyString m_contents;
  KyGeVector3d m_normal{0.0, 0.0, 1.0};
  KyGeVector3d m_direction{1.0, 0.0, 0.0};
  KyCmColor m_backgroundColor;
  double m_backgroundScale = 1.5;
};

class KyDbTextEditor {  // contents need no editor here; the calls are there for callers who open one
 public:
  static std::unique_ptr<KyDbTextEditor> createDbTextEditor(KyDbMText* text);  // null without a text
  void closeEditor(int) {}
};
