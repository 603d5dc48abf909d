/*
 * Copies selected settings between the members of MsDgnFileHeader and fixed offsets in the
 * library's settings block. One list of offsets, run with a reader or a writer, serves both
 * directions; a few settings that are treated differently each way are handled beside it. The
 * readout precision stays packed in one byte and is translated to and from its codes by two
 * tables.
 */
#include "v8/file/file_header.h"

#include <algorithm>
#include <cstring>

#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/tables/text_style.h"

namespace {

struct BlockReader {
  const DgnSettingsBlock& block;
  template <class T>
  void value(std::size_t offset, T& field) const {
    // The type of the member decides how many bytes are copied, so changing a member's type
    // changes what is read and written. Going through memcpy avoids aliasing the byte block as
    // another type.
    std::memcpy(&field, &block[offset], sizeof field);
  }
  void bit(std::size_t offset, int number, bool& field) const { field = block[offset] >> number & 1; }
};

struct BlockWriter {
  DgnSettingsBlock& block;
  template <class T>
  void value(std::size_t offset, const T& field) const {
    std::memcpy(&block[offset], &field, sizeof field);
  }
  void bit(std::size_t offset, int number, bool field) const {
    // Clears the one bit and then sets it from the flag, so its neighbours in the byte survive;
    // for bit 2 the mask is 4.
    block[offset] = static_cast<std::uint8_t>((block[offset] & ~(1 << number)) | field << number);
  }
};

// Read, and never written as such.
constexpr std::size_t kUorScaleAt = 48, kActiveScaleFlagsAt = 220, kActiveTextStyleAt = 504;

struct Precision {
  std::uint32_t code;
  std::uint8_t stored;
};
constexpr std::uint32_t kFourDecimals = 136, kSixteenths = 8;
// Four decimals are stored as 0, out of sequence, and whole units as 1.
constexpr Precision kDecimal[] = {{0, 1}, {129, 2}, {130, 3}, {132, 4}, {kFourDecimals, 0}, {144, 6}, {160, 7}};
constexpr Precision kFractional[] = {{1, 0}, {2, 1}, {4, 3}, {kSixteenths, 7}, {16, 15}, {32, 31}};
constexpr int kDecimalBits = 3;
constexpr std::uint8_t kDecimalMask = (1 << kDecimalBits) - 1;

// type_identity_t leaves Value to be deduced from the member pointer alone, so that the int
// results of shifts and masks can be passed for the byte-sized field.
template <class Value>
const Precision* find(std::span<const Precision> table, Value Precision::*field, std::type_identity_t<Value> value) {
  const auto found = std::ranges::find(table, value, field);
  return found == table.end() ? nullptr : &*found;
}

}  // namespace

MsDgnFileHeader::MsDgnFileHeader() : MsElement(dgntype::kFileHeader) {}

// Both directions run through this list, so an offset changed here changes for reading and writing
// alike.
template <class Io>
void MsDgnFileHeader::fields(Io& io) {
  io.bit(12, 6, m_tcbFlagBit6);
  io.bit(19, 0, m_paperSpaceLineStyleScale);
  io.value(192, m_activeLevel);
  io.value(196, m_activeLineStyle);
  io.value(200, m_activeWeight);
  io.value(204, m_activeColor);
  io.value(240, m_activeLineStyleScale);
  io.value(272, m_lineStyleScale);
  io.value(552, m_activeViewGroupId);
  io.value(560, m_activeModelId);
  io.value(564, m_angleMode);
  io.value(566, m_anglePrecision);
  io.value(584, m_readout);
  io.bit(585, 2, m_isFractional);
}

Status MsDgnFileHeader::readFromFile(DgnFile& file) {
  const DgnSettingsBlock* block = file.GetPersistentTcb();
  if (!block) return Status::InvalidInput;
  const BlockReader reader{*block};
  fields(reader);
  reader.value(kUorScaleAt, m_uorScale);
  // Files have the mark at either end of its word; those written here have it at the low one.
  m_activeLineStyleScaleOn = ((*block)[kActiveScaleFlagsAt] | (*block)[kActiveScaleFlagsAt + 3]) & 1;
  reader.value(kActiveTextStyleAt, m_activeTextStyleId);
  return Status::Ok;
}

Status MsDgnFileHeader::writeToFile(DgnFile& file) {
  DgnSettingsBlock* block = file.GetPersistentTcb();
  if (!block) return Status::InvalidInput;
  const BlockWriter writer{*block};
  fields(writer);
  writer.value(kActiveScaleFlagsAt, std::uint32_t{1});
  // The active text style goes back through the style itself rather than at its offset; an id
  // without a style changes nothing and is no failure.
  if (const auto style = DgnTextStyle::GetByID(m_activeTextStyleId, file)) style->ReplaceSettings();
  return Status::Ok;
}

std::uint32_t MsDgnFileHeader::getReadoutPrecision() const {
  // A byte of 57 holds 7 above the low three bits and 1 in them: read as a fraction it gives code
  // 8, read as a decimal it gives code 0.
  const Precision* found = m_isFractional ? find(kFractional, &Precision::stored, m_readout >> kDecimalBits)
                                          : find(kDecimal, &Precision::stored, m_readout & kDecimalMask);
  // A stored value that the table lacks, such as decimal 5, falls back to a default instead of
  // failing.
  return found ? found->code : m_isFractional ? kSixteenths : kFourDecimals;
}

void MsDgnFileHeader::setReadoutPrecision(std::uint32_t code) {
  // No code stands in both tables, so finding it among the fractions settles the mode. Only that
  // mode's part of the byte is replaced; the other precision is kept.
  const Precision* fraction = find(kFractional, &Precision::code, code);
  m_isFractional = fraction != nullptr;
  if (fraction) {
    m_readout = static_cast<std::uint8_t>((m_readout & kDecimalMask) | fraction->stored << kDecimalBits);
  } else {
    const Precision* decimal = find(kDecimal, &Precision::code, code);
    // An unknown code is stored as 0, which reads back as four decimals.
    m_readout = static_cast<std::uint8_t>((m_readout & ~kDecimalMask) | (decimal ? decimal->stored : 0));
  }
}
