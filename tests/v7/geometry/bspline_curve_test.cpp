/*
 * Checks B-spline curves that are put together word by word, so that counts and flags can also
 * contradict what follows them. curveWords() writes the header and appends the components,
 * poleWords() supplies four fixed poles, and elementOf() reads the result as an element. The tests
 * then import that element and look at the knots and weights of the spline, or ask it for the
 * edges of a hatch.
 */
#include "v7/geometry/bspline_curve.h"

#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_spline.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/bspline_components.h"

using V7BSpline = V7Conversion;
using v7words::integer;
using v7words::join;

namespace {

std::vector<double> knotsOf(const KyDbSpline& spline, std::vector<double>* weights = nullptr) {
  int degree;
  bool rational, closed, periodic;
  std::vector<KyGePoint3d> points;
  std::vector<double> knots, ownWeights;
  double pointTolerance, knotTolerance;
  EXPECT_EQ(spline.getNurbsData(degree, rational, closed, periodic, points, knots, weights ? *weights : ownWeights,
                                pointTolerance, knotTolerance),
            Status::Ok);
  return knots;
}

// A 2D curve with 4 poles; flags as in word 20.
v7words::Words curveWords(int flags, int knots, const std::vector<v7words::Words>& components) {
  v7words::Words words = v7words::element(
      27, {}, join({integer(0), {static_cast<std::uint16_t>(flags), 4, static_cast<std::uint16_t>(knots)}}));
  const std::size_t header = words.size();
  for (const v7words::Words& component : components) words = join({words, v7words::component(component)});
  // The length stands in words 18 and 19 and counts what comes after it, components included,
  // hence the 20 taken off. Word 1 counts the header alone, without its own first two words, so
  // the header's size is noted before the components are added.
  const v7words::Words length = integer(static_cast<std::int64_t>(words.size()) - 20);
  std::copy(length.begin(), length.end(), words.begin() + 18);
  words[1] = static_cast<std::uint16_t>(header - 2);
  return words;
}

// Only the count varies; the coordinates are those of four points whatever it says.
v7words::Words poleWords(std::uint16_t count) {
  return v7words::element(21, {},
                          join({{count},
                                integer(0),
                                integer(0),
                                integer(1000),
                                integer(3000),
                                integer(4000),
                                integer(-2000),
                                integer(6000),
                                integer(500)}));
}

}  // namespace

TEST_F(V7BSpline, WithoutKnotsRunsEvenlyOverItsPoles) {
  // Four poles and seven knots make degree 2, since there are always poles + degree + 1 knots. The
  // end knots are repeated three times, so the curve starts and ends on its outer poles.
  std::unique_ptr<MsV7Element> open = elementOf(curveWords(0x0011, 0, {poleWords(4)}));
  EXPECT_EQ(knotsOf(*imported<KyDbSpline>(*open)), (std::vector<double>{0, 0, 0, 0.5, 1, 1, 1}));

  // A closed one repeats its first poles, each with its own weight.
  const v7words::Words weights = v7words::element(
      28, {}, join({integer(0x7FFFFFFF), integer(0x40000000), integer(0x7FFFFFFF), integer(0x20000000)}));
  std::unique_ptr<MsV7Element> closed = elementOf(curveWords(0x00D1, 0, {poleWords(4), weights}));
  auto spline = imported<KyDbSpline>(*closed);
  std::vector<double> ownWeights;
  const std::vector<double> knots = knotsOf(*spline, &ownWeights);
  // Degree 2 repeats two poles, so 4 become 6 and need 6 + 2 + 1 = 9 knots. These run from 0 to 1
  // in eight equal steps without repeated ends, which makes the second one 1/8.
  ASSERT_EQ(spline->numControlPoints(), 6);
  ASSERT_EQ(knots.size(), 9u);
  EXPECT_NEAR(knots[1], 1.0 / 8, 1e-12);
  ASSERT_EQ(ownWeights.size(), 6u);
  EXPECT_EQ(ownWeights[4], ownWeights[0]);
  EXPECT_EQ(ownWeights[5], ownWeights[1]);
  KyGePoint3d start, end;
  EXPECT_EQ(spline->getStartPoint(start), Status::Ok);
  EXPECT_EQ(spline->getEndPoint(end), Status::Ok);
  EXPECT_TRUE(isNear(start, end));
}

TEST_F(V7BSpline, BelievesNoCountThatItsWordsDoNotHold) {
  // Both the curve and its poles claim 60000 entries, while the words hold four points and one
  // knot.
  std::unique_ptr<MsV7Element> curve =
      elementOf(curveWords(0x0012, 60000, {poleWords(60000), v7words::element(26, {}, integer(0x40000000))}));
  ASSERT_EQ(curve->getChildCount(), 2u);
  EXPECT_EQ(static_cast<const MsV7BSplinePole2D&>(*curve->getChild(0)).getVertexCount(), 4u);
  EXPECT_EQ(static_cast<const MsV7BSplineValues&>(*curve->getChild(1)).values().size(), 1u);
}

TEST_F(V7BSpline, WithTooFewPolesMakesNothing) {
  // Degree 5 needs at least six poles. Too few are no error for the hatch either: the call
  // succeeds and adds no loop.
  std::unique_ptr<MsV7Element> curve = elementOf(curveWords(0x0094, 0, {poleWords(4)}));  // degree 5, closed
  EXPECT_TRUE(importAll(*curve).isEmpty());
  KyDbHatch hatch;
  MsV7HatchLoops loops;
  EXPECT_EQ(static_cast<const MsV7BSplineCurve&>(*curve).collectHatchLoops(loops, hatch), Status::Ok);
  EXPECT_EQ(loops.size(), 0u);
}

TEST_F(V7BSpline, IsTheEdgeOfAHatch) {
  std::unique_ptr<MsV7Element> closed = elementOf(curveWords(0x0091, 0, {poleWords(4)}));
  KyDbHatch hatch;
  MsV7HatchLoops loops;
  ASSERT_EQ(static_cast<const MsV7BSplineCurve&>(*closed).collectHatchLoops(loops, hatch), Status::Ok);
  ASSERT_EQ(loops.size(), 1u);
  EXPECT_TRUE(loops.begin()->curves()[0]->isClosed());
  std::unique_ptr<MsV7Element> open = elementOf(curveWords(0x0011, 0, {poleWords(4)}));
  // An open curve bounds nothing by itself, so the loops still hold just the one of the closed
  // curve.
  ASSERT_EQ(static_cast<const MsV7BSplineCurve&>(*open).collectHatchLoops(loops, hatch), Status::Ok);
  EXPECT_EQ(loops.size(), 1u);

  // An interpolation curve: the last two poles give directions, the others lie on it.
  const v7words::Words knots = v7words::element(26, {}, integer(0x40000000));
  std::unique_ptr<MsV7Element> through = elementOf(curveWords(0x0112, 1, {knots, poleWords(4)}));
  MsV7HatchLoop loop;
  // As part of a loop an open curve is welcome. Without the two directions only the first two
  // poles are left to pass through, so the edge ends at the second, (1000, 3000).
  ASSERT_EQ(static_cast<const MsV7BSplineCurve&>(*through).appendHatchBoundary(loop, hatch), Status::Ok);
  ASSERT_EQ(loop.curves().length(), 1);
  EXPECT_TRUE(loop.curves()[0]->endPoint() == (KyGePoint2d{1000, 3000}));
}
