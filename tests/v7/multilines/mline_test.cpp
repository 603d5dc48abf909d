/*
 * Writes multilines word by word and follows them into a drawing, back into a design, or both
 * ways. MLineWords turns a few settings into the words of an element, so a test names only what
 * differs from a plain multiline of three lines. The tests on V7MLine convert single elements,
 * some of them made from multilines of a source drawing, while those on V7MLineStyles put designs
 * through import and export and look at the styles that come out. In the words written here, 1000
 * units make one drawing unit.
 */
#include "v7/multilines/mline.h"

#include <numbers>
#include <set>

#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/services.h"
#include "tests/support/geometry.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_conversion.h"
#include "tests/support/v7_export.h"

namespace {

using v7words::join;
using v7words::plainInteger;
using v7words::Words;

constexpr double kRightAngle = std::numbers::pi / 2;

// The words of a multiline as other programs write it.
struct MLineWords {
  struct Profile {
    int offset;
    // The line style is in the low bits of looks and the colour in the high byte; flag 0x1 makes
    // the style count and 0x4 the colour. So 0x0503 with 0x5 is a line of style 3 and colour 5,
    // and without flags neither matters.
    std::uint16_t looks = 0, flags = 0;  // line style, weight and colour; what of them counts
  };
  // lines is a mask with bit 0 for the first line, so 0x2 cuts the second and 0xFFFF all of them.
  // Flag 0x8000 lets the gap reach back to the start of the segment.
  struct Gap {
    std::uint16_t lines, flags;
    int offset, length;
  };
  v7words::Header header{.color = 3};
  double startAngle = kRightAngle, endAngle = kRightAngle;
  // The colour is the low byte and the flag 0x02 in the high byte: 0x0205 is filled with colour 5.
  std::uint16_t fill = 0;  // colour, and the flag that it is filled
  std::uint16_t startCap = 0, endCap = 0, joints = 0;
  std::vector<Profile> profiles{{1000}, {0}, {-1000}};
  std::vector<KyGePoint3d> vertices{{0, 0, 0}, {10000, 0, 0}};
  std::vector<Gap> gaps{};  // all on the first segment
  std::vector<Words> patterns{};
  KyGeVector3d normal = KyGeVector3d::kUnitZ;

  // The conversion is implicit, so that a multiline can stand wherever words are expected. The
  // counts come from the vectors themselves and always match what follows them.
  operator Words() const {
    // Parts of the normal are stored as fractions of the largest 32-bit integer: 1 becomes
    // 2147483647, and 0.6 becomes 1288490188. They must lie between -1 and 1, or the cast
    // overflows.
    const auto scaled = [](double part) { return plainInteger(static_cast<int>(part * 2147483647.0)); };
    // Two counts share a word, so each must stay below 256; a larger low one would spill into the
    // high byte.
    auto pair = [](std::size_t low, std::size_t high) { return static_cast<std::uint16_t>(low | high << 8); };
    Words body = join({v7words::vax(startAngle),
                       v7words::vax(endAngle),
                       {0, pair(2, profiles.size()), pair(vertices.size(), patterns.size()),
                        pair(gaps.size(), fill & 0xFF), static_cast<std::uint16_t>(fill >> 8)},
                       Words(5, 0),
                       {0, startCap, 0, endCap, 0, joints},
                       Words(4, 0),
                       scaled(normal.x),
                       scaled(normal.y),
                       scaled(normal.z),
                       plainInteger(0)});
    for (const Profile& profile : profiles)
      body = join({body, plainInteger(profile.offset), {profile.looks, profile.flags}});
    // Coordinates are cut to whole units. The last word of a vertex holds the number of its gaps
    // in the low byte and the index of its first gap in the high byte. With two gaps, the first
    // vertex has 2 from index 0 on, and the others have none, from index 2 on.
    for (std::size_t i = 0; i < vertices.size(); ++i) {
      const KyGePoint3d& point = vertices[i];
      body = join({body,
                   plainInteger(int(point.x)),
                   plainInteger(int(point.y)),
                   plainInteger(int(point.z)),
                   {0, pair(i == 0 ? gaps.size() : 0, i == 0 ? 0 : gaps.size())}});
    }
    for (const Gap& gap : gaps)
      body = join({body, {gap.lines, gap.flags}, plainInteger(gap.offset), plainInteger(gap.length)});
    for (const Words& pattern : patterns) body = join({body, pattern});
    return v7words::element(36, header, body);
  }
};

// The words of one pattern between two lines, which are counted from 0. The flags say which fields
// follow, so both must be changed together: 0x1 goes with a spacing alone, 0x21 with a spacing and
// the name of a cell.
Words pattern(std::uint8_t firstLine, std::uint8_t secondLine, std::uint32_t flags, const Words& fields) {
  const Words data = join({plainInteger(flags), fields});
  // The size counts the whole pattern, including the two words in front of the data, as the next
  // pattern starts right after it.
  return join(
      {{static_cast<std::uint16_t>(data.size() + 2), static_cast<std::uint16_t>(secondLine | firstLine << 8)}, data});
}

class V7MLine : public V7Conversion {
 protected:
  // The dictionary takes over the style, so the id can only be taken from what setAt returns. An
  // ASSERT inside the callback leaves just the callback; the style is stored all the same.
  KyDbObjectId addStyle(const KyString& name, const std::function<void(KyDbMlineStyle&)>& fill) {
    KyDbOpened<KyDbDictionary> styles(m_source.database.mlineStyleDictionaryId(), OpenMode::Write);
    auto style = std::make_unique<KyDbMlineStyle>();
    style->setName(name);
    fill(*style);
    return styles->setAt(name, std::move(style))->objectId();
  }
  // Colour, weight and linetype are set outright, so that nothing of the multiline depends on its
  // layer.
  KyDbMline mlineOf(KyDbObjectId style) {
    KyDbMline mline;
    mline.setStyle(style);
    EXPECT_EQ(mline.setColorIndex(3), Status::Ok);
    EXPECT_EQ(mline.setLineWeight(25), Status::Ok);
    EXPECT_EQ(mline.setLinetype(continuous()), Status::Ok);
    return mline;
  }
  KyDbObjectId continuous() {
    KyDbObjectId id;
    EXPECT_EQ(
        kydbPeek<KyDbSymbolTable>(m_source.database.symbolTableId(SymbolTable::Linetype))->getAt(L"Continuous", id),
        Status::Ok);
    return id;
  }
  std::vector<double> offsetsOf(const KyDbMline& mline) {
    std::vector<double> offsets;
    KyDbMlineParameters parameters;
    EXPECT_EQ(mline.getParametersAt(0, parameters), Status::Ok);
    for (const std::vector<double>& line : parameters) offsets.push_back(line.front());
    return offsets;
  }
  // Styles and linetypes of the source multilines live here, and the multilines know them only by
  // id. Ids from another drawing would not do.
  Drawing m_source;
};

// Compares what the two multilines draw, not how they store it, so scale, justification or the
// split into segments may differ. The order of the lines is free, but their direction is not:
// start must meet start.
void expectSameLines(const KyDbMline& before, const KyDbMline& after) {
  const auto shown = [](const KyDbMline& mline) {
    std::vector<std::unique_ptr<KyDbObject>> parts;
    EXPECT_EQ(mline.explode(parts), Status::Ok);
    std::vector<std::array<KyGePoint3d, 2>> lines;
    for (const auto& part : parts) {
      // The cast is unchecked, so both multilines must explode into lines and nothing else.
      const auto& line = static_cast<const KyDbLine&>(*part);
      // Specks up to 0.01 long are dropped on both sides, or rounding to whole units could make
      // the counts differ.
      if (line.startPoint().distanceTo(line.endPoint()) > 0.01) lines.push_back({line.startPoint(), line.endPoint()});
    }
    return lines;
  };
  const auto expected = shown(before), found = shown(after);
  EXPECT_EQ(found.size(), expected.size());
  for (const auto& line : expected) {
    EXPECT_TRUE(std::ranges::any_of(found,
                                    [&](const auto& other) {
                                      return isNear(other[0], line[0], 3 * kOneUnit) &&
                                             isNear(other[1], line[1], 3 * kOneUnit);
                                    }))
        << line[0].x << " " << line[0].y << " to " << line[1].x << " " << line[1].y;
  }
}

// Several multilines in one design.
class V7MLineStyles : public V7Export {
 protected:
  // Returns one style for each multiline, in the order of the entities, so that tests can match
  // them by index. The pointers lead into the drawing of the fixture and are of use only while it
  // keeps these styles. All entities must be multilines, as the cast is not checked.
  std::vector<const KyDbMlineStyle*> stylesOf(const std::vector<Words>& mlines) {
    V7Design design(false, {.uorPerSub = 1});
    for (const Words& mline : mlines) design.add(mline);
    EXPECT_EQ(import(design), Status::Ok);
    std::vector<const KyDbMlineStyle*> styles;
    for (const KyDbEntity* entity : entities()) {
      styles.push_back(kydbPeek<KyDbMlineStyle>(static_cast<const KyDbMline&>(*entity).style()));
    }
    EXPECT_EQ(styles.size(), mlines.size());
    return styles;
  }

  // Design, drawing, design. One with heights is a 3D design.
  void passThrough(double height) {
    const MLineWords words{.startAngle = 1.0,
                           .fill = 0x0205,
                           .startCap = 0x20,
                           .endCap = 0x18,
                           .joints = 0x20,
                           .profiles = {{1000, 0x0500, 0x4}, {0}, {-500}},
                           .vertices = {{0, 0, height}, {20000, 0, height}, {20000, 30000, height}},
                           .gaps = {{0x2, 0, 3000, 1000}}};
    ASSERT_EQ(import(V7Design(height > 0.0, {.uorPerSub = 1}).add(words)), Status::Ok);
    ASSERT_EQ(exportDrawing(), Status::Ok);
    EXPECT_EQ(design->is3D(), height > 0.0);
    const auto& mline = only<MsV7MLine>(v7::type::kMLine);
    const MsV7MLineLook& look = mline.getLook();
    EXPECT_NEAR(look.startAngle, 1.0, 1e-9);
    EXPECT_TRUE(look.isFilled);
    EXPECT_EQ(look.startCap.flags, 0x20);
    EXPECT_EQ(look.endCap.flags, 0x18);
    EXPECT_EQ(look.joints.flags, 0x20);
    // The exported design has a resolution of its own, while the words had 1000 units to the
    // drawing unit. Were it 10000, the scale would be 10 and an offset of 1000 would have to come
    // back as 10000.
    const double scale = design->model().getSettings()->getUorPerStorage() / 1000.0;
    ASSERT_EQ(mline.getProfileCount(), 3u);
    EXPECT_NEAR(look.profiles[0].offset, 1000 * scale, 1);
    EXPECT_NEAR(look.profiles[2].offset, -500 * scale, 1);
    ASSERT_EQ(mline.getVertexCount(), 3u);
    EXPECT_TRUE(isNear(mline.getVertices()[2].point, {20000 * scale, 30000 * scale, height * scale}, 1));
    // The only gap belongs to the segment that starts at the first vertex, so it has to be found
    // there again.
    ASSERT_EQ(mline.getVertices()[0].breaks.size(), 1u);
    EXPECT_NEAR(mline.getVertices()[0].breaks[0].offset, 3000 * scale, 1);
  }
};

}  // namespace

// Both lines lie off the vertices on the same side, and the run turns back sharply, so the
// vertices alone do not give the range. The outer lines, 2000 to the left of each segment, meet at
// about x = 12325, y = -2000, well beyond the vertex at 10000.
TEST_F(V7MLine, LiesWithinItsRangeWhereAllLinesAreOnOneSide) {
  const MLineWords back{.profiles = {{2000}, {1000}}, .vertices = {{10000, 0, 0}, {0, 0, 0}, {9000, -3000, 0}}};
  const std::unique_ptr<MsV7Element> element = elementOf(back);
  ASSERT_TRUE(element);
  element->computeRange();
  KyGePoint3d joint;
  ASSERT_TRUE(static_cast<MsV7MLine&>(*element).getJointPoint(0, 1, joint));
  // The joint must lie within the range in x, and in y the full offset must fit on either side of
  // the first segment.
  for (const auto& [low, value, high] : {std::tuple{element->getRangeLow().x, joint.x, element->getRangeHigh().x},
                                         {element->getRangeLow().y, -2000.0, element->getRangeHigh().y},
                                         {element->getRangeLow().y, 2000.0, element->getRangeHigh().y}}) {
    EXPECT_LE(low, value);
    EXPECT_GE(high, value);
  }
}

// The words hold what is easily lost: a gap through all lines, one that reaches to the start, a
// line without flags and a vertex below zero. The estimate has to be the exact number of words.
TEST_F(V7MLine, ComesBackWordForWord) {
  const Words words = MLineWords{.startAngle = 1.0,
                                 .fill = 0x0205,
                                 .startCap = 0x20,
                                 .endCap = 0x18,
                                 .joints = 0x20,
                                 .profiles = {{500, 0x0713, 0x05}, {-500}},
                                 .vertices = {{0, 0, 0}, {9000, 10, 0}, {9000, 5000, -7}},
                                 .gaps = {{0xFFFF, 0, 100, 50}, {0x2, 0x8000, 0, 300}}};
  std::unique_ptr<MsV7Element> element = elementOf(words);
  ASSERT_TRUE(element);
  EXPECT_EQ(writeWords(*element), words);
  EXPECT_EQ(element->estimateWords(), words.size());

  MLineWords patterned;
  patterned.patterns = {pattern(0, 1, 0x1, v7words::vax(500))};
  element = elementOf(patterned);
  ASSERT_TRUE(element);
  patterned.patterns.clear();  // they are never written, and a count must not promise them
  EXPECT_EQ(writeWords(*element), Words(patterned));
}

TEST_F(V7MLine, MultilinesOfADrawingComeBackInAnyPlane) {
  const KyDbObjectId id = addStyle(L"Wall", [&](KyDbMlineStyle& style) {
    // Three lines with a scale of 2 and the vertices on the top line: neither the offsets of the
    // style nor the vertices alone tell where the lines lie.
    for (double offset : {0.5, 0.0, -0.5}) {
      ASSERT_EQ(style.addElement(offset, KyCmColor::fromIndex(offset > 0 ? 1 : 7), continuous()), Status::Ok);
    }
    style.setStartAngle(1.0);
    style.setStartSquareCap(true);
    style.setEndRoundCap(true);
    style.setShowMiters(true);
    style.setFilled(true);
    style.setFillColor(KyCmColor::fromIndex(4));
  });
  for (bool is3D : {false, true}) {
    // The origin is away from zero, so that a shift applied in only one direction moves the
    // vertices and fails the test.
    useFile(is3D, {700, -30, is3D ? 1000.0 : 0.0});
    for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, KyGeVector3d{0.6, 0, 0.8}}) {
      // A 2D file can hold a plane that faces up or down, but not a slope.
      if (!is3D && normal.x != 0.0) continue;
      const KyGeMatrix3d plane = KyGeMatrix3d::planeToWorld(normal);
      KyDbMline source = mlineOf(id);
      source.setNormal(normal);
      source.setScale(2.0);
      source.setJustification(MlineJustification::Top);
      // The points are given in the plane and turned into the world, so the same corner is tested
      // for each normal.
      for (KyGePoint3d point : {KyGePoint3d{1, 1, 0}, {11, 1, 0}, {11, 21, 0}})
        source.appendSeg(point.transformBy(plane));

      auto mline = imported<KyDbMline>(*reread(*exported(source)));
      ASSERT_EQ(mline->numVertices(), 3);
      for (int i = 0; i < 3; ++i) EXPECT_TRUE(isNear(mline->vertexAt(i), source.vertexAt(i), kOneUnit));
      EXPECT_TRUE(isNear(mline->normal(), normal, 1e-6));
      KyDbMlineParameters expected, found;
      for (int i = 0; i < 3; ++i) {
        ASSERT_EQ(source.getParametersAt(i, expected), Status::Ok);
        ASSERT_EQ(mline->getParametersAt(i, found), Status::Ok);
        ASSERT_EQ(found.size(), 3u);
        // The first parameter of a line is its distance from the vertex along the miter. Comparing
        // it tests scale, justification and offsets together, whichever of them carries the
        // distance after the return.
        for (int line = 0; line < 3; ++line) EXPECT_NEAR(found[line][0], expected[line][0], 2 * kOneUnit);
      }
      const auto* style = kydbPeek<KyDbMlineStyle>(mline->style());
      EXPECT_NEAR(style->startAngle(), 1.0, 1e-9);
      EXPECT_TRUE(style->startSquareCap() && style->endRoundCap() && style->showMiters() && style->filled());
      EXPECT_FALSE(style->startRoundCap() || style->endSquareCap() || style->startInnerArcs());
      EXPECT_EQ(style->fillColor().colorIndex(), 4);
    }
  }
}

TEST_F(V7MLine, GapsComeBackWhereTheyWere) {
  const KyDbObjectId id = addStyle(L"Two", [&](KyDbMlineStyle& style) {
    for (double offset : {1.0, -1.0}) ASSERT_EQ(style.addElement(offset, KyCmColor(), continuous()), Status::Ok);
  });
  KyDbMline source = mlineOf(id);
  source.setJustification(MlineJustification::Zero);
  for (const KyGePoint3d& point : {KyGePoint3d{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}) source.appendSeg(point);
  // Gaps in the middle; from the start; to the end, which for the outer line of the corner lies beyond the vertex.
  const KyDbMlineParameters corners[] = {{{1, 0, 2, 3.5}, {-1, 4}},
                                         {{std::sqrt(2.0), 0, 3}, {-std::sqrt(2.0), 0}},
                                         {{std::sqrt(2.0)}, {-std::sqrt(2.0), 1, 2, 4, 5}}};
  for (int i = 0; i < 3; ++i) ASSERT_EQ(source.setParametersAt(i, corners[i]), Status::Ok);

  expectSameLines(source, *imported<KyDbMline>(*reread(*exported(source))));
}

// They return open, with the same lines and joints.
TEST_F(V7MLine, ClosedOnesMeetInTheCornerWhereTheyBegin) {
  // The offsets differ in size, so that lines which change sides are noticed.
  const KyDbObjectId id = addStyle(L"Two", [&](KyDbMlineStyle& style) {
    for (double offset : {1.0, -0.5}) ASSERT_EQ(style.addElement(offset, KyCmColor(), continuous()), Status::Ok);
    style.setShowMiters(true);
    style.setStartRoundCap(true);
    // The caps are there to be left out: a closed multiline shows none, and if the open one came
    // back with its square cap, it would have a line too many.
    style.setEndSquareCap(true);
  });
  KyDbMline source = mlineOf(id);
  source.setClosedMline(true);
  for (const KyGePoint3d& point : {KyGePoint3d{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}) source.appendSeg(point);
  // Turning the normal over swaps left and right, so the lines change sides of the same three
  // vertices.
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}}) {
    source.setNormal(normal);
    expectSameLines(source, *imported<KyDbMline>(*reread(*exported(source))));
  }
}

TEST_F(V7MLineStyles, AreCalledByTheirLookInEveryDrawing) {
  // Each call uses a new drawing, so equal names can only come from the look itself and not from a
  // style that was there before.
  const auto nameOf = [&](int width) {
    const MLineWords wall{.profiles = {{width}, {0, 0x0503, 0x5}}};
    Drawing made;
    EXPECT_EQ(import(V7Design(false, {.uorPerSub = 1}).add(wall), made), Status::Ok);
    const auto& mline = onlyOf<KyDbMline>(entitiesOf(made.database.modelSpaceId()));
    return kydbPeek<KyDbMlineStyle>(mline.style())->name();
  };
  EXPECT_EQ(nameOf(360), nameOf(360));
  EXPECT_NE(nameOf(360), nameOf(120));
}

TEST_F(V7MLineStyles, AreSharedByDesignsThatComeIntoOneDrawing) {
  const auto importAgain = [&] {
    const MLineWords wall{.profiles = {{360}, {0, 0x0503, 0x5}}};
    MsDgnImportOptions options;
    // Lets the import go into a drawing that already has content, so the second run meets the
    // style of the first.
    options.drawingUse = MsDgnImportOptions::kIntoUsedDrawing;
    EXPECT_EQ(import(V7Design(false, {.uorPerSub = 1}).add(wall), drawing, options), Status::Ok);
    // New entities come at the end, so the last one is the multiline just imported.
    return KyDbMline::cast(entities().back())->style();
  };
  const KyDbObjectId wall = importAgain();
  EXPECT_EQ(importAgain(), wall);
  const KyCmColor red = KyCmColor::fromIndex(1);  // the user adds a line to the style
  ASSERT_EQ(Drawing::write<KyDbMlineStyle>(wall)->addElement(0.1, red, drawing.database.continuousLinetypeId()),
            Status::Ok);
  // The style still has its name but no longer its look, and the multiline must not take on the
  // line that was added. It needs a style of its own.
  EXPECT_NE(importAgain(), wall);
}

TEST_F(V7MLineStyles, KeepTheDashesOfEachLine) {
  // DGN2 and HIDDEN below have the same dashes but become 2 and 3, so the dashes alone cannot
  // decide the number.
  const KyDbObjectId byLayer = drawing.database.byLayerLinetypeId(), standard = addLinetype(drawing, L"DGN2", {1, -1});
  const auto layer = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Walls")->objectId();
  ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(layer)->setLinetype(standard), Status::Ok);
  // Linetypes and the line style expected for each. ByLayer stands for 2 because the multiline
  // lies on the layer Walls, whose linetype is DGN2.
  const std::pair<KyDbObjectId, int> cases[] = {{drawing.database.continuousLinetypeId(), 0},
                                                {standard, 2},
                                                {byLayer, 2},
                                                {addLinetype(drawing, L"DOT", {0, -1}), 1},
                                                {addLinetype(drawing, L"HIDDEN", {1, -1}), 3},
                                                {addLinetype(drawing, L"CENTER", {2, -1, 1, -1}), 4},
                                                {addLinetype(drawing, L"DIVIDE", {2, -1, 0, -1, 0, -1}), 6}};
  KyDbObjectId id;
  {
    // The braces end the write access to the dictionary before the multiline that uses the style
    // is added and the drawing exported.
    const KyDbOpened<KyDbDictionary> styles(drawing.database.mlineStyleDictionaryId(), OpenMode::Write);
    auto style = std::make_unique<KyDbMlineStyle>();
    style->setName(L"Wall");
    // The offsets fall from 8 to 2 in the order of the cases, so the lines of the style keep that
    // order and can be compared by index.
    for (double offset = 9; const auto& [linetype, number] : cases) {
      ASSERT_EQ(style->addElement(--offset, KyCmColor(), linetype), Status::Ok);
    }
    id = styles->setAt(L"Wall", std::move(style))->objectId();
  }
  auto mline = std::make_unique<KyDbMline>();
  mline->setStyle(id);
  ASSERT_EQ(mline->setLayer(layer), Status::Ok);
  for (double x : {0, 10}) mline->appendSeg({x, 0, 0});
  drawing.add(std::move(mline));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const std::vector<MsV7MLineProfile>& lines = only<MsV7MLine>(v7::type::kMLine).getLook().profiles;
  ASSERT_EQ(lines.size(), std::size(cases));
  for (std::size_t i = 0; i < lines.size(); ++i) {
    EXPECT_TRUE(lines[i].symbology.has(MsV7MLineSymbology::kLineStyle));
    EXPECT_EQ(lines[i].symbology.lineStyle, cases[i].second) << i;
  }
}

// Only the second multiline looks like the first, as it differs just in its vertices. Each of the
// others changes one thing that shows, even the colour in the header, so eleven multilines need
// ten styles.
TEST_F(V7MLineStyles, AreSharedByMultilinesThatLookAlike) {
  const std::vector<Words> mlines{
      MLineWords(),
      MLineWords{.vertices = {{5, 5, 0}, {70, 7, 0}}},
      MLineWords{.header = {.color = 4}},
      MLineWords{.endAngle = 1.0},
      MLineWords{.fill = 0x0201},
      MLineWords{.fill = 0x0202},
      MLineWords{.startCap = 0x20},
      MLineWords{.joints = 0x20},
      MLineWords{.profiles = {{1000}, {10}, {-1000}}},
      MLineWords{.profiles = {{1000}, {0, 0x0002, 0x1}, {-1000}}},  // a dashed line
      MLineWords{.profiles = {{1000}, {0, 0x0500, 0x4}, {-1000}}},  // one of another colour
  };
  const std::vector<const KyDbMlineStyle*> styles = stylesOf(mlines);
  EXPECT_EQ(styles[0]->description(), L"Unfilled-SNInArc-SNOutArc-SNLine-ENInArc-ENOutArc-ENLine-Hline-3");
  EXPECT_EQ(styles[1], styles[0]);
  EXPECT_EQ(std::set(styles.begin(), styles.end()).size(), mlines.size() - 1);
}

// Colour 0 with flag 0x4 is a colour of the line's own, not the lack of one. The outer lines have
// no flag and take colour 3 from the header.
TEST_F(V7MLineStyles, AWhiteLineInARedMultilineStaysWhite) {
  const MLineWords mline{.profiles = {{1000}, {0, 0x0000, 0x4}, {-1000}}};
  ASSERT_EQ(import(V7Design(false, {.uorPerSub = 1}).add(mline)), Status::Ok);
  std::vector<std::unique_ptr<KyDbObject>> lines;
  ASSERT_EQ(onlyOf<KyDbMline>(entities()).explode(lines), Status::Ok);
  std::vector<int> colors;
  for (const auto& line : lines) colors.push_back(static_cast<const KyDbLine&>(*line).color().colorIndex());
  constexpr int kRed = 3, kOfWhiteLayer = 256;
  EXPECT_EQ(colors, (std::vector{kRed, kOfWhiteLayer, kRed}));
}

TEST_F(V7MLineStyles, PassThroughADrawing) { passThrough(0); }
TEST_F(V7MLineStyles, PassThroughADrawingWithHeights) { passThrough(5000); }

// Angles are first brought between 0 and 180 degrees by half turns, then kept between 15 and 165:
// 200 becomes 20, -30 becomes 150, and 10 becomes 15. 180 counts as the upper end and gives 165,
// not 15 as 0 does.
TEST_F(V7MLineStyles, HaveCapAnglesThatTheHostCanDraw) {
  const std::pair<double, double> cases[] = {{90, 90},   {10, 15}, {170, 165}, {200, 20},
                                             {-30, 150}, {0, 15},  {180, 165}};
  std::vector<Words> mlines;
  for (const auto& [angle, expected] : cases) {
    // Each angle comes twice, so that case i has the styles 2i and 2i + 1. The two must be one
    // style, also where the angle was changed on the way.
    mlines.insert(mlines.end(), 2, MLineWords{.startAngle = angle * kDegree, .endAngle = angle * kDegree});
  }
  const std::vector<const KyDbMlineStyle*> styles = stylesOf(mlines);
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    EXPECT_NEAR(styles[2 * i]->startAngle(), cases[i].second * kDegree, 1e-9) << cases[i].first;
    EXPECT_EQ(styles[2 * i + 1], styles[2 * i]);
  }
}

TEST_F(V7MLine, GapsThatCannotBeAreLeftOut) {
  MLineWords words{.profiles = {{1000}, {-1000}}, .gaps = {{0x0000, 0, 10, 10}, {0x0004, 0, 10, 10}}};  // no such lines
  const auto untouched = imported<KyDbMline>(*elementOf(words));
  KyDbMlineParameters parameters;
  ASSERT_EQ(untouched->getParametersAt(0, parameters), Status::Ok);
  // Each line has its distance from the vertex and a start at 0, which means that it is drawn
  // without a gap.
  EXPECT_EQ(parameters, (KyDbMlineParameters{{1, 0}, {-1, 0}}));

  words.gaps = {{0xFFFF, 0, 2000, 500}, {0x0003, 0, 4000, 500}};  // all; of several bits the highest
  ASSERT_EQ(imported<KyDbMline>(*elementOf(words))->getParametersAt(0, parameters), Status::Ok);
  ASSERT_EQ(parameters.size(), 2u);
  EXPECT_EQ(parameters[0].size(), 4u);
  EXPECT_EQ(parameters[1].size(), 6u);
  EXPECT_NEAR(parameters[1][4], 4.0, 1e-9);

  // The gap still ends at offset plus length, 2000 + 500, so the line begins at 2.5 and not at
  // 0.5.
  words.gaps = {{0x2, 0x8000, 2000, 500}};  // from the start, wherever it says that it begins
  ASSERT_EQ(imported<KyDbMline>(*elementOf(words))->getParametersAt(0, parameters), Status::Ok);
  EXPECT_EQ(parameters, (KyDbMlineParameters{{1, 0}, {-1, 2.5}}));

  words.gaps = {{0xFFFF, 0, 2000, 500}, {0x0003, 0, 4000, 500}};
  // The gaps now sit on a segment that has no direction to measure them along.
  words.vertices = {{5, 5, 0}, {5, 5, 0}, {9000, 5, 0}};  // a segment without length
  auto mline = imported<KyDbMline>(*elementOf(words));
  for (int i = 0; i < 3; ++i) {
    ASSERT_EQ(mline->getParametersAt(i, parameters), Status::Ok);
    for (const std::vector<double>& line : parameters) {
      // A division by the length of zero would show here: infinity fails the comparison, and so
      // does a value that is not a number.
      for (double value : line) EXPECT_LT(std::abs(value), 1e6);
    }
  }
}

TEST_F(V7MLine, PatternsLieBetweenTheirOwnLinesAtTheirOwnHeight) {
  useFile(false, {0, 0, 1000});  // a 2D file has no heights
  MLineWords flat;
  flat.patterns = {pattern(0, 1, 0x1, v7words::vax(100))};
  const KyDbObjectIdArray flatIds = importAll(*elementOf(flat));
  ASSERT_EQ(flatIds.length(), 2);
  // The multiline comes first and its hatches after it. Both must stay at 0 and not sink to -1 by
  // the height of the origin.
  EXPECT_EQ(Drawing::read<KyDbMline>(flatIds[0])->vertexAt(0).z, 0.0);
  EXPECT_EQ(Drawing::read<KyDbHatch>(flatIds[1])->elevation(), 0.0);

  useFile(true, {0, 0, 1000});
  const Words spacing = v7words::vax(100);
  MLineWords words{.profiles = {{2000}, {1000}, {-1000}}, .vertices = {{0, 0, 3000}, {10000, 0, 3000}}};
  words.patterns = {pattern(0, 1, 0x21, join({spacing, v7words::radix50("NONE  ")})),  // of a cell that is missing
                    pattern(2, 1, 0x1, spacing), pattern(1, 1, 0x1, spacing), pattern(1, 9, 0x1, spacing)};
  for (const KyGeVector3d& left : {KyGeVector3d{0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0.6, -0.8}}) {
    // The normal is chosen so that positive offsets lie towards left, seen along the X axis. The
    // slopes then test the hatch in planes that stand upright, hang over or face down.
    words.normal = KyGeVector3d(KyGeVector3d::kUnitX).crossProduct(left);
    const KyDbObjectIdArray ids = importAll(*elementOf(words));
    ASSERT_EQ(ids.length(), 3);
    for (int i = 1; i < 3; ++i) {
      auto hatch = Drawing::read<KyDbHatch>(ids[i]);
      ASSERT_TRUE(hatch);
      KyDbExtents box, expected;
      ASSERT_EQ(hatch->getGeomExtents(box), Status::Ok);
      for (double side : {-1.0, i == 1 ? 1.0 : 2.0}) {
        // The height is 2 because the vertices are at 3000 units and the origin at 1000.
        for (double x : {0, 10}) expected.addPoint(KyGePoint3d{x, 0, 2} + left * side);
      }
      EXPECT_TRUE(isNear(box, expected, 1e-6)) << left.y << " " << left.z;
    }
  }
}

TEST_F(V7MLine, APatternOfAClosedRunLeavesItsMiddleFree) {
  const struct {
    decltype(MLineWords::vertices) vertices;
    double covered;
  } runs[] = {{{{0, 0, 0}, {10000, 0, 0}, {10000, 10000, 0}, {0, 10000, 0}, {0, 0, 0}}, 12.0 * 12 - 8 * 8},
              // The side of a triangle grows by 3.414 times the offset.
              {{{0, 0, 0}, {10000, 0, 0}, {0, 10000, 0}, {0, 0, 0}}, 0.5 * (13.414 * 13.414 - 6.586 * 6.586)}};
  for (const auto& run : runs) {
    MLineWords words{.profiles = {{1000}, {-1000}}};
    words.vertices = run.vertices;
    words.patterns = {pattern(0, 1, 0x1, v7words::vax(500))};
    const KyDbObjectIdArray ids = importAll(*elementOf(words));
    ASSERT_EQ(ids.length(), 2);
    auto hatch = Drawing::read<KyDbHatch>(ids[1]);
    ASSERT_TRUE(hatch);
    std::vector<KyGePoint2d> starts, ends;
    ASSERT_EQ(hatch->getHatchLinesData(starts, ends), Status::Ok);
    double covered = 0.0;
    // The hatch lines are 500 units apart, so each stands for a strip 0.5 wide, and length times
    // width adds up to the area.
    for (std::size_t i = 0; i < starts.size(); ++i) covered += 0.5 * starts[i].distanceTo(ends[i]);
    // Strips at the edges make the sum inexact, but 8 is narrow enough: with its middle filled,
    // the square would come to about 144 and the triangle to about 90.
    EXPECT_NEAR(covered, run.covered, 8.0);
  }
}
