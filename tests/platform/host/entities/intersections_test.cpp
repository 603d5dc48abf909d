#include <gtest/gtest.h>

#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"

namespace {

const KyGeVector3d kUp{0, 0, 1};

std::vector<KyGePoint3d> meet(const KyDbCurve& a, const KyDbCurve& b, IntersectMode mode = IntersectMode::OnBoth,
                              const KyGePlane* plane = nullptr) {
  std::vector<KyGePoint3d> points;
  EXPECT_EQ(a.intersections(b, mode, points, plane), Status::Ok);
  return points;
}

void expectPoints(const std::vector<KyGePoint3d>& found, const std::vector<KyGePoint3d>& expected) {
  ASSERT_EQ(found.size(), expected.size());
  for (std::size_t i = 0; i < found.size(); ++i)
    EXPECT_LE(found[i].distanceTo(expected[i]), 1e-8) << found[i].x << " " << found[i].y << " " << found[i].z;
}

}  // namespace

TEST(Intersections, LinesMeetOnBothOrExtended) {
  const KyDbLine flat({0, 0, 0}, {4, 0, 0}), far({6, 1, 0}, {6, 3, 0}), across({1, -1, 0}, {3, 1, 0});
  expectPoints(meet(flat, across), {{2, 0, 0}});
  expectPoints(meet(flat, far), {});
  expectPoints(meet(flat, far, IntersectMode::ExtendThis), {});
  expectPoints(meet(flat, far, IntersectMode::ExtendBoth), {{6, 0, 0}});
  expectPoints(meet(far, flat, IntersectMode::ExtendThis), {});
  expectPoints(meet(far, KyDbLine({0, 0, 0}, {9, 0, 0}), IntersectMode::ExtendThis), {{6, 0, 0}});
  expectPoints(meet(flat, KyDbLine({0, 1, 0}, {4, 1, 0}), IntersectMode::ExtendBoth), {});
  expectPoints(meet(flat, KyDbLine({1, 0, 0}, {9, 0, 0})), {});  // on each other
  KyDbRay ray;
  ray.setBasePoint({2, 5, 0});
  (void)ray.setUnitDir({0, -1, 0});
  expectPoints(meet(flat, ray), {{2, 0, 0}});
  (void)ray.setUnitDir({0, 1, 0});
  expectPoints(meet(flat, ray), {});
}

TEST(Intersections, AnglesFarBeyondAnyTurnAreCountedInOne) {
  const KyDbCircle circle({6, 0, 0}, kUp, 5.0);
  for (double start : {1e300, -1e300, 3e15}) {
    for (double end : {-1e300, 2.0, 7e298}) {
      EXPECT_LE(meet(KyDbArc({0, 0, 0}, kUp, 5.0, start, end), circle, IntersectMode::ExtendBoth).size(), 2u);
    }
  }
}

TEST(Intersections, RoundCurvesAnswerInTheirOwnOrder) {
  const KyDbCircle circle({0, 0, 0}, kUp, 5.0);
  const KyDbLine line({-9, 3, 0}, {9, 3, 0});
  expectPoints(meet(circle, line), {{4, 3, 0}, {-4, 3, 0}});
  expectPoints(meet(line, circle), {{-4, 3, 0}, {4, 3, 0}});
  expectPoints(meet(circle, KyDbCircle({6, 0, 0}, kUp, 5.0)), {{3, 4, 0}, {3, -4, 0}});
  expectPoints(meet(circle, KyDbCircle({8, 0, 0}, kUp, 3.0)), {{5, 0, 0}});
  expectPoints(meet(circle, KyDbLine({-9, 5, 0}, {9, 5, 0})), {{0, 5, 0}});
  expectPoints(meet(circle, circle), {});
  const KyDbArc upper({0, 0, 0}, kUp, 5.0, 0.5, 2.5);
  const KyDbLine low({-9, -3, 0}, {9, -3, 0});
  expectPoints(meet(upper, low), {});
  expectPoints(meet(upper, low, IntersectMode::ExtendThis), {{-4, -3, 0}, {4, -3, 0}});
  const KyDbEllipse flat({0, 0, 0}, kUp, {10, 0, 0}, 0.3), steep({0, 0, 0}, kUp, {0, 10, 0}, 0.3);
  const double at = 30.0 / std::sqrt(109.0);
  expectPoints(meet(flat, steep), {{at, at, 0}, {-at, at, 0}, {-at, -at, 0}, {at, -at, 0}});
}

TEST(Intersections, SeenAlongANormalTheyLieOnTheFirstCurve) {
  const KyDbLine low({0, 0, 0}, {4, 0, 4}), high({2, -1, 9}, {2, 1, 9});
  const KyGePlane ground({0, 0, 0}, kUp);
  expectPoints(meet(low, high), {});
  expectPoints(meet(low, high, IntersectMode::OnBoth, &ground), {{2, 0, 2}});
  expectPoints(meet(high, low, IntersectMode::ExtendBoth, &ground), {{2, 0, 9}});
}

TEST(Intersections, PointsLieOnPolylinesAndSplinesToo) {
  KyDbPolyline zigzag;
  for (int i = 0; i < 6; ++i) (void)zigzag.addVertexAt(i, {i * 2.0, i % 2 ? 3.0 : -3.0}, i == 2 ? 0.7 : 0.0);
  const KyDbSpline wave(std::vector<KyGePoint3d>{{-1, 1, 0}, {3, -1, 0}, {6, 1, 0}, {11, -1, 0}});
  const std::vector<KyGePoint3d> points = meet(zigzag, wave);
  EXPECT_EQ(points.size(), 5u);
  double before = -1.0;
  for (const KyGePoint3d& point : points) {
    double onZigzag = 0.0, onWave = 0.0;
    EXPECT_EQ(zigzag.getParamAtPoint(point, onZigzag), Status::Ok);
    EXPECT_EQ(wave.getParamAtPoint(point, onWave), Status::Ok);
    EXPECT_GT(onZigzag, std::exchange(before, onZigzag));
  }
}
