/*
 * Tests points that are tied to elements of a V7 file: their 12-byte records, and the places they
 * lead to. The fixture puts elements into the file under running numbers, and points refer to them
 * by these numbers, so elements normally come first. Each resolution gets a fresh context on one
 * target drawing and yields either a place or a failure. Failures cover missing elements,
 * unsuitable kinds, segments that do not exist and circular ties.
 */
#include "v7/annotation/assoc_point.h"

#include "core/values/byte_stream.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_cells.h"
#include "tests/support/v7_conversion.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/curve.h"
#include "v7/geometry/ellipse.h"
#include "v7/geometry/line.h"
#include "v7/geometry/line_string.h"
#include "v7/multilines/mline.h"

using Kind = MsV7AssocPoint::Kind;
using KeyPoint = MsV7AssocPoint::KeyPoint;

namespace {

// Reading has to consume all 12 bytes and succeed even for an unknown kind such as 99. Writing
// that point also succeeds, but yields no bytes.
MsV7AssocPoint read(const std::vector<std::uint8_t>& record) {
  MsByteStream stream(MsByteStream::Read, record);
  MsV7AssocPoint point;
  EXPECT_EQ(readV7AssocPoint(point, stream), Status::Ok);
  EXPECT_EQ(stream.tell(), 12u);
  return point;
}
std::vector<std::uint8_t> write(const MsV7AssocPoint& point) {
  MsByteStream stream(MsByteStream::Write);
  EXPECT_EQ(writeV7AssocPoint(point, stream), Status::Ok);
  return {stream.bytes().begin(), stream.bytes().end()};
}

class V7AssocPoint : public V7Conversion {
 protected:
  V7AssocPoint() { useFile(true); }

  // Into the file, under the next number from 1 on.
  template <class T>
  std::uint32_t add(std::unique_ptr<T> element) {
    // The number is set before registering, which looks at the element itself, and both happen
    // before the element is moved into the model. Keep preserves the number that the points refer
    // to.
    element->setLinkage7D2F(MsV7IdState::Stored, ++m_lastId);
    file().registerElementId(*element);
    file().model().appendElement(std::move(element), MsV7Model::Ids::Keep);
    return m_lastId;
  }
  std::uint32_t addLine(const KyGePoint3d& start, const KyGePoint3d& end) {
    auto line = std::make_unique<MsV7Line3D>();
    line->setStartPoint(start);
    line->setEndPoint(end);
    return add(std::move(line));
  }
  std::uint32_t addArc(const KyGePoint2d& origin, double radius, double start, double sweep) {
    auto arc = std::make_unique<MsV7Arc2D>();
    arc->setOrigin(origin);
    arc->setRadius(radius);
    arc->setStartAngle(start);
    arc->setSweepAngle(sweep);
    return add(std::move(arc));
  }

  // A new context for each call keeps anything remembered there from reaching the next point. The
  // place means something only when the result is true.
  bool resolve(const MsV7AssocPoint& point, KyGePoint3d& place) {
    MsTransContext context(&m_target.database, &file(), TransDirection::Import, file().getActiveModel());
    return resolveV7AssocPoint(point, {1, 0, 0, 0}, place);
  }
  ::testing::AssertionResult leadsTo(const MsV7AssocPoint& point, const KyGePoint3d& expected) {
    KyGePoint3d place;
    if (!resolve(point, place)) return ::testing::AssertionFailure() << "no place";
    return isNear(place, expected, 1e-6);
  }
  bool leadsNowhere(const MsV7AssocPoint& point) {
    KyGePoint3d place;
    return !resolve(point, place);
  }

 private:
  Drawing m_target;
  std::uint32_t m_lastId = 0;
};

}  // namespace

TEST_F(V7AssocPoint, RecordsComeBackByteForByte) {
  // The last byte is the kind. In kind 1 the fraction is a pair of 16-bit numbers, here 3 over 4,
  // and writing must find the same pair again from 0.75.
  const std::vector<std::uint8_t> records[] = {
      {1, 2, 3, 4, 5, 0, 3, 0, 4, 0, 0, 1},  // three quarters of a segment
      {1, 2, 3, 4, 9, 8, 7, 6, 1, 0, 0, 2},
      {1, 2, 3, 4, 0x80, 0x4F, 0x12, 0x80, 3, 0, 0, 3},  // an angle with its sign in front
      {1, 2, 3, 4, 0xFE, 0xFF, 0xFF, 0xFF, 0x85, 0x13, 0, 4},
      {1, 2, 3, 4, 0xFF, 0xFF, 0xFF, 0x7F, 0, 0, 0, 5},
      {1, 2, 3, 4, 0x00, 0x00, 0x00, 0x80, 7, 1, 0, 6},
      {1, 2, 3, 4, 0, 0, 0, 0, 0, 0, 0, 7},
      {1, 2, 3, 4, 9, 8, 7, 6, 1, 2, 3, 8},
  };
  for (const auto& record : records) EXPECT_EQ(write(read(record)), record) << int(record[11]);
  EXPECT_EQ(read(records[0]).fraction, 0.75);
  // The largest signed 32-bit number stands for the whole length.
  EXPECT_EQ(read(records[4]).fraction, 1.0);
  // 5 over 4 is held at 1, and a denominator of zero gives 0 instead of a division.
  EXPECT_EQ(read({0, 0, 0, 0, 0, 0, 5, 0, 4, 0, 0, 1}).fraction, 1.0);  // behind the end
  EXPECT_EQ(read({0, 0, 0, 0, 0, 0, 5, 0, 0, 0, 0, 1}).fraction, 0.0);
  EXPECT_TRUE(write(read({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 99})).empty());
}

TEST_F(V7AssocPoint, FollowsSegments) {
  const std::uint32_t line = addLine({0, 0, 0}, {100, 0, 40});
  auto string = std::make_unique<MsV7LineString3D>();
  string->setPoints({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}});
  const std::uint32_t bent = add(std::move(string));
  EXPECT_TRUE(leadsTo({.kind = Kind::Linear, .elementId = line, .fraction = 0.25}, {25, 0, 10}));
  // From vertex 1 a line is measured backwards: a quarter from the end is x = 75.
  EXPECT_TRUE(leadsTo({.kind = Kind::Linear, .elementId = line, .vertex = 1, .fraction = 0.25}, {75, 0, 30}));
  // A projection may lie outside its segment: half of 10 units before (10, 0) gives y = -5.
  EXPECT_TRUE(leadsTo({.kind = Kind::Projection, .elementId = bent, .vertex = 1, .fraction = -0.5}, {10, -5, 0}));
  // Three points make two segments, so none begins at vertex 2.
  EXPECT_TRUE(leadsNowhere({.kind = Kind::Linear, .elementId = bent, .vertex = 2}));
  EXPECT_TRUE(leadsNowhere({.kind = Kind::Linear, .elementId = 77}));
  EXPECT_TRUE(leadsNowhere({.kind = Kind::Arc, .elementId = line}));
}

TEST_F(V7AssocPoint, FindsKeyPointsOfRoundElements) {
  // The arc starts at 90 degrees and turns back to 0, so its end is at (15, 20), to the right of
  // the centre.
  const std::uint32_t arc = addArc({10, 20}, 5, kPi / 2, -kPi / 2);
  auto oval = std::make_unique<MsV7Ellipse2D>();
  oval->setOrigin({100, 0});
  oval->setPrimaryAxis(30);
  oval->setSecondaryAxis(10);
  const std::uint32_t ellipse = add(std::move(oval));
  auto at = [](std::uint32_t id, KeyPoint key, double angle = 0.0) {
    return MsV7AssocPoint{.kind = Kind::Arc, .elementId = id, .angle = angle, .keyPoint = key};
  };
  EXPECT_TRUE(leadsTo(at(arc, KeyPoint::Centre), {10, 20, 0}));
  EXPECT_TRUE(leadsTo(at(arc, KeyPoint::Start), {10, 25, 0}));
  EXPECT_TRUE(leadsTo(at(arc, KeyPoint::End), {15, 20, 0}));
  EXPECT_TRUE(leadsTo(at(arc, KeyPoint::AtAngle, kPi), {5, 20, 0}));  // beyond its ends
  EXPECT_TRUE(leadsTo(at(ellipse, KeyPoint::Start), {130, 0, 0}));
  EXPECT_TRUE(leadsTo(at(ellipse, KeyPoint::AtAngle, kPi / 2), {100, 10, 0}));
  // A closed ellipse has a start, on its primary axis, but no end.
  EXPECT_TRUE(leadsNowhere(at(ellipse, KeyPoint::End)));
}

TEST_F(V7AssocPoint, FollowsCurvesByTheirLength) {
  auto curve = std::make_unique<MsV7Curve3D>();
  // The two outer points at each end only shape the curve, which runs from x = 0 to 40. Half its
  // length is 20, the end of the second of three segments; halving the number of segments would
  // stop short of that.
  curve->setPoints({{-2, 0, 0}, {-1, 0, 0}, {0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {40, 0, 0}, {41, 0, 0}, {42, 0, 0}});
  const std::uint32_t id = add(std::move(curve));
  EXPECT_TRUE(leadsTo({.kind = Kind::BSpline, .elementId = id, .fraction = 0.5}, {20, 0, 0}));
  EXPECT_TRUE(leadsTo({.kind = Kind::BSpline, .elementId = id, .fraction = 1.0}, {40, 0, 0}));
  EXPECT_TRUE(leadsNowhere({.kind = Kind::BSpline, .elementId = id, .fraction = -0.5}));
}

TEST_F(V7AssocPoint, FindsCrossingsOfLines) {
  const std::uint32_t level = addLine({0, 0, 5}, {10, 0, 5}), parallel = addLine({0, 3, 5}, {10, 3, 5});
  const std::uint32_t upright = addLine({30, 1, 5}, {30, 2, 5}), above = addLine({30, 1, 9}, {30, 2, 9});
  const std::uint32_t slanted =
      addLine({7, 2, 6}, {14, 4, 8});  // rounding has moved it off the first line by a part of a unit
  auto string = std::make_unique<MsV7LineString3D>();
  string->setPoints({{100, 50, 0}, {100, 10, 0}, {100, -10, 0}, {0, -10, 0}});
  const std::uint32_t bent = add(std::move(string));
  auto crossing = [](std::uint32_t a, std::uint32_t b) {
    return MsV7AssocPoint{.kind = Kind::Intersection, .elementId = a, .secondElementId = b};
  };
  // Both lines are extended: the first runs on to x = 30, the other down to y = 0.
  EXPECT_TRUE(leadsTo(crossing(level, upright), {30, 0, 5}));
  EXPECT_TRUE(leadsNowhere(crossing(level, parallel)));
  EXPECT_TRUE(leadsNowhere(crossing(level, above)));
  KyGePoint3d place;
  ASSERT_TRUE(resolve(crossing(level, slanted), place));
  // One step back from (7, 2, 6) by (7, 2, 2) gives (0, 0, 4), a unit below the first line. The
  // wide tolerance allows for how such a small angle shifts the meeting point.
  EXPECT_TRUE(isNear(place, {0, 0, 5}, 5.0));
  // The line string lies 5 units lower, and the result takes its height from the first element.
  EXPECT_TRUE(leadsTo(crossing(level, bent), {100, 0, 5}));  // as seen from above
  EXPECT_TRUE(leadsNowhere(crossing(bent, bent)));

  // Here the vertices choose the segments, so an element may cross itself. The first segment is
  // extended from y = 10 to -10 to meet the third. Vertex 3 is the last point and begins no
  // segment.
  MsV7AssocPoint bySegment{.kind = Kind::SegmentIntersection, .elementId = bent, .secondElementId = bent};
  bySegment.vertex = 0, bySegment.secondVertex = 2;
  EXPECT_TRUE(leadsTo(bySegment, {100, -10, 0}));
  bySegment.vertex = 1, bySegment.secondVertex = 3;
  EXPECT_TRUE(leadsNowhere(bySegment));
}

TEST_F(V7AssocPoint, ChoosesAmongCrossingsOfRoundElements) {
  useFile(false);
  auto oval = std::make_unique<MsV7Ellipse2D>();
  oval->setOrigin({1, 0});
  oval->setPrimaryAxis(4);
  oval->setSecondaryAxis(2);
  const std::uint32_t ellipse = add(std::move(oval));
  auto flat = std::make_unique<MsV7Line2D>();
  flat->setStartPoint({-50, 0});
  flat->setEndPoint({-40, 0});
  const std::uint32_t line = add(std::move(flat));
  auto crossing = [](std::uint32_t a, std::uint32_t b, std::uint8_t selector) {
    return MsV7AssocPoint{.kind = Kind::Intersection, .elementId = a, .secondElementId = b, .selector = selector};
  };
  // The ellipse spans x = -3 to 5 and the line lies far to its left, so only its extension meets
  // it. The selector picks one of the two crossings.
  EXPECT_TRUE(leadsTo(crossing(line, ellipse, 0), {5, 0, 0}));
  EXPECT_TRUE(leadsTo(crossing(ellipse, line, 1), {-3, 0, 0}));

  // Circles of radius 5 about (0, 0) and (6, 0) cross at (3, 4) and (3, -4).
  const std::uint32_t first = addArc({0, 0}, 5, 0, 0.1);
  // The selector counts along the second arc. Forward runs from the top over the left side and
  // meets (3, 4) first; backward starts at the bottom and meets (3, -4) first. The first arc
  // sweeps only 0.1, yet its whole circle counts.
  const std::uint32_t forward = addArc({6, 0}, 5, kPi / 2, kPi), backward = addArc({6, 0}, 5, 3 * kPi / 2, -kPi);
  const std::uint32_t upper = addArc({6, 0}, 5, kPi / 2, kPi / 2);
  EXPECT_TRUE(leadsTo(crossing(first, forward, 0), {3, 4, 0}));
  EXPECT_TRUE(leadsTo(crossing(first, forward, 1), {3, -4, 0}));
  EXPECT_TRUE(leadsTo(crossing(first, backward, 0), {3, -4, 0}));
  EXPECT_TRUE(leadsTo(crossing(first, upper, 0), {3, 4, 0}));  // the other point is not on the second arc
  EXPECT_TRUE(leadsNowhere(crossing(first, upper, 1)));
}

TEST_F(V7AssocPoint, CrossesRoundElementsInTheirOwnPlane) {
  MsV7Orientation<KyGePoint3d> upright;
  // The axes are swapped, so the primary axis of 2 points along Y and the crossings lie at y = 2
  // and -2. Ignoring the orientation would give 4 and -4.
  upright.setAxes(KyGeVector3d::kUnitY, KyGeVector3d::kUnitX);
  auto oval = std::make_unique<MsV7Ellipse3D>();
  oval->setOrigin({7, 0, 0});
  oval->setPrimaryAxis(2);
  oval->setSecondaryAxis(4);
  oval->setOrientation(upright);
  const std::uint32_t ellipse = add(std::move(oval)), line = addLine({7, 10, 0}, {7, 20, 0});
  MsV7AssocPoint point{.kind = Kind::Intersection, .elementId = ellipse, .secondElementId = line};
  EXPECT_TRUE(leadsTo(point, {7, 2, 0}));
  point.selector = 1;
  EXPECT_TRUE(leadsTo(point, {7, -2, 0}));
}

TEST_F(V7AssocPoint, FindsPlacesOnMultilines) {
  MsV7MLineLook look;
  // Offsets count to the left of the direction of travel. Along the first segment 2 means y = 2;
  // on the second, which goes up from x = 20, it means x = 18.
  look.profiles = {{2.0, {}}, {-1.0, {}}};
  auto mline = std::make_unique<MsV7MLine>();
  mline->setLook(look);
  mline->setVertices({{{0, 0, 0}, {}, {}}, {{20, 0, 0}, {}, {}}, {{20, 30, 0}, {}, {}}});
  const std::uint32_t id = add(std::move(mline));
  MsV7AssocPoint point{.kind = Kind::MultiLine, .elementId = id, .distance = 5.0};
  EXPECT_TRUE(leadsTo(point, {5, 2, 0}));
  point.vertex = 2;
  EXPECT_TRUE(leadsNowhere(point)) << "there is no segment behind the last vertex";
  point.isAtJoint = true;
  EXPECT_TRUE(leadsTo(point, {18, 30, 0}));
  point.vertex = 1;
  EXPECT_TRUE(leadsTo(point, {18, 2, 0}));
  point.line = 1;
  EXPECT_TRUE(leadsTo(point, {21, -1, 0}));
  point.isAtJoint = false, point.isAtMidpoint = true;
  // The middle is taken between the joints of the offset line, not of the vertices: from y = -1 to
  // 30 gives 14.5.
  EXPECT_TRUE(leadsTo(point, {21, 14.5, 0}));
  point.line = 2;
  EXPECT_TRUE(leadsNowhere(point));
}

TEST_F(V7AssocPoint, ElementsTiedInACircleLeadNowhere) {
  auto tied = [](std::uint8_t to) {  // a multiline whose first vertex is a joint of another
    auto mline = std::make_unique<MsV7MLine>();
    MsV7MLineLook look;
    look.profiles.resize(1);
    mline->setLook(look);
    const MsV7AssocPoint joint{.kind = Kind::MultiLine, .elementId = to, .isAtJoint = true};
    mline->setVertices({{{}, joint, {}}, {{20, 0, 0}, {}, {}}});
    return mline;
  };
  // The numbers are 1, 2 and 3: the first multiline is tied to itself, the other two to each
  // other.
  const std::uint32_t alone = add(tied(1)), first = add(tied(3)), second = add(tied(2));
  for (std::uint32_t id : {alone, first, second}) {
    EXPECT_TRUE(leadsNowhere({.kind = Kind::MultiLine, .elementId = id, .isAtJoint = true}));
  }
  // Every vertex asks for two of the next multiline, which makes more steps than anyone could wait for.
  for (std::uint8_t next = 5; next < 60; ++next) {
    auto mline = tied(next);
    const MsV7MLineVertex vertex = mline->getVertices().front();
    mline->setVertices({vertex, vertex, vertex});
    add(std::move(mline));
  }
  KyGePoint3d place;
  (void)resolve({.kind = Kind::MultiLine, .elementId = 4, .isAtJoint = true}, place);
}

TEST_F(V7AssocPoint, GivesTheOriginOfSharedCells) {
  const std::uint32_t line = addLine({0, 0, 0}, {100, 0, 0});
  auto cell = [&](const MsV7AssocPoint& origin) {
    v7words::Words words = v7words::sharedCell({}, {.name = "BOX", .is3D = true}, 0x40);
    const std::vector<std::uint8_t> record = write(origin);
    // The 12 bytes of the record become six 16-bit words, low byte first, in the place of the
    // cell's origin.
    for (int i = 0; i < 6; ++i) words[74 + i] = static_cast<std::uint16_t>(record[2 * i] | record[2 * i + 1] << 8);
    return add(elementOf(words));
  };
  const std::uint32_t tied = cell({.kind = Kind::Linear, .elementId = line, .fraction = 0.5});
  EXPECT_TRUE(leadsTo({.kind = Kind::Origin, .elementId = tied}, {50, 0, 0}));
  // Numbers run on by one, so tied + 1 is the number this very cell is about to get, and its
  // origin depends on itself.
  const std::uint32_t itself = cell({.kind = Kind::Origin, .elementId = tied + 1});
  EXPECT_TRUE(leadsNowhere({.kind = Kind::Origin, .elementId = itself}));
}
