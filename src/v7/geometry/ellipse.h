// Ellipses and circles, always whole: those with ends are arcs.
#pragma once

#include "v7/file/graphic_element.h"
#include "v7/geometry/orientation.h"

template <class Point>
class MsV7Ellipse : public MsV7GrElement {
 public:
  MsV7Ellipse() : MsV7GrElement(v7::type::kEllipse) {}

  // Half lengths in UORs; either can be the longer one. Setters leave the range.
  double getPrimaryAxis() const { return m_primary; }
  double getSecondaryAxis() const { return m_secondary; }
  const Point& getOrigin() const { return m_origin; }
  const MsV7Orientation<Point>& getOrientation() const { return m_orientation; }
  void setPrimaryAxis(double length) { m_primary = length; }
  void setSecondaryAxis(double length) { m_secondary = length; }
  void setOrigin(const Point& origin) { m_origin = origin; }
  void setOrientation(const MsV7Orientation<Point>& orientation) { m_orientation = orientation; }
  Point getPointAtAngle(double angle) const;  // parametric, from the primary axis

  void computeRange() override;
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                   MsByteStream& stream) override;
  [[nodiscard]] Status writeLinkages(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled, MsBlockStack blocks = {}) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  bool getNormal(KyGeVector3d& normal) const override;
  [[nodiscard]] Status collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;
  void appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                           double elevation) const override;

  template <class Io>
  void fields(Io& io);  // the body

 private:
  std::unique_ptr<KyDbEntity> createOutline() const;

  double m_primary = 1.0;
  double m_secondary = 1.0;
  MsV7Orientation<Point> m_orientation;
  Point m_origin;
  std::uint16_t m_check = 0;     // over the orientation as last read or written
  bool m_keepsFractions = true;  // an ellipse of another program comes back without them
};

using MsV7Ellipse2D = MsV7Ellipse<KyGePoint2d>;
using MsV7Ellipse3D = MsV7Ellipse<KyGePoint3d>;
