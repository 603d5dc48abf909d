// Arcs of circles and ellipses. A full turn is an arc too.
#pragma once

#include "platform/host/geometry/ge.h"
#include "v7/geometry/round_element.h"

template <class Point>
class MsV7Arc : public MsV7RoundElement<Point> {
 public:
  MsV7Arc() : MsV7RoundElement<Point>(v7::type::kArc) { m_sweep = kPi / 2; }

  // Parameters in radians, counted from the primary axis; a negative sweep runs clockwise. Setters leave the range.
  double getStartAngle() const { return m_start; }
  double getSweepAngle() const { return m_sweep; }
  void setStartAngle(double angle) { m_start = angle; }
  void setSweepAngle(double angle) { m_sweep = angle; }

  void computeRange() override;
  std::uint32_t estimateWords() const override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status createDwgEntity(std::unique_ptr<KyDbObject>& object) const override;
  bool getStartPoint(KyGePoint3d& point) const override;
  bool getEndPoint(KyGePoint3d& point) const override;
  bool appendVertices(std::vector<KyGePoint3d>& points) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;
  void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                           double elevation) const override;

  // ---- No conversion calls these.
  bool isPointOnArc(const Point& point) const;

 private:
  [[nodiscard]] Status createDwgPolyline(std::unique_ptr<KyDbObject>& object) const;

  using MsV7RoundElement<Point>::m_start;
  using MsV7RoundElement<Point>::m_sweep;
  using MsV7RoundElement<Point>::m_primary;
  using MsV7RoundElement<Point>::m_secondary;
  using MsV7RoundElement<Point>::m_orientation;
  using MsV7RoundElement<Point>::m_origin;
};

using MsV7Arc2D = MsV7Arc<KyGePoint2d>;
using MsV7Arc3D = MsV7Arc<KyGePoint3d>;
