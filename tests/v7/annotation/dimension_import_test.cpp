// Dimension elements become host dimensions that still measure.
#include <functional>
#include <numbers>

#include "platform/host/annotation/db_dim_assoc.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"
#include "tests/support/notes.h"
#include "tests/support/sub_unit_import.h"
#include "tests/support/v7_cells.h"
#include "tests/support/v7_dimension.h"
#include "tests/support/v7_import.h"

using v7words::Dimension;
using v7words::join;
using v7words::Words;

namespace {

// These are bits of a point's flags. kCentred contains the bit of kFree plus 0x0080, so a test of
// the 0x0800 bit alone does not tell the two apart.
constexpr int kFree = 0x0800, kCentred = 0x0880, kWithoutExtension = 0x0010;
// The default units of V7Design make 1,000,000 UORs one drawing unit, so a point written at 2 *
// kMetre is expected at 2.0 after the import.
constexpr int kMetre = 1000000;                  // UORs
// The texts here are 250 UORs high, which gives 100 + 125 = 225 UORs, or 0.000225 drawing units.
// The division is between integers but 250 is even, so nothing is lost.
constexpr double kLift = (100 + 250 / 2) / 1e6;  // gap and half a text height

// Each test describes an element as a Dimension, lets convert() write and import it, and then
// checks the returned entity, its neighbours in made, or the text that shown() finds.
class V7Dimensions : public V7Import {
 protected:
  // The one dimension that the element becomes, in a drawing of its own.
  template <class T = KyDbDimension>
  const T& convert(const Dimension& written, const V7Design::Units& units = {}) {
    // Replacing the drawing drops the one before, and made is refilled below. A reference from an
    // earlier convert() must therefore not be used after the next call; tests that compare two
    // conversions finish with the first before they start the second.
    fresh = std::make_unique<Drawing>();
    // EXPECT is used because ASSERT_* returns without a value and so does not compile in a
    // function that returns a reference. After a failed import the code goes on to the throw
    // below. Level 5 is what the layer name is later compared with.
    EXPECT_EQ(import(V7Design(written.is3D, units).add(written.words({.level = 5, .color = 3})), *fresh), Status::Ok);
    made = entitiesOf(fresh->database.modelSpaceId());
    // An empty model space and a first entity of another class both end up as null here, so the
    // throw ends the test with a message instead of binding a reference to nothing.
    const T* dimension = made.empty() ? nullptr : T::cast(made.front());
    if (!dimension) throw std::runtime_error("the design did not become such a dimension");
    return *dimension;
  }
  // What its graphics show beside the lines.
  static KyString shown(const KyDbDimension& dimension) {
    // The displayed value is not a property of the dimension but an MText within its block. The
    // first one found counts, which is enough because a second unit is a further paragraph of the
    // same text.
    for (KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(dimension.block())->entityIds()) {
      if (const auto* text = kydbPeek<KyDbMText>(id)) return text->contentsText();
    }
    // A block without an MText yields an empty string, so a comparison with an expected text fails
    // instead of crashing.
    return {};
  }

  // Owns the database into which made points, so the two have to be replaced together, as
  // convert() does.
  std::unique_ptr<Drawing> fresh;
  // Everything that the element became, in the order of the model space. Chains, stacks, notes and
  // centre marks make several entities, which tests reach by index after checking the size.
  std::vector<const KyDbEntity*> made;
};

// Takes drawing units and gives UORs, so it is for points that go into an element. Expected
// results are written without it.
KyGePoint3d metres(double x, double y, double z = 0.0) { return {x * kMetre, y * kMetre, z * kMetre}; }

// A level line from the origin with its dimension line one metre above. The centred second point
// makes the importer exchange the ends, so the origin comes out as the second extension point.
// length(0) serves as a template whose second point the caller sets.
Dimension length(int metres) {
  // The leading 1.0 makes the product a double from the start: an int product would be a narrowing
  // conversion inside the braces and would overflow from 2148 metres on.
  return {.kind = 1, .points = {{{0, 0, 0}, kMetre}, {{1.0 * metres * kMetre, 0, 0}, 0, kCentred}}, .look = 0x0020};
}

}  // namespace

TEST_F(V7Dimensions, EveryKindBecomesItsHostDimension) {
  const KyGePoint3d centre{0, 0, 0};
  const KyGePoint3d right{2 * kMetre, 0, 0};
  const KyGePoint3d up{0, 3 * kMetre, 0};
  const KyGePoint3d inside{1 * kMetre, 0, 0};
  struct Case {
    int kind;
    std::vector<Dimension::Point> points;
    std::uint16_t format;
    const char* name;
    double measurement;
    const wchar_t* shown;
  };
  // The same points are written as a 2D and as a 3D element, and both must give the same class,
  // value and text.
  for (bool is3D : {false, true}) {
    // The first point is the centre for the angular kinds. Kind 5 measures the quarter turn from
    // right to up, pi / 2. Kind 6 measures the length of that arc at the radius of its second
    // point, 2 * pi / 2 = 3.142, so the 3 metres of the third point do not count. Kinds 12 to 14
    // double the radius of 2 to get 4.
    for (const Case& c :
         {Case{1, {{centre, kMetre}, {right, 0, kCentred}}, 0, "KyDbRotatedDimension", 2.0, L"2"},
          Case{5, {{centre}, {right}, {up}}, 1, "KyDb3PointAngularDimension", kPi / 2, L"90%%d"},
          Case{6, {{centre}, {right}, {up}}, 0, "KyDbArcDimension", kPi, L"3.142"},
          Case{11, {{centre}, {up}, {inside}}, 0, "KyDbRadialDimension", 3.0, L"3"},
          Case{11, {{up}, {right, 0, 0x0802}, {inside, 0, 0x0802}}, 0, "KyDbRadialDimension", 2.0, L"2"},  // from there
          Case{12, {{centre}, {right}, {up}}, 0, "KyDbDiametricDimension", 4.0, L"4"},
          Case{13, {{centre}, {right}, {{5 * kMetre, kMetre, 0}}}, 0, "KyDbRotatedDimension", 4.0, L"4"},
          Case{14, {{centre}, {right}, {{0, -5 * kMetre, 0}}}, 0, "KyDbRotatedDimension", 4.0, L"4"},
          Case{16, {{up, kMetre}}, 0, "KyDbOrdinateDimension", 0.0, L"0"}}) {
      const Dimension written{.kind = c.kind, .points = c.points, .is3D = is3D, .format = c.format, .look = 0x0020};
      const KyDbDimension& dimension = convert(written);
      EXPECT_STREQ(dimension.isA()->name(), c.name) << c.kind;
      EXPECT_NEAR(dimension.measurement(), c.measurement, 1e-6) << c.kind;
      EXPECT_EQ(shown(dimension), c.shown) << c.kind;
      EXPECT_EQ(dimension.layerName(), L"5");
    }
  }
}

TEST_F(V7Dimensions, ChainsAndStacksMakeOneDimensionForEachPoint) {
  // The points lie at 0, 2 and 5. Three points give two dimensions: a chain measures 2 and then 5
  // - 2 = 3, while a stack measures both from the first point, 2 and 5. The negative offset puts
  // the dimension lines below the points.
  const std::vector<Dimension::Point> points{
      {{0, 0, 0}, -kMetre, kFree | kWithoutExtension}, {metres(2, 0), 0, kCentred}, {metres(5, 0), 0, kFree}};
  for (bool is3D : {false, true}) {
    for (bool isStacked : {false, true}) {
      Dimension written{.kind = 4, .points = points, .is3D = is3D, .look = 0x0022};
      written.sizes[0] = isStacked ? -kMetre / 4 : kMetre / 4;  // below 0 the length of the extension lines, else a gap
      // The distance between the lines of a stack. It is added on the side of the first offset, so
      // the second line lies at -1 - 0.5 = -1.5, while in a chain it has no effect and the line
      // stays at -1.
      written.sizes[7] = kMetre / 2;
      // This bit of the terminators word turns the chain into a stack.
      if (isStacked) written.terminators |= 0x8000;
      const auto& first = convert<KyDbRotatedDimension>(written);
      // Has to be an ASSERT, as made[1] is read on the next line.
      ASSERT_EQ(made.size(), 2u);
      const auto& second = static_cast<const KyDbRotatedDimension&>(*made[1]);
      EXPECT_NEAR(first.measurement(), 2.0, 1e-6);
      EXPECT_NEAR(second.measurement(), isStacked ? 5.0 : 3.0, 1e-6);
      EXPECT_TRUE(isNear(second.dimensionLinePoint(), {0, isStacked ? -1.5 : -1.0, 0}, 1e-6));
      for (const KyDbRotatedDimension* dimension : {&first, &second}) {
        // The flag against an extension line belongs to the point, not to an end of the dimension.
        // As centred text exchanges the ends, the test looks for the origin at either end. In a
        // stack both dimensions touch the origin, in a chain only the first.
        EXPECT_EQ(dimension->dimse1(), isNear(dimension->firstExtensionPoint(), {0, 0, 0}));
        EXPECT_EQ(dimension->dimse2(), isNear(dimension->secondExtensionPoint(), {0, 0, 0}));
        // A negative gap is the host's way to ask for a frame; it comes from the 0x0002 bit in
        // look.
        EXPECT_LT(dimension->dimgap(), 0);  // a frame around the text
        EXPECT_EQ(dimension->dimfxlenOn(), isStacked);
        // The same 0.25 is expected in two different places: as the fixed length of the extension
        // lines for the negative size, and as their distance from the measured point for the
        // positive one.
        EXPECT_NEAR(isStacked ? dimension->dimfxlen() : dimension->dimexo(), 0.25, 1e-6);
      }
      // A free text begins where the dimension line does, and stands above it.
      EXPECT_TRUE(second.hasOwnTextPosition());
      // The second dimension starts at 0 in a stack and at 2 in a chain, so its text has to lie
      // beyond that point.
      EXPECT_GT(second.textPosition().x, isStacked ? 0.0 : 2.0);
      EXPECT_NEAR(second.textPosition().y, second.dimensionLinePoint().y + kLift, 1e-6);
    }
  }
}

TEST_F(V7Dimensions, AFreeTextWithASecondUnitStandsAboveItsLineAsAWhole) {
  // Lines of an MText are 5/3 of the text height apart, here about 417 UORs. The position is the
  // middle of the text, so a second line raises it by half of that: 0.000225 + 0.000208 =
  // 0.000433.
  constexpr double kSecondLine = 5.0 / 3 * 250 / 1e6, kAbove = kLift + kSecondLine / 2;
  struct Case {
    double scale;
    KyGePoint3d end;
    std::vector<double> rotation;
    KyGeVector3d above;
  };
  // Scale 4 must leave the lift as it is, since it changes the value shown and not the size of the
  // text. The third line runs downwards with axes turned by a quarter, so above it means towards
  // negative x.
  for (const Case& c : {Case{1, {5 * kMetre, 0, 0}, {}, {0, kAbove, 0}},
                        {4, {5 * kMetre, 0, 0}, {}, {0, kAbove, 0}},
                        {4, {0, -5 * kMetre, 0}, {0, 1, -1, 0}, {-kAbove, 0, 0}}}) {  // drawn downwards, read upwards
    const std::vector<Dimension::Point> points{{{0, 0, 0}, kMetre}, {c.end, 0, kFree}};
    const auto& both = convert<KyDbRotatedDimension>(
        {.kind = 4, .points = points, .scale = c.scale, .rotation = c.rotation, .look = 0x0860});
    const KyGeVector3d along = both.secondExtensionPoint() - both.firstExtensionPoint();
    const KyGeVector3d lift = both.textPosition() - both.dimensionLinePoint();
    // Takes away the part of the lift that runs along the measured line and keeps what is
    // perpendicular to it. How far along the line the text stands is thus left open, and the
    // direction of the line does not matter because it enters the product twice.
    EXPECT_TRUE(isNear(lift - along * (lift.dotProduct(along) / along.dotProduct(along)), c.above, 1e-6)) << c.scale;
  }
}

TEST_F(V7Dimensions, DimensionOfATurnedElementMeasuresAlongIt) {
  for (bool is3D : {false, true}) {
    Dimension written = length(0);
    written.is3D = is3D;
    // A 3-4-5 triangle, so the length is 5, the cosine of the turn 0.6 and its sine 0.8.
    written.points[1].position = {3 * kMetre, 4 * kMetre, 0};
    const double half = std::atan2(4, 3) / 2;
    // A 2D element holds the matrix row by row, a 3D element a quaternion made from half the
    // angle. The quaternion is written with a negative sine for this counterclockwise turn; the
    // opposite sign would turn the axes the other way.
    written.rotation =
        is3D ? std::vector<double>{std::cos(half), 0, 0, -std::sin(half)} : std::vector<double>{0.6, -0.8, 0.8, 0.6};
    const auto& dimension = convert<KyDbLinearDimension>(written);
    EXPECT_NEAR(dimension.measurement(), 5.0, 1e-6);
    // The offset of one metre is counted along the turned y axis, which is (-0.8, 0.6), and not
    // straight up.
    EXPECT_TRUE(isNear(dimension.dimensionLinePoint(), {-0.8, 0.6, 0}, 1e-6));
  }
}

TEST_F(V7Dimensions, TextsAndSymbolsStandAroundTheValue) {
  struct Case {
    const char* what;
    std::function<void(Dimension&)> change;
    const wchar_t* shown;
  };
  const auto text = [](const char* texts, std::size_t size) {
    // The size has to be passed because the texts contain zero characters as terminators, at which
    // a std::string built from the pointer alone would stop. Offset 0 makes the point use the text
    // at the beginning of the string; an asterisk in it is replaced by the value.
    return [=](Dimension& d) { d.points[1].textOffset = 0, d.texts = std::string(texts, size); };
  };
  // The lower deviation is written before the upper one. With look 0x0080 both appear as a
  // deviation; 0x0100 added to it turns them into limits, so 0.25 and 0.5 around 2 give 2 + 0.5 =
  // 2.5 over 2 - 0.25 = 1.75.
  const auto tolerance = [](Dimension& d, int look, int lower, int upper) {
    d.look |= look;
    d.blocks = {join({{0x0110, 0},
                      v7words::plainInteger(250),
                      {0, 0},
                      v7words::plainInteger(lower),
                      v7words::plainInteger(upper),
                      Words(6, 0)})};
  };
  // Each row changes only what it is about. The 0x0010 bit in look keeps trailing zeros, which is
  // why the rows for decimal places and for the comma set it: without it the value is a bare 2.
  for (const Case& c : {
           Case{"the value alone", [](Dimension&) {}, L"2"},
           Case{"text around it", text("about * m\0", 10), L"about 2 m"},
           Case{"text in its place", text("wide\0", 5), L"wide"},
           Case{"prefix and suffix characters",
                [](Dimension& d) {
                  d.blocks = {{0x0302, '<'}, {0x0402, '>'}};
                },
                L"<2>"},
           Case{"symbols", [](Dimension& d) { d.terminators |= 1 << 12, d.symbols |= 2; }, L"%%c2R"},
           Case{"decimal places", [](Dimension& d) { d.accuracy = 0x0482, d.look |= 0x0010; }, L"2.00"},
           Case{"a comma", [](Dimension& d) { d.format |= 0x0100, d.look |= 0x0010; }, L"2,00"},
           Case{"a scale", [](Dimension& d) { d.scale = 10; }, L"20"},
           Case{"symmetric tolerance", [&](Dimension& d) { tolerance(d, 0x0080, kMetre / 2, kMetre / 2); },
                L"2\u00B1.5"},
           Case{"limits", [&](Dimension& d) { tolerance(d, 0x0180, kMetre / 4, kMetre / 2); }, L"{\\A1;\\S2.5^1.75;}"},
           Case{"secondary units", [](Dimension& d) { d.look |= 0x0840; }, L"2\\P [2000.000MM]"},
           Case{"secondary text",
                [&](Dimension& d) {
                  // Flag 0x0100 on the point goes with a second text after the first. The 8 bytes
                  // hold two terminated strings: the first surrounds the main value, the second
                  // puts the secondary value in parentheses.
                  d.look |= 0x0040;
                  d.points[1].flags |= 0x0100;
                  text("* m\0(*)\0", 8)(d);
                },
                L"2 m\\P [(2000.000)]"},
       }) {
    Dimension written = length(2);
    // Clears the 0x0020 that length() sets, so that a case has only the bits its change() adds. It
    // must come before the change.
    written.look = 0;
    c.change(written);
    EXPECT_EQ(shown(convert(written)), c.shown) << c.what;
  }
}

TEST_F(V7Dimensions, AnAngleShowsOneValueAlsoWithASecondUnit) {
  const std::vector<Dimension::Point> points{{}, {metres(2, 0)}, {metres(0, 3)}};
  // The bits 0x0040 and 0x0800 in 0x0860 add a labelled second value to a length. An angle has no
  // second unit, so they must have no effect here.
  EXPECT_EQ(shown(convert({.kind = 5, .points = points, .format = 1, .look = 0x0860})), L"90%%d");
}

TEST_F(V7Dimensions, TheToleranceOfAnAngleIsNoLength) {
  Dimension angle{.kind = 5, .points = {{}, {{2 * kMetre, 0, 0}}, {{0, 3 * kMetre, 0}}}, .format = 1, .look = 0x00A0};
  // The number is the one that would mean 2 metres in the tolerance of a length. For an angle the
  // same number has to come out as 2 degrees.
  const Words twoMetres = v7words::plainInteger(2 * kMetre);
  angle.blocks = {join({{0x0110, 0}, v7words::plainInteger(250), {0, 0}, twoMetres, twoMetres, Words(6, 0)})};
  EXPECT_EQ(shown(convert(angle)), L"90%%d\u00B12%%d");
  Drawing inSubUnits;
  // Reads the design that convert() has just written once more, this time with sub units as
  // drawing units. Lengths grow by 1000 then, and the tolerance of an angle must not.
  ASSERT_EQ(importInSubUnits(path(L"design.dgn"), inSubUnits.database), Status::Ok);
  EXPECT_EQ(shown(onlyOf<KyDbDimension>(entitiesOf(inSubUnits.database.modelSpaceId()))), L"90%%d\u00B12%%d");
}

TEST_F(V7Dimensions, ArrowheadsFollowTheTerminators) {
  const auto nameOf = [](KyDbObjectId block) { return kydbPeek<KyDbBlockTableRecord>(block)->name(); };
  Dimension written{.kind = 1, .points = {{{0, 0, 0}}, {{2 * kMetre, 0, 0}}, {{3 * kMetre, 0, 0}}}, .look = 0x4000};
  // Four fields of three bits each: the left end from bit 0, an arrow from bit 3, the right end
  // from bit 6 and the joint between two dimensions from bit 9. The arrow has no place in this
  // chain of two, so _OBLIQUE, _SMALL and ORIGIN are what can show.
  written.terminators = 2 | 1 << 3 | 3 << 6 | 4 << 9;  // stroke, arrow, origin, and a dot where two meet
  (void)convert(written);
  ASSERT_EQ(made.size(), 2u);
  const auto& first = static_cast<const KyDbDimension&>(*made[0]);
  const auto& last = static_cast<const KyDbDimension&>(*made[1]);
  EXPECT_EQ(nameOf(first.dimblk1()), L"_OBLIQUE");
  // The joint belongs to both dimensions, but only the second draws its dot. The first has an
  // explicit empty arrowhead there, so the dot is not drawn twice.
  EXPECT_EQ(nameOf(first.dimblk2()), L"_NONE");
  EXPECT_EQ(nameOf(last.dimblk1()), L"_SMALL");
  EXPECT_EQ(nameOf(last.dimblk2()), L"ORIGIN");
  EXPECT_NEAR(first.dimasz() * first.dimscale(), 0.0003, 1e-9);  // three terminators of 100 UORs

  written.points = {{{0, 0, 0}}, {{2 * kMetre, 0, 0}, 0, kCentred}};  // which exchanges the ends
  const auto& centred = convert<KyDbLinearDimension>(written);
  // Makes sure that the ends really were exchanged. Only then do the next two checks show that
  // each arrowhead moved along with its point: the stroke stays at the origin.
  ASSERT_TRUE(isNear(centred.secondExtensionPoint(), {0, 0, 0}));
  EXPECT_EQ(nameOf(centred.dimblk2()), L"_OBLIQUE");
  EXPECT_EQ(nameOf(centred.dimblk1()), L"ORIGIN");
}

TEST_F(V7Dimensions, ArrowsStandOutsideWhereTheElementSaysSo) {
  for (const auto& [orientation, areOutside, isTextInside] :
       {std::tuple(0, false, false), {1, true, false}, {2, false, true}, {3, true, false}}) {
    Dimension written = length(2);
    // The orientation is a field of two bits from bit 5. Only 2 forces the text inside, and 3 is
    // expected to act like 1.
    written.arrows = static_cast<std::uint16_t>(orientation << 5);
    const KyDbDimension& dimension = convert(written);
    EXPECT_EQ(dimension.arrowFlip1(), areOutside) << orientation;
    EXPECT_EQ(dimension.arrowFlip2(), areOutside) << orientation;
    EXPECT_EQ(dimension.dimtix(), isTextInside) << orientation;
  }
}

TEST_F(V7Dimensions, ValuesCountInTheUnitsThatTheyShow) {
  // kSecondary adds a second value and kLabelled its unit. The second value is metric unless
  // kMetric is set, which makes it imperial. kWithMaster is a value of the three-bit field at bit
  // 5 of the format.
  constexpr std::uint16_t kMetric = 0x0020, kSecondary = 0x0040, kLabelled = 0x0800, kWithMaster = 2 << 5;
  const V7Design::Units feet{"'", "\"", 12, 1000}, feetByName{"FT", "in", 12, 1000}, metric;
  struct Case {
    V7Design::Units units;
    std::uint16_t look;
    std::uint16_t format;
    const wchar_t* shown;
    const wchar_t* inSubUnits;
  };
  // All rows measure 5.5 master units. Feet give 5'-6" and 5.5 * 304.8 = 1676.4 mm. Metres give
  // 5.5 / 0.0254 = 216.54 inches, or 18.04 feet with bit 13 of the format. In sub units the metric
  // main value becomes 5500, while feet and the secondary values must stay as they are.
  for (const Case& c : {
           Case{feet, 0, 0, L"5'-6\"", L"5'-6\""},
           Case{feet, kLabelled, kWithMaster, L"5'-6\"", L"5'-6\""},
           Case{feetByName, kLabelled, 7 << 5, L"5'-6\"", L"5'-6\""},
           Case{feet, kSecondary | kLabelled, 0, L"5'-6\"\\P [1676.400MM]", L"5'-6\"\\P [1676.400MM]"},
           Case{metric, kLabelled, kWithMaster, L"5.5m", L"5500mm"},
           Case{metric, kSecondary | kLabelled, 0, L"5.5\\P [5500.000MM]", L"5500\\P [5500.000MM]"},
           Case{metric, kMetric | kSecondary, 0, L"5.5\\P [216.54]", L"5500\\P [216.54]"},
           Case{metric, kMetric | kSecondary | kLabelled, 1 << 13, L"5.5\\P [18.04FT]", L"5500\\P [18.04FT]"},
       }) {
    Dimension written = length(0);
    // Goes through the units of the case instead of kMetre: 5.5 feet are 5.5 * 12 * 1000 = 66,000
    // UORs.
    written.points[1].position.x = 5.5 * c.units.subPerMaster * c.units.uorPerSub;
    written.look = c.look;
    written.format = c.format;
    EXPECT_EQ(shown(convert(written, c.units)), c.shown) << c.units.master << c.look;
    Drawing inSubUnits;
    // Must follow the convert() above, which writes the design that is read here again.
    ASSERT_EQ(importInSubUnits(path(L"design.dgn"), inSubUnits.database), Status::Ok);
    EXPECT_EQ(shown(onlyOf<KyDbDimension>(entitiesOf(inSubUnits.database.modelSpaceId()))), c.inSubUnits)
        << c.units.master << c.look;
  }
}

TEST_F(V7Dimensions, LengthInAnUprightPlaneKeepsItWhateverTheViewShows) {
  Dimension written = length(5);
  written.is3D = true;
  // A quarter turn about the x axis, which takes the element's y to z. The offset of one metre
  // therefore leads upwards, and the normal becomes (0, -1, 0).
  written.rotation = {std::sqrt(0.5), -std::sqrt(0.5), 0, 0};  // the line lies above what it measures; seen from above
  const auto& dimension = convert<KyDbRotatedDimension>(written);
  EXPECT_TRUE(isNear(dimension.normal(), {0, -1, 0}, 1e-6));
  EXPECT_NEAR(dimension.measurement(), 5.0, 1e-6);
  KyDbExtents drawn;
  ASSERT_EQ(dimension.getGeomExtents(drawn), Status::Ok);
  // The drawn block is checked beside the properties: it has to reach from the measured points at
  // z = 0 to the dimension line at z = 1. The tolerance of 0.01 leaves room for text and
  // arrowheads.
  EXPECT_NEAR(drawn.minPoint().z, 0.0, 0.01);
  EXPECT_NEAR(drawn.maxPoint().z, 1.0, 0.01);
}

TEST_F(V7Dimensions, FreeTextOfAnAngleStandsAboveItsArc) {
  for (bool is3D : {false, true}) {
    const Dimension written{
        .kind = 5, .points = {{}, {metres(2, 0)}, {metres(0, 2), 0, kFree}}, .is3D = is3D, .format = 1};
    EXPECT_TRUE(isNear(convert(written).textPosition(), {0, 2 + kLift, 0}, 1e-6));
    Dimension moved = written;
    // One metre on an arc with a radius of 2 is 1 / 2 radian. It is counted on from the second end
    // at 90 degrees, so x becomes negative.
    moved.points[2].offset = kMetre;  // along the arc, half a radian
    const double reach = 2 + kLift;
    EXPECT_TRUE(isNear(convert(moved).textPosition(), {-reach * std::sin(0.5), reach * std::cos(0.5), 0}, 1e-6));
  }
}

TEST_F(V7Dimensions, CentreMarksAreLines) {
  Dimension written{.kind = 19, .points = {{{0, 0, 0}}, {{2 * kMetre, 0, 0}}}};
  // A positive size gives just the two lines of the mark; the same size below 0 adds four lines
  // that reach out to the circle.
  written.sizes[8] = kMetre;
  (void)convert<KyDbLine>(written);
  EXPECT_EQ(made.size(), 2u);
  written.sizes[8] = -kMetre;
  (void)convert<KyDbLine>(written);
  ASSERT_EQ(made.size(), 6u);
  // The radius is 2, and the line ends 100 UORs beyond the circle.
  EXPECT_NEAR(static_cast<const KyDbLine&>(*made[2]).endPoint().x, 2.0001, 1e-6);

  written.kind = 11;
  written.points.push_back({{kMetre, 0, 0}});
  // The four entities are the radial dimension itself, the two lines of the mark and the single
  // line to the right. sizes[8] is still negative from above.
  written.symbols = 0x0400 | 1 << 12;  // with the mark, and a line to the right
  (void)convert<KyDbRadialDimension>(written);
  EXPECT_EQ(made.size(), 4u);
}

TEST_F(V7Dimensions, LabelLinesAndNotesBecomeTexts) {
  Dimension label{.kind = 52, .points = {{{0, 0, 0}}, {{3 * kMetre, 3 * kMetre, 0}}}};
  const auto& text = convert<KyDbMText>(label);
  // The line from (0, 0) to (3, 3) is 4.243 long and rises by 45 degrees. The text holds both
  // values, one in each line.
  EXPECT_EQ(text.contentsText(), L"4.24\n45%%d");
  EXPECT_TRUE(isNear(text.direction(), KyGeVector3d{1, 1, 0}.normal()));
  // Drawn the other way round, the line still gets a text that runs to the right, so that it is
  // not upside down.
  EXPECT_TRUE(isNear(convert<KyDbMText>({.kind = 52, .points = {{}, {metres(-3, -3)}}}).direction(),
                     KyGeVector3d{1, 1, 0}.normal()));
  label.scale = 2.0;
  label.arrows = 0x1000;  // gradians
  label.textColor = 0x0400;
  label.textOptions = 0x0020;  // its colour counts
  // The scale acts on the length only: 2 * 4.243 = 8.49. The 45 degrees become 50 gradians, and
  // the degree sign stays behind them.
  EXPECT_EQ(convert<KyDbMText>(label).contentsText(), L"8.49\n50%%d");
  // The colour is in the high byte of textColor, so 0x0400 is colour 4. The element's own colour,
  // 3, would show without the bit in textOptions.
  EXPECT_EQ(made[0]->colorIndex(), 4);
  label.scale = 1.0;
  label.points = {{{0, 0, 0}}, {{-3 * kMetre, 0, 0}}};
  // The gradian bit in arrows is still set from above, so this also shows that minutes and seconds
  // take precedence over it.
  label.format = 0x0002;  // minutes and seconds
  EXPECT_EQ(convert<KyDbMText>(label).contentsText(), L"3\n180%%d0'0\"");
  EXPECT_TRUE(isNear(static_cast<const KyDbMText&>(*made[0]).direction(), KyGeVector3d::kUnitX));

  Dimension note{.kind = 53, .points = {{{0, 0, 0}}, {{kMetre, kMetre, 0}, 0, 0x0900, 0}}, .look = 0x0200};
  note.texts = std::string("see there\0", 10);
  const auto& leader = convert<KyDbLeader>(note);
  ASSERT_EQ(made.size(), 2u);
  // The leader has to know its text by id, so that the host treats the two as one note.
  EXPECT_EQ(leader.annotation(), made[1]->objectId());
  EXPECT_EQ(static_cast<const KyDbMText&>(*made[1]).contentsText(), L"see there");
  EXPECT_GT(static_cast<const KyDbMText&>(*made[1]).location().x, 1.0);
  note.texts = std::string("S:\\PLANS {1}\0", 13);
  (void)convert<KyDbLeader>(note);
  // Backslashes and braces are control characters in an MText. Without escaping, the \P at the
  // start of the folder name would be read as a new paragraph and the braces would vanish as a
  // group.
  EXPECT_EQ(static_cast<const KyDbMText&>(*made[1]).contentsText(), L"S:\\\\PLANS \\{1\\}");
  // Without 0x0100 the point has no text, although texts still holds one, and only the leader is
  // made.
  note.points[1].flags = 0x0800;
  (void)convert<KyDbLeader>(note);
  EXPECT_EQ(made.size(), 1u);
}

// Both points are tied to the line with the id 77: to its start and to its end.
Dimension tiedLength() {
  // The first two words are the id, low word first. The fourth and fifth are a fraction along the
  // line, so 0 / 1 is its start and 1 / 1 its end.
  const auto tie = [](std::uint16_t numerator) { return Words{77, 0, 0, numerator, 1, 0x0100}; };
  Dimension written = length(2);
  written.points[0].association = tie(0);
  written.points[1].association = tie(1);
  return written;
}
Words measuredLine() {
  // The first 18 words are left out because element() builds the element anew around the rest,
  // together with a linkage that carries the id 77 named by the ties.
  const Words line = v7words::line({}, {0, 0, 0}, {2 * kMetre, 0, 0});
  return v7words::element(3, {}, Words(line.begin() + 18, line.end()),
                          {v7words::linkage(0x7D2F, v7words::plainInteger(77))});
}

TEST_F(V7Dimensions, OneThatIsTiedToAMissingElementIsToldAsLost) {
  // The design holds only the dimension, so no element bears the id 77.
  const std::vector<KyString> notes = notesOf([&] { (void)import(V7Design().add(tiedLength().words())); });
  EXPECT_EQ(notes, std::vector<KyString>{L"Elements that could not be converted were left out: 1."});
}

TEST_F(V7Dimensions, MovingTheMeasuredLineMovesTheDimension) {
  ASSERT_EQ(import(V7Design().add(measuredLine()).add(tiedLength().words())), Status::Ok);
  // Entities follow the order of the elements: the line is at 0 and the dimension at 1, and the
  // casts below rely on that.
  ASSERT_EQ(entities().size(), 2u);
  const auto& dimension = static_cast<const KyDbRotatedDimension&>(*entities()[1]);
  EXPECT_NEAR(dimension.measurement(), 2.0, 1e-6);
  (void)Drawing::write<KyDbLine>(entities()[0]->objectId())->setEndPoint({7, 0, 0});
  // The measurement is read again only after this call, which brings the dimension up to date with
  // its line.
  ASSERT_EQ(kydbUpdateDimension(dimension.objectId()), Status::Ok);
  EXPECT_NEAR(dimension.measurement(), 7.0, 1e-6);
}

TEST_F(V7Dimensions, AnOpenDesignTiesThemAnewInEachDrawing) {
  V7Design().add(measuredLine()).add(tiedLength().words()).save(path(L"open.dgn"));
  const DgnFileHandle file = DGNLoadFile(path(L"open.dgn"), {}, 0x80000000, 1);
  const DgnItemHandle item = DGNGetItem(file, 0);
  Drawing drawings[2];
  // One open item is converted twice. Ties to entities made in the first drawing would be useless
  // in the second, so each conversion has to find the line of its own drawing.
  for (Drawing& into : drawings) EXPECT_EQ(DGNConvertItem(item, 0, &into.database), Status::Ok);
  (void)DGNCloseItem(item), (void)DGNCloseFile(file);
  for (Drawing& into : drawings) {
    made = entitiesOf(into.database.modelSpaceId());
    // Both drawings are examined after the file is closed, so the ties must live in the drawings
    // and not depend on the open design.
    ASSERT_EQ(made.size(), 2u);
    (void)Drawing::write<KyDbLine>(made[0]->objectId())->setEndPoint({7, 0, 0});
    ASSERT_EQ(kydbUpdateDimension(made[1]->objectId()), Status::Ok);
    EXPECT_NEAR(KyDbDimension::cast(made[1])->measurement(), 7.0, 1e-6);
  }
}

namespace {

Words withId(int id) { return v7words::linkage(0x7D2F, v7words::plainInteger(id)); }
Words identified(int type, const Words& element, int id) {
  return v7words::element(type, {}, Words(element.begin() + 18, element.end()), {withId(id)});
}
// The third word is the number of a vertex, counted from 0, and the fourth over the fifth is a
// fraction of the way to the next one. With a denominator of 2, halves = 1 is the middle of the
// leg.
Words atVertex(std::uint16_t vertex, std::uint16_t halves = 0) { return {77, 0, vertex, halves, 2, 0x0100}; }

}  // namespace

// A dimension along a slanted line turns with it, text and all; one along an axis, and a chain, go on measuring their
// way.
TEST_F(V7Dimensions, ADimensionAlongWhatItMeasuresTurnsWithIt) {
  struct Case {
    const char* what;
    KyGePoint3d end;
    bool isChain;
    double measurement;  // once the end lies at (5, 0)
  };
  // Only the end is tied, and it moves to (5, 0). The single slanted dimension turns and measures
  // 5. The chain keeps the direction (0.8, 0.6) and measures 5 * 0.8 = 4. The upright one keeps
  // measuring along y, where the end now lies at 0.
  for (const Case& c : {Case{"along a slanted line", metres(4, 3), false, 5.0},
                        Case{"a chain along it", metres(4, 3), true, 4.0}, Case{"upright", metres(0, 5), false, 0.0}}) {
    const Words line = identified(3, v7words::line({}, {0, 0, 0}, c.end), 77);
    const double reach = c.end.toVector().length(), x = c.end.x / reach, y = c.end.y / reach;
    // The axes are turned along the line, with (x, y) as the cosine and sine of its angle; each of
    // the slanted cases has 0.8 and 0.6.
    Dimension written{
        .kind = 1, .points = {{{0, 0, 0}, kMetre}, {c.end, 0, kCentred}}, .rotation = {x, -y, y, x}, .look = 0x0020};
    written.points[1].association = atVertex(1);
    // A third point as far again beyond the end makes this a chain. It has no tie, and the test
    // looks only at the first of the two dimensions.
    if (c.isChain) written.points.push_back({c.end + c.end.toVector(), 0, kCentred});
    Drawing target;
    ASSERT_EQ(import(V7Design().add(line).add(written.words()), target), Status::Ok) << c.what;
    made = entitiesOf(target.database.modelSpaceId());
    // At least two, since the chain adds a third entity.
    ASSERT_GE(made.size(), 2u) << c.what;
    const KyDbDimension& dimension = *KyDbDimension::cast(made[1]);
    EXPECT_NEAR(dimension.measurement(), 5.0, 1e-6) << c.what;
    (void)Drawing::write<KyDbLine>(made[0]->objectId())->setEndPoint({5, 0, 0});
    ASSERT_EQ(kydbUpdateDimension(dimension.objectId()), Status::Ok) << c.what;
    EXPECT_NEAR(dimension.measurement(), c.measurement, 1e-6) << c.what;
    // Only the dimension that turned has a text that must now be level; the others keep their
    // direction.
    if (c.measurement == 5.0) {
      EXPECT_EQ(dimension.textRotation(), 0.0);
    }
  }
}

TEST_F(V7Dimensions, LineInACellIsFollowedThroughItsBlock) {
  const Words id = v7words::linkage(0x7D2F, v7words::plainInteger(78));
  // The cell has the id 78 and the line within it 77, which is the one that the ties name.
  const Words cell = v7words::cell({}, {.name = "BOX"}, {measuredLine()}, {id});
  ASSERT_EQ(import(V7Design().add(cell).add(tiedLength().words())), Status::Ok);
  ASSERT_EQ(entities().size(), 2u);
  const auto& dimension = static_cast<const KyDbRotatedDimension&>(*entities()[1]);
  (void)Drawing::write<KyDbBlockReference>(entities()[0]->objectId())->setPosition({0, 3, 0});
  ASSERT_EQ(kydbUpdateDimension(dimension.objectId()), Status::Ok);
  // Moving the reference by 3 carries the line along although the line in the block is unchanged.
  // The first extension point is the end of the line, as centred text exchanges the ends.
  EXPECT_TRUE(isNear(dimension.firstExtensionPoint(), {2, 3, 0}, 1e-6));
  EXPECT_TRUE(isNear(dimension.secondExtensionPoint(), {0, 3, 0}, 1e-6));
}

TEST_F(V7Dimensions, TiesFollowTheirOwnPointOfTheObject) {
  const Words rectangle = v7words::shape({}, {metres(0, 0), metres(4, 0), metres(4, 2), metres(0, 2)});
  const Words corner = v7words::lineString({}, {metres(0, 0), metres(4, 0), metres(4, 4)});
  const Words arc = v7words::arc({}, metres(3, 1), kMetre, 0, 90);
  const auto moveThirdVertex = [](KyGePoint2d to) {
    return [=](KyDbObjectId id) { (void)Drawing::write<KyDbPolyline>(id)->setPointAt(2, to); };
  };
  const auto shift = [](KyDbObjectId id) {
    (void)Drawing::write<KyDbEntity>(id)->transformBy(KyGeMatrix3d::translation({0.5, 0, 0}));
  };
  struct Case {
    const char* what;
    Words element, tie;
    std::function<void(KyDbObjectId)> change;
    KyGePoint3d followsTo;
  };
  // The corner (4, 2) lies at 6 of the 12 units around the rectangle, and the bend at 4 of 8. A
  // tie kept as a share of the length would leave them once the shape changes: with the third
  // vertex at (4, 1) half the length is 2.5, far from (4, 0). The crossing moves from (4, 3) to
  // (4.5, 3) with the first element.
  for (const Case& c : {
           Case{"a corner at half the length",
                identified(6, rectangle, 77),
                atVertex(2),
                moveThirdVertex({6, 2}),
                {6, 2, 0}},
           Case{
               "a bend between equal legs", identified(4, corner, 77), atVertex(1), moveThirdVertex({4, 1}), {4, 0, 0}},
           Case{"the middle of a leg", identified(4, corner, 77), atVertex(1, 1), moveThirdVertex({4, 1}), {4, 0.5, 0}},
           Case{"the centre of an arc", identified(16, arc, 77), {77, 0, 0, 0, 1, 0x0300}, shift, {3.5, 1, 0}},
           Case{"the end of an arc", identified(16, arc, 77), {77, 0, 0, 0, 3, 0x0300}, shift, {3.5, 2, 0}},
           Case{"a crossing", identified(4, corner, 77), {77, 0, 79, 0, 0x0100, 0x0800}, shift, {4.5, 3, 0}},
       }) {
    Dimension written = length(2);
    // The point itself stays written at (2, 0), away from the tied places, so the expected result
    // can only come from the tie.
    written.points[1].association = c.tie;
    const Words crossing = identified(3, v7words::line({}, metres(2, 3), metres(9, 3)), 79);
    Drawing target;
    ASSERT_EQ(import(V7Design().add(c.element).add(crossing).add(written.words()), target), Status::Ok) << c.what;
    made = entitiesOf(target.database.modelSpaceId());
    // The element is at 0, the crossing line at 1 and the dimension at 2.
    ASSERT_EQ(made.size(), 3u) << c.what;
    c.change(made[0]->objectId());
    ASSERT_EQ(kydbUpdateDimension(made[2]->objectId()), Status::Ok) << c.what;
    EXPECT_TRUE(isNear(KyDbRotatedDimension::cast(made[2])->firstExtensionPoint(), c.followsTo, 1e-6)) << c.what;
  }
}

TEST_F(V7Dimensions, RadiusInATiltedPlanePointsAtItsText) {
  const double tilt = std::numbers::pi / 6;
  const KyGeVector3d up{0, std::cos(tilt), std::sin(tilt)};
  Dimension written{.kind = 11, .points = {{}, {metres(2, 0)}, {KyGePoint3d() + up * (3 * kMetre)}}, .is3D = true};
  // The quaternion takes half the tilt, 15 degrees, for a plane turned by 30 degrees about the x
  // axis; up is the y axis of that plane.
  written.rotation = {std::cos(tilt / 2), -std::sin(tilt / 2), 0, 0};
  written.look = 0x2000;  // in its own plane
  const auto& radial = convert<KyDbRadialDimension>(written);
  EXPECT_TRUE(isNear(radial.normal(), KyGeVector3d::kUnitX.crossProduct(up), 1e-6));
  // The second point sets the radius of 2 and the third the direction, so the chord point lies 2
  // along up. The text at 3 leaves 3 - 2 = 1 for the leader.
  EXPECT_TRUE(isNear(radial.chordPoint(), KyGePoint3d() + up * 2, 1e-5));
  EXPECT_NEAR(radial.leaderLength(), 1.0, 1e-5);
}

TEST_F(V7Dimensions, DiameterInTheViewIgnoresTheElementsAxes) {
  // The plane is a field from bit 12 of look. Its values 0 and 1 must disregard the element's turn
  // of 30 degrees and keep the diameter upright; 2 is the element's own plane, as in the test of
  // the tilted radius.
  for (int planeField : {0, 1}) {
    Dimension written{.kind = 13, .points = {{}, {metres(2, 0)}, {metres(5, 1)}}};
    written.rotation = {std::sqrt(0.75), -0.5, 0.5, std::sqrt(0.75)};
    written.look = static_cast<std::uint16_t>(planeField << 12);
    const auto& diameter = convert<KyDbRotatedDimension>(written);
    EXPECT_TRUE(isNear(diameter.firstExtensionPoint(), {0, 2, 0}, 1e-6)) << planeField;
    EXPECT_TRUE(isNear(diameter.secondExtensionPoint(), {0, -2, 0}, 1e-6)) << planeField;
  }
}

TEST_F(V7Dimensions, DiameterInATurnedViewFollowsTheView) {
  constexpr std::size_t kRotationOfFirstView = 46 + 34;
  const double cosine = std::sqrt(0.75);
  // The first two columns of a turn by 30 degrees are enough, as the other header words keep their
  // values.
  const Words turned = join({v7words::vax(cosine), v7words::vax(0.5), v7words::vax(-0.5), v7words::vax(cosine)});
  const Dimension written{.kind = 13, .points = {{}, {metres(2, 0)}, {metres(5, 1)}}, .look = 0x0600};  // level text
  ASSERT_EQ(import(V7Design().setHeaderWords(kRotationOfFirstView, turned).add(written.words())), Status::Ok);
  // The upright diameter is turned with the view: (0, 2) goes to (-2 * 0.5, 2 * 0.866). Level text
  // is level in the view, hence 30 degrees in the drawing.
  EXPECT_TRUE(isNear(only<KyDbRotatedDimension>().firstExtensionPoint(), {-1, 2 * cosine, 0}, 1e-6));
  EXPECT_NEAR(only<KyDbRotatedDimension>().textRotation(), kPi / 6, 1e-6);
}

TEST_F(V7Dimensions, CentreMarkSwitchesTheForcedLineOff) {
  Dimension written = length(2);
  written.look |= 0x0001;
  EXPECT_TRUE(convert(written).dimtofl());
  // The look bit stays set, so the mark has to outweigh it.
  written.symbols = 0x0400;
  EXPECT_FALSE(convert(written).dimtofl());
}

TEST_F(V7Dimensions, OrdinatesMeasureAcrossTheirLeadersAndSpreadThem) {
  for (bool isUpright : {false, true}) {
    // Builds the same layout along either axis, so that one set of expectations covers both
    // orientations.
    const auto at = [&](double measured, double other) {
      return isUpright ? KyGePoint3d{measured, other, 0} : KyGePoint3d{other, measured, 0};
    };
    Dimension written{.kind = 16, .points = {}, .terminators = 0x8048};
    // The first point is the datum, so the others measure 3 - 1 = 2 and 2.0001. The last two are
    // 100 UORs apart, less than a text height of 250, so the third leader has to end further on:
    // 1.5 * 250 = 375 UORs.
    written.points = {{at(kMetre, 0), kMetre}, {at(3 * kMetre, 0), kMetre}, {at(3 * kMetre + 100, 0), kMetre}};
    if (isUpright) written.rotation = {0, -1, 1, 0};
    (void)convert(written);
    ASSERT_EQ(made.size(), 3u);
    const auto& second = *KyDbOrdinateDimension::cast(made[1]);
    const auto& third = *KyDbOrdinateDimension::cast(made[2]);
    EXPECT_NEAR(second.measurement(), 2.0, 1e-9);
    EXPECT_TRUE(isNear(second.leaderEnd(), at(3, 1), 1e-9));
    EXPECT_NEAR(third.measurement(), 2.0001, 1e-9);
    EXPECT_TRUE(isNear(third.leaderEnd(), at(3.000375, 1), 1e-9));  // one and a half text heights on
  }
}

TEST_F(V7Dimensions, AnglesFollowEachOtherOrTheFirstPoint) {
  for (bool isStacked : {false, true}) {
    // Seen from the centre, the points lie at 0, 45 and 135 degrees. The second angle is 135 - 45
    // = 90 degrees in a chain and the full 135 in a stack.
    Dimension written{.kind = 5, .points = {{}, {metres(2, 0), kMetre}, {metres(2, 2)}, {metres(-2, 2)}}, .format = 1};
    written.sizes[7] = kMetre / 2;
    if (isStacked) written.terminators |= 0x8000;
    EXPECT_NEAR(convert(written).measurement(), std::numbers::pi / 4, 1e-6);
    ASSERT_EQ(made.size(), 2u);
    const auto& second = *KyDb3PointAngularDimension::cast(made[1]);
    EXPECT_NEAR(second.measurement(), std::numbers::pi * (isStacked ? 0.75 : 0.5), 1e-6);
    // The arc runs at the radius of 2 plus the offset of 1; a stack adds the spacing of 0.5.
    EXPECT_NEAR(second.arcPoint().distanceTo({}), isStacked ? 3.5 : 3.0, 1e-6);
  }
}

TEST_F(V7Dimensions, LabelLinesCountTheirDecimalsByBits) {
  // A single bit gives its position plus one as the number of decimals: 1 gives one, 4 three and
  // 32 six. No bit gives a whole number, and 3, with two bits set, gives four decimals.
  for (const auto& [accuracy, length] :
       {std::pair{1, L"4.2"}, {4, L"4.243"}, {32, L"4.242641"}, {0, L"4"}, {3, L"4.2426"}}) {
    const Dimension label{.kind = 52, .points = {{}, {metres(3, 3)}}, .accuracy = static_cast<std::uint16_t>(accuracy)};
    EXPECT_EQ(convert<KyDbMText>(label).contentsText(), KyString(length) + L"\n45%%d") << accuracy;
  }
}

TEST_F(V7Dimensions, LeaderOfANoteReachesATextInItsLine) {
  struct Case {
    std::uint16_t look;
    double leaderEnd;
  };
  // The text begins at 2 + 0.25 in each case. Only where it stands above the line without a frame
  // does the leader stop at 2 and leave that gap open.
  for (const Case& c : {Case{0x0000, 2.0}, Case{0x0200, 2.25}, Case{0x0002, 2.25}}) {  // above, in the line, framed
    Dimension note{.kind = 53, .points = {{}, {metres(2, 0), 0, 0x0900, 0}}, .look = c.look};
    note.sizes[2] = kMetre / 4;
    note.texts = std::string("there\0", 6);
    EXPECT_NEAR(convert<KyDbLeader>(note).lastVertex().x, c.leaderEnd, 1e-9) << c.look;
    EXPECT_NEAR(KyDbMText::cast(made[1])->location().x, 2.25, 1e-9);
    EXPECT_NEAR(KyDbMText::cast(made[1])->location().y, c.look == 0x0200 ? 0.0 : 0.25025, 1e-9);
  }
  // A leader that runs to the left attaches the right edge of the text, so that the text extends
  // away from the leader and not back over it.
  for (const auto& [end, attachment] : {std::pair{metres(2, -2), TextAttachment::MiddleLeft},
                                        {metres(-2, -2), TextAttachment::MiddleRight},
                                        {metres(-2, 2), TextAttachment::MiddleRight}}) {
    Dimension note{.kind = 53, .points = {{}, {end, 0, 0x0900, 0}}, .look = 0x0200};
    note.texts = std::string("there\0", 6);
    (void)convert<KyDbLeader>(note);
    EXPECT_EQ(KyDbMText::cast(made[1])->attachment(), attachment) << end.x << ' ' << end.y;
    // The text reads to the right even then. The limit lies just below cos 45 degrees, 0.707, so a
    // text along these slanted leaders passes.
    EXPECT_GT(KyDbMText::cast(made[1])->direction().x, 0.7);
  }
}
