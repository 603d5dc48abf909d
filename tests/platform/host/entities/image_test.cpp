#include "platform/host/entities/db_image.h"

#include <gtest/gtest.h>

#include "data/drawing.h"
#include "platform/host/entities/db_underlay.h"
#include "platform/system/files.h"
#include "platform/system/system.h"
#include "tests/support/geometry.h"

namespace {

constexpr const wchar_t* kModule = L"kyismobj21.qmx";

class Images : public ::testing::Test {
 protected:
  void SetUp() override {
    resetRuntime();
    setModuleAvailable(kModule, true);
    auto* linker = KyRxDynamicLinker::cast(kyrxSysRegistry()->at(L"DynamicLinker"));
    ASSERT_TRUE(linker && linker->loadModule(kModule, false, false));
    m_folder = temporarySubfolder(L"img");
    ASSERT_FALSE(m_folder.isEmpty());
  }
  void TearDown() override {
    deleteFolder(m_folder);
    resetRuntime();
  }
  KyString bitmap(const wchar_t* name, int width, int height) const {
    Bytes bytes(54, 0);
    bytes[0] = 'B', bytes[1] = 'M', bytes[14] = 40;
    for (int i = 0; i < 4; ++i) {
      bytes[18 + i] = static_cast<std::uint8_t>(width >> 8 * i);
      bytes[22 + i] = static_cast<std::uint8_t>(height >> 8 * i);
    }
    KyString path = m_folder + name;
    EXPECT_TRUE(writeWholeFile(path, bytes));
    return path;
  }
  KyString m_folder;
};

}  // namespace

TEST_F(Images, DefinitionsKeepNameAndSizeWhateverHappens) {
  KyDbRasterImageDef definition;
  KyString path = bitmap(L"plan.bmp", 300, 200);
  EXPECT_EQ(definition.setSourceFileName(path), Status::Ok);
  EXPECT_EQ(definition.loadImage(), Status::Ok);
  EXPECT_TRUE(definition.isLoaded());
  EXPECT_EQ(definition.unloadImage(), Status::Ok);
  EXPECT_FALSE(definition.isLoaded());
  EXPECT_EQ(definition.size(), (KyDbPixelSize{300.0, 200.0}));

  EXPECT_EQ(definition.setSourceFileName(m_folder + L"missing.png"), Status::FileNotFound);
  EXPECT_EQ(definition.sourceFileName(), m_folder + L"missing.png");
  EXPECT_EQ(definition.loadImage(), Status::FileNotFound);
  Status refused = definition.setSourceFileName(L"sheet.pdf");
  EXPECT_TRUE(failed(refused) && refused != Status::FileNotFound);
}

TEST_F(Images, ClipPolygonsLieOnThePicture) {
  Drawing drawing;
  KyDbObjectId dictionary;
  ASSERT_EQ(KyDbRasterImageDef::createImageDictionary(&drawing.database, dictionary), Status::Ok);
  EXPECT_EQ(KyDbRasterImageDef::imageDictionary(&drawing.database), dictionary);
  KyDbRasterImage image;
  {
    KyDbOpened<KyDbDictionary> images(dictionary, OpenMode::Write);
    auto definition = std::make_unique<KyDbRasterImageDef>();
    (void)definition->setSourceFileName(bitmap(L"plan.bmp", 100, 50));
    (void)definition->loadImage();
    KyString name = KyDbRasterImageDef::suggestName(images.get(), definition->sourceFileName());
    EXPECT_EQ(name, L"plan");
    image.setDefinition(images->setAt(name, std::move(definition))->objectId());
    EXPECT_NE(KyDbRasterImageDef::suggestName(images.get(), L"plan.tif"), L"plan");
  }
  ASSERT_EQ(image.setOrientation({10.0, 10.0, 0.0}, {0.0, 20.0, 0.0}, {-10.0, 0.0, 0.0}), Status::Ok);
  KyArray<KyGePoint3d> outline;
  (void)image.outline(outline);
  EXPECT_TRUE(isNear(outline[2], {0.0, 30.0, 0.0}));
  KyArray<KyGePoint2d> clip(std::vector<KyGePoint2d>{{0.0, 0.0}, {50.0, 0.0}, {50.0, 25.0}, {0.0, 0.0}});
  ASSERT_EQ(image.setClipPolygon(KyDbRasterImage::kPolygon, clip), Status::Ok);
  (void)image.outline(outline);
  EXPECT_TRUE(isNear(outline[0], {0.0, 10.0, 0.0}));  // the top left of the picture
  EXPECT_TRUE(isNear(outline[2], {5.0, 20.0, 0.0}));  // its middle
}

TEST_F(Images, WipeoutsClipInAUnitSquareAroundTheMiddle) {
  KyDbWipeout wipeout;
  (void)wipeout.setOrientation({}, {4.0, 0.0, 0.0}, {0.0, 2.0, 0.0});
  KyArray<KyGePoint2d> clip(std::vector<KyGePoint2d>{{-0.5, -0.5}, {0.5, -0.5}, {0.0, 0.5}});
  (void)wipeout.setClipPolygon(KyDbRasterImage::kPolygon, clip);
  KyArray<KyGePoint3d> outline;
  (void)wipeout.outline(outline);
  EXPECT_TRUE(isNear(outline[0], {0.0, 2.0, 0.0}));
  EXPECT_TRUE(isNear(outline[2], {2.0, 0.0, 0.0}));
}

TEST_F(Images, WithoutTheirModuleTheyHaveNoClass) {
  KyDbWipeout wipeout;
  KyRxObjectBase* object = &wipeout;
  EXPECT_EQ(KyDbRasterImage::cast(object), &wipeout);
  resetRuntime();
  EXPECT_EQ(KyDbRasterImage::cast(object), nullptr);
  EXPECT_EQ(KyDbWipeout::desc(), nullptr);
  EXPECT_STREQ(wipeout.isA()->name(), "KyDbWipeout");
  Status refused = KyDbRasterImageDef().setSourceFileName(bitmap(L"plan.bmp", 1, 1));
  EXPECT_TRUE(failed(refused) && refused != Status::FileNotFound);
}

TEST_F(Images, UnderlaysLoadWhenTheirFileIsThere) {
  KyDbDgnDefinition definition;
  definition.setSourceFileName(m_folder + L"site.dgn");
  definition.setItemName(L"Default");
  EXPECT_EQ(definition.load(L""), Status::FileNotFound);
  EXPECT_EQ(definition.underlayItem(), nullptr);
  ASSERT_TRUE(createEmptyFile(m_folder + L"site.dgn"));
  EXPECT_EQ(definition.load(L""), Status::Ok);
  EXPECT_EQ(definition.underlayItem()->name(), L"Default");

  KyDbDgnReference reference;
  KyGeMatrix3d matrix = KyGeMatrix3d::translation({5.0, 0.0, 0.0}) * KyGeMatrix3d::rotation(1.0, {0.0, 0.0, 1.0}) *
                        KyGeMatrix3d::scaling(2.0);
  ASSERT_EQ(reference.setTransform(matrix), Status::Ok);
  EXPECT_NEAR(reference.scaleFactors().y, 2.0, 1e-12);
  KyGeMatrix3d sheared;
  sheared(0, 1) = 0.5;
  EXPECT_EQ(reference.setTransform(sheared), Status::InvalidInput);
  EXPECT_TRUE(isNear(reference.position(), {5.0, 0.0, 0.0}));
}

TEST(Underlay, AMirroredOneSaysSo) {
  KyDbDgnReference underlay;
  KyGeMatrix3d mirror;
  mirror(0, 0) = -2;
  ASSERT_EQ(underlay.setTransform(mirror), Status::Ok);
  EXPECT_NEAR(underlay.scaleFactors().x, -2.0, 1e-9);
}
