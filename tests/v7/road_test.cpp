// A drawing with every kind of entity on the whole road into a design file and back, and once more from there: it must
// look the same, whatever its units are and wherever it lies.
#include <algorithm>

#include "tests/support/geometry.h"
#include "tests/support/rich_drawing.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/v7_export.h"
#include "v7/element/factories.h"
#include "v7/geometry/line_string.h"

namespace {

// Holds what the tests below need to compare elements of two files that number their colours and
// levels differently.
class V7Road : public V7Export {
 protected:
  // Gives the elements in the order of the model, leaving out level 0 and types that aren't drawn,
  // so that the same index in two files can stand for the same element. The pointers belong to the
  // file and end with it.
  static std::vector<const MsV7GrElement*> drawnBy(MsV7Database& file) {
    std::vector<const MsV7GrElement*> found;
    for (std::size_t i = 0; i < file.model().getElementCount(); ++i) {
      const MsV7GrElement* element = MsV7GrElement::cast(file.model().getElementAt(i));
      if (element && element->getLevel() != 0 && v7::is(element->getType(), MsElementTrait::Drawn))
        found.push_back(element);
    }
    return found;
  }
  // Compares by red, green and blue, as an element stores an index that means something just in
  // the table of its own file.
  static std::array<int, 3> colorOf(const MsV7GrElement& element, MsV7Database& file) {
    const MsRgb color = file.getColorTable()->getColors()[element.getColor()];
    return {color.red, color.green, color.blue};
  }
  // Looks the number up among the levels of the file, and gives an empty name when no level has
  // it.
  static KyString levelOf(const MsV7GrElement& element, const MsV7Database& file) {
    for (std::uint32_t i = 0; i < file.getLevelCount(); ++i) {
      if (file.getLevel(i)->getLevelCode() == element.getLevel()) return file.getLevel(i)->getLevelName();
    }
    return {};
  }
};

}  // namespace

// Each case makes two trips: source to returned, and returned to again. The first may change a few
// kinds of entity, the second none.
TEST_F(V7Road, EveryKindLooksTheSameInEveryUnitAndPlace) {
  const struct {
    const char* what;
    int lunits, insunits;
    KyGeMatrix3d place{};
    // An inch comes back as 0.0254 of the metres that the returned drawing is in, so the source is
    // scaled by that before it is compared.
    double scale = 1.0;  // of the drawing that comes back
  } cases[] = {
      {"metres", 2, 6},
      {"feet and inches", 4, 1, {}, 0.0254},
      {"far from the origin", 2, 6, KyGeMatrix3d::translation({150000, 180000, 0})},
      {"tilted", 2, 6, KyGeMatrix3d::rotation(1.0, KyGeVector3d{1, 2, 3}.normal(), {4, 5, 6})},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    Drawing source, returned, again;
    ASSERT_EQ(source.database.setLunits(one.lunits), Status::Ok);
    ASSERT_EQ(source.database.setInsunits(one.insunits), Status::Ok);
    const std::vector<std::string> kinds = fillWithEveryKind(source, one.place);
    // A point of the returned drawing went through place and then through the scale. The inverse
    // of both leads back to the cell of the grid where fillWithEveryKind() put its entity, and so
    // to the name of its kind.
    const KyGeMatrix3d toCells = (KyGeMatrix3d::scaling(one.scale) * one.place).inverse();
    ASSERT_EQ(takeOverTheRoad(source, returned), Status::Ok);
    ASSERT_EQ(takeOverTheRoad(returned, again), Status::Ok);
    const ShownDrawing before(source.database, {}, one.scale), after(returned.database), last(again.database);
    ASSERT_FALSE(before.isEmpty());
    // These change in such a file, to areas of one colour; faces are left out.
    const std::set<std::string> changed{"a gradient", "KyDbFace", "a mask between a line and a circle"};
    // Reports what part shows and whole doesn't. It stops at the first such place, since one lost
    // entity may lack many lines.
    const auto expectPart = [&](const ShownDrawing& part, const ShownDrawing& whole, bool isFirst) {
      for (const auto& [at, what] : part.missingFrom(whole)) {
        const std::string kind = richKindAt(kinds, KyGePoint3d(at).transformBy(toCells));
        if (isFirst && changed.contains(kind)) continue;
        ADD_FAILURE() << kind << " lacks " << what << " at " << at.x << " " << at.y << " " << at.z;
        break;
      }
    };
    // The first trip is checked in one direction, for things lost. The second is checked in both,
    // so it may neither lose nor add anything.
    expectPart(before, after, true);
    expectPart(after, last, false);
    expectPart(last, after, false);
  }
}

// A terrain in steps of 1 cm, in which an even slope isn't quite even, imported and exported over itself: line strings,
// those that go on in a further one, and outlines.
TEST_F(V7Road, TheLinesOfATerrainReturnPointForPoint) {
  using Points = std::vector<KyGePoint3d>;
  // Turns each drawn element into one list of points, so that a chain compares as a single long
  // line.
  const auto linesIn = [](MsV7Database& file) {
    std::vector<Points> lines;
    for (const MsV7GrElement* element : drawnBy(file)) {
      Points& line = lines.emplace_back();
      const bool isChain = element->getType() == v7::type::kComplexChain;
      // An element that is no chain is treated as a chain of one part, itself.
      for (std::size_t i = 0; i < (isChain ? element->getChildCount() : 1); ++i) {
        // A part that is no list of 3D points adds nothing. Its element still leaves an entry, so
        // a wrong type shows as a line that is too short or empty.
        const auto* part = dynamic_cast<const MsV7PointList<KyGePoint3d>*>(isChain ? element->getChild(i) : element);
        // The end of one part of a chain is the start of the next, so a point equal to the one
        // before it is taken once.
        for (const KyGePoint3d& point : part ? part->points() : PooledVector<KyGePoint3d>())
          if (line.empty() || line.back() != point) line.push_back(point);
      }
    }
    return lines;
  };
  // With 100 cm to the metre and one unit of resolution to the cm, the whole numbers below are
  // exact positions in the file.
  V7Design terrain(true, {"m", "cm", 100, 1});
  std::vector<Points> expected;
  for (const int count : {2, 3, 20, 65, 101}) {
    // A slope of 0.031 rises 21.7 in each step of 700. Rounded, the heights are 10459, 10480 and
    // 10502, so the steps are 22, 21 and 22. Thinning that took this for an even slope would drop
    // points.
    for (const double slope : {0.0, 0.031, 0.31}) {
      Points& line = expected.emplace_back();
      for (int i = 0; i < count; ++i) line.push_back({i * 700.0, i * i * 3.0, std::round(10437 + i * 700 * slope)});
      terrain.add(v7words::lineString({}, line, true));
      // A line string holds at most 101 points, so just the full ones go on in a further part.
      if (count < 101) continue;
      Points further;
      // For i = 0 the offset is zero, so the further part starts on the last point of the line.
      for (int i = 0; i < count; ++i) further.push_back(line.back() + KyGeVector3d{i * 9.0, i % 2 * 40.0, i % 3 * 1.0});
      terrain.add(
          v7words::complex(12, {}, {v7words::lineString({}, line, true), v7words::lineString({}, further, true)}));
      // This may move the contents of expected, after which line refers to nothing. That is why
      // the next statement goes through expected.back().
      expected.push_back(line);
      // Leaves out the shared point, which gives 101 + 100 = 201 points for the chain.
      expected.back().insert(expected.back().end(), further.begin() + 1, further.end());
    }
  }
  Points& outline = expected.emplace_back();
  // The first 99 points lie on one straight line from (0, 0) to (68600, 29400), and the last falls
  // back to y = 0. Even points in the middle of a straight side have to return.
  for (int i = 0; i < 100; ++i) outline.push_back({i * 700.0, i % 99 * 300.0, 10437});
  outline.push_back(outline[0]);
  terrain.add(v7words::shape({}, outline, true));
  terrain.save(target());
  // The export replaces the very file that was imported, so the second trip starts from the result
  // of the first. Errors that grow with each trip would show here.
  for (int trip = 0; trip < 2; ++trip) {
    Drawing site;
    ASSERT_EQ(importFile(target(), site), Status::Ok);
    ASSERT_EQ(DGNExport(target().c_str(), {}, &site.database, nullptr, false), Status::Ok);
    ASSERT_EQ(readDesign(target()), Status::Ok);
    EXPECT_EQ(linesIn(*design), expected);
  }
}

// Elements of other programs, through a drawing into a new design file.
TEST_F(V7Road, ElementsKeepTheirLooksAndPlaceOnTheWayThroughADrawing) {
  using namespace v7words;
  const struct {
    V7Design::Units units;
    // 1000 mm with 10 units each make 1/10000 m; a thousandth of an inch is 0.0254e-3 m.
    double metres;  // in one UOR
  } cases[] = {{{"m", "mm", 1000, 10}, 1e-4}, {{"ft", "in", 12, 1000}, 0.0254e-3}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.units.master);
    V7Design source(false, one.units);
    for (int style = 0; style < 8; ++style) {
      // The eight styles run through levels 1 to 50, colours 1 to 36 and weights 0 to 7, so that a
      // mix-up of two elements shows in several values.
      const Header header{.level = 1 + style * 7, .color = 1 + style * 5, .weight = style, .style = style};
      const KyGePoint3d at{100000.0 * style, 50000, 0}, bend = at + KyGeVector3d{5000, 100, 0},
                                                        end = at + KyGeVector3d{9000, 7000, 0};
      source.add(line(header, at, end)).add(lineString(header, {at, bend, end})).add(shape(header, {at, bend, end}));
      source.add(arc(header, at, 8000, 30, 350)).add(ellipse(header, at, 8000, 8000));
      source.add(text(header, at, 3000, "Room 7"));
    }
    Drawing between;
    ASSERT_EQ(import(source, between), Status::Ok);
    MsDgnExportOptions keepLines;
    // Keeps lines as lines. With the default options they are written as line strings, and the
    // types below would differ.
    keepLines.optionByte = 1;
    ASSERT_EQ(DGNExport(target().c_str(), keepLines, &between.database, nullptr, false), Status::Ok);
    MsV7Database before, after;
    ASSERT_EQ(before.readFile(path(L"design.dgn")), Status::Ok);
    ASSERT_EQ(after.readFile(target()), Status::Ok);
    const std::vector<const MsV7GrElement*> old = drawnBy(before), now = drawnBy(after);
    // Eight styles with six elements each. This also makes sure that drawnBy() leaves out none of
    // them.
    ASSERT_EQ(old.size(), 48u);
    ASSERT_EQ(now.size(), old.size());
    // The new file has a resolution of its own, so both ranges are brought to metres before they
    // are compared.
    const double metresNow = 1 / after.model().getSettings()->getUorPerStorage();
    for (std::size_t i = 0; i < old.size(); ++i) {
      SCOPED_TRACE(i);
      EXPECT_EQ(now[i]->getType(), old[i]->getType());
      EXPECT_EQ(colorOf(*now[i], after), colorOf(*old[i], before));
      EXPECT_EQ(now[i]->getWeight(), old[i]->getWeight());
      EXPECT_EQ(now[i]->getLineStyle(), old[i]->getLineStyle());
      EXPECT_EQ(levelOf(*now[i], after), levelOf(*old[i], before));
      const KyGeVector3d low = now[i]->getRangeLow().toVector() * metresNow;
      // The tolerance is two units of the coarser source, which has 1e-4 m in one.
      EXPECT_NEAR(low.x, old[i]->getRangeLow().x * one.metres, 2e-4);
      EXPECT_NEAR(low.y, old[i]->getRangeLow().y * one.metres, 2e-4);
    }
  }
}
