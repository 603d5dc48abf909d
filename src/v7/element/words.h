// Raw words of an element as they lie in a file. Callers have checked that the words are there.
#pragma once

#include <cstdint>
#include <cstring>

namespace v7 {

inline std::uint16_t wordAt(const std::uint8_t* element, std::uint32_t word) {
  std::uint16_t value;
  std::memcpy(&value, element + 2 * word, sizeof value);
  return value;
}

inline std::uint32_t integerAt(const std::uint8_t* element, std::uint32_t word) {  // high word first
  return std::uint32_t{wordAt(element, word)} << 16 | wordAt(element, word + 1);
}

}  // namespace v7
