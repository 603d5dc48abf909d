// What is known about fonts without a file: the numbers of well-known ones, their second names, and the character sets
// of code pages.
#pragma once

#include <cstdint>
#include <span>

#include "platform/host/runtime/ky_string.h"

inline constexpr std::uint16_t kWesternCodePage = 1252;

struct MsKnownFont {
  std::uint16_t number;
  const wchar_t* name;
  const wchar_t* secondName = L"";  // in its own script
  std::uint16_t codePage = kWesternCodePage;
};
std::span<const MsKnownFont> knownFontTable();  // of two rows with one name the first counts

struct MsFaceName {
  const wchar_t* fullName;
  const wchar_t* faceName;
  bool isBold = false;
};
std::span<const MsFaceName> faceNameTable();

// Of the fonts that every design file has, in any letter case; 0 for others.
std::uint32_t getDgnFontNumberByName(const KyString& name);

std::span<const MsKnownFont> dgnFontNameTable();  // those fonts

std::uint16_t codePageToCharset(std::uint16_t codePage);
std::uint16_t hostSystemCodePage();  // 0: the host's has no such number

KyString withShapeExtension(const KyString& fontFile);  // a drawing may leave it out; no name stays none

// ---- No conversion calls these.
std::uint16_t charsetToCodePage(std::uint16_t charset);
