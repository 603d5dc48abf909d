/*
 * Sends closed outlines and filled areas of a drawing into shape elements and back, and also
 * imports shapes built by hand. Most tests take an element through export, a second reading and
 * import, then compare corners, widths and fills. A shape lists its first corner again at the end,
 * which is why vertex counts are one higher than the number of corners.
 */
#include "v7/geometry/shape.h"

#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_conversion.h"
#include "v7/fills/filled_hatch.h"

using V7Shape = V7Conversion;

namespace {

// Points are given in the plane of the normal. Each is added at the current vertex count, that is,
// at the end, so the order of the list is kept.
KyDbPolyline ring(const std::vector<KyGePoint2d>& points, const KyGeVector3d& normal = KyGeVector3d::kUnitZ) {
  KyDbPolyline polyline;
  EXPECT_EQ(polyline.setNormal(normal), Status::Ok);
  for (const KyGePoint2d& point : points) EXPECT_EQ(polyline.addVertexAt(polyline.numVerts(), point), Status::Ok);
  EXPECT_EQ(polyline.setClosed(true), Status::Ok);
  return polyline;
}

const std::vector<KyGePoint2d> kSquare{{1, 0}, {2, 0}, {2, 1}, {1, 1}};

}  // namespace

TEST_F(V7Shape, ClosedPolylinesKeepTheirCornersInAnyPlane) {
  for (bool is3D : {false, true}) {
    useFile(is3D, {700, 0, 0});
    for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, KyGeVector3d{0.6, 0, 0.8}}) {
      KyDbPolyline source = ring(kSquare, normal);
      ASSERT_EQ(source.setConstantWidth(0.5), Status::Ok);
      std::unique_ptr<MsV7Element> element = reread(*exported(source));
      ASSERT_EQ(element->getType(), v7::type::kShape);
      auto polyline = imported<KyDbPolyline>(*element);
      ASSERT_EQ(polyline->numVerts(), 5);
      // Index 4 is the repeated first corner, so i % 4 compares it with corner 0.
      for (int i = 0; i < 5; ++i) {
        KyGePoint3d expected, point;
        ASSERT_EQ(source.getPointAt(i % 4, expected), Status::Ok);
        ASSERT_EQ(polyline->getPointAt(i, point), Status::Ok);
        // A flat file drops the height, so a tilted square comes back as its projection onto the
        // xy plane.
        EXPECT_TRUE(isNear(point, {expected.x, expected.y, is3D ? expected.z : 0.0}, kOneUnit));
      }
      double width;
      EXPECT_EQ(polyline->getConstantWidth(width), Status::Ok);
      EXPECT_NEAR(width, 0.5, 1e-9);
    }
  }
}

TEST_F(V7Shape, FilledAreasBecomeShapesWithASolidFill) {
  struct Case {
    KyGePoint3d last;
    PooledVector<KyGePoint2d> outline;
  };
  // A solid names its corners crosswise, the third lying opposite the second. The outline must
  // swap the last two, or its sides would cross. When both coincide, one is dropped and a triangle
  // of four points remains.
  for (const Case& c : {Case{{4, 3, 0}, {{0, 0}, {4000, 0}, {4000, 3000}, {0, 3000}, {0, 0}}},
                        Case{{0, 3, 0}, {{0, 0}, {4000, 0}, {0, 3000}, {0, 0}}}}) {
    KyDbSolid solid({0, 0, 0}, {4, 0, 0}, {0, 3, 0}, c.last);
    ASSERT_EQ(solid.setColorIndex(3), Status::Ok);
    std::unique_ptr<MsV7Element> element = reread(*exported(solid));
    const auto& shape = static_cast<const MsV7Shape2D&>(*element);
    EXPECT_EQ(shape.points(), c.outline);
    ASSERT_EQ(shape.getFillLinkages().size(), 1u);
    EXPECT_EQ(static_cast<const MsV7FilledHatch&>(*shape.getFillLinkages()[0]).getFillColor(), shape.getColor());
  }
}

TEST_F(V7Shape, AFillLiesInTheShapesPlaneAndNeverHidesItsOutline) {
  useFile(true);
  MsV7Shape3D shape;
  // The plane rises 3000 over 4000 in y, so its normal is (0, -3, 4) / 5 = (0, -0.6, 0.8). The
  // corner (0, 0, 5) lies 5 * 0.8 = 4 along it, the elevation expected below.
  shape.setPoints({{0, 0, 5000}, {4000, 0, 5000}, {4000, 4000, 8000}, {0, 4000, 8000}, {0, 0, 5000}});
  shape.setColor(3);
  for (std::uint8_t fill : {3, 4}) {
    replaceFillsBySolid(shape, fill);
    const KyDbObjectIdArray& ids = importAll(*reread(shape));
    ASSERT_EQ(ids.length(), 2);
    // A fill in the outline's color 3 follows the outline; one in another color comes before it
    // and so lies beneath.
    auto hatch = Drawing::read<KyDbHatch>(ids[fill == 3 ? 1 : 0]);
    ASSERT_TRUE(hatch);
    EXPECT_TRUE(hatch->isSolidFill());
    EXPECT_TRUE(hatch->associative());
    EXPECT_TRUE(isNear(hatch->normal(), {0, -0.6, 0.8}, 1e-6));
    EXPECT_NEAR(hatch->elevation(), 4.0, 1e-6);
    KyDbExtents box;
    ASSERT_EQ(hatch->getGeomExtents(box), Status::Ok);
    EXPECT_TRUE(isNear(box, {{0, 0, 5}, {4, 4, 8}}, kOneUnit));
  }
}

TEST_F(V7Shape, AnOutlineThatIsNotFlatStaysAPolylineWithoutFill) {
  useFile(true);
  MsV7Shape3D shape;
  // The fourth corner is lifted out of the plane of the other three, so no flat polyline or hatch
  // can hold this outline.
  shape.setPoints({{0, 0, 0}, {9000, 0, 0}, {9000, 9000, 0}, {0, 9000, 5000}, {0, 0, 0}});
  replaceFillsBySolid(shape, 2);
  EXPECT_TRUE(imported<KyDb3dPolyline>(shape)->isClosed());
}

TEST_F(V7Shape, WidthsGrowAlongTheOutline) {
  MsV7Shape2D shape;
  shape.setPoints({{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}});  // does not return to its start
  shape.modifiers().flags = MsLineStyleModifiers::kStartWidth | MsLineStyleModifiers::kEndWidth;
  // The start width stays 0. The sides are equally long, so each of the four, the closing one
  // included, adds 4 / 4 = 1.
  shape.modifiers().endWidth = 4;
  auto polyline = imported<KyDbPolyline>(shape);
  ASSERT_EQ(polyline->numVerts(), 5);
  for (int i = 0; i < 4; ++i) {
    double start, end;
    ASSERT_EQ(polyline->getWidthsAt(i, start, end), Status::Ok);
    EXPECT_NEAR(start, i, 1e-9);
    EXPECT_NEAR(end, i + 1, 1e-9);
  }
}

TEST_F(V7Shape, WithTooManyVerticesItIsWrittenAsLineStrings) {
  MsV7Shape2D shape;
  for (int i = 0; i < 98; ++i) shape.appendVertex({double(i), 0});
  MsV7Elements pieces, before;
  ASSERT_EQ(shape.splitIfOversized(file(), pieces, before), MsV7Split::Replaced);
  ASSERT_EQ(pieces.size(), 2u);
  // The x of a vertex is its index, so the first piece ends at vertex 96 and the second begins
  // there. The shared vertex keeps the outline free of a gap.
  EXPECT_EQ(pieces[0]->getRangeHigh().x, 96);
  EXPECT_EQ(pieces[1]->getRangeLow().x, 96);
}
