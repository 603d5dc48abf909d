// Line styles and fonts of the design file, and the linetypes and text styles that they become.
#include "core/session/trans_context.h"
#include "core/values/line_style_bridge.h"
#include "core/values/standard_linetypes.h"
#include "platform/host/database/db_database.h"
#include "v7/file/database.h"

namespace {

// Serves for the text style's name and, with ".shx" added, for its font file: font 3 gives
// "dgn003" and "dgn003.shx".
KyString fontName(std::uint32_t font) { return KyString().format(L"dgn%03d", static_cast<int>(font)); }
// The lowest bit holds the direction, so each font has two keys: font 3 has 6 for horizontal and 7
// for vertical text.
std::uint32_t textStyleKey(std::uint32_t font, bool vertical) { return font << 1 | (vertical ? 1 : 0); }

}  // namespace

bool MsV7Database::getLineStyleName(std::uint32_t number, KyString& name) const {
  const auto listed = m_nameMapOfKey.find(number);
  // Once an element of the file lists the number, its answer is final. Only numbers that no
  // element lists are looked up by way of the file's path.
  if (listed != m_nameMapOfKey.end()) return listed->second->findName(number, name);
  return succeeded(lsTransGetLSNameById(m_path, number, name));
}

void MsV7Database::collectUsedLineStyles(std::vector<std::uint32_t>& numbers) const {
  const std::vector<std::uint32_t> used = m_lineStyles.numbers();
  numbers.insert(numbers.end(), used.begin(), used.end());
}

void MsV7Database::getLineStyleNames(std::vector<KyString>& names) const {
  for (std::uint32_t number : m_lineStyles.numbers()) {
    KyString name;
    if (getLineStyleName(number, name) && !name.isEmpty()) {
      names.push_back(name);
    } else if (number < kStandardLineStyles) {
      names.push_back(std::to_wstring(number));
    }
  }
}

std::vector<KyString> MsV7Database::getLineStylesToMap() const {
  std::vector<KyString> names{L"0"};
  for (std::uint32_t number : m_lineStyles.numbers()) {
    KyString name = std::to_wstring(number);
    // Standard styles keep their digits here even if a name could be found, unlike in
    // getLineStyleNames. For others the lookup replaces the digits, and a failed one drops the
    // style.
    if (number < kStandardLineStyles || getLineStyleName(number, name)) names.push_back(name);
  }
  return names;
}

bool MsV7Database::findTextStyleForFont(std::uint32_t font, bool vertical, KyDbObjectId& style) const {
  const auto found = m_state->textStyles.find(textStyleKey(font, vertical));
  if (found == m_state->textStyles.end()) return false;
  style = found->second;
  return true;
}

// Looks in the translation state first, then in the drawing's table, and creates a record only if
// neither has a style that fits. Whatever is found or made is remembered, so the next call for
// this font and direction ends at the first line.
Status MsV7Database::createTextStyleForFont(std::uint32_t font, bool vertical, KyDbObjectId& style) {
  if (findTextStyleForFont(font, vertical, style)) return Status::Ok;
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::Busy;
  KyDbOpened<KyDbTextStyleTable> table(drawing->symbolTableId(SymbolTable::TextStyle), OpenMode::Write);
  if (!table) return table.status();
  KyString name = makeTextStyleName(fontName(font), NameSide::Host);
  if (succeeded(table->getAt(name, style))) {
    const KyDbOpened<KyDbTextStyleTableRecord> existing(style, OpenMode::Read);
    // The name does not tell the direction, so a style of that name is reused only if its
    // direction agrees.
    if (existing && existing->isVertical() == vertical) {
      m_state->textStyles[textStyleKey(font, vertical)] = style;
      return Status::Ok;
    }
    name = makeTextStyleName(fontName(font), NameSide::Host);
  }
  auto record = std::make_unique<KyDbTextStyleTableRecord>();
  if (Status status = record->setName(name); failed(status)) return status;
  record->setFileName(fontName(font) + L".shx");
  record->setIsVertical(vertical);
  const KyDbOpened<KyDbTextStyleTableRecord> added = table->add(std::move(record));
  if (!added) return added.status();
  // The record now belongs to the table, so its id is taken from the opened entry that add
  // returned.
  style = m_state->textStyles[textStyleKey(font, vertical)] = added->objectId();
  return Status::Ok;
}
