/*
 * Reads, writes and builds B-spline curves whose poles, knots and weights sit in child elements.
 * The curve's own fields have to be read before its children, because they tell readChild how many
 * knots and weights to expect. Poles and values are then collected from the children on demand.
 * Word counts are written as 0 at first and put right by fixWordCounts when the lengths are known.
 * setShape replaces children and fields together, so that the counts agree with the lists.
 */
#include "v7/geometry/bspline_curve.h"

#include "core/values/tolerance.h"
#include "v7/element/fields.h"
#include "v7/geometry/bspline_components.h"
#include "v7/geometry/coordinates.h"

namespace {

// The long in words 18 and 19 counts the words behind it, components included.
constexpr std::uint32_t kWordsBeforeCount = 20;

template <class Point>
std::unique_ptr<MsV7Element> makePoles(const std::vector<KyGePoint3d>& points) {
  auto poles = std::make_unique<MsV7BSplinePole<Point>>();
  for (const KyGePoint3d& point : points) poles->appendVertex(fromSpace<Point>(point));
  return poles;
}

std::unique_ptr<MsV7Element> makeComponent(const MsV7ElementHeaderPeek& peek, bool is3D, std::uint16_t knots,
                                           std::uint16_t poles) {
  switch (peek.type) {
    case v7::type::kBSplinePole:
      if (is3D) return std::make_unique<MsV7BSplinePole3D>();
      return std::make_unique<MsV7BSplinePole2D>();
    case v7::type::kBSplineKnot:
      // The zeros only set the length, which tells the component how many values to read.
      return std::make_unique<MsV7BSplineKnot>(std::vector<double>(knots));
    case v7::type::kBSplineWeight:
      return std::make_unique<MsV7BSplineWeight>(std::vector<double>(poles));
    default:
      return nullptr;
  }
}

// What a file keeps of the knots: those inside the curve, on a range from 0 to 1. Both ends are understood.
std::vector<double> innerKnots(const MsSplineShape& shape) {
  const std::size_t count = shape.knots.size(), degree = static_cast<std::size_t>(shape.degree);
  std::vector<double> inner;
  if (count == 0) return inner;
  const double start = shape.knots.front(), span = shape.knots.back() - start;
  // An open curve drops degree + 1 knots at each end. A cubic with 6 poles has 10 knots, so
  // indices 4 and 5 stay; on a range from 0 to 3, knots 1 and 2 become 1/3 and 2/3.
  std::size_t first = degree + 1, end = count > degree ? count - degree - 1 : 0;
  if (shape.isClosed) {
    // A closed curve keeps one knot fewer than it has poles, from the middle of the list: with 7
    // poles and 14 knots, those at 4 to 9. A list too short for that gives all but its last.
    const std::size_t kept = shape.poles.empty() ? 0 : shape.poles.size() - 1;
    first = count > kept ? (count - kept) / 2 : 0;
    end = count > kept ? first + kept : count - 1;
  }
  // A range without length gives no knots, as there is nothing to divide by.
  for (std::size_t i = first; i < end && span > 0.0; ++i) inner.push_back((shape.knots[i] - start) / span);
  return inner;
}

}  // namespace

template <class Io>
void MsV7BSplineCurve::fields(Io& io) {
  std::uint32_t wordsInDescription = 0;  // known when all is written
  // The degree is stored less one, so that 4 bits hold 1 to 16; reading adds the one again.
  auto flags = packBits16(4, m_degree - 1, 1, m_isShown, 1, m_showsPoles, 1, m_isRational, 1, m_isClosed, 8, m_kind);
  io.integer(wordsInDescription);
  io.word(flags);
  io.word(m_poleCount);
  io.word(m_knotCount);
  if constexpr (Io::kReads) {
    unpackBits16(flags, 4, &m_degree, 1, &m_isShown, 1, &m_showsPoles, 1, &m_isRational, 1, &m_isClosed, 8, &m_kind);
    ++m_degree;
    // The stored count leaves out the words up to and including itself: 100 there means 120 in
    // all. After a failed read the element keeps the count it had.
    if (!failed(io.status())) setWordCount(wordsInDescription + kWordsBeforeCount);
  }
}

Status MsV7BSplineCurve::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  fields(reader);
  return reader.status();
}

Status MsV7BSplineCurve::readChild(MsByteStream& stream, bool is3D, MsV7Element*& child) {
  child = nullptr;
  const std::uint32_t start = stream.tell();
  MsV7ElementHeaderPeek peek;
  if (Status status = peekHeader(stream, peek); failed(status)) return status;
  // The component reads its header itself, so the stream goes back to where that starts. It also
  // stands there when the type turns out to be no component.
  stream.seek(start);
  std::unique_ptr<MsV7Element> component = makeComponent(peek, is3D, m_knotCount, m_poleCount);
  if (!component) return Status::WrongObjectType;
  if (Status status = component->read(stream); failed(status)) return status;
  // The pointer is taken before the move empties the owner; from then on the curve owns the
  // component and the caller only borrows it.
  child = component.get();
  addChild(std::move(component));
  return Status::Ok;
}

Status MsV7BSplineCurve::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  fields(writer);
  return writer.status();
}

Status MsV7BSplineCurve::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                       std::uint32_t componentBytes) {
  const std::uint32_t start = stream.tell();
  const Status status = MsV7GrElement::fixWordCounts(stream, ownBytes, linkageBytes, componentBytes);
  if (failed(status)) return status;
  // At two bytes a word, the long at word 18 begins 36 bytes after the start. With 200 bytes of
  // its own and 300 of components, the curve stores 500 / 2 - 20 = 230.
  stream.seek(start + 2 * (kWordsBeforeCount - 2));
  return stream.writeMiddleEndianInt32(static_cast<std::int32_t>((ownBytes + componentBytes) / 2 - kWordsBeforeCount));
}

std::vector<KyGePoint3d> MsV7BSplineCurve::poles() const {
  std::vector<KyGePoint3d> poles;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7Element* component = getChild(i);
    // Points of several pole components are joined in the order of the children, while valuesOf
    // takes just the first list of its type.
    if (component->getType() != v7::type::kBSplinePole) continue;
    if (m_is3D) {
      const auto& points = static_cast<const MsV7BSplinePole3D*>(component)->points();
      poles.insert(poles.end(), points.begin(), points.end());
    } else {
      for (const KyGePoint2d& point : static_cast<const MsV7BSplinePole2D*>(component)->points()) {
        poles.push_back(inSpace(point));
      }
    }
  }
  return poles;
}

std::vector<double> MsV7BSplineCurve::valuesOf(std::uint8_t componentType) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7Element* component = getChild(i);
    if (component->getType() == componentType) return static_cast<const MsV7BSplineValues*>(component)->values();
  }
  return {};
}

void MsV7BSplineCurve::setShape(MsSplineShape shape) {
  (void)detachChildren();
  // Both steps come before innerKnots, which counts from the ends of the list. If no inner knots
  // are left, no knot component is made.
  shape.dropImpliedKnots();
  shape.clampKnots();
  const std::vector<double> knots = innerKnots(shape);
  const double heaviest = shape.weights.empty() ? 0.0 : *std::max_element(shape.weights.begin(), shape.weights.end());
  m_degree = static_cast<std::uint8_t>(std::clamp(shape.degree, 1, 16));
  m_isClosed = shape.isClosed;
  // Without weights, or with none above kTiny, the curve is not rational, and the division below
  // never meets a vanishing number.
  m_isRational = heaviest > kTiny;
  m_poleCount = static_cast<std::uint16_t>(shape.poles.size());
  m_knotCount = static_cast<std::uint16_t>(knots.size());

  const auto add = [&](std::unique_ptr<MsV7Element> component) {
    static_cast<MsV7GrElement&>(*component).copyHeaderProperties(*this);
    component->computeRange();
    addChild(std::move(component));
  };
  if (!knots.empty()) add(std::make_unique<MsV7BSplineKnot>(knots));
  add(m_is3D ? makePoles<KyGePoint3d>(shape.poles) : makePoles<KyGePoint2d>(shape.poles));
  if (m_isRational) {
    std::vector<double> weights = shape.weights;
    // The heaviest weight becomes 1: weights of 2, 4 and 1 are stored as 0.5, 1 and 0.25.
    for (double& weight : weights) weight /= heaviest;
    add(std::make_unique<MsV7BSplineWeight>(std::move(weights)));
  }
  // Comes last, when all components are attached and have ranges of their own.
  computeRange();
}
