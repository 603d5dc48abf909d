// Curves through their points; the first two and the last two only give the directions at the ends. They are only read.
#pragma once

#include "v7/geometry/point_list.h"

class KyDbSpline;

template <class Point>
class MsV7Curve : public MsV7PointList<Point> {
 public:
  MsV7Curve() : MsV7PointList<Point>(v7::type::kCurve) {}

  // In drawing coordinates, or unconverted. Null when the points give no curve.
  std::unique_ptr<KyDbSpline> createDwgSpline(bool convert) const;

  std::vector<KyGePoint3d> getDwgVertices() const;  // close enough to follow it

  void computeRange() override {}  // as the file has it: the curve can leave the box around its points
  [[nodiscard]] Status write(MsByteStream&) override { return Status::InvalidInput; }
  [[nodiscard]] Status fromDwgEntity(const KyDbObject*, bool&) override { return Status::InvalidInput; }
  [[nodiscard]] Status createDwgEntity(std::unique_ptr<KyDbObject>& object) const override;

  bool getStartPoint(KyGePoint3d& point) const override;
  bool getEndPoint(KyGePoint3d& point) const override;
  bool appendVertices(std::vector<KyGePoint3d>& points) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;
  void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                           double elevation) const override;

 private:
  std::span<const Point> pointsOnCurve() const;
  std::vector<Point> pointsAlong() const;  // many more, in UORs
};

using MsV7Curve2D = MsV7Curve<KyGePoint2d>;
using MsV7Curve3D = MsV7Curve<KyGePoint3d>;
