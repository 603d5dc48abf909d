// The graphics interfaces: an entity draws itself into a world draw, in world coordinates.
#pragma once

#include <vector>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/cm.h"
#include "platform/host/runtime/rx.h"

class KyDbDatabase;
class KyDbObjectId;
class KyDbPolyline;
class KyGiWorldDraw;

class KyGiDrawable : public KyRxObjectBase {
  KYRX_CLASS(KyGiDrawable, KyRxObjectBase)
  virtual bool worldDraw(KyGiWorldDraw* draw) const;
  virtual bool isCloneable() const { return false; }
};

// A text style without a database.
class KyGiTextStyle {
 public:
  KyGiTextStyle() = default;
  KyGiTextStyle(const KyString& fileName, const KyString& bigFontFileName, double textSize, double xScale,
                double obliquingAngle, double trackingPercent, bool vertical, bool backward, bool upsideDown,
                bool overlined, bool underlined);

  const KyString& fileName() const { return m_fileName; }
  const KyString& bigFontFileName() const { return m_bigFontFileName; }
  Status setFileName(const KyString& name);  // clears the typeface
  Status setBigFontFileName(const KyString& name) {
    m_bigFontFileName = name;
    return Status::Ok;
  }
  Status font(KyString& typeface, bool& bold, bool& italic, int& charset, int& pitch, int& family) const;
  Status setFont(const KyString& typeface, bool bold, bool italic, int charset, int pitch,
                 int family);  // clears the file
  const KyString& styleName() const { return m_styleName; }
  Status setStyleName(const KyString& name);

  double textSize() const { return m_textSize; }
  void setTextSize(double value) { m_textSize = value; }
  double xScale() const { return m_xScale; }
  void setXScale(double value) { m_xScale = value; }
  double obliquingAngle() const { return m_obliquingAngle; }  // radians
  void setObliquingAngle(double value) { m_obliquingAngle = value; }
  double trackingPercent() const { return m_trackingPercent; }  // a factor, 1.0 = none
  void setTrackingPercent(double value) { m_trackingPercent = value; }
  bool isBackward() const { return m_backward; }
  void setBackward(bool value) { m_backward = value; }
  bool isUpsideDown() const { return m_upsideDown; }
  void setUpsideDown(bool value) { m_upsideDown = value; }
  bool isVertical() const { return m_vertical; }
  void setVertical(bool value) { m_vertical = value; }
  bool isUnderlined() const { return m_underlined; }
  void setUnderlined(bool value) { m_underlined = value; }
  bool isOverlined() const { return m_overlined; }
  void setOverlined(bool value) { m_overlined = value; }
  bool isStruckThrough() const { return m_struckThrough; }

  Status fromKyDbTextStyle(const KyDbObjectId& styleId);      // opens the record for read itself
  Status toKyDbTextStyle(const KyDbObjectId& styleId) const;  // opens the record for write: it must be closed
  Status loadStyleRec(KyDbDatabase* database = nullptr) const;
  // Width and letter height. Raw: every character counts, "%%" codes too; length -1 = the whole text.
  KyGePoint2d extents(const KyString& text, bool countPenUps, int length, bool raw) const;

 private:
  KyString m_fileName, m_bigFontFileName, m_typeface, m_styleName;
  double m_textSize = 1.0, m_xScale = 1.0, m_obliquingAngle = 0.0, m_trackingPercent = 1.0;
  int m_charset = 0, m_pitch = 0, m_family = 0;
  bool m_bold = false, m_italic = false;
  bool m_backward = false, m_upsideDown = false, m_vertical = false;
  bool m_underlined = false, m_overlined = false, m_struckThrough = false;
};

// The one rule for text widths. Fonts are never opened: every character is as wide as it is high, the cell that design
// files give it, so that aligned texts come back from there to where they stood.
inline double hostTextWidth(std::size_t characters, double height, double widthFactor, double tracking = 1.0) {
  return static_cast<double>(characters) * height * widthFactor * tracking;
}
// How many characters a line shows: "%%c", "%%065" and "\U+00B1" are one, "%%u", "%%o", "%<" and ">%" none.
std::size_t hostShownCharacters(std::wstring_view text);

class KyGiSubEntityTraits {
 public:
  virtual ~KyGiSubEntityTraits() = default;
  virtual void setColorIndex(std::uint16_t index) = 0;  // 257 = take the true colour
  virtual void setTrueColor(const KyCmEntityColor& color) = 0;
  virtual void setLayer(const KyDbObjectId& id) = 0;
  virtual void setLinetype(const KyDbObjectId& id) = 0;
  virtual void setLineWeight(std::int16_t weight) = 0;
  virtual void setLinetypeScale(double scale) = 0;
  virtual void setThickness(double thickness) = 0;
  virtual std::uint16_t colorIndex() const = 0;
  virtual KyCmEntityColor trueColor() const = 0;
  virtual KyDbObjectId layerId() const = 0;
  virtual KyDbObjectId linetypeId() const = 0;
  virtual std::int16_t lineWeight() const = 0;
  virtual double linetypeScale() const = 0;
  virtual double thickness() const = 0;
  virtual int fillType() const = 0;
};

enum class GiArcType : int { Simple = 0, Sector = 1, Chord = 2 };

// Every primitive answers false = go on.
class KyGiWorldGeometry {
 public:
  virtual ~KyGiWorldGeometry() = default;
  virtual bool circle3Points(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c) = 0;
  virtual bool circle(const KyGePoint3d& center, double radius, const KyGeVector3d& normal) = 0;
  virtual bool arc3Points(const KyGePoint3d& start, const KyGePoint3d& middle, const KyGePoint3d& end,
                          GiArcType type) = 0;
  virtual bool arc(const KyGePoint3d& center, double radius, const KyGeVector3d& normal,
                   const KyGeVector3d& startVector, double sweep, GiArcType type) = 0;
  virtual bool polyline(int count, const KyGePoint3d* points) = 0;
  virtual bool polygon(int count, const KyGePoint3d* points) = 0;
  virtual bool styledText(const KyGePoint3d& position, const KyGeVector3d& normal, const KyGeVector3d& direction,
                          const KyString& text, int length, bool raw, const KyGiTextStyle& style) = 0;
  virtual bool plainText(const KyGePoint3d& position, const KyGeVector3d& normal, const KyGeVector3d& direction,
                         double height, double width, double oblique, const KyString& text) = 0;
  virtual bool constructionLine(const KyGePoint3d& a, const KyGePoint3d& b) = 0;
  virtual bool ray(const KyGePoint3d& a, const KyGePoint3d& b) = 0;
  virtual bool lightPolyline(const KyDbPolyline& polyline) = 0;  // copied
  virtual bool nested(const KyGiDrawable& drawable) = 0;         // an entity is cloned as it is, without traits
  virtual bool line(const KyGePoint3d* twoPoints) = 0;
  virtual bool points(int count, const KyGePoint3d* points, const KyGeVector3d* normals,
                      const std::int64_t* markers) = 0;
};

class KyGiContext {
 public:
  virtual ~KyGiContext() = default;
  virtual KyDbDatabase* database() const = 0;
};

class KyGiWorldDraw {
 public:
  virtual ~KyGiWorldDraw() = default;
  virtual std::uint32_t regenerationType() const = 0;
  virtual bool isAborted() const = 0;
  virtual KyGiSubEntityTraits& traits() = 0;
  virtual KyGiWorldGeometry& geometry() = 0;
  virtual bool isDragging() const = 0;
  virtual double deviation() const = 0;  // 0.0 is no accuracy: the entity then takes its own default
  virtual std::uint32_t isolineCount() const = 0;
  virtual KyGiContext& context() = 0;
};
