// The codes inside single lines of text, and the fractions of paragraph texts.
#pragma once

#include <string>
#include <string_view>

struct TextCode {
  std::size_t length = 0;  // characters that the code takes, 0 = no code here
  std::size_t shown = 0;   // characters that it shows
};
TextCode textCodeAt(std::wstring_view text, std::size_t at);

// The letter behind a code such as "\U+00B2" or "%%178", which gives its number; some need two codes, "\U+D842\U+DFB7".
struct CodedLetter {
  std::size_t length = 0;  // of the codes; 0 when none stands here
  wchar_t letter = 0;
};
CodedLetter codedLetterAt(std::wstring_view text, std::size_t at);

// What follows "\S", up to a ";". A backslash makes text of the character behind it.
struct TextStack {
  std::wstring numerator;  // all of the text when there is no separator
  std::wstring denominator;
  wchar_t separator = 0;  // the first "#", else "/", else "^", else "~"
  std::size_t end = 0;    // behind the ";"
};
TextStack textStackAt(std::wstring_view contents, std::size_t at);
