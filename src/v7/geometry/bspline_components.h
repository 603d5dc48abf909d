// The elements that a B-spline curve consists of: its poles, and lists of knots and of weights.
#pragma once

#include "v7/geometry/point_list.h"

template <class Point>
class MsV7BSplinePole final : public MsV7PointList<Point> {
 public:
  MsV7BSplinePole() : MsV7PointList<Point>(v7::type::kBSplinePole) {}
};

using MsV7BSplinePole2D = MsV7BSplinePole<KyGePoint2d>;
using MsV7BSplinePole3D = MsV7BSplinePole<KyGePoint3d>;

// How many values such an element holds is told by the curve alone: it reads as many as it was made with.
class MsV7BSplineValues : public MsV7GrElement {
 public:
  const std::vector<double>& values() const { return m_values; }  // -1 to 1

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;
  bool countsForRange() const override { return false; }

 protected:
  MsV7BSplineValues(std::uint8_t type, std::vector<double> values) : MsV7GrElement(type), m_values(std::move(values)) {}

 private:
  std::vector<double> m_values;
};

class MsV7BSplineKnot final : public MsV7BSplineValues {
 public:
  explicit MsV7BSplineKnot(std::vector<double> knots) : MsV7BSplineValues(v7::type::kBSplineKnot, std::move(knots)) {}
};

class MsV7BSplineWeight final : public MsV7BSplineValues {
 public:
  explicit MsV7BSplineWeight(std::vector<double> weights)
      : MsV7BSplineValues(v7::type::kBSplineWeight, std::move(weights)) {}
};
