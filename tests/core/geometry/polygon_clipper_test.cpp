/*
 * Checks how polygons are combined, clipped to a box and cleaned, where a result is one ring of
 * points even if it has holes or several parts. Such parts are joined by a bridge that runs there
 * and back, which adds two points but no area. Small cases fix areas and point counts. Random
 * rings are compared with contains() and area(), which know nothing of the clipper, so they can
 * judge it. The random seeds are constants, so a failing round comes back at the next run.
 */
#include "core/geometry/polygon_clipper.h"

#include <gtest/gtest.h>

#include <numbers>
#include <random>

namespace {

using Ring = std::vector<KyGePoint2d>;

Ring square(double x, double y, double size) { return {{x, y}, {x + size, y}, {x + size, y + size}, {x, y + size}}; }

// Half the sum of the cross products of neighbouring points, the last one joined to the first. The
// absolute value makes the direction of the ring irrelevant, and a bridge run both ways cancels
// itself. An empty ring gives 0.
double area(const Ring& ring) {
  double sum = 0.0;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const KyGePoint2d &a = ring[i], &b = ring[(i + 1) % ring.size()];
    sum += a.x * b.y - b.x * a.y;
  }
  return std::abs(sum) / 2.0;
}

bool contains(const Ring& ring, const KyGePoint2d& point) {  // even-odd, with a ray to the right
  bool inside = false;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const KyGePoint2d &a = ring[i], &b = ring[(i + 1) % ring.size()];
    // The first half is true only for an edge with one end above the point's height and the other
    // not above it. A level edge therefore never reaches the division, and a corner shared by two
    // edges is not counted twice. A bridge is crossed twice, which changes nothing.
    if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y)) {
      inside = !inside;
    }
  }
  return inside;
}

// A ring without self-crossings and with many turns.
Ring star(std::mt19937& random, const KyGePoint2d& centre, int count) {
  Ring ring;
  std::uniform_real_distribution<double> radius(1.0, 10.0);
  for (int i = 0; i < count; ++i) {
    // The angle grows steadily and the length stays positive, so each edge keeps to its own sector
    // and none can cross another.
    const double angle = 2.0 * std::numbers::pi * i / count, length = radius(random);
    ring.push_back({centre.x + length * std::cos(angle), centre.y + length * std::sin(angle)});
  }
  return ring;
}

TEST(PolygonClipper, SquaresCombineByWhereTheyLie) {
  // "Overlapping" shares 2 by 2: 16 - 4 = 12 is left, and 16 + 16 - 4 = 28 is covered. A hole or a
  // separate part gives 4 + 4 points and two for the bridge, hence 10.
  const struct {
    const char* what;
    Ring second;
    double difference, unionArea;
    std::size_t differenceSize, unionSize;
  } cases[] = {
      {"overlapping", square(2, 2, 4), 12.0, 28.0, 6, 8},
      {"inside", square(1, 1, 1), 15.0, 16.0, 10, 4},
      {"around", square(-1, -1, 9), 0.0, 81.0, 0, 4},
      {"apart", square(10, 10, 1), 16.0, 17.0, 4, 10},
      {"touching at a corner", square(4, 4, 2), 16.0, 20.0, 4, 10},
      {"smaller than a unit, inside", square(0.1, 0.1, 0.1), 15.99, 16.0, 10, 4},
  };
  const MsPolygonClipper first(square(0, 0, 4));
  for (const auto& c : cases) {
    for (const bool turned : {false, true}) {
      Ring ring = c.second;
      // The same square run clockwise must give the same results.
      if (turned) std::reverse(ring.begin(), ring.end());
      const Ring difference = MsPolygonClipper::subtract(first, MsPolygonClipper(ring)).points();
      const Ring united = MsPolygonClipper::unite(first, MsPolygonClipper(ring)).points();
      EXPECT_NEAR(area(difference), c.difference, 1e-9) << c.what;
      EXPECT_NEAR(area(united), c.unionArea, 1e-9) << c.what;
      const Ring common = MsPolygonClipper::intersect(first, MsPolygonClipper(ring)).points();
      // What is common to both is what the difference took away from the first square's 16.
      EXPECT_NEAR(common.empty() ? 0 : area(common), 16 - c.difference, 1e-9) << c.what;
      EXPECT_EQ(difference.size(), c.differenceSize) << c.what;
      EXPECT_EQ(united.size(), c.unionSize) << c.what;
    }
  }
  EXPECT_TRUE(MsPolygonClipper::subtract({}, first).isEmpty());
  EXPECT_EQ(MsPolygonClipper::unite({}, first).points().size(), 4u);
}

TEST(PolygonClipper, EveryPartOfACutPolygonIsKept) {
  const MsPolygonClipper bar({{0, 0}, {9, 0}, {9, 2}, {0, 2}});
  // Three teeth, each 1 wide, go right through the bar, and the back that joins them lies below
  // it. Four pieces remain, with an area of 18 - 3 * 2 = 12, all in one ring.
  const MsPolygonClipper comb(
      {{1, -1}, {8, -1}, {8, 3}, {7, 3}, {7, -0.5}, {5, -0.5}, {5, 3}, {4, 3}, {4, -0.5}, {2, -0.5}, {2, 3}, {1, 3}});
  const Ring rest = MsPolygonClipper::subtract(bar, comb).points();
  EXPECT_NEAR(area(rest), 12.0, 1e-9);
  for (const double x : {0.5, 3.0, 6.0, 8.5}) EXPECT_TRUE(contains(rest, {x, 1.0})) << x;
  for (const double x : {1.5, 4.5, 7.5}) EXPECT_FALSE(contains(rest, {x, 1.0})) << x;
}

TEST(PolygonClipper, RandomRingsCombinePointByPoint) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> place(-12.0, 12.0);
  int wrong = 0, tested = 0;
  for (int round = 0; round < 300; ++round) {
    // The second centre lies at most 4 from the first in x and y, so the rings tend to overlap.
    // They have 3 to 22 and 3 to 19 corners.
    const Ring a = star(random, {0, 0}, 3 + round % 20),
               b = star(random, {place(random) / 3, place(random) / 3}, 3 + round % 17);
    const Ring difference = MsPolygonClipper::subtract(MsPolygonClipper(a), MsPolygonClipper(b)).points();
    const Ring united = MsPolygonClipper::unite(MsPolygonClipper(a), MsPolygonClipper(b)).points();
    for (int i = 0; i < 50; ++i) {
      const KyGePoint2d point{place(random), place(random)};
      const bool inA = contains(a, point), inB = contains(b, point);
      // A mismatch counts as 1. Adding them up gives one message at the end instead of thousands.
      wrong += contains(difference, point) != (inA && !inB);
      wrong += contains(united, point) != (inA || inB);
      tested += 2;
    }
  }
  EXPECT_EQ(wrong, 0) << "of " << tested;
}

TEST(PolygonClipper, RingsThatTouchOrLieOnEachOtherCombineCellByCell) {
  constexpr int kSize = 8;
  std::mt19937 random(7);
  std::uniform_int_distribution<int> place(0, kSize);
  const auto ring = [&](bool hasNotch) {  // a rectangle, or one without a corner
    int x[3], y[3];
    // Drawn again until the three values differ on both axes, so that no side has length zero and
    // the notch is a real one.
    do {
      for (int& value : x) value = place(random);
      for (int& value : y) value = place(random);
      std::sort(x, x + 3);
      std::sort(y, y + 3);
    } while (x[0] == x[1] || x[1] == x[2] || y[0] == y[1] || y[1] == y[2]);
    const double left = x[0], middle = x[1], right = x[2], low = y[0], half = y[1], high = y[2];
    if (!hasNotch) return Ring{{left, low}, {right, low}, {right, high}, {left, high}};
    return Ring{{left, low}, {right, low}, {right, half}, {middle, half}, {middle, high}, {left, high}};
  };
  for (int round = 0; round < 2000; ++round) {
    const Ring a = ring(round % 2), b = ring(round % 3 == 0), c = ring(round % 5 == 0);
    // The union goes straight into the next operation, so the clipper also has to accept its own
    // results, with their bridges and touching parts.
    const MsPolygonClipper masks = MsPolygonClipper::unite(MsPolygonClipper(b), MsPolygonClipper(c));
    const Ring united = masks.points(), rest = MsPolygonClipper::subtract(MsPolygonClipper(a), masks).points();
    double wantedUnion = 0, wantedRest = 0;
    int wrong = 0;
    for (int i = 0; i < kSize * kSize; ++i) {
      // Edges lie on whole numbers, so one point inside a cell speaks for all of it, and the
      // number of cells is the area. The offsets 0.4 and 0.6 keep the point off the edges and the
      // cell's diagonal.
      const KyGePoint2d cell{i % kSize + 0.4, i / kSize + 0.6};
      const bool isMasked = contains(b, cell) || contains(c, cell), isLeft = contains(a, cell) && !isMasked;
      wantedUnion += isMasked;
      wantedRest += isLeft;
      wrong += contains(united, cell) != isMasked;
      wrong += contains(rest, cell) != isLeft;
    }
    ASSERT_EQ(wrong, 0) << round;
    ASSERT_NEAR(area(united), wantedUnion, 1e-9) << round;
    ASSERT_NEAR(area(rest), wantedRest, 1e-9) << round;
  }
}

// Nothing is expected of the results: the test passes when every call returns. Rings have 0 to 24
// points on a grid of 49 places, so empty rings, single points and repeats all occur.
TEST(PolygonClipper, EndsOnEveryRing) {
  std::mt19937 random(5);
  std::uniform_int_distribution<int> grid(0, 6), size(0, 24);
  const auto ring = [&] {  // crosses and touches itself, repeats points, runs back on itself
    Ring points(static_cast<std::size_t>(size(random)));
    for (KyGePoint2d& point : points) point = {1.0 * grid(random), 1.0 * grid(random)};
    return points;
  };
  for (int round = 0; round < 300; ++round) {
    MsPolygonClipper a(ring()), b(ring());
    MsPolygonClipper::subtract(a, b).clipToBox({1, 1}, {4, 5});
    for (MsPolygonClipper* polygon : {&a, &b}) {
      polygon->removeCoincidentNodes();
      polygon->removeCollinearNodes();
      polygon->separateCoincidentVertices();
      polygon->splitSelfIntersections();
      // Splitting leaves two points at a crossing, so there may be coincident ones again.
      if (polygon->hasCoincidentVertices()) polygon->separateCoincidentVertices();
    }
    // The same kind of operations as at the start of the round, now on rings that have been
    // cleaned.
    MsPolygonClipper::unite(a, b).clipToBox({1, 1}, {4, 5});
    MsPolygonClipper::subtract(a, b).splitSelfIntersections();
  }
}

TEST(PolygonClipper, SplittingLeavesTouchingsInPlaceOfCrossings) {
  // The two diagonals cross at (1,1). That place becomes a corner of both loops, so 4 points
  // become 6.
  MsPolygonClipper eight({{0, 0}, {2, 2}, {2, 0}, {0, 2}});
  eight.splitSelfIntersections();
  const Ring split = eight.points();
  ASSERT_EQ(split.size(), 6u);
  EXPECT_EQ(std::count(split.begin(), split.end(), KyGePoint2d{1, 1}), 2);

  std::mt19937 random(11);
  std::uniform_real_distribution<double> place(0.0, 10.0);
  for (int round = 0; round < 50; ++round) {
    Ring ring(4 + static_cast<std::size_t>(round) % 12);
    for (KyGePoint2d& point : ring) point = {place(random), place(random)};
    MsPolygonClipper polygon(ring);
    polygon.splitSelfIntersections();
    const std::size_t once = polygon.points().size();
    for (int i = 0; i < 50; ++i) {
      const KyGePoint2d point{place(random), place(random)};
      // Splitting changes the order in which the ring is run, not what lies inside by the even-odd
      // rule.
      EXPECT_EQ(contains(polygon.points(), point), contains(ring, point));
    }
    polygon.splitSelfIntersections();
    // A second call finds no crossing left and adds nothing.
    EXPECT_EQ(polygon.points().size(), once);
  }
}

TEST(PolygonClipper, TheBoxCutsWhatLiesBeyondIt) {
  // The box goes from (0,0) to (4,4). A ring wholly beyond a side comes back whole, not empty. The
  // points are compared in order, so the place where a clipped ring starts counts too.
  const struct {
    const char* what;
    Ring ring, clipped;
  } cases[] = {
      {"inside", square(1, 1, 2), square(1, 1, 2)},
      {"on the sides", square(0, 0, 4), square(0, 0, 4)},
      {"beyond one side", {{1, 1}, {6, 1}, {6, 3}, {1, 3}}, {{4, 3}, {1, 3}, {1, 1}, {4, 1}}},
      {"around a corner", square(2, 2, 6), {{2, 4}, {2, 2}, {4, 2}, {4, 4}}},
      {"wholly beyond a side", square(5, 1, 2), square(5, 1, 2)},
  };
  for (const auto& c : cases) {
    MsPolygonClipper polygon(c.ring);
    polygon.clipToBox({0, 0}, {4, 4});
    EXPECT_EQ(polygon.points(), c.clipped) << c.what;
  }
}

TEST(PolygonClipper, CleaningTakesOutWhatAddsNothing) {
  MsPolygonClipper repeated({{0, 0}, {0, 0}, {4, 0}, {4, 4}, {4, 4}, {0, 4}, {0, 0}});
  repeated.removeCoincidentNodes();
  // Of neighbouring equal points one stays, but the last is not compared with the first, so the
  // closing point is kept and still counts as coincident.
  EXPECT_EQ(repeated.points(), (Ring{{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}}));
  EXPECT_TRUE(repeated.hasCoincidentVertices());
  repeated.separateCoincidentVertices();  // the last node is never moved
  EXPECT_EQ(repeated.points().back(), (KyGePoint2d{0, 0}));

  MsPolygonClipper straight({{0, 0}, {1, 0}, {2, 0}, {4, 0}, {4, 4}, {0, 4}});
  straight.removeCollinearNodes();
  EXPECT_EQ(straight.points(), square(0, 0, 4));

  MsPolygonClipper pinched({{0, 0}, {4, 0}, {2, 2}, {4, 4}, {0, 4}, {2, 2}, {0, 1}});
  EXPECT_TRUE(pinched.hasCoincidentVertices());
  pinched.separateCoincidentVertices();
  EXPECT_FALSE(pinched.hasCoincidentVertices());
  // Points 2 and 5 were both at (2,2); the later one has moved by a millionth.
  EXPECT_NEAR(pinched.points()[5].distanceTo({2, 2}), 1e-6, 1e-9);
}

Ring circle(double radius, int count) {
  Ring ring;
  for (int i = 0; i < count; ++i) ring.push_back(KyGePoint2d{radius, 0}.rotateBy(2 * std::numbers::pi * i / count, {}));
  return ring;
}

TEST(PolygonClipper, FlawsOfALargeRingAreFoundHoweverFarApart) {
  constexpr int kCount = 20000;
  Ring ring = circle(5000, kCount);
  // A point halfway between its neighbours adds nothing to the outline, so it is the one that
  // removeCollinearNodes() takes out.
  ring[100] = ring[99] + (ring[101] - ring[99]) / 2.0;                            // needless
  ring[3000].y = ring[3001].y = ring[7000].y = ring[7001].y = 4045.5;             // two edges on one line
  ring[11000] = ring[13000] = ring[12000] + (KyGePoint2d() - ring[12000]) * 0.5;  // a pinch
  std::swap(ring[18000], ring[18001]);                                            // a loop

  MsPolygonClipper polygon(ring);
  polygon.removeCollinearNodes();
  Ring points = polygon.points();
  ASSERT_EQ(points.size(), kCount - 1u);
  // One point before it is gone, so this is the former 7000. It stays in the ring, but is moved
  // off the line it shared with the far edge at 3000.
  EXPECT_NE(points[6999].y, 4045.5);

  EXPECT_TRUE(polygon.hasCoincidentVertices());
  polygon.separateCoincidentVertices();
  EXPECT_FALSE(polygon.hasCoincidentVertices());
  polygon.splitSelfIntersections();
  // 20000 points less the needless one, plus the two that splitting the loop adds.
  EXPECT_EQ(polygon.points().size(), kCount + 1u);
}

TEST(PolygonClipper, LargeRingsCombine) {
  const Ring disc = circle(10, 5000);
  Ring beside = disc;
  for (KyGePoint2d& point : beside) point.x += 10.001;
  // The area shared by two circles of radius 10 whose centres are 10.001 apart: 2r² acos(d / 2r) -
  // d/2 * sqrt(4r² - d²). The rings are polygons with 5000 sides, hence the wider tolerance below.
  const double lens = 200 * std::acos(0.50005) - 5.0005 * std::sqrt(400 - 10.001 * 10.001);
  EXPECT_NEAR(area(MsPolygonClipper::unite(MsPolygonClipper(disc), MsPolygonClipper(beside)).points()),
              2 * area(disc) - lens, 1e-3);

  Ring inside = circle(4, 3000);
  for (KyGePoint2d& point : inside) point.y -= 5;
  const Ring rest = MsPolygonClipper::subtract(MsPolygonClipper(disc), MsPolygonClipper(inside)).points();
  // 5000 + 3000 points and two for the bridge to the hole. The hole's lowest point is (0,-9) and
  // the disc's is (0,-10), so the shortest bridge has length 1.
  ASSERT_EQ(rest.size(), 8002u);
  EXPECT_EQ(rest[5000], (KyGePoint2d{0, -10}));  // the bridge is the shortest there is
  EXPECT_EQ(rest[5001], (KyGePoint2d{0, -9}));
}

}  // namespace
