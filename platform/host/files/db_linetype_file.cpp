// Linetype definitions in text files: "*NAME,description", on the next line "A," and the dashes.
#include <charconv>

#include "platform/host/database/db_database.h"
#include "platform/system/code_pages.h"
#include "platform/system/files.h"

namespace {

// A line ends at the next break or at the end of the text, and the search goes on one character
// behind it. So a break at the very end adds no empty line: "a\nb\n" gives two.
std::vector<KyString> splitLines(const KyString& text) {
  std::vector<KyString> lines;
  for (std::size_t at = 0; at < text.length();) {
    const std::size_t end = std::min(text.find(L"\n", at), text.length());
    lines.push_back(text.mid(at, end - at).trimmed());
    at = end + 1;
  }
  return lines;
}

// What stands between commas, but for those in brackets.
std::vector<KyString> splitFields(const KyString& line) {
  std::vector<KyString> fields(1);
  bool isInBrackets = false;
  for (const wchar_t letter : line) {
    // Brackets stay in the field, since setDashes() tells a text from a dash by them. So
    // A,.5,-.2,["GAS",S=2.5],-.25 gives five fields.
    if (letter == L'[' || letter == L']') isInBrackets = letter == L'[';
    if (letter == L',' && !isInBrackets) {
      fields.emplace_back();
    } else {
      fields.back() += letter;
    }
  }
  return fields;
}

// Such as ["GAS",STANDARD,S=2.5,R=0,X=-2.5,Y=-1.2]. Shapes, which have no quotes, are passed over.
void setText(KyDbLinetypeTableRecord& record, int dash, const KyString& field, KyDbObjectId style) {
  const std::size_t end = field.find(L"\"", 2);
  if (!field.startsWith(L"[\"") || end == KyString::npos) return;
  // The keys are searched from the closing quote on, so a text that itself holds S= or X= is not
  // taken for one. In upper case and without blanks, "x = -2.5" is found as X= too.
  std::wstring looks(field.mid(end).toUpper().view());
  std::erase(looks, L' ');
  const auto number = [&looks](const wchar_t* key, double otherwise = 0.0) {
    const std::size_t at = looks.find(key);
    return at == looks.npos ? otherwise : leadingNumber(std::wstring_view(looks).substr(at + 2));
  };
  (void)record.setTextAt(dash, field.mid(2, end - 2));
  (void)record.setShapeStyleAt(dash, style);
  (void)record.setShapeScaleAt(dash, number(L"S=", 1.0));
  (void)record.setShapeRotationAt(dash, number(L"R=") * kDegree);
  (void)record.setShapeOffsetAt(dash, {number(L"X="), number(L"Y=")});
}

// Behind the alignment letter stand the dashes, and in brackets what lies on the one before.
bool setDashes(KyDbLinetypeTableRecord& record, const KyString& line, KyDbObjectId textStyle) {
  const std::vector<KyString> fields = splitFields(line);
  if (!fields.front().equalsNoCase(L"A")) return false;
  for (const KyString& untrimmed : std::span(fields).subspan(1)) {
    const KyString field = untrimmed.trimmed();
    // A bracketed field adds no dash but belongs to the one before it: after .5 and -.2 the count
    // is 2, so the text goes to dash 1.
    const int dash = record.numDashes();
    if (field.startsWith(L"[")) {
      if (!field.endsWith(L"]")) return false;
      setText(record, dash - 1, field, textStyle);
      continue;
    }
    const std::string digits = field.toUtf8();
    double length = 0.0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), length);
    // The whole field must be a number: .5x is refused, not read as .5.
    if (error != std::errc() || end != digits.data() + digits.size()) return false;
    (void)record.setNumDashes(dash + 1);
    (void)record.setDashLengthAt(dash, length);
    // Gaps are negative but count with their full length: .5 and -.2 make a pattern of 0.7.
    record.setPatternLength(record.patternLength() + std::abs(length));
  }
  return record.numDashes() > 0;
}

// Who asks for one linetype after the other has the same file read each time; what it says is decoded once.
const std::vector<KyString>& linesOf(Bytes bytes) {
  static Bytes lastBytes;
  static std::vector<KyString> lines;
  // The returned reference keeps its content until a call with other bytes fills the lines anew.
  if (bytes != lastBytes) {
    lines = splitLines(editedTextToWide(bytes));
    lastBytes = std::move(bytes);
  }
  return lines;
}

}  // namespace

Status KyDbDatabase::loadLineTypeFile(const KyString& linetypeName, const KyString& path) {
  Bytes bytes;
  if (!readWholeFile(path, bytes)) return Status::FileNotFound;
  const std::vector<KyString>& lines = linesOf(std::move(bytes));
  // A name on the last line has no dashes below it and is passed over. Of two definitions with the
  // same name the first counts.
  for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
    if (!lines[i].startsWith(L"*")) continue;
    // Without a comma this is the length of the line, so the name is all that follows the star:
    // *GAS gives 4, and mid(1, 3) is GAS.
    const std::size_t comma = std::min(lines[i].find(L","), lines[i].length());
    const KyString name = lines[i].mid(1, comma - 1).trimmed();
    if (!name.equalsNoCase(linetypeName)) continue;

    KyDbObjectId textStyle;
    if (const auto* styles = kydbPeek<KyDbTextStyleTable>(symbolTableId(SymbolTable::TextStyle)))
      (void)styles->getAt(L"Standard", textStyle);
    auto record = std::make_unique<KyDbLinetypeTableRecord>();
    // The record is complete before the table is opened, so a definition that cannot be read
    // leaves the table as it was.
    if (!setDashes(*record, lines[i + 1], textStyle)) return Status::DamagedFile;
    (void)record->setName(name);
    record->setComments(lines[i].mid(comma + 1).trimmed());
    KyDbOpened<KyDbLinetypeTable> table(symbolTableId(SymbolTable::Linetype), OpenMode::Write);
    return table ? table->add(std::move(record)).status() : table.status();
  }
  return Status::KeyNotFound;
}
