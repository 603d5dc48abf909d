// Points, vectors, matrices and tolerances. Matrices act on column vectors: (A * B) p = A (B p).
#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

inline constexpr double kPi = std::numbers::pi;
inline constexpr double kTwoPi = 2.0 * kPi;
inline constexpr double kDegree = kPi / 180.0;  // in radians

struct KyGeTol {
  double equalPoint = 1e-8;
  double equalVector = 1e-8;
};

struct KyGeContext {
  static inline KyGeTol gTol;  // the default of every tolerance argument
};

class KyGeMatrix2d;
class KyGeMatrix3d;
class KyGePlane;

struct KyGeVector2d {
  double x = 0.0;
  double y = 0.0;
  static const KyGeVector2d kUnitX, kUnitY;

  double length() const { return std::hypot(x, y); }
  double dotProduct(const KyGeVector2d& other) const { return x * other.x + y * other.y; }
  double cross(const KyGeVector2d& other) const { return x * other.y - y * other.x; }
  double angle() const { return std::atan2(y, x); }
  bool isZeroLength(const KyGeTol& tol = KyGeContext::gTol) const { return length() <= tol.equalVector; }
  KyGeVector2d& normalize(const KyGeTol& tol = KyGeContext::gTol);  // a zero vector stays zero
  KyGeVector2d normal(const KyGeTol& tol = KyGeContext::gTol) const { return KyGeVector2d(*this).normalize(tol); }
  KyGeVector2d& rotateBy(double angle);
  bool isEqualTo(const KyGeVector2d& other, const KyGeTol& tol = KyGeContext::gTol) const {
    return (*this - other).length() <= tol.equalVector;
  }
  bool isParallelTo(const KyGeVector2d& other, const KyGeTol& tol = KyGeContext::gTol) const;
  bool isPerpendicularTo(const KyGeVector2d& other, const KyGeTol& tol = KyGeContext::gTol) const;
  bool hasSameDirectionAs(const KyGeVector2d& other, const KyGeTol& tol = KyGeContext::gTol) const;

  friend KyGeVector2d operator+(KyGeVector2d a, KyGeVector2d b) { return {a.x + b.x, a.y + b.y}; }
  friend KyGeVector2d operator-(KyGeVector2d a, KyGeVector2d b) { return {a.x - b.x, a.y - b.y}; }
  friend KyGeVector2d operator-(KyGeVector2d a) { return {-a.x, -a.y}; }
  friend KyGeVector2d operator*(KyGeVector2d a, double f) { return {a.x * f, a.y * f}; }
  friend KyGeVector2d operator*(double f, KyGeVector2d a) { return a * f; }
  friend KyGeVector2d operator/(KyGeVector2d a, double f) { return {a.x / f, a.y / f}; }
};

struct KyGePoint2d {
  double x = 0.0;
  double y = 0.0;
  static const KyGePoint2d kOrigin;

  KyGeVector2d toVector() const { return {x, y}; }
  double distanceTo(const KyGePoint2d& other) const { return std::hypot(x - other.x, y - other.y); }
  KyGePoint2d& rotateBy(double angle, const KyGePoint2d& base);  // in place
  KyGePoint2d& transformBy(const KyGeMatrix2d& matrix);
  bool isEqualTo(const KyGePoint2d& other, const KyGeTol& tol = KyGeContext::gTol) const {
    return distanceTo(other) <= tol.equalPoint;
  }

  friend KyGeVector2d operator-(KyGePoint2d a, KyGePoint2d b) { return {a.x - b.x, a.y - b.y}; }
  friend KyGePoint2d operator+(KyGePoint2d a, KyGeVector2d v) { return {a.x + v.x, a.y + v.y}; }
  friend KyGePoint2d operator-(KyGePoint2d a, KyGeVector2d v) { return {a.x - v.x, a.y - v.y}; }
  friend bool operator==(const KyGePoint2d& a, const KyGePoint2d& b) { return a.isEqualTo(b); }
};

struct KyGeVector3d {
  double x = 0.0;
  double y = 0.0;
  double z = 0.0;
  static const KyGeVector3d kUnitX, kUnitY, kUnitZ;

  double length() const { return std::sqrt(x * x + y * y + z * z); }
  double dotProduct(const KyGeVector3d& other) const { return x * other.x + y * other.y + z * other.z; }
  KyGeVector3d crossProduct(const KyGeVector3d& o) const {
    return {y * o.z - z * o.y, z * o.x - x * o.z, x * o.y - y * o.x};
  }
  bool isZeroLength(const KyGeTol& tol = KyGeContext::gTol) const { return length() <= tol.equalVector; }
  KyGeVector3d& normalize(const KyGeTol& tol = KyGeContext::gTol);  // a zero vector stays zero
  KyGeVector3d normal(const KyGeTol& tol = KyGeContext::gTol) const { return KyGeVector3d(*this).normalize(tol); }
  double angleTo(const KyGeVector3d& other) const;  // 0 to pi
  // 0 to below 2 pi, counter-clockwise about the reference; a zero vector gives 0.
  double angleTo(const KyGeVector3d& other, const KyGeVector3d& reference) const;
  KyGeVector3d& rotateBy(double angle, const KyGeVector3d& axis);
  KyGeVector3d& transformBy(const KyGeMatrix3d& matrix);  // no translation
  // The shortest turn that carries this vector into the other; the axis counts only for opposite vectors.
  KyGeMatrix3d rotateTo(const KyGeVector3d& other, const KyGeVector3d& axis) const;
  KyGeVector3d perpendicularVector() const;  // the x axis of the plane frame of this normal
  bool isEqualTo(const KyGeVector3d& other, const KyGeTol& tol = KyGeContext::gTol) const {
    return (*this - other).length() <= tol.equalVector;
  }
  // These compare unit vectors; a zero vector is neither parallel nor perpendicular to anything.
  bool isParallelTo(const KyGeVector3d& other, const KyGeTol& tol = KyGeContext::gTol) const;  // opposite ones too
  bool isPerpendicularTo(const KyGeVector3d& other, const KyGeTol& tol = KyGeContext::gTol) const;
  bool hasSameDirectionAs(const KyGeVector3d& other, const KyGeTol& tol = KyGeContext::gTol) const;

  friend KyGeVector3d operator+(const KyGeVector3d& a, const KyGeVector3d& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
  }
  friend KyGeVector3d operator-(const KyGeVector3d& a, const KyGeVector3d& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
  }
  friend KyGeVector3d operator-(const KyGeVector3d& a) { return {-a.x, -a.y, -a.z}; }
  friend KyGeVector3d operator*(const KyGeVector3d& a, double f) { return {a.x * f, a.y * f, a.z * f}; }
  friend KyGeVector3d operator*(double f, const KyGeVector3d& a) { return a * f; }
  friend KyGeVector3d operator/(const KyGeVector3d& a, double f) { return {a.x / f, a.y / f, a.z / f}; }
  KyGeVector3d& operator+=(const KyGeVector3d& b) { return *this = *this + b; }
};

struct KyGePoint3d {
  double x = 0.0;
  double y = 0.0;
  double z = 0.0;
  static const KyGePoint3d kOrigin;

  KyGeVector3d toVector() const { return {x, y, z}; }
  double distanceTo(const KyGePoint3d& other) const { return (*this - other).length(); }
  KyGePoint3d& transformBy(const KyGeMatrix3d& matrix);
  bool isEqualTo(const KyGePoint3d& other, const KyGeTol& tol = KyGeContext::gTol) const {
    return distanceTo(other) <= tol.equalPoint;
  }

  friend KyGeVector3d operator-(const KyGePoint3d& a, const KyGePoint3d& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
  }
  friend KyGePoint3d operator+(const KyGePoint3d& a, const KyGeVector3d& v) {
    return {a.x + v.x, a.y + v.y, a.z + v.z};
  }
  friend KyGePoint3d operator-(const KyGePoint3d& a, const KyGeVector3d& v) {
    return {a.x - v.x, a.y - v.y, a.z - v.z};
  }
  friend bool operator==(const KyGePoint3d& a, const KyGePoint3d& b) { return a.isEqualTo(b); }
};

struct KyGeScale3d {
  double x = 1.0;
  double y = 1.0;
  double z = 1.0;
  void getMatrix(KyGeMatrix3d& matrix) const;  // diagonal
};

class KyGeLine2d;

class KyGeMatrix2d {  // 3 x 3, default identity
 public:
  double& operator()(int row, int column) { return m_entry[row][column]; }
  double operator()(int row, int column) const { return m_entry[row][column]; }
  KyGeMatrix2d& setToMirroring(const KyGeLine2d& line);
  double determinant() const { return m_entry[0][0] * m_entry[1][1] - m_entry[0][1] * m_entry[1][0]; }

 private:
  double m_entry[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
};

class KyGeMatrix3d {  // 4 x 4, default identity, translation in the last column
 public:
  double& operator()(int row, int column) { return m_entry[row][column]; }
  double operator()(int row, int column) const { return m_entry[row][column]; }
  friend KyGeMatrix3d operator*(const KyGeMatrix3d& a, const KyGeMatrix3d& b);

  static KyGeMatrix3d translation(const KyGeVector3d& vector);
  static KyGeMatrix3d scaling(double factor, const KyGePoint3d& centre = {});
  static KyGeMatrix3d rotation(double angle, const KyGeVector3d& axis, const KyGePoint3d& centre = {});
  // Carries the first system onto the second; axes are taken as given, so scaled target axes scale.
  static KyGeMatrix3d alignCoordSys(const KyGePoint3d& fromOrigin, const KyGeVector3d& fromX, const KyGeVector3d& fromY,
                                    const KyGeVector3d& fromZ, const KyGePoint3d& toOrigin, const KyGeVector3d& toX,
                                    const KyGeVector3d& toY, const KyGeVector3d& toZ);
  // The one plane frame of the house: x axis = +X for a normal along +Z, -X along -Z, else Z x N. Rotation only.
  static KyGeMatrix3d planeToWorld(const KyGeVector3d& normal);
  static KyGeMatrix3d worldToPlane(const KyGeVector3d& normal);
  static KyGeMatrix3d mirroring(const KyGePlane& plane);

  KyGeMatrix3d& setToIdentity() { return *this = KyGeMatrix3d(); }
  KyGeMatrix3d& setToPlaneToWorld(const KyGeVector3d& normal) { return *this = planeToWorld(normal); }
  KyGeMatrix3d& setToRotation(double angle, const KyGeVector3d& axis, const KyGePoint3d& centre = {}) {
    return *this = rotation(angle, axis, centre);
  }
  KyGeMatrix3d& setToMirroring(const KyGePlane& plane) { return *this = mirroring(plane); }

  // Of a singular matrix: the identity. A small scale alone does not make a matrix singular, whatever the tolerance.
  KyGeMatrix3d inverse(double tolerance = 1e-10) const;
  KyGeMatrix3d transpose() const;
  KyGeMatrix3d& preMultBy(const KyGeMatrix3d& matrix) { return *this = matrix * *this; }
  KyGeMatrix3d& postMultBy(const KyGeMatrix3d& matrix) { return *this = *this * matrix; }
  double scale() const;        // the length of the longest column
  double determinant() const;  // of the 3 x 3 part
  KyGeVector3d translationPart() const { return {m_entry[0][3], m_entry[1][3], m_entry[2][3]}; }
  KyGeMatrix3d& setTranslationPart(const KyGeVector3d& vector);
  KyGeMatrix3d& setAxes(const KyGePoint3d& origin, const KyGeVector3d& x, const KyGeVector3d& y, const KyGeVector3d& z);
  void getAxes(KyGePoint3d& origin, KyGeVector3d& x, KyGeVector3d& y, KyGeVector3d& z) const;
  bool isEqualTo(const KyGeMatrix3d& other, const KyGeTol& tol = KyGeContext::gTol) const;  // entry by entry
  bool isIdentity(const KyGeTol& tol = KyGeContext::gTol) const { return isEqualTo(KyGeMatrix3d(), tol); }
  // Axes perpendicular and of equal length, measured against that length.
  bool isScaledOrthogonal(const KyGeTol& tol = KyGeContext::gTol) const;

 private:
  double m_entry[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

inline KyGeVector3d& KyGeVector3d::transformBy(const KyGeMatrix3d& m) {
  return *this = {m(0, 0) * x + m(0, 1) * y + m(0, 2) * z, m(1, 0) * x + m(1, 1) * y + m(1, 2) * z,
                  m(2, 0) * x + m(2, 1) * y + m(2, 2) * z};
}
inline KyGePoint3d& KyGePoint3d::transformBy(const KyGeMatrix3d& matrix) {
  return *this = KyGePoint3d() + toVector().transformBy(matrix) + matrix.translationPart();
}

class KyDbExtents {  // empty until a point is added
 public:
  KyDbExtents() = default;
  KyDbExtents(const KyGePoint3d& minimum, const KyGePoint3d& maximum) { set(minimum, maximum); }
  const KyGePoint3d& minPoint() const { return m_min; }
  const KyGePoint3d& maxPoint() const { return m_max; }
  void set(const KyGePoint3d& minimum, const KyGePoint3d& maximum) {
    m_min = minimum;
    m_max = maximum;
  }
  void addPoint(const KyGePoint3d& point) {
    m_min = {std::min(m_min.x, point.x), std::min(m_min.y, point.y), std::min(m_min.z, point.z)};
    m_max = {std::max(m_max.x, point.x), std::max(m_max.y, point.y), std::max(m_max.z, point.z)};
  }
  void addExtents(const KyDbExtents& extents);   // empty ones add nothing
  void transformBy(const KyGeMatrix3d& matrix);  // the box around the eight moved corners
  bool isEmpty() const { return m_min.x > m_max.x; }

 private:
  KyGePoint3d m_min{1e300, 1e300, 1e300};
  KyGePoint3d m_max{-1e300, -1e300, -1e300};
};

// One point (x, y, elevation) or vector between the plane of a normal and the world; false for values not finite.
bool kydbEcs2Wcs(const KyGePoint3d& in, KyGePoint3d& out, const KyGeVector3d& normal, bool asDisplacement = false);
bool kydbWcs2Ecs(const KyGePoint3d& in, KyGePoint3d& out, const KyGeVector3d& normal, bool asDisplacement = false);
