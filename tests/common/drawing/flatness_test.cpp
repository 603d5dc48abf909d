/*
 * Checks when a drawing needs a 3D design: by its entities through layoutNeeds3d, and by its views
 * through viewportsNeed3d. The fixture puts one entity into a fresh drawing, or takes a drawing
 * that a test has filled, and asks about the layout of its model space. Both functions return a
 * status and hand the answer back through a flag, so the tests look at the two separately. The
 * cases go from single entities through nested blocks and underlaid designs to coordinate systems
 * of views.
 */
#include "common/drawing/flatness.h"

#include "core/session/scopes.h"
#include "core/session/session.h"
#include "data/drawing.h"
#include "data/v7_design.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_underlay.h"
#include "tests/support/host_fixture.h"

namespace {

// The rise of 0.001 over a length of 10 is small on purpose: it must still count as 3D.
const KyGePoint3d kOrigin, kEnd{10, 0, 0}, kHigh{10, 0, 0.001};

template <class T, class... Values>
std::unique_ptr<KyDbEntity> make(Values... values) {
  return std::make_unique<T>(values...);
}

template <class T>
std::unique_ptr<KyDbEntity> thick(std::unique_ptr<T> entity) {
  entity->setThickness(0.5);
  return entity;
}

class Flatness : public HostFixture {
 protected:
  // Takes the entity over, and it goes with the local drawing on return, so a table row can be
  // tested just once.
  static bool needs3d(std::unique_ptr<KyDbEntity> entity) {
    Drawing drawing;
    drawing.add(std::move(entity));
    return needs3d(drawing);
  }
  static bool needs3d(const Drawing& drawing) {
    bool found = false;
    const auto block = Drawing::read<KyDbBlockTableRecord>(drawing.database.modelSpaceId());
    // The filter canBecomeCell decides which entities have a say. That is why a face with a raised
    // corner leaves the drawing flat.
    EXPECT_EQ(layoutNeeds3d(block->layout(), FollowReferences::No, canBecomeCell, found), Status::Ok);
    return found;
  }
};

TEST_F(Flatness, OfSingleEntities) {
  const std::vector<KyGePoint3d> flat{kOrigin, kEnd, {10, 5, 0}}, high{kOrigin, kHigh, {10, 5, 0}};
  auto ray = std::make_unique<KyDbRay>();
  (void)ray->setUnitDir({1, 0, 1});
  auto text = std::make_unique<KyDbMText>();
  text->setContents(L"high");
  text->setLocation({0, 0, 1});
  auto underlay = std::make_unique<KyDbDgnReference>();
  (void)underlay->setPosition({0, 0, 5});
  // Thickness extrudes an entity out of its plane, so it decides alone, even for a polyline
  // without vertices. A normal of (0, 0, -1) still means a horizontal plane, whereas (0, 1, 1)
  // tilts the circle out of it.
  struct Case {
    const char* name;
    std::unique_ptr<KyDbEntity> entity;
    bool is3d;
  } cases[] = {
      {"line", make<KyDbLine>(kOrigin, kEnd), false},
      {"line that rises", make<KyDbLine>(kOrigin, kHigh), true},
      {"thick line", thick(std::make_unique<KyDbLine>(kOrigin, kEnd)), true},
      {"thick circle", thick(std::make_unique<KyDbCircle>(kOrigin, KyGeVector3d{0, 0, 1}, 1.0)), true},
      {"thick arc", thick(std::make_unique<KyDbArc>(kOrigin, KyGeVector3d{0, 0, 1}, 1.0, 0.0, 1.0)), true},
      {"thick polyline", thick(std::make_unique<KyDbPolyline>()), true},
      {"thick polyline of an old drawing", thick(std::make_unique<KyDb2dPolyline>()), true},
      {"thick text", thick(std::make_unique<KyDbText>()), true},
      {"thick area", thick(std::make_unique<KyDbSolid>()), true},
      {"circle seen from below", make<KyDbCircle>(kOrigin, KyGeVector3d{0, 0, -1}, 1.0), false},
      {"tilted circle", make<KyDbCircle>(kOrigin, KyGeVector3d{0, 1, 1}, 1.0), true},
      {"flat 3D polyline", make<KyDb3dPolyline>(Polyline3dType::Simple, flat, false), false},
      {"bent 3D polyline", make<KyDb3dPolyline>(Polyline3dType::Simple, high, false), true},
      {"ray that rises", std::move(ray), true},
      {"ray", make<KyDbRay>(), false},
      {"high text", std::move(text), true},
      {"high underlay", std::move(underlay), true},
      {"high face, which is not exported", make<KyDbFace>(kOrigin, kHigh, kEnd, kOrigin), false},
  };
  for (Case& test : cases) EXPECT_EQ(needs3d(std::move(test.entity)), test.is3d) << test.name;
}

TEST_F(Flatness, LooksIntoBlocks) {
  Drawing drawing;
  const KyDbObjectId flat = drawing.addBlock(L"flat"), high = drawing.addBlock(L"high");
  drawing.add(std::make_unique<KyDbLine>(kOrigin, kEnd), flat);
  drawing.add(std::make_unique<KyDbLine>(kOrigin, kHigh), high);
  // The insert is turned by one radian about the vertical, which moves its line within the plane
  // and must not count as 3D.
  const KyDbObjectId turned = drawing.add(std::make_unique<KyDbBlockReference>(kEnd, flat));
  (void)Drawing::write<KyDbBlockReference>(turned)->setRotation(1.0);
  EXPECT_FALSE(needs3d(drawing));
  drawing.add(std::make_unique<KyDbBlockReference>(kOrigin, high), flat);  // one block deeper
  EXPECT_TRUE(needs3d(drawing));
}

TEST_F(Flatness, OfDesignsBelowWhenTheyAreExported) {
  V7Design(true).save(path(L"below.dgn"));
  Drawing drawing;
  auto definition = std::make_unique<KyDbDgnDefinition>();
  // The name has no folder, so it can be found only through the file name given to the database
  // next.
  definition->setSourceFileName(L"below.dgn");  // beside the drawing
  drawing.database.setFilename(path(L"plan.dwg"));
  const KyDbObjectId names = drawing.database.namedObjectsId();
  // The definition must belong to the database before the underlay can refer to it, as the
  // reference is made by object id.
  const KyDbObjectId below = Drawing::write<KyDbDictionary>(names)->setAt(L"below", std::move(definition))->objectId();
  auto underlay = std::make_unique<KyDbDgnReference>();
  underlay->setDefinition(below);
  drawing.add(std::move(underlay));
  const MsTransSetupScope settings;
  const MsTransSession session;
  // The underlay itself lies flat at its default position, so the design below it makes the
  // difference, and it counts just while underlays are exported.
  for (const bool isExported : {true, false}) {
    currentTransSetup()->setExportDgnUnderlay(isExported);
    EXPECT_EQ(needs3d(drawing), isExported);
  }
}

TEST_F(Flatness, OfViewsAndTheirCoordinateSystems) {
  Drawing drawing;
  // Starts as true so that the check below proves that the call writes false itself.
  bool found = true;
  EXPECT_EQ(viewportsNeed3d(&drawing.database, FollowReferences::Yes, found), Status::Ok);
  EXPECT_FALSE(found);
  {
    // The inner block ends the write access to the table before viewportsNeed3d reads it.
    const auto table = Drawing::write<KyDbViewportTable>(drawing.database.symbolTableId(SymbolTable::Viewport));
    auto view = std::make_unique<KyDbViewportTableRecord>();
    (void)view->setName(L"*Active");
    // The axes (1, 0, 0) and (0, 0, 1) span an upright plane with the normal (0, -1, 0), so the
    // view needs 3D although the drawing has no entity.
    view->setUcs({}, {1, 0, 0}, {0, 0, 1});
    ASSERT_TRUE(table->add(std::move(view)));
  }
  EXPECT_EQ(viewportsNeed3d(&drawing.database, FollowReferences::No, found), Status::Ok);
  EXPECT_TRUE(found);
  EXPECT_EQ(viewportsNeed3d(nullptr, FollowReferences::No, found), Status::InvalidInput);
}

}  // namespace
