// Straight and closed entities of a drawing into a file and into an empty drawing, through the functions that the
// module exports.
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/geometry.h"
#include "tests/support/hatch_area.h"
#include "tests/support/shown_drawing.h"
#include "tests/support/v7_export.h"

// Adds a polyline with a free number of vertices to the export fixture, so that the tests can go
// from short outlines to very long ones with the same shape.
class V7StraightRoad : public V7Export {
 protected:
  static std::unique_ptr<KyDbPolyline> polyline(int vertices, bool closed) {
    auto made = std::make_unique<KyDbPolyline>();
    for (int i = 0; i < vertices; ++i) {
      // The angle stays below 6, less than a full turn of about 6.28, so the last vertex never
      // meets the first. With 20 vertices it stops at 5.7, and only the closed flag joins the
      // ends. The factor 6.0 also keeps the division from being one of integers.
      const double angle = 6.0 * i / vertices;
      EXPECT_EQ(made->addVertexAt(i, {50 + 9 * std::cos(angle), 9 * std::sin(angle)}), Status::Ok);
    }
    EXPECT_EQ(made->setClosed(closed), Status::Ok);
    return made;
  }
};

TEST_F(V7StraightRoad, EntitiesComeBackInPlaceOrderAndLook) {
  MsDgnExportOptions keepLines;
  keepLines.optionByte = 1;
  for (bool isTilted : {false, true}) {
    // The tilt turns every entity out of the xy plane, so the second pass needs heights to
    // survive.
    const KyGeMatrix3d move =
        isTilted ? KyGeMatrix3d::rotation(1.0, KyGeVector3d{1, 2, 3}.normal(), {4, 5, 6}) : KyGeMatrix3d();
    Drawing source, returned;
    std::vector<std::unique_ptr<KyDbEntity>> entities;
    entities.push_back(std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 0}, KyGePoint3d{30, -4, 0}));
    entities.push_back(polyline(20, false));
    entities.push_back(polyline(20, true));
    entities.push_back(polyline(150, true));
    entities.push_back(std::make_unique<KyDbCircle>(KyGePoint3d{20, 5, 0}, KyGeVector3d{0, 0, 1}, 2.5));
    entities.push_back(
        std::make_unique<KyDbEllipse>(KyGePoint3d{30, 5, 0}, KyGeVector3d{0, 0, 1}, KyGeVector3d{3, 4, 0}, 0.5));
    std::vector<KyDbObjectId> before;
    // Each entity gets its own color, from 1 to 6, so a swapped order shows even between entities
    // of one class.
    std::int16_t color = 1;
    for (auto& entity : entities) {
      ASSERT_EQ(entity->transformBy(move), Status::Ok);
      ASSERT_EQ(entity->setColorIndex(static_cast<std::uint16_t>(color++)), Status::Ok);
      // The ids are kept in the order of adding; entity is null after the move.
      before.push_back(source.add(std::move(entity)));
    }
    ASSERT_EQ(takeOverTheRoad(source, returned, keepLines), Status::Ok);
    const auto after = entitiesOf(returned.database.modelSpaceId());
    // Equal counts mean that even the polyline with 150 vertices comes back as one entity. They
    // also guard the indexing below.
    ASSERT_EQ(after.size(), before.size());
    for (std::size_t i = 0; i < before.size(); ++i) {
      const KyDbEntity* original = kydbPeek<KyDbEntity>(before[i]);
      EXPECT_EQ(after[i]->isA(), original->isA());
      EXPECT_EQ(after[i]->color().color(), original->color().color()) << i;
      KyDbExtents expected, box;
      ASSERT_EQ(original->getGeomExtents(expected), Status::Ok);
      ASSERT_EQ(after[i]->getGeomExtents(box), Status::Ok);
      EXPECT_TRUE(isNear(box, expected, 1e-3)) << i;
    }
  }
}

// The result of the first trip is the source of the second, so a width that was split up or
// rounded on the way would be carried on and show at the end.
TEST_F(V7StraightRoad, LongPolylinesKeepTheirOneWidthHoweverOftenTheyTravel) {
  for (bool isClosed : {false, true}) {
    Drawing source, returned, again;
    auto wide = polyline(2500, isClosed);
    ASSERT_EQ(wide->setConstantWidth(0.3), Status::Ok);
    source.add(std::move(wide));
    ASSERT_EQ(takeOverTheRoad(source, returned), Status::Ok);
    ASSERT_EQ(takeOverTheRoad(returned, again), Status::Ok);
    const auto after = entitiesOf(again.database.modelSpaceId());
    ASSERT_EQ(after.size(), 1u);
    double width = 0.0;
    // This returns Ok only if the whole polyline has one width; a single vertex that deviates is
    // enough to fail.
    EXPECT_EQ(KyDbPolyline::cast(after[0])->getConstantWidth(width), Status::Ok) << isClosed;
    EXPECT_NEAR(width, 0.3, 1e-6);
  }
}

TEST_F(V7StraightRoad, OldPolylinesKeepTheirWidths) {
  // The pairs are the start and end width for each of the four vertices. In the second list the
  // width drops from 0.6 to 0.3 between two segments, without a taper.
  const std::pair<const char*, std::vector<std::pair<double, double>>> widths[] = {
      {"even", {{0.6, 0.6}, {0.6, 0.6}, {0.6, 0.6}, {0.6, 0.6}}},
      {"in steps", {{0.6, 0.6}, {0.6, 0.6}, {0.3, 0.3}, {0.3, 0.3}}}};
  for (const auto& [name, ofVertices] : widths) {
    for (const bool isClosed : {false, true}) {
      for (const Polyline2dType type : {Polyline2dType::Simple, Polyline2dType::Cubic}) {
        // The binding refers to the array itself, so comparing addresses tells which entry is at
        // hand. Fitted polylines run with even widths only, which leaves six combinations of the
        // eight.
        if (type != Polyline2dType::Simple && &ofVertices != &widths[0].second) continue;
        auto polyline = std::make_unique<KyDb2dPolyline>();
        polyline->setPolyType(type);
        ASSERT_EQ(polyline->setClosed(isClosed), Status::Ok);
        const KyGePoint3d points[] = {{1, 2, 0}, {9, 3, 0}, {11, 12, 0}, {-3, 8, 0}};
        for (std::size_t i = 0; i < 4; ++i) {
          auto vertex = std::make_unique<KyDb2dVertex>(points[i], 0.0, ofVertices[i].first, ofVertices[i].second);
          ASSERT_EQ(polyline->appendVertex(vertex), Status::Ok);
        }
        if (type != Polyline2dType::Simple) (void)polyline->splineFit();
        Drawing source, returned;
        // Only the closed cases are tilted, and the added line runs along z, so the open ones stay
        // flat.
        if (isClosed) {  // in a 3D design
          (void)polyline->transformBy(KyGeMatrix3d::rotation(0.7, KyGeVector3d{3, 1, 0}.normal(), {4, 5, 6}));
          auto upright = std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0, 0, 1});
          (void)upright->setLineWeight(30);
          source.add(std::move(upright));
        }
        source.add(std::move(polyline));
        ASSERT_EQ(takeOverTheRoad(source, returned), Status::Ok);
        // The comparison is of what is drawn, not of classes or vertices, so an entity may return
        // as another kind.
        const ShownDrawing before(source.database), after(returned.database);
        // Both directions are needed: the first finds marks that were lost, the second those that
        // were added. marks[0] is read only when the expectation fails, and then the list has at
        // least one entry.
        for (const auto& marks : {before.missingFrom(after), after.missingFrom(before)})
          EXPECT_TRUE(marks.empty()) << name << (isClosed ? ", closed" : "")
                                     << (type == Polyline2dType::Simple ? "" : ", fitted") << ": " << marks[0].what
                                     << " at " << marks[0].at.x << " " << marks[0].at.y << " " << marks[0].at.z;
      }
    }
  }
}

TEST_F(V7StraightRoad, AFittedPolylineKeepsItsTaper) {
  auto polyline = std::make_unique<KyDb2dPolyline>();
  polyline->setPolyType(Polyline2dType::Cubic);
  for (const double x : {0.0, 1.0, 2.0, 3.0}) {
    // Each segment starts as wide as the one before it ended: 0.2 to 0.3, then 0.3 to 0.4 and so
    // on. The taper is even, so one start and one end width can describe the whole curve.
    auto vertex = std::make_unique<KyDb2dVertex>(KyGePoint3d{x, x * x, 0}, 0.0, 0.2 + 0.1 * x, 0.3 + 0.1 * x);
    ASSERT_EQ(polyline->appendVertex(vertex), Status::Ok);
  }
  drawing.add(std::move(polyline));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  double start = 0.0, end = 0.0;
  const auto& curve = only<MsV7GrElement>(v7::type::kBSplineCurve);
  ASSERT_TRUE(curve.getStartWidth(start) && curve.getEndWidth(end));
  // The start comes from the first vertex, the end from the last one at x = 3: 0.3 + 0.3 = 0.6.
  EXPECT_NEAR(start, 0.2, 1e-9);  // in master units
  EXPECT_NEAR(end, 0.6, 1e-9);
}

TEST_F(V7StraightRoad, AChainKeepsItsLinetypeGeneration) {
  auto polyline = std::make_unique<KyDbPolyline>();
  // The bulge makes the first segment an arc and the second stays straight; together they are
  // written as a complex chain, the type looked up below.
  ASSERT_EQ(polyline->addVertexAt(0, {0, 0}, 0.5), Status::Ok);
  ASSERT_EQ(polyline->addVertexAt(1, {3, 0}), Status::Ok);
  ASSERT_EQ(polyline->addVertexAt(2, {3, 4}), Status::Ok);
  polyline->setPlinegen(true);
  drawing.add(std::move(polyline));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const MsLineStyleModifiers* modifiers = only<MsV7GrElement>(v7::type::kComplexChain).getModifiers();
  // The pointer is tested first, since an element may have no modifiers.
  EXPECT_TRUE(modifiers && modifiers->has(MsLineStyleModifiers::kModeOff));
}

TEST_F(V7StraightRoad, FilledAreasComeBackAsOutlineAndFill) {
  Drawing source, returned;
  source.add(std::make_unique<KyDbSolid>(KyGePoint3d{0, 0, 0}, KyGePoint3d{4, 0, 0}, KyGePoint3d{0, 3, 0},
                                         KyGePoint3d{4, 3, 0}));
  ASSERT_EQ(takeOverTheRoad(source, returned), Status::Ok);
  const auto after = entitiesOf(returned.database.modelSpaceId());
  // One solid gives two entities, the outline and its fill, and both must cover the whole area.
  // The fill is the second one.
  ASSERT_EQ(after.size(), 2u);
  for (const KyDbEntity* entity : after) {
    KyDbExtents box;
    ASSERT_EQ(entity->getGeomExtents(box), Status::Ok);
    EXPECT_TRUE(isNear(box, {{0, 0, 0}, {4, 3, 0}}, 1e-3));
  }
  const KyDbHatch* fill = KyDbHatch::cast(after[1]);
  ASSERT_TRUE(fill);
  EXPECT_TRUE(fill->isSolidFill());
}

TEST_F(V7StraightRoad, AHatchKeepsItsHole) {
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0.6, 0.8}}) {
    Drawing source, returned;
    auto hatch = std::make_unique<KyDbHatch>();
    ASSERT_EQ(hatch->setNormal(normal), Status::Ok);
    ASSERT_EQ(hatch->setPattern(HatchPatternType::PreDefined, L"SOLID"), Status::Ok);
    ASSERT_EQ(hatch->appendLoop(hatchloop::kExternal, {{0, 0}, {10, 0}, {10, 10}, {0, 10}}, {}), Status::Ok);
    // Two vertices with a bulge of 1 are two half circles, so the hole is a circle of radius 2
    // around (5, 5).
    ASSERT_EQ(hatch->appendLoop(hatchloop::kDefault, {{3, 5}, {7, 5}}, {1, 1}), Status::Ok);
    const double area = hatchArea(*hatch);
    source.add(std::move(hatch));
    ASSERT_EQ(takeOverTheRoad(source, returned), Status::Ok);
    const auto& fill = onlyOf<KyDbHatch>(entitiesOf(returned.database.modelSpaceId()));
    // The square less the hole is 100 - 12.57 = 87.43. A lost hole would be off by 12.57, far more
    // than the 0.2 allowed for curves that come back slightly changed.
    EXPECT_NEAR(hatchArea(fill), area, 0.2);
  }
}
