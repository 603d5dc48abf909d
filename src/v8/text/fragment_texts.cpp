/*
 * Turns the runs of a text record into a list of MsText elements for letters, fields, fractions,
 * blanks and breaks. The constructor parses the stacks of the whole contents once, and convert
 * takes the next one for each fraction it meets, so records must come in the order of the
 * contents. m_runs collects the elements and is moved out at the end of convert, while m_paragraph
 * holds the settings that paragraph breaks copy. Use::Alone drops trailing blanks and treats split
 * fields and lone halves of a fraction differently from Use::InBlock.
 */
#include "v8/text/fragment_texts.h"

#include "core/session/losses.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "v8/text/font.h"
#include "v8/text/text_node.h"

namespace {

MsFractionBar barOf(MsTextStackTable::Kind kind) {
  if (kind == MsTextStackTable::Kind::Bar) return MsFractionBar::Horizontal;
  return kind == MsTextStackTable::Kind::Diagonal ? MsFractionBar::Diagonal : MsFractionBar::WithoutBar;
}

// Where the line's baseline meets the fraction, which has its lower edge, its middle or its top in common with letters
// of that height.
KyGePoint3d placeFraction(const KyDbMTextFragment& top, const KyDbMTextFragment& bottom, double letterHeight,
                          MsTextStackTable::Alignment alignment) {
  const KyGeVector3d up = bottom.normal.crossProduct(bottom.direction);
  const KyGeVector3d toTop = top.location - bottom.location;
  // The height of the whole fraction less that of a letter. With the top 1.5 above the bottom, a
  // top height of 0.7 and letters of 1 it is 1.2, and an alignment value of 1 moves the point up
  // by 0.6.
  const double overhang = toTop.dotProduct(up) + top.height - letterHeight;
  // The point moves back along the line only if the top half starts before the bottom one.
  return bottom.location + bottom.direction * std::min(toTop.dotProduct(bottom.direction), 0.0) +
         up * (0.5 * static_cast<int>(alignment) * overhang);
}

}  // namespace

KyString fontNameOf(const KyDbMTextFragment& fragment) {
  return fragment.typeface.isEmpty() ? withShapeExtension(fragment.fontName)
                                     : MsFonts::faceToFontName(fragment.typeface, fragment.bold);
}

MsFragmentTexts::MsFragmentTexts(const MsTextNode& node, MsFonts& fonts, const KyString& contents, Use use)
    : m_node(node), m_fonts(fonts), m_use(use) {
  m_stacks.parse(contents, MsTextStackTable::Separators::V8);
}

MsTextRuns MsFragmentTexts::convert(const MsTextRunRecord& record, MsTextParagraph& paragraph) {
  m_paragraph = paragraph;
  changeParagraph(record.getIndentCode(0), record.getParagraphFormat(0));
  // The caller gets the settings from the start of the record; later changes stay in m_paragraph.
  paragraph = m_paragraph;
  if (const auto* leading = record.getBreaks(0)) appendRunBreaks(*leading);

  const std::vector<MsTextRun>& runs = record.runs();
  for (auto run = runs.begin(); run != runs.end(); ++run) {
    if (run->fragment.isStackTop || run->fragment.isStackBottom) {
      const MsTextStackTable::Stack stack = m_stacks.takeNext();
      // A pair uses two runs but one stack. A lone half is passed as both arguments, which
      // addStack can tell by the address.
      const bool isPair = run->fragment.isStackTop && stack.hasDenominator && run + 1 != runs.end();
      const MsTextRun& first = *run;
      if (isPair) ++run;
      addStack(stack, first, *run);
    } else if (!run->fieldCode.isEmpty()) {
      addField(*run);
    } else {
      makeTextFromFragment(run->fragment, run->fragment.text);
    }
    // Must come before the breaks, because a paragraph break copies m_paragraph as it stands.
    changeParagraph(run->indentCode ? &*run->indentCode : nullptr,
                    run->paragraphFormat ? &*run->paragraphFormat : nullptr);
    appendRunBreaks(run->breaks);
  }
  return std::move(m_runs);
}

MsText& MsFragmentTexts::makeTextFromFragment(const KyDbMTextFragment& fragment, KyString string) {
  MsText& text = *m_runs.emplace_back(MsText::create(m_node.is3d()));
  text.setText(std::move(string));
  takeFonts(fragment, text);
  std::uint32_t color;
  text.setColor(succeeded(convertEntityColorDwg2Dgn(fragment.color, color)) ? color : m_node.getColor());

  const double height = convertLengthDwg2Dgn(fragment.height);
  text.setSize(height * fragment.widthFactor, height);
  MsTextParams& params = text.params();
  params.bold = fragment.bold;
  params.italic = fragment.italic;
  if (std::abs(fragment.obliqueAngle) > kTiny) params.slant = fragment.obliqueAngle;
  if (fragment.isUnderlined) params.underlineOffset = kLineOffset * height;
  if (fragment.isOverlined) params.overlineOffset = kLineOffset * height;
  params.characterSpacing = fragment.trackingFactor * height;
  params.background = m_node.getParams().background;
  params.vertical = m_node.getParams().vertical;
  // Reads the vertical flag, so that has to be taken from the node first.
  text.setJustification(params.vertical ? dgnjustification::kLeftTop : dgnjustification::kLeftBaseline);
  text.place().setFromDwg(fragment.location, fragment.normal, fragment.direction, text.is3d(), params.backwards);
  return text;
}

void MsFragmentTexts::takeFonts(const KyDbMTextFragment& fragment, MsText& text) const {
  std::uint32_t number;
  // An unknown font gets an entry here. The node's font is used only if the name is empty or no
  // entry could be made.
  text.setFont(m_fonts.resolveFontName(fontNameOf(fragment), number) ? number : m_node.getFont());
  // An empty name resolves to nothing and leaves bigFont alone.
  if (m_fonts.resolveFontName(withShapeExtension(fragment.bigFontName), number)) text.params().bigFont = number;
}

// The end of a line can cut a field's value into several runs.
void MsFragmentTexts::addField(const MsTextRun& run) {
  const KyString value = run.endsField ? run.ownText() : run.fragment.text;
  // In a block a continued piece joins the last text, so the field stays one text with one code.
  if (m_use == Use::InBlock && !run.startsField && !m_runs.empty()) {
    m_runs.back()->setText(m_runs.back()->getText() + value);
  } else if (MsText& text = makeTextFromFragment(run.fragment, value);
             m_use == Use::InBlock || (run.startsField && run.endsField)) {
    text.rare().dwgFieldCode = run.fieldCode;
  } else if (run.startsField) {
    recordTextLoss(MsLoss::FixedField, value);  // each piece is a text by itself
  }
  if (run.endsField) addTrailingBlanks(run);
}

// The two are one and the same when a half is empty.
void MsFragmentTexts::addStack(const MsTextStackTable::Stack& stack, const MsTextRun& top, const MsTextRun& bottom) {
  if (&top == &bottom && m_use == Use::Alone) {
    // A lone half becomes plain text with its own height and place, not a fraction.
    makeTextFromFragment(top.fragment, top.ownText());
    return;
  }
  KyDbMTextFragment whole = top.fragment;
  // A half is kStackHeight times as high as the letters, so the division gives back the full
  // height.
  whole.height /= KyDbMText::kStackHeight;
  whole.location = placeFraction(top.fragment, bottom.fragment, whole.height, stack.alignment);
  // With only a bottom half the text itself is empty and the letters go into the denominator.
  MsText& text = makeTextFromFragment(whole, top.fragment.isStackTop ? top.ownText() : KyString());
  if (bottom.fragment.isStackBottom) text.rare().denominator = bottom.ownText();
  text.params().fractionBar = barOf(stack.kind);
  text.params().fractionAlignment = stack.alignment;
  addTrailingBlanks(bottom);
}

void MsFragmentTexts::addTrailingBlanks(const MsTextRun& run) {
  if (run.trailingSpaces == 0 || m_use == Use::Alone) return;
  KyDbMTextFragment blanks = run.fragment;
  // Blanks behind a fraction are as high as full letters, not as the half that carries them.
  if (blanks.isStackTop || blanks.isStackBottom) blanks.height /= KyDbMText::kStackHeight;
  makeTextFromFragment(blanks, KyString(run.trailingSpaces, L' '));
}

void MsFragmentTexts::appendRunBreaks(const std::vector<MsTextBreak>& breaks) {
  for (MsTextBreak code : breaks) {
    MsText::Rare& run = m_runs.emplace_back(MsText::create(m_node.is3d()))->rare();
    run.breakCode = code;
    if (code == MsTextBreak::Paragraph) run.paragraph = m_paragraph;
  }
}

void MsFragmentTexts::changeParagraph(const MsIndentCode* indents, const MsParagraphFormat* format) {
  if (indents) m_paragraph.indentation.fromDwgCode(*indents);
  // Without a factor the line spacing stays as it was.
  if (format && format->factor) m_paragraph.setLineSpacing(format->isAtLeast, *format->factor, m_node.getTextHeight());
}
