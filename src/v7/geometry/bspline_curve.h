// B-spline curves: a header, followed by elements with the poles and, where the curve has them, its knots and weights.
#pragma once

#include "common/curves/splines.h"
#include "v7/element/graphic_element.h"

class KyDbSpline;

class MsV7BSplineCurve final : public MsV7GrElement {
 public:
  explicit MsV7BSplineCurve(bool is3D) : MsV7GrElement(v7::type::kBSplineCurve), m_is3D(is3D) {}

  // With poles in UORs. The components take over the display properties that the curve has by now.
  void setShape(MsSplineShape shape);
  // None when there are too few poles for a curve of this degree.
  std::optional<MsSplineShape> getShape() const;
  // In drawing coordinates, or in UORs. Null without a shape.
  std::unique_ptr<KyDbSpline> buildCurveGeometry(bool convert) const;

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status readChild(MsByteStream& stream, bool is3D, MsV7Element*& child) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  [[nodiscard]] Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                     std::uint32_t componentBytes) override;
  std::uint32_t estimateWords() const override { return MsV7GrElement::estimateWords() + 5; }

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
  bool getStartPoint(KyGePoint3d& point) const override;  // on the curve
  bool getEndPoint(KyGePoint3d& point) const override;
  bool appendVertices(std::vector<KyGePoint3d>& points) const override;
  bool getNormal(KyGeVector3d& normal) const override;
  [[nodiscard]] Status collectHatchLoops(MsV7HatchLoops& loops, KyDbHatch& hatch) const override;
  [[nodiscard]] Status appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const override;

 private:
  enum class Kind : std::uint8_t { Poles = 0, Interpolation = 1 };  // others are carried

  std::vector<KyGePoint3d> poles() const;  // UORs
  std::optional<MsWidths> getPolylineWidths() const;
  [[nodiscard]] Status takeWidths(const KyDbEntity& entity);
  std::vector<double> valuesOf(std::uint8_t componentType) const;
  KyGePoint3d toDwg(const KyGePoint3d& pole) const;
  template <class Io>
  void fields(Io& io);

  bool m_is3D;
  bool m_isShown = true;
  bool m_showsPoles = false;
  bool m_isRational = false;
  bool m_isClosed = false;
  Kind m_kind = Kind::Poles;
  std::uint8_t m_degree = 3;
  std::uint16_t m_poleCount = 0;  // as the header tells them
  std::uint16_t m_knotCount = 0;
};
