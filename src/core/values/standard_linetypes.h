// The dashed line styles that every design file has, 1 to 7, and the linetypes that an import makes for them, "DGN1" to
// "DGN7". An export turns these back into their numbers.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/host/runtime/ky_string.h"

// For the plain number that a mapping setup may give; 0 is the solid style.
inline std::optional<std::uint32_t> standardLineStyleOfNumber(const KyString& number) {
  constexpr std::uint32_t kStandardStyles = 8;
  const std::uint32_t value = number.asUDeci(2);
  return value < kStandardStyles ? std::optional(value) : std::nullopt;
}

inline KyString linetypeOfStandardStyle(std::uint32_t style) { return L"DGN" + KyString(std::to_wstring(style)); }

// For a linetype that an import has made.
inline std::optional<std::uint32_t> standardLineStyleOfImport(const KyString& name) {
  const bool isOfImport = name.length() == 4 && name.left(3).equalsNoCase(L"DGN");
  return isOfImport ? standardLineStyleOfNumber(name.mid(3)) : std::nullopt;
}

inline std::optional<std::uint32_t> standardLineStyle(const KyString& name) {  // either
  const std::optional<std::uint32_t> ofImport = standardLineStyleOfImport(name);
  return ofImport ? ofImport : standardLineStyleOfNumber(name);
}
