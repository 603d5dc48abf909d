/*
 * Packs the length of a linkage into its head word, which patchUserDataLinkageHead writes over the
 * first two bytes once all else is in the stream, and reads the length back from such a word.
 */
#include "core/values/linkages.h"

#include "core/values/byte_stream.h"

MsLinkageHead makeLinkageHead(std::uint32_t length) {
  length += length & 1;
  if (length < 510) return {static_cast<std::uint16_t>(0x1000 | (length / 2 - 1)), length};
  std::uint32_t unit = 4;
  std::uint32_t exponent = 1;
  // A quotient of at most 254 still fits the count byte after rounding up: 1020 bytes take unit 8,
  // become 1024 and give 0x5280.
  for (; length / unit >= 255; unit *= 2) ++exponent;
  length = (length + unit - 1) / unit * unit;
  return {static_cast<std::uint16_t>(0x5000 | exponent << 8 | length / unit), length};
}

Status patchUserDataLinkageHead(MsByteStream& stream, std::uint32_t start) {
  if (stream.length() <= start) return Status::InvalidInput;
  const std::uint32_t length = stream.length() - start;
  const MsLinkageHead head = makeLinkageHead(length);
  if (Status status = stream.setLength(start + head.length); failed(status)) return status;
  stream.seek(start);
  if (Status status = stream.writeUInt16(head.word); failed(status)) return status;
  stream.seek(stream.length());
  return Status::Ok;
}

std::optional<std::uint32_t> linkageDataLength(std::uint8_t key, std::uint8_t count) {
  switch (key) {
    case 0x10:
    case 0x32:
    case 0x33:
    case 0x39:
    case 0x90:
    case 0xB0:
    case 0xBF:
      return 2u * count;
    default:
      break;
  }
  constexpr std::uint8_t kUserData = 0x10;
  if (key < 0x51 || key > 0x5F) return key & kUserData ? std::optional(2u * count) : std::nullopt;
  // Each minimum makes the linkage longer than 16 bytes, such as 5 units of 4 or 3 of 8.
  const std::uint32_t smallest = key == 0x51 ? 5 : key == 0x52 ? 3 : key == 0x53 ? 2 : 1;
  if (count < smallest) return std::nullopt;
  return (std::uint32_t{2} << (key - 0x50)) * count - 2;
}
