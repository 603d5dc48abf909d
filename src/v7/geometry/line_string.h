// Line strings: open chains of straight segments.
#pragma once

#include "v7/geometry/point_list.h"

namespace v7 {                                                          // the most that one element may hold
constexpr std::size_t poleLimit(bool is3D) { return is3D ? 67 : 101; }  // of a B-spline curve
constexpr int kMLineVertexLimit = 86, kMLineLineLimit = 16;             // of a multiline
}  // namespace v7

template <class Point>
class MsV7LineString : public MsV7PointList<Point> {
 public:
  MsV7LineString() : MsV7PointList<Point>(v7::type::kLineString) {}

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createDwgEntity(std::unique_ptr<KyDbObject>& object) const override;
  MsV7Split splitIfOversized(MsV7Database& database, MsV7Elements& replacements, MsV7Elements& before) override;

  bool getStartPoint(KyGePoint3d& point) const override;
  bool getEndPoint(KyGePoint3d& point) const override;
  bool appendVertices(std::vector<KyGePoint3d>& points) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;
  void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                           double elevation) const override;
};

using MsV7LineString2D = MsV7LineString<KyGePoint2d>;
using MsV7LineString3D = MsV7LineString<KyGePoint3d>;

// The points as line strings with the display properties of the element. Neighbours share a vertex.
enum class MsV7Cut : std::uint8_t { Full, Even };  // Even: the last two are of like length
template <class Point>
MsV7Elements cutIntoLineStrings(const MsV7GrElement& element, std::span<const Point> points, MsV7Cut cut,
                                std::size_t limit = v7::vertexLimit(false));
