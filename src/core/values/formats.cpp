/*
 * Translates angle formats and dimension accuracies in both directions through small tables
 * indexed by precision. Reading a design file's code always gives a format, with a default for
 * unknown codes, while writing gives nothing for values out of range. Some precisions share a
 * code, so a round trip can change them.
 */
#include "core/values/formats.h"

#include <algorithm>
#include <array>

namespace {

// The codes of version 8 files by AUPREC; those of version 7 files are one higher, and go on where these stop.
constexpr std::array<int, 9> kAngleCodes{1, 2, 3, 4, 0, 6, 7, 7, 7};
constexpr std::array<int, 9> kV7AngleCodes{2, 3, 4, 5, 1, 7, 8, 9, 10};
constexpr int kDefaultAuprec = 4;

// A version 8 file may hold the codes 8 and 9, which no drawing gives.
int auprecOf(int code) {
  // The code 0 stands for precision 4 and reaches it as the default. Code 7 gives 6, so precisions
  // 7 and 8 of a version 8 file come back as 6.
  if (code >= 1 && code <= 4) return code - 1;
  return code >= 6 && code <= 9 ? code - 1 : kDefaultAuprec;
}

MsDwgAngleFormat toDwg(int mode, int auprec) { return {mode >= 0 && mode <= 3 ? mode : 0, auprec}; }

std::optional<MsDgnAngleFormat> toDgn(MsDwgAngleFormat format, const std::array<int, 9>& codes) {
  if (format.aunits < 0 || format.aunits > 4 || format.auprec < 0 || format.auprec > 8) return std::nullopt;
  return MsDgnAngleFormat{codes[static_cast<std::size_t>(format.auprec)], format.aunits == 4 ? 1 : format.aunits};
}

// The accuracy bytes of the precisions 1 to 8.
constexpr std::array<std::uint8_t, 8> kScientific{64, 65, 66, 67, 68, 69, 70, 71};
constexpr std::array<std::uint8_t, 8> kDecimal{129, 130, 132, 136, 144, 160, 192, 128};
constexpr std::array<std::uint8_t, 8> kFractional{1, 2, 4, 8, 16, 32, 32, 32};

// Counts from 1, so that 0 can mean not found. Of equal entries the first wins: 32 reads as 6,
// though 7 and 8 are written so too.
int precisionIn(const std::array<std::uint8_t, 8>& column, std::uint8_t accuracy) {
  const auto at = std::find(column.begin(), column.end(), accuracy);
  return at == column.end() ? 0 : static_cast<int>(at - column.begin()) + 1;
}

}  // namespace

MsDwgAngleFormat convertAngleFormatDgn2Dwg(MsDgnAngleFormat format) {
  return toDwg(format.mode, auprecOf(format.precision));
}
MsDwgAngleFormat convertV7AngleFormatDgn2Dwg(MsDgnAngleFormat format) {
  return toDwg(format.mode, auprecOf(format.precision - 1));
}
std::optional<MsDgnAngleFormat> convertAngleFormatDwg2Dgn(MsDwgAngleFormat format) {
  return toDgn(format, kAngleCodes);
}
std::optional<MsDgnAngleFormat> convertV7AngleFormatDwg2Dgn(MsDwgAngleFormat format) {
  return toDgn(format, kV7AngleCodes);
}

MsDimAccuracy convertDimAccuracyDgn2Dwg(std::uint8_t accuracy) {
  // The columns share no value, so the order of these tests is free. The byte 0 is in none of them
  // and ends as decimal with precision 0.
  if (const int precision = precisionIn(kFractional, accuracy)) return {5, precision};
  if (const int precision = precisionIn(kScientific, accuracy)) return {1, precision};
  return {2, precisionIn(kDecimal, accuracy)};
}

std::optional<std::uint8_t> convertDimAccuracyDwg2Dgn(MsDimAccuracy accuracy) {
  if (accuracy.kind < 1 || accuracy.kind > 8 || accuracy.precision < 0 || accuracy.precision > 8) return std::nullopt;
  if (accuracy.precision == 0) return std::uint8_t{0};
  // The byte tells the column, not the kind: from precision 1 on, 4, 6 and 7 come back as 5, and 3
  // and 8 as 2.
  const bool fractional = accuracy.kind >= 4 && accuracy.kind <= 7;
  const auto& column = accuracy.kind == 1 ? kScientific : fractional ? kFractional : kDecimal;
  return column[static_cast<std::size_t>(accuracy.precision) - 1];
}
