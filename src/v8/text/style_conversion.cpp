/*
 * Finds or makes the drawing's style for an imported text, and reads a drawing's style back for an
 * exported one. On import a style is looked for by the entry's id, then among those derived
 * earlier for the same look, then in the file by name, and only then is one added. What was found
 * is kept in the conversion data of the current file, so later texts share it. On export the entry
 * behind a style is preferred to the style's own values, since it also holds what the drawing
 * can't express.
 */
#include "v8/text/style_conversion.h"

#include "common/drawing/symbol_tables.h"
#include "core/session/trans_context.h"
#include "core/values/names.h"
#include "platform/dgn/tables/text_style.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"
#include "text/text_styles.h"
#include "util/maps.h"
#include "v8/file/database.h"
#include "v8/text/font.h"

namespace {

// What texts without a style were given, by font number and direction: it spares each of them the keys below.
struct StylesOfFonts {
  std::unordered_map<std::uint32_t, KyDbObjectId> horizontal, vertical;
};

// By what the entries look like.
class DerivedTextStyles {
 public:
  // Both methods lower the case of the key, so names that differ only in case share a style.
  void setDerivedTextStyleId(const KyString& key, KyDbObjectId style) { m_styles[toLowerCase(key)] = style; }
  bool findDerivedTextStyleId(const KyString& key, KyDbObjectId& style) const {
    return lookUp(m_styles, toLowerCase(key), style);
  }

 private:
  std::unordered_map<KyString, KyDbObjectId> m_styles;
};

// The digits stand for backwards, upside down and vertical, in this order. Arial Bold that is only
// vertical gives Arial Boldxxx001.
KyString derivedStyleKey(const KyString& name, const MsTextStyle& entry) {
  return KyString().format(L"%sxxx%d%d%d", name.c_str(), entry.isBackwards(), entry.isUpsideDown(), entry.isVertical());
}

// The one of that name that the file brings, where it looks alike: a trip through a drawing has left it there.
bool findStyleOfFile(const MsTextStyle& entry, const KyString& name, const MsDatabase& file, KyDbObjectId& style) {
  const MsTextStyles* table = file.getTextStyleHeader();
  const auto* own = table ? static_cast<const MsTextStyle*>(table->findEntry(name)) : nullptr;
  // The looks are compared first, and the last condition fills in the id. An entry that looks
  // alike but has no style in the drawing does not count.
  return own && own->getFontNumber() == entry.getFontNumber() && own->isBold() == entry.isBold() &&
         own->isItalic() == entry.isItalic() && own->isVertical() == entry.isVertical() &&
         own->isBackwards() == entry.isBackwards() && own->isUpsideDown() == entry.isUpsideDown() &&
         file.findDwgIdForElement(own->getElementId(), style);
}

Status addDwgTextStyle(MsTextStyle& entry, const KyString& name, MsDatabase& file, KyDbObjectId& style) {
  KyDbOpened<KyDbTextStyleTable> table(currentDwgDatabase()->symbolTableId(SymbolTable::TextStyle), OpenMode::Write);
  if (!table) return table.status();
  // This entry carries nothing but the name and serves to make the record. The looks come from the
  // real entry, once the record is in the table.
  MsTextStyle named;
  named.setName(name);
  std::unique_ptr<KyDbObject> made;
  if (Status status = named.toDwgEntity(made); failed(status)) return status;
  KyDbOpened<KyDbTextStyleTableRecord> record = table->add(takeAs<KyDbTextStyleTableRecord>(std::move(made)));
  if (!record) return record.status();
  if (Status status = entry.finishDwgObject(*record); failed(status)) return status;
  style = record->objectId();
  // The id is registered under the name that the record has after it was added, in lower case.
  file.setDwgTextStyleIdForName(record->name().toLower(), style);
  // The record is closed first, as the next call works on the style by its id.
  record.close();
  (void)entry.fillDwgStyle(style);  // plain letters are better than none
  return Status::Ok;
}

void readDgnStyle(const MsTextStyle& style, MsDwgStyleRecord& record) {
  // The cast assigns only the fonts that the record inherits. The other values are set one by one,
  // so a new field of the record needs a line here.
  static_cast<MsDgnFonts&>(record) = style.getFonts();
  record.dgnStyle = &style;
  record.slant = style.getSlant();
  record.widthFactor = style.getWidthFactor();
  record.vertical = style.isVertical();
  record.overline = style.isOverlined();
  record.underline = style.isUnderlined();
  record.backwards = style.isBackwards();
  record.upsideDown = style.isUpsideDown();
}

}  // namespace

// Ok does not mean that there is a style: with create off, the id may come back null. Entries that
// agree in font name, boldness, italics and the three directions end up with the same style.
Status deriveDwgTextStyle(MsTextStyle& entry, KyDbObjectId& style, bool create) {
  style = {};
  MsDatabase* file = currentV8Database();
  if (!file || !currentDwgDatabase()) return Status::InvalidInput;
  // An entry with id 0 does not stand in the file, as with those made up for a font alone, and
  // goes on to the search by looks.
  if (entry.getElementId() != 0 && file->findDwgIdForElement(entry.getElementId(), style)) return Status::Ok;
  MsFonts* fonts = file->getFontHeader();
  if (!fonts) return Status::InvalidInput;

  const MsFont* font = fonts->findOrCreateByNumber(entry.getFontNumber());
  KyString fontName = font && !font->getAnyName().isEmpty() ? font->getAnyName() : KyString(L"txt");
  if (entry.isBold()) fontName += L" Bold";
  if (entry.isItalic()) fontName += L" Italic";
  auto& derived = file->conversionData<DerivedTextStyles>();
  if (derived.findDerivedTextStyleId(derivedStyleKey(fontName, entry), style)) return Status::Ok;
  // A bold Arial gets the name StyleArial Bold, and is remembered under StyleArial Boldxxx000.
  const KyString name = L"Style" + fontName;
  const KyString key = derivedStyleKey(name, entry);
  if (derived.findDerivedTextStyleId(key, style) || !create) return Status::Ok;
  // A style that the file already brings is used as it is, and a new one is added only without it.
  // Either way it is remembered, so the comparison is made once for each look.
  const bool isInFile = findStyleOfFile(entry, name, *file, style);
  if (Status status = isInFile ? Status::Ok : addDwgTextStyle(entry, name, *file, style); failed(status)) return status;
  derived.setDerivedTextStyleId(key, style);
  return Status::Ok;
}

Status findOrCreateDwgTextStyle(KyDbObjectId& style, std::uint64_t entryId, std::uint32_t font, bool isVertical) {
  style = {};
  MsDatabase* file = currentV8Database();
  if (!file) return entryId ? Status::Ok : Status::InvalidInput;
  if (entryId != 0) {
    if (!file->getTextStyleHeader()) return Status::OutOfMemory;
    // An id that finds no entry is no error, and the text goes on to the style of its font.
    if (MsTextStyle* entry = file->getTextStyleHeader()->findByEntryId(entryId))
      return deriveDwgTextStyle(*entry, style);
  }
  StylesOfFonts& styles = file->conversionData<StylesOfFonts>();
  // The reference leads into the table itself, so the call below fills the entry directly. A null
  // id there means that no style has been found or made yet for this font and direction.
  KyDbObjectId& known = (isVertical ? styles.vertical : styles.horizontal)[font];
  if (known.isNull()) {
    MsTextStyle ofFont;
    ofFont.setFonts({.font = font});
    ofFont.setVertical(isVertical);
    if (Status status = deriveDwgTextStyle(ofFont, known); failed(status)) return status;
  }
  style = known;
  return Status::Ok;
}

Status findDwgTextStyleForText(KyDbObjectId& style, std::uint64_t dgnStyleId, std::uint32_t font, bool isVertical) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  if (!file->getTextStyleHeader()) return Status::MissingEntry;
  // An id that the file does not know becomes 0, and so leads to a style by font and direction.
  const MsTextStyle* entry = file->getTextStyleHeader()->findByElementId(dgnStyleId);
  return findOrCreateDwgTextStyle(style, entry ? entry->getElementId() : 0, font, isVertical);
}

Status readDwgTextStyle(KyDbObjectId style, MsDwgStyleRecord& record) {
  if (style.isNull()) return Status::Ok;
  MsDatabase* file = currentV8Database();
  const MsTextStyles* table = file ? file->getTextStyleHeader() : nullptr;
  // The id is read only after the lookup has succeeded. Without a table or an entry the style
  // itself is loaded from the drawing.
  if (std::uint64_t id; table && file->findElementIdForDwgId(style, id)) {
    if (const MsTextStyle* entry = table->findByEntryId(id)) return readDgnStyle(*entry, record), Status::Ok;
  }
  KyGiTextStyle loaded;
  if (Status status = loaded.fromKyDbTextStyle(style); failed(status)) return status;
  return readGiTextStyle(loaded, record);
}

// Backwards and upside down are left as the caller has them, and must be set by the caller if they
// matter. The entry is cleared, because the values no longer come from one.
Status readGiTextStyle(const KyGiTextStyle& style, MsDwgStyleRecord& record) {
  if (Status status = giTextStyleToDgnFonts(style, record); failed(status)) return status;
  record.dgnStyle = nullptr;
  record.slant = style.obliquingAngle();
  record.widthFactor = style.xScale();
  record.vertical = style.isVertical();
  record.overline = style.isOverlined();
  record.underline = style.isUnderlined();
  return Status::Ok;
}

Status getDgnTextParamsFromDwgStyle(KyDbObjectId textStyle, MsDwgStyleRecord& record) {
  return readDwgTextStyle(textStyle.isNull() ? findStandardDwgTextStyle() : textStyle, record);
}

std::shared_ptr<DgnTextStyle> findDgnTextStyle(const MsTextStyle* entry, DgnFile& file) {
  if (auto style = entry ? DgnTextStyle::GetByName(entry->getName(), file) : nullptr) return style;
  // The loop never gets past its first step: it takes the first style, or falls through when there
  // is none.
  for (const auto& first : TextStyleCollection(file)) return first;
  return nullptr;
}
