// The text styles of a design file, and their way to and from the text styles of a drawing. Sizes are in UORs.
#pragma once

#include <array>
#include <unordered_map>

#include "v8/tables/entry_table.h"

class DgnFile;
class DgnTextStyle;
class KyGiTextStyle;

struct MsDgnFonts {
  std::uint32_t font = 0;
  std::uint32_t bigFont = 0;  // 0: none
  bool bold = false;
  bool italic = false;
};

class MsTextStyle final : public MsTableEntry {
 public:
  MsTextStyle() : MsTableEntry(dgntype::kTableEntry, dgntable::kTextStyles) {}

  std::uint32_t getStyleNumber() const { return m_styleNumber; }  // from 1, given by the table
  void setStyleNumber(std::uint32_t number) { m_styleNumber = number; }
  const MsDgnFonts& getFonts() const { return m_fonts; }
  std::uint32_t getFontNumber() const { return m_fonts.font; }
  void setFonts(const MsDgnFonts& fonts) { m_fonts = fonts; }
  std::uint32_t getBigFontNumber() const { return m_fonts.bigFont; }
  double getHeight() const { return m_height; }
  double getWidth() const { return m_width; }
  double getWidthFactor() const;               // one without a height can have one too
  double getSlant() const { return m_slant; }  // radians
  bool isBold() const { return m_fonts.bold; }
  bool isItalic() const { return m_fonts.italic; }
  bool isUnderlined() const { return m_underlined; }
  bool isOverlined() const { return m_overlined; }
  bool isVertical() const { return m_vertical; }
  void setVertical(bool vertical) { m_vertical = vertical; }
  bool isBackwards() const { return m_backwards; }
  bool isUpsideDown() const { return m_upsideDown; }

  [[nodiscard]] Status readFromDgn(const DgnTextStyle& style);
  [[nodiscard]] Status writeToDgn(DgnFile& file);

  // A record with a name and nothing else; fillDwgStyle does the rest once it is in the drawing.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  [[nodiscard]] Status fillDwgStyle(KyDbObjectId id) const;
  [[nodiscard]] Status toGiTextStyle(KyGiTextStyle& style) const;

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status fromGiTextStyle(const KyGiTextStyle& style);

 private:
  template <class Visit>
  void properties(Visit visit);

  MsDgnFonts m_fonts;
  std::uint32_t m_styleNumber = 0;
  double m_height = 0.0;
  double m_width = 0.0;
  double m_slant = 0.0;
  bool m_underlined = false;
  bool m_overlined = false;
  bool m_vertical = false;
  bool m_backwards = false;
  bool m_upsideDown = false;
  // What a drawing has no word for.
  std::array<double, 3> m_carriedDoubles{};
  std::array<std::uint32_t, 13> m_carriedNumbers{};
  std::array<bool, 8> m_carriedFlags{};
};

class MsTextStyles final : public MsEntryTable<MsTextStyle> {
 public:
  // -> the entry that has the name now: the new one, or one that was there. Null when its id is taken.
  MsTextStyle* addStyle(std::unique_ptr<MsTextStyle> style);

  MsTextStyle* findByElementId(std::uint64_t dgnId) const;
  MsTextStyle* findByStyleNumber(std::uint32_t number) const;
  // As its font or its big font.
  MsTextStyle* findByFontAndBold(const KyString& fontName, bool isBold, bool isItalic);

 private:
  friend class MsTextStyleHeader;

  std::uint32_t m_highestNumber = 0;
  std::unordered_map<std::uint64_t, MsTextStyle*> m_byElementId;
  std::unordered_map<std::uint32_t, MsTextStyle*> m_byNumber;
  // Upright and italic, plain and bold; the first by name.
  std::array<std::array<std::unordered_map<std::uint32_t, MsTextStyle*>, 2>, 2> m_byFont;
};

class MsTextStyleHeader final : public MsTableHeader {
 public:
  MsTextStyleHeader() : MsTableHeader(dgntype::kTableHeader, dgntable::kTextStyles) { m_table.bind(nullptr, this); }

  MsTextStyles& getTable() { return m_table; }
  [[nodiscard]] Status setContext(MsDatabase& file) override;
  [[nodiscard]] Status loadAll(DgnFile& file);
  [[nodiscard]] Status saveAll(DgnFile& file);

 private:
  MsTextStyles m_table;
};

// Both through the font table of the current file.
[[nodiscard]] Status applyDgnFontsToGiTextStyle(KyGiTextStyle& style, const MsDgnFonts& fonts, bool isVertical);
[[nodiscard]] Status giTextStyleToDgnFonts(const KyGiTextStyle& style, MsDgnFonts& fonts);
