#include "platform/dgn/element/curves.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/element/bodies.h"

using namespace dgnelement;

namespace {

struct PointsBody final : ICurvePrimitive {
  CurvePrimitiveType type = CurvePrimitiveType::LineString;
  DgnPoints points;

  DgnBodyKind kind() const override { return DgnBodyKind::Points; }
  void archive(DgnArchive& io) override {
    using enum CurvePrimitiveType;
    io(type, points);
    const bool isRun = type == LineString || type == AkimaCurve || type == PointString;
    if (!isRun && !(type == Line && points.size() == 2)) io.fail();
  }
  void addToRange(KyDbExtents& range) const override {
    for (const KyGePoint3d& point : points) range.addPoint(point);
  }
  KyGePoint3d transformOrigin() const override { return points.empty() ? KyGePoint3d() : points.front(); }
  CurvePrimitiveType GetCurvePrimitiveType() const override { return type; }
  std::span<const KyGePoint3d> GetPoints() const override { return points; }
  const DgnPoints* pointsOf(CurvePrimitiveType asked) const override { return asked == type ? &points : nullptr; }
};

struct ArcBody final : ICurvePrimitive {
  _dEllipse3d ellipse;

  DgnBodyKind kind() const override { return DgnBodyKind::Arc; }
  void archive(DgnArchive& io) override { io(ellipse); }
  void addToRange(KyDbExtents& range) const override { ellipse.AddToRange(range); }
  KyGePoint3d transformOrigin() const override { return ellipse.GetCentre(); }
  CurvePrimitiveType GetCurvePrimitiveType() const override { return CurvePrimitiveType::Arc; }
  const _dEllipse3d* GetArcCP() const override { return &ellipse; }
};

struct SplineBody final : ICurvePrimitive {
  MSBsplineCurve curve;

  KyGePoint3d pole(std::size_t index) const {
    const double weight = index < curve.weights.size() && curve.weights[index] != 0.0 ? curve.weights[index] : 1.0;
    return KyGePoint3d() + curve.poles[index].toVector() / weight;
  }
  DgnBodyKind kind() const override { return DgnBodyKind::Spline; }
  void archive(DgnArchive& io) override {
    constexpr std::int32_t kHighestOrder = 1024;
    io(curve);
    const bool weightsFit = curve.weights.size() == (curve.rational ? curve.poles.size() : 0);
    if (io.isLoading() && (curve.order < 0 || curve.order > kHighestOrder || !weightsFit)) io.fail();
  }
  void addToRange(KyDbExtents& range) const override {
    for (std::size_t i = 0; i < curve.poles.size(); ++i) range.addPoint(pole(i));
  }
  KyGePoint3d transformOrigin() const override { return curve.poles.empty() ? KyGePoint3d() : pole(0); }
  CurvePrimitiveType GetCurvePrimitiveType() const override { return CurvePrimitiveType::BsplineCurve; }
  const MSBsplineCurve* GetBsplineCurveCP() const override { return &curve; }
};

struct InterpolationBody final : ICurvePrimitive {
  MSInterpolationCurve curve;

  DgnBodyKind kind() const override { return DgnBodyKind::Interpolation; }
  void archive(DgnArchive& io) override { io(curve); }
  void addToRange(KyDbExtents& range) const override {
    for (const KyGePoint3d& point : curve.fitPoints) range.addPoint(point);
  }
  KyGePoint3d transformOrigin() const override { return curve.fitPoints.empty() ? KyGePoint3d() : curve.fitPoints[0]; }
  CurvePrimitiveType GetCurvePrimitiveType() const override { return CurvePrimitiveType::InterpolationCurve; }
  const MSInterpolationCurve* GetInterpolationCurveCP() const override { return &curve; }
};

const ICurvePrimitive* primitiveOf(const ElementRefBase& element) {
  return element.body ? element.body->asCurve() : nullptr;
}

void collectPrimitives(const ElementRefBase& header, std::vector<const ICurvePrimitive*>& primitives) {
  for (const ElementRefPtr& child : header.GetComponents()) {
    if (const ICurvePrimitive* primitive = primitiveOf(*child)) primitives.push_back(primitive);
    collectPrimitives(*child, primitives);
  }
}

void flatten(std::span<KyGePoint3d> points, bool is3d) {
  if (is3d) return;
  for (KyGePoint3d& point : points) point.z = 0.0;
}

DgnLibraryStatus createPoints(EditElementHandle& out, std::uint16_t elementType, CurvePrimitiveType type,
                              std::span<const KyGePoint3d> points, bool is3d, DgnModelRef* model) {
  out = {};
  if (points.empty() || points.size() > kMaxDgnVertices) return DgnLibraryStatus::Refused;
  auto body = std::make_unique<PointsBody>();
  body->type = type;
  body->points.assign(points.begin(), points.end());
  flatten(body->points, is3d);
  return createDgnElement(out, elementType, std::move(body), is3d, model);
}

DgnLibraryStatus createRound(EditElementHandle& out, std::uint16_t type, const _dEllipse3d& ellipse, bool is3d,
                             DgnModelRef* model) {
  KyGePoint3d centre;
  rotMatrix axes;
  double primary = 0.0, secondary = 0.0, start = 0.0, sweep = 0.0;
  ellipse.GetScaledRotMatrix(centre, axes, primary, secondary, start, sweep);
  flatten({&centre, 1}, is3d);
  auto body = std::make_unique<ArcBody>();
  body->ellipse.InitFromScaledRotMatrix(centre, axes, primary, secondary, start, sweep);
  return createDgnElement(out, type, std::move(body), is3d, model);
}

}  // namespace

std::unique_ptr<DgnElementBody> makePointsBody() { return std::make_unique<PointsBody>(); }
std::unique_ptr<DgnElementBody> makeArcBody() { return std::make_unique<ArcBody>(); }
std::unique_ptr<DgnElementBody> makeSplineBody() { return std::make_unique<SplineBody>(); }
std::unique_ptr<DgnElementBody> makeInterpolationBody() { return std::make_unique<InterpolationBody>(); }

CurveVector::CurveVector(ElementRefPtr element) : m_element(std::move(element)), m_own(primitiveOf(*m_element)) {
  if (!m_own) collectPrimitives(*m_element, m_components);
}

const ICurvePrimitive* CurveVector::operator[](std::size_t index) const {
  if (index >= size()) return nullptr;
  return m_own ? m_own : m_components[index];
}

CurvePrimitiveType CurveVector::HasSingleCurvePrimitive() const {
  return size() == 1 ? front()->GetCurvePrimitiveType() : CurvePrimitiveType::None;
}

bool CurveVector::IsClosedPath() const {
  const std::uint16_t type = m_element->data.type;
  return type == kShape || type == kComplexShape || type == kEllipse;
}

bool GPArray::GetPoint(KyGePoint3d& point, std::size_t index) const {
  if (index >= m_points.size()) return false;
  point = m_points[index];
  return true;
}

DgnLibraryStatus GPArray::ToElement(EditElementHandle& out, bool is3d, DgnModelRef* model) const {
  out = {};
  if (!m_ellipse) return DgnLibraryStatus::Refused;
  return createRound(out, m_ellipse->IsFullEllipse() ? kEllipse : kArc, *m_ellipse, is3d, model);
}

std::optional<CurveVector> ICurvePathQuery::ElementToCurveVector(const ElementHandle& handle) {
  if (!handlerAs<ICurvePathQuery>(handle)) return std::nullopt;
  CurveVector curves(handle.GetDescriptor());
  if (curves.size() == 0) return std::nullopt;
  return curves;
}

DgnLibraryStatus ICurvePathQuery::AddToGPArray(GPArray& array, const CurveVector& curves) {
  for (std::size_t i = 0; i < curves.size(); ++i) {
    const std::span<const KyGePoint3d> points = curves[i]->GetPoints();
    array.m_points.insert(array.m_points.end(), points.begin(), points.end());
  }
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus LineHandler::CreateLineElement(EditElementHandle& out, const KyGePoint3d& start,
                                                const KyGePoint3d& end, bool is3d, DgnModelRef* model) {
  return createPoints(out, kLine, CurvePrimitiveType::Line, std::array{start, end}, is3d, model);
}

DgnLibraryStatus LineStringHandler::CreateLineStringElement(EditElementHandle& out, std::span<const KyGePoint3d> points,
                                                            bool is3d, DgnModelRef* model) {
  return createPoints(out, kLineString, CurvePrimitiveType::LineString, points, is3d, model);
}

DgnLibraryStatus PointStringHandler::CreatePointStringElement(EditElementHandle& out,
                                                              std::span<const KyGePoint3d> points, bool is3d,
                                                              DgnModelRef* model) {
  return createPoints(out, kPointString, CurvePrimitiveType::PointString, points, is3d, model);
}

DgnLibraryStatus CurveHandler::CreateCurveElement(EditElementHandle& out, std::span<const KyGePoint3d> points,
                                                  bool is3d, DgnModelRef* model) {
  return createPoints(out, kCurve, CurvePrimitiveType::AkimaCurve, points, is3d, model);
}

DgnLibraryStatus ShapeHandler::CreateShapeElement(EditElementHandle& out, std::span<const KyGePoint3d> points,
                                                  bool is3d, DgnModelRef* model) {
  return createPoints(out, kShape, CurvePrimitiveType::LineString, points, is3d, model);
}

DgnLibraryStatus ArcHandler::CreateArcElement(EditElementHandle& out, const KyGePoint3d& centre, double primary,
                                              double secondary, const rotMatrix& rotation, double start, double sweep,
                                              bool is3d, DgnModelRef* model) {
  _dEllipse3d ellipse;
  ellipse.InitFromScaledRotMatrix(centre, rotation, primary, secondary, start, sweep);
  return createRound(out, kArc, ellipse, is3d, model);
}

DgnLibraryStatus BSplineCurveHandler::CreateBSplineCurveElement(EditElementHandle& out, const MSBsplineCurve& curve,
                                                                bool is3d, DgnModelRef* model) {
  auto body = std::make_unique<SplineBody>();
  body->curve = curve;
  body->curve.weights.resize(curve.rational ? curve.poles.size() : 0, 1.0);
  flatten(body->curve.poles, is3d);
  return createDgnElement(out, kSpline, std::move(body), is3d, model);
}

DgnLibraryStatus BSplineCurveHandler::CreateBSplineCurveElement(EditElementHandle& out,
                                                                const MSInterpolationCurve& curve, bool is3d,
                                                                DgnModelRef* model) {
  auto body = std::make_unique<InterpolationBody>();
  body->curve = curve;
  flatten(body->curve.fitPoints, is3d);
  return createDgnElement(out, kSpline, std::move(body), is3d, model);
}

DgnLibraryStatus ChainHeaderHandler::CreateChainHeaderElement(EditElementHandle& out, bool closed, bool is3d,
                                                              DgnModelRef* model) {
  return createDgnElement(out, closed ? kComplexShape : kChain, nullptr, is3d, model);
}
