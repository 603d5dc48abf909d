// What a drawing accepts as the name of a symbol, and a V8 file as that of a level.
#pragma once

#include "core/values/names.h"

// Forbidden characters become blanks, and blanks at the ends go.
inline MsNameRules hostNameRules(std::uint32_t maxLength = 255) {
  return {.maxLength = maxLength, .charMap = makeCharMap(L"<>/\\\"?*|,=:;`"), .trim = true};
}

// Of blocks and cells.
inline MsNameRules numberedApart(MsNameRules rules) {
  rules.keepsNumbersApart = true;
  return rules;
}

KyString nameInDrawing(const KyString& symbol);  // of a design's symbol, where no other has that name

// Of multiline styles and groups.
inline MsNameRules hostShortNameRules() {
  return {.maxLength = 31, .charMap = makeCharMap(L"!@#%^&*( )+<>/\\\"?*|,=:;`~."), .trim = true};
}

// Version 7 files keep names in one code page: an underline stands for every letter that it lacks. What does not fit
// into so many bytes is cut off, with blanks before it.
KyString toCodePageLetters(const KyString& name, std::size_t longest = KyString::npos);

inline MsNameRules levelNameRules() { return {.maxLength = 511, .charMap = makeCharMap(L"<>/\\\"?*|,=&.'")}; }
