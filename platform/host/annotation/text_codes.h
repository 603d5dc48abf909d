// The codes inside single lines of text.
#pragma once

#include <string_view>

struct TextCode {
  std::size_t length = 0;  // characters that the code takes, 0 = no code here
  std::size_t shown = 0;   // characters that it shows
};
TextCode textCodeAt(std::wstring_view text, std::size_t at);
bool isHexDigit(wchar_t character);
