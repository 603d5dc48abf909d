// The base of all entities and of all curves, and the simple ones: lines, rays, points, circles, arcs,
// ellipses. Faces, polylines, splines, hatches and multilines have headers of their own.
#pragma once

#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge_curves.h"

class KyDbCurve;

namespace lineweight {  // hundredths of a millimetre, or one of these
constexpr std::int16_t kByLayer = -1;
constexpr std::int16_t kByBlock = -2;
constexpr std::int16_t kDefault = -3;
}  // namespace lineweight

// A direction as entities hold it: a unit vector, whatever length was given. A zero vector gives +Z.
struct KyDbNormal : KyGeVector3d {
  KyDbNormal() : KyGeVector3d{0.0, 0.0, 1.0} {}
  KyDbNormal(const KyGeVector3d& vector);  // implicit: setNormal takes any vector
  KyDbNormal(double x, double y, double z) : KyDbNormal(KyGeVector3d{x, y, z}) {}
};

enum class Visibility : std::uint8_t { Visible = 0, Invisible = 1 };
enum class Planarity : std::uint8_t { NonPlanar = 0, Planar = 1, Linear = 2 };
enum class IntersectMode : int { OnBoth = 0, ExtendThis = 1, ExtendBoth = 3 };

class KyDbEntity : public KyDbObject {  // new: by layer everywhere, on layer "0"
  KYRX_CLASS(KyDbEntity, KyDbObject)

  KyDbObjectId layer() const;  // layer "0" of the database until set
  KyString layerName() const;
  [[nodiscard]] Status setLayer(KyDbObjectId id, bool subEntities = true, bool allowHidden = false);  // NotALayer
  const KyCmColor& color() const { return m_color; }
  Status setColor(const KyCmColor& color, bool subEntities = true);
  std::uint16_t colorIndex() const { return m_color.colorIndex(); }
  [[nodiscard]] Status setColorIndex(std::uint16_t index, bool subEntities = true);
  KyDbObjectId linetype() const;  // "ByLayer" until set
  KyString linetypeName() const;
  [[nodiscard]] Status setLinetype(KyDbObjectId id, bool subEntities = true);
  double linetypeScale() const { return m_linetypeScale; }
  [[nodiscard]] Status setLinetypeScale(double scale, bool subEntities = true);
  std::int16_t lineWeight() const { return m_lineWeight; }
  [[nodiscard]] Status setLineWeight(std::int16_t weight, bool subEntities = true);
  KyCmTransparency transparency() const { return m_transparency; }
  Status setTransparency(const KyCmTransparency& transparency, bool subEntities = true);
  Visibility visibility() const { return m_visibility; }
  Status setVisibility(Visibility visibility, bool subEntities = true);
  Status setPropertiesFrom(const KyDbEntity& entity, bool subEntities = true);

  KyDbObjectId blockId() const { return ownerId(); }
  // CannotTransform when this entity cannot take this matrix; it is unchanged then.
  virtual Status transformBy(const KyGeMatrix3d& matrix) = 0;
  virtual Status getGeomExtents(KyDbExtents& extents) const = 0;  // NoExtents: rays, empty blocks and texts
  virtual Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const;
  virtual bool isPlanar() const { return false; }
  virtual Status plane(KyGePlane& plane, Planarity& kind) const;
  virtual void planeMatrix(KyGeMatrix3d& matrix) const {
    matrix.setToIdentity();
  }  // entity plane with elevation to world
  bool isCloneable() const override { return true; }
  void visitFields(KyDbFields& fields) override;

 private:
  KyDbObjectId m_layer;
  KyDbObjectId m_linetype;
  KyCmColor m_color;
  double m_linetypeScale = 1.0;
  std::int16_t m_lineWeight = lineweight::kByLayer;
  KyCmTransparency m_transparency;
  Visibility m_visibility = Visibility::Visible;
};

// Parameter: arc and circle the angle, ellipse the parametric angle, polylines vertex index + fraction, line the
// length.
class KyDbCurve : public KyDbEntity {
  KYRX_CLASS(KyDbCurve, KyDbEntity)
  virtual bool isClosed() const { return false; }
  virtual Status startParam(double& parameter) const = 0;
  virtual Status endParam(double& parameter) const = 0;
  virtual Status getPointAtParam(double parameter, KyGePoint3d& point) const = 0;  // IndexOutOfRange
  Status getStartPoint(KyGePoint3d& point) const;
  Status getEndPoint(KyGePoint3d& point) const;
  virtual Status getParamAtPoint(const KyGePoint3d& point, double& parameter) const;  // PointNotOnCurve
  virtual Status distanceAtParam(double parameter, double& distance) const;
  virtual Status paramAtDistance(double distance, double& parameter) const;
  Status pointAtDistance(double distance, KyGePoint3d& point) const;
  // In the order in which this curve runs. With a plane, where the curves meet as seen along its normal; the points lie
  // on this curve. Lines extend without end, arcs and ellipses to the full turn, other curves not at all.
  Status intersections(const KyDbEntity& other, IntersectMode mode, std::vector<KyGePoint3d>& points,
                       const KyGePlane* projection = nullptr) const;
  // Points on the curve, first and last exact; arcs at least 8 to a quarter, splines at least 8 to a span.
  virtual void strokePoints(std::vector<KyGePoint3d>& points) const;

 protected:
  // What lengths, nearest points and intersections are worked out from: growing parameters between which the curve is
  // smooth and turns little, and the derivative, which at a corner is that of the piece ahead.
  virtual std::vector<double> strokeParameters() const;  // start and end only
  virtual KyGeVector3d derivativeAt(double parameter) const = 0;
  virtual bool extendedRange(double&, double&) const { return false; }  // of a curve that can be extended
  static bool isOnCurve(const KyGePoint3d& point, double distance);     // near enough to count as a point of the curve
  // For curves that stand on another one.
  static std::vector<double> strokeParametersOf(const KyDbCurve& curve) { return curve.strokeParameters(); }
  static KyGeVector3d derivativeOf(const KyDbCurve& curve, double parameter) { return curve.derivativeAt(parameter); }

 private:
  friend class CurvePath;
};

class KyDbLine : public KyDbCurve {
  KYDB_OBJECT(KyDbLine, KyDbCurve)
  KYDB_ONLY_PROPERTIES((KyGePoint3d, startPoint, setStartPoint), (KyGePoint3d, endPoint, setEndPoint),
                       (KyDbNormal, normal, setNormal), (double, thickness, setThickness, 0.0))
  KyDbLine() = default;
  KyDbLine(const KyGePoint3d& start, const KyGePoint3d& end) : m_startPoint(start), m_endPoint(end) {}
  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  Status startParam(double& parameter) const override;
  Status endParam(double& parameter) const override;
  Status getPointAtParam(double parameter, KyGePoint3d& point) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;

 protected:
  KyGeVector3d derivativeAt(double parameter) const override;
  bool extendedRange(double& start, double& end) const override;
};

class KyDbUnboundedLine : public KyDbCurve {  // no extents, and parameters without end
  KYRX_CLASS(KyDbUnboundedLine, KyDbCurve)
  KYDB_PROPERTIES((KyGePoint3d, basePoint, setBasePoint))
  const KyGeVector3d& unitDir() const { return m_unitDir; }
  [[nodiscard]] Status setUnitDir(const KyGeVector3d& direction);  // stored as a unit vector; a zero vector is refused
  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  Status startParam(double& parameter) const override;  // NotApplicable, but 0 for a ray
  Status endParam(double& parameter) const override;    // NotApplicable
  Status getPointAtParam(double parameter, KyGePoint3d& point) const override;
  Status getParamAtPoint(const KyGePoint3d& point, double& parameter) const override;
  Status distanceAtParam(double parameter, double& distance) const override;
  Status paramAtDistance(double distance, double& parameter) const override;
  void strokePoints(std::vector<KyGePoint3d>& points) const override;  // none
  void visitFields(KyDbFields& fields) override;

 protected:
  KyGeVector3d derivativeAt(double) const override { return m_unitDir; }
  bool extendedRange(double& start, double& end) const override;

 private:
  KyGeVector3d m_unitDir{1.0, 0.0, 0.0};
};

class KyDbRay : public KyDbUnboundedLine {
  KYDB_OBJECT(KyDbRay, KyDbUnboundedLine)
  Status startParam(double& parameter) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
};

class KyDbXline : public KyDbUnboundedLine {
  KYDB_OBJECT(KyDbXline, KyDbUnboundedLine)
  bool worldDraw(KyGiWorldDraw* draw) const override;
};

class KyDbPoint : public KyDbEntity {
  KYDB_OBJECT(KyDbPoint, KyDbEntity)
  KYDB_ONLY_PROPERTIES((KyGePoint3d, position, setPosition), (KyDbNormal, normal, setNormal),
                       (double, thickness, setThickness, 0.0), (double, ecsRotation, setEcsRotation, 0.0))
  KyDbPoint() = default;
  explicit KyDbPoint(const KyGePoint3d& position) : m_position(position) {}
  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
};

// Circles, arcs and ellipses: center + cos(t) a + sin(t) b, with parameters from start to end. A full turn ends at
// start + 2 pi; start and end within 1e-7 of each other (modulo 2 pi) are one.
class KyDbRoundCurve : public KyDbCurve {
  KYRX_CLASS(KyDbRoundCurve, KyDbCurve)
  KYDB_PROPERTIES((KyGePoint3d, center, setCenter), (KyDbNormal, normal, setNormal))
  bool isClosed() const override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  Status startParam(double& parameter) const override;
  Status endParam(double& parameter) const override;  // above the start, by 2 pi at most
  Status getPointAtParam(double parameter, KyGePoint3d& point) const override;

 protected:
  KyDbRoundCurve() = default;
  KyDbRoundCurve(const KyGePoint3d& center, const KyGeVector3d& normal) : m_center(center), m_normal(normal) {}
  struct Shape {
    KyGeVector3d a, b;
    double start, end;
  };
  virtual Shape shape() const = 0;
  virtual KyGeVector3d extrusion() const { return {}; }
  std::vector<double> strokeParameters() const override;
  KyGeVector3d derivativeAt(double parameter) const override;
  bool extendedRange(double& start, double& end) const override;
};

class KyDbCircle : public KyDbRoundCurve {
  KYDB_OBJECT(KyDbCircle, KyDbRoundCurve)
  KYDB_PROPERTIES((double, radius, setRadius, 0.0), (double, thickness, setThickness, 0.0))
  KyDbCircle() = default;
  KyDbCircle(const KyGePoint3d& center, const KyGeVector3d& normal, double radius)
      : KyDbRoundCurve(center, normal), m_radius(radius) {}
  Status transformBy(const KyGeMatrix3d& matrix) override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  Shape shape() const override;
  KyGeVector3d extrusion() const override { return m_normal * m_thickness; }
};

// Angles run counter-clockwise about the normal from the x axis of its plane, and stay as they were given but for full
// turns.
class KyDbArc : public KyDbRoundCurve {
  KYDB_OBJECT(KyDbArc, KyDbRoundCurve)
  KYDB_PROPERTIES((double, radius, setRadius, 0.0), (double, thickness, setThickness, 0.0))
  KyDbArc() = default;
  KyDbArc(const KyGePoint3d& center, const KyGeVector3d& normal, double radius, double startAngle, double endAngle);
  double startAngle() const { return m_startAngle; }
  double endAngle() const { return m_endAngle; }
  Status setStartAngle(double angle);
  Status setEndAngle(double angle);
  Status transformBy(const KyGeMatrix3d& matrix) override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  Shape shape() const override;
  KyGeVector3d extrusion() const override { return m_normal * m_thickness; }

 private:
  double m_startAngle = 0.0;
  double m_endAngle = 6.283185307179586;
};

// Start and end angle are polar: the direction of the point, counter-clockwise about the normal from the major axis.
// The curve's parameter is the parametric angle.
class KyDbEllipse : public KyDbRoundCurve {
  KYDB_OBJECT(KyDbEllipse, KyDbRoundCurve)
  KyDbEllipse() = default;
  KyDbEllipse(const KyGePoint3d& center, const KyGeVector3d& normal, const KyGeVector3d& majorAxis, double radiusRatio,
              double startAngle = 0.0, double endAngle = 6.283185307179586);
  // InvalidInput, and nothing changed, for a zero axis or a ratio outside 1e-6 to 1.
  Status set(const KyGePoint3d& center, const KyGeVector3d& normal, const KyGeVector3d& majorAxis, double radiusRatio,
             double startAngle = 0.0, double endAngle = 6.283185307179586);
  const KyGeVector3d& majorAxis() const { return m_majorAxis; }  // its length is the major radius
  KyGeVector3d minorAxis() const { return normal().crossProduct(m_majorAxis) * m_radiusRatio; }
  double radiusRatio() const { return m_radiusRatio; }
  double startAngle() const { return m_startAngle; }
  double endAngle() const { return m_endAngle; }
  [[nodiscard]] Status setMajorAxis(const KyGeVector3d& axis);
  [[nodiscard]] Status setRadiusRatio(double ratio);
  Status setStartAngle(double angle);
  Status setEndAngle(double angle);
  Status transformBy(const KyGeMatrix3d& matrix) override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  Shape shape() const override;

 private:
  double paramAtAngle(double angle) const;

  KyGeVector3d m_majorAxis{1.0, 0.0, 0.0};
  double m_radiusRatio = 1.0;
  double m_startAngle = 0.0;
  double m_endAngle = 6.283185307179586;
};
