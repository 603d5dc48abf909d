// Reading the text block of a text or a text node.
#include "v8/text/text_node.h"

#include "core/values/tolerance.h"
#include "platform/dgn/text/text_element.h"
#include "text/text_placement.h"
#include "v8/geometry/shape.h"
#include "v8/text/field.h"

namespace {

constexpr double kWiderWithFractions = 1.1;  // such letters are written out, and would wrap the lines early
// The highest justification that is kept as it is; readTextBlock gives every larger number the
// value one above it.
constexpr std::uint32_t kLastJustification = 24;

// Only the two low bits of the spacing type count, so a 5 is read as 1. A spacing is the
// paragraph's own if it is marked as overridden or merely differs from zero.
MsTextParagraph readParagraph(const ParagraphProperties& properties) {
  const IndentationData& indents = properties.GetIndentation();
  return {.lineSpacingType = static_cast<MsLineSpacingType>(properties.GetLineSpacingType() & 3),
          .lineSpacing = properties.GetLineSpacingValue(),
          .hasOwnLineSpacing = properties.IsLineSpacingTypeOverridden() || properties.GetLineSpacingValue() != 0.0,
          .indentation = {indents.GetFirstLineIndent(), indents.GetParagraphIndent(), indents.GetTabStops()}};
}

// No line of a paragraph text is lower than its text height, so that of a heading would spread the lines below it. The
// smallest break or tab tells the height that all lines can have; without one it is that of the smallest letters.
double lowestLineHeight(const TextBlock& block) {
  // Zero stands for "none found yet", so heights below kTiny are passed over. Letters of 100 and
  // 60 with a tab of 80 give 80, without the tab 60; a block without a usable height gives 0,
  // which the caller must check.
  double ofBreaks = 0.0, ofLetters = 0.0;
  for (const DgnTextParagraph& paragraph : ParagraphRange(block)) {
    for (const DgnTextRun& run : paragraph.runs) {
      const double height = run.GetProperties().GetFontSize().y;
      double& lowest = run.as<ParagraphBreak>() || run.as<Tab>() ? ofBreaks : ofLetters;
      if (height >= kTiny && (lowest == 0.0 || height < lowest)) lowest = height;
    }
  }
  return ofBreaks > 0.0 ? ofBreaks : ofLetters;
}

void readFraction(const Fraction& fraction, MsText& text) {
  // Only these two kinds are cast, so MsFractionBar has to number them as Fraction does.
  const bool hasBar = fraction.barType == Fraction::kDiagonal || fraction.barType == Fraction::kHorizontal;
  text.params().fractionBar = hasBar ? static_cast<MsFractionBar>(fraction.barType) : MsFractionBar::WithoutBar;
  text.params().fractionAlignment = static_cast<MsTextStackTable::Alignment>(std::min(fraction.alignment, 2u));
  if (const CharStream* half = fraction.GetNumerator()) text.setText(half->GetString());
  if (const CharStream* half = fraction.GetDenominator()) text.rare().denominator = half->GetString();
}

}  // namespace

MsTextNode::MsTextNode(std::uint32_t type, bool is3d) : MsGrElement(type, is3d) { setComplexHeader(true); }
MsTextNode::~MsTextNode() = default;

// The type can be that of a single-line text: the result is still a node with runs as children,
// but readTextBlock then corrects its origin.
std::unique_ptr<MsTextNode> MsTextNode::create(bool is3d, std::uint32_t type) {
  if (is3d) return std::make_unique<MsTextNode3D>(type);
  return std::make_unique<MsTextNode2D>(type);
}

Status MsTextNode::fromElement(const ElementHandle& handle) {
  if (!handle.IsValid()) return Status::InvalidInput;
  if (!handle.GetDgnModelP() || !handle.GetDgnFileP()) return Status::FileNotFound;
  // A plain pointer that the node does not own; the model has to outlive any use of getModel.
  m_model = handle.GetDgnModelP();
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  setComplexHeader(true);
  return readTextElement(handle, *handle.GetDgnFileP());
}

Status MsTextNode::readTextElement(const ElementHandle& handle, DgnFile& file) {
  if (!handle.GetITextQuery()) return Status::WrongObjectType;
  const std::vector<DgnTextPartId> parts = ITextQuery::GetTextPartIds(handle);
  // Only the first part is read. An element without parts ends like one whose part has no block,
  // as InvalidInput.
  const std::shared_ptr<TextBlock> block = parts.empty() ? nullptr : ITextQuery::GetTextPart(handle, parts.front());
  if (!block) return Status::InvalidInput;
  m_isAlongElement = block->IsAlongElement();
  if (Status status = readTextBlock(*block, file); failed(status)) return status;
  // This has to follow readTextBlock, which stores the block's own origin and would overwrite this
  // one.
  if (m_isAlongElement) m_place.origin = DisplayHandler::GetTransformOrigin(handle);
  return Status::Ok;
}

// Expects a node without children: runs are appended, and the first paragraph is recognised by
// there being none yet.
Status MsTextNode::readTextBlock(const TextBlock& block, DgnFile& file) {
  m_place.origin = block.GetUserOrigin();
  m_place.setOrientationFromMatrix(block.GetOrientation());
  const TextBlockProperties& properties = block.GetProperties();
  m_params.vertical = properties.IsVertical();
  m_params.upsideDown = properties.IsUpsideDown();
  m_params.backwards = properties.IsBackwards();
  m_params.textStyleId = properties.GetTextStyleId();
  m_documentWidth = properties.GetDocumentWidth();
  if (const KyDbExtents range = block.GetNominalRange(); !range.isEmpty()) {
    m_nominalHeight = range.maxPoint().y - range.minPoint().y;
  }

  bool hasFractionLetters = false;
  for (const DgnTextParagraph& paragraph : ParagraphRange(block)) {
    // Counts runs, not paragraphs: if the first paragraph is empty, the next one still sets the
    // paragraph and justification of the node.
    const bool isFirst = getChildCount() == 0;
    if (isFirst) {
      m_paragraph = readParagraph(paragraph.GetProperties());
      const std::uint32_t justification = paragraph.GetProperties().GetJustification();
      // Clamped before the cast, so that a large number cannot wrap round to a valid one: 24 stays
      // 24, while 25 and 70000 both become 25.
      m_justification = static_cast<std::uint16_t>(std::min(justification, kLastJustification + 1));
    }
    for (const DgnTextRun& run : paragraph.runs) {
      MsText& text = readRun(run, file);
      // Runs are compared by address, so only the first run of a later paragraph carries its
      // properties; the first paragraph is kept in the node itself.
      if (!isFirst && &run == &paragraph.runs.front()) text.rare().paragraph = readParagraph(paragraph.GetProperties());
      // The first run gives the height of the whole text, unless the spacing type below asks for
      // the lowest one.
      if (getChildCount() == 1) m_textHeight = text.getHeight();
      hasFractionLetters |= run.GetProperties().GetFont().GetType() == DgnFont::Type::WithFractions;
    }
  }
  // Relies on the order of the enumeration: Exact and whatever follows it are meant. A height of 0
  // leaves that of the first run.
  if (m_paragraph.lineSpacingType >= MsLineSpacingType::Exact) {
    if (const double height = lowestLineHeight(block); height > 0.0) m_textHeight = height;
  }
  if (hasFractionLetters) m_documentWidth *= kWiderWithFractions;
  // Has to come last, since it uses the justification, the text height and the spacing type found
  // above.
  if (getType() == dgntype::kText) adjustSingleLineOrigin();
  return Status::Ok;
}

MsText& MsTextNode::readRun(const DgnTextRun& run, DgnFile& file) {
  std::unique_ptr<MsText> made = MsText::create(is3d());
  MsText& text = *made;
  addChild(std::move(made));
  // The node's colour goes in first, so that what the run's properties set afterwards wins.
  // Direction and mirroring go in after them, because they belong to the whole block.
  text.setColor(getColor());
  text.readRunProperties(run.GetProperties(), file);
  MsTextParams& params = text.params();
  params.vertical = m_params.vertical;
  params.backwards = m_params.backwards;
  params.upsideDown = m_params.upsideDown;
  m_font = params.bigFont.value_or(text.getFont());
  // The first background found becomes that of the node; those of later runs do not replace it.
  if (!m_params.background) m_params.background = params.background;

  if (const CharStream* letters = run.as<CharStream>()) {
    text.setText(mapFractionChar(letters->GetString(), run.GetProperties().GetFont()));
    if (auto field = readDgnFieldRun(run)) text.rare().field = std::move(field);
  } else if (const Fraction* fraction = run.as<Fraction>()) {
    readFraction(*fraction, text);
  } else if (run.as<LineBreak>()) {
    text.rare().lineBreak = true;
  } else {
    // Whatever is neither letters, a fraction, a line break nor a tab counts as the end of a
    // paragraph.
    text.rare().breakCode = run.as<Tab>() ? MsTextBreak::Tab : MsTextBreak::Paragraph;
  }
  return text;
}

// A single line stands on its baseline, a paragraph text on the lower edge of its letters.
void MsTextNode::adjustSingleLineOrigin() {
  if (!(m_textHeight > 0.0)) return;
  if (m_params.upsideDown) {
    // The spacing type changes for every upside-down line, but the origin moves only for
    // justifications on the baseline. Both steps take the height as negative, and the second
    // starts from the result of the first.
    m_paragraph.lineSpacingType = MsLineSpacingType::AtLeast;
    if (!isBaselineJustification(m_justification)) return;
    const KyGePoint3d baseline = fixUpsideDownOrigin(m_place.origin, m_place.orientation, -m_textHeight);
    m_place.origin = shiftBaselineOrigin(baseline, m_justification, m_place.orientation, -m_textHeight);
  } else if (m_paragraph.lineSpacingType == MsLineSpacingType::Gap) {
    m_place.origin = shiftBaselineOrigin(m_place.origin, m_justification, m_place.orientation, m_textHeight);
  }
}

KyString MsTextNode::mapFractionChar(const KyString& text, const DgnFont& font) {
  if (font.GetType() != DgnFont::Type::WithFractions || font.GetMaxFractionDenominator() == 0) return text;
  KyString mapped;
  for (wchar_t letter : text) {
    std::uint8_t numerator, denominator;
    // A letter without a fraction in this font is copied unchanged. One that has a fraction
    // becomes at least three letters, so positions in the result differ from those in the text.
    if (font.GetFractionFromCharCode(font.RemapCharFromUnicode(letter), numerator, denominator)) {
      mapped += KyString().format(L"%d/%d", numerator, denominator);
    } else {
      mapped += letter;
    }
  }
  return mapped;
}
