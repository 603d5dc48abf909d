// User-data linkages: blocks behind an element's own data, each with a length in its head. The head is the same in
// version 7 and version 8 elements; only a version 7 element holds the length rule of other kinds too.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/host/runtime/status.h"

class MsByteStream;

struct MsLinkageHead {
  std::uint16_t word;
  std::uint32_t length;  // in bytes with the head, padded to the unit that the head counts in
};
MsLinkageHead makeLinkageHead(std::uint32_t length);

// Closes a linkage that was written from that position on: its first word becomes the head, now that the length is
// known.
[[nodiscard]] Status patchUserDataLinkageHead(MsByteStream& stream, std::uint32_t start);

// The bytes behind the head word of a version 7 linkage, by the two bytes of that word. None: the length is not known.
std::optional<std::uint32_t> linkageDataLength(std::uint8_t key, std::uint8_t count);
