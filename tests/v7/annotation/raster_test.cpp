/*
 * Sends raster images from a drawing to V7 attachments and back, and checks place, clip,
 * transparency, brightness and file name. V7Rasters works on single elements: an image is
 * exported, read again and imported. V7RasterRoad takes the way through whole design files,
 * including image lists that a design names. Attachments with clips as other programs write them
 * are put together from words by clip() and withClips().
 */
#include "v7/annotation/raster.h"

#include <filesystem>

#include "core/session/module_state.h"
#include "core/values/byte_stream.h"
#include "tests/support/images.h"
#include "tests/support/v7_conversion.h"
#include "tests/support/v7_export.h"

using v7words::join;
using v7words::Words;

namespace {

using Ring = std::vector<KyGePoint2d>;

class V7Rasters : public V7Conversion {
 protected:
  // The tests of this class all make image entities, so the module is loaded up front; those of
  // V7RasterRoad load it themselves.
  V7Rasters() { loadImageModule(); }
  KyString bitmap() const {
    // The size of 200 by 100 pixels is what the clip areas below are worked out from.
    writeBitmap(path(L"plan.bmp"), 200, 100);
    return path(L"plan.bmp");
  }
  KyDbOpened<KyDbRasterImage> imageOf(const KyString& file) { return addImage(source, file); }

  Drawing source;
};

// For the way through whole files, where other elements stand beside the image and folders matter.
class V7RasterRoad : public V7Export {};

KyArray<KyGePoint2d> polygon(const Ring& points) { return KyArray<KyGePoint2d>(points); }

// A clip component as other programs write it: pixels from the lower left corner.
Words clip(bool isMask, const Ring& points) {
  const auto count = static_cast<std::uint16_t>(points.size());
  // Only the third word tells a mask from a boundary. The count is that of the points, each of
  // which adds two integers; a ring may be empty and need not be closed.
  Words body{0, 0, static_cast<std::uint16_t>(isMask ? 0x8000 : 0), 0, 0x0104, count};
  for (const KyGePoint2d& point : points) {
    body = join({body, v7words::integer(std::llround(point.x)), v7words::integer(std::llround(point.y))});
  }
  return v7words::component(v7words::plainElement(90, 0, body));
}

// Puts components behind an attachment that has none but its own display settings.
Words withClips(Words attachment, const std::vector<Words>& clips) {
  for (const Words& part : clips) {
    attachment.insert(attachment.end(), part.begin(), part.end());
    // The attachment has to count the clips as its own, or they would not become its children.
    // Word 19 grows by the size of each part less four words.
    attachment[19] = static_cast<std::uint16_t>(attachment[19] + part.size() - 4);
  }
  return attachment;
}

}  // namespace

TEST_F(V7Rasters, ImageComesBackInItsPlaceWithClipAndTransparency) {
  KyDbOpened<KyDbRasterImage> image = imageOf(bitmap());
  ASSERT_EQ(image->setClipPolygon(KyDbRasterImage::kPolygon, polygon({{20, 10}, {150, 10}, {150, 90}})), Status::Ok);
  image->setTransparency(KyCmTransparency(128));
  image->setBrightness(30);
  image->setContrast(100);
  const std::unique_ptr<MsV7Element> element = reread(*exported(*image));
  ASSERT_NE(element, nullptr);

  const KyDbOpened<KyDbRasterImage> back = imported<KyDbRasterImage>(*element);
  ASSERT_TRUE(back);
  expectInPlace(*back);
  EXPECT_EQ(back->transparency(), KyCmTransparency(128));
  EXPECT_TRUE(back->displayOption(ImageOption::Transparent));
  EXPECT_EQ(back->brightness(), 30);
  EXPECT_EQ(back->contrast(), 100);
  // The open ring of three points comes back closed, with the first one repeated as the fourth.
  EXPECT_EQ(back->clipPolygon().items(), (Ring{{20, 10}, {150, 10}, {150, 90}, {20, 10}}));
  const KyDbOpened<KyDbRasterImageDef> definition(back->definition(), OpenMode::Read);
  EXPECT_EQ(definition->sourceFileName(), path(L"plan.bmp"));
  // The definition has to know the image through exactly one reactor, the same that the image
  // names.
  EXPECT_EQ(definition->reactorIds(), std::vector{back->definitionReactor()});
  EXPECT_TRUE(KyDbRasterImageDefReactor::isEnabled());
}

TEST_F(V7Rasters, ASlopingImageLiesFlatAndAnUprightOneIsLeftOut) {
  MsTransContext context(&source.database, &file(), TransDirection::Export, file().getActiveModel());
  // The height vector is (0, slope, 9). Without its z, a slope of 5 leaves (0, 5, 0) and the image
  // can lie flat; a slope of 0 leaves no height at all, so the image is not handled, though the
  // status stays Ok.
  for (const double slope : {5, 0}) {
    const KyDbOpened<KyDbRasterImage> image = imageOf(bitmap());
    ASSERT_EQ(image->setOrientation({}, {12, 0, 0}, {0, slope, 9}), Status::Ok);
    MsV7RasterRefAttachment attachment;
    bool handled = false;
    EXPECT_EQ(attachment.fromDwgEntity(image.get(), handled), Status::Ok);
    EXPECT_EQ(handled, slope != 0);
    // Both cases leave one note. The exchange empties the losses of the module, so the second
    // round counts only its own.
    EXPECT_EQ(std::exchange(moduleState().losses, {}).takeNotes().size(), 1u);
  }
}

TEST_F(V7Rasters, ImageByLayerHasNoTransparencyOfItsOwn) {
  const KyDbOpened<KyDbRasterImage> image = imageOf(bitmap());
  const auto back = imported<KyDbRasterImage>(*reread(*exported(*image)));
  // The default value has to return, not an alpha of 255, which would be a setting of the image
  // itself.
  EXPECT_EQ(back->transparency(), KyCmTransparency());
  EXPECT_FALSE(back->displayOption(ImageOption::Transparent));
}

TEST_F(V7Rasters, ATransparentBackgroundLeavesTheRestOpaque) {
  KyDbOpened<KyDbRasterImage> image = imageOf(bitmap());
  (void)image->setDisplayOption(ImageOption::Transparent, true);
  const auto back = imported<KyDbRasterImage>(*reread(*exported(*image)));
  // Option and degree are two things: the option alone comes back with alpha 255, while in the
  // first test an alpha of 128 comes back with the option on.
  EXPECT_TRUE(back->displayOption(ImageOption::Transparent));
  EXPECT_EQ(back->transparency().alpha(), 255);
}

TEST_F(V7Rasters, MissingImageKeepsPlaceAndName) {
  // With no file to open, place and name can come only from what the element holds.
  KyDbOpened<KyDbRasterImage> image = imageOf(L"D:\\scans\\gone.tif");
  ASSERT_EQ(image->setClipPolygon(KyDbRasterImage::kPolygon, polygon({{0, 0}, {50, 0}, {50, 50}})), Status::Ok);
  const auto back = imported<KyDbRasterImage>(*reread(*exported(*image)));
  ASSERT_TRUE(back);
  expectInPlace(*back);
  EXPECT_TRUE(back->displayOption(ImageOption::Show));
  const KyDbOpened<KyDbRasterImageDef> definition(back->definition(), OpenMode::Read);
  EXPECT_EQ(definition->sourceFileName(), L"D:\\scans\\gone.tif");
}

TEST_F(V7Rasters, LongNamesGoOnBehindTheirField) {
  // The folder takes 3 + 120 + 1 = 124 letters and plan.tif 8 more. That makes 132, above the 127
  // that still fit, so the folder is dropped and the bare name is kept.
  const KyString folder = L"D:\\" + KyString(120, L'f') + L"\\";
  struct Case {
    KyString name, stored;
  };
  for (const Case& c : {Case{KyString(65, L'a'), KyString(65, L'a')}, Case{KyString(66, L'a'), KyString(66, L'a')},
                        Case{KyString(127, L'a'), KyString(127, L'a')},
                        Case{folder + L"plan.tif", L"plan.tif"}}) {  // the folder finds no room
    const KyDbOpened<KyDbRasterImage> image = imageOf(c.name);
    const std::unique_ptr<MsV7Element> element = reread(*exported(*image));
    EXPECT_EQ(static_cast<MsV7RasterRefAttachment&>(*element).getFileName(), c.stored);
  }
  MsV7RasterRefAttachment tooLong;
  bool handled = false;
  MsTransContext context(&source.database, &file(), TransDirection::Export, file().getActiveModel());
  // A name of 128 letters without a folder has nothing to drop. The image is turned down through
  // handled, not through the status.
  EXPECT_EQ(tooLong.fromDwgEntity(imageOf(KyString(128, L'a')).get(), handled), Status::Ok);
  EXPECT_FALSE(handled);
}

TEST_F(V7Rasters, ClipsLeaveWhatIsVisible) {
  const Words plain = writeWords(*exported(*imageOf(bitmap())));
  const Ring square{{20, 20}, {60, 20}, {60, 60}, {20, 60}, {20, 20}};
  struct Case {
    const char* what;
    std::vector<Words> clips;
    bool isShown;
    double clippedArea;  // 0: not clipped
  };
  const Ring lowerHalf{{20, 20}, {60, 20}, {60, 40}, {20, 40}, {20, 20}};
  const Ring halfOutside{{-40, 0}, {40, 0}, {40, 50}, {-40, 50}};
  const Ring around{{10, 10}, {70, 10}, {70, 70}, {10, 70}, {10, 10}};
  const Ring beside{{300, 0}, {340, 0}, {340, 50}, {300, 50}};
  // The square covers 40 * 40 = 1600 pixels. lowerHalf takes 40 * 20 of it and leaves 800.
  // halfOutside is 80 wide, but only the 40 * 50 = 2000 pixels right of x = 0 lie on the image.
  // Where nothing is left the image is hidden, with no clip.
  for (const Case& c :
       {Case{"a boundary", {clip(false, square)}, true, 1600},
        Case{"a mask makes a hole", {clip(true, square)}, true, 200 * 100 - 1600},
        Case{"a boundary with a mask", {clip(false, square), clip(true, lowerHalf)}, true, 800},
        Case{"a boundary half outside", {clip(false, halfOutside)}, true, 2000},
        Case{"a boundary wholly outside", {clip(false, beside)}, false, 0},
        Case{"a boundary all masked", {clip(false, lowerHalf), clip(true, around)}, false, 0},
        Case{"rings without points", {clip(false, {}), clip(true, {}), clip(true, {{1, 1}})}, true, 0}}) {
    const std::unique_ptr<MsV7Element> element = elementOf(withClips(plain, c.clips));
    // The one child more holds the display settings that the attachment had before.
    ASSERT_EQ(element->getChildCount(), c.clips.size() + 1) << c.what;
    const auto image = imported<KyDbRasterImage>(*element);
    EXPECT_EQ(image->displayOption(ImageOption::Show), c.isShown) << c.what;
    double area = 0.0;
    const KyArray<KyGePoint2d>& ring = image->clipPolygon();
    // Half the sum of the cross products is the area, provided that the ring is closed. A hole
    // belongs to the same ring and runs the other way round, so it is subtracted. Without a ring
    // the loop does not run and the area stays 0.
    for (int i = 0; i + 1 < ring.length(); ++i) area += ring[i].toVector().cross(ring[i + 1].toVector()) / 2;
    EXPECT_NEAR(std::abs(area), c.clippedArea, 1.0) << c.what;
  }
}

TEST_F(V7Rasters, AttachmentOfAnotherProgramMayEndBeforeTheExtension) {
  const std::unique_ptr<MsV7Element> exportedImage = exported(*imageOf(bitmap()));
  Words words = writeWords(*exportedImage);
  // What is left are the words that an attachment without the extension has, and they must be
  // enough to find the name.
  words.resize(191);
  words[118] = 0;  // the mark
  MsV7RasterRefAttachment attachment;
  readWords(words, attachment);
  EXPECT_EQ(attachment.getFileName(), path(L"plan.bmp"));
  // Now even the fixed part is incomplete, which has to end as an error and not as a half-filled
  // attachment.
  words.resize(60);
  MsV7RasterRefAttachment cut;
  const std::vector<std::uint8_t> bytes = toBytes(words);
  MsByteStream stream(MsByteStream::Read, bytes);
  EXPECT_EQ(cut.read(stream), Status::EndOfStream);
}

TEST_F(V7RasterRoad, ImageGoesOutAndComesBackOnItsLayer) {
  loadImageModule();
  writeBitmap(path(L"plan.bmp"), 200, 100);
  KyDbOpened<KyDbLayerTable> layers(drawing.database.symbolTableId(SymbolTable::Layer), OpenMode::Write);
  auto scans = std::make_unique<KyDbLayerTableRecord>();
  ASSERT_EQ(scans->setName(L"Scans"), Status::Ok);
  const KyDbObjectId layer = layers->add(std::move(scans))->objectId();
  // The table was open for writing; it is given back before addImage works on the same drawing.
  layers.close();
  KyDbOpened<KyDbRasterImage> image = addImage(drawing, path(L"plan.bmp"));
  ASSERT_EQ(image->setLayer(layer), Status::Ok);
  ASSERT_EQ(image->setClipPolygon(KyDbRasterImage::kPolygon, polygon({{20, 10}, {150, 10}, {150, 90}})), Status::Ok);
  image->setTransparency(KyCmTransparency(128));
  // The export reads this image, so the handle that changed it is closed first.
  image.close();

  ASSERT_EQ(exportDrawing(), Status::Ok);
  Drawing back;
  ASSERT_EQ(importFile(target(), back), Status::Ok);
  const std::vector<const KyDbEntity*> made = entitiesOf(back.database.modelSpaceId());
  ASSERT_EQ(made.size(), 1u);
  const KyDbRasterImage* found = KyDbRasterImage::cast(made.front());
  ASSERT_NE(found, nullptr);
  expectInPlace(*found);
  EXPECT_EQ(found->layerName(), L"Scans");
  EXPECT_EQ(found->transparency(), KyCmTransparency(128));
  EXPECT_EQ(found->clipPolygon().length(), 4);
}

// Whatever folder the file names: people move designs together with their images.
TEST_F(V7RasterRoad, ImagesAreFoundBesideTheDesign) {
  loadImageModule();
  std::filesystem::create_directory(folder() + "/site");
  writeBitmap(path(L"site\\air.bmp"), 200, 100);
  // All three must lead to site/air.bmp: the bare name, one with a folder that was not made, and
  // one with a drive and capitals.
  for (const wchar_t* name : {L"air.bmp", L"img\\air.bmp", L"C:\\IMG\\AIR.BMP"}) {
    MsV7RasterRefAttachment attachment;
    attachment.setFileName(name);
    V7Design().add(writeWords(attachment)).save(path(L"site\\site.dgn"));
    Drawing target;
    ASSERT_EQ(importFile(path(L"site\\site.dgn"), target), Status::Ok);
    const auto& image = onlyOf<KyDbRasterImage>(entitiesOf(target.database.modelSpaceId()));
    const auto definition = Drawing::read<KyDbRasterImageDef>(image.definition());
    // The source name would prove nothing here, since a missing image keeps that too.
    EXPECT_FALSE(definition->activeFileName().isEmpty()) << KyString(name).toUtf8();
  }
}

TEST_F(V7RasterRoad, ListedImagesComeToTheirPlaces) {
  loadImageModule();
  writeBitmap(path(L"scan.bmp"), 200, 100);
  writeFile(L"scan.hgr",
            "[GeoRefSetting]\nOrigin_Lower_Left_X=5\nOrigin_Lower_Left_Y=6\nPixel_Size_X=0.5\nPixel_Size_Y=0.5\n"
            "Image_Width=200\nImage_Height=100\n");
  writeFile(L"images.ini", "[ImageManager]\nImages=\nheading\n1,scan.bmp,0,1,\n1,gone.bmp,1,0,\n");
  // The design names its list in an element of type 66: seven words, then the file name filled up
  // to 12 bytes.
  const Words list = join({{0x5642}, Words(6, 0), v7words::ansi("images.ini", 12)});
  ASSERT_EQ(import(V7Design().add(v7words::element(66, {.level = 20}, list))), Status::Ok);
  // gone.bmp has no file and still becomes an entity.
  ASSERT_EQ(entities().size(), 2u);
  const auto& image = static_cast<const KyDbRasterImage&>(*entities()[0]);
  KyGePoint3d origin;
  KyGeVector3d u;
  KyGeVector3d v;
  image.getOrientation(origin, u, v);
  EXPECT_TRUE(isNear(origin, {5, 6, 0}, 1e-6));
  // 200 pixels of 0.5 make a width of 100, and 100 pixels of 0.5 a height of 50.
  EXPECT_TRUE(isNear(u, {100, 0, 0}, 1e-6));
  EXPECT_TRUE(isNear(v, {0, 50, 0}, 1e-6));
  EXPECT_EQ(image.visibility(), Visibility::Invisible);
  EXPECT_TRUE(image.displayOption(ImageOption::Transparent));
  // The list switches the option on but gives no degree, so the image itself stays opaque.
  EXPECT_EQ(image.transparency(), KyCmTransparency(255));
  // 50 of 255 is 19.6 percent, cut to 19.
  EXPECT_EQ(image.brightness(), 19);  // the byte 50
}

TEST_F(V7RasterRoad, NegativePixelSizeMirrorsTheImage) {
  loadImageModule();
  writeBitmap(path(L"scan.bmp"), 200, 100);
  writeFile(L"scan.hgr",
            "[GeoRefSetting]\nOrigin_Lower_Left_X=5\nOrigin_Lower_Left_Y=6\nPixel_Size_X=0.5\nPixel_Size_Y=-0.02\n"
            "Image_Width=200\nImage_Height=100\n");
  writeFile(L"images.ini", "[ImageManager]\nImages=\nheading\n1,scan.bmp,1,0,\n");
  const Words list = join({{0x5642}, Words(6, 0), v7words::ansi("images.ini", 12)});
  ASSERT_EQ(import(V7Design().add(v7words::element(66, {.level = 20}, list))), Status::Ok);
  KyGePoint3d origin;
  KyGeVector3d u, v;
  onlyOf<KyDbRasterImage>(entities()).getOrientation(origin, u, v);
  // 100 pixels of -0.02 make -2: the height vector points down from the origin instead of up.
  EXPECT_TRUE(isNear(v, {0, -2, 0}, 1e-6));
}

TEST_F(V7RasterRoad, ClipTooLongForAnElementIsThinnedAndWhatFollowsIsRead) {
  loadImageModule();
  writeBitmap(path(L"plan.bmp"), 200, 100);
  // So many points go beyond one element. Some have to be left out, but the area of the outline
  // must stay.
  ASSERT_EQ(addImage(drawing, path(L"plan.bmp"))->setClipPolygon(KyDbRasterImage::kPolygon, roundClip(20000)),
            Status::Ok);
  // Shows whether the reader finds its way to the next element after the long one.
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{1, 2, 0}, KyGePoint3d{3, 4, 0}));
  const std::vector<const KyDbEntity*> made = goAndComeBack(Version::V7, false, drawing);
  ASSERT_EQ(made.size(), 2u);
  // The order of the two is left open. The bool serves as an index: with the image at 0 it is 1,
  // which is the line, and its opposite is the image.
  const bool isImageFirst = KyDbRasterImage::cast(made[0]);
  EXPECT_TRUE(KyDbLine::cast(made[isImageFirst]));
  const KyDbRasterImage* image = KyDbRasterImage::cast(made[!isImageFirst]);
  ASSERT_TRUE(image);
  EXPECT_NEAR(areaOf(image->clipPolygon().items()), std::numbers::pi * 45 * 45, 50);  // in whole pixels
}
