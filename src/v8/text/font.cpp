/*
 * Keeps the fonts of a design file in one table and translates between the font names of a
 * drawing, the numbers of that table and the numbers of a DgnFile. Loading turns the used fonts
 * that can be read into entries; resolveFontName later finds an entry by name or creates one. New
 * entries pass through addFont, which needs a bound database and fills the maps that the searches
 * share. On export a table number is exchanged for the file's own by way of the font's name, and
 * the font is written first where the two sides disagree.
 */
#include "v8/text/font.h"

#include "core/session/first_failure.h"
#include "platform/dgn/tables/fonts.h"
#include "platform/system/code_pages.h"
#include "util/maps.h"
#include "v8/file/database.h"

namespace {

// The ranges of font numbers begin at these.
constexpr std::uint32_t kWithoutFile = 300, kShapeFonts = 512, kTrueTypeFonts = 1024, kOtherFonts = 2000;
// Behind the well-known fonts of their range.
constexpr std::uint32_t kFreeShapeFonts = 611, kFreeTrueTypeFonts = 1290;
// Unknown numbers below this get a placeholder entry when findOrCreateByNumber is asked for them.
constexpr std::uint32_t kPlaceholders = 256;

// The dot counts.
constexpr std::size_t kExtensionLength = 4;

KyString withoutExtension(const KyString& name) {
  const std::size_t dot = name.view().rfind(L'.');
  // The dot must be fourth from the end with no blank behind it: romans.shx loses its ending,
  // while Modern No. 20, whose dot is also fourth from the end, stays whole.
  const bool hasOne =
      dot != KyString::npos && dot > 0 && dot + kExtensionLength == name.length() && name[dot + 1] != L' ';
  return hasOne ? name.left(dot) : name;
}

// "dgn" and the number.
std::optional<std::uint32_t> numberInName(const KyString& name) {
  // The start is capped at the length because substr throws beyond the end. Three characters are
  // read and the rest is ignored, so dgn042.shx gives 42 too.
  const std::wstring_view digits = name.view().substr(std::min<std::size_t>(name.length(), 3), 3);
  if (digits.size() < 3 || !name.left(3).equalsNoCase(L"dgn")) return std::nullopt;
  if (digits.find_first_not_of(L"0123456789") != std::wstring_view::npos) return std::nullopt;
  return static_cast<std::uint32_t>(leadingInteger(digits));
}

const MsKnownFont* findKnownFont(const KyString& name, bool isShapeFile) {
  for (const MsKnownFont& row : knownFontTable()) {
    // A shape file is compared with its extension, in any letter case and only against rows below
    // 1024, so ROMANS.SHX finds 574. Other names must equal one of the row's two names.
    if (isShapeFile ? row.number < kTrueTypeFonts && name.equalsNoCase(row.name)
                    : name == row.name || name == row.secondName) {
      return &row;
    }
  }
  return nullptr;
}

}  // namespace

std::wstring_view MsFont::getFontFileExtension() const {
  // 300 to 511 have no extension and 1024 to 1999 have .ttf. The rest have .shx, even from 2000
  // on, where only m_kind can mark a typeface.
  if (m_number >= kWithoutFile && m_number < kShapeFonts) return {};
  return m_number >= kTrueTypeFonts && m_number < kOtherFonts ? L".ttf" : L".shx";
}

KyString MsFont::getAnyName() const {
  const KyString& name = getName().isEmpty() ? getDwgFontName() : getName();
  const std::wstring_view extension = getFontFileExtension();
  // The name must be longer than the extension, so that something is left after the cut.
  const bool hasOwn = !extension.empty() && name.length() > extension.size() &&
                      name.right(extension.size()).equalsNoCase(KyString(extension));
  return hasOwn ? name.left(name.length() - extension.size()) : name;
}

Status MsFont::readFromDgn(const DgnFont& font, DgnFile& file) {
  DgnFontNumMap* numbers = DgnFontManager::GetDgnFontMapP(file);
  if (!numbers) return Status::NoVertexIterator;
  m_codePage = static_cast<std::uint16_t>(font.GetCodePage());
  setName(font.GetName());
  numbers->GetFontNumber(m_number, font, false);
  return Status::Ok;
}

Status MsFont::writeToDgn(DgnFile& file) const {
  DgnFontNumMap* numbers = DgnFontManager::GetDgnFontMapP(file);
  if (!numbers) return Status::NoVertexIterator;
  const DgnFont* font = DgnFontManager::FindSystemFont(getName());
  // A name that the system does not know is written as the default TrueType font.
  if (!font) font = &DgnFontManager::GetDefaultTrueTypeFont();
  std::uint32_t number;  // the file has numbers of its own
  if (numbers->GetFontNumber(number, *font, getKind() == Kind::Unknown)) return Status::Ok;
  // Only its number says whether a font is a TrueType face, and the library goes by the names of some.
  const bool isFace = getKind() == Kind::Typeface;
  // The search starts at the font's own number, except for a typeface outside the TrueType range:
  // 2003 would read as a shape font in the file, so that one starts at 1290.
  for (number = isFace && !isTrueType() ? kFreeTrueTypeFonts : m_number;; ++number) {
    if (isFace ? number == kOtherFonts : number == kTrueTypeFonts) break;  // that range is full
    if (!numbers->GetFontP(number)) return numbers->AddFont(number, *font), Status::Ok;
  }
  numbers->GetFontNumber(number, *font, true);
  return Status::Ok;
}

bool MsFonts::resolveFontName(const KyString& name, std::uint32_t& number, bool create) {
  if (name.isEmpty()) return false;
  const KyString baseName = withoutExtension(name);
  // The first test makes sure that an ending was really cut off; the bare name .shx is no shape
  // file.
  const bool isShapeFile = baseName != name && name.right(kExtensionLength).equalsNoCase(L".shx");
  const MsFont* font = isShapeFile ? findValue(m_shapeFonts, name).value_or(nullptr)
                                   : findValue(m_byAnyName, baseName).value_or(nullptr);
  if (font && !isShapeFile && font->getKind() == MsFont::Kind::ShapeFile) font = nullptr;  // only its name is the same
  // An entry goes before the number in the name: dgn042 gives 42 only when no font was found, and
  // no entry is made for it.
  if (const auto ofName = font ? std::nullopt : numberInName(name)) {
    number = *ofName;
    return true;
  }
  if (!font && create) font = createFont(name, baseName, isShapeFile);
  // On failure the caller's number stays untouched.
  if (font) number = font->getFontNumber();
  return font != nullptr;
}

MsFont* MsFonts::createFont(const KyString& name, const KyString& baseName, bool isShapeFile) {
  auto font = std::make_unique<MsFont>();
  if (const MsKnownFont* known = findKnownFont(name, isShapeFile)) {
    font->setName(withoutExtension(known->name));
    font->setDwgFontName(known->secondName);
    font->setCodePage(known->codePage);
    // A file gives its own numbers to the fonts that it brings along.
    const std::uint32_t otherwise = known->number < kTrueTypeFonts ? kFreeShapeFonts : kFreeTrueTypeFonts;
    // If 1025 is already taken, Arial gets the first free number from 1290 on.
    font->setFontNumber(findByNumber(known->number) ? findFreeNumber(otherwise) : known->number);
  } else {
    font->setName(baseName);
    // Numbers from 2000 on do not show a typeface, so the kind has to be set.
    font->setKind(MsFont::Kind::Typeface);
    font->setFontNumber(findFreeNumber(isShapeFile ? kFreeShapeFonts : kOtherFonts));
  }
  // Comes after both branches because it must replace the Typeface set for an unknown name.
  if (isShapeFile) font->setKind(MsFont::Kind::ShapeFile);
  const MsFont* present = findByName(font->getName());
  const bool isOther = present && present->getKind() != MsFont::Kind::Unknown && present->getKind() != font->getKind();
  // addFont returns the present entry when names are equal. With a typeface simplex in the table,
  // simplex.shx therefore keeps its ending; an entry of Unknown kind is shared instead.
  if (isOther) font->setName(font->getName() + (isShapeFile ? L".shx" : L".ttf"));
  MsFont* entry = addFont(std::move(font));
  if (entry && isShapeFile) m_shapeFonts.emplace(name, entry);
  // Assignment replaces a shape font that index put under this name. With emplace it would stay,
  // and resolveFontName would set it aside and come back here for each text.
  if (entry && !isShapeFile) m_byAnyName[baseName] = entry;
  return entry;
}

std::uint32_t MsFonts::findFreeNumber(std::uint32_t first) {
  // A reference into the map, so the next search from this start goes on where this one stopped.
  // The number is not reserved until addFont indexes a font with it.
  std::uint32_t& number = m_searchedUpTo.try_emplace(first, first).first->second;
  while (findByNumber(number)) {
    // From 1023 the search jumps over the TrueType numbers to 2000.
    if (++number == kTrueTypeFonts) number = kOtherFonts;
  }
  return number;
}

MsFont* MsFonts::findByNumber(std::uint32_t number) const { return findValue(m_byNumber, number).value_or(nullptr); }

MsFont* MsFonts::findOrCreateByNumber(std::uint32_t number) {
  if (MsFont* font = findByNumber(number); font || number >= kPlaceholders) return font;
  auto font = std::make_unique<MsFont>();
  // 7 becomes dgn007, which numberInName turns back into 7.
  font->setName(KyString().format(L"dgn%03d", number));
  font->setFontNumber(number);
  font->setCodePage(hostSystemCodePage());
  return addFont(std::move(font));
}

MsFont* MsFonts::addFont(std::unique_ptr<MsFont> font) {
  if (MsFont* present = findByName(font->getName())) return present;
  // The maps hold plain pointers, so a font is indexed only once the table has taken it over.
  MsFont* entry = getDatabase() ? take(std::move(font)) : nullptr;
  if (!entry) return nullptr;
  getDatabase()->registerElement(*entry);
  index(*entry);
  return entry;
}

void MsFonts::index(MsFont& font) {
  // The number must be final by now, as setFontNumber does not update this map.
  m_byNumber.emplace(font.getFontNumber(), &font);
  for (const KyString& name : {font.getName(), font.getDwgFontName()}) {
    if (name.isEmpty()) continue;
    m_byAnyName.emplace(name, &font);
    if (font.getFontNumber() < kTrueTypeFonts) m_shapeFonts.emplace(name, &font);
  }
}

// The numbers that an export gives out are not those of the file, so the name decides wherever there is one.
const DgnFont* MsFonts::findDgnFont(std::uint32_t number) {
  DgnFontNumMap* numbers = DgnFontManager::GetDgnFontMapP(*getDatabase()->getDgnFile());
  const DgnFont* mapped = numbers ? numbers->GetFontP(number) : nullptr;
  // A placeholder is made only for a number that the file's map lacks.
  const MsFont* font = mapped ? findByNumber(number) : findOrCreateByNumber(number);
  if (!font || (mapped && font->getName() == mapped->GetName())) return mapped;
  // Must come before getNumberInFile asks the map, or the font might have no number there.
  if (failed(font->writeToDgn(*getDatabase()->getDgnFile()))) return nullptr;
  return DgnFontManager::FindSystemFont(font->getName());
}

std::uint32_t MsFonts::getNumberInFile(std::uint32_t number) {
  const DgnFont* font = getDatabase()->getDgnFile() ? findDgnFont(number) : nullptr;
  DgnFontNumMap* numbers = font ? DgnFontManager::GetDgnFontMapP(*getDatabase()->getDgnFile()) : nullptr;
  std::uint32_t inFile = 0;
  // Without a file, a font or a number in the map, the table's own number is returned.
  return numbers && numbers->GetFontNumber(inFile, *font, false) ? inFile : number;
}

KyString MsFonts::fontToFaceName(const KyString& name, bool& isBold) {
  for (const MsFaceName& row : faceNameTable()) {
    if (name.equalsNoCase(row.fullName)) return isBold = row.isBold, row.faceName;
  }
  return name;
}

KyString MsFonts::faceToFontName(const KyString& name, bool isBold) {
  for (const MsFaceName& row : faceNameTable()) {
    // The bold row is skipped for plain letters: SansSerif stays as it is, but with isBold it
    // becomes SansSerif Bold.
    if (name.equalsNoCase(row.faceName) && (isBold || !row.isBold)) return row.fullName;
  }
  return name;
}

Status MsFontHeader::setContext(MsDatabase& file) {
  // The constructor bound no database, and without one addFont takes nothing new.
  m_table.bind(&file, this);
  return Status::Ok;
}

Status MsFontHeader::loadFonts(DgnFile& file) {
  DgnFontNumMap* numbers = DgnFontManager::GetDgnFontMapP(file);
  if (!numbers) return Status::NoVertexIterator;
  for (const DgnFont* used : numbers->CreateUsedFontList()) {
    auto font = std::make_unique<MsFont>();
    // A font that cannot be read is passed over and loading goes on; of two with one name the
    // first stays.
    if (used && succeeded(font->readFromDgn(*used, file))) m_table.addFont(std::move(font));
  }
  return Status::Ok;
}

Status MsFontHeader::saveFonts(DgnFile& file) const {
  FirstFailure written;  // the texts of a font that is refused are written without it
  for (const auto& [name, font] : m_table.entriesByName()) {
    written.add(static_cast<const MsFont*>(font)->writeToDgn(file));
  }
  return written.status();
}

bool findDgnFontNumber(DgnFile& file, const DgnFont& font, std::uint32_t& number) {
  DgnFontNumMap* numbers = DgnFontManager::GetDgnFontMapP(file);
  std::uint32_t found = 0;
  if (!numbers || !numbers->GetFontNumber(found, font, false)) return false;
  // A 0 is looked up by name, so ENGINEERING becomes 3; STANDARD and unknown names end at 0.
  number = found ? found : getDgnFontNumberByName(font.GetName());
  return true;
}
