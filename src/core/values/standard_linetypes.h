// The line styles that every design file has: 0, which is solid, and the dashed ones 1 to 7. An import makes the
// linetypes "DGN1" to "DGN7" for these, and an export turns them back into their numbers.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/host/runtime/ky_string.h"

inline constexpr std::uint32_t kStandardLineStyles = 8;

// For the plain number, which mapping setups give too. "03" is a name like any other.
inline std::optional<std::uint32_t> standardLineStyleOfNumber(const KyString& number) {
  const std::uint32_t value = number.length() == 1 ? static_cast<std::uint32_t>(number[0] - L'0') : kStandardLineStyles;
  return value < kStandardLineStyles ? std::optional(value) : std::nullopt;
}

inline KyString linetypeOfStandardStyle(std::uint32_t style) {
  return style == 0 ? L"CONTINUOUS" : L"DGN" + KyString(std::to_wstring(style));
}

// For a linetype that an import has made.
inline std::optional<std::uint32_t> standardLineStyleOfImport(const KyString& name) {
  const bool isOfImport = name.length() == 4 && name.left(3).equalsNoCase(L"DGN");
  return isOfImport ? standardLineStyleOfNumber(name.mid(3)) : std::nullopt;
}

inline std::optional<std::uint32_t> standardLineStyle(const KyString& name) {  // either
  const std::optional<std::uint32_t> ofImport = standardLineStyleOfImport(name);
  return ofImport ? ofImport : standardLineStyleOfNumber(name);
}
