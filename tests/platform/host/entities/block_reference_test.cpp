/*
 * Checks how a block reference places, measures, transforms and explodes what its block holds, and
 * how attributes and spatial filters travel with it. Most tests build a small block in a drawing,
 * put a reference on it and compare the resulting points with values worked out by hand. Exploding
 * and measuring must agree with the block transform, which combines the block's origin with the
 * position, turn and scale of the reference. Arrays of inserts, attribute definitions and filters
 * reuse the same helpers for matrices and for picking parts by class.
 */
#include "platform/host/entities/db_block_reference.h"

#include <gtest/gtest.h>

#include "data/drawing.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"

namespace {

const KyGeVector3d kZ{0.0, 0.0, 1.0};

// Negative factors make mirrors and a zero factor flattens an axis, and the tests below use both.
KyGeMatrix3d scaled(double x, double y, double z) {
  KyGeMatrix3d matrix;
  KyGeScale3d{x, y, z}.getMatrix(matrix);
  return matrix;
}

// The pointers are borrowed from the list and hold as long as it does. The order of the parts is
// kept, so tests may address them by index.
template <class T>
std::vector<const T*> partsOf(const std::vector<std::unique_ptr<KyDbObject>>& parts) {
  // The cast yields null for objects of another class, which are skipped.
  std::vector<const T*> found;
  for (const std::unique_ptr<KyDbObject>& part : parts)
    if (auto* object = T::cast(part.get())) found.push_back(object);
  return found;
}

}  // namespace

TEST(BlockReference, TheBlocksOriginLandsOnThePosition) {
  Drawing drawing;
  KyDbObjectId block = drawing.addBlock(L"DOOR", {10.0, 20.0, 0.0});
  KyDbBlockReference reference({1.0, 2.0, 3.0}, block);
  reference.setRotation(0.5 * kPi);
  reference.setScaleFactors({2.0, 3.0, 1.0});
  // The second point lies one unit along X from the block's origin. Scaling makes that 2, the
  // quarter turn points it along Y, and the position adds (1,2,3), which gives (1,4,3).
  KyGePoint3d origin{10.0, 20.0, 0.0}, beside{11.0, 20.0, 0.0};
  EXPECT_TRUE(isNear(origin.transformBy(reference.blockTransform()), {1.0, 2.0, 3.0}));
  EXPECT_TRUE(isNear(beside.transformBy(reference.blockTransform()), {1.0, 4.0, 3.0}));
}

TEST(BlockReference, TakesEveryTransformOfTurnsScalesAndMirrors) {
  Drawing drawing;
  KyDbBlockReference reference({}, drawing.addBlock(L"DOOR", {4.0, 5.0, 6.0}));
  const KyGeMatrix3d turned = KyGeMatrix3d::rotation(1.2, {1.0, -2.0, 0.5}, {3.0, 0.0, 1.0});
  // The list covers a tilted turn about an axis off the origin, uneven scales, and mirrors along
  // one or all three axes. Each must survive being split into position, normal, rotation and scale
  // factors and put together again.
  for (const KyGeMatrix3d& matrix :
       {turned, turned * scaled(2.0, -3.0, 0.5), KyGeMatrix3d::rotation(0.3, kZ) * scaled(-1.0, 1.0, 1.0),
        scaled(1.0, 1.0, -1.0), scaled(-1.0, -1.0, -1.0)}) {
    ASSERT_EQ(reference.setBlockTransform(matrix), Status::Ok);
    EXPECT_TRUE(reference.blockTransform().isEqualTo(matrix, {1e-9, 1e-9}));
  }
  // A negative scale factor can express this mirror, so there is no need to turn the normal over.
  ASSERT_EQ(reference.setBlockTransform(scaled(-1.0, 1.0, 1.0)), Status::Ok);
  EXPECT_TRUE(isNear(reference.normal(), kZ));  // a mirror in the plane leaves the normal alone

  KyGeMatrix3d sheared;
  // With this entry the Y axis becomes (0.5, 1, 0), no longer at a right angle to X. Turns and
  // three scale factors can't express that.
  sheared(0, 1) = 0.5;
  KyGeMatrix3d before = reference.blockTransform();
  EXPECT_EQ(reference.setBlockTransform(sheared), Status::InvalidInput);
  EXPECT_EQ(reference.setBlockTransform(scaled(1.0, 0.0, 1.0)), Status::InvalidInput);
  // Neither refused call may leave the reference half changed.
  EXPECT_TRUE(reference.blockTransform().isEqualTo(before));
}

TEST(BlockReference, ExplodesIntoWhatIsSeen) {
  Drawing drawing;
  KyDbObjectId inner = drawing.addBlock(L"INNER"), outer = drawing.addBlock(L"OUTER");
  (void)drawing.add(std::make_unique<KyDbCircle>(KyGePoint3d{}, kZ, 1.0), inner);
  // Turned by 45 degrees inside the outer block, this insert can't survive an uneven scale as an
  // insert, since its axes would no longer be perpendicular.
  auto turned = std::make_unique<KyDbBlockReference>(KyGePoint3d{5.0, 0.0, 0.0}, inner);
  turned->setRotation(0.25 * kPi);
  (void)drawing.add(std::move(turned), outer);
  auto line = std::make_unique<KyDbLine>(KyGePoint3d{}, KyGePoint3d{1.0, 1.0, 0.0});
  (void)line->setColorIndex(0);
  (void)drawing.add(std::move(line), outer);

  // Stretched, the circle is an ellipse, and the turned insert that would be sheared gives way to its parts.
  KyDbBlockReference reference({}, outer);
  reference.setScaleFactors({2.0, 1.0, 1.0});
  (void)reference.setColorIndex(3);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(reference.explode(parts), Status::Ok);
  auto ellipses = partsOf<KyDbEllipse>(parts);
  auto lines = partsOf<KyDbLine>(parts);
  // The turned insert itself must not be among the parts, so the ellipse and the line account for
  // the whole list.
  ASSERT_TRUE(ellipses.size() == 1 && lines.size() == 1 && parts.size() == 2);
  // The centre (5,0) doubles to (10,0). The circle of radius 1 is stretched to 2 along X and stays
  // 1 along Y, hence the ratio 0.5.
  EXPECT_TRUE(isNear(ellipses[0]->center(), {10.0, 0.0, 0.0}));
  EXPECT_NEAR(std::abs(ellipses[0]->majorAxis().x), 2.0, 1e-9);
  EXPECT_NEAR(ellipses[0]->radiusRatio(), 0.5, 1e-9);
  EXPECT_TRUE(isNear(lines[0]->endPoint(), {2.0, 1.0, 0.0}));
  // The line was drawn with colour 0, and on exploding it takes colour 3 from the reference.
  EXPECT_EQ(lines[0]->colorIndex(), 3);

  KyDbExtents extents;
  ASSERT_EQ(reference.getGeomExtents(extents), Status::Ok);
  // The ellipse spans 8 to 12 along X and -1 to 1 along Y, and the line adds the corner at the
  // origin.
  EXPECT_TRUE(isNear(extents, KyDbExtents({0.0, -1.0, 0.0}, {12.0, 1.0, 0.0})));
}

TEST(BlockReference, ExtentsOfATurnedReferenceAreThoseOfItsParts) {
  Drawing drawing;
  KyDbObjectId block = drawing.addBlock(L"DIAGONAL");
  (void)drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{}, KyGePoint3d{1.0, 1.0, 0.0}), block);
  KyDbBlockReference reference({}, block);
  reference.setRotation(0.25 * kPi);
  KyDbExtents extents;
  ASSERT_EQ(reference.getGeomExtents(extents), Status::Ok);
  // The line to (1,1) turns upright and ends at (0, sqrt(2)). The turned box of the block would be
  // sqrt(2) wide, so the width of zero shows that the line itself was measured.
  EXPECT_TRUE(isNear(extents, KyDbExtents({}, {0.0, std::sqrt(2.0), 0.0})));
  EXPECT_EQ(KyDbBlockReference({}, drawing.addBlock(L"EMPTY")).getGeomExtents(extents), Status::NoExtents);
}

TEST(BlockReference, ABlockThatShowsItselfEnds) {
  Drawing drawing;
  // The block holds a line and an insert of itself one unit further on, so following it without a
  // stop would never end. Just the status is checked, not how far the extents reach.
  KyDbObjectId block = drawing.addBlock(L"LOOP");
  (void)drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{}, KyGePoint3d{1.0, 0.0, 0.0}), block);
  (void)drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{1.0, 0.0, 0.0}, block), block);
  KyDbExtents extents;
  EXPECT_EQ(KyDbBlockReference({}, block).getGeomExtents(extents), Status::Ok);
}

TEST(BlockReference, AttributesBelongToItAndMoveAlong) {
  Drawing drawing;
  KyDbObjectId id = drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d{}, drawing.addBlock(L"DOOR")));
  KyDbObjectId attributeId;
  {
    // The scope ends the write access before the reads below open the same objects.
    KyDbOpened<KyDbBlockReference> reference = Drawing::write<KyDbBlockReference>(id);
    // The attribute is handed over as a raw pointer and stays open after the append, so it is
    // closed here and not deleted.
    auto* attribute = new KyDbAttribute({1.0, 0.0, 0.0}, L"oak", L"WOOD");
    ASSERT_EQ(reference->appendAttribute(attribute, attributeId), Status::Ok);
    ASSERT_EQ(attribute->close(), Status::Ok);
    // The attribute is already closed at this point, so the reference has to reach it by itself
    // and move it from (1,0) to (1,5).
    ASSERT_EQ(reference->transformBy(KyGeMatrix3d::translation({0.0, 5.0, 0.0})), Status::Ok);
  }
  EXPECT_TRUE(isNear(Drawing::read<KyDbAttribute>(attributeId)->position(), {1.0, 5.0, 0.0}));
  KyDbOpened<KyDbBlockReference> reference = Drawing::read<KyDbBlockReference>(id);
  EXPECT_EQ(reference->attributeIds(), std::vector{attributeId});

  // A copy outside the drawing has attributes of its own.
  std::unique_ptr<KyDbObject> copy = reference->copy();
  // The copy is in no drawing, so its attributes are opened by index instead of by id. Writing to
  // one must leave the original's text as it was.
  auto& loose = static_cast<KyDbBlockReference&>(*copy);
  ASSERT_EQ(loose.numAttributes(), 1);
  (void)loose.openAttribute(0, OpenMode::Write)->setTextString(L"pine");
  EXPECT_EQ(Drawing::read<KyDbAttribute>(attributeId)->textString(), L"oak");
  // An index past the last attribute gives an empty result, not an error.
  EXPECT_FALSE(loose.openAttribute(1, OpenMode::Read));
}

TEST(BlockReference, AnArrayRepeatsItsBlockAlongItsOwnAxes) {
  Drawing drawing;
  KyDbObjectId block = drawing.addBlock(L"POST");
  (void)drawing.add(std::make_unique<KyDbPoint>(KyGePoint3d{}), block);
  KyDbMInsertBlock posts;
  posts.setBlock(block);
  posts.setPosition({10.0, 0.0, 0.0});
  posts.setRotation(0.5 * kPi);
  posts.setRows(2);
  posts.setColumns(3);
  posts.setRowSpacing(1.0);
  posts.setColumnSpacing(5.0);
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(posts.explode(parts), Status::Ok);
  auto points = partsOf<KyDbPoint>(parts);
  ASSERT_EQ(points.size(), 6u);
  // Parts come row by row. After the quarter turn the columns run along +Y, so the third column of
  // the first row stands at 2 * 5 = 10 above the position.
  EXPECT_TRUE(isNear(points[2]->position(), {10.0, 10.0, 0.0}));
  // Index 3 begins the second row. The rows run along the turned Y axis, which is -X, so it stands
  // one unit to the left.
  EXPECT_TRUE(isNear(points[3]->position(), {9.0, 0.0, 0.0}));

  // An uneven scale has to change row and column spacing separately, and mirrors have to reverse
  // their direction as well.
  for (const KyGeMatrix3d& matrix : {KyGeMatrix3d::rotation(0.4, kZ) * scaled(2.0, 3.0, 1.0), scaled(-1.0, 1.0, 1.0),
                                     scaled(1.0, -2.0, 1.0), scaled(1.0, 1.0, -1.0)}) {
    // Each matrix starts from a fresh copy of the array, so the transforms don't add up.
    KyDbMInsertBlock moved(posts);
    ASSERT_EQ(moved.transformBy(matrix), Status::Ok);
    std::vector<std::unique_ptr<KyDbObject>> movedParts;
    ASSERT_EQ(moved.explode(movedParts), Status::Ok);
    for (std::size_t i = 0; i < points.size(); ++i) {
      KyGePoint3d place = points[i]->position();
      // Comparing index by index also demands that a transform keeps the order of the rows and
      // columns.
      EXPECT_TRUE(isNear(partsOf<KyDbPoint>(movedParts)[i]->position(), place.transformBy(matrix))) << i;
    }
  }
}

TEST(Attribute, TakesEverythingButTheValueFromItsDefinition) {
  KyDbAttributeDefinition definition({1.0, 0.0, 0.0}, L"default", L"WOOD", L"Which wood?");
  definition.setHeight(2.0);
  definition.setInvisible(true);
  (void)definition.setColorIndex(5);
  // The tag starts out empty and the value is set, so the checks can tell what is taken over from
  // what is kept.
  KyDbAttribute attribute({}, L"oak", L"");
  // The rightmost factor acts first: (1,0,0) is scaled to (3,0,0), turned to (0,3,0) and moved to
  // (10,3,0). The height grows with the scale, from 2 to 6.
  KyGeMatrix3d matrix =
      KyGeMatrix3d::translation({10.0, 0.0, 0.0}) * KyGeMatrix3d::rotation(0.5 * kPi, kZ) * KyGeMatrix3d::scaling(3.0);
  ASSERT_EQ(attribute.setAttributeFromBlock(&definition, matrix), Status::Ok);
  EXPECT_EQ(attribute.textString(), L"oak");
  EXPECT_EQ(attribute.tag(), L"WOOD");
  EXPECT_TRUE(attribute.isInvisible());
  EXPECT_EQ(attribute.colorIndex(), 5);
  EXPECT_TRUE(isNear(attribute.position(), {10.0, 3.0, 0.0}));
  EXPECT_NEAR(attribute.height(), 6.0, 1e-12);
  EXPECT_NEAR(attribute.rotation(), 0.5 * kPi, 1e-12);
}

TEST(Attribute, OfSeveralLinesExplodesLineByLine) {
  KyDbMText lines;
  // The text reaches the object as \P, the paragraph break of multi-line text, so it has two
  // lines.
  lines.setContents(L"one\\Ptwo");
  KyDbAttributeDefinition definition({}, L"", L"NOTE", L"");
  std::vector<std::unique_ptr<KyDbObject>> parts;
  // A definition of one line has nothing to be split into, and exploding it must report something
  // other than Ok.
  EXPECT_NE(definition.explode(parts), Status::Ok);
  definition.setMultiLineText(&lines);
  ASSERT_EQ(definition.explode(parts), Status::Ok);
  auto single = partsOf<KyDbAttributeDefinition>(parts);
  // The parts are definitions again, one for each line, and each is now a plain single-line one
  // that keeps the tag.
  ASSERT_EQ(single.size(), 2u);
  EXPECT_EQ(single[1]->textString(), L"two");
  EXPECT_EQ(single[1]->tag(), L"NOTE");
  EXPECT_FALSE(single[1]->isMultiLine());
}

TEST(SpatialFilter, RemembersWhereItsReferenceStood) {
  Drawing drawing;
  KyDbBlockReference reference({1.0, 2.0, 0.0}, drawing.addBlock(L"PLAN"));
  KyDbFilter* found = nullptr;
  EXPECT_EQ(KyDbIndexFilterManager::getFilter(&reference, KyDbSpatialFilter::desc(), OpenMode::Read, found),
            Status::KeyNotFound);
  // The filter is handed to the reference as a raw pointer and the test doesn't delete it, but
  // goes on using it to set the definition.
  auto* filter = new KyDbSpatialFilter;
  ASSERT_EQ(KyDbIndexFilterManager::addFilter(&reference, filter), Status::Ok);
  // Two points stand for opposite corners of a rectangle, and they are given back as two, not
  // widened to four.
  KyArray<KyGePoint2d> corners(std::vector<KyGePoint2d>{{0.0, 0.0}, {5.0, 5.0}});
  ASSERT_EQ(filter->setDefinition(corners, {0.0, 0.0, 9.0}, 1.0, KyDbSpatialFilter::kNoDistance,
                                  KyDbSpatialFilter::kNoDistance, true),
            Status::Ok);
  // Moving the reference after the filter is set up separates the remembered place from the
  // present one.
  reference.setPosition({100.0, 0.0, 0.0});

  ASSERT_EQ(KyDbIndexFilterManager::getFilter(&reference, KyDbSpatialFilter::desc(), OpenMode::Read, found),
            Status::Ok);
  KyGeMatrix3d inverse;
  KyDbSpatialFilter::cast(found)->getOriginalInverseBlockXform(inverse);
  // The inverse undoes the old position (1,2). Taking it from the present position would give -100
  // along X.
  EXPECT_TRUE(isNear(inverse.translationPart(), {-1.0, -2.0, 0.0}));
  KyGeVector3d normal;
  double elevation, front, back;
  bool isEnabled;
  KyArray<KyGePoint2d> points;
  (void)KyDbSpatialFilter::cast(found)->getDefinition(points, normal, elevation, front, back, isEnabled);
  // The normal was given as (0,0,9) and comes back with length one.
  EXPECT_TRUE(isNear(normal, kZ));
  EXPECT_EQ(points.length(), 2);
}
