// Complex chains and shapes from design files: as one polyline, as a block, or one by one.

#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/v7_conversion.h"
#include "v7/annotation/text.h"
#include "v7/fills/filled_hatch.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/complex_chain.h"
#include "v7/geometry/complex_shape.h"
#include "v7/geometry/curve.h"
#include "v7/geometry/line.h"
#include "v7/geometry/line_string.h"
#include "v7/translate/import.h"

namespace {

// Builds components in units of the file and puts them into a chain or shape with fill(), which
// every test but the one for nested and the one for oversized elements can rely on for the range.
// verticesOf() imports an element within its own context and asks the file where each component
// went.
class V7Complex : public V7Conversion {
 protected:
  static std::unique_ptr<MsV7GrElement> line(const KyGePoint3d& start, const KyGePoint3d& end, double startWidth = 0,
                                             double endWidth = 0) {
    auto line = std::make_unique<MsV7Line3D>();
    line->setStartPoint(start);
    line->setEndPoint(end);
    line->computeRange();
    if (startWidth + endWidth > 0) {  // in metres
      // Widths count only with their flags set, so a line without widths is left as it is.
      line->modifiers().flags |= MsLineStyleModifiers::kStartWidth | MsLineStyleModifiers::kEndWidth;
      line->modifiers().startWidth = startWidth;
      line->modifiers().endWidth = endWidth;
    }
    return line;
  }
  // In the plane of the normal.
  static std::unique_ptr<MsV7GrElement> arc(const KyGePoint3d& origin, double radius, double start, double sweep,
                                            const KyGeVector3d& normal = KyGeVector3d::kUnitZ) {
    auto arc = std::make_unique<MsV7Arc3D>();
    arc->setOrigin(origin);
    arc->setRadius(radius);
    arc->setStartAngle(start);
    arc->setSweepAngle(sweep);
    MsV7Orientation<KyGePoint3d> plane;
    // Angles start at the perpendicular vector of the normal. Tests that need to know where an arc
    // begins take their x axis from the same call.
    plane.setAxes(normal.perpendicularVector(), normal);
    arc->setOrientation(plane);
    return arc;
  }
  // Adds the components in the order of the arguments and takes them over. The range is computed
  // last, when all of them are in place.
  template <class... Component>
  static void fill(MsV7ComplexGraphBase& element, Component... components) {
    (element.addChild(std::move(components)), ...);
    element.computeRange();
  }
  // The vertex at which each component begins in the one entity; what dimensions look up while a file is imported.
  std::vector<std::uint32_t> verticesOf(MsV7Element& element) {
    // Gives each component an id, 100 for the first, under which the file can be asked for the
    // entity and vertex made of it. All of them must lead to the same entity, the first one
    // imported.
    for (std::size_t i = 0; i < element.getChildCount(); ++i) {
      element.getChild(i)->setLinkage7D2F(MsV7IdState::Stored, static_cast<std::uint32_t>(100 + i));
    }
    Drawing drawing;
    // The context must be alive during the import and the lookups that follow it.
    MsTransContext context(&drawing.database, &file(), TransDirection::Import, file().getActiveModel());
    KyDbOpened<KyDbBlockTableRecord> space(drawing.database.modelSpaceId(), OpenMode::Write);
    KyDbObjectIdArray ids;
    EXPECT_EQ(v7::importElement(&element, space.get(), &file(), ids), Status::Ok);
    std::vector<std::uint32_t> vertices;
    for (std::size_t i = 0; i < element.getChildCount(); ++i) {
      KyDbObjectId id;
      EXPECT_TRUE(file().getKeyedIdEntry(100 + static_cast<std::uint32_t>(i), id, vertices.emplace_back()));
      EXPECT_EQ(id, ids[0]);
    }
    return vertices;
  }
};

// A vertex and the segment that starts there. The last vertex of an open polyline has an entry
// too, though no segment follows it.
struct Segment {
  KyGePoint3d start;
  double bulge = 0.0, startWidth = 0.0, endWidth = 0.0;
};

std::vector<Segment> segmentsOf(const KyDbPolyline& polyline) {
  std::vector<Segment> segments(static_cast<std::size_t>(polyline.numVerts()));
  for (int i = 0; i < polyline.numVerts(); ++i) {
    Segment& segment = segments[static_cast<std::size_t>(i)];
    EXPECT_EQ(polyline.getPointAt(i, segment.start), Status::Ok);
    EXPECT_EQ(polyline.getBulgeAt(i, segment.bulge), Status::Ok);
    EXPECT_EQ(polyline.getWidthsAt(i, segment.startWidth, segment.endWidth), Status::Ok);
  }
  return segments;
}

}  // namespace

TEST_F(V7Complex, ChainsThatMeetBecomeOnePolyline) {
  const KyGeVector3d tilted = KyGeVector3d{1, 2, 2}.normal();
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, tilted}) {
    useFile(true, {1000, 0, 500});
    const KyGeVector3d x = normal.perpendicularVector(), y = normal.crossProduct(x);
    const KyGePoint3d center{3000, 2000, 1000};
    MsV7ComplexChain chain(true);
    // A line to a half circle over the other side, then a full circle.
    fill(chain, line(center + x * 1000 - y * 500, center + x * 1000), arc(center, 1000, 0, kPi, normal),
         arc(center - x * 2000, 1000, 0, 2 * kPi, normal));
    const std::vector<Segment> segments = segmentsOf(*imported<KyDbPolyline>(*reread(chain)));
    ASSERT_EQ(segments.size(), 5u);
    // Takes off the origin of the file and turns units into metres: the center (3000, 2000, 1000)
    // becomes (2, 2, 0.5).
    const auto place = [](const KyGePoint3d& p) {
      return KyGePoint3d{(p.x - 1000) / 1000, p.y / 1000, (p.z - 500) / 1000};
    };
    const KyGePoint3d expected[] = {center + x * 1000 - y * 500, center + x * 1000, center - x * 1000,
                                    center - x * 3000, center - x * 1000};
    for (std::size_t i = 0; i < 5; ++i) EXPECT_TRUE(isNear(segments[i].start, place(expected[i]), 1e-6));
    const double bulge = normal.z == -1.0 ? -1.0 : 1.0;  // level ones are seen from above
    // Segments 1 to 3 are the three half circles, whose bulge is tan(180 / 4 degrees) = 1.
    for (std::size_t i = 1; i < 4; ++i) EXPECT_NEAR(segments[i].bulge, bulge, 1e-6);
  }
}

// Of another program, far from the origin, where the smallest slope would show: an arc keeps the height that the lines
// beside it round.
TEST_F(V7Complex, ALevelChainSaysItsHeight) {
  useFile(true);
  const auto rounded = [&](const KyGePoint3d& start, const KyGePoint3d& end) {
    return elementOf(v7words::line({}, start, end, v7words::Fractions::None, true));
  };
  // The lines are written without fractions at 105164, while the arc keeps its 105164.4. The
  // polyline has to take the height of the lines, 105.164, and stay exactly level in spite of the
  // 0.4 between them.
  const KyGePoint3d center{1234567890, -1987654321, 105164.4}, below = center - KyGeVector3d{0, 0, 0.4};
  for (const double side : {1.0, -1.0}) {
    MsV7ComplexChain chain(true);
    fill(chain, rounded(below + KyGeVector3d{500, -3000 * side, 0}, below + KyGeVector3d{500, 0, 0}),
         arc(center, 500, 0, side * kPi / 2, KyGeVector3d::kUnitZ));
    const auto polyline = imported<KyDbPolyline>(chain);
    EXPECT_EQ(polyline->normal().z, 1.0);
    EXPECT_NEAR(polyline->elevation(), 105.164, 1e-6);
  }
}

TEST_F(V7Complex, GapsAreBridgedWithTheWidthsOfBothSides) {
  useFile(true);
  MsV7ComplexChain chain(true);
  // Between y = 0 and y = 5 a short segment is put in. It starts with 0.02, the width at which the
  // first line ends, and ends with 0.03, the width at which the second begins.
  fill(chain, line({0, 0, 0}, {1000, 0, 0}, 0.01, 0.02), line({1000, 5, 0}, {1000, 900, 0}, 0.03, 0.04),
       line({1000, 900, 0}, {0, 900, 0}));
  const std::vector<Segment> segments = segmentsOf(*imported<KyDbPolyline>(chain));
  ASSERT_EQ(segments.size(), 5u);
  EXPECT_TRUE(isNear(segments[1].start, {1, 0, 0}));
  EXPECT_NEAR(segments[1].startWidth, 0.02, 1e-9);
  EXPECT_NEAR(segments[1].endWidth, 0.03, 1e-9);
  EXPECT_TRUE(isNear(segments[4].start, {0, 0.9, 0}));
}

TEST_F(V7Complex, NoEndIsLostWhereTheNextComponentStartsElsewhereOrNowhere) {
  useFile(true);
  MsV7ComplexShape shape(true);  // open between the last end and the first start
  // The text has no vertices, so the end at (1000, 0) is joined to the next line at (2000, 500).
  // With the closing vertex at the first start, two lines make five vertices.
  fill(shape, line({0, 0, 0}, {1000, 0, 0}), std::make_unique<MsV7Text3D>(), line({2000, 500, 0}, {0, 900, 0}));
  const std::vector<Segment> segments = segmentsOf(*imported<KyDbPolyline>(shape));
  ASSERT_EQ(segments.size(), 5u);
  EXPECT_TRUE(isNear(segments[1].start, {1, 0, 0}));
  EXPECT_TRUE(isNear(segments[3].start, {0, 0.9, 0}));
  EXPECT_TRUE(isNear(segments[4].start, {0, 0, 0}));
}

TEST_F(V7Complex, CurvesInFlatFilesAreSampled) {
  MsV7ComplexChain chain(false);
  auto lineString = std::make_unique<MsV7LineString2D>();
  for (const KyGePoint2d& point : {KyGePoint2d{0, 0}, {0, 1000}, {2000, 1000}}) lineString->appendVertex(point);
  auto curve = std::make_unique<MsV7Curve2D>();  // through its points 2 to 5
  // The curve passes through the points with i from 2 to 5, so it begins at (2000, 1000), where
  // the line string ends, peaks at (3000, 2000) and ends at (5000, 1000).
  for (int i = 0; i < 8; ++i) curve->appendVertex({i * 1000.0, i == 3 ? 2000.0 : 1000.0});
  fill(chain, std::move(lineString), std::move(curve));
  auto polyline = imported<KyDbPolyline>(chain);  // curves are never written
  double parameter;
  for (const KyGePoint3d& point : {KyGePoint3d{0, 1, 0}, {2, 1, 0}, {3, 2, 0}, {5, 1, 0}}) {
    // A parameter is found only for a point on the polyline, so this shows that the samples
    // include the points that the curve passes through.
    EXPECT_EQ(polyline->getParamAtPoint(point, parameter), Status::Ok);
  }
  KyGePoint3d end;
  EXPECT_EQ(polyline->getEndPoint(end), Status::Ok);
  EXPECT_TRUE(isNear(end, {5, 1, 0}));
}

TEST_F(V7Complex, ComponentsWithoutVerticesLeaveTheOthersInTheirPlane) {
  useFile(true);
  MsV7ComplexChain chain(true);
  fill(chain, line({0, 0, 5000}, {1000, 0, 5000}), std::make_unique<MsV7Text3D>(),
       line({1000, 0, 5000}, {1000, 1000, 5000}));
  // The text must not pull the plane to another height: the lines at 5000 units give 5 m.
  EXPECT_NEAR(imported<KyDbPolyline>(chain)->elevation(), 5.0, 1e-9);
}

TEST_F(V7Complex, DimensionsFindTheVerticesOfComponents) {
  useFile(true);
  MsV7ComplexChain chain(true);
  auto lineString = std::make_unique<MsV7LineString3D>();
  for (const KyGePoint3d& point : {KyGePoint3d{0, 0, 0}, {1000, 0, 0}, {1000, 1000, 0}})
    lineString->appendVertex(point);
  // The circle takes two vertices, the gap behind the line one.
  fill(chain, std::move(lineString), arc({2000, 1000, 0}, 1000, kPi, 2 * kPi), line({1000, 1000, 0}, {3000, 0, 0}),
       line({4000, 0, 0}, {5000, 0, 0}));
  // The line string has vertices 0 to 2, and the circle begins on its last one. Vertex 3 is
  // halfway round, and at 4 the circle is back and the line begins. That line ends at 5, and
  // behind the gap the last component begins at 6.
  EXPECT_EQ(verticesOf(chain), (std::vector<std::uint32_t>{0, 2, 4, 6}));
}

TEST_F(V7Complex, ShapesEndWhereTheyBegin) {
  useFile(true);
  MsV7ComplexShape shape(true);
  auto lineString = std::make_unique<MsV7LineString3D>();
  for (const KyGePoint3d& point : {KyGePoint3d{0, 0, 7}, {1000, 0, 7}, {1000, 1000, 7}})
    lineString->appendVertex(point);
  fill(shape, std::move(lineString), line({1000, 1000, 7}, {0, 1000, 7}), line({0, 1000, 7}, {0, 0, 7}));
  auto polyline = imported<KyDbPolyline>(*reread(shape));
  const std::vector<Segment> segments = segmentsOf(*polyline);
  // Three vertices of the line string and one end from each line make five. The last repeats the
  // first, so the outline is closed by a vertex of its own.
  ASSERT_EQ(segments.size(), 5u);
  EXPECT_TRUE(isNear(segments[4].start, segments[0].start));
  EXPECT_NEAR(polyline->elevation(), 0.007, 1e-9);
}

TEST_F(V7Complex, WhatNoPolylineCanShowBecomesABlock) {
  useFile(true);
  auto bow = std::make_unique<MsV7Arc3D>();  // elliptical, from (1000, 0) to (-1000, 0)
  bow->setPrimaryAxis(1000);
  bow->setSecondaryAxis(400);
  bow->setSweepAngle(kPi);
  bow->setOrientation([] {
    MsV7Orientation<KyGePoint3d> flat;
    flat.setAxes({1, 0, 0}, {0, 0, 1});
    return flat;
  }());
  MsV7ComplexShape shape(true);
  // The line starts where the half ellipse ends but stops at (0, -500), which leaves the shape
  // open towards (1000, 0). The third part in the block closes it, from the end of the line back
  // to the start of the arc.
  fill(shape, std::move(bow), line({-1000, 0, 0}, {0, -500, 0}));
  auto reference = imported<KyDbBlockReference>(*reread(shape));
  ASSERT_TRUE(reference);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(reference->explode(parts), Status::Ok);
  ASSERT_EQ(parts.size(), 3u);  // with a line that closes the outline
  const KyDbLine* closing = KyDbLine::cast(parts[2].get());
  ASSERT_TRUE(closing);
  EXPECT_TRUE(isNear(closing->startPoint(), {0, -0.5, 0}));
  EXPECT_TRUE(isNear(closing->endPoint(), {1, 0, 0}));
}

// One of the components is itself a chain that needs a block, for which it must know the block table.
TEST_F(V7Complex, ComponentsInSeveralPlanesStandAlone) {
  useFile(true);
  auto nested = std::make_unique<MsV7ComplexChain>(true);
  auto bow = std::make_unique<MsV7Arc3D>();
  bow->setPrimaryAxis(500);
  bow->setSecondaryAxis(400);
  bow->setOrigin({0, 0, 9000});
  nested->addChild(std::move(bow));
  nested->addChild(line({500, 0, 9000}, {700, 300, 9000}));
  MsV7ComplexShape shape(true);
  // The second line climbs to 500 and the nested chain lies at 9000, so no single plane holds
  // them. The two lines come out as entities of their own, the nested chain as a block, and a last
  // line bridges the 10 units between the first two.
  fill(shape, line({0, 0, 0}, {1000, 0, 0}), line({1000, 10, 0}, {1000, 1000, 500}), std::move(nested));
  const KyDbObjectIdArray& ids = importAll(*reread(shape));
  ASSERT_EQ(ids.length(), 4);
  EXPECT_TRUE(Drawing::read<KyDbBlockReference>(ids[2]));
  auto bridge = Drawing::read<KyDbLine>(ids[3]);
  ASSERT_TRUE(bridge);
  EXPECT_TRUE(isNear(bridge->endPoint(), {1, 0.01, 0}));
}

TEST_F(V7Complex, FillsLieBelowTheOutlineAtItsHeight) {
  useFile(true, {0, 0, 1000});
  MsV7ComplexShape shape(true);  // a half disc
  // The arc runs from (1500, 700) to (-500, 700) and the line leads back. The origin lies at 1000,
  // so both the fill and the outline belong at a height of 3 m; the extents compared below include
  // it.
  fill(shape, arc({500, 700, 4000}, 1000, 0, kPi), line({-500, 700, 4000}, {1500, 700, 4000}));
  replaceFillsBySolid(shape, 200);
  const KyDbObjectIdArray& ids = importAll(*reread(shape));
  // The fill comes before the outline, so that the outline is drawn over it.
  ASSERT_EQ(ids.length(), 2);
  auto hatch = Drawing::read<KyDbHatch>(ids[0]);
  auto outline = Drawing::read<KyDbPolyline>(ids[1]);
  ASSERT_TRUE(hatch && outline);
  KyDbExtents filled, drawn;
  ASSERT_EQ(hatch->getGeomExtents(filled), Status::Ok);
  ASSERT_EQ(outline->getGeomExtents(drawn), Status::Ok);
  EXPECT_TRUE(isNear(filled, drawn, 0.01));
}

TEST_F(V7Complex, AnArcWithoutSweepIsFilledLikeAFullTurn) {
  MsV7ComplexShape shape(false);
  auto oval = std::make_unique<MsV7Arc2D>();
  oval->setPrimaryAxis(2000);
  oval->setSecondaryAxis(1000);
  oval->setSweepAngle(0);
  fill(shape, std::move(oval));
  replaceFillsBySolid(shape, 200);
  const KyDbObjectIdArray& ids = importAll(*reread(shape));
  ASSERT_EQ(ids.length(), 2);
  auto hatch = Drawing::read<KyDbHatch>(ids[0]);
  ASSERT_TRUE(hatch);
  // Half axes of 2 m and 1 m enclose pi * 2 * 1 square metres, which only a full turn can fill.
  EXPECT_NEAR(hatchArea(*hatch), 2 * kPi, 0.02);
}

TEST_F(V7Complex, OversizedShapesAreWrittenAsChains) {
  useFile(true);
  MsV7ComplexShape shape(true);
  shape.setColor(5);
  shape.setLevel(7);
  constexpr std::size_t kLines = 4000;
  // Line i starts at x = i, so a position along x tells how many lines came before it.
  for (std::size_t i = 0; i < kLines; ++i) shape.addChild(line({double(i), 0, 0}, {double(i + 1), 0, 0}));
  MsV7Elements chains, before;
  ASSERT_EQ(shape.splitIfOversized(file(), chains, before), MsV7Split::Replaced);
  ASSERT_EQ(chains.size(), 3u);
  std::size_t lines = 0;
  for (const auto& chain : chains) {
    EXPECT_LE(chain->estimateWords(), v7::kElementWordLimit);
    EXPECT_EQ(chain->getType(), v7::type::kComplexChain);
    EXPECT_EQ(chain->getLevel(), 7);
    EXPECT_EQ(static_cast<const MsV7GrElement&>(*chain).getColor(), 5);
    // Each chain must begin where the one before it stopped. Together with the sum at the end this
    // shows that no line is lost, doubled or out of order.
    EXPECT_EQ(chain->getRangeLow().x, static_cast<double>(lines));
    lines += chain->getChildCount();
  }
  EXPECT_EQ(lines, kLines);
}

TEST_F(V7Complex, BoundaryClosesAcrossGaps) {
  useFile(true);
  MsV7ComplexChain chain(true);
  // The two lines form an open angle. As a boundary it gets a third edge from (1000, 1000) back to
  // the start, and the flat pieces of the same chain are closed in the same way.
  fill(chain, line({0, 0, 0}, {1000, 0, 0}), line({1000, 0, 0}, {1000, 1000, 0}));
  KyDbHatch hatch;
  MsV7HatchLoops loops;
  ASSERT_EQ(chain.collectHatchLoops(loops, hatch), Status::Ok);
  ASSERT_EQ(loops.size(), 1u);
  const KyGeCurveArray& edges = loops.begin()->curves();
  ASSERT_EQ(edges.length(), 3);
  EXPECT_TRUE(edges[0]->startPoint() == edges[2]->endPoint());
  std::vector<KyGeLineSeg2d> pieces;
  chain.appendCurvePieces2d(pieces, {0, 0, 1}, 0.0);
  EXPECT_EQ(pieces.size(), 3u);
}
