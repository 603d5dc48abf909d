// Numbers and texts as version 7 design files hold them: VAX D doubles, scaled integers, angles in 1/360000 degree,
// Radix-50 texts and packed bit fields. Every bit and every rounding here is part of the file format.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <type_traits>
#include <vector>

#include "platform/host/runtime/ky_string.h"

static_assert(std::endian::native == std::endian::little, "design files are read as they lie in memory");

// VAX D double: four 16-bit words, the one with sign and exponent (bias 128) first, 55 bits of fraction.
using VaxD = std::array<std::uint16_t, 4>;

inline double vaxDToIeee(const VaxD& words) {
  const std::uint64_t bits = std::uint64_t{words[0]} << 48 | std::uint64_t{words[1]} << 32 |
                             std::uint64_t{words[2]} << 16 | std::uint64_t{words[3]};
  const std::uint64_t sign = bits & 0x8000000000000000u;
  const std::uint64_t exponentAndFraction = (bits ^ sign) >> 3;  // the three lowest fraction bits are lost
  const std::uint64_t bias = exponentAndFraction >> 52 ? std::uint64_t{1023 - 129} << 52 : 0;
  return std::bit_cast<double>(sign | (exponentAndFraction + bias));
}

// Beyond the VAX range the largest value, below it zero; both put a line on the standard output.
VaxD ieeeToVaxD(double value);

std::int32_t roundToInt(double value);         // half away from zero, saturated
std::int32_t truncateToInt(double value);      // towards zero, saturated; a hair below a whole number counts as that
std::int16_t fractionToV7Short(double value);  // what that rounding leaves, times 32767; 0 when saturated

// A V7 scaled integer stands for itself / 2147483647. The fraction is what rounding leaves, times 32767, signed.
inline double convertV7ScaledToDouble(double scaled) { return scaled * (1.0 / 2147483647.0); }
std::int32_t convertDoubleToV7Scaled(double value, std::uint16_t* fraction = nullptr);

enum class V7AngleForm : std::uint8_t {
  TwosComplement,
  SignMagnitude,  // bit 31 is the sign, the other bits the magnitude
};

inline double convertV7AngleToRadians(double angle) { return angle / 360000.0 * (3.14159265358979323846 / 180.0); }
inline double convertV7AngleLongToRadians(std::int32_t angle, V7AngleForm form = V7AngleForm::TwosComplement) {
  const bool negated = angle < 0 && form == V7AngleForm::SignMagnitude;
  return convertV7AngleToRadians(negated ? -(angle & 0x7FFFFFFF) : angle);
}
std::int32_t convertRadiansToV7Angle(double radians, V7AngleForm form = V7AngleForm::TwosComplement,
                                     std::uint16_t* fraction = nullptr);

// Three characters a word: blank, A to Z, "$", ".", "_" and digits. Blanks at the end stay.
KyString decodeRadix50(std::span<const std::uint16_t> words);
// Appends the words; other characters, lower-case letters too, become blanks.
void encodeRadix50(const KyString& text, std::vector<std::uint16_t>& words);

// Bit fields from bit 0 upwards, given as width and value in turn: packBits16(6, type, 2, kind).
template <class Word>
constexpr Word packBits() {
  return 0;
}
template <class Word, class Value, class... Rest>
constexpr Word packBits(int width, Value value, Rest... rest) {
  const std::uint64_t mask = (std::uint64_t{1} << width) - 1;
  return static_cast<Word>((static_cast<std::uint64_t>(value) & mask) | std::uint64_t{packBits<Word>(rest...)}
                                                                            << width);
}
template <class... Fields>
constexpr std::uint8_t packBits8(Fields... fields) {
  return packBits<std::uint8_t>(fields...);
}
template <class... Fields>
constexpr std::uint16_t packBits16(Fields... fields) {
  return packBits<std::uint16_t>(fields...);
}

// The way back, given as width and destination in turn; nullptr passes a field over.
constexpr void unpackBits(std::uint32_t) {}
template <class Destination, class... Rest>
constexpr void unpackBits(std::uint32_t word, int width, Destination destination, Rest... rest) {
  const std::uint64_t bits = word;
  if constexpr (!std::is_null_pointer_v<Destination>) {
    *destination = static_cast<std::remove_pointer_t<Destination>>(bits & ((std::uint64_t{1} << width) - 1));
  }
  unpackBits(static_cast<std::uint32_t>(bits >> width), rest...);
}
template <class... Fields>
constexpr void unpackBits8(std::uint8_t word, Fields... fields) {
  unpackBits(word, fields...);
}
template <class... Fields>
constexpr void unpackBits16(std::uint16_t word, Fields... fields) {
  unpackBits(word, fields...);
}

// ---- No conversion calls these.
inline KyString decodeRadix50Words(const std::uint16_t* words, std::size_t count) {
  return words ? decodeRadix50({words, count}) : KyString();
}
template <class... Fields>
constexpr std::uint32_t packBits32(Fields... fields) {
  return packBits<std::uint32_t>(fields...);
}
