/*
 * Holds a B-spline as poles, knots and weights and fits these to each other for the side that
 * reads them next. From a file, even or inner knots are generated before an edge or entity is
 * built. From the host, readDwgSpline or splineOfHatchEdge fills the shape, and the drop, unroll
 * and clamp steps then change how it is written down. Knots are indexed by degree and pole count,
 * so most steps first test that the counts agree and do nothing otherwise.
 */
#include "common/curves/splines.h"

#include <algorithm>

#include "common/fills/boundaries.h"
#include "core/geometry/geometry.h"
#include "core/geometry/polyline_vertices.h"
#include "core/values/tolerance.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/geometry/points_plane.h"

namespace {

std::size_t degreeOf(const MsSplineShape& shape) { return static_cast<std::size_t>(shape.degree); }

// A curve of degree 3 with 6 poles needs 10 knots and runs from knots[3] to knots[6], which must
// differ or it has no length. The counts are tested first because the last test indexes with them.
bool knotsFit(const MsSplineShape& shape, std::size_t poles) {
  const std::vector<double>& knots = shape.knots;
  return shape.hasEnoughPoles() && knots.size() == poles + degreeOf(shape) + 1 &&
         std::ranges::all_of(knots, [](double knot) { return std::isfinite(knot); }) && std::ranges::is_sorted(knots) &&
         knots[degreeOf(shape)] < knots[poles];
}

bool hasEvenSteps(const std::vector<double>& knots) {
  const double step = (knots.back() - knots.front()) / static_cast<double>(knots.size() - 1);
  // The predicate is inverted: adjacent_find looks for the first pair whose step is off the
  // average by more than a billionth of it, and finding none means even.
  const auto differs = [&](double a, double b) { return std::abs(b - a - step) > 1e-9 * step; };
  return std::ranges::adjacent_find(knots, differs) == knots.end();
}

// With degree 3 the poles A B C D E become A B C D E A B C. Weights follow, so that each pole
// keeps its own.
void repeatFirstPoles(MsSplineShape& shape) {
  for (std::size_t i = 0; i < degreeOf(shape); ++i) {
    shape.poles.push_back(shape.poles[i]);
    if (!shape.weights.empty()) shape.weights.push_back(shape.weights[i]);
  }
}

bool repeatsFirstPoles(const MsSplineShape& shape) {
  const std::size_t degree = degreeOf(shape), count = shape.poles.size();
  // Dropping the repeated poles must leave more than degree of them: with degree 3, six poles
  // would shrink to three, too few for a curve.
  if (!shape.isClosed || count <= 2 * degree) return false;
  for (std::size_t first = 0, again = count - degree; first < degree; ++first, ++again) {
    if (!shape.poles[first].isEqualTo(shape.poles[again])) return false;
    if (!shape.weights.empty() && std::abs(shape.weights[first] - shape.weights[again]) > kTiny) return false;
  }
  return true;
}

void reverse(MsSplineShape& shape) {
  std::ranges::reverse(shape.poles);
  std::ranges::reverse(shape.weights);
  std::ranges::reverse(shape.knots);
  // Reversed knots descend; negating them makes them ascend with the same steps, as 0, 1, 3 turns
  // into -3, -1, 0. Reversing twice restores the values.
  for (double& knot : shape.knots) knot = -knot;
}

// Inserts the knot at which the curve starts until the first pole lies there, and leaves out what came before.
void clampStart(MsSplineShape& shape) {
  std::vector<KyGePoint3d>& poles = shape.poles;
  std::vector<double>&knots = shape.knots, &weights = shape.weights;
  const std::size_t degree = degreeOf(shape);
  // The first pole has no influence behind such a span, so it goes together with one knot and the
  // counts still fit. The loop ends because knotsFit has ensured a later knot that is greater.
  while (knots[degree + 1] == knots[degree]) {  // a span without length
    knots.erase(knots.begin());
    poles.erase(poles.begin());
    if (!weights.empty()) weights.erase(weights.begin());
  }
  const double start = knots[degree];
  for (std::size_t level = 1; level < degree; ++level) {
    // Every pass moves the poles towards their right neighbours and needs one pole less. Going
    // upwards, poles[i + 1] still has its value from the pass before. For degree 2 and knots 0, 1,
    // 2, 3 the part is (2 - 1) / (3 - 1), so the first pole moves halfway to the second. The
    // divisor is above 0, since the knot after the start is greater than it.
    for (std::size_t i = 0; i + level < degree; ++i) {
      double part = (start - knots[i + level]) / (knots[i + degree + 1] - knots[i + level]);
      if (!weights.empty()) {
        // The poles are not weighted, so the part has to be corrected by the weights, with the new
        // weight in place first. Weights 1 and 3 at part 0.5 give weight 2 and part 0.75.
        weights[i] += (weights[i + 1] - weights[i]) * part;
        part *= weights[i + 1] / weights[i];
      }
      poles[i] = poles[i] + (poles[i + 1] - poles[i]) * part;
    }
  }
  // Together with knots[degree] the start now stands degree + 1 times, which ties the curve to its
  // first pole.
  std::fill_n(knots.begin(), degree, start);
}

KyDbSpline curveOf(const MsSplineShape& shape) {
  return {shape.degree, !shape.weights.empty(), shape.isClosed, false, shape.poles, shape.knots, shape.weights};
}

// As the host reads them: one that is missing or not above 0 is 1.
void settleWeights(MsSplineShape& shape) {
  // Needs the final poles, as their number sets the length: surplus weights are cut off. An empty
  // list stays empty and means a curve that is not rational.
  if (!shape.weights.empty()) shape.weights.resize(shape.poles.size(), 1.0);
  // Written as a negation so that NaN is replaced as well.
  std::ranges::replace_if(
      shape.weights, [](double weight) { return !(weight > 0.0); }, 1.0);
}

// The control vertices alone; the others lie on the curve that they give.
template <class Vertex, class Polyline, class Position>
Status readFit(const Polyline& polyline, bool isCubic, Position position, MsSplineShape& shape) {
  const Status status = visitVertices<Vertex>(polyline, [&](const Vertex& vertex) {
    if (vertex.vertexType() == VertexType::SplineControl) shape.poles.push_back(position(vertex));
  });
  // A curve needs one pole more than its degree, so a cubic polyline with three control vertices
  // is read with degree 2. Knots stay empty, which stands for even spacing.
  const int most = std::max(1, static_cast<int>(shape.poles.size()) - 1);
  shape.degree = std::min(isCubic ? 3 : 2, most);
  shape.isClosed = polyline.isClosed();
  return status;
}

}  // namespace

bool MsSplineShape::knotsFitPoles() const { return knotsFit(*this, poles.size()); }

bool MsSplineShape::knotsGoRound() const {
  // Five poles of degree 3 go round with 12 knots, as many as eight poles would need. Poles that
  // repeat already must not be repeated again.
  return isClosed && knotsFit(*this, poles.size() + degreeOf(*this)) && !repeatsFirstPoles(*this);
}

void MsSplineShape::setEvenKnots() {
  // Comes before the knots because their number depends on the poles: five closed poles of degree
  // 3 become eight and get 12 knots.
  if (isClosed) repeatFirstPoles(*this);
  knots = generateKnotVector(static_cast<int>(poles.size()), degree, isClosed ? KnotType::Uniform : KnotType::Clamped);
  const double start = knots.front(), span = knots.back() - start;
  for (double& knot : knots) knot = (knot - start) / span;
}

void MsSplineShape::setInnerKnots(std::span<const double> inner, bool takesAll) {
  // Degree 3 with one inner knot 0.5 gives four zeros, 0.5 and four ones, which fits five poles.
  // The inner knots keep their order and are not sorted here.
  knots.assign(degreeOf(*this) + 1, 0.0);
  for (double knot : inner) {
    if (takesAll || (knot >= kTiny && knot <= 1.0 - kTiny)) knots.push_back(knot);
  }
  knots.insert(knots.end(), degreeOf(*this) + 1, 1.0);
}

// A clamped end is the pole itself, to the last digit.
KyGePoint3d MsSplineShape::startPoint() const {
  KyGePoint3d point = poles.front();
  // The outermost knot does not affect the curve, so degree equal knots from the second on are
  // enough to clamp it. Otherwise the curve has to be evaluated.
  if (!knotsFitPoles() || knots[1] != knots[degreeOf(*this)])
    (void)curveOf(*this).getStartPoint(point);  // it has poles
  return point;
}

KyGePoint3d MsSplineShape::endPoint() const {
  if (isClosed) return startPoint();
  KyGePoint3d point = poles.back();
  // Mirrors the start: the degree knots before the outermost last one must be equal for the last
  // pole to be the end.
  if (!knotsFitPoles() || knots[poles.size()] != knots[knots.size() - 2]) (void)curveOf(*this).getEndPoint(point);
  return point;
}

void MsSplineShape::dropImpliedKnots() {
  // Lowered first, since the tests below index the knots and poles by degree.
  degree = std::max(1, std::min(degree, static_cast<int>(poles.size()) - 1));
  const bool isRing = repeatsFirstPoles(*this);
  // Knots are kept when they fit, unless they are the even ones of a ring, and also when they fit
  // only by going round. What remains is implied or unusable. An even ring of eight poles with
  // degree 3 then goes back to five.
  if (knotsFitPoles() ? !isRing || !hasEvenSteps(knots) : knotsGoRound()) return;
  knots.clear();
  if (!isRing) return;
  poles.resize(poles.size() - degreeOf(*this));
  if (!weights.empty()) weights.resize(poles.size());
}

// The knots before the start and behind the end repeat the steps between those inside.
void MsSplineShape::unrollKnots() {
  if (!knotsGoRound()) return;
  const std::size_t count = poles.size(), first = degreeOf(*this), last = count + first;
  const double period = knots[last] - knots[first];
  repeatFirstPoles(*this);
  for (std::size_t i = 0; i < first; ++i) {
    // For degree 2 and four poles with 0, 1, 3, 4, 6 inside, the period is 6: the two knots in
    // front become -3 and -2, the two behind 7 and 9. Only inner knots are read, so the order of
    // the assignments does not matter.
    knots[i] = knots[count + i] - period;
    knots[last + 1 + i] = knots[first + 1 + i] + period;
  }
}

void MsSplineShape::clampKnots() {
  if (!knotsFitPoles()) return;
  // clampStart knows only the start, so the curve is turned round to treat its end the same way.
  // The second turn restores the direction.
  for (int end = 0; end < 2; ++end) {
    clampStart(*this);
    reverse(*this);
  }
}

Status readDwgSpline(const KyDbEntity& entity, MsSplineShape& shape) {
  if (const KyDbHelix* helix = KyDbHelix::cast(&entity)) {  // the spline that it comes apart into
    std::vector<std::unique_ptr<KyDbObject>> parts;
    if (Status status = helix->explode(parts); failed(status)) return status;
    for (const auto& part : parts) {
      if (part->isA() == KyDbSpline::desc()) return readDwgSpline(static_cast<const KyDbSpline&>(*part), shape);
    }
    return Status::WrongObjectType;
  }
  if (const KyDbSpline* spline = KyDbSpline::cast(&entity)) {
    bool isRational, isPeriodic;
    double poleTolerance, knotTolerance;
    const Status status = spline->getNurbsData(shape.degree, isRational, shape.isClosed, isPeriodic, shape.poles,
                                               shape.knots, shape.weights, poleTolerance, knotTolerance);
    // The shape has no periodic flag of its own; such a curve counts as closed.
    shape.isClosed |= isPeriodic;
    settleWeights(shape);
    return status;
  }
  if (const KyDb2dPolyline* flat = KyDb2dPolyline::cast(&entity)) {
    const auto position = [&](const KyDb2dVertex& vertex) { return flat->vertexPosition(vertex); };
    return readFit<KyDb2dVertex>(*flat, flat->polyType() == Polyline2dType::Cubic, position, shape);
  }
  if (const KyDb3dPolyline* polyline = KyDb3dPolyline::cast(&entity)) {
    const auto position = [](const KyDb3dPolylineVertex& vertex) { return vertex.position(); };
    return readFit<KyDb3dPolylineVertex>(*polyline, polyline->polyType() == Polyline3dType::Cubic, position, shape);
  }
  return Status::WrongObjectType;
}

MsSplineShape splineOfHatchEdge(const KyGeNurbCurve2d& edge, std::vector<KyGePoint3d> poles) {
  MsSplineShape shape;
  bool isRational, isPeriodic;
  KyGeKnotVector knots;
  std::vector<KyGePoint2d> ownPoles;
  edge.getDefinitionData(shape.degree, isRational, isPeriodic, knots, ownPoles, shape.weights);
  shape.isClosed = edge.isClosed();
  shape.poles = std::move(poles);
  shape.knots = knots.knots();
  // Must follow the exchange of the poles, because the weights are matched to their number.
  settleWeights(shape);
  return shape;
}

Status createWideSpline(const MsSplineShape& shape, const KyGeVector3d& normal, const MsWidths& widths,
                        std::unique_ptr<KyDbEntity>& entity) {
  std::vector<KyGePoint2d> vertices;
  if (Status status = wcsToEcsPoints2d(shape.poles, vertices, normal); failed(status)) return status;
  auto polyline = std::make_unique<KyDb2dPolyline>();
  polyline->setNormal(normal);
  polyline->setElevation(normal.dotProduct(shape.poles.front().toVector()));
  // There are only two kinds of fit, so every degree other than 2 becomes cubic. The shape needs
  // at least one pole, as the line above reads the first.
  polyline->setPolyType(shape.degree == 2 ? Polyline2dType::Quadratic : Polyline2dType::Cubic);
  polyline->setClosed(shape.isClosed);
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    const MsWidths own = widths.step(i, vertices.size());
    auto vertex = std::make_unique<KyDb2dVertex>(inSpace(vertices[i]), 0.0, own.start, own.end);
    if (Status status = polyline->appendVertex(vertex); failed(status)) return status;
  }
  // The fit is computed from the control vertices, so all of them have to be appended before.
  if (Status status = polyline->splineFit(); failed(status)) return status;
  entity = std::move(polyline);
  return Status::Ok;
}

Status polesInHatch(std::span<const KyGePoint3d> poles, bool is3D, KyDbHatch& hatch, std::vector<KyGePoint2d>& points,
                    double slack) {
  if (is3D && !poles.empty()) {
    std::vector<KyGePoint3d> placed;
    appendDwgPoints(poles, placed);
    KyGeVector3d normal;
    // Poles on one line determine no plane but lie in many, so they are accepted. Others return Ok
    // with points untouched; a caller recognises that by an empty result only if it passed in an
    // empty vector.
    if (!computePointsPlane(placed, normal, slack) && pointsPlanarity(placed) != Planarity::Linear) return Status::Ok;
    if (Status status = setHatchElevation(hatch, poles.front()); failed(status)) return status;
  }
  return toDwgPlane(poles, hatch.normal(), points, is3D);
}

std::shared_ptr<KyGeNurbCurve2d> createSplineEdge(const MsSplineShape& shape, const std::vector<KyGePoint2d>& poles) {
  // The poles replace those of the shape one for one, since its knots and weights belong to that
  // number and order.
  return std::make_shared<KyGeNurbCurve2d>(shape.degree, KyGeKnotVector(shape.knots), poles, shape.weights, false);
}

std::shared_ptr<KyGeNurbCurve2d> createFitEdge(int degree, const std::vector<KyGePoint2d>& through,
                                               const KyGeVector2d& startTangent, const KyGeVector2d& endTangent) {
  auto edge = std::make_shared<KyGeNurbCurve2d>();
  edge->setFitTangents(startTangent, endTangent);
  // These points lie on the curve itself, unlike the poles that createSplineEdge takes.
  edge->setFitData(degree, through, KyGeContext::gTol);
  return edge;
}
