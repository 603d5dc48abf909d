/*
 * Writes a small images.ini and lets loadImageManagerFile turn its lists into records, keyed by
 * the image name in lower case and kept in the order of the list. A georeference file beside an
 * image gives its place and size. The last test looks for image files from the folder of the
 * design.
 */
#include "v7/annotation/image_manager.h"

#include <filesystem>

#include "tests/support/host_fixture.h"

class ImageManager : public HostFixture {
 protected:
  MsImageManagerList load(const std::string& section) {
    // The section stands behind another one, which the loader has to pass first.
    writeFile(L"images.ini", "[Other]\nx=1\n[ImageManager]\n" + section);
    MsImageManagerList images;
    EXPECT_EQ(loadImageManagerFile(L"images.ini", path(L"site.dgn"), images), Status::Ok);
    return images;
  }
};

TEST_F(ImageManager, ListsImagesWithAttributesAndPlaces) {
  writeFile(L"Scan.tif", "");
  writeFile(L"Scan.hgr",
            "[GeoRefSetting]\nOrigin_Lower_Left_X=12.5\nOrigin_Lower_Left_Y=-3\nPixel_Size_X=0.5\nPixel_Size_Y=0.25\n"
            "Image_Width=200\nImage_Height=100\nAffinity=90\n");
  // The order of the lines counts, not their numbers 3 and 1, and old.HMR is left out. Of the
  // attributes, 150 ends at 255 and 50 at 127, half of 255 cut to a whole number.
  const MsImageManagerList images = load(
      "ignored\nImages=\nheading\n3,Scan.tif,0,1,\n1,gone.tif,1,1\n2,old.HMR,1,1,\n"
      "ImageAttributs=\nheading\nSCAN.TIF,150,50,\nold.hmr,1,1,\nunknown.tif,1,1,\n");
  ASSERT_EQ(images.keys, (std::vector<KyString>{L"scan.tif", L"gone.tif"}));
  const MsImageManagerRecord& scan = images.records.at(L"scan.tif");
  EXPECT_EQ(scan.path, path(L"Scan.tif"));
  EXPECT_FALSE(scan.visible);
  EXPECT_TRUE(scan.transparent);
  EXPECT_EQ(scan.contrast, 255);
  EXPECT_EQ(scan.brightness, 127);
  EXPECT_EQ(scan.origin, (KyGePoint3d{12.5, -3, 0}));
  EXPECT_EQ(scan.pixelSizeX * scan.width, 100.0);
  EXPECT_EQ(scan.pixelSizeY * scan.height, 25.0);
  EXPECT_EQ(scan.rotation, 0.0);
  EXPECT_EQ(scan.affinity, 90.0);

  const MsImageManagerRecord& gone = images.records.at(L"gone.tif");
  EXPECT_EQ(gone.path, L"gone.tif");
  EXPECT_TRUE(gone.visible);
  EXPECT_FALSE(gone.transparent);  // no comma ends its field
  EXPECT_EQ(gone.contrast, 50);
}

TEST_F(ImageManager, NothingToListIsNoFailure) {
  MsImageManagerList images;
  EXPECT_EQ(loadImageManagerFile(L"missing.ini", path(L"site.dgn"), images), Status::Ok);
  EXPECT_TRUE(images.keys.empty());
  EXPECT_TRUE(load("").keys.empty());
  EXPECT_TRUE(load("Images=\n").keys.empty());
  // A line with an empty name and a line without a name field are both skipped.
  EXPECT_TRUE(load("Images=\nheading\n1,,1,1,\n7\n").keys.empty());
}

TEST_F(ImageManager, FindsImagesBelowAndBesideTheDesign) {
  std::filesystem::create_directory(folder() + "/scans");
  writeFile(L"scans/a.tif", "");
  writeFile(L"b.tif", "");
  const KyString design = path(L"site.dgn");
  EXPECT_EQ(resolveImagePath(design, path(L"b.tif")), path(L"b.tif"));
  EXPECT_EQ(resolveImagePath(design, L".\\scans\\a.tif"), path(L"scans\\a.tif"));
  EXPECT_EQ(resolveImagePath(design, L"elsewhere\\b.tif"), path(L"b.tif"));
  EXPECT_EQ(resolveImagePath(design, L"Q:\\old\\b.tif"), path(L"b.tif"));
  // The file lies in scans, and a bare name is not searched for in the folders below the design.
  EXPECT_EQ(resolveImagePath(design, L"a.tif"), L"");
}
