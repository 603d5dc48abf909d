// Text in a code page, by its Windows number: 437, 737, 850, 852, 857, 866, 874, 932, 936, 949, 950, 1250 to 1258,
// 28592 to 28598, 1200, 65001.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/host/runtime/ky_string.h"

constexpr int kProcessPage = 0;  // what setAnsiPage says, 1252 unless a test changes it

constexpr int kUnicodePage = 1200;   // which has every letter
constexpr int kVersion8Page = 1252;  // of the bytes in version 8 designs, whatever the machine's

// Up to the first 0 byte. Every byte of page 1252 decodes; a broken pair of a double-byte page becomes "?".
KyString bytesToWide(std::string_view bytes, int page = kProcessPage);
// What the page lacks becomes "?", or letters like it ("m2" for square metres), and sets `lost`. A limit in bytes
// never cuts a character in two.
std::string wideToBytes(std::wstring_view text, int page = kProcessPage, std::size_t limit = std::string::npos,
                        bool* lost = nullptr);
bool fitsCodePage(std::wstring_view text, int page = kProcessPage);  // without a letter lost
bool isKnownCodePage(int page);
bool missesAnsiPage();  // the system doesn't know what setAnsiPage says, and letters went by page 1252 instead
int codePageOfLocale(std::string_view locale);  // of a machine that speaks "pl_PL.UTF-8": 1250; 1252 for most

KyString textFileToWide(std::span<const std::uint8_t> bytes);  // UTF-16 behind FF FE, else the process page
// The same for what people write with an editor: UTF-8 is taken for what it is, with its mark or without.
KyString editedTextToWide(std::span<const std::uint8_t> bytes);

// "%1" to "%9" are the arguments, "%n" ends a line, "%%" is the sign itself. Empty when an argument is missing.
KyString formatMessage(const KyString& pattern, std::span<const KyString> arguments);
KyString expandEnvironment(const KyString& text);  // "%NAME%"; unknown names stay as written
int leadingInteger(std::wstring_view text);        // behind blanks and a sign; 0 when there is none
double leadingNumber(std::wstring_view text);      // with a full stop, whatever the locale
