// The library's own geometry: rotation matrices, ellipses and B-spline curves. Points are those of the host.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/dgn/base/record.h"
#include "platform/dgn/base/status.h"
#include "platform/host/geometry/ge.h"

struct DgnRgb {
  std::uint8_t red = 0;
  std::uint8_t green = 0;
  std::uint8_t blue = 0;
  bool operator==(const DgnRgb&) const = default;
  DGN_FIELDS(red, green, blue)
};

// Acts on column vectors: the columns are an element's axes in the world. In views and coordinate systems, which mean
// "world to view", the rows are.
struct rotMatrix {
  double form[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};  // row by row

  static rotMatrix FromColumns(const KyGeVector3d& x, const KyGeVector3d& y, const KyGeVector3d& z);
  static rotMatrix FromAngle(double angle);                 // about +Z
  static rotMatrix FromMatrix(const KyGeMatrix3d& matrix);  // without its translation
  KyGeMatrix3d ToMatrix() const;

  KyGeVector3d GetColumn(int index) const { return {form[index], form[3 + index], form[6 + index]}; }
  KyGeVector3d GetRow(int index) const { return {form[3 * index], form[3 * index + 1], form[3 * index + 2]}; }
  KyGeVector3d Multiply(const KyGeVector3d& vector) const;
  void Transpose();

  // The angle is 0 to pi. A turn in the plane has the axis +Z or -Z, the identity +Z.
  double GetRotationAngleAndVector(KyGeVector3d& axis) const;
  void InitFromQuaternion(double w, double x, double y, double z);
  std::array<double, 4> GetQuaternion() const;  // w, x, y, z: of the transposed matrix

  bool operator==(const rotMatrix&) const = default;
  DGN_FIELDS(form)
};

class _dEllipse3d {
 public:
  // The primary radius need not be the larger one, and the sweep may be negative.
  void InitFromScaledRotMatrix(const KyGePoint3d& centre, const rotMatrix& axes, double primary, double secondary,
                               double start, double sweep);
  void GetScaledRotMatrix(KyGePoint3d& centre, rotMatrix& axes, double& primary, double& secondary, double& start,
                          double& sweep) const;
  bool IsFullEllipse() const;
  const KyGePoint3d& GetCentre() const { return m_centre; }
  void AddToRange(KyDbExtents& range) const;
  DGN_FIELDS(m_centre, m_axes, m_primary, m_secondary, m_start, m_sweep)

 private:
  KyGePoint3d m_centre;
  rotMatrix m_axes;
  double m_primary = 0.0;
  double m_secondary = 0.0;
  double m_start = 0.0;
  double m_sweep = 0.0;
};

struct MSBsplineCurve {
  std::int32_t order = 0;
  bool closed = false;
  bool rational = false;
  bool curveDisplay = true;
  bool polygonDisplay = false;
  std::vector<KyGePoint3d> poles;  // weighted: x w, y w, z w
  std::vector<double> weights;
  std::vector<double> knots;  // none, or poles + order of them; a file may hold any number

  // Weights and knots may be empty. Refuses counts that don't fit and knots that decrease. A closed curve keeps no
  // knots, and no last pole that repeats the first.
  [[nodiscard]] DgnLibraryStatus Populate(std::span<const KyGePoint3d> newPoles, std::span<const double> newWeights,
                                          std::span<const double> newKnots, int newOrder, bool isClosed);
  void MakeRational();  // with weights of 1 when there are none
  // A cubic from the third to the third last point; the two points at each end only shape its tangents.
  [[nodiscard]] DgnLibraryStatus InitAkima(std::span<const KyGePoint3d> points);

  int NumberAllocatedKnots() const { return static_cast<int>(poles.size()) + order; }
  void GetKnotRange(int& first, int& last) const;  // indexes of the active range
  DGN_FIELDS(order, closed, rational, curveDisplay, polygonDisplay, poles, weights, knots)
};

struct MSInterpolationCurve {
  std::int32_t order = 4;
  std::vector<KyGePoint3d> fitPoints;
  std::vector<double> knots;  // may be empty
  bool curveDisplay = true;
  bool polygonDisplay = false;
  KyGeVector3d startTangent;
  KyGeVector3d endTangent;
  DGN_FIELDS(order, fitPoints, knots, curveDisplay, polygonDisplay, startTangent, endTangent)
};
