// Multilines: from a drawing through a V8 file and back, and out of files that other programs wrote.
#include "data/v8_design.h"
#include "platform/dgn/element/multiline.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_mline.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/v8_round_trip.h"

namespace {

// Sends multilines from a drawing through a V8 or V7 file and back, and imports others that are
// built straight into a design file. wallOf() and setDistances() prepare the host's multilines in
// drawing units, while styleOf() and multiline() make those of the file from metres. Round trips
// are judged mainly by expectSameLines(), which explodes both sides and compares the lines that
// are drawn, so the style and the way the gaps are stored may differ. Other tests look at style
// names, fills and the stored distances themselves.
class V8Multilines : public V8RoundTrip {
 protected:
  // The default offsets are uneven about zero, so a wrong justification or a lost sign of the
  // scale moves the lines and shows up in a comparison. A drawing takes this style once, and its
  // multilines share the returned id.
  static KyDbObjectId addWallStyle(Drawing& in, const std::vector<double>& offsets = {0.5, 0.1, -0.25}) {
    KyDbObjectId linetype;
    EXPECT_EQ(
        kydbPeek<KyDbSymbolTable>(in.database.symbolTableId(SymbolTable::Linetype))->getAt(L"Continuous", linetype),
        Status::Ok);
    auto style = std::make_unique<KyDbMlineStyle>();
    style->setName(L"Wall");
    for (double offset : offsets) EXPECT_EQ(style->addElement(offset, KyCmColor::fromIndex(1), linetype), Status::Ok);
    style->setStartAngle(1.0);
    style->setStartSquareCap(true);
    style->setEndSquareCap(true);
    style->setShowMiters(true);
    KyDbOpened<KyDbDictionary> styles(in.database.mlineStyleDictionaryId(), OpenMode::Write);
    return styles->setAt(L"Wall", std::move(style))->objectId();
  }
  // The segments are 20, about 20.4 and about 25.2 long, and a closed wall has a fourth of about
  // 17. Distances meant to show have to stay below these lengths. Vertex 3 starts a segment in a
  // closed wall alone.
  static std::unique_ptr<KyDbMline> wallOf(KyDbObjectId style, double scale, MlineJustification justification,
                                           bool closed = false) {
    auto mline = std::make_unique<KyDbMline>();
    mline->setStyle(style);
    mline->setScale(scale);
    mline->setJustification(justification);
    mline->setClosedMline(closed);
    for (const KyGePoint3d& vertex : {KyGePoint3d{1, 1, 0}, {21, 1, 0}, {25, 21, 0}, {0, 18, 0}}) {
      EXPECT_EQ(mline->appendSeg(vertex), Status::Ok);
    }
    return mline;
  }
  // The first number of a line is its offset from the vertex and is kept. After it come the
  // distances where the line starts, stops, starts again and so on: {0, 3, 4, 6} draws 0 to 3 and
  // 4 to 6 and nothing beyond. An odd count draws on to the next vertex, and an empty list draws
  // nothing on that segment.
  static void setDistances(KyDbMline& mline, int vertex, std::size_t line, const std::vector<double>& distances) {
    KyDbMlineParameters lines;
    ASSERT_EQ(mline.getParametersAt(vertex, lines), Status::Ok);
    lines[line].resize(1);
    lines[line].insert(lines[line].end(), distances.begin(), distances.end());
    ASSERT_EQ(mline.setParametersAt(vertex, lines), Status::Ok);
  }
  // Expects multilines that explode into lines alone, so styles with a fill do not belong here.
  // The number of lines has to agree, but neither their order nor their direction matters.
  static void expectSameLines(const std::vector<const KyDbEntity*>& returned, const Drawing& source,
                              double tolerance = 1e-6) {
    std::vector<std::unique_ptr<KyDbObject>> found, wanted;
    for (const KyDbEntity* mline : returned) ASSERT_EQ(mline->explode(found), Status::Ok);
    for (const KyDbEntity* mline : entitiesOf(source.database.modelSpaceId()))
      ASSERT_EQ(mline->explode(wanted), Status::Ok);
    for (auto* lines : {&found, &wanted}) {  // what the whole UORs of V7 leave behind a gap, and caps of a single line
      std::erase_if(*lines, [&](const auto& part) {
        return KyDbLine::cast(part.get())->startPoint().distanceTo(KyDbLine::cast(part.get())->endPoint()) < tolerance;
      });
    }
    ASSERT_EQ(found.size(), wanted.size());
    for (const auto& part : wanted) {
      const KyDbLine& line = *KyDbLine::cast(part.get());
      ASSERT_TRUE(std::ranges::any_of(found, [&](const auto& candidate) {
        const KyGePoint3d a = KyDbLine::cast(candidate.get())->startPoint(),
                          b = KyDbLine::cast(candidate.get())->endPoint();
        return (isNear(a, line.startPoint(), tolerance) && isNear(b, line.endPoint(), tolerance)) ||
               (isNear(b, line.startPoint(), tolerance) && isNear(a, line.endPoint(), tolerance));
      })) << &part - wanted.data();
    }
  }
  static std::wstring styleNameOf(const KyDbEntity* mline) {
    // The cast to a reference throws for another kind of entity, so a wrong class fails the test
    // instead of being read as a multiline.
    return std::wstring(kydbPeek<KyDbMlineStyle>(dynamic_cast<const KyDbMline&>(*mline).style())->name().view());
  }

  // Everything is given in metres, as it arrives.
  MultilineStyle styleOf(const std::vector<double>& offsets) {
    const auto style = MultilineStyle::Create(L"Road", design.file());
    for (double offset : offsets) {
      MultilineProfile profile;
      profile.SetDistance(offset * kM);
      profile.SetUseColor(true);
      profile.SetUseLinestyle(true);
      EXPECT_TRUE(succeeded(style->InsertProfile(profile)));
    }
    return *style;
  }
  EditElementHandle multiline(const MultilineStyle& style, std::vector<KyGePoint3d> points = {{0, 0, 0}, {10, 0, 0}},
                              const KyGeVector3d& normal = {0, 0, 1}) const {
    for (KyGePoint3d& point : points) point = KyGePoint3d() + point.toVector() * kM;
    EditElementHandle made;
    EXPECT_TRUE(succeeded(
        MultilineHandler::CreateMultilineElement(made, style, normal, points, design.is3d(), design.model())));
    return made;
  }

  V8Design design;
};

}  // namespace

TEST_F(V8Multilines, DrawTheSameLinesAfterTheWayBack) {
  // The second place turns the normal downwards and still fits a 2D file. The third one is tilted
  // and needs 3D.
  const std::pair<KyGeMatrix3d, bool> places[] = {
      {KyGeMatrix3d::translation({500, 54, 0}), false},
      {KyGeMatrix3d::planeToWorld({0, 0, -1}), false},
      {KyGeMatrix3d::rotation(1.0, KyGeVector3d{1, 2, 3}.normal(), {4, 5, 6}), true}};
  for (const auto& [move, is3d] : places) {
    for (const double scale : {1.0, 2.0, -1.5}) {
      for (const int justification : {0, 1, 2}) {
        SCOPED_TRACE(testing::Message() << is3d << " " << scale << " " << justification);
        Drawing source;
        const KyDbObjectId style = addWallStyle(source);
        // One open and one closed multiline, in this order, which the checks on all[1] and the
        // erasing before V7 rely on.
        for (const bool closed : {false, true}) {
          auto mline = wallOf(style, scale, MlineJustification{justification}, closed);
          mline->setSupressEndCaps(scale == 2.0);
          setDistances(*mline, 0, 0, {0, 3, 4, 6, 8, 12});
          setDistances(*mline, 0, 2, {2});
          setDistances(*mline, 1, 0, {});
          setDistances(*mline, 1, 1, {1, 5});
          setDistances(*mline, 3, 2, {0, 5});
          ASSERT_EQ(mline->transformBy(move), Status::Ok);
          source.add(std::move(mline));
        }
        const auto all = comeBack(Dimension{is3d}, source);
        ASSERT_EQ(all.size(), 2u);
        // Closing adds no vertex: the fourth segment returns to the first one.
        EXPECT_EQ(KyDbMline::cast(all[1])->numVertices(), 4);
        EXPECT_TRUE(isNear(KyDbMline::cast(all[1])->normal(), KyGeVector3d(0, 0, 1).transformBy(move)));
        expectSameLines(all, source);
        if (scale != 2.0) continue;
        SCOPED_TRACE("V7");  // it knows no closed ones
        // Removes the closed multiline from the source too, as the comparison takes in whatever
        // its model space holds.
        ASSERT_EQ(Drawing::write<KyDbMline>(entitiesOf(source.database.modelSpaceId())[1]->objectId())->erase(),
                  Status::Ok);
        expectSameLines(goAndComeBack(Version::V7, is3d, source), source, 0.01);
      }
    }
  }
}

TEST_F(V8Multilines, KeepTheGapsOfASingleLineAndBehindADoubledVertex) {
  for (const bool isSingle : {true, false}) {
    Drawing source;
    auto mline = std::make_unique<KyDbMline>();
    mline->setStyle(isSingle ? addWallStyle(source, {0.5}) : addWallStyle(source));
    // The single line has three distinct vertices, the other multiline has the first one twice.
    // Either way the gap from 3 to 5 belongs to the segment after vertex 1 and must not slip to
    // the one before it.
    for (const KyGePoint3d& vertex : {KyGePoint3d{1, 1, 0}, {isSingle ? 9.0 : 1.0, 1, 0}, {21, 1, 0}}) {
      ASSERT_EQ(mline->appendSeg(vertex), Status::Ok);
    }
    setDistances(*mline, 1, 0, {0, 3, 5});
    source.add(std::move(mline));
    expectSameLines(comeBack(Dimension::In2D, source), source);
  }
}

TEST_F(V8Multilines, KeepMoreThan255Gaps) {
  auto mline = wallOf(addWallStyle(drawing), 1.0, MlineJustification::Zero);
  std::vector<double> dashes;
  // These are 601 distances: the start and then 300 pairs, each one a gap. They end at 15, within
  // the segment of about 20.4, and the last dash runs on to the next vertex.
  for (int i = 0; i <= 600; ++i) dashes.push_back(i * 0.025);
  setDistances(*mline, 1, 1, dashes);
  drawing.add(std::move(mline));
  expectSameLines(comeBack(), drawing);
}

TEST_F(V8Multilines, KeepTheirStyleOrShareAVariant) {
  const KyDbObjectId style = addWallStyle(drawing);
  const std::pair<double, MlineJustification> places[] = {{2.0, MlineJustification::Top},
                                                          {3.0, MlineJustification::Bottom},
                                                          {2.0, MlineJustification::Zero},
                                                          {-1.5, MlineJustification::Top}};
  for (const auto& [scale, justification] : places) drawing.add(wallOf(style, scale, justification));
  for (int i = 0; i < 2; ++i) {
    auto withoutCap = wallOf(style, 2.0, MlineJustification::Top);
    // The cap belongs to the style, so leaving it out on one multiline takes a variant of the
    // style. The second such multiline has to reuse EXTEND_0 and not make another variant.
    withoutCap->setSupressStartCaps(true);
    drawing.add(std::move(withoutCap));
  }
  const auto all = comeBack();
  std::vector<std::wstring> names;
  for (const KyDbEntity* mline : all) names.push_back(styleNameOf(mline));
  ASSERT_EQ(names, (std::vector<std::wstring>{L"Wall", L"Wall", L"Wall", L"Wall", L"EXTEND_0", L"EXTEND_0"}));
  // Scale and justification have to return as they were, with no variant of the style made for
  // them.
  for (std::size_t i = 0; i < std::size(places); ++i) {
    EXPECT_NEAR(KyDbMline::cast(all[i])->scale(), places[i].first, 1e-9);
    EXPECT_EQ(KyDbMline::cast(all[i])->justification(), places[i].second);
  }
}

TEST_F(V8Multilines, KeepTheFillOfTheirStyle) {
  const KyDbObjectId style = addWallStyle(drawing);
  Drawing::write<KyDbMlineStyle>(style)->setFilled(true);
  Drawing::write<KyDbMlineStyle>(style)->setFillColor(KyCmColor::fromIndex(3));
  // The fill has to survive with either justification and without a variant, so the three names
  // stay the same.
  for (const auto justification : {MlineJustification::Zero, MlineJustification::Top, MlineJustification::Top})
    drawing.add(wallOf(style, 2.0, justification));
  std::vector<std::wstring> names;
  for (const KyDbEntity* mline : comeBack()) {
    names.push_back(styleNameOf(mline));
    const KyDbMlineStyle& returned = *kydbPeek<KyDbMlineStyle>(KyDbMline::cast(mline)->style());
    EXPECT_TRUE(returned.filled());
    EXPECT_EQ(returned.fillColor().colorIndex(), 3);
  }
  EXPECT_EQ(names, (std::vector<std::wstring>{L"Wall", L"Wall", L"Wall"}));
}

TEST_F(V8Multilines, AreFilledOnlyAsTheyThemselvesSay) {
  MultilineStyle style = styleOf({1, -1});
  style.SetFilled(true);
  style.SetFillColor(3);
  ASSERT_TRUE(succeeded(style.Add()));
  // It has no fill of its own, so it must arrive unfilled although its style is filled, and that
  // takes a variant.
  design.add(multiline(style));
  // Colour 3 is that of the style, so the style itself serves. Colour 4 differs and needs a second
  // variant.
  for (const std::uint32_t color : {3, 4}) {
    EditElementHandle road = multiline(style);
    ASSERT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(road, color));
    design.add(road);
  }
  ASSERT_EQ(import(design), Status::Ok);
  std::vector<std::pair<std::wstring, bool>> styles;
  for (const KyDbEntity* mline : entities())
    styles.emplace_back(styleNameOf(mline), kydbPeek<KyDbMlineStyle>(KyDbMline::cast(mline)->style())->filled());
  EXPECT_EQ(styles, (decltype(styles){{L"EXTEND_0", false}, {L"Road", true}, {L"EXTEND_1", true}}));
}

TEST_F(V8Multilines, GapsOfOtherProgramsCutEveryLineThatTheyName) {
  EditElementHandle road = multiline(styleOf({-1, 0, 1}));  // a style that the file lacks, its lines from the right
  // The last number has a bit for each line, the lowest for the first profile, here the one at -1.
  // 0x0103 cuts the lines at -1 and 0, and its bit 8 names no line. 0x0008 cuts nothing for the
  // same reason, and the gap at NAN is left out. The one that runs to the next vertex ignores its
  // length. They are not given in the order of their distances.
  const MultilineBreak gaps[] = {
      MultilineBreak::Create(6 * kM, 0, kM, 0xFFFF), MultilineBreak::Create(2 * kM, 0, kM, 0x0103),
      MultilineBreak::Create(9 * kM, MultilineBreak::kToNextVertex, kM / 2, 0x0004),
      MultilineBreak::Create(4 * kM, 0, kM, 0x0008), MultilineBreak::Create(NAN, 0, kM, 0x0001)};
  for (const MultilineBreak& gap : gaps) ASSERT_TRUE(succeeded(IMultilineEdit::InsertMlineBreak(road, gap, 0)));
  design.add(road);
  // The gap starts 6 along a segment between two equal points, so it has nothing to cut there.
  EditElementHandle stutter = multiline(styleOf({1, -1}), {{0, 5, 0}, {5, 5, 0}, {5, 5, 0}, {0, 5, 0}});
  ASSERT_TRUE(succeeded(IMultilineEdit::InsertMlineBreak(stutter, gaps[0], 1)));
  design.add(stutter);

  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), 2u);
  KyDbMlineParameters lines;
  ASSERT_EQ(KyDbMline::cast(entities()[0])->getParametersAt(0, lines), Status::Ok);
  // The lines arrive in the opposite order, from offset 1 down to -1. The first one is drawn from
  // 0 to 6 and from 7 to 9, and the gap at 9 takes the rest.
  const KyDbMlineParameters wanted{{1, 0, 6, 7, 9}, {0, 0, 2, 3, 6, 7}, {-1, 0, 2, 3, 6, 7}};
  ASSERT_EQ(lines.size(), wanted.size());
  for (std::size_t line = 0; line < lines.size(); ++line) {
    ASSERT_EQ(lines[line].size(), wanted[line].size()) << line;
    for (std::size_t i = 0; i < lines[line].size(); ++i) EXPECT_NEAR(lines[line][i], wanted[line][i], 1e-9);
  }
  ASSERT_EQ(KyDbMline::cast(entities()[1])->getParametersAt(1, lines), Status::Ok);
  // The offset and the start, and so no gap.
  EXPECT_EQ(lines[0].size(), 2u);
}

TEST_F(V8Multilines, ThePatternOfACellLiesBetweenTheirLines) {
  const struct {
    int first, second;
    bool closed;
    double area;
  } cases[] = {{0, 0, false, 63}, {0, 1, false, 19}, {1, 2, false, 44},
               {0, 0, true, 132}, {0, 3, false, 0},  {-1, 0, false, 0}};
  for (const bool is3d : {false, true}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(&c - cases);
      design = V8Design(is3d);
      const KyGeVector3d normal = is3d ? KyGeVector3d{0, -1, 0} : KyGeVector3d{0, 0, 1};
      std::vector<KyGePoint3d> points{{0, 0, 7}, {10, 0, 7}, {10, 10, 7}};
      if (c.closed) points.push_back({0, 10, 7});
      // The points are given in the multiline's own plane at height 7 and then turned to the
      // normal. In 3D the hatch has to keep that height as its elevation; in 2D it arrives at 0.
      for (KyGePoint3d& point : points) point.transformBy(KyGeMatrix3d::planeToWorld(normal));
      EditElementHandle road = multiline(styleOf({1, 0, -2}), points, normal);
      ASSERT_TRUE(succeeded(IMultilineEdit::SetMlineClosed(road, c.closed)));
      EditElementHandle cell = design.cell(L"ROAD", {}, {road});
      PatternParams pattern;
      // The second bit makes minLine and maxLine count.
      pattern.modifiers = PatternParams::kSpace1 | PatternParams::kMultiline;
      pattern.space1 = 0.3 * kM;
      pattern.minLine = c.first, pattern.maxLine = c.second;
      ASSERT_TRUE(IAreaFillPropertiesEdit::AddPattern(cell, pattern));
      design.add(cell);
      design.save(path(L"design.dgn"));
      Drawing made;
      ASSERT_EQ(importFile(path(L"design.dgn"), made), Status::Ok);
      double area = 0.0;
      for (const KyDbEntity* entity : entitiesOf(made.database.modelSpaceId())) {
        const KyDbHatch* hatch = KyDbHatch::cast(entity);
        // The multiline itself is passed over. With no hatch the area stays 0, which is what the
        // cases with unknown lines expect.
        if (!hatch) continue;
        area += hatchArea(*hatch);
        EXPECT_TRUE(isNear(hatch->normal(), normal));
        EXPECT_NEAR(hatch->elevation(), is3d ? 7 : 0, 1e-9);
      }
      EXPECT_NEAR(area, c.area, 0.4);
    }
  }
}
