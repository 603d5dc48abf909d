// The lines, curves and complex elements of V8 files that other programs wrote.

#include "common/curves/lines.h"
#include "core/session/trans_context.h"
#include "core/values/byte_stream.h"
#include "data/v8_design.h"
#include "platform/dgn/element/properties.h"
#include "platform/dgn/tables/line_styles.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/images.h"
#include "tests/support/v8_round_trip.h"
#include "tests/v8/geometry/polylines.h"
#include "v8/element/element.h"
#include "v8/file/database.h"
#include "v8/translate/dispatch.h"

namespace {

// Builds design files in memory, imports them and checks which entities arrive in model space. The
// fixture's makers scale metres to the file's units, imported() saves the design and reads it into
// a fresh drawing held in back, and classesOf() turns the result into one line of text to compare.
// What imported() returns belongs to that drawing, so a further call ends its life. start()
// replaces the design, so it has to come before anything is added to it. One test calls the
// converter itself to look at the vertices that it records.
constexpr std::int32_t kNamedStyle = 8;

// Everything is given in metres, as it arrives.
class V8Import : public V8RoundTrip {
 protected:
  // The whole design goes, with its elements and its line style table, so addNamedStyle() has to
  // follow and not precede it.
  void start(bool is3d) { design = V8Design(is3d); }
  static KyGePoint3d uors(const KyGePoint3d& point) { return KyGePoint3d() + point.toVector() * kM; }
  static std::vector<KyGePoint3d> uors(std::vector<KyGePoint3d> points) {
    for (KyGePoint3d& point : points) point = uors(point);
    return points;
  }
  EditElementHandle line(const KyGePoint3d& a, const KyGePoint3d& b) const { return design.line(uors(a), uors(b)); }
  EditElementHandle lineString(const std::vector<KyGePoint3d>& points) const { return design.lineString(uors(points)); }
  EditElementHandle shape(const std::vector<KyGePoint3d>& points) const { return design.shape(uors(points)); }
  // Centre and radii are scaled, but from and sweep stay radians. A negative sweep runs clockwise
  // in the arc's own axes, which is not the same as clockwise seen from above.
  EditElementHandle arc(const KyGePoint3d& centre, double a, double b, double from, double sweep,
                        const rotMatrix& axes = {}) const {
    EditElementHandle made;
    EXPECT_TRUE(succeeded(ArcHandler::CreateArcElement(made, uors(centre), a * kM, b * kM, axes, from, sweep,
                                                       design.is3d(), design.model())));
    return made;
  }
  // Adds its bits to those already in the header, so that it can be wrapped around an element that
  // has other properties set.
  static EditElementHandle with(std::uint16_t property, EditElementHandle element) {
    element.GetElementDataP()->display.properties |= property;
    return element;
  }
  static EditElementHandle filled(EditElementHandle element, std::uint32_t color = 3) {
    EXPECT_TRUE(IAreaFillPropertiesEdit::AddSolidFill(element, color));
    return element;
  }
  // Negative: it has none.
  static EditElementHandle wide(EditElementHandle element, double from, double to, std::int32_t style = kNamedStyle) {
    LineStyleParams params;
    // The two low bits say which widths are given. wide(x, 2, -1) sets 0x2008: the end width is
    // still written below, but its bit stays clear.
    params.modifiers = 0x2000u | (from >= 0 ? 0x8u : 0u) | (to >= 0 ? 0x10u : 0u);
    params.startWidth = from * kM;
    params.endWidth = to * kM;
    ElementPropertiesSetter setter;
    setter.SetLineStyle(style, &params);
    EXPECT_TRUE(setter.Apply(element));
    return element;
  }
  // Puts the style that wide() uses by default into the design's table. Without it the number
  // would name no style there.
  void addNamedStyle() {
    LsMapEntry entry;
    entry.id = kNamedStyle;
    entry.name = L"Wide";
    ASSERT_TRUE(succeeded(LineStyleManager::GetLineStyleMapP(design.file())->AddEntry(entry)));
  }

  // Goes through a real file on disk, which the next call overwrites. A failed import is reported
  // but does not stop the test, so callers assert the number or the classes before they index the
  // result.
  std::vector<const KyDbEntity*> imported(const MsDgnImportOptions& options = {}) {
    design.save(path(L"design.dgn"));
    back = std::make_unique<Drawing>();
    EXPECT_EQ(importFile(path(L"design.dgn"), *back, options), Status::Ok);
    return entitiesOf(back->database.modelSpaceId());
  }
  static std::string classesOf(const std::vector<const KyDbEntity*>& all) {
    std::string names;
    for (const KyDbEntity* entity : all) {
      // Drops the four characters that the class names begin with, so that a test can say "Line".
      names += (names.empty() ? "" : " ") + std::string(entity->isA()->name()).substr(4);
      // A block reference shows what its block holds, to any depth, as in "BlockReference(Line
      // Ellipse)". This tells a complex element kept together in a block from one that lies loose
      // in model space.
      if (const auto* reference = KyDbBlockReference::cast(entity)) {
        names += "(" + classesOf(entitiesOf(reference->block())) + ")";
      }
    }
    return names;
  }

  V8Design design;
};

}  // namespace

TEST_F(V8Import, ElementsThatDrawNothingDoNotStopTheOthers) {
  design.add(line({0, 0, 0}, {1, 0, 0}));
  design.add(arc({1, 1, 0}, 0, 0, 0, 1));
  design.add(design.ellipse({}, 0, 0));
  // Made by the design itself and not by the fixture, so that the coordinate stays a finite 1e308
  // and is not multiplied by kM.
  design.add(design.lineString({{0, 0, 0}, {1e308, 0, 0}}));
  design.add(line({0, 0, 0}, {std::nan(""), 0, 0}));
  EditElementHandle unknown = line({0, 0, 0}, {1, 1, 0});
  // The line of this element could be drawn, but the linkage gives it the kind 9, and then the
  // whole element is left out.
  const std::uint8_t kind[] = {9, 0, 0, 0};
  ASSERT_TRUE(succeeded(unknown.AppendElementLinkage(0x1003, 0x56E9, kind)));
  design.add(unknown);
  // A line without length is not dropped like the others: it is the Point in the expected text.
  design.add(line({2, 2, 0}, {2, 2, 0}));
  design.add(line({0, 0, 0}, {0, 1, 0}));
  EXPECT_EQ(classesOf(imported()), "Line Point Line");
}

TEST_F(V8Import, ARayThatWasTrimmedIsTheLineThatIsLeft) {
  KyDbRay ray;
  // The element is one metre long both times. With 1.0 the linkage agrees with it and the ray
  // returns; with 1000.0 the line was shortened after the export, so the element's own geometry
  // wins.
  for (const double length : {1.0, 1000.0}) {  // as exported
    EditElementHandle trimmed = line({0, 0, 0}, {1, 0, 0});
    MsByteStream body(MsByteStream::Write);
    ASSERT_EQ(MsHostLine(ray, {}, {length * kM, 0, 0}).write(body), Status::Ok);
    ASSERT_TRUE(succeeded(trimmed.AppendElementLinkage(0x1007, 0x56E9, body.bytes())));
    design.add(trimmed);
  }
  EXPECT_EQ(classesOf(imported()), "Ray Line");
}

TEST_F(V8Import, RoundOnesSeenFromTheirEdgeAreLines) {
  // The angles run from 0.5 to 2.5 and pass pi / 2, where the sine peaks. The line must therefore
  // reach y = 1 + 4 = 5 and not stop at the arc's end, which is at about 3.39.
  design.add(arc({1, 1, 0}, 0, 4, 0.5, 2));  // over the tip of its longer axis
  // Here the cosine falls steadily between the same angles, so the ends of the arc are also the
  // ends of the line. The short radius of 1e-7 is not zero, but still counts as flat.
  design.add(arc({1, 1, 0}, 4, 1e-7, 0.5, 2));
  const auto all = imported();
  ASSERT_EQ(classesOf(all), "Line Line");
  const std::pair<KyGePoint3d, KyGePoint3d> ends[] = {{{1, 1 + 4 * std::sin(0.5), 0}, {1, 5, 0}},
                                                      {{1 + 4 * std::cos(0.5), 1, 0}, {1 + 4 * std::cos(2.5), 1, 0}}};
  for (std::size_t i = 0; i < all.size(); ++i) {
    const auto& line = *KyDbLine::cast(all[i]);
    EXPECT_TRUE(isNear(line.startPoint(), ends[i].first, 1e-6)) << i;
    EXPECT_TRUE(isNear(line.endPoint(), ends[i].second, 1e-6)) << i;
  }
}

TEST_F(V8Import, ArcsRunOverTheirOwnPoints) {
  struct Case {
    double a, b, from, sweep;
    rotMatrix axes;
    bool is3d;
  };
  const rotMatrix tilted = rotMatrix::FromMatrix(KyGeMatrix3d::rotation(1.1, KyGeVector3d{1, 2, 3}.normal()));
  // In spite of its name a rotation, half a turn about the y axis. The arc's normal points down,
  // so a positive sweep runs clockwise seen from above.
  const rotMatrix mirrored = rotMatrix::FromColumns({-1, 0, 0}, {0, 1, 0}, {0, 0, -1});
  const Case cases[] = {
      {2, 2, 0, -kPi / 2, {}, false},  {1, 2, 0, kPi / 2, {}, false}, {1, 2, 1, -4, rotMatrix::FromAngle(-2), false},
      {3, 1, 0.3, 1, mirrored, false}, {2, 2, 5, -2, tilted, true},   {1, 2, kPi, 1.6 * kPi, tilted, true}};
  for (const Case& one : cases) {
    SCOPED_TRACE(&one - cases);
    start(one.is3d);
    // The global origin is taken off on import: a centre at (13, 24, 35) has to arrive at (3, 4,
    // 5).
    design.setGlobalOrigin(uors({10, 20, 30}));
    design.add(arc({13, 24, one.is3d ? 35.0 : 0.0}, one.a, one.b, one.from, one.sweep, one.axes));
    const auto& curve = onlyOf<KyDbRoundCurve>(imported());
    // Equal radii give an arc and unequal ones an ellipse, whatever the plane and the direction of
    // the sweep.
    EXPECT_EQ(curve.isA(), one.a == one.b ? KyDbArc::desc() : KyDbEllipse::desc());
    double from, to, found;
    ASSERT_EQ(curve.startParam(from), Status::Ok);
    ASSERT_EQ(curve.endParam(to), Status::Ok);
    // Host parameters run upwards, so a sweep of -4 has to come back as a range of 4.
    EXPECT_NEAR(to - from, std::abs(one.sweep), 1e-9);
    // Points just inside both ends. The length of the range alone would also fit an arc that runs
    // the other way from the same start; these points would not lie on it. Staying 1 % off the
    // ends keeps rounding there out of the result.
    for (double t : {one.from + 0.01 * one.sweep, one.from + 0.99 * one.sweep}) {
      const KyGeVector3d offset = one.axes.Multiply({one.a * std::cos(t), one.b * std::sin(t), 0});
      EXPECT_EQ(curve.getParamAtPoint(KyGePoint3d{3, 4, one.is3d ? 5.0 : 0.0} + offset, found), Status::Ok);
    }
  }
}

TEST_F(V8Import, WidthsShowInAStyleOfTheTable) {
  addNamedStyle();
  const std::vector<KyGePoint3d> points{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
  design.add(wide(lineString(points), 2, 6));
  design.add(wide(lineString(points), 2, -1));
  design.add(wide(lineString(points), 2, 6, 0));
  design.add(wide(line({0, 0, 0}, {5, 0, 0}), 2, 6));
  design.add(wide(line({0, 0, 0}, {5, 0, 0}), 2, 6, 0));
  design.add(wide(lineString(points), 2, 6, v8::kStyleByCell));
  const auto all = imported();
  ASSERT_EQ(classesOf(all), "Polyline Polyline Polyline Polyline Line Polyline");
  // The numbers of a corner are x, y, bulge, start width and end width. The width grows by (6 - 2)
  // / 4, a quarter for each of the four points and not a third for each segment, so the last
  // segment ends at 5 and not at 6.
  expectCorners(all[0], {{0, 0, 0, 2, 3}, {10, 0, 0, 3, 4}, {10, 10, 0, 4, 5}, {0, 10}});
  // With no end width the start width holds along the whole string.
  expectCorners(all[1], {{0, 0, 0, 2, 2}, {10, 0, 0, 2, 2}, {10, 10, 0, 2, 2}, {0, 10}});
  // Style 0 shows no widths, even though the element carries them.
  expectCorners(all[2], {{0, 0}, {10, 0}, {10, 10}, {0, 10}});
  // A single line does not taper: it keeps its start width of 2 to the end. It becomes a polyline
  // just to hold that width, while the same line in style 0 stays a Line.
  expectCorners(all[3], {{0, 0, 0, 2, 2}, {5, 0}});
  expectCorners(all[5], {{0, 0, 0, 2, 3}, {10, 0, 0, 3, 4}, {10, 10, 0, 4, 5}, {0, 10}});
}

TEST_F(V8Import, StraightElementsInSpaceKeepTheirEnds) {
  start(true);
  addNamedStyle();
  // A lone segment that rises in space becomes a spline, but the same segment with a point in its
  // middle, added next, lies in a plane and becomes a polyline.
  design.add(lineString({{0, 0, 0}, {4, 0, 3}}));
  design.add(lineString({{0, 0, 0}, {2, 0, 1.5}, {4, 0, 3}}));
  // The third point is 1e-3 off the plane of the others, too far for a flat polyline. In the next
  // string a point is 1e-5 off, which is still taken as flat.
  design.add(lineString({{0, 0, 0}, {1, 0, 0}, {1, 1e-3, 1}, {4, 0, 3}}));
  design.add(lineString({{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {2, 1e-5, 1}, {4, 0, 3}}));
  design.add(wide(line({0, 0, 0}, {4, 0, 3}), 1, 1));
  const auto all = imported();
  ASSERT_EQ(classesOf(all), "Spline Polyline Spline Polyline Polyline");
  for (const KyDbEntity* entity : all) {
    KyGePoint3d end;
    // Asked of the curve and not of its vertices, as a flat polyline keeps those in the
    // coordinates of its own plane, and this plane is not horizontal.
    ASSERT_EQ(KyDbCurve::cast(entity)->getEndPoint(end), Status::Ok);
    EXPECT_TRUE(isNear(end, {4, 0, 3}));
  }
}

TEST_F(V8Import, PointStringsAreJoinedOrSingle) {
  const auto pointString = [&](const std::vector<KyGePoint3d>& points) {
    EditElementHandle made;
    EXPECT_TRUE(succeeded(PointStringHandler::CreatePointStringElement(made, uors(points), false, design.model())));
    return made;
  };
  design.add(pointString({{0, 0, 0}, {1, 0, 0}, {1, 2, 0}}));
  // The same points with the hole bit set come as three separate points, which are entities 1 to 3
  // of the result.
  design.add(with(DgnDisplayHeader::kHole, pointString({{0, 0, 0}, {1, 0, 0}, {1, 2, 0}})));
  design.add(pointString({{5, 5, 0}}));
  const auto all = imported();
  ASSERT_EQ(classesOf(all), "3dPolyline Point Point Point Point");
  EXPECT_TRUE(isNear(KyDbPoint::cast(all[3])->position(), {1, 2, 0}));
}

TEST_F(V8Import, ComponentsBecomeTheVerticesOfOnePolyline) {
  // The bulge is the tangent of a quarter of the arc's angle, so a quarter circle has tan(pi / 8)
  // and a half circle has 1.
  const double quarter = std::tan(kPi / 8);
  design.add(design.chain(false, {line({0, 0, 0}, {4, 0, 0}), arc({4, 1, 0}, 1, 1, -kPi / 2, kPi / 2)}));
  // The second line starts 0.5 after the first one ends. Both ends are kept as vertices, and a
  // straight segment joins them.
  design.add(design.chain(false, {line({0, 0, 0}, {4, 0, 0}), line({4.5, 0, 0}, {6, 1, 0})}));
  // The first line has an end width alone and tapers from 0 to 2. The line string after it steps
  // by 4 / 2 for its two segments and so reaches its full 4. The last one is a line string with an
  // end width alone, and it gets no width at all.
  design.add(design.chain(
      false, {wide(line({-1, 0, 0}, {0, 0, 0}), -1, 2), wide(lineString({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}), 0, 4),
              wide(lineString({{2, 0, 0}, {3, 0, 0}}), -1, 4)}));
  // The half circle ends at (4, 2), away from the start. Being closed, the chain gets a last
  // vertex at (0, 0), and the side to it is straight.
  design.add(design.chain(true, {line({0, 0, 0}, {4, 0, 0}), arc({4, 1, 0}, 1, 1, -kPi / 2, kPi)}));
  // A full turn begins and ends at one point, which no bulge can describe, so it is split into two
  // halves with a vertex between them.
  design.add(design.chain(true, {arc({0, 0, 0}, 1, 1, 0, 2 * kPi)}));
  const auto all = imported();
  ASSERT_EQ(all.size(), 5u);
  expectCorners(all[0], {{0, 0}, {4, 0, quarter}, {5, 1}});
  expectCorners(all[1], {{0, 0}, {4, 0}, {4.5, 0}, {6, 1}});
  expectCorners(all[2], {{-1, 0, 0, 0, 2}, {0, 0, 0, 0, 2}, {1, 0, 0, 2, 4}, {2, 0}, {3, 0}});
  expectCorners(all[3], {{0, 0}, {4, 0, 1}, {4, 2}, {0, 0}});
  expectCorners(all[4], {{1, 0, -1}, {-1, 0, -1}, {1, 0}});
}

TEST_F(V8Import, ComponentsAreFoundAtTheVertexWhereTheyStart) {
  for (bool closed : {false, true}) {
    start(false);
    design.add(
        design.chain(closed, {line({0, 0, 0}, {1, 0, 0}), lineString({{1, 0, 0}, {2, 1, 0}, {3, 0, 0}, {4, 1, 0}}),
                              arc({3, 1, 0}, 1, 1, 0, 2 * kPi), line({4, 2, 0}, {0, 2, 0})}));
    design.save(path(L"design.dgn"));
    MsDatabase file;
    ASSERT_EQ(file.open(path(L"design.dgn")), Status::Ok);
    // Without importFile() the test has to do its preparations by itself: the context, the symbol
    // names and the wrappers of the components all come before the conversion.
    MsTransContext context(&drawing.database, &file, TransDirection::Import, file.getActiveModel());
    ASSERT_EQ(file.collectDwgSymbolNames(drawing.database), Status::Ok);
    const std::unique_ptr<MsElement> element = MsElement::createFromElement(design.elements().at(0));
    file.registerWrapperTree(*element);
    KyDbOpened<KyDbBlockTableRecord> space(drawing.database.modelSpaceId(), OpenMode::Write);
    KyDbObjectIdArray ids;
    ASSERT_EQ(convertElementDgn2Dwg(element.get(), space.get(), &file, ids), Status::Ok);

    std::vector<std::uint32_t> vertices(element->getChildCount());
    for (std::size_t i = 0; i < vertices.size(); ++i) {
      KyDbObjectId entity;
      ASSERT_TRUE(file.findChainComponent(element->getChild(i)->getElementId(), entity, vertices[i]));
      EXPECT_EQ(entity, ids[0]);
    }
    // The line string covers vertices 1 to 4 and the circle starts on its last one, (4, 1). Its
    // halves add vertices 5 and 6, and the jump to (4, 2) makes the last line start at 7. A closed
    // chain has to give the same numbers.
    EXPECT_EQ(vertices, (std::vector<std::uint32_t>{0, 1, 4, 7}));  // two for the circle, one for the gap
  }
}

TEST_F(V8Import, ComplexElementsTakeTheFormThatLosesNothing) {
  const auto a = [&] { return line({0, 0, 0}, {4, 0, 0}); };
  const auto b = [&] { return line({4, 0, 0}, {4, 4, 0}); };
  // Three of the points have y = 4 and the last one has y = 0, so no plane holds them all and a
  // flat polyline is impossible.
  const auto skew = [&] { return lineString({{4, 4, 0}, {2, 4, 3}, {0, 4, 0}, {0, 0, 0}}); };
  // With radii of 2 and 1 no bulge can describe it. It runs from (4, 0) to (4, 2), so it continues
  // a() but leaves a gap before b().
  const auto oval = [&] { return arc({4, 1, 0}, 2, 1, -kPi / 2, kPi); };
  const auto box = [&] { return shape({{4, 0, 0}, {5, 0, 0}, {5, 1, 0}}); };
  struct Case {
    bool is3d;
    std::function<EditElementHandle()> make;
    const char* classes;
    bool oneByOne = false;
  };
  // A block keeps together what one polyline cannot hold, such as an elliptical arc between lines
  // or an invisible component. A lone elliptical arc needs no block, and the cases in space show
  // their parts loose in model space.
  const Case cases[] = {
      {false, [&] { return design.chain(false, {oval()}); }, "Ellipse"},
      {false, [&] { return design.chain(false, {with(DgnDisplayHeader::kInvisible, a())}); }, "BlockReference(Line)"},
      {false,
       [&] {
         // The third entity is the line across the gap, from the end of the oval at (4, 2) to the
         // start of b() at (4, 0).
         return design.chain(false, {a(), oval(), b()});
       },
       "BlockReference(Line Ellipse Line Line)"},
      {false,
       [&] {
         return design.chain(false, {a(), design.ellipse({}, kM, kM)});
       },
       "BlockReference(Line Circle)"},
      {false,
       [&] {
         // A closed shape inside an open chain stays a polyline of its own in the block. In a
         // closed chain the same two components merge into one polyline.
         return design.chain(false, {a(), box()});
       },
       "BlockReference(Line Polyline)"},
      {false,
       [&] {
         return design.chain(false, {a(), design.chain(true, {a(), b()})});
       },
       "BlockReference(Line Polyline)"},
      {false,
       [&] {
         return design.chain(false, {a(), design.chain(false, {a(), b()})});
       },
       "Polyline Line"},
      {false,
       [&] {
         // The last line closes the chain, from (4, 2) back to (0, 0).
         return design.chain(true, {a(), oval()});
       },
       "BlockReference(Line Ellipse Line)"},
      {false,
       [&] {
         return design.chain(true, {a(), box()});
       },
       "Polyline"},
      {true,
       [&] {
         return design.chain(false, {a(), b(), skew()});
       },
       "Line Line Spline"},
      {true,
       [&] {
         return design.chain(true, {design.chain(false, {a(), b()}), skew()});
       },
       "Polyline Spline"},
      {false,
       [&] {
         return design.chain(false, {a(), b()});
       },
       "Line Line", true},
      {false,
       [&] {
         // Taken one by one, the components come without the closing line that this chain would
         // otherwise need.
         return design.chain(true, {a(), box(), oval()});
       },
       "Line Polyline Ellipse", true},
  };
  for (const Case& one : cases) {
    start(one.is3d);
    design.add(one.make());
    MsDgnImportOptions options;
    options.chainOption = one.oneByOne;
    EXPECT_EQ(classesOf(imported(options)), one.classes) << &one - cases;
  }
}

TEST_F(V8Import, FillsCoverTheirElementInItsPlane) {
  // The local y axis points up and the normal is (0, -1, 0). at() maps to the same plane, at y =
  // 5, so one set of cases serves both dimensions.
  const rotMatrix upright = rotMatrix::FromColumns({1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  for (bool is3d : {false, true}) {
    const rotMatrix axes = is3d ? upright : rotMatrix();
    const auto at = [&](double x, double y) { return is3d ? KyGePoint3d{x, 5, y} : KyGePoint3d{x, y, 0}; };
    // The arc runs from (1 + a, 1) to (1 - a, 1) and the line leads back, which encloses pi * a *
    // b / 2: 2 pi for radii of 2 and 2, pi for 2 and 1.
    const auto half = [&](double a, double b, double sweep) {
      return design.chain(true, {arc(at(1, 1), a, b, 0, sweep, axes), line(at(1 - a, 1), at(1 + a, 1))});
    };
    const std::pair<std::function<EditElementHandle()>, double> cases[] = {
        {[&] {
           return shape({at(0, 0), at(0, 2), at(3, 2), at(3, 0)});
         },
         6},
        {[&] {
           // The same box of 3 by 2, but two of its sides sit in a chain inside the chain, so the
           // boundary has to be gathered through both levels.
           const auto side = [&](double x, double y, double toX, double toY) { return line(at(x, y), at(toX, toY)); };
           const EditElementHandle corner = design.chain(false, {side(0, 2, 3, 2), side(3, 2, 3, 0)});
           return design.chain(true, {side(0, 0, 0, 2), corner, side(3, 0, 0, 0)});
         },
         6},
        {[&] { return design.ellipse(uors(at(1, 1)), kM, 2 * kM, axes); }, 2 * kPi},
        {[&] { return half(2, 2, kPi); }, 2 * kPi},
        {[&] { return half(2, 1, -kPi); }, kPi},
        {[&] { return design.chain(true, {arc(at(1, 1), 1, 2, 0, 0, axes)}); }, 2 * kPi},
    };
    for (const auto& one : cases) {
      SCOPED_TRACE(&one - cases + 10 * is3d);
      start(is3d);
      design.add(filled(one.first()));
      ASSERT_EQ(imported().size(), 2u);
      // In the order of drawing and not of creation, as the hatch must come first to lie below the
      // outline.
      const auto all = drawOrderOf(back->database.modelSpaceId());
      const KyDbHatch* hatch = KyDbHatch::cast(all[0]);
      ASSERT_TRUE(hatch) << "the fill hides the outline";
      EXPECT_NEAR(hatchArea(*hatch), one.second, 0.05);
      // The area would also fit a fill in the wrong place or plane; equal extents rule that out.
      KyDbExtents covered, drawn;
      ASSERT_EQ(hatch->getGeomExtents(covered), Status::Ok);
      ASSERT_EQ(all[1]->getGeomExtents(drawn), Status::Ok);
      EXPECT_TRUE(isNear(covered, drawn, 0.01));
    }
  }
}

TEST_F(V8Import, APatternIsSeenFromAboveWhicheverWayItsOutlineRuns) {
  start(true);
  const rotMatrix turnedOver = rotMatrix::FromColumns({-1, 0, 0}, {0, 1, 0}, {0, 0, -1});
  const std::vector<KyGePoint3d> clockwise{{0, 0, 2}, {0, 4, 2}, {5, 4, 2}};
  PatternParams pattern;
  // The bits mark the spacing and the angle as given.
  pattern.modifiers = PatternParams::kSpace1 | PatternParams::kAngle1;
  pattern.space1 = kM / 4;
  pattern.angle1 = 0.5;
  for (EditElementHandle element : {shape(clockwise), design.chain(true, {lineString(clockwise)}),
                                    design.ellipse(uors({0, 0, 2}), kM, kM, turnedOver)}) {
    ASSERT_TRUE(IAreaFillPropertiesEdit::AddPattern(element, pattern));
    design.add(element);
  }
  const auto all = imported();
  ASSERT_EQ(classesOf(all), "Polyline Hatch Polyline Hatch Circle Hatch");
  for (std::size_t i : {1, 3, 5}) {
    const KyDbHatch& hatch = *KyDbHatch::cast(all[i]);
    // The normal times the elevation is the point of the plane nearest to the origin. It is (0, 0,
    // 2) for an upward normal with 2 as well as for a downward one with -2, so the test leaves
    // that choice open.
    EXPECT_TRUE(isNear(hatch.normal() * hatch.elevation(), {0, 0, 2})) << i;
    // The stored angle is measured in the hatch's own plane and depends on its normal. Turned into
    // a direction in space, it has to be 0.5 radians seen from above in each case.
    EXPECT_TRUE(isNear(directionIn(hatch.normal(), hatch.patternAngle()), {std::cos(0.5), std::sin(0.5), 0})) << i;
  }
}

TEST_F(V8Import, ASweepOfMoreThanATurnDrawsTheWholeCircle) {
  // Taking off the full turn would leave a quarter circle, whose box does not reach -1 on both
  // axes.
  design.add(arc({0, 0, 0}, 1, 1, 0, 2.5 * kPi));
  design.add(design.chain(true, {arc({0, 0, 0}, 1, 1, 0, -2.5 * kPi)}));
  const auto all = imported();
  ASSERT_EQ(all.size(), 2u);
  for (const KyDbEntity* entity : all) {
    KyDbExtents box;
    ASSERT_EQ(entity->getGeomExtents(box), Status::Ok);
    EXPECT_TRUE(isNear(box.minPoint(), {-1, -1, 0}) && isNear(box.maxPoint(), {1, 1, 0}));
  }
}

TEST_F(V8Import, EveryComplexElementGetsABlockOfItsOwn) {
  for (double x : {0.0, 10.0, 20.0}) {
    // The third chain alone is closed and so has a closing line in its block.
    design.add(design.chain(x > 15, {line({x, 0, 0}, {x + 4, 0, 0}), arc({x + 4, 1, 0}, 2, 1, -kPi / 2, kPi)}));
  }
  const auto all = imported();
  ASSERT_EQ(classesOf(all),
            "BlockReference(Line Ellipse) BlockReference(Line Ellipse) BlockReference(Line Ellipse Line)");
  // The second block must hold the line at x = 10. A block shared with the first chain would have
  // it at 0.
  EXPECT_TRUE(
      isNear(KyDbLine::cast(entitiesOf(KyDbBlockReference::cast(all[1])->block())[0])->startPoint(), {10, 0, 0}));
}

TEST_F(V8Import, TheFillOfACellWithHolesLiesInItsPlane) {
  start(true);
  const auto square = [&](double low, double high) {
    return shape({{low, 5, low}, {high, 5, low}, {high, 5, high}, {low, 5, high}});
  };
  const std::uint16_t hole = DgnDisplayHeader::kHole;
  // The outer square covers 16 and the hole takes 1 away, which leaves the 15 expected below. The
  // hole bit is set on the inner square and on the cell itself.
  design.add(with(hole, design.cell(L"", {}, {filled(square(0, 4)), with(hole, square(1, 2))})));
  const auto all = imported();
  const auto found = std::ranges::find_if(all, [](const KyDbEntity* entity) { return KyDbHatch::cast(entity); });
  ASSERT_NE(found, all.end()) << classesOf(all);
  const KyDbHatch& hatch = *KyDbHatch::cast(*found);
  EXPECT_TRUE(isNear(hatch.normal() * hatch.elevation(), {0, 5, 0}));
  EXPECT_NEAR(hatchArea(hatch), 15, 0.1);
}

TEST_F(V8Import, AMaskLiesBelowAnOutlineThatNoFrameCanShow) {
  loadImageModule();
  moduleState().imageModuleAvailable = true;
  const std::pair<std::function<EditElementHandle()>, std::string> cases[] = {
      {[&] { return design.ellipse({}, kM, kM); }, "Circle"},
      {[&] {
         return design.chain(true, {arc({}, 1, 1, 0, kPi), line({-1, 0, 0}, {1, 0, 0})});
       },
       "Polyline"},
      {[&] {
         return wide(shape({{1, 1, 0}, {11, 1, 0}, {8, 6, 0}}), 0.3, 0.3);
       },
       "Polyline"}};
  for (const auto& [make, name] : cases) {
    for (const std::uint32_t color : {3u, 255u}) {
      start(false);
      addNamedStyle();
      EditElementHandle element = filled(make(), 255);
      // The outline has a colour of its own. In colour 3 it has to be drawn above the wipeout; in
      // 255, the colour of the fill, it would not show, and the wipeout comes alone.
      element.GetElementDataP()->display.color = color;
      design.add(element);
      EXPECT_EQ(classesOf(imported()), color == 3 ? "Wipeout " + name : "Wipeout");
    }
  }
}

TEST_F(V8Import, AShapeInTheBackgroundColourWipesOut) {
  const std::vector<KyGePoint3d> flat{{1, 1, 0}, {11, 1, 0}, {8, 6, 0}}, tilted{{1, 1, 2}, {11, 1, 2}, {8, 6, 7}};
  design.add(filled(shape(flat), 255));
  // While the image module is not available, the fill stays an ordinary hatch.
  EXPECT_EQ(classesOf(imported()), "Polyline Hatch");

  loadImageModule();
  moduleState().imageModuleAvailable = true;
  for (bool is3d : {false, true}) {
    const std::vector<KyGePoint3d>& corners = is3d ? tilted : flat;
    start(is3d);
    design.add(filled(shape(corners), 255));
    KyArray<KyGePoint3d> outline;
    ASSERT_EQ(onlyOf<KyDbWipeout>(imported()).outline(outline), Status::Ok);
    // The corners must keep their order and their start, not just cover the same area.
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(isNear(outline[i], corners[static_cast<std::size_t>(i)]));

    // The imported drawing is moved out of back, so that it stays alive while it is the source of
    // the way back through V8.
    const std::unique_ptr<Drawing> source = std::move(back);
    KyArray<KyGePoint3d> returned;
    ASSERT_EQ(onlyOf<KyDbWipeout>(comeBack(Dimension{is3d}, *source)).outline(returned), Status::Ok);
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(isNear(returned[i], corners[static_cast<std::size_t>(i)], 1e-6));
  }
}
