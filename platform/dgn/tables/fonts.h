// Fonts, which are names without glyphs here, and the numbers that a file gives them.
#pragma once

#include <map>
#include <unordered_map>
#include <vector>

#include "platform/dgn/base/record.h"
#include "platform/host/runtime/ky_string.h"

class DgnFile;

// One object for each name, for the life of the process.
class DgnFont {
 public:
  enum class Type : std::uint32_t { WithFractions = 1, Plain = 2 };

  explicit DgnFont(KyString name) : m_name(std::move(name)) {}
  const KyString& GetName() const { return m_name; }
  std::uint32_t GetCodePage() const { return 1252; }
  Type GetType() const { return Type::Plain; }
  std::uint32_t GetMaxFractionDenominator() const { return 0; }
  std::uint32_t RemapCharFromUnicode(wchar_t character) const { return static_cast<std::uint32_t>(character); }
  bool GetFractionFromCharCode(std::uint32_t, std::uint8_t&, std::uint8_t&) const { return false; }

 private:
  KyString m_name;
};

// Well-known TrueType faces get numbers from 1024, all other fonts from 2000.
class DgnFontNumMap {
 public:
  const DgnFont* GetFontP(std::uint32_t number) const;
  bool GetFontNumber(std::uint32_t& number, const DgnFont& font, bool addIfMissing);
  std::vector<const DgnFont*> CreateUsedFontList() const;   // by number
  void AddFont(std::uint32_t number, const DgnFont& font);  // under a number of the caller's choice

  template <class Io>
  void fields(Io& io) {
    io(m_fonts);
    for (const auto& [number, font] : m_fonts) m_numbers.emplace(font, number);
  }

 private:
  std::map<std::uint32_t, const DgnFont*> m_fonts;
  std::unordered_map<const DgnFont*, std::uint32_t> m_numbers;
};

struct DgnFontManager {
  static const DgnFont* FindSystemFont(const KyString& name);  // null only for an empty name
  static const DgnFont& GetDefaultTrueTypeFont();
  static DgnFontNumMap* GetDgnFontMapP(DgnFile& file);
};
