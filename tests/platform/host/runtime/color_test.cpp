/*
 * Checks that palette indices, RGB values, colour names and colour objects convert into each other
 * without loss. The palette test goes through both lookup tables, while the others change or read
 * a KyCmColor and compare it as a whole. A refused change or failed read must leave the colour as
 * it was. Colour books belong to the shared runtime, so the test that adds an entry resets it
 * before and after.
 */
#include "platform/host/runtime/cm.h"

#include <gtest/gtest.h>

#include "platform/host/runtime/rx.h"

TEST(ColorTest, EveryPaletteColourComesBackAsAnIndexOfThatColour) {
  for (int index = 1; index < 256; ++index) {
    auto color = KyCmColor::fromIndex(static_cast<std::uint16_t>(index));
    std::uint32_t rgb = KyCmEntityColor::lookUpRGB(static_cast<std::uint8_t>(index));
    // Several indices may share a colour, so the way back need not end at the same index. It must
    // end at one with equal RGB and never at a higher one, which makes the lowest such index the
    // answer.
    std::uint8_t found = KyCmEntityColor::lookUpACI(rgb >> 16 & 0xFF, rgb >> 8 & 0xFF, rgb & 0xFF);
    EXPECT_EQ(KyCmEntityColor::lookUpRGB(found), rgb) << index;
    EXPECT_LE(found, index);
    EXPECT_EQ(color.colorIndex(), index);
  }
  EXPECT_EQ(KyCmEntityColor::lookUpACI(255, 0, 0), 3);
  EXPECT_EQ(KyCmEntityColor::lookUpACI(255, 255, 255), 7);
  EXPECT_EQ(KyCmEntityColor::lookUpACI(0, 255, 255), 24);
  // The two functions pack the bytes in opposite order: red F0 is the highest byte here, but the
  // lowest in the result of kydbiGetRGB.
  EXPECT_EQ(KyCmEntityColor::lookUpRGB(22), 0xF07A00u);
  EXPECT_EQ(kydbiGetRGB(22), 0x007AF0u);
  EXPECT_EQ(kydbiGetRGB(255), 0u);
}

TEST(ColorTest, MethodAndValueStayTogether) {
  KyCmColor color;
  EXPECT_TRUE(color.isByLayer());
  EXPECT_EQ(color.colorIndex(), 256);
  EXPECT_EQ(color.setRed(10), Status::NotApplicable);  // bytes belong to a true colour
  EXPECT_EQ(color.setColorMethod(ColorMethod::TrueColor), Status::Ok);
  EXPECT_EQ(color.setBlue(30), Status::Ok);
  EXPECT_EQ(color.setRed(10), Status::Ok);
  EXPECT_EQ(color.setGreen(20), Status::Ok);
  EXPECT_EQ(color, KyCmColor::fromRgb(10, 20, 30));
  // The top byte C2 is the method, followed by red 0A (10), green 14 (20) and blue 1E (30).
  EXPECT_EQ(color.color(), 0xC20A141Eu);

  EXPECT_EQ(color.setColorIndex(0), Status::Ok);
  EXPECT_TRUE(color.isByBlock());
  // 256 (by layer) is the last index accepted, so 257 is refused and the colour stays by block.
  EXPECT_NE(color.setColorIndex(257), Status::Ok);
  EXPECT_TRUE(color.isByBlock());
}

TEST(ColorTest, NamesReadBackWhatTheyWereWrittenFrom) {
  const struct {
    const wchar_t* text;
    Status (*read)(const KyString&, KyCmColor&);
    bool valid;
    KyCmColor color;
  } cases[] = {{L"1,20,255", kycmGetColorFromRGBName, true, KyCmColor::fromRgb(1, 20, 255)},
               {L"1,20,256", kycmGetColorFromRGBName, false, {}},
               {L"1,20", kycmGetColorFromRGBName, false, {}},
               {L"1,20,3,4", kycmGetColorFromRGBName, false, {}},
               {L"1,20,3x", kycmGetColorFromRGBName, false, {}},
               {L"ByLayer", kycmGetColorFromACIName, true, {}},
               {L"byblock", kycmGetColorFromACIName, true, KyCmColor::fromIndex(0)},
               {L"254", kycmGetColorFromACIName, true, KyCmColor::fromIndex(254)},
               {L"-1", kycmGetColorFromACIName, false, {}},
               {L"257", kycmGetColorFromACIName, false, {}},
               {L"", kycmGetColorFromACIName, false, {}}};
  for (const auto& c : cases) {
    // Index 9 is what no row expects, so it shows whether a failed read has touched its output.
    // The empty colour in a failing row is never compared.
    KyCmColor color = KyCmColor::fromIndex(9);
    EXPECT_EQ(succeeded(c.read(c.text, color)), c.valid) << KyString(c.text).toUtf8();
    EXPECT_EQ(color, c.valid ? c.color : KyCmColor::fromIndex(9)) << KyString(c.text).toUtf8();
  }
}

TEST(ColorTest, BookColoursKeepTheirNames) {
  resetRuntime();
  KyCmColor color;
  EXPECT_NE(kycmGetColorFromColorBookName(L"Paints", L"Sky", color), Status::Ok);
  addColorBookEntry(L"Paints", L"Sky", 100, 150, 250);
  ASSERT_EQ(kycmGetColorFromColorBookName(L"paints", L"Sky", color), Status::Ok);
  EXPECT_EQ(*color.colorName(), L"Sky");
  // The book is found in any case, but the colour keeps the spelling it was asked with, not the
  // one it was added with.
  EXPECT_EQ(*color.bookName(), L"paints");
  EXPECT_EQ(color.blue(), 250);
  EXPECT_NE(color, KyCmColor::fromRgb(100, 150, 250));  // the name counts
  resetRuntime();
}
