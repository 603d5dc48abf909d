// Image files, and raster images of them in a drawing.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <numbers>

#include "data/drawing.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/runtime/module_loader.h"
#include "platform/system/files.h"
#include "tests/support/geometry.h"

inline void loadImageModule() {
  constexpr const wchar_t* kModule = L"kyismobj21.qmx";
  setModuleAvailable(kModule, true);
  KyRxDynamicLinker::cast(kyrxSysRegistry()->at(L"DynamicLinker"))->loadModule(kModule, false, false);
}

// Just the headers of a BMP, 14 bytes for the file and 40 for the image, with no pixels after
// them. Width and height have four bytes each, of which the upper two stay zero.
inline void writeBitmap(const KyString& path, std::uint16_t width, std::uint16_t height) {
  std::vector<std::uint8_t> bytes(54, 0);
  bytes[0] = 'B', bytes[1] = 'M', bytes[14] = 40;
  std::memcpy(&bytes[18], &width, 2);
  std::memcpy(&bytes[22], &height, 2);
  ASSERT_TRUE(writeWholeFile(path, bytes));
}

// An image of that file, 4 units wide and 2 high, and upright.
inline KyDbOpened<KyDbRasterImage> addImage(Drawing& drawing, const KyString& file, KyDbObjectId block = {}) {
  KyDbObjectId dictionaryId;
  EXPECT_EQ(KyDbRasterImageDef::createImageDictionary(&drawing.database, dictionaryId), Status::Ok);
  KyDbOpened<KyDbDictionary> dictionary(dictionaryId, OpenMode::Write);
  auto definition = std::make_unique<KyDbRasterImageDef>();
  (void)definition->setSourceFileName(file);  // a missing file is one of the tests
  (void)definition->loadImage();
  const KyString name = KyDbRasterImageDef::suggestName(dictionary.get(), L"Plan.tif");
  const KyDbObjectId id = dictionary->setAt(name, std::move(definition))->objectId();
  auto image = std::make_unique<KyDbRasterImage>();
  EXPECT_EQ(image->setDefinition(id), Status::Ok);
  // The width runs along y and the height against x, so the image covers x from 8 to 10 and y from
  // 20 to 24.
  EXPECT_EQ(image->setOrientation({10, 20, 0}, {0, 4, 0}, {-2, 0, 0}), Status::Ok);
  return Drawing::write<KyDbRasterImage>(drawing.add(std::move(image), block));
}

// These are the values that addImage sets, so the two must change together.
inline void expectInPlace(const KyDbRasterImage& image) {
  KyGePoint3d origin;
  KyGeVector3d u;
  KyGeVector3d v;
  image.getOrientation(origin, u, v);
  EXPECT_TRUE(isNear(origin, {10, 20, 0}, 1e-6));
  EXPECT_TRUE(isNear(u, {0, 4, 0}, 1e-6));
  EXPECT_TRUE(isNear(v, {-2, 0, 0}, 1e-6));
}

// Sums the cross products of neighbouring corners. The modulo joins the last to the first, so the
// ring need not repeat its start, and the absolute value makes its direction irrelevant. A
// rectangle of 4 by 2 from the origin gives 0 + 8 + 8 + 0 = 16, halved 8.
inline double areaOf(const std::vector<KyGePoint2d>& ring) {
  double area = 0.0;
  for (std::size_t i = 0; i < ring.size(); ++i)
    area += ring[i].toVector().cross(ring[(i + 1) % ring.size()].toVector());
  return std::abs(area) / 2;
}

// A clip around the middle of an image of 200 x 100 pixels, with a radius of 45.
inline KyArray<KyGePoint2d> roundClip(int points) {
  // The start is not repeated: 4 points give (145, 50), (100, 95), (55, 50) and (100, 5).
  KyArray<KyGePoint2d> ring;
  for (int i = 0; i < points; ++i) {
    const double angle = 2 * std::numbers::pi * i / points;
    ring.append({100 + 45 * std::cos(angle), 50 + 45 * std::sin(angle)});
  }
  return ring;
}
