/*
 * Moves coordinates between points in memory and the bytes of a V7 element, in two steps that
 * share a check word. The body goes first: reading or writing it yields the check word. The
 * fractions follow in a linkage and need that same word, so the body's call has to come before
 * theirs. The rest measures points: their range, whether they lie on whole units, and the plane
 * they share within a tolerance that grows with the rounding.
 */
#include "v7/geometry/coordinates.h"

#include "core/geometry/geometry.h"
#include "core/values/units.h"
#include "v7/element/element.h"
#include "v7/element/fields.h"
#include "v7/element/words.h"

namespace {

// The order x, y, z, point after point, is the file's order. Body and fractions both go through
// here, which is what pairs the n-th fraction with the n-th coordinate.
template <class Point, class Visit>
void forEachCoordinate(std::span<Point> points, Visit visit) {
  for (Point& point : points) {
    visit(point.x);
    visit(point.y);
    if constexpr (kAxes<Point> == 3) visit(point.z);
  }
}

}  // namespace

template <class Point>
KyDbExtents rangeOfV7Points(std::span<const Point> points) {
  KyDbExtents range;
  if (points.empty()) range.addPoint({});
  for (const Point& point : points) range.addPoint(inSpace(point));
  if constexpr (kAxes<Point> == 3) return range;
  const KyGePoint3d &low = range.minPoint(), &high = range.maxPoint();
  return {{low.x, low.y, -2147483648.0}, {high.x, high.y, 2147483647.0}};
}

// The count comes from the size of the span, so the caller sizes it first. On a failed read
// neither the points nor the check word change.
template <class Point>
Status readV7Points(MsByteStream& stream, std::span<Point> points, std::uint16_t& check) {
  std::span<const std::uint8_t> words;
  const auto bytes = static_cast<std::uint32_t>(points.size() * kAxes<Point> * 4);
  if (Status status = stream.readView(words, bytes); failed(status)) return status;
  std::uint32_t word = 0;
  std::uint32_t sum = 0;
  forEachCoordinate(points, [&](double& value) {
    const std::uint32_t stored = v7::integerAt(words.data(), word);
    sum ^= stored;
    // The cast to a signed type brings back negative values: 0xFFFFFFFF becomes -1, not
    // 4294967295.
    value = static_cast<std::int32_t>(stored);
    word += 2;
  });
  // Folds the upper half onto the lower, since the shift binds tighter than the exclusive or. A
  // sum of 0x00010002 gives 0x0001 ^ 0x0002 = 3.
  check = static_cast<std::uint16_t>(sum ^ sum >> 16);
  return Status::Ok;
}

template <class Point>
Status writeV7Points(MsByteStream& stream, std::span<const Point> points, std::uint16_t& check) {
  MsV7FieldWriter writer(stream);
  std::uint32_t sum = 0;
  forEachCoordinate(points, [&](double value) {
    const std::int32_t stored = roundToInt(value);
    // The sum takes the rounded integer, the value a reader will find, and not the coordinate as
    // it was.
    sum ^= static_cast<std::uint32_t>(stored);
    writer.integer(stored);
  });
  check = static_cast<std::uint16_t>(sum ^ sum >> 16);
  return writer.status();
}

template <class Point>
Status readV7Fractions(std::uint32_t size, MsByteStream& stream, std::span<Point> points, std::uint16_t check,
                       bool& haveFractions) {
  haveFractions = false;
  MsV7WordList fractions;
  if (Status status = MsV7Element::readWordList(size, stream, fractions); failed(status)) return status;
  // A list that is too short leaves the last coordinates whole, and words beyond the coordinates
  // are ignored, in the check too.
  const std::size_t count = std::min(fractions.size(), points.size() * kAxes<Point>);
  for (std::size_t i = 0; i < count; ++i) check ^= fractions[i];
  // A mismatch is no error: the points stay whole and haveFractions stays false.
  if (check != fractions.storedCheck()) return Status::Ok;
  haveFractions = true;
  std::size_t next = 0;
  forEachCoordinate(points, [&](double& value) {
    if (next < count) value += static_cast<std::int16_t>(fractions[next++]) / 32767.0;
  });
  return Status::Ok;
}

template <class Point>
Status writeV7Fractions(MsByteStream& stream, std::span<const Point> points, std::uint16_t check) {
  std::vector<std::uint16_t> fractions;
  fractions.reserve(points.size() * kAxes<Point>);
  forEachCoordinate(points,
                    [&](double value) { fractions.push_back(static_cast<std::uint16_t>(fractionToV7Short(value))); });
  return MsV7Element::writeWordListLinkage(stream, fractions, check);
}

// A fraction too small for the 16-bit form counts as none, and an empty span is whole.
template <class Point>
bool lieOnWholeUnits(std::span<const Point> points) {
  bool areWhole = true;
  forEachCoordinate(points, [&](double value) { areWhole &= fractionToV7Short(value) == 0; });
  return areWhole;
}

// The floor of 1e-6 keeps the tolerance usable when a UOR is tiny in drawing units.
double getV7Slack(double rounding) { return std::max(1e-6, convertLengthDgn2Dwg(rounding)); }
double getV7PlaneSlack(double rounding) { return getV7Slack(3.5 * rounding); }

bool findV7Plane(const std::vector<KyGePoint3d>& points, KyGeVector3d& normal, double rounding) {
  if (!computePointsPlane(points, normal, getV7PlaneSlack(rounding))) return false;
  // Beside lines that are rounded, an arc keeps its height.
  if (lieLevel(points, getV7Slack(rounding))) normal = KyGeVector3d::kUnitZ;
  return true;
}

bool findV7PlaneOfLines(const std::vector<KyGePoint3d>& points, KyGeVector3d& normal, double rounding) {
  constexpr double kKept = 0.49;
  const double slack = std::min(getV7PlaneSlack(rounding), getV7Slack(kKept));
  normal = KyGeVector3d::kUnitZ;
  return lieLevel(points, slack) || computePointsPlane(points, normal, slack);
}

// The templates are defined here and not in the header, so a new one has to be listed for other
// files to link to it.
#define INSTANTIATE(Point)                                                                               \
  template bool lieOnWholeUnits(std::span<const Point>);                                                 \
  template KyDbExtents rangeOfV7Points(std::span<const Point>);                                          \
  template Status readV7Points(MsByteStream&, std::span<Point>, std::uint16_t&);                         \
  template Status writeV7Points(MsByteStream&, std::span<const Point>, std::uint16_t&);                  \
  template Status readV7Fractions(std::uint32_t, MsByteStream&, std::span<Point>, std::uint16_t, bool&); \
  template Status writeV7Fractions(MsByteStream&, std::span<const Point>, std::uint16_t);
INSTANTIATE(KyGePoint2d)
INSTANTIATE(KyGePoint3d)
