// The fonts of a design file. It names them by number, a drawing by font file or typeface; the range of the number
// tells which of the two a name is.
#pragma once

#include <unordered_map>

#include "v8/tables/entry_table.h"
#include "v8/text/font_names.h"

class DgnFile;
class DgnFont;

class MsFont final : public MsTableEntry {  // its name has no extension
 public:
  MsFont() : MsTableEntry(dgntype::kTableEntry, dgntable::kFonts) {}

  std::uint32_t getFontNumber() const { return m_number; }
  void setFontNumber(std::uint32_t number) { m_number = number; }
  const KyString& getDwgFontName() const { return getDwgName(); }  // a second name; most fonts have none
  void setDwgFontName(const KyString& name) { setDwgName(name); }
  KyString getAnyName() const;  // without the extension that tells it from a font of another kind
  void setCodePage(std::uint16_t codePage) { m_codePage = codePage; }
  std::uint16_t getCharset() const { return codePageToCharset(m_codePage); }
  std::wstring_view getFontFileExtension() const;  // ".shx", ".ttf" or none
  bool isTrueType() const { return getFontFileExtension() == L".ttf"; }
  // What it is in the drawing, whatever its number says.
  enum class Kind : std::uint8_t { Unknown, ShapeFile, Typeface };
  Kind getKind() const { return isTrueType() ? Kind::Typeface : m_kind; }
  void setKind(Kind kind) { m_kind = kind; }

  [[nodiscard]] Status readFromDgn(const DgnFont& font, DgnFile& file);
  [[nodiscard]] Status writeToDgn(DgnFile& file) const;

 private:
  std::uint32_t m_number = 0;
  std::uint16_t m_codePage = kWesternCodePage;
  Kind m_kind = Kind::Unknown;
};

class MsFonts final : public MsEntryTable<MsFont> {
 public:
  // The name is a font file, with or without its extension, a typeface, or "dgn" and the number itself.
  bool resolveFontName(const KyString& name, std::uint32_t& number, bool create = true);
  MsFont* findOrCreateByNumber(std::uint32_t number);  // creates those below 256; null for other unknown ones
  // -> the entry that has the name now: the new one, or one that was there. Null when its id is taken.
  MsFont* addFont(std::unique_ptr<MsFont> font);

  const DgnFont* findDgnFont(std::uint32_t number);     // the library's, for a number of this table; null for none
  std::uint32_t getNumberInFile(std::uint32_t number);  // of an export, for a number of this table

  static KyString fontToFaceName(const KyString& name, bool& isBold);  // the flag stays for a name without a face
  static KyString faceToFontName(const KyString& name, bool isBold);   // a bold face only for bold letters

 private:
  MsFont* findByNumber(std::uint32_t number) const;
  std::uint32_t findFreeNumber(std::uint32_t first);
  MsFont* createFont(const KyString& name, const KyString& baseName, bool isShapeFile);
  void index(MsFont& font);

  // Of several fonts with one key the first counts.
  std::unordered_map<std::uint32_t, MsFont*> m_byNumber;
  std::unordered_map<KyString, MsFont*> m_byAnyName;
  std::unordered_map<KyString, MsFont*, KyStringNoCaseHash, KyStringNoCaseEqual> m_shapeFonts;
  std::unordered_map<std::uint32_t, std::uint32_t> m_searchedUpTo;  // by the number that a search starts at
};

class MsFontHeader final : public MsTableHeader {
 public:
  MsFontHeader() : MsTableHeader(dgntype::kTableHeader, dgntable::kFonts) { m_table.bind(nullptr, this); }

  MsFonts& getTable() { return m_table; }
  [[nodiscard]] Status setContext(MsDatabase& file) override;
  [[nodiscard]] Status loadFonts(DgnFile& file);
  [[nodiscard]] Status saveFonts(DgnFile& file) const;

 private:
  MsFonts m_table;
};

// The file's number for a font of the library; for one that is built in, the number that its name stands for.
bool findDgnFontNumber(DgnFile& file, const DgnFont& font, std::uint32_t& number);
