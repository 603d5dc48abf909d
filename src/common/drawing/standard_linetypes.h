// The dashed line styles that every design file has, 1 to 7, and the linetypes that an import makes for them, "DGN1" to
// "DGN7". An export turns these back into their numbers.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/host/runtime/ky_string.h"

// For such a linetype, and for the plain number that a mapping setup may give; 0 is the solid style.
inline std::optional<std::uint32_t> standardLineStyle(const KyString& name) {
  constexpr std::uint32_t kStandardStyles = 8;
  const bool isOfImport = name.length() == 4 && name.left(3).equalsNoCase(L"DGN");
  const std::uint32_t number = (isOfImport ? name.mid(3) : name).asUDeci(2);
  return number < kStandardStyles ? std::optional(number) : std::nullopt;
}
