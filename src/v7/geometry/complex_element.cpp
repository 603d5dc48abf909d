#include "v7/geometry/complex_element.h"

#include "core/byte_stream.h"

namespace {
// Words 18 and 19 count the words behind word 18, components included, and the components. Four zero words follow.
// When linkages stand behind them, the attribute index names the zero words, which belong to no linkage.
constexpr std::uint32_t kCountedWords = 19;
constexpr std::uint32_t kZeroWords = 4;
}  // namespace

Status MsV7ComplexGraphBase::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  std::uint16_t words;
  if (Status status = stream.readUInt16(words); failed(status)) return status;
  setWordCount(kCountedWords + words);
  if (getAttributeIndex()) setAttributeIndex(static_cast<std::uint16_t>(getAttributeIndex() + kZeroWords));
  return Status::Ok;
}

Status MsV7ComplexGraphBase::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  const std::uint16_t words[] = {0, static_cast<std::uint16_t>(getComponentCount()), 0, 0, 0, 0};
  return stream.writeBytes(words, sizeof words);
}

Status MsV7ComplexGraphBase::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                           std::uint32_t componentBytes) {
  const std::uint32_t start = stream.tell();
  if (linkageBytes) linkageBytes += 2 * kZeroWords;
  if (Status status = MsV7GrElement::fixWordCounts(stream, ownBytes, linkageBytes, componentBytes); failed(status)) {
    return status;
  }
  stream.seek(start + 2 * (kCountedWords - 1));
  return stream.writeUInt16(static_cast<std::uint16_t>((ownBytes + componentBytes) / 2 - kCountedWords));
}
