// Dimensions follow the objects that they measure, after an import and after a trip through a file.
#include "platform/dgn/element/cells.h"
#include "platform/dgn/file/model.h"
#include "platform/host/annotation/db_dim_assoc.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "tests/v8/dimension/dimension_fixture.h"
#include "v8/dimension/dimension.h"

namespace {

using Root = MsAttrDepGenericEntryIDValue;

// The path lists ids from the outermost object inwards, followed by an edge where the object has
// several. Edges count from 1.
struct Snap {
  SnapType type;
  KyDbObjectPath path;
  // Stays empty except for an intersection, which needs a second object.
  KyDbObjectPath crossing{};
};

// The index says which point of the dimension is tied; for a linear one, 0 and 1 are its two
// extension points. The near point matters where an object offers several places, as two curves
// that cross twice do. A failed assertion in here leaves this function, not the test.
void tie(KyDbObjectId dimension, const std::vector<std::pair<int, Snap>>& snaps, const KyGePoint3d& near = {}) {
  auto association = std::make_unique<KyDbDimAssoc>();
  for (const auto& [index, snap] : snaps) {
    auto reference = std::make_unique<KyDbOsnapPointRef>(near);
    reference->setSnapType(snap.type);
    reference->setMainPath(snap.path);
    reference->setIntersectionPath(snap.crossing);
    // The place found on the object replaces the near point. If none is found, the near point
    // stays.
    if (KyGePoint3d point; succeeded(reference->findPoint(point))) reference->setPoint(point);
    ASSERT_EQ(association->setPointRef(index, reference), Status::Ok);
  }
  KyDbObjectId id;
  ASSERT_EQ(kydbPostDimAssoc(dimension, association.get(), id), Status::Ok);
  // Once posted, the association belongs to the database, so the unique_ptr must let go of it.
  // Until the assertion above has passed, it still owns it and would delete it.
  const KyDbOpened<KyDbDimAssoc> posted(association.release());
  // Moves the tied points onto their objects. The tests can therefore create a dimension with a
  // rough point such as (1, 1, 0) and still measure to the real place.
  ASSERT_EQ(kydbUpdateDimension(dimension), Status::Ok);
}

// Gives null for a dimension without an association. The result belongs to the association in the
// drawing and must not be used after that drawing is gone.
const KyDbOsnapPointRef* referenceOf(const KyDbEntity* dimension, int index) {
  KyDbObjectId id;
  return succeeded(kydbGetDimAssocId(dimension->objectId(), id)) ? kydbPeek<KyDbDimAssoc>(id)->pointRef(index)
                                                                 : nullptr;
}

// The edges are (0, 0) to (40, 0), on to (40, 20), on to (0, 20) and on to (0, 30). A bulge
// belongs to the vertex where its edge starts, so the one at index 2 bends the third edge; a bulge
// of 1 makes it a half circle about (20, 20).
KyDbPolyline polyline(double bulge) {
  KyDbPolyline made;
  int index = 0;
  for (const KyGePoint2d& point : {KyGePoint2d{0, 0}, {40, 0}, {40, 20}, {0, 20}, {0, 30}}) {
    (void)made.addVertexAt(index, point, index == 2 ? bulge : 0.0);
    ++index;
  }
  return made;
}

// The roots of the last dimension of a file.
std::vector<Root> writtenRoots(const KyString& file) {
  // The file is opened by itself and not through the import, so the tests see what the export
  // wrote even where the import would hide a mistake.
  const V8Design design = V8Design::open(file);
  MsAttrDependencyMgr dependencies;
  for (const DgnModelIndexEntry& entry : design.file().GetModelIndexCollection()) {
    DgnModel* model = design.file().LoadRootModelById(entry.id);
    for (const ElementRefPtr& element : *model->GetGraphicElementsP()) {
      if (element->data.type != dgntype::kDimension) continue;
      MsDimension wrapper(design.is3d());
      EXPECT_EQ(wrapper.readUserDataLinkages({element, model}), Status::Ok);
      // Overwritten by each further dimension, which leaves the ties of the last one.
      dependencies = wrapper.dependencies();
    }
  }
  std::vector<Root> roots;
  const MsAttrDependencyBase* ties = dependencies.findGenericByAppValue(dimassoc::kPoints);
  // Without ties the pointer is null and the list stays empty. The roots are copied, as they
  // belong to an object that ends with this function.
  for (std::size_t i = 0; ties && i < ties->getRootCount(); ++i) roots.push_back(*ties->getRoot(i));
  return roots;
}

}  // namespace

// The second extension point is tied to an object and the first stays at x = -10. After the trip
// the object moves by 7 along the direction that is measured, so the dimension must grow by
// exactly 7; one that lost its tie would keep its old length.
TEST_P(V8Dimensions, MovingTheObjectMovesTheDimensionAfterTheTrip) {
  struct Case {
    const char* what;
    // Called only after the dimension has been added, so that the object comes second in the
    // drawing.
    std::function<Snap()> make;
  };
  for (const Case& c : {
           Case{"the end of a line",
                [&] {
                  return Snap{SnapType::End, {{add(KyDbLine({0, 0, 0}, {30, 4, 0}))}}};
                }},
           Case{"its middle",
                [&] {
                  return Snap{SnapType::Middle, {{add(KyDbLine({0, 0, 0}, {30, 4, 0}))}}};
                }},
           Case{"a corner",
                [&] {
                  // The third edge starts at (40, 20), so the dimension measures 50 from x = -10.
                  return Snap{SnapType::Start, {{add(polyline(0))}, 3}};
                }},
           Case{"a corner behind an arc",
                [&] {
                  // The fourth edge ends at (0, 30). The arc in front of it breaks the outline up,
                  // so its number in the polyline is not its number in the element.
                  return Snap{SnapType::End, {{add(polyline(1))}, 4}};
                }},
           Case{"the centre of that arc",
                [&] {
                  // The third edge is the half circle about (20, 20), which gives a measurement of
                  // 30.
                  return Snap{SnapType::Center, {{add(polyline(1))}, 3}};
                }},
           Case{"the centre of an arc",
                [&] {
                  return Snap{SnapType::Center, {{add(KyDbArc({20, 5, 0}, KyGeVector3d::kUnitZ, 4, 1, 3))}}};
                }},
           Case{"the start of an arc",
                [&] {
                  // The start lies at an angle of 1 radian, thus at x = 20 + 4 cos 1, or about
                  // 22.16.
                  return Snap{SnapType::Start, {{add(KyDbArc({20, 5, 0}, KyGeVector3d::kUnitZ, 4, 1, 3))}}};
                }},
           Case{"the end of a spline",
                [&] {
                  return Snap{SnapType::End, {{add(KyDbSpline({{0, 0, 0}, {9, 7, 0}, {20, 1, 0}, {30, 4, 0}}))}}};
                }},
           Case{"the end of a straight spline, which becomes a line string",
                [&] {
                  const std::vector<KyGePoint3d> points{{0, 0, 0}, {9, 7, 0}, {20, 1, 0}, {30, 4, 0}};
                  // Degree 1 with four points takes six knots, the outer ones doubled, and gives
                  // straight segments from point to point.
                  return Snap{SnapType::End, {{add(KyDbSpline(1, false, false, false, points, {0, 0, 1, 2, 3, 3}))}}};
                }},
           Case{"a paragraph text",
                [&] {
                  KyDbMText text;
                  text.setContents(L"two\\Plines"), text.setLocation({20, 5, 0});
                  return Snap{SnapType::Insertion, {{add(text)}}};
                }},
           Case{"a line in a turned block",
                [&] {
                  const KyDbObjectId block = source->addBlock(L"Door");
                  // A first line that is not tied, so that taking just any line of the block would
                  // be noticed.
                  add(KyDbLine({0, 0, 0}, {0, 3, 0}), block);
                  const KyDbObjectId line = add(KyDbLine({0, 0, 0}, {10, 0, 0}), block);
                  KyDbBlockReference reference({15, 2, 0}, block);
                  reference.setRotation(0.5);
                  reference.setScaleFactors({2, 2, 2});
                  // The path leads through the reference to the line. Its end at 10 is doubled to
                  // 20 and turned by 0.5 radians, so it lands at about (32.55, 11.59) and the
                  // dimension measures about 42.55.
                  return Snap{SnapType::End, {{add(reference), line}}};
                }},
       }) {
    startOver();
    // Before its object, which so has no id yet when the dimension is written or read.
    const KyDbObjectId id = add(KyDbRotatedDimension(0.0, {-10, 0, 0}, {1, 1, 0}, {0, 50, 0}));
    tie(id, {{1, c.make()}});
    // Taken after the tie, which has already moved the rough point (1, 1, 0) onto the object.
    const double before = kydbPeek<KyDbDimension>(id)->measurement();

    const auto made = trip();
    // The dimension was added first and comes back first, the object second. Lines inside a block
    // do not count here.
    ASSERT_EQ(made.size(), 2u) << c.what;
    const KyDbDimension& dimension = *KyDbDimension::cast(made[0]);
    EXPECT_NEAR(dimension.measurement(), before, 1e-7) << c.what;
    // The difference of two places gives a direction within the plane of the test, which need not
    // be the world's x axis.
    const KyGeMatrix3d shift = KyGeMatrix3d::translation(at(7, 0) - at(0, 0));
    ASSERT_EQ(Drawing::write<KyDbEntity>(made[1]->objectId())->transformBy(shift), Status::Ok);
    ASSERT_EQ(kydbUpdateDimension(dimension.objectId()), Status::Ok) << c.what;
    EXPECT_NEAR(dimension.measurement(), before + 7, 1e-7) << c.what;
    // The text on display must have followed the new measurement as well.
    EXPECT_EQ(shown(dimension), value(dimension)) << c.what;
  }
}

// One along an axis goes on measuring along it.
TEST_P(V8Dimensions, ADimensionAlongWhatItMeasuresTurnsWithIt) {
  // The first line is 5 long and slanted. When its end moves to (5, 0), the dimension turns along
  // and still reads 5. The second stands upright, so its dimension keeps to the vertical and reads
  // 0 once the line lies level.
  for (const auto& [end, measurement] : {std::pair{KyGePoint3d{4, 3, 0}, 5.0}, {{0, 5, 0}, 0.0}}) {
    startOver();
    const KyDbObjectId line = add(KyDbLine({0, 0, 0}, end));
    const KyDbObjectId id = add(KyDbAlignedDimension({0, 0, 0}, end, {-2, 1, 0}));
    tie(id, {{0, Snap{SnapType::Start, {{line}}}}, {1, Snap{SnapType::End, {{line}}}}});
    const auto made = trip();
    ASSERT_EQ(made.size(), 2u);
    const KyDbDimension& dimension = *KyDbDimension::cast(made[1]);
    EXPECT_NEAR(dimension.measurement(), 5.0, 1e-7);
    // Only the line is changed; the dimension learns of it through its ties at the update that
    // follows.
    ASSERT_EQ(Drawing::write<KyDbLine>(made[0]->objectId())->setEndPoint(at(5, 0)), Status::Ok);
    ASSERT_EQ(kydbUpdateDimension(dimension.objectId()), Status::Ok);
    EXPECT_NEAR(dimension.measurement(), measurement, 1e-7);
  }
}

TEST_P(V8Dimensions, ADimensionInABlockIsTiedToLinesBeforeAndBehindIt) {
  const KyDbObjectId block = source->addBlock(L"Detail");
  // An origin other than zero makes sure that the ties hold when the contents of the block are
  // counted from elsewhere.
  ASSERT_EQ(Drawing::write<KyDbBlockTableRecord>(block)->setOrigin({7, 3, 0}), Status::Ok);
  const KyDbObjectId before = add(KyDbLine({-10, 0, 0}, {-10, 5, 0}), block);
  const KyDbObjectId id = add(KyDbRotatedDimension(0.0, {-10, 0, 0}, {30, 4, 0}, {0, 50, 0}), block);
  // The second line is added while the arguments are built, after the dimension already has its
  // place in the block. It is therefore the third entity, and at the time of the dimension it is
  // still to come.
  tie(id, {{0, {SnapType::Start, {{before}}}}, {1, {SnapType::End, {{add(KyDbLine({0, 0, 0}, {30, 4, 0}), block)}}}}});
  add(KyDbBlockReference({100, 0, 0}, block));
  const auto made = entitiesOf(onlyOf<KyDbBlockReference>(trip()).block());
  ASSERT_EQ(made.size(), 3u);
  // Point 0 belongs to the line in front of the dimension and point 1 to the line behind it. The
  // path holds the line alone, since both lie in the same block as the dimension.
  for (const auto& [index, line] : {std::pair{0, made[0]}, {1, made[2]}}) {
    ASSERT_TRUE(referenceOf(made[1], index)) << index;
    EXPECT_EQ(referenceOf(made[1], index)->mainPath().ids, std::vector{line->objectId()});
  }
}

TEST_P(V8Dimensions, ADimensionOnASheetIsTiedToALineOfTheModel) {
  const KyDbObjectId line = add(KyDbLine({0, 0, 0}, {30, 4, 0}));
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A3", layout, sheet, &source->database), Status::Ok);
  // The dimension goes into the block of the sheet, while the line stays in the model.
  tie(add(KyDbRotatedDimension(0.0, {-10, 0, 0}, {1, 1, 0}, {0, 50, 0}), sheet), {{1, {SnapType::End, {{line}}}}});
  trip();
  // One of the two points was tied, so one root is expected. The check is on the written file and
  // not on what comes back.
  EXPECT_EQ(writtenRoots(target()).size(), 1u);
}

// The ties use different indices by kind: for the radius, 1 is its centre; for the angle, 0 and 1
// are the ends of its legs and 2 is its vertex.
TEST_P(V8Dimensions, RadiiAnglesAndOrdinatesKeepTheirTies) {
  const KyDbObjectId circle = add(KyDbCircle({0, 0, 0}, KyGeVector3d::kUnitZ, 10));
  const KyDbObjectId line = add(KyDbLine({0, 20, 0}, {20, 0, 0}));
  tie(add(KyDbRadialDimension({0, 0, 0}, {6, 8, 0}, 5)), {{1, {SnapType::Center, {{circle}}}}});
  tie(add(KyDbOrdinateDimension(true, {20, 0, 0}, {20, 30, 0})), {{1, {SnapType::End, {{line}}}}});
  tie(add(KyDb3PointAngularDimension({0, 0, 0}, {0, 20, 0}, {20, 0, 0}, {30, 30, 0})),
      {{0, {SnapType::Start, {{line}}}}, {1, {SnapType::End, {{line}}}}, {2, {SnapType::Center, {{circle}}}}});
  const auto made = trip();
  ASSERT_EQ(made.size(), 5u);
  // The first index counts entities in the order they were added: circle, line, radius, ordinate,
  // angle. The object is given in the same way.
  const auto expectTie = [&](std::size_t dimension, int index, std::size_t object, SnapType type) {
    const KyDbOsnapPointRef* reference = referenceOf(made[dimension], index);
    ASSERT_TRUE(reference) << dimension << index;
    EXPECT_EQ(reference->mainPath().ids, std::vector{made[object]->objectId()});
    EXPECT_EQ(reference->snapType(), type) << dimension << index;
  };
  expectTie(2, 1, 0, SnapType::Center);
  expectTie(3, 1, 1, SnapType::End);
  // The angle ran from (0, 20) to (20, 0), which is clockwise. Counter-clockwise it starts at (20,
  // 0), the end of the line, so the first two ties change places while the vertex keeps its own.
  expectTie(4, 0, 1, SnapType::End);  // the design measures counter-clockwise
  expectTie(4, 1, 1, SnapType::Start);
  expectTie(4, 2, 0, SnapType::Center);
}

TEST_P(V8Dimensions, TwoLinesOfAnAngleAreTiedThroughATurnedBlock) {
  const KyDbObjectId block = source->addBlock(L"Arm");
  const KyDbObjectId inner = add(KyDbLine({0, 0, 0}, {10, 0, 0}), block);
  KyDbBlockReference turned({0, 0, 0}, block);
  // A quarter turn stands the arm upright, from (0, 0) to (0, 10), square to the level line.
  turned.setRotation(kPi / 2);
  const KyDbObjectId reference = add(turned);
  const KyDbObjectId level = add(KyDbLine({0, 0, 0}, {40, 0, 0}));
  // The two ties are made at the starts of the two lines, at 0 for the first and 2 for the second.
  // The arc passes through (12, 16), so its radius is 20.
  tie(add(KyDb2LineAngularDimension({0, 0, 0}, {0, 10, 0}, {0, 0, 0}, {40, 0, 0}, {12, 16, 0})),
      {{0, {SnapType::Start, {{reference, inner}}}}, {2, {SnapType::Start, {{level}}}}});
  (void)trip();
  const std::vector<Root> roots = writtenRoots(target());
  // Two ties become three roots: the corner where the lines cross, then one place on each line.
  ASSERT_EQ(roots.size(), 3u);  // the file counts from elsewhere, and still each end lies on its own line
  EXPECT_EQ(roots[0].assocType, dimassoc::kIntersection);
  EXPECT_EQ(roots[1].assocPointIndex, 2u);
  EXPECT_NEAR(roots[1].parameter(), 1.0, 1e-9);  // where the arm ends, short of the arc
  EXPECT_EQ(roots[2].assocPointIndex, 1u);
  // The arc of radius 20 meets the level line, which is 40 long, at its half.
  EXPECT_NEAR(roots[2].parameter(), 0.5, 1e-9);
}

// The second edge has no length, and the fifth is an arc between two line strings. A closed element leaves the second
// out.
TEST_P(V8Dimensions, EdgesOfAnOutlineAreNamedByTheirPlaceInItsElement) {
  // Place counts segments from 0 within one line string. Open, the vertices fall into strings of 2
  // and 3 before the arc and 2 behind it, so edge 4 is place 1 of 3 vertices. Closed, the edge
  // without length is gone and the first string has 4 vertices, which makes edge 4 place 2; behind
  // the arc, edges 6 and 7 share a string of 3.
  const struct {
    bool isClosed;
    int edge, place;
    std::uint64_t vertexCount;  // of the line string
  } cases[] = {{false, 1, 0, 2}, {false, 3, 0, 3}, {false, 4, 1, 3}, {false, 6, 0, 2}, {true, 1, 0, 4},
               {true, 3, 1, 4},  {true, 4, 2, 4},  {true, 6, 0, 3},  {true, 7, 1, 3}};
  for (const auto& c : cases) {
    startOver();
    KyDbPolyline outline;
    int index = 0;
    // The point (40, 0) stands twice and gives the second edge no length.
    for (const KyGePoint2d& point : {KyGePoint2d{0, 0}, {40, 0}, {40, 0}, {40, 10}, {40, 20}, {0, 20}, {0, 30}}) {
      // The bulge at index 4 bends the fifth edge, from (40, 20) to (0, 20).
      ASSERT_EQ(outline.addVertexAt(index, point, index == 4 ? 1.0 : 0.0), Status::Ok);
      ++index;
    }
    outline.setClosed(c.isClosed);
    const KyDbObjectId id = add(outline);
    tie(add(KyDbRotatedDimension(0.0, {-10, 0, 0}, {1, 1, 0}, {0, 50, 0})), {{1, {SnapType::End, {{id}, c.edge}}}});
    (void)trip();
    const Root root = writtenRoots(target()).at(0);
    EXPECT_EQ(root.assocType, dimassoc::kLinear) << c.isClosed << c.edge;
    EXPECT_EQ(root.assocKey, c.place) << c.isClosed << c.edge;
    // For a root on a line string this field holds the number of vertices, so it also tells which
    // of the strings was meant.
    EXPECT_EQ(root.assocParameter, c.vertexCount) << c.isClosed << c.edge;
  }
}

// Both of the crossings lie at (3, 4) and (3, -4).
TEST_P(V8Dimensions, CrossingsAreToldApartByTheirRank) {
  using Ids = std::pair<KyDbObjectId, KyDbObjectId>;
  // With a radius of 5, the circles about x = 0 and x = 6 both pass through (3, 4) and (3, -4), as
  // 3, 4 and 5 make a right triangle.
  const auto circle = [&](double x) { return add(KyDbCircle({x, 0, 0}, KyGeVector3d::kUnitZ, 5)); };
  // Runs from below upwards, so along it the crossing at (3, -4) comes first.
  const auto bow = [&] { return add(KyDbSpline({{6, -8, 0}, {3, -4, 0}, {1, 0, 0}, {3, 4, 0}, {6, 8, 0}})); };
  const auto upright = [&] { return add(KyDbLine({3, -9, 0}, {3, 9, 0})); };
  struct Case {
    const char* what;
    std::function<Ids()> make;
    // Empty where the test does not insist on which crossing has which rank, but still wants two
    // different ones.
    std::optional<int> rankBelow;  // of the crossing at (3, -4)
  };
  for (const Case& c : {
           Case{"circle and line",
                [&] {
                  // This line meets the circle at (3, 4) and at about (1.54, -4.76), the one that
                  // lies nearer to (3, -4).
                  return Ids{circle(0), add(KyDbLine({1, -8, 0}, {5, 16, 0}))};
                },
                {}},
           Case{"two circles",
                [&] {
                  // Counter-clockwise from (5, 0), the first circle reaches (3, 4) before (3, -4),
                  // so the lower crossing has rank 1.
                  return Ids{circle(0), circle(6)};
                },
                1},
           Case{"spline and line",
                [&] {
                  return Ids{bow(), upright()};
                },
                0},
           Case{"circle and spline",
                [&] {
                  // The lower crossing has rank 0 here although it would come second around the
                  // circle; it is the first along the spline.
                  return Ids{circle(0), bow()};
                },
                0},
       }) {
    std::vector<int> ranks;
    // Above first, then below, so ranks[0] belongs to (3, 4) and ranks[1] to the lower crossing.
    for (double side : {1.0, -1.0}) {
      startOver();
      const Ids ids = c.make();
      // The near point is what picks one of the two crossings. The curves have been added before,
      // so the dimension is the third entity.
      tie(add(KyDbRotatedDimension(kPi / 2, {0, -9, 0}, {1, 1, 0}, {20, 0, 0})),
          {{1, {SnapType::Intersection, {{ids.first}}, {{ids.second}}}}}, at(3, 4 * side));
      const auto made = trip();
      const KyDbOsnapPointRef* reference = referenceOf(made.at(2), 1);
      ASSERT_TRUE(reference) << c.what;
      EXPECT_EQ(reference->intersectionPath().ids, std::vector{made[1]->objectId()}) << c.what;
      ranks.push_back(writtenRoots(target()).at(0).assocKey);
    }
    // Ranks count from 0, and a sum of 1 means that one crossing has 0 and the other 1. Equal
    // ranks would add up to an even number.
    EXPECT_EQ(ranks[0] + ranks[1], 1) << c.what;
    // Without an expected rank the value is compared with itself and passes.
    EXPECT_EQ(ranks[1], c.rankBelow.value_or(ranks[1])) << c.what;
  }
}

// The association is built by hand, because tie() sets no parameter, and a nearest point needs one
// to say where on the curve it lies.
TEST_P(V8Dimensions, APlaceOnASplineKeepsItsParameterOnEveryTrip) {
  const KyDbObjectId spline = add(KyDbSpline({{0, 0, 0}, {9, 7, 0}, {20, 1, 0}, {30, 4, 0}}));
  const auto* curve = kydbPeek<KyDbSpline>(spline);
  double end = 0.0;
  KyGePoint3d place;
  ASSERT_EQ(curve->endParam(end), Status::Ok);
  ASSERT_EQ(curve->getPointAtParam(0.3 * end, place), Status::Ok);
  const KyDbObjectId dimension = add(KyDbRotatedDimension(0.0, {-10, 0, 0}, {1, 1, 0}, {0, 50, 0}));
  // Nothing updates the dimension here, so its second point is put on the spline directly.
  ASSERT_EQ(Drawing::write<KyDbRotatedDimension>(dimension)->setSecondExtensionPoint(place), Status::Ok);
  auto association = std::make_unique<KyDbDimAssoc>();
  auto reference = std::make_unique<KyDbOsnapPointRef>(place);
  reference->setSnapType(SnapType::Nearest);
  reference->setMainPath({{spline}});
  reference->setNearPointParam(0.3 * end);
  ASSERT_EQ(association->setPointRef(1, reference), Status::Ok);
  KyDbObjectId id;
  ASSERT_EQ(kydbPostDimAssoc(dimension, association.get(), id), Status::Ok);
  KyDbOpened<KyDbDimAssoc>(association.release()).close();
  for (int i = 0; i < 2; ++i) {
    (void)trip();
    // The file holds the parameter as a share of the whole curve, so 0.3 of the end parameter must
    // read 0.3 both times.
    EXPECT_NEAR(writtenRoots(target()).at(0).parameter(), 0.3, 1e-6) << i;
    // The next trip starts from what was read back, so a shift in the conversion either way would
    // show in the second round.
    source = std::move(back);
  }
}

// It returns as a polyline, which counts its points, whatever the knots were.
TEST_P(V8Dimensions, APlaceOnAStraightSplineStaysOnItsSegment) {
  const std::vector<KyGePoint3d> points{{0, 0, 0}, {9, 7, 0}, {20, 1, 0}, {30, 4, 0}};
  // The knots are uneven on purpose of the test: the points lie at the parameters 0, 5, 6 and 20,
  // so a parameter does not tell the segment by its whole part.
  const KyDbObjectId spline = add(KyDbSpline(1, false, false, false, points, {0, 0, 5, 6, 20, 20}));
  const KyDbObjectId dimension = add(KyDbRotatedDimension(0.0, {-10, 0, 0}, {22.5, 1.75, 0}, {0, 50, 0}));
  auto association = std::make_unique<KyDbDimAssoc>();
  auto reference = std::make_unique<KyDbOsnapPointRef>(at(22.5, 1.75));
  reference->setSnapType(SnapType::Nearest);
  reference->setMainPath({{spline}});
  // The last segment runs from 6 to 20, and 9.5 is a quarter of it. Between (20, 1) and (30, 4)
  // that is (22.5, 1.75), the point given above.
  reference->setNearPointParam(9.5);
  ASSERT_EQ(association->setPointRef(1, reference), Status::Ok);
  KyDbObjectId id;
  ASSERT_EQ(kydbPostDimAssoc(dimension, association.get(), id), Status::Ok);
  KyDbOpened<KyDbDimAssoc>(association.release()).close();
  const KyDbOsnapPointRef* returned = referenceOf(trip().at(1), 1);
  ASSERT_TRUE(returned);
  EXPECT_EQ(returned->mainPath().edge, 3);
  // Two whole segments and a quarter of the third: a polyline counts 1 for each segment, however
  // uneven the knots were.
  EXPECT_NEAR(returned->nearPointParam(), 2.25, 1e-6);
}

// It arrives as a spline, whose middle moves with every vertex.
TEST_P(V8Dimensions, AVertexInNoPlaneIsNotTheMiddleOfTheCurve) {
  if (!isTilted()) return;  // a 2D design has none
  // The step leaves the plane of the other vertices, and a string of lines that lies in no plane
  // cannot come back as a flat polyline.
  const KyGeVector3d up = normal() * (4 * kMetre);
  MsAttrDependencyMgr dependencies;
  const DgnElementId steps =
      design.add(design.lineString({uors(0, 0), uors(4, 0), uors(4, 4), uors(4, 4) + up, uors(8, 4) + up}));
  // Key 2 counts from 0 and means the segment that starts at (4, 4). That is the third of five
  // vertices, the middle by count, which must not be taken for the middle of the curve.
  dependencies.addGenericRoot(Root{.assocType = 1, .assocKey = 2, .assocElementId = steps}, 1);
  EditElementHandle length = element(1, {{4, 4}, {20, 0}});
  // The ties have to be in the element before it arrives, as the import reads them from there.
  ASSERT_EQ(dependencies.writeAll(length), Status::Ok);
  const auto made = arrive(length);
  ASSERT_TRUE(KyDbSpline::cast(made.at(0)));
  const KyDbOsnapPointRef* reference = referenceOf(made.at(1), 0);
  ASSERT_TRUE(reference);
  // A nearest point keeps its place on the curve, whereas a middle would wander off when some
  // other vertex moves.
  EXPECT_EQ(reference->snapType(), SnapType::Nearest);
  EXPECT_TRUE(isNear(reference->point(), at(4, 4), 1e-7));
}

TEST_P(V8Dimensions, OnlyEndsAndMiddlesOfASegmentAreFollowed) {
  struct Case {
    std::uint16_t numerator, divisor;
    double x;
    SnapType type;
  };
  for (const Case& c : {Case{0, 0, 0, SnapType::Start}, Case{3, 0, 0, SnapType::None}, Case{1, 2, 4, SnapType::Middle},
                        Case{1, 4, 2, SnapType::None}, Case{2, 2, 8, SnapType::End}}) {
    MsAttrDependencyMgr dependencies;
    const DgnElementId line = design.add(design.line(uors(0, 0), uors(8, 0)));
    dependencies.addGenericRoot(
        Root{.assocType = 1, .assocWord1 = c.numerator, .assocWord2 = c.divisor, .assocElementId = line}, 1);
    EditElementHandle length = element(1, {{c.x, 0}, {20, 0}});
    ASSERT_EQ(dependencies.writeAll(length), Status::Ok);
    const auto made = arrive(length);
    const KyDbOsnapPointRef* reference = referenceOf(made.at(1), 0);
    ASSERT_TRUE(reference) << c.numerator << c.divisor;
    EXPECT_EQ(reference->snapType(), c.type) << c.numerator << c.divisor;
    // Followed or not, the point stays where the design had it: for 1/2 the dimension reads 20 - 4
    // = 16.
    EXPECT_NEAR(KyDbDimension::cast(made[1])->measurement(), 20 - c.x, 1e-9);
  }
}

TEST_P(V8Dimensions, ALineInACellIsFollowedThroughItsBlock) {
  // The line starts at the origin of its cell wherever the cell stands, so two boxes have the same
  // contents.
  const auto box = [&](double x) { return design.cell(L"Box", uors(x, 0), {design.line(uors(x, 0), uors(x + 8, 0))}); };
  design.add(box(-50));  // may give the block that the next one shares
  const EditElementHandle cell = box(0);
  design.add(cell);
  MsAttrDependencyMgr dependencies;
  // The id is read after the cell was added to the design, from the line that is its first child.
  const DgnElementId line = (*ChildElemIter(cell)).GetElementId();
  dependencies.addGenericRoot(Root{.assocType = 1, .assocWord1 = 2, .assocWord2 = 2, .assocElementId = line}, 1);
  EditElementHandle length = element(1, {{8, 0}, {20, 0}});
  ASSERT_EQ(dependencies.writeAll(length), Status::Ok);
  const auto made = arrive(length);
  // Searched for by type, so the test does not depend on how many entities the cells become.
  const auto dimension = std::ranges::find_if(made, [](const KyDbEntity* one) { return KyDbDimension::cast(one); });
  ASSERT_NE(dimension, made.end());
  const KyDbOsnapPointRef* reference = referenceOf(*dimension, 0);
  ASSERT_TRUE(reference);
  KyGePoint3d point;
  // The place is worked out through the whole path. Going through the other box would give x = -50
  // + 8 = -42 in place of 8.
  ASSERT_EQ(reference->findPoint(point), Status::Ok);
  EXPECT_TRUE(isNear(point, at(8, 0), 1e-7));
}

// The variant has a block of its own, and what is known to be made from the line lies there.
TEST_P(V8Dimensions, ALineIsFollowedIntoASharedCellBesideItsVariant) {
  const EditElementHandle line = design.line(uors(0, 0), uors(8, 0));
  design.addDefinition(L"Box", {line});
  const DgnElementId cell = design.add(design.sharedCell(L"Box", {}));
  // The overrides are what sets this one apart from the plain cell placed before it.
  EditElementHandle recoloured = design.sharedCell(L"Box", {});
  SharedCellHandler::SetSharedCellOverrides(recoloured, {0x08});
  design.add(recoloured);
  MsAttrDependencyMgr dependencies;
  // The root below names the line by its id, and with an id of 0 it would name nothing.
  ASSERT_NE(line.GetElementId(), 0u);
  // The line exists once, in the definition, so its id does not say which placement is meant. The
  // second id names the cell through which it is seen.
  dependencies.addGenericRoot(Root{.assocType = 1,
                                   .assocWord1 = 2,
                                   .assocWord2 = 2,
                                   .assocElementId = line.GetElementId(),
                                   .assocElementId2 = cell},
                              1);
  EditElementHandle length = element(1, {{8, 0}, {20, 0}});
  ASSERT_EQ(dependencies.writeAll(length), Status::Ok);
  const auto made = arrive(length);
  ASSERT_EQ(made.size(), 3u);
  const KyDbOsnapPointRef* reference = referenceOf(made[2], 0);
  ASSERT_TRUE(reference);
  // The path must start at the plain cell, which was placed first, and not at its recoloured
  // neighbour.
  EXPECT_EQ(reference->mainPath().ids.at(0), made[0]->objectId());
  KyGePoint3d point;
  ASSERT_EQ(reference->findPoint(point), Status::Ok);
  EXPECT_TRUE(isNear(point, at(8, 0), 1e-7));
}

// The line lies in the model and the dimension inside a cell with its origin at (50, 0), so places
// in the one are not places in the other.
TEST_P(V8Dimensions, ADimensionInACellIsNotPulledAwayByALineOutside) {
  const DgnElementId line = design.add(design.line(uors(0, 0), uors(8, 0)));
  MsAttrDependencyMgr dependencies;
  dependencies.addGenericRoot(Root{.assocType = 1, .assocWord1 = 2, .assocWord2 = 2, .assocElementId = line}, 1);
  EditElementHandle length = element(1, {{8, 0}, {20, 0}});
  ASSERT_EQ(dependencies.writeAll(length), Status::Ok);
  const auto made = arrive(design.cell(L"Box", uors(50, 0), {length}));
  const auto& dimension = onlyOf<KyDbDimension>(entitiesOf(KyDbBlockReference::cast(made.at(1))->block()));
  (void)kydbUpdateDimension(dimension.objectId());
  // An update would move the first point if a tie to the outer line had been made. The length of
  // 20 - 8 = 12 shows that it stayed where it was.
  EXPECT_NEAR(dimension.measurement(), 12, 1e-7);
}
