#include "platform/system/code_pages.h"

#include <iconv.h>
#include <cmath>

#include <array>
#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <map>
#include <memory>

#include "platform/host/runtime/rx.h"
#include "platform/host/runtime/utf8.h"
#include "platform/system/state.h"

extern char** environ;

namespace {

constexpr int kWestern = 1252;
constexpr int kUtf8 = 65001;

// Bytes 80 to 9F of page 1252. Its five free places are the characters of the same number, so that every byte decodes.
constexpr std::array<char16_t, 32> kWesternSpecials = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                                       0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                                       0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                                       0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// The number less 28590 is the part of ISO 8859: 28592 gives ISO-8859-2. An empty name means that
// the page is not offered.
std::string libraryName(int page) {
  if (page >= 28592 && page <= 28598) return "ISO-8859-" + std::to_string(page - 28590);
  constexpr int kPages[] = {437, 737,  850,  852,  857,  866,  874,  932,  936,  949,
                            950, 1250, 1251, 1252, 1253, 1254, 1255, 1256, 1257, 1258};
  return std::ranges::find(kPages, page) == std::end(kPages) ? std::string() : "CP" + std::to_string(page);
}

bool hasPairs(int page) { return page == 932 || page == 936 || page == 949 || page == 950; }

class Converter {
 public:
  Converter(const char* to, const char* from) : m_handle(iconv_open(to, from)) {}
  Converter(const Converter&) = delete;
  Converter& operator=(const Converter&) = delete;
  ~Converter() {
    if (isOpen()) iconv_close(m_handle);
  }
  bool isOpen() const { return m_handle != reinterpret_cast<iconv_t>(-1); }

  enum class Stop { End, Unknown, Cut, Full };
  // Converts as far as it can and moves all four arguments along. After Unknown or Cut, `in`
  // points at the sequence that failed, so the caller can write a replacement, step over it and
  // call again.
  Stop run(const char*& in, std::size_t& inLeft, char*& out, std::size_t& outLeft) {
    auto* source = const_cast<char*>(in);
    std::size_t result = iconv(m_handle, &source, &inLeft, &out, &outLeft);
    // Read before the next library call can change it.
    int error = errno;
    in = source;
    if (result != static_cast<std::size_t>(-1)) {
      iconv(m_handle, nullptr, nullptr, &out, &outLeft);  // characters that waited for a combining one
      return Stop::End;
    }
    return error == E2BIG ? Stop::Full : error == EINVAL ? Stop::Cut : Stop::Unknown;
  }

 private:
  iconv_t m_handle;
};

struct PageConverters {
  explicit PageConverters(const std::string& name)
      : toWide("UTF-32LE", name.c_str()),
        toBytes(name.c_str(), "UTF-32LE"),
        toAlike((name + "//TRANSLIT").c_str(), "UTF-32LE") {}
  Converter toWide;
  Converter toBytes;
  Converter toAlike;  // to what looks like a letter that the page lacks
};

// Opening a converter costs more than a text does, so they stay open. Null: no such page.
PageConverters* converters(int page) {
  static std::map<int, std::unique_ptr<PageConverters>> open;
  auto [entry, isNew] = open.try_emplace(page);
  if (isNew) {
    std::string name = libraryName(page);
    if (!name.empty()) entry->second = std::make_unique<PageConverters>(name);
  }
  PageConverters* found = entry->second.get();
  return found && found->toWide.isOpen() && found->toBytes.isOpen() ? found : nullptr;
}

constexpr std::size_t kLongestStandIn = 16;

// "l" for "ł" and "fl" for a ligature, so that plans stay readable; a question mark where nothing is alike.
std::string standInFor(wchar_t letter, int page) {
  // Swapped before the library is asked: a diameter sign bound for page 1252 becomes Ø, which that
  // page has as byte D8.
  constexpr std::pair<wchar_t, wchar_t> kSigns[] = {{L'∅', L'Ø'}, {L'⌀', L'Ø'}, {L'Φ', L'Ø'}, {L'φ', L'ø'},
                                                    {L'ϕ', L'ø'}, {L'−', L'-'}, {L'¥', L'￥'}};
  const auto* sign = std::ranges::find(kSigns, letter, &std::pair<wchar_t, wchar_t>::first);
  if (sign != std::end(kSigns)) letter = sign->second;
  // uselocale acts on this thread alone, and the former locale has to be back before the function
  // returns.
  const locale_t before = uselocale(utf8Locale());  // others know fewer letters that are alike
  std::array<char, kLongestStandIn> bytes;
  const char* in = reinterpret_cast<const char*>(&letter);
  char* out = bytes.data();
  std::size_t inLeft = sizeof letter, outLeft = bytes.size();
  PageConverters* found = converters(page);
  const bool isFound = found && found->toAlike.run(in, inLeft, out, outLeft) == Converter::Stop::End;
  uselocale(before);
  return isFound ? std::string(bytes.data(), out) : "?";
}

template <class Text>
bool isAscii(const Text& text) {
  // A char above 7F may be negative; as an int it keeps its high bits set, so the mask catches it
  // like a wide letter.
  return std::ranges::all_of(text, [](auto letter) { return (letter & ~0x7F) == 0; });
}

template <class Text>
int resolvePage(int page, const Text& text) {
  // The result is a page that the callers can handle, so they use converters() without a null
  // check. An unknown page becomes 1252; that is recorded only for the process page, and only when
  // the text has letters beyond ASCII.
  const bool isOfProcess = page == kProcessPage;
  if (isOfProcess) page = ansiPage();
  if (isKnownCodePage(page)) return page;
  if (isOfProcess && !isAscii(text)) systemState().missesAnsiPage = true;
  return kWestern;
}

std::wstring westernToWide(std::string_view bytes) {
  std::wstring text(bytes.size(), L'\0');
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    auto byte = static_cast<std::uint8_t>(bytes[i]);
    // Byte 80 takes entry 0, the euro sign 20AC; E9 lies outside the table and keeps its number,
    // é.
    text[i] = static_cast<wchar_t>(byte >= 0x80 && byte < 0xA0 ? kWesternSpecials[byte - 0x80] : byte);
  }
  return text;
}

int toWesternByte(wchar_t character) {  // -1: the page has no such character
  auto code = static_cast<std::uint32_t>(character);
  // Codes 80 to 9F have to go through the table: 81 is found at index 1 and stays 81, but 80 is
  // absent, as that byte is the euro sign, and gives -1.
  if (code < 0x80 || (code >= 0xA0 && code < 0x100)) return static_cast<int>(code);
  auto special = std::ranges::find(kWesternSpecials, code);
  return special == kWesternSpecials.end() ? -1 : static_cast<int>(special - kWesternSpecials.begin()) + 0x80;
}

std::wstring pageToWide(Converter& converter, std::string_view bytes, bool pairs) {
  std::wstring text(bytes.size() * 2 + 2, L'\0');  // combining pages give up to two characters a byte
  const char* in = bytes.data();
  std::size_t inLeft = bytes.size();
  char* out = reinterpret_cast<char*>(text.data());
  std::size_t outLeft = text.size() * sizeof(wchar_t);
  // Each round decodes up to a sequence that the page does not know or that the end cuts off,
  // writes "?" for it and goes on behind it. The casts rely on a wchar_t of four bytes, like
  // UTF-32LE.
  while (converter.run(in, inLeft, out, outLeft) != Converter::Stop::End && inLeft > 0 && outLeft > 0) {
    *reinterpret_cast<wchar_t*>(out) = L'?';
    out += sizeof(wchar_t);
    outLeft -= sizeof(wchar_t);
    // A second byte that could belong to a pair goes with the first; a blank or a digit behind it stays.
    std::size_t skipped = pairs && inLeft > 1 && static_cast<std::uint8_t>(in[1]) >= 0x40 ? 2 : 1;
    in += skipped;
    inLeft -= skipped;
  }
  text.resize(text.size() - outLeft / sizeof(wchar_t));
  return text;
}

std::string wideToPage(int page, std::wstring_view text, std::size_t limit, bool& lost) {
  Converter& converter = converters(page)->toBytes;
  std::string bytes(std::min(limit, text.size() * kLongestStandIn + 2), '\0');
  const char* in = reinterpret_cast<const char*>(text.data());
  std::size_t inLeft = text.size() * sizeof(wchar_t);
  char* out = bytes.data();
  std::size_t outLeft = bytes.size();
  for (;;) {
    Converter::Stop stop = converter.run(in, inLeft, out, outLeft);
    if (stop == Converter::Stop::End) break;
    lost = true;
    if (stop == Converter::Stop::Full) break;
    const std::string standIn = standInFor(*reinterpret_cast<const wchar_t*>(in), page);
    if (standIn.size() > outLeft) break;
    out = std::ranges::copy(standIn, out).out;
    outLeft -= standIn.size();
    in += sizeof(wchar_t);
    inLeft -= sizeof(wchar_t);
  }
  bytes.resize(bytes.size() - outLeft);
  return bytes;
}

KyString utf16BytesToWide(std::string_view bytes) {
  std::u16string units;
  units.reserve(bytes.size() / 2);
  for (std::size_t i = 0; i + 1 < bytes.size(); i += 2) {
    auto unit =
        static_cast<char16_t>(static_cast<std::uint8_t>(bytes[i]) | static_cast<std::uint8_t>(bytes[i + 1]) << 8);
    if (unit == 0) break;
    units.push_back(unit);
  }
  return KyString::fromUtf16(units);
}

std::string wideToUtf16Bytes(std::wstring_view text) {
  std::string bytes;
  for (char16_t unit : KyString(text).toUtf16()) {
    bytes.push_back(static_cast<char>(unit));
    bytes.push_back(static_cast<char>(unit >> 8));
  }
  return bytes;
}

// UTF-8 and UTF-16: every character fits, so only a limit can lose something.
std::string encodeUnicode(std::wstring_view text, int page, std::size_t limit, bool& lost) {
  auto encode = [&](std::wstring_view part) {
    return page == kUtf8 ? KyString(part).toUtf8() : wideToUtf16Bytes(part);
  };
  std::string bytes = encode(text);
  while (bytes.size() > limit) {
    lost = true;
    std::size_t surplus = bytes.size() - limit;
    // A quarter of the surplus, rounded up, is never too much to drop. Two euro signs in UTF-8
    // with limit 4: 6 bytes, surplus 2, (2 + 3) / 4 = 1 letter goes, 3 bytes remain. Whole letters
    // go, so no surrogate pair is cut either.
    text.remove_suffix(std::min(text.size(), (surplus + 3) / 4));  // no character has more than 4 bytes
    bytes = encode(text);
  }
  return bytes;
}

}  // namespace

bool isKnownCodePage(int page) {
  // The three named pages have their own code here and count as known whatever the library offers.
  // kProcessPage is not among them; resolvePage has to replace it first.
  return page == kWestern || page == kUtf8 || page == kUnicodePage || converters(page) != nullptr;
}

bool missesAnsiPage() { return systemState().missesAnsiPage; }

KyString bytesToWide(std::string_view bytes, int page) {
  page = resolvePage(page, bytes);
  // UTF-16 has to branch off before the cut at the first 0 byte, because its ASCII letters contain
  // one: 41 00 is A.
  if (page == kUnicodePage) return utf16BytesToWide(bytes);
  bytes = bytes.substr(0, bytes.find('\0'));
  if (page == kWestern) return westernToWide(bytes);
  if (page == kUtf8) return KyString::fromUtf8(bytes);
  return pageToWide(converters(page)->toWide, bytes, hasPairs(page));
}

std::string wideToBytes(std::wstring_view text, int page, std::size_t limit, bool* lost) {
  page = resolvePage(page, text);
  bool someLost = false;
  std::string bytes;
  if (page == kUtf8 || page == kUnicodePage) {
    bytes = encodeUnicode(text, page, limit, someLost);
  } else if (page == kWestern) {
    for (const wchar_t letter : text) {
      const int byte = toWesternByte(letter);
      someLost |= byte < 0;
      if (byte < 0) {
        bytes += standInFor(letter, page);
      } else {
        bytes.push_back(static_cast<char>(byte));
      }
    }
    someLost |= bytes.size() > limit;
    bytes.resize(std::min(bytes.size(), limit));
  } else {
    bytes = wideToPage(page, text, limit, someLost);
  }
  if (lost) *lost = someLost;
  return bytes;
}

bool fitsCodePage(std::wstring_view text, int page) {
  if (isAscii(text)) return true;
  bool isLost = false;
  (void)wideToBytes(text, page, std::string::npos, &isLost);
  return !isLost;
}

int codePageOfLocale(std::string_view locale) {
  constexpr std::pair<std::string_view, int> kPages[] = {
      {"cs", 1250}, {"sk", 1250}, {"pl", 1250}, {"hu", 1250}, {"sl", 1250},   {"hr", 1250},   {"bs", 1250},
      {"ro", 1250}, {"sq", 1250}, {"ru", 1251}, {"uk", 1251}, {"be", 1251},   {"bg", 1251},   {"mk", 1251},
      {"sr", 1251}, {"mn", 1251}, {"kk", 1251}, {"ky", 1251}, {"el", 1253},   {"tr", 1254},   {"az", 1254},
      {"uz", 1254}, {"he", 1255}, {"ar", 1256}, {"fa", 1256}, {"ur", 1256},   {"et", 1257},   {"lt", 1257},
      {"lv", 1257}, {"vi", 1258}, {"th", 874},  {"ja", 932},  {"zh_TW", 950}, {"zh_HK", 950}, {"zh_MO", 950},
      {"zh", 936},  {"ko", 949}};
  if (const std::size_t at = locale.find(".CP"); at != locale.npos) {  // "de_DE.CP850", for old designs
    const int page = leadingInteger(KyString::fromUtf8(locale.substr(at + 3)));
    if (isKnownCodePage(page)) return page;
  }
  // Has to come before the table, where "sr" means Cyrillic, 1251.
  if (locale.starts_with("sr") && locale.ends_with("@latin")) return 1250;
  const std::string_view place = locale.substr(0, locale.find_first_of(".@"));
  const std::string_view language = place.substr(0, place.find('_'));
  // The order of the table counts: "zh_TW" has to meet its own entry, 950, before the bare "zh",
  // 936, which takes the others, such as "zh_CN".
  for (const auto& [name, page] : kPages) {
    if (name == place || name == language) return page;
  }
  return kWestern;
}

KyString textFileToWide(std::span<const std::uint8_t> bytes) {
  std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  return text.starts_with("\xFF\xFE") ? bytesToWide(text.substr(2), kUnicodePage) : bytesToWide(text);
}

KyString editedTextToWide(std::span<const std::uint8_t> bytes) {
  std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  if (text.starts_with(kUtf8Mark)) text.remove_prefix(kUtf8Mark.size());
  const KyString decoded = KyString::fromUtf8(text);
  // Bytes that are no UTF-8 don't survive the way there and back: a lone E9, é in page 1252, comes
  // out different, and then the whole input is decoded again by the other rule.
  return decoded.toUtf8() == text ? decoded : textFileToWide(bytes);
}

namespace {

const char* environmentValue(const KyString& name) {
  std::string exact = name.toUtf8();
  // The exact name wins; failing that, the first entry that differs only in case, "Path" for
  // "PATH". The pointer leads into the environment itself, so copy the text before a variable
  // changes.
  if (const char* value = std::getenv(exact.c_str())) return value;
  for (char** entry = environ; entry && *entry; ++entry) {
    std::string_view text = *entry;
    std::size_t end = text.find('=');
    if (end != std::string_view::npos && KyString::fromUtf8(text.substr(0, end)).equalsNoCase(name))
      return *entry + end + 1;
  }
  return nullptr;
}

}  // namespace

KyString formatMessage(const KyString& pattern, std::span<const KyString> arguments) {
  KyString result;
  for (std::size_t at = 0; at < pattern.length(); ++at) {
    // A sign at the very end stands for itself. Behind any other sign, a character that is no code
    // is copied without the sign, which is how "%%" gives one.
    const bool isCode = pattern[at] == L'%' && at + 1 < pattern.length();
    const wchar_t character = pattern[isCode ? ++at : at];
    if (isCode && character >= L'1' && character <= L'9') {
      const auto index = static_cast<std::size_t>(character - L'1');
      if (index >= arguments.size()) return KyString();
      result += arguments[index];
    } else if (isCode && character == L'n') {
      result += L"\r\n";
    } else {
      result += character;
    }
  }
  return result;
}

KyString expandEnvironment(const KyString& text) {
  KyString result;
  std::size_t at = 0;
  for (;;) {
    // In "50% of %HOME%" the signs at 2 and 7 enclose " of ", which is no variable, so "% of " is
    // copied and the sign at 7 opens HOME.
    std::size_t open = text.find(L"%", at);
    std::size_t close = open == KyString::npos ? open : text.find(L"%", open + 1);
    if (close == KyString::npos) return result += text.mid(at);
    result += text.mid(at, open - at);
    const char* value = environmentValue(text.mid(open + 1, close - open - 1));
    if (value) {
      result += KyString::fromUtf8(value);
      at = close + 1;
    } else {  // the closing sign may open the next name
      result += text.mid(open, close - open);
      at = close;
    }
  }
}

int leadingInteger(std::wstring_view text) {
  // The cut before a point or exponent makes "1e3" give 1 here, but 1000 in leadingNumber. The
  // clamp has to precede the cast, which is undefined beyond the range of int: "3000000000" gives
  // 2147483647.
  double value = std::trunc(leadingNumber(text.substr(0, text.find_first_of(L".eE"))));
  return static_cast<int>(std::clamp(value, -2147483648.0, 2147483647.0));
}

double leadingNumber(std::wstring_view text) {
  std::size_t first = text.find_first_not_of(L" \t\r\n");
  if (first == std::wstring_view::npos) return 0.0;
  text.remove_prefix(first);
  std::string plain;
  for (wchar_t character : text.substr(0, text.find_first_not_of(L"0123456789+-.eE")))
    plain.push_back(static_cast<char>(character));
  // from_chars accepts a minus but no plus. It reads the longest number at the start and leaves
  // value at 0.0 when there is none.
  const char* start = plain.c_str() + (plain.starts_with("+") ? 1 : 0);
  double value = 0.0;
  std::from_chars(start, plain.c_str() + plain.size(), value);
  return value;
}
