// UTF-8 byte by byte.
#pragma once

#include <string>
#include <string_view>

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";  // which some editors put before a text
void appendUtf8(std::string& bytes, char32_t code);     // what is no character becomes the replacement character
