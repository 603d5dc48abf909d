// Raster attachments, from file to drawing and back.
#include "platform/dgn/element/raster.h"

#include "common/blocks/block_references.h"
#include "core/geometry/geometry.h"
#include "core/session/module_state.h"
#include "data/v8_design.h"
#include "platform/dgn/views/views.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/images.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"

namespace {

using Ring = std::vector<KyGePoint2d>;

// Marks the image module as loaded and writes a bitmap of 200 x 100 pixels before each test, since
// the tests rely on both. On the 4 x 2 m of imported() a pixel measures 0.02 m.
class V8Rasters : public V8RoundTrip {
 protected:
  V8Rasters() {
    loadImageModule();
    setImageModuleLoaded(true);
    writeBitmap(path(L"plan.bmp"), 200, 100);
  }

  // What a design with one attachment of 4 x 2 m gives; null for nothing.
  const KyDbRasterImage* imported(const KyString& spec, const std::function<void(DgnRasterFrame&)>& change = {},
                                  V8Design design = V8Design(), const MsDgnImportOptions& options = {}) {
    EditElementHandle element;
    EXPECT_FALSE(
        failed(IRasterAttachmentEdit::CreateRasterAttachment(element, {}, spec, {}, {40000, 20000}, design.model())));
    // The frame is changed before the design takes the element, so the file already holds whatever
    // damage a test makes.
    if (change) change(*IRasterAttachmentEdit::GetFrameP(element));
    design.add(element);
    design.save(path(L"design.dgn"));
    back = std::make_unique<Drawing>();
    EXPECT_EQ(importFile(path(L"design.dgn"), *back, options), Status::Ok);
    const auto made = entitiesOf(back->database.modelSpaceId());
    // The pointer goes into back, so a later call leaves it dangling.
    return made.empty() ? nullptr : &onlyOf<KyDbRasterImage>(made);
  }
};

const KyDbRasterImageDef& definitionOf(const KyDbRasterImage& image) {
  return *kydbPeek<KyDbRasterImageDef>(image.definition());
}

TEST_F(V8Rasters, AnImageComesBackWithItsLook) {
  KyDbOpened<KyDbRasterImage> image = addImage(drawing, path(L"plan.bmp"));
  const Ring triangle{{20, 10}, {150, 10}, {150, 90}};
  ASSERT_EQ(image->setClipPolygon(KyDbRasterImage::kPolygon, KyArray<KyGePoint2d>(triangle)), Status::Ok);
  image->setBrightness(0);
  image->setContrast(100);
  image->setFade(50);
  (void)image->setColorIndex(1);
  image.close();
  const KyDbRasterImage& returned = onlyOf<KyDbRasterImage>(comeBack());
  expectInPlace(returned);
  EXPECT_EQ(returned.color().colorIndex(), 1);
  // Three corners come back as four, because the outline is closed by its first point.
  EXPECT_EQ(returned.clipPolygon().items(), (Ring{{20, 10}, {150, 10}, {150, 90}, {20, 10}}));
  EXPECT_EQ(std::tuple(returned.brightness(), returned.contrast(), returned.fade()), std::tuple(0, 100, 50));
  EXPECT_TRUE(returned.displayOption(ImageOption::Show));
  EXPECT_EQ(definitionOf(returned).reactorIds(), std::vector{returned.definitionReactor()});

  const V8Design written = V8Design::open(target());
  const DgnRasterFrame& frame = *IRasterAttachmentQuery::GetFrame(written.elements().at(0));
  // Brightness and contrast go from 0 to 100 onto -128 to 127, so 0 and 100 show that the ends fit
  // without overflow. A fade of 50 is kept in the transparency level, as 128.
  EXPECT_EQ(std::tuple(frame.GetBrightness(), frame.GetContrast(), frame.GetImageTransparencyLevel()),
            std::tuple(-128, 127, 128));
  // The file counts rows from the opposite edge: 100 - 10 = 90.
  EXPECT_TRUE(isNear(frame.GetClipProperties().points.at(0), {20, 90, 0}, 1e-9));
  // The image is 200 pixels wide, so 200 steps of one pixel must make up the width.
  EXPECT_NEAR(frame.GetMatrix()(1, 0) * 200, frame.GetExtent().x, 1e-6);
}

TEST_F(V8Rasters, ATripChangesNoBrightness) {
  KyDbOpened<KyDbRasterImage> image = addImage(drawing, path(L"plan.bmp"));
  // On a straight scale 71 falls at 71 * 2.55 - 128 = 53.05, and a stored 53 reads back as 70.98.
  // Cutting that off instead of rounding would give 70.
  image->setBrightness(71);
  image->setContrast(23);
  image.close();
  const KyDbRasterImage& returned = onlyOf<KyDbRasterImage>(comeBack());
  EXPECT_EQ(std::pair(returned.brightness(), returned.contrast()), std::pair(71, 23));
}

TEST_F(V8Rasters, ALongClipIsWrittenWhole) {
  ASSERT_EQ(addImage(drawing, path(L"plan.bmp"))->setClipPolygon(KyDbRasterImage::kPolygon, roundClip(6000)),
            Status::Ok);
  // The 6000 points and the first one again, which closes the outline.
  EXPECT_EQ(onlyOf<KyDbRasterImage>(comeBack()).clipPolygon().length(), 6001);
}

TEST_F(V8Rasters, AHiddenImageStaysHidden) {
  // Two ways of not being seen: Show switched off with the file loaded, or Show on with the
  // definition unloaded. Both must return with Show off.
  for (const bool isUnloaded : {false, true}) {
    Drawing source;
    KyDbOpened<KyDbRasterImage> image = addImage(source, path(L"plan.bmp"));
    (void)image->setDisplayOption(ImageOption::Show, isUnloaded);
    if (isUnloaded) (void)Drawing::write<KyDbRasterImageDef>(image->definition())->unloadImage();
    image.close();
    EXPECT_FALSE(onlyOf<KyDbRasterImage>(comeBack(Dimension::In2D, source)).displayOption(ImageOption::Show));
  }
}

TEST_F(V8Rasters, AnImageWhoseFileIsMissingOrUnreadableIsNotHidden) {
  writeFile(L"aerial.jp2", "of a kind that the host can't read");
  for (const wchar_t* file : {L"later.bmp", L"aerial.jp2"}) addImage(drawing, path(file)).close();
  // At this point later.bmp doesn't exist; it is written after the export, so the export meets a
  // missing file and the import finds one. A file that can't be read must not be taken for an
  // image that was switched off.
  ASSERT_EQ(exportDrawing(), Status::Ok);
  writeBitmap(path(L"later.bmp"), 200, 100);
  Drawing returned;
  ASSERT_EQ(importFile(target(), returned), Status::Ok);
  const auto images = entitiesOf(returned.database.modelSpaceId());
  ASSERT_EQ(images.size(), 2u);
  for (const KyDbEntity* image : images) EXPECT_TRUE(KyDbRasterImage::cast(image)->displayOption(ImageOption::Show));
}

// What is by block outside of any has no colour of its layer.
TEST_F(V8Rasters, AnImageInABlockByBlockReturnsByLayer) {
  const KyDbObjectId frame = drawing.addBlock(L"FRAME");
  (void)addImage(drawing, path(L"plan.bmp"), frame)->setColorIndex(0);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), frame));
  const std::vector<const KyDbEntity*> returned = comeBack();
  const auto image = std::ranges::find(returned, KyDbRasterImage::desc(), &KyDbEntity::isA);
  ASSERT_NE(image, returned.end());
  EXPECT_TRUE((*image)->color().isByLayer());
}

// On a frozen layer it needs nothing else to be hidden, and shows again once that is thawed.
TEST_F(V8Rasters, AnImageInAHiddenBlockStaysHidden) {
  for (const bool isFrozen : {false, true}) {
    Drawing from;
    const KyDbObjectId block = from.addBlock(L"Scan");
    KyDbOpened<KyDbRasterImage> loose = addImage(from, path(L"plan.bmp"));
    // A copy goes into the block and the loose original is erased, so that just the one inside is
    // left to export.
    from.add(std::unique_ptr<KyDbEntity>(static_cast<KyDbEntity*>(loose->clone())), block);
    (void)loose->erase();
    loose.close();
    const KyDbObjectId layer = addRecord<KyDbLayerTableRecord>(from, SymbolTable::Layer, L"Aerial")->objectId();
    ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(layer)->setIsFrozen(isFrozen), Status::Ok);
    const KyDbObjectId reference = from.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    ASSERT_EQ(Drawing::write<KyDbEntity>(reference)->setLayer(layer), Status::Ok);
    if (!isFrozen) (void)Drawing::write<KyDbEntity>(reference)->setVisibility(Visibility::Invisible);
    std::vector<const KyDbEntity*> made = comeBack(Dimension::In2D, from);
    std::erase_if(made, [](const KyDbEntity* entity) { return !KyDbRasterImage::cast(entity); });
    const auto& image = onlyOf<KyDbRasterImage>(made);
    EXPECT_EQ(image.visibility(), isFrozen ? Visibility::Visible : Visibility::Invisible);
    // The image comes back outside of the block, so it takes over the layer of the reference.
    EXPECT_EQ(image.layerName(), L"Aerial");
  }
}

// Half transparent is what a design says by default.
TEST_F(V8Rasters, FadeAndTransparentBackgroundLeaveTheRestOpaque) {
  const KyCmTransparency none, half(128);
  // The file's transparency level also carries the fade, so an image's own transparency returns
  // just when the background is transparent and the fade is 0. With a transparent background, 128
  // survives a fade of 0 but gives way to a fade of 20; 178 without such a background is dropped.
  const struct {
    int fade;
    bool hasTransparentBackground;
    KyCmTransparency own, returned;
  } cases[] = {{40, false, none, none}, {0, true, none, none},  {30, true, none, none},
               {0, true, half, half},   {20, true, half, none}, {0, false, KyCmTransparency(178), none}};
  for (const auto& one : cases) {
    Drawing source;
    KyDbOpened<KyDbRasterImage> image = addImage(source, path(L"plan.bmp"));
    image->setFade(one.fade);
    (void)image->setDisplayOption(ImageOption::Transparent, one.hasTransparentBackground);
    (void)image->setTransparency(one.own);
    image.close();
    // Hides the fixture's member of the same name, the drawing that owns this image.
    const auto& back = onlyOf<KyDbRasterImage>(comeBack(Dimension::In2D, source));
    EXPECT_EQ(back.fade(), one.fade);
    EXPECT_EQ(back.displayOption(ImageOption::Transparent), one.hasTransparentBackground) << one.fade;
    EXPECT_EQ(back.transparency(), one.returned) << one.fade;
  }
}

TEST_F(V8Rasters, FilesAreFoundOrKeepTheirName) {
  // A prefix, a bare name and a path to some other folder must all lead to plan.bmp beside the
  // design; the size of 200 x 100 proves that the file was read.
  for (const KyString& spec : {L"FILE://" + path(L"plan.bmp"), KyString(L"plan.bmp"), KyString(L"Q:\\old\\plan.bmp")}) {
    const KyDbRasterImage* image = imported(spec);
    ASSERT_TRUE(image);
    EXPECT_EQ(definitionOf(*image).size(), (KyDbPixelSize{200, 100})) << spec.toAnsi();
  }
  const KyDbRasterImage* missing = imported(L"Q:\\gone.tif");
  ASSERT_TRUE(missing);
  EXPECT_EQ(definitionOf(*missing).sourceFileName(), L"Q:\\gone.tif");
  // A missing PDF gives no image, unlike the missing TIFF before it. With drawingUse at 1 the TIFF
  // gives none either.
  EXPECT_FALSE(imported(L"gone.PDF"));
  MsDgnImportOptions onlyFound;
  onlyFound.drawingUse = 1;
  EXPECT_FALSE(imported(L"Q:\\gone.tif", {}, V8Design(), onlyFound));
}

TEST_F(V8Rasters, StepsWithoutLengthLieAlongTheAxesAndANegativeExtentMirrors) {
  const KyDbRasterImage* image = imported(L"plan.bmp", [](DgnRasterFrame& frame) {
    // The origin lies at 10000 units, which is 1 m, and both steps are zero. The directions then
    // have to come from the axes and the lengths from the extent: 4 m along x and, for the
    // negative extent, 2 m along -y. Multiples of origin.x keep the check free of the drawing's
    // units.
    frame.SetMatrix(KyGeMatrix3d().setAxes({10000, 0, 0}, {}, {}, {}));
    frame.SetExtent({40000, -20000});
  });
  ASSERT_TRUE(image);
  KyGePoint3d origin;
  KyGeVector3d u, v;
  image->getOrientation(origin, u, v);
  EXPECT_TRUE(isNear(u, {4 * origin.x, 0, 0}, 1e-6));
  EXPECT_TRUE(isNear(v, {0, -2 * origin.x, 0}, 1e-6));
}

TEST_F(V8Rasters, ADamagedFrameCostsNoMoreThanItself) {
  const KyDbRasterImage* flat = imported(L"plan.bmp", [](DgnRasterFrame& frame) {
    frame.SetMatrix(KyGeMatrix3d().setAxes({10000, 0, 0}, {0, 1, 0}, {}, {}));  // v stands in along u
  });
  ASSERT_TRUE(flat);
  KyDbExtents box;
  ASSERT_EQ(flat->getGeomExtents(box), Status::Ok);
  // From x = 1 the image runs 4 m along y, and its height of 2 m goes square to that, towards -x,
  // which ends at x = -1.
  EXPECT_TRUE(isNear(box, KyDbExtents({-1, 0, 0}, {1, 4, 0}), 1e-6));

  // An origin that is no number leaves no place to put the image, so nothing is made.
  EXPECT_FALSE(imported(L"plan.bmp", [](DgnRasterFrame& frame) {
    frame.SetMatrix(KyGeMatrix3d().setAxes({NAN, 0, 0}, {1, 0, 0}, {0, 1, 0}, {}));
  }));
  const KyDbRasterImage* whole = imported(L"plan.bmp", [](DgnRasterFrame& frame) {
    // Two of the four corners aren't finite, and the two that are left enclose nothing. The clip
    // is dropped, not the image.
    frame.SetClipProperties({{{10, 10, 0}, {NAN, 10, 0}, {50, INFINITY, 0}, {10, 50, 0}}});
  });
  ASSERT_TRUE(whole);
  EXPECT_TRUE(whole->displayOption(ImageOption::Show) && !whole->isClipped());
}

TEST_F(V8Rasters, AClipBesideTheImageSwitchesItOff) {
  for (bool isEnabled : {true, false}) {
    const KyDbRasterImage* image = imported(L"plan.bmp", [&](DgnRasterFrame& frame) {
      // Starts at pixel 300 of an image 200 wide, so an active clip leaves nothing to see.
      // Switching Show off says so without a clip; a disabled clip has no effect.
      frame.SetClipProperties({{{300, 0, 0}, {340, 0, 0}, {340, 50, 0}}});
      frame.SetClipState(isEnabled);
    });
    ASSERT_TRUE(image);
    EXPECT_FALSE(image->isClipped());
    EXPECT_EQ(image->displayOption(ImageOption::Show), !isEnabled);
  }
}

TEST_F(V8Rasters, OnlyOpenViewsShowAnImage) {
  for (std::size_t open : {1, 3}) {
    V8Design design;
    // Existing groups go first, or one with view 3 open could show the image in the round where it
    // has to be hidden.
    ViewGroupCollection& groups = design.file().GetViewGroups();
    while (const ViewGroup* group = groups.at(0)) groups.remove(group);
    std::shared_ptr<ViewGroup> group;
    ASSERT_FALSE(failed(ViewGroup::Create(group, design.model(), L"Work")));
    group->GetViewInfoR(open).geometry.flags[0] = ViewGeomInfo::kOpen;
    ASSERT_FALSE(failed(group->SaveChanges()));
    const auto inView3 = [](DgnRasterFrame& frame) { frame.shownInView = {false, false, false, true}; };
    const KyDbRasterImage* image = imported(L"plan.bmp", inView3, design);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->displayOption(ImageOption::Show), open == 3);
  }
}

TEST_F(V8Rasters, AnImageInAClippedBlockShowsWhatTheClipLeaves) {
  for (bool isInverted : {false, true}) {
    Drawing from;
    const KyDbObjectId block = from.addBlock(L"Scan");
    KyDbOpened<KyDbRasterImage> loose = addImage(from, path(L"plan.bmp"));
    from.add(std::unique_ptr<KyDbEntity>(static_cast<KyDbEntity*>(loose->clone())), block);
    (void)loose->erase();
    loose.close();
    from.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), block);
    const KyDbObjectId reference = from.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block));
    const KyArray<KyGePoint2d> window(Ring{{8.5, 21}, {9.5, 21}, {9.5, 22}, {8.5, 22}});  // 50 x 50 pixels
    ASSERT_EQ(addClipFilter(*Drawing::write<KyDbBlockReference>(reference), window, {}, KyGeVector3d::kUnitZ,
                            kNoClipDistance, kNoClipDistance, isInverted),
              Status::Ok);
    std::vector<const KyDbEntity*> made = comeBack(Dimension::In2D, from);
    std::erase_if(made, [](const KyDbEntity* entity) { return !KyDbRasterImage::cast(entity); });
    // The image has 200 * 100 = 20000 pixels. The window keeps 50 * 50 = 2500, and inverted it
    // leaves 20000 - 2500 = 17500, which a single outline has to describe.
    EXPECT_NEAR(areaOf(onlyOf<KyDbRasterImage>(made).clipPolygon().items()), isInverted ? 17500 : 2500, 1);
  }
}

}  // namespace
