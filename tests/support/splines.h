// Splines of every kind of knots, and a comparison of the curves that two of them draw.
#pragma once

#include "platform/host/entities/db_spline.h"
#include "tests/support/geometry.h"

// Closed, with its first three poles behind the last: 12 knots.
inline KyDbSpline ringSpline(const std::vector<double>& knots, const std::vector<double>& weights = {}) {
  const std::vector<KyGePoint3d> poles{{0, 0, 0},  {6, -1, 0}, {7, 4, 0},  {3, 7, 0},
                                       {-2, 4, 0}, {0, 0, 0},  {6, -1, 0}, {7, 4, 0}};
  return {3, !weights.empty(), true, true, poles, knots, weights};
}

// Those whose curve does not start on the first pole.
inline std::vector<KyDbSpline> unclampedSplines() {
  const std::vector<KyGePoint3d> poles{{0, 0, 0}, {4, -1, 0}, {6, 7, 0}, {3, 9, 0}, {-2, 4, 0}};
  const std::vector<double> even{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11};
  return {ringSpline(even),
          ringSpline(even, {1, 2, 0.5, 1, 3, 1, 2, 0.5}),
          ringSpline({-8, -2, -1, 0, 1, 2, 8, 9, 10, 11, 12, 18}),
          {3, false, false, false, poles, {0, 1, 2, 3, 4, 5, 6, 7, 8}},
          {3, true, false, false, poles, {-3, -2, -1, 0, 0.3, 1, 2, 2.5, 4}, {1, 2, 0.5, 3, 1}},
          {2, false, false, false, poles, {0, 1, 2, 2, 3, 4, 5, 6}},
          {3, false, true, true, poles, {0, 0, 0, 0, 0.1, 0.3, 0.4, 0.8, 1, 1, 1, 1}},  // knots for a whole round
          {3, false, true, true, poles, {}}};
}

inline KyGePoint3d pointAtPart(const KyDbCurve& curve, double part) {
  double start = 0.0, end = 0.0;
  KyGePoint3d point;
  EXPECT_EQ(curve.startParam(start), Status::Ok);
  EXPECT_EQ(curve.endParam(end), Status::Ok);
  EXPECT_EQ(curve.getPointAtParam(start + (end - start) * part, point), Status::Ok);
  return point;
}

inline void expectSameSpline(const KyDbEntity* returned, const KyDbSpline& original, double tolerance) {
  const KyDbSpline* spline = KyDbSpline::cast(returned);
  ASSERT_TRUE(spline);
  EXPECT_EQ(spline->degree(), original.degree());
  EXPECT_EQ(spline->isClosed(), original.isClosed());
  for (double part : {0.0, 0.05, 0.2, 0.45, 0.7, 0.95, 1.0}) {
    EXPECT_TRUE(isNear(pointAtPart(*spline, part), pointAtPart(original, part), tolerance)) << part;
  }
}
