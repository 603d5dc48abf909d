/*
 * Checks how numbers, angles, names and bit fields turn into the words of a V7 design file, and
 * for several of them the way back. The tables give the exact words expected, so an error made
 * alike in both directions still shows. The tests share no state and need no order.
 */
#include "core/values/v7_numbers.h"
#include "platform/host/geometry/ge.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

namespace {

TEST(V7Numbers, VaxDoublesFollowTheFormatBitByBit) {
  const struct {
    double value;
    // The first word holds the sign, eight exponent bits with a bias of 128 and the top seven
    // fraction bits. 1.0 is half of 2^1, so its exponent is 129 and the word 129 << 7 = 0x4080.
    VaxD words;
    const char* printed;
  } cases[] = {
      {1.0, {0x4080, 0, 0, 0}, ""},
      {-1.0, {0xC080, 0, 0, 0}, ""},
      {0.1, {0x3ECC, 0xCCCC, 0xCCCC, 0xCCD0}, ""},
      {0.0, {0, 0, 0, 0}, "underflow\n"},
      {-0.0, {0x8000, 0, 0, 0}, "underflow\n"},
      {1e-40, {0, 0, 0, 0}, "underflow\n"},
      {1e39, {0x7FFF, 0xFFFF, 0xFFFF, 0xFFFF}, "overflow\n"},
      {-1e39, {0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF}, "overflow\n"},
  };
  for (const auto& c : cases) {
    testing::internal::CaptureStdout();
    const VaxD words = ieeeToVaxD(c.value);
    std::fflush(stdout);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), c.printed) << c.value;
    EXPECT_EQ(words, c.words) << c.value;
    // Zero and the clipped values print a message; only values without one must come back exactly.
    if (!*c.printed) {
      EXPECT_EQ(vaxDToIeee(words), c.value);
    }
  }
}

TEST(V7Numbers, VaxDoublesComeBackUnchangedOverTheWholeRange) {
  std::mt19937_64 random(7);
  for (int i = 0; i < 10000; ++i) {
    // The format ends just below 2^127, so the exponents stop short of it and nothing here
    // saturates.
    const double value =
        std::ldexp(std::uniform_real_distribution(-1.0, 1.0)(random), std::uniform_int_distribution(-120, 126)(random));
    ASSERT_EQ(vaxDToIeee(ieeeToVaxD(value)), value);
  }
  // The file has three fraction bits more than a double; a zero exponent makes no number of them.
  EXPECT_EQ(vaxDToIeee({0x4080, 0, 0, 7}), 1.0);
  // Read as an ordinary number this would be about 2.9e-39, far above the limit.
  EXPECT_LT(vaxDToIeee({0x007F, 0xFFFF, 0xFFFF, 0xFFFF}), 1e-307);
}

TEST(V7Numbers, RoundingIsHalfAwayFromZeroAndSaturates) {
  const struct {
    double value;
    std::int32_t rounded;
    // 2.5 becomes 3 and leaves -0.5, stored as -16383, while the 0.5 that -2.5 leaves is stored as
    // 16384. Saturated values and NaN leave 0.
    std::int16_t fraction;
  } cases[] = {
      {2.5, 3, -16383}, {-2.5, -3, 16384},   {2.25, 2, 8192},      {-2.25, -2, -8191},
      {0.0, 0, 0},      {3e9, INT32_MAX, 0}, {-3e9, INT32_MIN, 0}, {std::numeric_limits<double>::quiet_NaN(), 0, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(roundToInt(c.value), c.rounded) << c.value;
    EXPECT_EQ(fractionToV7Short(c.value), c.fraction) << c.value;
  }
}

TEST(V7Numbers, ScaledIntegersCarryWhatRoundingLeft) {
  const struct {
    double value;
    std::int32_t scaled;
    // 0.5 times 2147483647 is 1073741823.5, which rounds up to 1 << 30; the -0.5 left over is
    // -16383, or 0xC001 unsigned.
    std::uint16_t fraction;
  } cases[] = {{1.0, INT32_MAX, 0}, {0.5, 1 << 30, 0xC001}, {-0.5, -(1 << 30), 0x4000},
               {0.0, 0, 0},         {7.0, INT32_MAX, 0},    {-7.0, INT32_MIN, 0}};
  for (const auto& c : cases) {
    // Starts at 1, so that a remainder of zero has to be written too.
    std::uint16_t fraction = 1;
    EXPECT_EQ(convertDoubleToV7Scaled(c.value, &fraction), c.scaled) << c.value;
    EXPECT_EQ(fraction, c.fraction) << c.value;
  }
  EXPECT_DOUBLE_EQ(convertV7ScaledToDouble(1 << 30), 1073741824.0 / 2147483647.0);
}

TEST(V7Numbers, AnglesCountIn360000thsOfADegree) {
  const struct {
    double radians;
    V7AngleForm form;
    std::uint32_t angle;
  } cases[] = {{kPi, V7AngleForm::TwosComplement, 64800000},
               {kPi, V7AngleForm::SignMagnitude, 64800000},
               {-kPi / 2, V7AngleForm::SignMagnitude, 32400000u | 0x80000000u},
               {-kPi / 2, V7AngleForm::TwosComplement, static_cast<std::uint32_t>(-32400000)}};
  for (const auto& c : cases) {
    std::uint16_t fraction = 1;
    const std::int32_t angle = convertRadiansToV7Angle(c.radians, c.form, &fraction);
    EXPECT_EQ(static_cast<std::uint32_t>(angle), c.angle);
    EXPECT_EQ(fraction, 0);
    EXPECT_DOUBLE_EQ(convertV7AngleLongToRadians(angle, c.form), c.radians);
  }
  std::uint16_t fraction = 0;
  // The angle is 10.25 units long; the quarter left over is stored as 8192.
  EXPECT_EQ(convertRadiansToV7Angle(10.25 / 360000.0 * (kPi / 180.0), V7AngleForm::TwosComplement, &fraction), 10);
  EXPECT_EQ(fraction, 8192);
}

TEST(V7Numbers, Radix50PacksThreeCharactersAWord) {
  const struct {
    const wchar_t* text;
    std::vector<std::uint16_t> words;
    const wchar_t* decoded;
  } cases[] = {{L"AB", {1680}, L"AB "},   {L"CELL1", {5012, 20440}, L"CELL1 "},
               {L"abc", {0}, L"   "},     {L"$._", {44349}, L"$._"},
               {L"Z09", {42839}, L"Z09"}, {L"", {}, L""}};
  // A word is 1600 times the first code plus 40 times the second plus the third: "AB" with a blank
  // is 1600 + 80 = 1680. Lower case has no code and becomes blanks, and the blanks that fill a
  // word stay when it is decoded.
  for (const auto& c : cases) {
    std::vector<std::uint16_t> words;
    encodeRadix50(c.text, words);
    EXPECT_EQ(words, c.words);
    EXPECT_EQ(decodeRadix50(words), c.decoded);
  }
  const std::uint16_t one = 1;
  EXPECT_EQ(decodeRadix50Words(&one, 1), L"  A");
  EXPECT_EQ(decodeRadix50Words(nullptr, 1), L"");
}

TEST(V7Numbers, BitFieldsFillAWordFromBelow) {
  // Arguments are pairs of width and value: 0x1F is cut to four bits, 0xF, and 5 goes above it.
  EXPECT_EQ(packBits16(4, 0x1F, 3, 5), 0x5F);
  // The third field would start at the ninth bit and is dropped.
  EXPECT_EQ(packBits8(4, 1, 4, 2, 4, 3), 0x21);
  EXPECT_EQ(packBits32(16, 0x1234, 0, 7, 16, -1), 0xFFFF1234u);

  std::uint8_t low = 0;
  bool flag = false;
  std::uint32_t high = 0;
  // A null target skips its bits, here the 5 in bits 4 to 6.
  unpackBits16(0xA05F, 4, &low, 3, nullptr, 1, &flag, 8, &high);
  EXPECT_EQ(low, 15);
  EXPECT_FALSE(flag);
  EXPECT_EQ(high, 0xA0u);
}

}  // namespace
