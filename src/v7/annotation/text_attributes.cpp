/*
 * Reads and writes the linkage that keeps how letters look, reads the letters themselves, and
 * records what a conversion gives up. The linkage is a word of flags and then a value for each of
 * spacing, slant and underline whose flag is set, in that order. Reading and writing have to agree
 * on this order, and the words written have to add up to what getLinkageWords returns.
 */
#include "v7/annotation/text_attributes.h"

#include <algorithm>
#include <utility>

#include "core/session/losses.h"
#include "platform/host/geometry/ge.h"
#include "v7/element/fields.h"

namespace {

// Letters that lean further than this cannot be told from a line.
constexpr double kSteepest = 85.0 * kDegree;
// A slant beyond this counts as none, while a smaller one is held to 85 degrees: 87 becomes 85,
// and 89.5 becomes 0.
constexpr double kNoSlant = 89.0 * kDegree;

}  // namespace

KyString withoutShapeExtension(const KyString& font) {
  constexpr std::size_t kLength = 4;
  return font.right(kLength).equalsNoCase(L".shx") ? font.left(font.length() - kLength) : font;
}

void recordLostLooks(const MsV7LostLooks& looks) {
  // The first lost look passes on 1 and leaves 0 for the others, so a bold and italic text counts
  // once.
  std::uint32_t texts = 1;  // counts with its first look
  const auto record = [&](bool isLost, const wchar_t* look) {
    if (isLost) recordLossOf(MsLoss::LostLook, look, std::exchange(texts, 0));
  };
  record(looks.bold, L"bold");
  record(looks.italic, L"italic");
  record(looks.overlined, L"overline");
  record(looks.masked, L"background mask");
  record(looks.stacked, L"stacked fraction");
}

void recordLostFont(const KyString& font) {
  const KyString name = withoutShapeExtension(font);
  const bool isUsual = name.isEmpty() || name.equalsNoCase(L"txt") || name.equalsNoCase(L"dgn003");
  if (!isUsual) recordLossOnce(MsLoss::LostFont, font);
}

double fitTextSize(double length, double height, const KyString& text) {
  const double largest = std::max(std::abs(length), std::abs(height));
  // The negated test also lets a length that is not a number through unchanged. The limit is about
  // 12.88 million UORs; twice that gives 0.5.
  if (!(largest > v7::kLargestTextSize)) return 1.0;
  recordTextLoss(MsLoss::ShrunkText, text);
  return v7::kLargestTextSize / largest;
}

Status readV7Letters(MsByteStream& stream, std::uint32_t bytes, KyString& letters) {
  letters.clear();
  std::uint16_t first = 0;
  if (stream.remaining() >= 2) {
    if (Status status = stream.readUInt16(first); failed(status)) return status;
    stream.skip(-2);
  }
  // The marker was only peeked at, so readString meets it again. A count below 2 has no room for
  // it: the letters stay empty and the stream stays where it was.
  if (first == kWideTextMarker && bytes < 2) return Status::Ok;
  return stream.readString(letters, std::min(bytes, stream.remaining()), true);
}

Status MsV7TextAttributes::read(std::uint32_t size, MsByteStream& stream) {
  std::uint16_t flags;
  if (Status status = stream.readUInt16(flags); failed(status)) return status;
  unpackBits16(flags, 1, &hasCharacterSpacing, 1, &flag1, 1, &hasUnderline, 1, &hasSlant, 1, &isVertical, 11,
               &extraBits);
  // The size includes the two bytes of flags. A size of 10 leaves 8 bytes, enough for two values;
  // a third one keeps what it had, even if its flag is set.
  std::uint32_t left = size - std::min(size, 2u);
  Status status = Status::Ok;
  const auto next = [&](bool isPresent, std::int32_t& value) {
    if (!isPresent || left < 4 || failed(status)) return false;
    left -= 4;
    MsV7FieldReader reader(stream);
    reader.plainInteger(value);
    status = reader.status();
    return !failed(status);
  };
  std::int32_t value;
  if (next(hasCharacterSpacing, value)) characterSpacing = value / v7::kTextSizeUnit;
  if (next(hasSlant, value)) {
    slant = convertV7AngleLongToRadians(value);
    slant = std::abs(slant) > kNoSlant ? 0.0 : std::clamp(slant, -kSteepest, kSteepest);
  }
  if (next(hasUnderline, value)) underlineSpacing = value;
  return status;
}

std::uint32_t MsV7TextAttributes::getLinkageWords() const {
  if (!hasCharacterSpacing && !hasUnderline && !hasSlant && !isVertical) return 0;
  // The four words are header, id, flags and the closing zero. Slant and underline add 2 + 4,
  // which makes 10, and the header then holds 9 because it leaves itself out.
  return 4u + (hasCharacterSpacing ? 2 : 0) + (hasSlant ? 2 : 0) + (hasUnderline ? 4 : 0);
}

Status MsV7TextAttributes::write(MsByteStream& stream) const {
  const std::uint32_t words = getLinkageWords();
  if (words == 0) return Status::Ok;
  MsV7FieldWriter writer(stream);
  writer.word(static_cast<std::uint16_t>(0x1000 | (words - 1)));
  writer.word(v7::linkage::kTextAttributes);
  writer.word(packBits16(1, hasCharacterSpacing, 1, flag1, 1, hasUnderline, 1, hasSlant, 1, isVertical, 11, extraBits));
  if (hasCharacterSpacing) writer.plainInteger(truncateToInt(characterSpacing * v7::kTextSizeUnit));
  if (hasSlant) writer.plainInteger(convertRadiansToV7Angle(slant));
  if (hasUnderline) {
    writer.plainInteger(truncateToInt(underlineSpacing));
    writer.zeros(4);
  }
  writer.word(0);
  return writer.status();
}
