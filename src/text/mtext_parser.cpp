/*
 * Turns a paragraph text into runs in two passes. parseDwgMText first fills the record with the
 * plain text and the marks at their places; addFragment then takes the pieces of the layout in
 * order and matches them to the plain text by counting characters in m_position. Each run holds
 * letters of at most one field and takes the marks that stand where it ends. The layout leaves out
 * blanks that the plain text has, so much of the work is keeping m_position in step; once it is
 * off, later runs get the wrong fields and breaks.
 */
#include "text/mtext_parser.h"

#include "platform/host/annotation/db_field.h"
#include "platform/system/code_pages.h"
#include "text/mtext_contents_parser.h"
#include "text/text_styles.h"

namespace {

// What stands between the marks of the fields. Of fields inside each other only the innermost counts: it alone has
// marks around its value.
std::vector<KyString> splitFieldCodes(const KyString& text) {
  std::vector<KyString> codes;
  std::size_t start = text.find(L"%<");
  while (start != KyString::npos) {
    const std::size_t end = text.find(L">%", start + 2);
    if (end == KyString::npos) break;
    const std::size_t inner = text.find(L"%<", start + 2);
    // An opening mark before the next closing one means nesting, so the search restarts at the
    // inner field: "%<a%<b>%c>%" yields only "b". Without an inner mark, npos is never less than
    // end.
    if (inner < end) {
      start = inner;
      continue;
    }
    codes.push_back(text.mid(start + 2, end - start - 2));
    start = text.find(L"%<", end + 2);
  }
  return codes;
}

}  // namespace

// Empty when the letter is absent. The code must begin with "p", so that a letter found proves
// there is a second character to test for "x". With a text height of 2.5, "pxt4,6" gives 10 and 15
// for "t".
std::vector<double> MsIndentCode::valuesOf(wchar_t letter) const {
  std::vector<double> values;
  const std::wstring_view text = code;
  std::size_t at = text.find(letter);
  if (at == text.npos) return values;
  const double unit = text[1] == L'x' ? textHeight : 1.0;
  constexpr std::wstring_view kNumber = L"0123456789+-.";
  do {  // tab stops are a list
    values.push_back(unit * leadingNumber(text.substr(++at)));
    // Steps over the number just read. A comma goes on with the list only when a number follows,
    // so in "t4,qc" the list ends after 4.
    at = std::min(text.find_first_not_of(kNumber, at), text.size());
  } while (letter == L't' && at + 1 < text.size() && text[at] == L',' && kNumber.find(text[at + 1]) != text.npos);
  return values;
}

// The reset clears isVertical as well, so set that after this call and before adding fragments. On
// failure the record stays empty, because the contents are parsed last. With a field, its values
// replace the contents of the text, and its codes are paired with them by order.
Status MsTextRunRecord::parseDwgMText(const KyDbField* field, const KyDbMText* text, FieldOf owner) {
  *this = {};
  if (!text) return Status::MissingObject;
  KyString contents = text->contentsText();
  std::vector<KyString> fieldCodes;
  if (field) {
    const wchar_t* values = field->getFieldCode(KyDbField::kValues);
    const wchar_t* codes = field->getFieldCode(KyDbField::kCodes);
    if (!values || !codes) return Status::MissingObject;
    contents = owner == FieldOf::Text ? convertLineToMTextContents(values) : KyString(values);
    fieldCodes = splitFieldCodes(codes);
  }
  m_plainText = MsMTextContentsParser(*this, text->textHeight()).parse(contents, fieldCodes);
  return Status::Ok;
}

const MsTextField* MsTextRunRecord::getFieldAt(std::size_t index) const {
  // In order of their places: the last that starts no later than here.
  const auto next = std::upper_bound(m_fields.begin(), m_fields.end(), index,
                                     [](std::size_t place, const MsTextField& field) { return place < field.start; });
  // The search needs m_fields sorted by start, which holds because the parser appends them as the
  // plain text grows. A field with start 2 and length 2 covers places 2 and 3; an empty one is
  // never found.
  if (next == m_fields.begin()) return nullptr;
  const MsTextField& field = *std::prev(next);
  return index < field.start + field.length ? &field : nullptr;
}

void MsTextRunRecord::appendBreaks(std::size_t index, const std::vector<MsTextBreak>& breaks) {
  std::vector<MsTextBreak>& present = m_breaks[index];
  present.insert(present.end(), breaks.begin(), breaks.end());
}

void MsTextRunRecord::moveBreaksBack(std::size_t index) {
  // Goes upwards, so moved breaks keep their order. appendBreaks may add an entry at index, but
  // that leaves map iterators valid and lies before the ones still to come.
  for (auto later = m_breaks.upper_bound(index); later != m_breaks.end(); later = m_breaks.erase(later)) {
    appendBreaks(index, later->second);
  }
}

void MsTextRunRecord::setParagraphIndentCode(std::size_t index, const MsIndentCode& code) {
  const auto [entry, isNew] = m_indentCodes.try_emplace(index, code);
  MsIndentCode& present = entry->second;
  if (isNew || present.code.length() <= 1 || code.code.length() <= 1) return;
  // The newer code wins letter by letter, and the older fills the gaps: "pi2,l4" followed by "pl1"
  // keeps i at 2 and sets l to 1. valuesOf has already applied the text height, so the merged code
  // has no "x"; with it, the values would be scaled twice.
  KyString merged = L"p";
  for (wchar_t letter : {L'i', L'l', L't'}) {
    std::vector<double> values = code.valuesOf(letter);
    if (values.empty()) values = present.valuesOf(letter);
    if (values.empty()) continue;
    merged += letter;
    for (std::size_t i = 0; i < values.size(); ++i) merged += KyString().format(i ? L",%f" : L"%f", values[i]);
  }
  present.code = merged;
}

// The layout drops blanks at the end of a line, which the last run got back. When the next fragment begins with blanks,
// they were not dropped after all.
void MsTextRunRecord::takeBackBlanks(const KyDbMTextFragment& next) {
  if (m_runs.empty()) return;
  MsTextRun& last = m_runs.back();
  const std::size_t appended = last.trailingSpaces;
  const std::size_t leading = std::min(next.text.str().find_first_not_of(L' '), next.text.length());
  KyString& text = last.fragment.text;
  // The blanks stay when the fragment has none in front or more than were appended, or when the
  // run would be left empty.
  if (leading == 0 || appended < leading || text.length() <= appended) return;
  text.erase(text.length() - appended);
  last.trailingSpaces = 0;
  last.breaks.clear();  // they follow the blanks
  // The next fragment counts its own blanks again, so these must not be counted twice.
  m_position -= appended;
}

// Those that follow a tab at the end of a line: the run before the tab cannot take them.
void MsTextRunRecord::addDroppedBlanks(const KyDbMTextFragment& next) {
  // addFragment has made sure that text[0] exists. Each turn takes at least one blank, as a new
  // run has no breaks yet, and stops at a break; blanks behind that break get another run.
  while (next.text[0] != L' ' && m_position < m_plainText.length() && m_plainText[m_position] == L' ') {
    KyDbMTextFragment& blanks = m_runs.emplace_back().fragment;
    blanks = next;
    blanks.text.clear();
    // The blanks are not part of the fraction, so the reduced height of its letters is undone.
    if (blanks.isStackTop || blanks.isStackBottom) blanks.height /= KyDbMText::kStackHeight;
    blanks.isStackTop = blanks.isStackBottom = false;
    appendTrailingBlanks();
  }
}

void MsTextRunRecord::addFragment(const KyDbMTextFragment& fragment) {
  takeBackBlanks(fragment);
  const std::size_t length = fragment.text.length();
  if (length == 0 || m_position > m_plainText.length()) return;
  addDroppedBlanks(fragment);
  std::size_t start = 0;
  for (std::size_t end = 1; end <= length; ++end) {
    // Splits where the field changes, comparing entries and not codes, so two fields side by side
    // are parted even with equal codes. With a field at places 2 and 3, "ab12c" becomes "ab", "12"
    // and "c".
    if (end < length && getFieldAt(m_position + end) == getFieldAt(m_position + start)) continue;
    addRun(fragment, start, end);
    start = end;
  }
  // Only now, because addRun counts start and end from the beginning of the fragment.
  m_position += length;
  appendTrailingBlanks();
}

// Needs the plain text and its marks, so parseDwgMText comes first.
void MsTextRunRecord::collectDwgFragments(const KyDbMText& text) {
  text.explodeFragments([&](const KyDbMTextFragment& fragment) { return addFragment(fragment), true; });
}

void MsTextRunRecord::addRun(const KyDbMTextFragment& fragment, std::size_t start, std::size_t end) {
  MsTextRun& run = m_runs.emplace_back();
  run.fragment = fragment;
  if (start > 0) {
    // Holds the text before the run just long enough to measure it; the run's own text replaces it
    // below.
    run.fragment.text = fragment.text.left(start);
    const KyGePoint2d before = measureDwgFragment(run.fragment, isVertical);
    // Vertical text advances downwards: direction (1,0,0) crossed with normal (0,0,1) gives
    // (0,-1,0).
    const KyGeVector3d step = isVertical ? fragment.direction.crossProduct(fragment.normal).normal() * before.y
                                         : fragment.direction.normal() * before.x;
    run.fragment.location = fragment.location + step;
  }
  run.fragment.text = fragment.text.mid(start, end - start);

  const std::size_t endInText = m_position + end;
  if (const MsTextField* field = getFieldAt(m_position + start)) {
    run.fieldCode = field->code;
    run.startsField = field->start == m_position + start;
    // Blanks cut at the end of a paragraph can leave a field longer than the plain text. With
    // start 2, length 4 and a plain text of 4 letters, the run that ends at 4 still ends the
    // field.
    run.endsField = endInText >= std::min(field->start + field->length, m_plainText.length());
  }
  takeMarks(run, endInText);
}

// Replaces only what has an entry at index, so a run that grows by blanks keeps an indent or
// format it already had.
void MsTextRunRecord::takeMarks(MsTextRun& run, std::size_t index) const {
  if (const MsIndentCode* code = getIndentCode(index)) run.indentCode = *code;
  if (const auto* breaks = getBreaks(index)) run.breaks = *breaks;
  if (const MsParagraphFormat* format = getParagraphFormat(index)) run.paragraphFormat = *format;
}

void MsTextRunRecord::appendTrailingBlanks() {
  MsTextRun& last = m_runs.back();
  // Stops at the first break, since blanks behind it belong to what follows. For "ab  cd" laid out
  // as "ab" and "cd", the first run becomes "ab  " with two trailing spaces, and m_position is 4,
  // where "cd" begins.
  while (last.breaks.empty() && m_position < m_plainText.length() && m_plainText[m_position] == L' ') {
    last.fragment.text += L' ';
    ++last.trailingSpaces;
    takeMarks(last, ++m_position);
  }
}
