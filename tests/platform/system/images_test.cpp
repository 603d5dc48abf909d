/*
 * Checks that the size of an image is read from its header alone, and that the length of a packed
 * bitmap is computed from its own fields. The headers are written by hand, mostly for a picture of
 * 258 by 3. Anything cut, unknown or unreadable must give no value instead of a wrong one.
 */
#include "platform/system/images.h"

#include "tests/support/host_fixture.h"

using ImagesTest = HostFixture;

TEST_F(ImagesTest, SizesComeFromTheHeadersOfTheCommonForms) {
  using namespace std::string_literals;
  // The doubled FF is padding before a marker. C4 is a table and no frame header, although its
  // number lies among theirs, so the search must step over it.
  const std::string jpegTables = "\xFF\xD8\xFF\xE0\x00\x06JFIF\xFF\xFF\xC4\x00\x03x"s;
  // The width 258 is 0x0102, which shows a wrong byte order at once. The bitmap height FD FF FF FF
  // is -3, a picture stored from the top, and counts as 3.
  const struct {
    const char* form;
    std::string bytes;
    std::optional<ImageSize> size;
  } cases[] = {
      {"png", "\x89PNG\r\n\x1A\n\0\0\0\x0DIHDR\0\0\x01\x02\0\0\0\x03\x08"s, ImageSize{258, 3}},
      {"gif", "GIF89a\x02\x01\x03\0"s, ImageSize{258, 3}},
      {"bmp", "BM"s + std::string(12, '\0') + "\x28\0\0\0\x02\x01\0\0\xFD\xFF\xFF\xFF"s, ImageSize{258, 3}},
      {"bmp, old", "BM"s + std::string(12, '\0') + "\x0C\0\0\0\x02\x01\x03\0"s, ImageSize{258, 3}},
      {"jpeg", jpegTables + "\xFF\xC2\x00\x0B\x08\x00\x03\x01\x02"s, ImageSize{258, 3}},
      {"jpeg without a picture", jpegTables + "\xFF\xDA\0\0"s, std::nullopt},
      {"tiff", "II*\0\x08\0\0\0\x02\0\0\x01\x03\0\x01\0\0\0\x02\x01\0\0\x01\x01\x04\0\x01\0\0\0\x03\0\0\0"s,
       ImageSize{258, 3}},
      {"tiff, big", "MM\0*\0\0\0\x08\0\x02\x01\0\0\x03\0\0\0\x01\x01\x02\0\0\x01\x01\0\x04\0\0\0\x01\0\0\0\x03"s,
       ImageSize{258, 3}},
      {"tiff, cut", "II*\0\x08\0\0\0\xFF\xFF"s, std::nullopt},
      {"text", "no image"s, std::nullopt},
      {"nothing", "", std::nullopt},
  };
  for (const auto& c : cases) {
    writeFile(L"image", c.bytes);
    EXPECT_EQ(imageFileSize(path(L"image")), c.size) << c.form;
  }
  EXPECT_EQ(imageFileSize(path(L"missing.png")), std::nullopt);
  // The header is a good one again, so only the failing read can explain the missing size.
  writeFile(L"image", cases[0].bytes);
  failReads(path(L"image"));
  EXPECT_EQ(imageFileSize(path(L"image")), std::nullopt);
}

TEST_F(ImagesTest, PackedBitmapsMustHoldWhatTheirHeaderSays) {
  Bytes bitmap = emptyBitmap();
  EXPECT_EQ(bitmapSize(bitmap), 40u);
  bitmap[32] = 2;   // colours
  bitmap[20] = 10;  // bytes of pixels
  bitmap.resize(57);
  // The parts need 40 + 2 * 4 + 10 = 58 bytes, so 57 are too few, and of 60 only 58 belong to the
  // bitmap.
  EXPECT_EQ(bitmapSize(bitmap), std::nullopt);
  bitmap.resize(60);
  EXPECT_EQ(bitmapSize(bitmap), 58u);
  // In 32 bits, 0xFFFFFFFF * 4 would wrap to -4 and the sum to 46, which would seem to fit.
  for (int i = 32; i < 36; ++i) bitmap[static_cast<std::size_t>(i)] = 0xFF;  // a sum beyond 32 bits
  EXPECT_EQ(bitmapSize(bitmap), std::nullopt);
}
