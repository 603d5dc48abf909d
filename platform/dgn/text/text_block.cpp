/*
 * Fills text blocks with runs and estimates the room they take. Create() copies what it needs from
 * a text style, and the Append methods then go through append(), which picks the paragraph and
 * gives the run the current properties for adding. The field writers put a text and its
 * DgnTextField on one run through AppendField(). GetNominalRange() works from character counts and
 * font sizes alone, without asking a font for its widths.
 */
#include "platform/dgn/text/text_block.h"

namespace {

// A fraction counts as wide as its longer part: 1 over 16 counts 2. Line and paragraph breaks
// count 0, but their runs still have a height.
std::size_t characterCount(const DgnTextRun& run) {
  if (const auto* characters = run.as<CharStream>()) return characters->text.length();
  if (const auto* fraction = run.as<Fraction>()) {
    return std::max(fraction->numerator.text.length(), fraction->denominator.text.length());
  }
  return run.as<Tab>() ? 1 : 0;
}

void appendDateField(TextBlock& block, std::uint32_t property, const KyString& value, const KyString& format,
                     std::uint32_t textCase) {
  block.AppendField(value, {.property = property, .textCase = textCase, .dateFormat = format});
}

}  // namespace

// A style that is not yet in the file has id 0, which reads as no style. View independence and
// document width do not come from the style and keep their defaults.
TextBlockProperties TextBlockProperties::Create(const DgnTextStyle& style) {
  TextBlockProperties properties;
  properties.vertical = style.GetBool(TextStyleProperty::Vertical);
  properties.upsideDown = style.GetBool(TextStyleProperty::UpsideDown);
  properties.backwards = style.GetBool(TextStyleProperty::Backwards);
  properties.textStyleId = static_cast<std::uint32_t>(style.GetID());
  return properties;
}

// A font that the style does not set stays null here, and GetFont() then answers the default one.
// Colour, offsets, spacing and background are not taken from the style.
RunProperties RunProperties::Create(const DgnTextStyle& style) {
  using enum TextStyleProperty;
  RunProperties properties;
  properties.font = style.GetFont(Font);
  properties.bigFont = style.GetFont(BigFont);
  properties.size = {style.GetDouble(Width), style.GetDouble(Height)};
  properties.slant = style.GetDouble(Slant);
  properties.underlined = style.GetBool(Underline);
  properties.overlined = style.GetBool(Overline);
  properties.italic = style.GetBool(Italic);
  properties.bold = style.GetBool(Bold);
  properties.textStyleId = static_cast<std::uint32_t>(style.GetID());
  return properties;
}

// The style's values are copied, so changing the style later does not change the block.
std::shared_ptr<TextBlock> TextBlock::Create(const DgnTextStyle& style, DgnModelRef* model) {
  if (!model) return nullptr;
  auto block = std::make_shared<TextBlock>();
  block->model = model;
  block->properties = TextBlockProperties::Create(style);
  block->paragraphForAdd = ParagraphProperties::Create(style);
  block->runForAdd = RunProperties::Create(style);
  return block;
}

// The reference points into the runs of the last paragraph and may not be kept beyond the next
// append.
DgnTextRun& TextBlock::append(DgnTextRun::Content content) {
  // A paragraph break stays in the paragraph that it ends, and the next run opens a new one. Text,
  // break, text gives paragraphs of two runs and one; a break at the very end leaves no empty
  // paragraph behind.
  const bool isEnded = m_paragraphs.empty() ||
                       (!m_paragraphs.back().runs.empty() && m_paragraphs.back().runs.back().as<ParagraphBreak>());
  if (isEnded) m_paragraphs.push_back({paragraphForAdd, {}});
  PooledVector<DgnTextRun>& runs = m_paragraphs.back().runs;
  runs.push_back({std::move(content), runForAdd, {}});
  return runs.back();
}

void TextBlock::AppendText(const KyString& text) {
  if (!text.isEmpty()) append(CharStream{text});
}

void TextBlock::AppendStackedFraction(const KyString& numerator, const KyString& denominator, std::uint32_t barType,
                                      std::uint32_t alignment) {
  append(Fraction{{numerator}, {denominator}, barType, alignment});
}

// Unlike AppendText() this makes a run for an empty text too, so that the field is kept.
void TextBlock::AppendField(const KyString& shown, DgnTextField field) {
  append(CharStream{shown}).field.push_back(std::move(field));
}

// Widths add up along a line and the widest line counts, while the heights of the lines add up.
// With a size of 2 by 3, "abcd", a line break and "ab" give a width of 8 and a height of 6, so the
// range goes from (0, -6) to (8, 0).
KyDbExtents TextBlock::GetNominalRange() const {
  if (m_paragraphs.empty()) return {};
  KyGeVector2d whole, line;
  const auto endLine = [&] {
    whole = {std::max(whole.x, line.x), whole.y + line.y};
    line = {};
  };
  for (const DgnTextParagraph& paragraph : m_paragraphs) {
    for (const DgnTextRun& run : paragraph.runs) {
      line.x += static_cast<double>(characterCount(run)) * run.properties.size.x;
      line.y = std::max(line.y, run.properties.size.y);
      // Tested after the run's height is taken, so a line with nothing but its break still has a
      // height.
      if (run.as<LineBreak>()) endLine();
    }
    // Closes the last line of the paragraph, which is why a paragraph break needs no case of its
    // own above.
    endLine();
  }
  return {{0.0, -whole.y, 0.0}, {whole.x, 0.0, 0.0}};
}

// The writers do not work out the value: the caller gives the text to show, and the field beside
// it tells which property it stands for. Switches that a writer does not name keep their defaults.
void FieldWriterV0::AppendAuthorField(TextBlock& block, const KyString& value, std::uint32_t textCase) {
  block.AppendField(value, {.property = DgnTextField::kAuthor, .textCase = textCase});
}

void FieldWriterV0::AppendFileNameField(TextBlock& block, const KyString& value, std::array<bool, 3> parts,
                                        std::uint32_t textCase) {
  block.AppendField(value, {.property = DgnTextField::kFileName, .textCase = textCase, .fileNameParts = parts});
}

void FieldWriterV0::AppendFileSizeField(TextBlock& block, const KyString& value, const KyString& format) {
  block.AppendField(value, {.property = DgnTextField::kFileSize, .sizeFormat = format});
}

void FieldWriterV0::AppendDateCreatedField(TextBlock& block, const KyString& value, const KyString& format,
                                           std::uint32_t textCase) {
  appendDateField(block, DgnTextField::kCreateDate, value, format, textCase);
}

void FieldWriterV0::AppendDatePlottedField(TextBlock& block, const KyString& value, const KyString& format,
                                           std::uint32_t textCase) {
  appendDateField(block, DgnTextField::kPlotDate, value, format, textCase);
}

void FieldWriterV0::AppendDateSavedField(TextBlock& block, const KyString& value, const KyString& format,
                                         std::uint32_t textCase) {
  appendDateField(block, DgnTextField::kSaveDate, value, format, textCase);
}
