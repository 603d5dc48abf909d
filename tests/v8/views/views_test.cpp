// Named views, view groups and the tiles of model space, from file to drawing and back.
#include "platform/dgn/views/views.h"
#include "common/drawing/view_records.h"
#include "data/v8_design.h"
#include "platform/dgn/file/attachment.h"
#include "platform/dgn/tables/levels.h"
#include "platform/host/database/db_layout.h"
#include "tests/support/geometry.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"
#include "v8/views/view_flags.h"

namespace {

// The same part of the world, seen from the same side; where the target lies does not matter.
void expectSameSight(const KyDbAbstractViewTableRecord& found, const MsViewportSettings& wanted) {
  // The record is turned back into settings first, so both sides go through the same viewRotation
  // and viewCornerOffset and can be compared directly.
  const MsViewportSettings view = MsViewportSettings::fromViewTableRecord(found);
  const KyGeMatrix3d toScreen = viewRotation(wanted.twist, wanted.viewDirection);
  // Rotations are compared instead of twists and directions, because a twist that is off by a full
  // turn or a direction of another length still gives the same sight.
  EXPECT_TRUE(viewRotation(view.twist, view.viewDirection).isEqualTo(toScreen));
  const auto corner = [&](const MsViewportSettings& of) {
    // Corner 0 is turned into screen axes and its depth dropped, so a target that moved along the
    // line of sight passes while a shift across the screen fails.
    const KyGePoint3d onScreen = (of.target + viewCornerOffset(of, 0)).transformBy(toScreen);
    return KyGePoint3d{onScreen.x, onScreen.y, 0};
  };
  EXPECT_TRUE(isNear(corner(view), corner(wanted), 1e-6));
  EXPECT_NEAR(view.width, wanted.width, 1e-6);
  EXPECT_NEAR(view.height, wanted.height, 1e-6);
}

// Target and center both lie away from the origin, so a conversion that loses one of them moves
// the corner that expectSameSight checks.
MsViewportSettings sight(const KyGeVector3d& direction, double twist) {
  MsViewportSettings view;
  view.viewDirection = direction;
  view.twist = twist;
  view.target = {100, 200, 3};
  view.center = {7, -9};
  view.width = 40;
  view.height = 30;
  return view;
}

// Collects the records of the whole table, whatever their name, and sorts them by left edge, so
// index 0 is the leftmost tile. The pointers are plain views into the drawing, which has to
// outlive them.
std::vector<const KyDbViewportTableRecord*> tilesOf(const Drawing& in) {
  std::vector<const KyDbViewportTableRecord*> tiles;
  const auto* table = kydbPeek<KyDbViewportTable>(in.database.symbolTableId(SymbolTable::Viewport));
  for (auto it = table->newIterator(); !it->done(); it->step())
    tiles.push_back(kydbPeek<KyDbViewportTableRecord>(it->recordId()));
  std::ranges::sort(tiles, {}, [](const auto* tile) { return tile->lowerLeftCorner().x; });
  return tiles;
}

// Fixture for both directions: tests that start from a drawing fill it and send it out and back,
// while tests that start from a design edit the one view group made here and call importGroup.
class V8Views : public V8RoundTrip {
 protected:
  V8Views() {
    // Groups the design already has are removed from the front until at(0) gives null, so that
    // "Work" is the sole source of windows.
    ViewGroupCollection& groups = design.file().GetViewGroups();
    while (const ViewGroup* seeds = groups.at(0)) groups.remove(seeds);
    // EXPECT is needed here, since the ASSERT macros return from the function and cannot be used
    // in a constructor.
    EXPECT_FALSE(failed(ViewGroup::Create(group, design.model(), L"Work")));
  }
  // Opens a window by its zero-based number. The first flag word is overwritten, not merged, and
  // delta is reset too, so geometry set earlier is lost on a second call, but other settings of
  // the view stay.
  ViewInfo& open(std::size_t number, double width = 10000) {
    ViewInfo& view = group->GetViewInfoR(number);
    view.geometry.flags[0] = ViewGeomInfo::kOpen;
    view.geometry.delta = {width, 10000, 10000};
    return view;
  }
  // The group is edited in memory, so it has to be saved before the design is imported. A failed
  // ASSERT leaves just this helper; the calling test runs on.
  void importGroup() {
    ASSERT_FALSE(failed(group->SaveChanges()));
    ASSERT_EQ(import(design), Status::Ok);
  }
  void addNamedView(const KyString& name, const ViewGeomInfo& geometry) {
    const std::shared_ptr<NamedView> view = NamedView::Create(design.file(), name);
    view->view.SetGeomInfo(geometry);
    ASSERT_FALSE(failed(view->WriteToFile()));
  }

  // Declared before the group, so the design exists when the constructor creates the group and is
  // destroyed after the fixture lets go of it.
  V8Design design;
  std::shared_ptr<ViewGroup> group;
};

TEST(V8ViewFlags, StandAroundTheSixBitValue) {
  MsViewFlags flags = MsViewFlags::with({0, 22, 28, 30, 31, 49, 52});
  // 97 does not fit in six bits; packing keeps 97 & 63 = 33 and must not let the rest spill into
  // the neighbouring flags.
  flags.sixBitValue = 64 + 33;
  flags.thirdWord = 5;
  const MsPackedViewFlags words = packViewFlags(flags);
  // The six-bit value takes bits 23 to 28 of the first word. Flags below it keep their number,
  // while those from 28 on move up by one: 28 lands on bit 29, 30 on 31, 31 on bit 0 of the second
  // word, and 52 on its bit 21.
  EXPECT_EQ(words, (MsPackedViewFlags{1u | 1u << 22 | 33u << 23 | 1u << 29 | 1u << 31, 1u | 1u << 18 | 1u << 21, 5}));
  flags.sixBitValue = 33;
  // The mask sets bits 22 to 31 of the second word, above the highest flag used here; unpacking
  // has to ignore them.
  EXPECT_EQ(unpackViewFlags({words[0], words[1] | 0xFFC00000, words[2]}), flags);
}

TEST_F(V8Views, ALevelThatAnotherProgramTurnedOffForThePlanOnASheetStaysHiddenThere) {
  const KyDbObjectId line = drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{3, 0, 0}));
  const KyDbObjectId walls = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Walls")->objectId();
  // The line carries the layer into the design, where its element is later used to look up the
  // number of the level.
  ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLayer(walls), Status::Ok);
  KyDbObjectId layout, sheet;
  ASSERT_EQ(KyDbLayoutManager().createLayout(L"A", layout, sheet, &drawing.database), Status::Ok);
  ASSERT_EQ(Drawing::write<KyDbLayout>(layout)->initialize(), Status::Ok);
  auto window = std::make_unique<KyDbViewport>();
  window->setWidth(12), window->setHeight(8);
  drawing.add(std::move(window), sheet);
  ASSERT_EQ(exportDrawing(), Status::Ok);

  const V8Design written = V8Design::open(target());
  const DgnLevelId level = written.elements().at(0).GetElementData()->level;
  ViewGroupCollection& groups = written.file().GetViewGroups();
  for (std::size_t i = 0; ViewGroup* of = groups.at(i); ++i) {
    // A group whose root model has attachments is the one showing the sheet. The level is turned
    // off for the attached plan there, and groups without attachments are left alone.
    const DgnAttachmentList* attached = of->GetViewInfo(0).GetRootModelP()->GetDgnAttachmentsP();
    if (attached) of->GetViewInfoR(0).SetLevelDisplay(*attached->front(), level, false);
  }
  Drawing returned;
  written.save(path(L"changed.dgn"));
  ASSERT_EQ(importFile(path(L"changed.dgn"), returned), Status::Ok);
  const auto* layer = recordOf<KyDbLayerTableRecord>(returned, SymbolTable::Layer, L"Walls");
  // The layer itself has to stay visible, because the level was hidden in one window and not in
  // the whole drawing.
  EXPECT_FALSE(layer->isOff() || layer->isFrozen());
  const auto* paper = recordOf<KyDbBlockTableRecord>(returned, SymbolTable::Block, L"*Paper_Space");
  KyDbObjectIdArray frozen;
  ASSERT_EQ(KyDbViewport::cast(entitiesOf(paper->objectId()).back())->getFrozenLayerList(frozen), Status::Ok);
  ASSERT_EQ(frozen.length(), 1);
  EXPECT_EQ(frozen[0], layer->objectId());
}

TEST_F(V8Views, NamedViewsShowTheSameWhenTheyComeBack) {
  // "Turned" has a direction that is not of unit length and a twist of 4.0, more than half a turn,
  // so neither number needs to come back literally.
  const std::pair<const wchar_t*, MsViewportSettings> views[] = {
      {L"Plan", sight({0, 0, 1}, 0)}, {L"Turned", sight({0, 0, 5}, 4.0)}, {L"Oblique", sight({1, -2, 1}, 0.3)}};
  for (const auto& [name, view] : views) {
    auto record = std::make_unique<KyDbViewTableRecord>();
    ASSERT_EQ(record->setName(name), Status::Ok);
    showView(view, *record);
    record->setFrontClipEnabled(true), record->setFrontClipDistance(-2);
    // A quarter turn about Z: the x axis points along world Y and the y axis along negative world
    // X.
    ASSERT_EQ(record->setUcs({5, 6, 0}, {0, 1, 0}, {-1, 0, 0}), Status::Ok);
    ASSERT_TRUE(
        Drawing::write<KyDbViewTable>(drawing.database.symbolTableId(SymbolTable::View))->add(std::move(record)));
  }
  comeBack();
  for (const auto& [name, view] : views) {
    const auto* record = recordOf<KyDbViewTableRecord>(*back, SymbolTable::View, name);
    ASSERT_TRUE(record) << name;
    expectSameSight(*record, view);
    EXPECT_EQ(record->lensLength(), 50);
    const KyGeVector3d sight = KyGeVector3d(view.viewDirection).normal();
    EXPECT_TRUE(record->frontClipEnabled());
    EXPECT_EQ(record->backClipDistance(), 0.0);
    // Clip distances count from the target, which may move along the sight, so the place of the
    // plane itself is compared. For "Plan" the sight is Z and the target lies at height 3, which
    // puts the plane at 3 - 2 = 1.
    EXPECT_NEAR(record->target().toVector().dotProduct(sight) + record->frontClipDistance(),
                view.target.toVector().dotProduct(sight) - 2, 1e-6);
    KyGePoint3d origin;
    KyGeVector3d x, y;
    ASSERT_EQ(record->getUcs(origin, x, y), Status::Ok);
    EXPECT_TRUE(isNear(origin, {5, 6, 0}, 1e-6) && isNear(x, {0, 1, 0}, 1e-9));
  }
}

TEST_F(V8Views, ANamedViewWithoutSizeOrRotationStillBecomesARecord) {
  ViewGeomInfo flat;
  // Three zero columns leave no direction to read from the rotation, so the import has to fall
  // back to a plan view along Z with no twist.
  flat.rotation = rotMatrix::FromColumns({}, {}, {});
  addNamedView(L"Flat", flat);
  importGroup();
  const auto* view = record<KyDbViewTableRecord>(SymbolTable::View, L"Flat");
  ASSERT_TRUE(view);
  EXPECT_EQ(std::tuple(view->width(), view->height(), view->viewTwist(), view->lensLength()), std::tuple(1, 1, 0, 50));
  EXPECT_TRUE(isNear(view->viewDirection(), KyGeVector3d::kUnitZ, 1e-12));
}

TEST_F(V8Views, AViewWithoutAPlaceLiesAtTheOrigin) {
  // A reference into the group's own view, so the broken numbers below reach both the named view
  // and the tile.
  ViewGeomInfo& lost = open(0).geometry;
  lost.origin = {NAN, INFINITY, 0};
  lost.clipDistance = NAN;
  addNamedView(L"Lost", lost);
  importGroup();
  // With the origin taken as zero, the center is half the size: a delta of 10000 comes in as one
  // unit, hence 0.5.
  EXPECT_EQ(record<KyDbViewTableRecord>(SymbolTable::View, L"Lost")->centerPoint(), KyGePoint2d(0.5, 0.5));
  EXPECT_EQ(tilesOf(drawing).at(0)->centerPoint(), KyGePoint2d(0.5, 0.5));
  EXPECT_EQ(tilesOf(drawing).at(0)->frontClipDistance(), 0.0);
}

TEST_F(V8Views, TilesKeepTheirPlaceWithAGlobalOrigin) {
  V8Design seed(true);
  seed.setGlobalOrigin({50000, -30000, 7000});
  seed.save(path(L"seed.dgn"));
  const MsViewportSettings view = sight({1, -2, 1}, 0.3);
  showView(view, *Drawing::write<KyDbViewportTableRecord>(tilesOf(drawing).at(0)->objectId()));
  // Export is called directly in order to pass the seed with its global origin. Export and import
  // must cancel that origin out; applying it in one direction alone would shift the corner.
  ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, path(L"seed.dgn").c_str(), true), Status::Ok);
  Drawing returned;
  ASSERT_EQ(importFile(target(), returned), Status::Ok);
  expectSameSight(*tilesOf(returned).at(0), view);
}

TEST_F(V8Views, TilesComeBackWithTheirViewsAndTheActiveSettings) {
  const MsViewportSettings left = sight({0, 0, 1}, 0.5), right = sight({1, 1, 1}, 0);
  {
    // The block ends the life of the table and record handles opened for writing before the
    // drawing is exported.
    const auto table = Drawing::write<KyDbViewportTable>(drawing.database.symbolTableId(SymbolTable::Viewport));
    const auto first = Drawing::write<KyDbViewportTableRecord>(table->newIterator()->recordId());
    showView(left, *first);
    first->setUpperRightCorner({0.25, 1});
    first->setGridEnabled(true);
    first->setFrontClipEnabled(true), first->setFrontClipDistance(5);
    first->setBackClipEnabled(true), first->setBackClipDistance(-4);
    ASSERT_EQ(first->setUcs({5, 6, 0}, {0, 1, 0}, {-1, 0, 0}), Status::Ok);
    // Records sharing the active name together form the tiles on screen. "Saved" is another
    // arrangement with the same right-hand tile, and it must not add a third tile on return.
    for (const wchar_t* name : {kActiveViewports, L"Saved"}) {
      auto second = std::make_unique<KyDbViewportTableRecord>();
      ASSERT_EQ(second->setName(name), Status::Ok);
      showView(right, *second);
      second->setLowerLeftCorner({0.25, 0});
      second->setIconEnabled(false);
      ASSERT_TRUE(table->add(std::move(second)));
    }
  }
  drawing.database.setLineWeightDisplay(true);
  drawing.database.setCecolor(KyCmColor::fromIndex(1));
  comeBack(Dimension::In3D);
  const auto tiles = tilesOf(*back);
  ASSERT_EQ(tiles.size(), 2u);
  expectSameSight(*tiles[0], left);
  expectSameSight(*tiles[1], right);
  // The looser tolerance allows for the screen rectangle being stored on a scale of 100000.
  EXPECT_NEAR(tiles[1]->lowerLeftCorner().x, 0.25, 1e-4);
  EXPECT_TRUE(tiles[0]->frontClipEnabled() && tiles[0]->backClipEnabled());
  EXPECT_NEAR(tiles[0]->frontClipDistance(), 5, 1e-6);
  EXPECT_NEAR(tiles[0]->backClipDistance(), -4, 1e-6);
  EXPECT_FALSE(tiles[1]->frontClipEnabled() || tiles[1]->backClipEnabled());
  EXPECT_TRUE(tiles[0]->gridEnabled() && tiles[0]->iconEnabled());
  EXPECT_FALSE(tiles[1]->gridEnabled() || tiles[1]->iconEnabled());
  KyGePoint3d origin;
  KyGeVector3d x, y;
  ASSERT_EQ(tiles[0]->getUcs(origin, x, y), Status::Ok);
  EXPECT_TRUE(isNear(origin, {5, 6, 0}, 1e-6) && isNear(x, {0, 1, 0}, 1e-9));
  EXPECT_TRUE(back->database.lineWeightDisplay());
  EXPECT_EQ(back->database.cecolor().colorIndex(), 1);
  EXPECT_EQ(kydbPeek<KyDbLinetypeTableRecord>(back->database.celtype())->name(), L"ByLayer");

  const V8Design written = V8Design::open(target());
  ASSERT_EQ(written.file().GetViewGroups().size(), 1u);
  const ViewGroup& stored = *written.file().GetViewGroups().at(0);
  // The order holds window numbers counted from one, whereas GetViewInfo counts from zero, so
  // index 2 below is a third window, which must stay closed.
  EXPECT_EQ(stored.GetZOrder(), (ViewGroup::ZOrder{1, 2}));
  // The left tile ends at 0.25 of the screen width, stored as 0.25 * 100000 = 25000.
  EXPECT_EQ(stored.GetViewPortInfo(0).relative, (ViewPortInfo::Rectangle{0, 0, 25000, 100000}));
  EXPECT_FALSE(stored.GetViewInfo(2).geometry.flags[0] & ViewGeomInfo::kOpen);
}

TEST_F(V8Views, OfTwoWindowsOverEachOtherTheUpperOneIsKept) {
  open(2, 20000);
  open(5, 50000);
  // The last number in the order is the uppermost window. Ending in 6 picks view 5 with 50000 /
  // 10000 = 5, and ending in 3 picks view 2 with 20000 / 10000 = 2. The second pass imports into
  // the same drawing and must replace the tile, not add one.
  for (const auto& [order, width] : {std::pair{ViewGroup::ZOrder{1, 3, 6}, 5.0}, {{1, 6, 3}, 2.0}}) {
    group->SetZOrder(order);
    importGroup();
    const auto tiles = tilesOf(drawing);
    ASSERT_EQ(tiles.size(), 1u);
    EXPECT_NEAR(tiles[0]->width() / tiles[0]->height(), width, 1e-9);
  }
}

TEST_F(V8Views, ALayerIsOffWhenNoOpenViewShowsItsLevel) {
  design.addLevel(1, L"Nowhere");
  design.addLevel(2, L"In one");
  design.addLevel(3, L"Active");
  open(0).SetLevelDisplay(*design.model(), 1, false);
  // View 4 still shows this level, which is enough to keep its layer on; level 1 is hidden in both
  // opened views. Opening view 0 again resets its geometry but not its level display.
  open(0).SetLevelDisplay(*design.model(), 2, false);
  open(4).SetLevelDisplay(*design.model(), 1, false);
  group->SetActiveLevel(3);
  importGroup();
  EXPECT_TRUE(record<KyDbLayerTableRecord>(SymbolTable::Layer, L"Nowhere")->isOff());
  EXPECT_FALSE(record<KyDbLayerTableRecord>(SymbolTable::Layer, L"In one")->isOff());
  EXPECT_EQ(drawing.database.clayer(), record<KyDbLayerTableRecord>(SymbolTable::Layer, L"Active")->objectId());
}

TEST_F(V8Views, WindowsKeepTheirPlaceOnTheScreen) {
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}));
  // Finds tiles by their rounded view height, which serves as a label that survives the trip; two
  // tiles of equal height would overwrite each other in the map.
  const auto tiles = [](const KyDbDatabase& of) {
    const auto* table = kydbPeek<KyDbViewportTable>(of.symbolTableId(SymbolTable::Viewport));
    std::map<int, const KyDbViewportTableRecord*> byHeight;
    for (const KyDbObjectId id : table->recordIds()) {
      const auto* tile = kydbPeek<KyDbViewportTableRecord>(id);
      if (tile) byHeight[static_cast<int>(std::lround(tile->height()))] = tile;
    }
    return byHeight;
  };
  {
    const auto lower = Drawing::write<KyDbViewportTableRecord>(tiles(drawing.database).begin()->second->objectId());
    (void)lower->setHeight(7);
    ASSERT_EQ(lower->setUpperRightCorner({1, 0.3}), Status::Ok);
    // Taking the name of the lower tile puts the new record into the same arrangement, stacked
    // above it at 0.3 of the screen height.
    const auto upper = addRecord<KyDbViewportTableRecord>(drawing, SymbolTable::Viewport, lower->name());
    (void)upper->setHeight(9);
    ASSERT_EQ(upper->setLowerLeftCorner({0, 0.3}), Status::Ok);
  }
  comeBack();
  const auto back = tiles(this->back->database);
  ASSERT_TRUE(back.contains(7) && back.contains(9));
  // Were the vertical axis flipped on the way, the tile of height 7 would come back between 0.7
  // and 1 instead of 0 and 0.3.
  EXPECT_NEAR(back.at(7)->lowerLeftCorner().y, 0.0, 1e-6);
  EXPECT_NEAR(back.at(7)->upperRightCorner().y, 0.3, 1e-6);
  EXPECT_NEAR(back.at(9)->lowerLeftCorner().y, 0.3, 1e-6);
  EXPECT_NEAR(back.at(9)->upperRightCorner().y, 1.0, 1e-6);
}

}  // namespace
