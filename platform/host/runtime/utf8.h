// UTF-8 byte by byte, and the locale that knows its letters.
#pragma once

#include <locale.h>

#include <string>
#include <string_view>

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";  // which some editors put before a text
void appendUtf8(std::string& bytes, char32_t code);     // what is no character becomes the replacement character
locale_t utf8Locale();
