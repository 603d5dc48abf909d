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

class MsV7BSplineValues final : public MsV7GrElement {
 public:
  // A knot or weight element. How many values it holds is told by the curve alone.
  MsV7BSplineValues(std::uint8_t type, std::size_t count) : MsV7GrElement(type), m_values(count) {}

  const std::vector<double>& values() const { return m_values; }  // -1 to 1
  void setValues(std::vector<double> values) { m_values = std::move(values); }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;
  bool countsForRange() const override { return false; }

 private:
  std::vector<double> m_values;
};
