// One character in UTF-8.
#pragma once

#include <string>

void appendUtf8(std::string& bytes, char32_t code);  // what is no character becomes the replacement character
