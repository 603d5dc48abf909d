/*
 * Reads, writes and resolves points that follow other elements. One set of field templates serves
 * the reader and the writer, and the kind chooses the layout, so both directions keep to the same
 * bytes. To resolve a point, its element is looked up in the current file and a function for the
 * kind works out the place, which may in turn need the place of another tied point. Resolving
 * links such nested calls through static state, so resolveV7AssocPoint creates it first, keeps it
 * to the end and has to stay on one thread.
 */
#include "v7/annotation/assoc_point.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/host/entities/db_spline.h"
#include "v7/annotation/assoc_intersection.h"
#include "v7/annotation/text_node.h"
#include "v7/cells/cell.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"
#include "v7/geometry/bspline_curve.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/curve.h"
#include "v7/geometry/line_string.h"
#include "v7/geometry/round_element.h"
#include "v7/geometry/shape.h"
#include "v7/multilines/mline.h"

namespace {

using Kind = MsV7AssocPoint::Kind;
using KeyPoint = MsV7AssocPoint::KeyPoint;

// Four bytes for elementId, seven for what the kind needs, one for the kind itself.
constexpr std::uint32_t kRecordBytes = 12;

// A fraction stands as two words. The smallest ones that give it are those that other programs write, too.
struct Ratio {
  std::uint16_t numerator = 0;
  std::uint16_t denominator = 1;

  // Each round gives the next closer fraction: 0.75 runs through 0/1 and 1/1 to 3/4. The input is
  // first cut to the range 0 to 1, and a NaN becomes 0 because it fails the comparison.
  static Ratio of(double fraction) {  // by continued fraction
    double rest = fraction > 0.0 ? std::min(fraction, 1.0) : 0.0;
    double numerator = 1.0, denominator = 0.0, lastNumerator = 0.0, lastDenominator = 1.0;
    Ratio best;
    for (int step = 0; step < 32; ++step) {
      const double whole = std::floor(rest);
      lastNumerator = std::exchange(numerator, whole * numerator + lastNumerator);
      lastDenominator = std::exchange(denominator, whole * denominator + lastDenominator);
      // This denominator no longer fits a word, so the fraction before it stands. The numerator
      // needs no test, as it is at most the denominator.
      if (denominator > 65535.0) break;
      best = {static_cast<std::uint16_t>(numerator), static_cast<std::uint16_t>(denominator)};
      // Nothing worth counting is left: the fraction is found, and the next line would divide by
      // almost zero.
      if (rest - whole < 1e-10) break;
      rest = 1.0 / (rest - whole);
    }
    return best;
  }
};

template <class Io>
void ratio(Io& io, double& fraction) {
  Ratio ratio;
  if constexpr (!Io::kReads) ratio = Ratio::of(fraction);
  io.word(ratio.numerator);
  io.word(ratio.denominator);
  if constexpr (Io::kReads) {
    // A denominator of 0 leaves fraction as it was, and a ratio above 1 stops at the end of the
    // segment.
    if (ratio.denominator) fraction = std::min(1.0, 1.0 * ratio.numerator / ratio.denominator);
  }
}

// -1 to 1 over the whole range of an integer.
template <class Io>
void scaled(Io& io, double& value) {
  constexpr double kOne = 2147483647.0;
  std::int32_t stored = 0;
  // The value is clamped before the cast, which is undefined outside the range of the integer. 0.5
  // is stored as 1073741823 and comes back a hair smaller.
  if constexpr (!Io::kReads) stored = static_cast<std::int32_t>(std::clamp(value * kOne, -kOne - 1.0, kOne));
  io.plainInteger(stored);
  if constexpr (Io::kReads) value = stored / kOne;
}

template <class Io>
void angle(Io& io, double& value) {
  std::int32_t stored = 0;
  if constexpr (!Io::kReads) stored = convertRadiansToV7Angle(value, V7AngleForm::SignMagnitude);
  io.plainInteger(stored);
  if constexpr (Io::kReads) value = convertV7AngleLongToRadians(stored, V7AngleForm::SignMagnitude);
}

template <class Io>
void placeOnMLine(Io& io, MsV7AssocPoint& point) {
  // Packed in both directions; on reading, the two bytes are then overwritten and taken apart
  // again. Six bits hold a vertex from 0 to 63, four bits a line from 0 to 15.
  std::uint8_t vertex = packBits8(6, point.vertex, 1, 0, 1, point.isAtJoint);
  std::uint8_t line = packBits8(4, point.line, 1, point.isAtMidpoint);
  io.plainCoordinate(point.distance);
  io.byte(vertex);
  io.byte(line);
  if constexpr (Io::kReads) {
    unpackBits8(vertex, 6, &point.vertex, 1, nullptr, 1, &point.isAtJoint);
    unpackBits8(line, 4, &point.line, 1, &point.isAtMidpoint);
  }
}

// The kind stands in the last byte; what a kind leaves free is 0.
template <class Io>
void fields(Io& io, MsV7AssocPoint& point) {
  // After this id each branch has to come to exactly seven bytes, or the kind loses its place at
  // the end of the record. Linear, for one, takes 2 for the vertex, 4 for the ratio and 1 of zero.
  io.plainInteger(point.elementId);
  switch (point.kind) {
    case Kind::Linear:
      io.word(point.vertex);
      ratio(io, point.fraction);
      return io.zeros(1);
    case Kind::Intersection:
      io.plainInteger(point.secondElementId);
      io.byte(point.selector);
      return io.zeros(2);
    case Kind::Arc: {
      // The enum goes through a plain byte and back. A number outside KeyPoint is kept, and
      // resolveOnArc then finds no place for it.
      auto keyPoint = static_cast<std::uint8_t>(point.keyPoint);
      angle(io, point.angle);
      io.byte(keyPoint);
      point.keyPoint = static_cast<KeyPoint>(keyPoint);
      return io.zeros(2);
    }
    case Kind::MultiLine:
      placeOnMLine(io, point);
      return io.zeros(1);
    case Kind::BSpline:
      scaled(io, point.fraction);
      return io.zeros(3);
    case Kind::Projection:
      scaled(io, point.fraction);
      io.word(point.vertex);
      return io.zeros(1);
    case Kind::Origin:
      return io.zeros(7);
    case Kind::SegmentIntersection: {
      // This kind has one byte for the vertex where Linear has a word, so only 0 to 255 fit.
      auto vertex = static_cast<std::uint8_t>(point.vertex);
      io.plainInteger(point.secondElementId);
      io.byte(point.selector);
      io.byte(vertex);
      point.vertex = vertex;
      return io.byte(point.secondVertex);
    }
  }
}

// Has to span the whole enumeration, since a kind outside these bounds gets no layout from fields.
bool isKnown(Kind kind) { return kind >= Kind::Linear && kind <= Kind::SegmentIntersection; }

// With index 1, a fraction of 0.25 lies three quarters of the way along the line as it was drawn.
bool lineSegment(const MsV7GrElement& line, std::size_t index, KyGePoint3d& start, KyGePoint3d& end) {
  return index == 0 ? line.getStartPoint(start) && line.getEndPoint(end)
                    : line.getStartPoint(end) && line.getEndPoint(start);
}

bool resolveOnSegment(const MsV7GrElement& element, const MsV7AssocPoint& point, KyGePoint3d& place) {
  KyGePoint3d start, end;
  if (!getElementSegment(element, point.vertex, start, end)) return false;
  // The fraction is not limited here: a projection with -0.25 on a segment from (0, 0) to (100, 0)
  // gives (-25, 0).
  place = start + (end - start) * point.fraction;
  return true;
}

bool resolveOnArc(const MsV7GrElement& element, const MsV7AssocPoint& point, KyGePoint3d& place) {
  const KeyPoint key = point.keyPoint;
  // Does what ellipses and arcs have in common; an ellipse starts at angle 0. Start and End of an
  // arc give false here and are left to the arc's own end points below. End on an ellipse fails in
  // both places.
  auto onWhole = [&](const auto& round) {
    const bool isStart = key == KeyPoint::Start && round.getType() == v7::type::kEllipse;
    if (key == KeyPoint::Centre) return place = inSpace(round.getOrigin()), true;
    if (key != KeyPoint::AtAngle && !isStart) return false;
    place = inSpace(round.pointAtAngle(isStart ? 0.0 : point.angle));
    return true;
  };
  if (visitAs<MsV7RoundElement>(element, onWhole)) return true;
  if (element.getType() != v7::type::kArc) return false;
  return (key == KeyPoint::Start && element.getStartPoint(place)) ||
         (key == KeyPoint::End && element.getEndPoint(place));
}

bool resolveOnMLine(const MsV7GrElement& element, const MsV7AssocPoint& point, KyGePoint3d& place) {
  const auto* mline = dynamic_cast<const MsV7MLine*>(&element);
  if (!mline) return false;
  // A joint goes before a midpoint, and distance counts only when neither flag is set.
  if (point.isAtJoint) return mline->getJointPoint(point.line, point.vertex, place);
  if (!point.isAtMidpoint) return mline->getPointOnLine(point.line, point.vertex, point.distance, place);
  // The midpoint lies halfway between the joints at vertex and after it, both on the same line:
  // (0, 0) and (100, 0) give (50, 0).
  KyGePoint3d next;
  if (!mline->getJointPoint(point.line, point.vertex, place)) return false;
  if (!mline->getJointPoint(point.line, point.vertex + 1u, next)) return false;
  place = place + (next - place) * 0.5;
  return true;
}

bool resolveOnCurve(const MsV7GrElement& element, double parameter, KyGePoint3d& place) {
  if (const auto* bSpline = dynamic_cast<const MsV7BSplineCurve*>(&element)) {
    // Here the stored number is the parameter of the curve itself; for the interpolated curves
    // below it is a share of their length.
    const std::unique_ptr<KyDbSpline> curve = bSpline->buildCurveGeometry(false);
    return curve && succeeded(curve->getPointAtParam(parameter, place));
  }
  return visitAs<MsV7Curve>(element, [&](const auto& interpolated) {
    const std::unique_ptr<KyDbSpline> curve = interpolated.createDwgSpline(false);
    if (!curve) return false;
    if (parameter >= 1.0) return succeeded(curve->getEndPoint(place));
    // A parameter of 0.25 on a curve 200 long means the point 50 along it.
    double end = 0.0, length = 0.0;
    return succeeded(curve->endParam(end)) && succeeded(curve->distanceAtParam(end, length)) &&
           succeeded(curve->pointAtDistance(parameter * length, place));
  });
}

bool resolveOrigin(const MsV7GrElement& element, KyGePoint3d& place) {
  auto takeOrigin = [&](const auto* found) { return found && (place = found->getOrigin(), true); };
  // A shared cell can fail to give its origin; that answer stands and no other type is tried.
  if (const auto* instance = dynamic_cast<const MsV7SharedCell*>(&element)) return instance->getOrigin(place);
  return takeOrigin(dynamic_cast<const MsV7Cell*>(&element)) || takeOrigin(MsV7Text::cast(&element)) ||
         takeOrigin(dynamic_cast<const MsV7TextNode*>(&element));
}

// Elements may themselves be tied to others, and files can tie them in a circle, or so that the number of look-ups
// doubles from one to the next.
class Resolving {
 public:
  // m_outer has to take s_inner before s_inner moves on to this object. Both ids begin as the
  // first one, so isAllowed can compare without asking whether there is a second.
  explicit Resolving(const MsV7AssocPoint& point) : m_outer(s_inner), m_ids{point.elementId, point.elementId} {
    if (point.hasSecondElement()) m_ids[1] = point.secondElementId;
    // Begins again with each outermost point and is not taken back by the destructor, so it counts
    // all nested look-ups and not their depth.
    s_steps = m_outer ? s_steps + 1 : 0;
    s_inner = this;
  }
  // Objects have to go in the reverse order of their making, as local variables do. A copy would
  // break the chain, so there are none.
  ~Resolving() { s_inner = m_outer; }
  Resolving(const Resolving&) = delete;
  Resolving& operator=(const Resolving&) = delete;

  bool isAllowed() const {
    // Refuses a point whose element is already being resolved further out. When A hangs on B and B
    // on A, the nested calls hold A, B and A again, and the third one fails.
    for (const Resolving* outer = m_outer; outer; outer = outer->m_outer) {
      for (std::uint32_t id : m_ids) {
        if (id == outer->m_ids[0] || id == outer->m_ids[1]) return false;
      }
    }
    // Ends what branches without a circle: with two look-ups per step, 20 steps would come to over
    // a million.
    return s_steps < kMostSteps;
  }

 private:
  static constexpr int kMostSteps = 1000;
  static inline const Resolving* s_inner = nullptr;
  static inline int s_steps = 0;
  const Resolving* m_outer;
  std::array<std::uint32_t, 2> m_ids;
};

}  // namespace

Status readV7AssocPoint(MsV7AssocPoint& point, MsByteStream& stream) {
  std::span<const std::uint8_t> record;
  if (Status status = stream.readView(record, kRecordBytes); failed(status)) return status;
  // The kind stands last but is taken first, because it decides how the bytes before it are read.
  point.kind = static_cast<Kind>(record.back());
  // A stream of its own leaves the outer one just behind the record, however little of it the kind
  // uses. With an unknown kind the other members keep the values they had.
  MsByteStream own(MsByteStream::Read, record);
  MsV7FieldReader reader(own);
  if (isKnown(point.kind)) fields(reader, point);
  return reader.status();
}

Status writeV7AssocPoint(const MsV7AssocPoint& point, MsByteStream& stream) {
  if (!isKnown(point.kind)) return Status::Ok;
  MsV7FieldWriter writer(stream);
  // fields works on a reference and can narrow the vertex, so it gets a copy.
  MsV7AssocPoint written = point;
  fields(writer, written);
  writer.byte(static_cast<std::uint8_t>(point.kind));
  return writer.status();
}

bool getElementSegment(const MsV7GrElement& element, std::size_t index, KyGePoint3d& start, KyGePoint3d& end) {
  auto ofPoints = [&](const auto& list) {
    // The last vertex begins no segment: three vertices have the segments 0 and 1.
    if (index + 1 >= list.getVertexCount()) return false;
    start = inSpace(list.getVertexAt(index));
    end = inSpace(list.getVertexAt(index + 1));
    return true;
  };
  if (element.getType() == v7::type::kLine) return lineSegment(element, index, start, end);
  return visitAs<MsV7LineString>(element, ofPoints) || visitAs<MsV7Shape>(element, ofPoints);
}

bool resolveV7AssocPoint(const MsV7AssocPoint& point, const std::array<double, 4>& orientation, KyGePoint3d& place) {
  // Four numbers of a 2D matrix are no quaternion, and the normal made from them means nothing. It
  // is used only to cross a 3D line string with a line, so 2D elements do not notice.
  const auto& [scalar, x, y, z] = orientation;  // 2D files never ask for the normal
  return resolveV7AssocPoint(point, MsQuaternion(scalar, x, y, z).rotateVector(KyGeVector3d::kUnitZ), place);
}

bool resolveV7AssocPoint(const MsV7AssocPoint& point, const KyGeVector3d& normal, KyGePoint3d& place) {
  // Has to exist before the element is asked for a point and to live until the place is known,
  // since that question may lead back into this function.
  const Resolving resolving(point);
  const MsV7Database* file = currentV7Database();
  if (!file || !resolving.isAllowed()) return false;
  const MsV7GrElement* element = MsV7GrElement::cast(file->findElementById(point.elementId));
  if (!element) return false;
  switch (point.kind) {
    case Kind::Linear:
    case Kind::Projection:
      return resolveOnSegment(*element, point, place);
    case Kind::Arc:
      return resolveOnArc(*element, point, place);
    case Kind::MultiLine:
      return resolveOnMLine(*element, point, place);
    case Kind::BSpline:
      return resolveOnCurve(*element, point.fraction, place);
    case Kind::Origin:
      return resolveOrigin(*element, place);
    case Kind::Intersection:
    case Kind::SegmentIntersection: {
      const MsV7GrElement* second = MsV7GrElement::cast(file->findElementById(point.secondElementId));
      return second && intersectV7Elements(*element, *second, point, normal, place);
    }
  }
  // Reached by a kind that was read from a file and is not in the enumeration.
  return false;
}

bool getAssocSegmentEnds(const MsV7AssocPoint& point, const std::array<double, 4>&, KyGePoint3d& start,
                         KyGePoint3d& end) {
  // The other kinds do not lie on one single segment.
  if (point.kind != Kind::Linear && point.kind != Kind::Projection) return false;
  const MsV7Database* file = currentV7Database();
  const MsV7GrElement* element = file ? MsV7GrElement::cast(file->findElementById(point.elementId)) : nullptr;
  return element && getElementSegment(*element, point.vertex, start, end);
}
