/*
 * Carries text styles between the design file, a table in memory and the drawing.
 * MsTextStyleHeader loads the stored styles into MsTextStyles, which indexes them by number,
 * element id and font, and writes them back when saving. Towards a drawing a style first becomes a
 * named record and is given its look later; from a drawing it is read through KyGiTextStyle. Fonts
 * are held as numbers of the current file's font table, so conversions need a current database.
 */
#include "v8/text/text_style.h"

#include "core/session/first_failure.h"
#include "core/values/text_helpers.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/tables/text_style.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/runtime/gi.h"
#include "util/maps.h"
#include "v8/file/database.h"
#include "v8/text/font.h"
#include "v8/text/text_params.h"

namespace {

using enum TextStyleProperty;
// The numbers of the properties that are only carried.
constexpr int kCarriedDoubles[] = {30, 24, 29};
constexpr int kCarriedNumbers[] = {36, 39, 1, 15, 16, 17, 18, 20, 25, 21, 26, 22, 27};
constexpr int kCarriedFlags[] = {2, 43, 38, 31, 12, 13, 23, 28};

constexpr std::size_t kLongestName = 128;
constexpr int kMostNameAttempts = 1024;
constexpr double kLeastWidthFactor = 0.01, kMostWidthFactor = 100.0;  // the drawing's limits
constexpr int kSymbolCharset = 2;
constexpr const wchar_t* kPlainFontFile = L"txt.shx";

MsFonts* currentFonts() {
  MsDatabase* file = currentV8Database();
  return file ? file->getFontHeader() : nullptr;
}

std::uint32_t resolveFont(MsFonts& table, const KyString& name) {
  // 0 stands for no font throughout, so a name that cannot be resolved ends up the same as none.
  std::uint32_t number = 0;
  return table.resolveFontName(name, number) ? number : 0;
}

std::uint32_t readFont(const DgnTextStyle& style, TextStyleProperty property) {
  const DgnFont* font = style.GetFont(property);
  std::uint32_t number = 0;
  if (!font) return 0;
  style.GetFile()->GetDgnFontMapP()->GetFontNumber(number, *font, true);
  // Only the main font is looked up again by name when the map gives 0; a big font stays at 0,
  // which means the style has none.
  return number == 0 && property == Font ? getDgnFontNumberByName(font->GetName()) : number;
}

// The type of the member picks the overload and with it the getter, so changing a member's type
// also changes how its property is read.
struct PropertyReader {
  const DgnTextStyle& style;
  void operator()(TextStyleProperty property, bool& field) const { field = style.GetBool(property); }
  void operator()(TextStyleProperty property, std::uint32_t& field) const { field = style.GetUInt32(property); }
  void operator()(TextStyleProperty property, double& field) const {
    // Infinite and NaN values become 0, so they do not get into the width factor or the lengths.
    field = std::isfinite(style.GetDouble(property)) ? style.GetDouble(property) : 0.0;
  }
};

struct PropertyWriter {  // of what differs from a new style's
  DgnTextStyle& style;
  void operator()(TextStyleProperty property, std::uint32_t field) const {
    if (field != style.GetUInt32(property)) style.SetUInt32(property, field);
  }
  void operator()(TextStyleProperty property, bool field) const {
    if (field != style.GetBool(property)) style.SetBool(property, field);
  }
  void operator()(TextStyleProperty property, double field) const {
    if (field != style.GetDouble(property)) style.SetDouble(property, field);
  }
};

}  // namespace

// ---- The file.

template <class Visit>
void MsTextStyle::properties(Visit visit) {
  // This one list serves both reading and writing. A property added here is handled in both
  // directions, with PropertyReader filling the members and PropertyWriter storing them.
  visit(Height, m_height);
  visit(Width, m_width);
  visit(Slant, m_slant);
  visit(Bold, m_fonts.bold);
  visit(Italic, m_fonts.italic);
  visit(Underline, m_underlined);
  visit(Overline, m_overlined);
  visit(Vertical, m_vertical);
  visit(Backwards, m_backwards);
  visit(UpsideDown, m_upsideDown);
  // The arrays' sizes drive these loops, so the lists of numbers must be at least as long. Slot i
  // belongs to number i in both directions; reordering a list means a different property for the
  // same slot.
  for (std::size_t i = 0; i < m_carriedDoubles.size(); ++i)
    visit(TextStyleProperty(kCarriedDoubles[i]), m_carriedDoubles[i]);
  for (std::size_t i = 0; i < m_carriedNumbers.size(); ++i)
    visit(TextStyleProperty(kCarriedNumbers[i]), m_carriedNumbers[i]);
  for (std::size_t i = 0; i < m_carriedFlags.size(); ++i) visit(TextStyleProperty(kCarriedFlags[i]), m_carriedFlags[i]);
}

Status MsTextStyle::readFromDgn(const DgnTextStyle& style) {
  setDgnElementId(style.GetID());
  setName(style.GetName());
  m_fonts.font = readFont(style, Font);
  m_fonts.bigFont = readFont(style, BigFont);
  properties(PropertyReader{style});
  return Status::Ok;
}

Status MsTextStyle::writeToDgn(DgnFile& file) {
  const std::shared_ptr<DgnTextStyle> style = DgnTextStyle::Create(getName(), file);
  if (!style) return Status::DgnLibraryFailed;
  MsFonts* fonts = currentFonts();
  if (!fonts) return Status::MissingObject;
  // A font that the table does not find leaves the new style with the one it was created with.
  if (const DgnFont* font = fonts->findDgnFont(m_fonts.font)) style->SetFont(Font, font);
  if (const DgnFont* font = m_fonts.bigFont ? fonts->findDgnFont(m_fonts.bigFont) : nullptr) {
    style->SetFont(BigFont, font);
  }
  properties(PropertyWriter{*style});
  // The style must be added before its id is read, as the id kept here is that of the stored
  // style.
  if (failed(style->Add())) return Status::DgnLibraryFailed;
  setDgnElementId(style->GetID());
  return Status::Ok;
}

// ---- To a drawing.

Status MsTextStyle::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  KyString name = getName();
  // Trailing blanks are cut only from names made wholly of ASCII letters; a name with any other
  // letter keeps them.
  if (std::ranges::all_of(name, [](wchar_t letter) { return letter < 0x80; })) trimBlanks(name, TrimSide::Trailing);
  auto record = std::make_unique<KyDbTextStyleTableRecord>();
  // Starting with InvalidInput lets the loop begin. The first attempt uses the style's own name,
  // and later ones use anonymous names for as long as the name is refused. An empty name skips the
  // first attempt, and any other failure ends the loop.
  Status status = Status::InvalidInput;
  for (int attempt = 0; attempt < kMostNameAttempts && status == Status::InvalidInput; ++attempt) {
    if (attempt > 0) name = file->nextAnonymousTextStyleName();
    if (!name.isEmpty()) status = record->setName(file->legalizeTextStyleName(name, NameSide::Host));
  }
  // The record has only its name so far; fillDwgStyle gives it fonts and sizes once it has an
  // object id.
  if (succeeded(status)) object = std::move(record);
  return status;
}

Status MsTextStyle::fillDwgStyle(KyDbObjectId id) const {
  // The id must already lead to a text style record, because toKyDbTextStyle writes into an
  // existing one.
  if (!kydbPeek<KyDbTextStyleTableRecord>(id)) return Status::MissingObject;
  KyGiTextStyle style;  // without a name: the record keeps its own
  if (Status status = toGiTextStyle(style); failed(status)) return status;
  return style.toKyDbTextStyle(id);
}

double MsTextStyle::getWidthFactor() const {
  // Recognises the tiny height that fromGiTextStyle stores for a style without one. With a factor
  // of 0.8 the height is 1e-10 and the width 8e-11, and their ratio gives 0.8 back. A height of
  // exactly 0 gives 1, which also avoids the division.
  const bool isTrace = m_height != 0.0 && std::abs(m_width) < kTiny;
  return std::abs(m_height) >= kTiny || isTrace ? std::abs(m_width / m_height) : 1.0;
}

Status MsTextStyle::toGiTextStyle(KyGiTextStyle& style) const {
  // A copy, so that dropping italic for the drawing does not alter the style itself.
  MsDgnFonts fonts = m_fonts;
  if (std::abs(m_slant) > kTiny) fonts.italic = false;  // letters with an angle of their own stand in the upright face
  if (Status status = applyDgnFontsToGiTextStyle(style, fonts, m_vertical); failed(status)) return status;
  const bool hasHeight = std::abs(m_height) >= kTiny;
  // A height of 0 leaves the size open to each text, and the trace of a height is written as 0 too
  // when it is below the tolerance.
  style.setTextSize(hasHeight ? convertLengthDgn2Dwg(std::abs(m_height)) : 0.0);
  // The clamp also catches a width of 0: with a height of 100 the factor is 0 and becomes 0.01.
  style.setXScale(std::clamp(getWidthFactor(), kLeastWidthFactor, kMostWidthFactor));
  style.setObliquingAngle(m_slant);
  style.setVertical(m_vertical);
  if (m_backwards && m_upsideDown) {
    style.setBackward(true);
    style.setUpsideDown(true);
  }
  style.setOverlined(m_overlined);
  style.setUnderlined(m_underlined);
  return Status::Ok;
}

Status applyDgnFontsToGiTextStyle(KyGiTextStyle& style, const MsDgnFonts& fonts, bool isVertical) {
  MsFonts* table = currentFonts();
  if (!table) return Status::MissingObject;
  const MsFont* font = table->findOrCreateByNumber(fonts.font);
  bool isBoldFace = false;
  // The weight can also be part of the font's name. fontToFaceName reports it through isBoldFace,
  // and it is joined with the style's own flag below.
  const KyString face = font ? MsFonts::fontToFaceName(font->getAnyName(), isBoldFace) : KyString();
  Status status;
  // The test for an empty face must come first: a font that was not found has an empty face, and
  // only a font that exists is asked for its type. A TrueType font in a vertical style is replaced
  // by the plain shape font.
  if (face.isEmpty() || (font->isTrueType() && isVertical)) {
    status = style.setFileName(kPlainFontFile);
  } else if (font->isTrueType()) {
    const int charset = face.equalsNoCase(L"CityBlueprint") ? kSymbolCharset : 0;
    status = style.setFont(face, fonts.bold || isBoldFace, fonts.italic, charset, 0, 0);
  } else {
    status = style.setFileName(face + font->getFontFileExtension());
  }
  const MsFont* big = fonts.bigFont ? table->findOrCreateByNumber(fonts.bigFont) : nullptr;
  // A missing or nameless big font is no failure; the status of the main font is returned as it
  // is.
  if (failed(status) || !big || big->getAnyName().isEmpty()) return status;
  return style.setBigFontFileName(big->isTrueType() ? big->getAnyName()
                                                    : big->getAnyName() + big->getFontFileExtension());
}

// ---- From a drawing.

Status MsTextStyle::fromDwgEntity(const KyDbObject* object, bool& handled) {
  // Stays false on every failure, and also when the style is read but ends up without a name.
  handled = false;
  if (!object) return Status::InvalidInput;
  if (!KyDbTextStyleTableRecord::cast(object)) return Status::MissingObject;
  KyGiTextStyle style;
  if (Status status = style.fromKyDbTextStyle(object->objectId()); failed(status)) return status;
  if (Status status = fromGiTextStyle(style); failed(status)) return status;
  handled = !getName().isEmpty();
  return Status::Ok;
}

Status MsTextStyle::fromGiTextStyle(const KyGiTextStyle& style) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  const KyString name = file->legalizeTextStyleName(
      style.styleName().isEmpty() ? file->nextAnonymousTextStyleName() : style.styleName(), NameSide::Dgn);
  setName(name.length() > kLongestName + 1 ? name.left(kLongestName) : name);
  // Fills both font numbers and sets bold and italic, so it must run before the slant adds to the
  // italic flag below.
  if (Status status = giTextStyleToDgnFonts(style, m_fonts); failed(status)) return status;
  m_height = convertLengthDwg2Dgn(style.textSize());
  constexpr double kTrace = 1e-10;  // still no height, but something that the width factor shows on
  // Must come before the width is computed: with a height of 0 the width would be 0 for any
  // factor, and the factor would be lost.
  if (m_height == 0.0 && style.xScale() != 1.0) m_height = kTrace;
  m_width = style.xScale() * m_height;
  m_slant = style.obliquingAngle();
  // toGiTextStyle takes the italic flag off again when there is a slant, so a leaning upright face
  // goes back to the drawing upright.
  m_fonts.italic |= m_slant != 0.0;  // only italic letters can lean
  m_vertical = style.isVertical();
  m_backwards = style.isBackward();
  m_upsideDown = style.isUpsideDown();
  m_overlined = style.isOverlined();
  m_underlined = style.isUnderlined();
  return Status::Ok;
}

Status giTextStyleToDgnFonts(const KyGiTextStyle& style, MsDgnFonts& fonts) {
  MsFonts* table = currentFonts();
  if (!table) return Status::MissingObject;
  KyString name;
  int charset, pitch, family;
  if (Status status = style.font(name, fonts.bold, fonts.italic, charset, pitch, family); failed(status)) return status;
  // An empty face name means that the style uses a shape file, so the file's name is taken
  // instead.
  if (name.isEmpty()) name = withShapeExtension(style.fileName());
  if (name.isEmpty() || name == L"txt") name = kPlainFontFile;
  fonts.font = resolveFont(*table, MsFonts::faceToFontName(name, fonts.bold));
  fonts.bigFont = resolveFont(*table, withShapeExtension(style.bigFontFileName()));
  return Status::Ok;
}

// ---- The table.

MsTextStyle* MsTextStyles::addStyle(std::unique_ptr<MsTextStyle> style) {
  // Names are unique here: a second style of the same name is dropped, and the caller gets the one
  // already present.
  if (MsTextStyle* present = findByName(style->getName())) return present;
  MsTextStyle* taken = getDatabase() ? take(std::move(style)) : nullptr;
  if (!taken) return nullptr;
  MsTextStyle& entry = *taken;
  // A style without a number gets the next free one: after a highest of 7 it becomes 8. The
  // highest is then raised for styles that bring their own number too.
  if (entry.getStyleNumber() == 0) entry.setStyleNumber(m_highestNumber + 1);
  m_highestNumber = std::max(m_highestNumber, entry.getStyleNumber());
  // emplace keeps the first entry of a key, so a later style with the same number or id does not
  // replace it.
  m_byNumber.emplace(entry.getStyleNumber(), &entry);
  m_byElementId.emplace(entry.getDgnElementId(), &entry);
  // Filed under both fonts, with the alphabetically first name winning, so that the result does
  // not depend on the order of loading. The keys are taken now; a later change of font, bold or
  // italic does not move the entry.
  for (std::uint32_t font : {entry.getFontNumber(), entry.getBigFontNumber()}) {
    MsTextStyle*& first = m_byFont[entry.isItalic()][entry.isBold()][font];
    if (!first || entry.getName() < first->getName()) first = &entry;
  }
  return &entry;
}

MsTextStyle* MsTextStyles::findByElementId(std::uint64_t dgnId) const {
  // Styles not yet written may be filed under id 0, so 0 is refused here and means no style.
  return dgnId == 0 ? nullptr : findValue(m_byElementId, dgnId).value_or(nullptr);
}

MsTextStyle* MsTextStyles::findByStyleNumber(std::uint32_t number) const {
  return findValue(m_byNumber, number).value_or(nullptr);
}

MsTextStyle* MsTextStyles::findByFontAndBold(const KyString& fontName, bool isBold, bool isItalic) {
  MsFonts* fonts = getDatabase() ? getDatabase()->getFontHeader() : nullptr;
  std::uint32_t number;
  if (!fonts || !fonts->resolveFontName(fontName, number)) return nullptr;
  // The index goes by italic first and then bold, the reverse of the parameters.
  return findValue(m_byFont[isItalic][isBold], number).value_or(nullptr);
}

Status MsTextStyleHeader::setContext(MsDatabase& file) {
  // addStyle refuses styles while the table has no database, so this must happen before loadAll.
  m_table.bind(&file, this);
  return Status::Ok;
}

// Styles go in one by one in the collection's order, so of two with the same name the first stays.
// Those added before a failure remain in the table.
Status MsTextStyleHeader::loadAll(DgnFile& file) {
  for (const auto& stored : TextStyleCollection(file)) {
    auto style = std::make_unique<MsTextStyle>();
    if (Status status = style->readFromDgn(*stored); failed(status)) return status;
    m_table.addStyle(std::move(style));
  }
  return Status::Ok;
}

Status MsTextStyleHeader::saveAll(DgnFile& file) {
  FirstFailure written;
  // One style that cannot be written does not keep the others from being saved; the failure is
  // returned at the end.
  for (const auto& [name, entry] : m_table.entriesByName()) {
    auto& style = static_cast<MsTextStyle&>(*entry);
    // Texts carry their whole look themselves, and do without a style that was not written.
    const Status status = style.writeToDgn(file);
    written.add(status);
    // A style that came from the drawing gets its element id only by being written, so it is filed
    // under the id here for findByElementId to find.
    if (succeeded(status)) m_table.m_byElementId.emplace(style.getDgnElementId(), &style);
  }
  return written.status();
}
