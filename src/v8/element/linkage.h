// What the bodies of user-data linkages share, and the linkages that tie an element to the records of a database.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class MsByteStream;
class MsElement;

// A text behind a number that tells what it names.
[[nodiscard]] Status writeCodedString(MsByteStream& stream, const KyString& text, std::uint32_t code);
[[nodiscard]] Status readCodedString(MsByteStream& stream, KyString& text, std::uint32_t& code);

struct MsCollectedLinkage {
  std::uint16_t id = 0;
  std::vector<std::uint8_t> body;
};
// As they stand in the element, which is looked for in the active model of the current file.
std::vector<MsCollectedLinkage> collectDatabaseLinkages(const MsElement& element);
