/*
 * Converts doubles and texts into the number and character layouts of version 7 design files, and
 * Radix-50 words back into text. The integer conversions all cut through truncate, so a value out
 * of range saturates instead of overflowing the cast. Where a fraction is wanted, fractionWord
 * packs what the rounding left into a signed 16-bit word, so that whole plus fraction / 32767
 * comes close to the unrounded number.
 */
#include "core/values/v7_numbers.h"
#include "platform/host/geometry/ge.h"

#include <cmath>
#include <cstdio>

namespace {

constexpr double kFractionScale = 32767.0;

// Towards zero. Numbers that no 32-bit integer holds saturate; a value that is not a number gives 0.
std::int32_t truncate(double value) {
  // The comparison is negated so that NaN, which fails every comparison, ends here too.
  if (!(value > -2147483649.0)) return value < 0.0 ? INT32_MIN : 0;
  return value < 2147483648.0 ? static_cast<std::int32_t>(value) : INT32_MAX;
}

// Adds half for either sign and then cuts towards zero: 0.25 becomes 8192, but -0.25 becomes
// -8191, stored as 57345.
std::uint16_t fractionWord(double remainder) {
  return static_cast<std::uint16_t>(truncate(remainder * kFractionScale + 0.5));
}

// The codes are the positions in kCharacters of decodeRadix50, so the two must change together.
int radix50Code(wchar_t character) {
  if (character >= L'A' && character <= L'Z') return character - L'A' + 1;
  if (character >= L'0' && character <= L'9') return character - L'0' + 30;
  if (character == L'$') return 27;
  if (character == L'.') return 28;
  return character == L'_' ? 29 : 0;
}

}  // namespace

VaxD ieeeToVaxD(double value) {
  constexpr std::uint64_t kHidden = std::uint64_t{1} << 52;
  const auto bits = std::bit_cast<std::uint64_t>(value);
  const bool negative = bits >> 63;
  const int ieeeExponent = static_cast<int>(bits >> 52 & 0x7FF);
  // 1.0 has exponent 1023 in IEEE and 129 here, which makes its first word 0x4080. Subnormals get
  // 0 and end as zero.
  const int exponent = ieeeExponent ? ieeeExponent - (1023 - 129) : 0;
  // Infinities and NaN, with IEEE exponent 2047, come this way as well.
  if (exponent > 255) {
    std::puts("overflow");
    return {static_cast<std::uint16_t>(negative ? 0xFFFF : 0x7FFF), 0xFFFF, 0xFFFF, 0xFFFF};
  }
  if (exponent <= 0) {  // zero comes this way too
    std::puts("underflow");
    return {static_cast<std::uint16_t>(negative ? 0x8000 : 0), 0, 0, 0};
  }
  const std::uint64_t vax =
      (bits & (std::uint64_t{1} << 63)) | static_cast<std::uint64_t>(exponent) << 55 | (bits & (kHidden - 1)) << 3;
  return {static_cast<std::uint16_t>(vax >> 48), static_cast<std::uint16_t>(vax >> 32),
          static_cast<std::uint16_t>(vax >> 16), static_cast<std::uint16_t>(vax)};
}

std::int32_t roundToInt(double value) { return truncate(value < 0.0 ? value - 0.5 : value + 0.5); }

// Lengths on their way between design file and drawing come back as 999.9999999 and must not shrink each time.
std::int32_t truncateToInt(double value) { return truncate(value + std::copysign(1e-5, value)); }

// 2.75 rounds to 3 and leaves -0.25, so the result is -8191.
std::int16_t fractionToV7Short(double value) {
  const bool inRange = value < 0.0 ? value - 0.5 >= -2147483648.5 : value + 0.5 <= 2147483647.5;
  return inRange ? static_cast<std::int16_t>(fractionWord(value - roundToInt(value))) : std::int16_t{0};
}

std::int32_t convertDoubleToV7Scaled(double value, std::uint16_t* fraction) {
  const double scaled = value / (1.0 / 2147483647.0);
  const double half = scaled < 0.0 ? -0.5 : 0.5;
  const double rounded = scaled + half;
  const bool inRange = rounded > -2147483648.0 && rounded <= 2147483647.0;
  const std::int32_t whole = truncate(rounded);
  // Subtracting whole + half leaves the signed rounding error: 0.5 scales to 1073741823.5, gives
  // 1073741824 and the fraction -0.5.
  if (fraction) *fraction = inRange ? fractionWord(rounded - (whole + half)) : std::uint16_t{0};
  return whole;
}

std::int32_t convertRadiansToV7Angle(double radians, V7AngleForm form, std::uint16_t* fraction) {
  const double angle = radians * (180.0 / kPi) * 360000.0;
  const double half = angle < 0.0 ? -0.5 : 0.5;
  const double rounded = angle + half;
  const std::int32_t whole = truncate(rounded);
  if (fraction) *fraction = fractionWord(rounded - (whole + half));
  if (angle < 0.0 && form == V7AngleForm::SignMagnitude) {  // also when nothing but the sign is left of it
    // -90 degrees is -32400000, so the magnitude 32400000 is stored with bit 31 set.
    return static_cast<std::int32_t>((0u - static_cast<std::uint32_t>(whole)) | 0x80000000u);
  }
  return whole;
}

KyString decodeRadix50(std::span<const std::uint16_t> words) {
  static constexpr wchar_t kCharacters[] = L" ABCDEFGHIJKLMNOPQRSTUVWXYZ$._0123456789";
  std::wstring text;
  text.reserve(words.size() * 3);
  for (const unsigned word : words) {
    // The first % 40 keeps words from 64000 upwards inside the table.
    for (const unsigned digit : {word / 1600 % 40, word / 40 % 40, word % 40}) text.push_back(kCharacters[digit]);
  }
  return text;
}

void encodeRadix50(const KyString& text, std::vector<std::uint16_t>& words) {
  for (std::size_t at = 0; at < text.length(); at += 3) {
    int word = 0;
    // "ABC" gives 1 * 1600 + 2 * 40 + 3 = 1683; a short last group is filled with blanks.
    for (std::size_t i = at; i < at + 3; ++i) word = word * 40 + (i < text.length() ? radix50Code(text[i]) : 0);
    words.push_back(static_cast<std::uint16_t>(word));
  }
}
