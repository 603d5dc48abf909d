// Lines of V7 files against straight entities of drawings.
#include <numbers>

#include "platform/host/entities/db_polyline.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "v7/geometry/design_cube.h"
#include "v7/geometry/line.h"

using V7LineConversion = V7Conversion;

// Sends a line, a ray and an xline through a file and back. In 2D the height is lost, so placed
// expects 0 there; both directions lie flat and therefore survive in either kind of file.
TEST_F(V7LineConversion, StraightEntitiesComeBackWithTheirGeometry) {
  const KyGePoint3d a{1.25, 2.0, 3.0}, b{-4.0, 5.0, 6.5};
  for (bool is3D : {false, true}) {
    useFile(is3D, {5000, -300, is3D ? 1000.0 : 0.0});
    const auto placed = [&](const KyGePoint3d& p) { return KyGePoint3d{p.x, p.y, is3D ? p.z : 0.0}; };
    auto line = imported<KyDbLine>(*reread(*exported(KyDbLine(a, b))));
    EXPECT_TRUE(isNear(line->startPoint(), placed(a), kOneUnit));
    EXPECT_TRUE(isNear(line->endPoint(), placed(b), kOneUnit));

    KyDbRay ray;
    ASSERT_EQ(ray.setBasePoint(a), Status::Ok);
    ASSERT_EQ(ray.setUnitDir({0.6, 0.8, 0.0}), Status::Ok);
    auto rayAgain = imported<KyDbRay>(*reread(*exported(ray)));
    EXPECT_TRUE(isNear(rayAgain->basePoint(), placed(a), kOneUnit));
    EXPECT_TRUE(isNear(rayAgain->unitDir(), ray.unitDir(), 1e-6));

    KyDbXline xline;
    ASSERT_EQ(xline.setBasePoint(a), Status::Ok);
    ASSERT_EQ(xline.setUnitDir({0.0, -1.0, 0.0}), Status::Ok);
    auto xlineAgain = imported<KyDbXline>(*reread(*exported(xline)));
    EXPECT_TRUE(isNear(xlineAgain->basePoint(), placed(a), kOneUnit));
    EXPECT_TRUE(isNear(xlineAgain->unitDir(), xline.unitDir(), 1e-6));
  }
}

// An endless entity is stored as a line with a finite end, so the import has to tell from the
// points whether it is still endless.
TEST_F(V7LineConversion, ARayThatWasTrimmedIsTheLineThatIsLeft) {
  KyDbRay ray;
  KyDbXline xline;
  ray.setBasePoint({1, 2, 0});
  xline.setBasePoint({1, 2, 0});
  for (const KyDbEntity* endless : std::initializer_list<const KyDbEntity*>{&ray, &xline}) {
    const std::unique_ptr<MsV7Element> element = reread(*exported(*endless));
    auto& line = static_cast<MsV7Line2D&>(*element);
    // Moving the start along the line leaves the far end alone, so the entity remains unbounded.
    line.setStartPoint(line.start() + KyGeVector2d{20000, 0});
    EXPECT_TRUE(KyDbUnboundedLine::cast(imported<KyDbEntity>(line).get()));  // it has another beginning
    // Now the end lies 10000 units behind the start, and a plain line of length 10 is left. This
    // holds for the xline too.
    line.setEndPoint(line.start() + KyGeVector2d{10000, 0});
    const auto left = imported<KyDbLine>(line);
    EXPECT_NEAR(left->endPoint().distanceTo(left->startPoint()), 10, 1e-6);
  }
}

TEST_F(V7LineConversion, WidthsMakeAPolylineAtTheHeightOfTheLine) {
  useFile(true, {0, 0, 1000});
  KyDbPolyline source;
  ASSERT_EQ(source.addVertexAt(0, {0, 0}, 0.0, 1.0, 3.0), Status::Ok);
  ASSERT_EQ(source.addVertexAt(1, {10, 0}), Status::Ok);
  ASSERT_EQ(source.setElevation(2.5), Status::Ok);
  std::unique_ptr<MsV7Element> element = exported(source);
  // A polyline with two vertices is written as a simple line; its widths have to travel along with
  // it.
  ASSERT_EQ(element->getType(), v7::type::kLine);
  auto polyline = imported<KyDbPolyline>(*reread(*element));
  EXPECT_NEAR(polyline->elevation(), 2.5, kOneUnit);
  double start = 0, end = 0;
  ASSERT_EQ(polyline->getWidthsAt(0, start, end), Status::Ok);
  EXPECT_NEAR(start, 1.0, 1e-9);
  EXPECT_NEAR(end, 3.0, 1e-9);

  // Turned by a quarter about X: the plane of the line stands upright.
  const double half = std::sqrt(0.5);
  auto& line = static_cast<MsV7Line3D&>(*element);
  // The flag is added with |= because the record already holds the widths, without which the
  // import would give no polyline.
  line.modifiers().flags |= MsLineStyleModifiers::kRotation;
  // The scalar part comes first: cosine and sine of 45 degrees make a turn of 90 degrees about X.
  line.modifiers().rotation = {half, half, 0, 0};
  auto upright = imported<KyDbPolyline>(line);
  KyGePoint3d first;
  ASSERT_EQ(upright->getPointAt(0, first), Status::Ok);
  EXPECT_TRUE(isNear(first, {0, 0, 2.5}, kOneUnit));
  // The normal may point along +Y or -Y, as both describe the same plane.
  EXPECT_NEAR(std::abs(upright->normal().y), 1.0, 1e-9);
}

TEST_F(V7LineConversion, WidthsLeaveTheDashes) {
  MsV7Line2D dashed;
  dashed.setEndPoint({9000, 0});
  dashed.setLineStyle(2);
  // The name is taken before any widths exist and serves as the reference for the wide version.
  const KyString linetype = imported<KyDbLine>(dashed)->linetypeName();
  MsLineStyleModifiers& record = dashed.modifiers();
  record.flags = MsLineStyleModifiers::kStartWidth;
  record.startWidth = 0.5;
  auto wide = imported<KyDbPolyline>(*reread(dashed));
  EXPECT_TRUE(wide->hasWidth());
  EXPECT_EQ(wide->linetypeName(), linetype);
  // If the style gave a continuous line, the equality above could hold even though the dashes were
  // lost.
  EXPECT_FALSE(linetype.equalsNoCase(L"Continuous"));
  dashed.setLineStyle(3);  // as other programs change it: the record keeps the old one
  EXPECT_NE(imported<KyDbPolyline>(*reread(dashed))->linetypeName(), linetype);
}

TEST_F(V7LineConversion, ALineWithoutLengthIsAPointAndOneOfAnUnknownKindNothing) {
  MsV7Line2D line;
  // Start and end coincide, so the import gives a point, at a thousandth of the element's
  // coordinates.
  line.setStartPoint({10, 20});
  line.setEndPoint({10, 20});
  EXPECT_TRUE(isNear(imported<KyDbPoint>(line)->position(), {0.01, 0.02, 0}));
  v7words::Words words = writeWords(line);
  for (std::uint16_t kind : {1, 2, 4}) {  // a ray without a direction too
    const v7words::Words linkage = v7words::linkage(0x56E9, v7words::plainInteger(kind));
    // The body is all zeros, so start and end coincide here as well. Without the linkage that
    // would be a point; with it nothing may be created.
    std::unique_ptr<MsV7Element> other = elementOf(v7words::element(3, {}, v7words::Words(8, 0), {linkage}));
    EXPECT_TRUE(importAll(*other).isEmpty()) << kind;
  }
}

// Coordinates have to fit into signed 32-bit integers, and longer segments are cut where they
// leave that cube. The cases are a segment that ends exactly on a corner and stays, one cut at its
// end, one cut at both ends, and one wholly outside, which collapses to the origin.
TEST(V7DesignCube, CutsSegmentsAtItsFaces) {
  constexpr double low = -2147483648.0, high = 2147483647.0, far = 8e9;
  struct Case {
    KyGePoint3d start, end, clippedStart, clippedEnd;
  };
  for (const Case& c : {Case{{1, 2, 3}, {high, low, 0}, {1, 2, 3}, {high, low, 0}},
                        Case{{0, 0, 0}, {far, far / 2, 0}, {0, 0, 0}, {high, high / 2, 0}},
                        Case{{-far, 0, -far}, {far, 0, far}, {low, 0, low}, {high, 0, high}},
                        Case{{far, 0, 0}, {far + 1, far, 0}, {0, 0, 0}, {0, 0, 0}}}) {
    KyGePoint3d start = c.start, end = c.end;
    clipSegmentToDesignCube(start, end);
    EXPECT_TRUE(isNear(start, c.clippedStart, 1.0));
    EXPECT_TRUE(isNear(end, c.clippedEnd, 1.0));
  }
}

TEST_F(V7LineConversion, AWideLineKeepsItsSlope) {
  useFile(true);
  // A polyline is flat, so its plane has to be tilted to contain a rising line. The second end is
  // the edge case: seen from above that line has no length, and so no direction to build a plane
  // from.
  for (const KyGePoint3d& end : {KyGePoint3d{4, 0, 3}, KyGePoint3d{0, 0, 3}}) {
    MsV7Line3D line;
    line.setEndPoint(KyGePoint3d() + end.toVector() * 1000);
    line.modifiers().flags |= MsLineStyleModifiers::kStartWidth;
    line.modifiers().startWidth = 0.5;
    auto polyline = imported<KyDbPolyline>(*reread(line));
    ASSERT_TRUE(polyline && polyline->hasWidth());
    KyGePoint3d reached;
    ASSERT_EQ(polyline->getEndPoint(reached), Status::Ok);
    EXPECT_TRUE(isNear(reached, end));
  }
}
