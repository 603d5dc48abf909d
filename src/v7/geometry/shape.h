// Shapes: closed polygons, whose last vertex repeats the first, and the areas that they fill.
#pragma once

#include "v7/geometry/point_list.h"

// Holds a closed polygon in 2D or 3D on top of the vertex list of its base class. fromDwgEntity
// fills it from a drawing entity and appendToDwg posts it to one, while the const methods hand its
// edges, vertices and plane to hatches.
template <class Point>
class MsV7Shape : public MsV7PointList<Point> {
 public:
  MsV7Shape() : MsV7PointList<Point>(v7::type::kShape) {}

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  MsV7Split splitIfOversized(MsV7Database& database, MsV7Elements& replacements, MsV7Elements& before) override;

  bool appendVertices(std::vector<KyGePoint3d>& points) const override;
  bool getNormal(KyGeVector3d& normal) const override;
  [[nodiscard]] Status collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;
  void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                           double elevation) const override;

 private:
  // Runs last in fromDwgEntity; entities other than polylines pass through unchanged.
  [[nodiscard]] Status takeWidths(const KyDbEntity& entity);
};

using MsV7Shape2D = MsV7Shape<KyGePoint2d>;
using MsV7Shape3D = MsV7Shape<KyGePoint3d>;
