/*
 * Builds 3D transforms and takes them apart again, with a scale-to-matrix helper and a 2D mirror
 * beside them. The first three columns of a 3D matrix are the images of the X, Y and Z axes, the
 * fourth is the translation; setAxes and getAxes write and read that layout, and the inverse and
 * the measuring methods work on the axes they get from it. Rotation, scaling and mirroring set the
 * linear part, then add the translation that keeps their centre or plane in place. In a product
 * the right-hand matrix acts first.
 */
#include <algorithm>

#include "platform/host/geometry/ge_curves.h"

void KyGeScale3d::getMatrix(KyGeMatrix3d& matrix) const {
  matrix.setToIdentity();
  matrix(0, 0) = x;
  matrix(1, 1) = y;
  matrix(2, 2) = z;
}

KyGeMatrix2d& KyGeMatrix2d::setToMirroring(const KyGeLine2d& line) {
  *this = KyGeMatrix2d();
  const KyGeVector2d d = line.direction().normal();
  // A line without a direction leaves the identity set above.
  if (d.isZeroLength()) return *this;
  // For a unit direction d this is 2dd' - 1: it keeps what runs along the line and reverses what
  // runs across it.
  m_entry[0][0] = 2.0 * d.x * d.x - 1.0;
  m_entry[0][1] = m_entry[1][0] = 2.0 * d.x * d.y;
  m_entry[1][1] = 2.0 * d.y * d.y - 1.0;
  const KyGeVector2d p = line.pointOnLine().toVector();
  // The shift is p minus its mirrored self, so the line stays put. A line along X through (0, 3)
  // gives (0, 6), and y = 1 goes to -1 + 6 = 5.
  m_entry[0][2] = p.x - (m_entry[0][0] * p.x + m_entry[0][1] * p.y);
  m_entry[1][2] = p.y - (m_entry[1][0] * p.x + m_entry[1][1] * p.y);
  return *this;
}

KyGeMatrix3d operator*(const KyGeMatrix3d& a, const KyGeMatrix3d& b) {
  KyGeMatrix3d product;
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column) {
      double sum = 0.0;
      for (int i = 0; i < 4; ++i) sum += a(row, i) * b(i, column);
      product(row, column) = sum;
    }
  return product;
}

KyGeMatrix3d KyGeMatrix3d::translation(const KyGeVector3d& vector) { return KyGeMatrix3d().setTranslationPart(vector); }

KyGeMatrix3d KyGeMatrix3d::scaling(double factor, const KyGePoint3d& centre) {
  KyGeMatrix3d matrix;
  for (int i = 0; i < 3; ++i) matrix(i, i) = factor;
  // Factor 2 about x = 3 shifts by -3: 3 stays 3 and 5 becomes 7.
  return matrix.setTranslationPart(centre.toVector() * (1.0 - factor));
}

KyGeMatrix3d KyGeMatrix3d::rotation(double angle, const KyGeVector3d& axis, const KyGePoint3d& centre) {
  const KyGeVector3d a = axis.normal();
  if (a.isZeroLength()) return {};
  const double c = std::cos(angle), s = std::sin(angle), t = 1.0 - c;
  KyGeMatrix3d matrix;
  // Each brace is a column, the image of one axis. A quarter turn about Z makes the first one (0,
  // 1, 0), so X goes to Y.
  matrix.setAxes({}, {t * a.x * a.x + c, t * a.x * a.y + s * a.z, t * a.x * a.z - s * a.y},
                 {t * a.x * a.y - s * a.z, t * a.y * a.y + c, t * a.y * a.z + s * a.x},
                 {t * a.x * a.z + s * a.y, t * a.y * a.z - s * a.x, t * a.z * a.z + c});
  return matrix.setTranslationPart(centre.toVector() - centre.toVector().transformBy(matrix));
}

KyGeMatrix3d KyGeMatrix3d::alignCoordSys(const KyGePoint3d& fromOrigin, const KyGeVector3d& fromX,
                                         const KyGeVector3d& fromY, const KyGeVector3d& fromZ,
                                         const KyGePoint3d& toOrigin, const KyGeVector3d& toX, const KyGeVector3d& toY,
                                         const KyGeVector3d& toZ) {
  KyGeMatrix3d from, to;
  from.setAxes(fromOrigin, fromX, fromY, fromZ);
  to.setAxes(toOrigin, toX, toY, toZ);
  // The inverse turns a point into coordinates of the first system, and "to" places the same
  // coordinates in the second. If the first axes are degenerate, the inverse is the identity and
  // "to" acts alone.
  return to * from.inverse();
}

KyGeMatrix3d KyGeMatrix3d::planeToWorld(const KyGeVector3d& normal) {
  if (normal.x == 0.0 && normal.y == 0.0 && normal.z == 1.0) return {};  // of nearly all entities
  KyGeVector3d z = normal.normal();
  if (z.isZeroLength()) z = KyGeVector3d::kUnitZ;
  // The plane's x axis is level, at right angles to world Z and the normal. Normal (1, 0, 0) gives
  // x = (0, 1, 0) and y = (0, 0, 1).
  KyGeVector3d x = KyGeVector3d::kUnitZ.crossProduct(z);
  if (x.isZeroLength()) {
    // Straight up or down that product vanishes. For (0, 0, -1) x becomes (-1, 0, 0) while y stays
    // (0, 1, 0), which keeps the frame right-handed.
    const KyGeVector3d along = z.z > 0.0 ? KyGeVector3d::kUnitX : -KyGeVector3d::kUnitX;
    x = along - z * along.dotProduct(z);  // at right angles to a normal that is not quite upright, too
  }
  x = x / x.length();
  KyGeMatrix3d frame;
  return frame.setAxes({}, x, z.crossProduct(x), z);
}

// The transpose serves as the inverse because the frame has unit axes at right angles and no
// translation.
KyGeMatrix3d KyGeMatrix3d::worldToPlane(const KyGeVector3d& normal) { return planeToWorld(normal).transpose(); }

KyGeMatrix3d KyGeMatrix3d::mirroring(const KyGePlane& plane) {
  const KyGeVector3d n = plane.normal();
  KyGeMatrix3d matrix;
  matrix.setAxes({}, KyGeVector3d::kUnitX - n * (2.0 * n.x), KyGeVector3d::kUnitY - n * (2.0 * n.y),
                 KyGeVector3d::kUnitZ - n * (2.0 * n.z));
  // For the plane z = 5 the shift is 10, so z = 7 goes to -7 + 10 = 3.
  return matrix.setTranslationPart(n * (2.0 * plane.pointOnPlane().toVector().dotProduct(n)));
}

KyGeMatrix3d KyGeMatrix3d::inverse(double) const {
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  getAxes(origin, x, y, z);
  const double volume = determinant();
  const double sizes = x.length() * y.length() * z.length();
  // The volume is compared with the axis lengths, so a tiny uniform scale still has an inverse.
  // Flattened axes and NaN fail the negated test and give the identity.
  if (!(std::abs(volume) > 1e-14 * sizes) || !std::isfinite(volume)) return {};
  const KyGeVector3d rows[3] = {y.crossProduct(z) / volume, z.crossProduct(x) / volume, x.crossProduct(y) / volume};
  KyGeMatrix3d result;
  for (int row = 0; row < 3; ++row) {
    result(row, 0) = rows[row].x;
    result(row, 1) = rows[row].y;
    result(row, 2) = rows[row].z;
    result(row, 3) = -rows[row].dotProduct(origin.toVector());
  }
  return result;
}

// Swaps all 16 entries, so a translation would end up in the bottom row.
KyGeMatrix3d KyGeMatrix3d::transpose() const {
  KyGeMatrix3d result;
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column) result(row, column) = m_entry[column][row];
  return result;
}

double KyGeMatrix3d::scale() const {
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  getAxes(origin, x, y, z);
  return std::max({x.length(), y.length(), z.length()});
}

double KyGeMatrix3d::determinant() const {
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  getAxes(origin, x, y, z);
  return x.crossProduct(y).dotProduct(z);
}

KyGeMatrix3d& KyGeMatrix3d::setTranslationPart(const KyGeVector3d& vector) {
  m_entry[0][3] = vector.x;
  m_entry[1][3] = vector.y;
  m_entry[2][3] = vector.z;
  return *this;
}

KyGeMatrix3d& KyGeMatrix3d::setAxes(const KyGePoint3d& origin, const KyGeVector3d& x, const KyGeVector3d& y,
                                    const KyGeVector3d& z) {
  const KyGeVector3d columns[4] = {x, y, z, origin.toVector()};
  for (int column = 0; column < 4; ++column) {
    m_entry[0][column] = columns[column].x;
    m_entry[1][column] = columns[column].y;
    m_entry[2][column] = columns[column].z;
    m_entry[3][column] = column == 3 ? 1.0 : 0.0;
  }
  return *this;
}

void KyGeMatrix3d::getAxes(KyGePoint3d& origin, KyGeVector3d& x, KyGeVector3d& y, KyGeVector3d& z) const {
  x = {m_entry[0][0], m_entry[1][0], m_entry[2][0]};
  y = {m_entry[0][1], m_entry[1][1], m_entry[2][1]};
  z = {m_entry[0][2], m_entry[1][2], m_entry[2][2]};
  origin = {m_entry[0][3], m_entry[1][3], m_entry[2][3]};
}

// Translations are compared by the point tolerance, the other columns by the vector tolerance; a
// NaN makes the matrices unequal.
bool KyGeMatrix3d::isEqualTo(const KyGeMatrix3d& other, const KyGeTol& tol) const {
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column)
      if (!(std::abs(m_entry[row][column] - other(row, column)) <= (column == 3 ? tol.equalPoint : tol.equalVector)))
        return false;
  return true;
}

// True for a uniform scale with any rotation. Mirrors pass too, since the sign of the determinant
// is not looked at.
bool KyGeMatrix3d::isScaledOrthogonal(const KyGeTol& tol) const {
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  getAxes(origin, x, y, z);
  const double size = scale();
  if (!(size > 0.0)) return false;
  auto sameLength = [&](const KyGeVector3d& axis) { return std::abs(axis.length() / size - 1.0) <= tol.equalVector; };
  auto across = [&](const KyGeVector3d& a, const KyGeVector3d& b) {
    return std::abs((a / size).dotProduct(b / size)) <= tol.equalVector;
  };
  return sameLength(x) && sameLength(y) && sameLength(z) && across(x, y) && across(y, z) && across(z, x);
}
