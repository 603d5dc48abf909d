// Lines. A line can stand for a ray or a construction line of a drawing.
#pragma once

#include "common/curves/lines.h"
#include "v7/element/graphic_element.h"
#include "v7/geometry/coordinates.h"

// Holds both ends in UORs, with fractions in memory even though the body stores whole numbers. A
// new line keeps its fractions; one that was read keeps them only if its linkage proved valid.
template <class Point>
class MsV7LineBase : public MsV7GrElement {
 public:
  MsV7LineBase() : MsV7GrElement(v7::type::kLine) {}

  const Point& start() const { return m_points[0]; }  // UORs
  const Point& end() const { return m_points[1]; }
  // The setters change neither the range nor the check word. Call computeRange afterwards; write
  // renews the check. On a line that was read without fractions, those of a new point are lost in
  // writing.
  void setStartPoint(const Point& point) { m_points[0] = point; }
  void setEndPoint(const Point& point) { m_points[1] = point; }

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createDwgEntity(std::unique_ptr<KyDbObject>& object) const override;
  bool getStartPoint(KyGePoint3d& point) const override;
  bool getEndPoint(KyGePoint3d& point) const override;
  // About 0.87 UORs for a rounded line, and 0.87 / 32767, or 0.000027, for one with fractions.
  double getRounding() const override { return roundingOfV7Points(m_keepsFractions); }
  bool appendVertices(std::vector<KyGePoint3d>& points) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;
  void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                           double elevation) const override;

 private:
  std::array<Point, 2> m_points;
  // Set by fromDwgEntity or from its linkage, which is written only while it is endless.
  MsHostLine m_hostLine;
  std::uint16_t m_check = 0;     // over the coordinates as last read or written
  bool m_keepsFractions = true;  // a line of another program comes back without them
};

class MsV7Line2D final : public MsV7LineBase<KyGePoint2d> {};
class MsV7Line3D final : public MsV7LineBase<KyGePoint3d> {};
