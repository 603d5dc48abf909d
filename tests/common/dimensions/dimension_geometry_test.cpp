/*
 * Checks the calculations that turn dimensions into measured values, text positions, extension
 * points, arrowheads and label texts. Most tests hand a small dimension with round sizes to one
 * function and compare the result with a value found by hand. Where the width of a text matters,
 * the dimension must first be stored in the drawing, so that there is something drawn to measure.
 * That width is then taken from one result and reused in the others, which keeps the tests
 * independent of the font.
 */
#include "common/dimensions/dimension_geometry.h"

#include "common/dimensions/dimension_formats.h"

#include <gtest/gtest.h>

#include "common/dimensions/arrowheads.h"
#include "core/session/trans_context.h"
#include "data/drawing.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/geometry.h"
#include "tests/support/module_fixture.h"

namespace {

class DimensionGeometry : public ModuleFixture {
 protected:
  // Closed once, so that it has drawn itself.
  template <class T>
  KyDbOpened<T> drawn(T dimension) {
    dimension.setDimtxt(0.5);
    // Stores a copy, so the dimension passed in stays outside the drawing; callers have to work
    // with the handle that is returned.
    return Drawing::read<T>(drawing.add(std::make_unique<T>(dimension)));
  }
  Drawing drawing;
  FakeDesignFile file;
  FakeModel& model = file.addModel(L"Plan");
  // Declared last because it takes the addresses of the drawing, the file and the model, which
  // have to exist by then.
  MsTransContext context{&drawing.database, &file, TransDirection::Import, &model};
};

// Measures from (0, 0) to (100, 0) with the dimension line through y = 5. Not added to a drawing,
// so it has no drawn text until it goes through drawn().
KyDbRotatedDimension length(double rotation, double oblique = 0.0) {
  KyDbRotatedDimension dimension(rotation, {0, 0, 0}, {100, 0, 0}, {0, 5, 0});
  dimension.setOblique(oblique);
  return dimension;
}

}  // namespace

TEST_F(DimensionGeometry, StackedLinesHaveRoomForTheirTexts) {
  using enum DimTextDirection;
  const double textHeight = 0.5;
  const auto space = [&](const KyDbDimension& dimension, DimTextDirection direction) {
    return computeDimensionTextSpace(dimension, textHeight, 0.0, direction);
  };
  // With texts 0.5 high the three results are 2.5, 3 and 2 times that height.
  EXPECT_NEAR(space(length(0), AlongLine), 1.25, 1e-9);
  EXPECT_NEAR(space(length(0), Horizontal), 1.5, 1e-9);
  EXPECT_NEAR(space(KyDbRadialDimension({}, {1, 0, 0}, 0.0), AlongLine), 1.0, 1e-9);

  KyGePoint2d size;
  KyDbRotatedDimension upright = length(kPi / 2);
  upright.setTextOverride(L"a text that is wider than it is high");
  ASSERT_EQ(measureDimensionText(upright, textHeight, size), Status::Ok);
  EXPECT_GT(size.x, 5.0);
  // The dimension line stands upright while the text lies level, so neighbouring lines have to
  // leave room for the width of the text instead of its height.
  EXPECT_NEAR(space(upright, Horizontal), size.x, 1e-9);
}

TEST_F(DimensionGeometry, TextBeginsWhereTheDimensionLineDoes) {
  KyGePoint3d position;
  const auto straight = drawn(length(0));
  ASSERT_EQ(computeRotatedTextPosition(*straight, KyGeVector3d::kUnitX, {2, 0, 0}, position), Status::Ok);
  // The text begins at x = 2 and the position is its centre, so the difference is half its width.
  const double half = position.x - 2;
  EXPECT_GT(half, 0.0);
  EXPECT_TRUE(isNear(position, {2 + half, 5, 0}));
  const auto slanted = drawn(length(0, kPi / 4));
  ASSERT_EQ(computeRotatedTextPosition(*slanted, KyGeVector3d::kUnitX, {}, position), Status::Ok);
  // An extension line that leans by 45 degrees moves 5 sideways on its way up to the dimension
  // line at y = 5, so the text begins at x = 5 instead of 0.
  EXPECT_TRUE(isNear(position, {5 + half, 5, 0}));
  // Turned by 180 degrees, the extension lines run parallel to the dimension line and never meet
  // it.
  EXPECT_EQ(computeRotatedTextPosition(length(0, kPi), KyGeVector3d::kUnitX, {}, position), Status::InvalidInput);

  // A text attached at its left has its centre half a width to the right of the point, one
  // attached at its right half a width to the left. The attachment at the top does not change the
  // height.
  EXPECT_TRUE(
      isNear(textCentreFromRecord(*straight, {}, KyGeVector3d::kUnitX, TextAttachment::MiddleLeft), {half, 0, 0}));
  EXPECT_TRUE(
      isNear(textCentreFromRecord(*straight, {}, KyGeVector3d::kUnitX, TextAttachment::TopRight), {-half, 0, 0}));
  ASSERT_EQ(computeLinearTextPoint(*straight, KyGeVector3d::kUnitX, position), Status::Ok);
  // The text stands in the middle of the length of 100, so it begins half its width before 50.
  EXPECT_NEAR(position.x, 50 - half, 1e-6);
  // A dimension that was never stored has no drawn text to read, which is reported as an error and
  // not as a position.
  EXPECT_EQ(computeLinearTextPoint(length(0), KyGeVector3d::kUnitX, position), Status::NullObjectId);
}

TEST_F(DimensionGeometry, RadialTextsStandOnTheirLine) {
  KyDbRadialDimension radial({0, 0, 0}, {4, 4, 0}, 0.0);
  radial.setTextPosition({9, 2, 0});
  // The line from the centre through (4, 4) reaches the text's height of 2 at x = 2.
  EXPECT_TRUE(isNear(findRadialTextPoint(radial), {2, 2, 0}));
  radial.setChordPoint({4, 0, 0});  // never at the height of the text
  EXPECT_TRUE(isNear(findRadialTextPoint(radial), {9, 2, 0}));
  radial.setChordPoint({});
  // With the chord point on the centre the line has no direction, and the centre itself is
  // returned.
  EXPECT_TRUE(isNear(findRadialTextPoint(radial), {}));
}

TEST_F(DimensionGeometry, ToleranceModesAreToldApart) {
  // The upper deviation stays 0.5, so the lower one decides: 0.5 makes the tolerance symmetric,
  // 0.2 makes it one with two deviations. Without either flag the values are ignored.
  const auto modeOf = [&](bool hasTolerance, bool hasLimits, double minus) {
    KyDbRotatedDimension dimension = length(0);
    dimension.setDimtol(hasTolerance);
    dimension.setDimlim(hasLimits);
    dimension.setDimtp(0.5);
    dimension.setDimtm(minus);
    return findToleranceMode(dimension);
  };
  EXPECT_EQ(modeOf(false, false, 0.5), DimTolerance::None);
  EXPECT_EQ(modeOf(true, false, 0.5), DimTolerance::Symmetric);
  EXPECT_EQ(modeOf(true, false, 0.2), DimTolerance::Deviations);
  EXPECT_EQ(modeOf(false, true, 0.2), DimTolerance::Limits);
}

TEST_F(DimensionGeometry, AnglesAreMeasuredOnTheSideOfTheArcPoint) {
  const KyGeVector3d up = KyGeVector3d::kUnitZ;
  const DimLineEnds level{{1, 0, 0}, {5, 0, 0}};
  const DimLineEnds upright{{0, 1, 0}, {0, 5, 0}};
  // Swapping the lines must not swap the results: the points come counterclockwise about the
  // normal, whichever line is given first.
  for (const auto& [first, second] : {std::pair{level, upright}, std::pair{upright, level}}) {
    // The arc point is 2 away from the origin, where the lines cross, so both extension points lie
    // at that distance. The opposite arc point puts them on the lines' extensions beyond the
    // crossing.
    const auto inner = computeAngularExtensionPoints(first, second, {}, {std::sqrt(2), std::sqrt(2), 0}, up);
    EXPECT_TRUE(isNear(inner.first, {2, 0, 0}));
    EXPECT_TRUE(isNear(inner.second, {0, 2, 0}));
    const auto opposite = computeAngularExtensionPoints(first, second, {}, {-std::sqrt(2), -std::sqrt(2), 0}, up);
    EXPECT_TRUE(isNear(opposite.first, {-2, 0, 0}));
    EXPECT_TRUE(isNear(opposite.second, {0, -2, 0}));
  }
  // Pins only that exchanging the arms reverses the answer, not which of the two orders needs the
  // swap.
  EXPECT_NE(angularPointsNeedSwap({}, {2, 2, 0}, {4, 0, 0}, {0, 4, 0}, up),
            angularPointsNeedSwap({}, {2, 2, 0}, {0, 4, 0}, {4, 0, 0}, up));
  // An arc point on the vertex lies on neither side, and then nothing is swapped.
  EXPECT_FALSE(angularPointsNeedSwap({}, {}, {4, 0, 0}, {0, 4, 0}, up));
}

TEST_F(DimensionGeometry, AnAngleKeepsItsSideWhenAnArmMovesInwards) {
  const KyGeVector3d up = KyGeVector3d::kUnitZ;
  const auto angle = makeArcDimension(DimArcMeasure::Angle, {{}, {5, 0, 0}, {0, 5, 0}, 3, up}, {});
  EXPECT_NEAR(angle->measurement(), kPi / 2, 1e-9);
  angle->setFirstExtensionPoint({5, 1, 0});
  // The arm turns by atan2(1, 5), about 0.197, into the angle, which must shrink from 1.571 to
  // 1.373 and not flip to the rest of the circle.
  EXPECT_NEAR(angle->measurement(), kPi / 2 - std::atan2(1, 5), 1e-9);
  // Both arms point the same way, which counts as a whole turn and not as zero.
  const auto fullTurn = makeArcDimension(DimArcMeasure::Angle, {{}, {5, 0, 0}, {2, 0, 0}, 3, up}, {});
  EXPECT_NEAR(fullTurn->measurement(), kTwoPi, 1e-6);
}

// Each case gives the format, which values are replaced, the texts at hand and the expected
// contents, with 5 and 53 as the values. Apart from format 7, which shows nothing, the result has
// two lines, and one without content holds a space. In an own text <> stands for the value it
// replaces, so "about <>" becomes "about 53". Where both are replaced but only one text is given,
// the second stays blank instead of falling back to its value.
TEST(LabelLine, TextsOfItsOwnStandForTheValuesThatAreShown) {
  using enum DimOwnTexts;
  struct Case {
    int format;
    DimOwnTexts which;
    std::vector<KyString> texts;
    const wchar_t* contents;
  };
  for (const Case& c : {Case{0, None, {}, L"5\n53"},
                        {0, First, {L"a"}, L"a\n53"},
                        {0, Second, {L"a"}, L"5\na"},
                        {0, Both, {L"a", L"about <>"}, L"a\nabout 53"},
                        {0, Both, {L"a"}, L"a\n "},
                        {1, First, {L"a"}, L"a\n "},
                        {1, Second, {L"a"}, L"5\n "},
                        {2, First, {L"a"}, L" \na"},
                        {4, First, {L"a"}, L"a\n5"},
                        {5, Both, {L"a", L"b"}, L" \n5"},
                        {8, Both, {L"a", L"b"}, L"a\tb\n "},
                        {12, Second, {L"a"}, L" \n5\ta"},
                        {12, Both, {L"a"}, L" \na"},
                        {7, First, {L"a"}, L""}}) {
    EXPECT_EQ(labelLineContents(static_cast<std::uint8_t>(c.format), L"5", L"53", c.which, c.texts), c.contents);
  }
}

TEST_F(DimensionGeometry, OrientationHoldsPlaneAndDirection) {
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0.6, 0, 0.8}, KyGeVector3d{0, 1, 0}}) {
    const MsQuaternion orientation = linearPlaneQuaternion(normal, 0.3);
    EXPECT_TRUE(isNear(orientation.rotateVector(KyGeVector3d::kUnitZ), normal, 1e-6));
    EXPECT_NEAR(angleInPlane(orientation.rotateVector(KyGeVector3d::kUnitX), normal), 0.3, 1e-6);
    // The normal is passed in reversed. One that points down is turned up again, but the level
    // one, (0, 1, 0), has no up or down and stays reversed.
    EXPECT_TRUE(isNear(dimensionNormal(orientation.rotateVector(-KyGeVector3d::kUnitZ)),
                       normal.z > 0 ? normal : -normal, 1e-6));
  }
}

TEST(DimensionParts, LieWhereTheTextAndTheMarkLeaveRoom) {
  EXPECT_EQ(computeLeaderLength({}, {2, 0, 0}, {1, 0, 0}), 0.0);  // a text inside the circle
  EXPECT_EQ(computeLeaderLength({}, {2, 0, 0}, {5, 0, 0}), 3.0);
  const auto lines = computeCentreMarkLines({.centre = {},
                                             .normal = KyGeVector3d::kUnitZ,
                                             .size = 1.0,
                                             .gap = 0.5,
                                             .reach = 4.0,
                                             .sides = centremark::kRight});
  ASSERT_EQ(lines.size(), 3u);
  // Two lines come before this one. It starts where the mark and its gap end, at 1 + 0.5, and runs
  // out to the reach of 4.
  EXPECT_TRUE(isNear(lines[2].start, {1.5, 0, 0}));
  EXPECT_TRUE(isNear(lines[2].end, {4, 0, 0}));
}

TEST(DimensionParts, OneArrowheadStandsWhereDimensionsOfAChainMeet) {
  const DimTerminatorChoice choice{.joint = terminator::kStroke};
  for (const auto& [place, second] : {std::pair{DimPlace::First, terminator::kNone},
                                      {DimPlace::Middle, terminator::kNone},
                                      {DimPlace::Last, terminator::kArrow}}) {
    // Looks at the second end only: it is left empty where another dimension follows, so that the
    // joint does not get two arrowheads, and has its arrow at the end of the chain.
    EXPECT_EQ(chooseTerminators(choice, 1, false, place).second, second) << static_cast<int>(place);
  }
}
