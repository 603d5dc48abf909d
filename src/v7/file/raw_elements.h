// The elements of a V7 design as they lie in its file, without objects for them.
#pragma once

#include "v7/element/element.h"
#include "v7/element/words.h"

namespace v7 {

// Visits all up to the end mark, deleted ones too. One that runs past the end of the file is cut there.
template <class Byte, class Visit>
void forEachRawElement(std::span<Byte> design, Visit visit) {
  for (std::size_t at = 0; at + 4 <= design.size();) {
    const std::span<Byte> rest = design.subspan(at);
    if (wordAt(rest.data(), 0) == kEndOfDesign) return;
    MsV7ElementHeaderPeek peek;
    peek.fromBytes(rest);
    const std::size_t length = 2 * std::size_t{peek.totalWords};
    visit(peek, rest.first(std::min(length, rest.size())));
    at += length;
  }
}

}  // namespace v7
