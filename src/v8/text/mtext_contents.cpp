/*
 * Writes the runs of a node as one string of letters and format codes, in a single pass that the
 * constructor makes. Codes act on all that follows them, so the members hold the look in force,
 * and each run adds only the codes for what differs. The look starts from the style and the node,
 * since that is what the letters have before the first code. Along the way the length of the
 * longest line is estimated. Changing what a code writes means changing the remembered state with
 * it.
 */
#include "v8/text/mtext_contents.h"

#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/geometry/ge.h"
#include "text/justification.h"
#include "v8/text/field_map.h"
#include "v8/text/font.h"

namespace {

constexpr double kItalicSlant = 13.0 * kDegree;
constexpr double kLeastTracking = 0.25, kMostTracking = 4.0;  // the drawing's limits
constexpr int kCharsetOfUnknownFonts = 134;

bool differs(double a, double b) { return std::abs(a - b) > kTiny; }

KyString nameOf(const MsFont* font) {
  return font && !font->getAnyName().isEmpty() ? font->getAnyName() : KyString(L"txt");
}

// A missing font counts as a font file, so its letters get the code with the capital F.
bool isTypeface(const MsFont* font) { return font && font->getFontFileExtension() != L".shx"; }

// A file says "italic" of all letters that lean. Those with an angle of their own stand in the upright face.
bool isInItalicFace(const MsTextParams& params) { return params.italic && !differs(params.slant.value_or(0.0), 0.0); }

// Only what the font code itself says is compared. An angle matters here just as far as it decides
// between the italic and the upright face.
bool haveSameFont(const MsText& a, const MsText& b) {
  const MsTextParams &first = a.getParams(), &second = b.getParams();
  return a.getFont() == b.getFont() && first.bigFont == second.bigFont && first.bold == second.bold &&
         isInItalicFace(first) == isInItalicFace(second);
}

// The code is left open, and the callers add the character set or a bare separator. A bold upright
// Arial gives \fArial|b1|i0.
KyString codeOfTypeface(const KyString& face, bool isBold, bool isItalic) {
  return L"\\f" + face + (isBold ? L"|b1" : L"|b0") + (isItalic ? L"|i1" : L"|i0");
}

KyString codeOfFontFile(const KyString& font, const KyString& bigFont) {
  return L"\\F" + font + (bigFont.isEmpty() ? KyString() : L"," + bigFont);
}

}  // namespace

// The line spacing of the node is taken over before its paragraph is added, so that it counts as
// already in force. Indents are not, and are written if they differ from the default.
MsMTextContents::MsMTextContents(const MsTextNode& node, MsFonts& fonts, const KyDbTextStyleTableRecord* style)
    : m_node(node), m_fonts(fonts), m_height(std::abs(node.getTextHeight())) {
  if (style) m_widthFactor = style->xScale(), m_slant = style->obliquingAngle();
  // Without this a first run in the style's font needs no font code. In a dimension the member
  // stays empty, so that the first run always names its font.
  if (style && !node.isForDimension()) m_fontOfStyle = codeOfFont(*style);
  m_paragraph.lineSpacingType = node.getParagraph().lineSpacingType;
  m_paragraph.lineSpacing = node.getParagraph().lineSpacing;
  addParagraph(node.getParagraph());
  for (std::size_t i = 0; i < node.getChildCount(); ++i) {
    if (const MsText* run = node.getRun(i)) addRun(*run, i + 1 == node.getChildCount());
  }
}

void MsMTextContents::addCode(const wchar_t* letter, const wchar_t* format, double value) {
  m_text += letter;
  m_text += KyString().format(format, value);
}

// Codes come before the letters they apply to, and the run is remembered only after them, because
// font and colour are compared with the run before. A run that shows nothing writes no letter
// codes and is not remembered, but its paragraph, its length and its break still count.
void MsMTextContents::addRun(const MsText& run, bool isLast) {
  const MsText::Rare& rare = run.getRare();
  const bool isFraction = run.getParams().fractionBar != MsFractionBar::NoFraction;
  if (rare.paragraph) addParagraph(*rare.paragraph);
  if (isFraction || rare.field || !run.getText().isEmpty()) {
    if (!m_before || !haveSameFont(run, *m_before)) addFont(run);
    addSlant(run);
    addLines(run.getParams());
    addColor(run.getColor());
    addSizes(run);
    if (isFraction) {
      addFraction(run);
    } else if (!rare.field || !addField(*rare.field)) {
      // A field whose code can't be built is written as the text that it shows.
      appendRunText(m_text, run.getText());
    }
    m_before = &run;
  }
  measure(run, isLast);
  addBreak(rare, isLast);
}

// The indents are remembered at once, even when the spacing gives no code. The spacing is
// remembered only when a code was written, so that small differences are measured from what the
// text really says.
void MsMTextContents::addParagraph(const MsTextParagraph& paragraph) {
  const double height = std::abs(m_node.getTextHeight());
  const auto unit = m_countsInHeights ? std::optional(convertLengthDgn2Dwg(height)) : std::nullopt;
  m_text += paragraph.indentation.toDwgCode(m_paragraph.indentation, unit);
  m_paragraph.indentation = paragraph.indentation;
  const double factor = paragraph.getDwgFactor(height);
  if (!paragraph.hasOwnLineSpacing || !differs(factor, m_paragraph.getDwgFactor(height))) return;
  const bool isAtLeast = paragraph.lineSpacingType == MsLineSpacingType::AtLeast;
  addCode(isAtLeast ? L"\\pxsa" : L"\\pse", L"%.2f;", factor);
  // The flag stays set from here on, and later indents are given the node's height as their unit.
  m_countsInHeights |= isAtLeast;
  m_paragraph = paragraph;
}

// A face is bold if the run says so or if its name does. A big font only goes with a font file, as
// the code for a typeface has no room for it.
KyString MsMTextContents::codeOfFont(const MsText& run) const {
  const MsTextParams& params = run.getParams();
  const MsFont* font = m_fonts.findOrCreateByNumber(run.getFont());
  bool isBoldFace = false;
  const KyString face = MsFonts::fontToFaceName(nameOf(font), isBoldFace);
  const KyString charset = L"|c" + KyString(std::to_wstring(font ? font->getCharset() : kCharsetOfUnknownFonts));
  if (isTypeface(font))
    return codeOfTypeface(face, params.bold || isBoldFace, isInItalicFace(params)) + charset + L"|p0;";
  const bool hasBigFont = font && params.bigFont;
  const KyString bigFont = hasBigFont ? nameOf(m_fonts.findOrCreateByNumber(*params.bigFont)) : KyString();
  return codeOfFontFile(face, bigFont) + charset + L";";
}

// Until the first code the letters have the font of the style, whatever a user makes of that.
void MsMTextContents::addFont(const MsText& run) {
  const KyString code = codeOfFont(run);
  // The code of the style ends with a separator, so the match covers whole names: \Ftxt| fits
  // \Ftxt|c0; but not \Ftxt2|c0;.
  const bool isOfStyle = !m_before && !m_fontOfStyle.isEmpty() && code.startsWith(m_fontOfStyle.view());
  if (!isOfStyle) m_text += code;
}

// An italic typeface leans by itself, a font file needs an angle for it.
void MsMTextContents::addSlant(const MsText& run) {
  double slant = run.getParams().slant.value_or(0.0);
  // An angle that is present but zero stands for italic letters without a lean of their own. In a
  // font file they get 13 degrees, written as 13.00, while a run with no angle at all stays
  // upright.
  if (run.getParams().slant && !differs(slant, 0.0)) {
    slant = isTypeface(m_fonts.findOrCreateByNumber(run.getFont())) ? 0.0 : kItalicSlant;
  }
  if (differs(slant, m_slant)) addCode(KyDbMText::obliqueChange(), L"%.2f;", slant / kDegree);
  m_slant = slant;
}

// A fraction has a line of its own, and begins no other.
void MsMTextContents::addLines(const MsTextParams& params) {
  const bool isFraction = params.fractionBar != MsFractionBar::NoFraction;
  // Before a fraction a line can be switched off but not on. If the next run wants the line, it is
  // switched on there, since the state still says off.
  const auto change = [&](bool& isOn, bool isWanted, const wchar_t* on, const wchar_t* off) {
    if (isOn == isWanted || (isWanted && isFraction)) return;
    m_text += isWanted ? on : off;
    isOn = isWanted;
  };
  change(m_isUnderlined, params.underlineOffset.has_value(), KyDbMText::underlineOn(), KyDbMText::underlineOff());
  change(m_isOverlined, params.overlineOffset.has_value(), KyDbMText::overlineOn(), KyDbMText::overlineOff());
}

// Until the first code the letters have the colour of the entity, whatever a cell or a user makes of that.
void MsMTextContents::addColor(std::uint32_t dgnColor) {
  KyCmColor color;
  // The first run that shows anything is compared with the node, and the later ones with the run
  // before.
  if (dgnColor == (m_before ? m_before->getColor() : m_node.getColor())) return;
  if (failed(convertColorDgn2Dwg(dgnColor, color))) return;  // the letters keep the one before
  m_text += codeOf(color);
}

// An empty result, as when the style's font can't be read, makes the first run write its own code.
// Otherwise the code must be built just as for a run, or the comparison in addFont never fits.
KyString MsMTextContents::codeOfFont(const KyDbTextStyleTableRecord& style) {
  KyString face;
  bool isBold = false, isItalic = false;
  int charset = 0, pitch = 0, family = 0;
  if (failed(style.font(face, isBold, isItalic, charset, pitch, family))) return {};
  if (!face.isEmpty()) return codeOfTypeface(face, isBold, isItalic) + L"|";
  const auto stem = [](const KyString& file) { return file.mid(0, file.findLast(L".")); };
  return codeOfFontFile(stem(style.fileName()), stem(style.bigFontFileName())) + L"|";
}

KyString MsMTextContents::codeOf(const KyCmColor& color) {
  if (color.colorMethod() != ColorMethod::TrueColor)
    return KyDbMText::colorChange() + KyString().format(L"%d;", color.colorIndex());
  // Red is in the lowest byte: red 255, green 128 and blue 0 give 255 + 128 * 256 = 33023.
  return KyString().format(L"\\c%d;", color.red() | color.green() << 8 | color.blue() << 16);
}

// Height and width are factors on those in force. They are rounded as they are written, so that no error adds up.
void MsMTextContents::addSizes(const MsText& run) {
  const double height = std::abs(run.getHeight());
  // Written so that a height that is not a number is turned away too. The sizes in force stay as
  // they are, and nothing is divided by zero.
  if (!(height >= kTiny)) return;
  const double spacing = run.getParams().characterSpacing;
  // Spacing is a length and tracking a factor of the height: 500 at a height of 100 would be 5 and
  // is held at 4. Zero and negative spacing mean normal tracking.
  const double tracking = spacing > kTiny ? std::clamp(spacing / height, kLeastTracking, kMostTracking) : 1.0;
  if (differs(tracking, m_tracking)) addCode(KyDbMText::trackChange(), L"%f;", tracking);
  m_tracking = tracking;

  // From 300 to 100 the factor is written as 0.333333, and 99.9999 is remembered. The next run of
  // 100 would need 1.000001, which is within the limit, so no code follows.
  const auto scale = [&](const wchar_t* letter, double& present, double wanted) {
    const double factor = std::round(1e6 * wanted / present) / 1e6;
    // A width of zero, or a present value of zero, gives no usable factor and leaves the size
    // alone.
    if (!(factor > 0.0) || !std::isfinite(factor) || std::abs(factor - 1.0) < 2e-6) return;
    addCode(letter, L"%fx;", factor);
    present *= factor;
  };
  scale(KyDbMText::heightChange(), m_height, height);
  scale(KyDbMText::widthChange(), m_widthFactor, std::abs(run.getWidth()) / height);
}

void MsMTextContents::addFraction(const MsText& run) {
  const MsTextParams& params = run.getParams();
  // Each fraction overwrites this, and text() puts it in front of everything, so the last fraction
  // decides for the whole text. That it is filled also tells hasFractions that there was one.
  m_alignment = KyDbMText::alignChange() + KyString().format(L"%d;", static_cast<int>(params.fractionAlignment));
  const KyString& denominator = run.getRare().denominator;
  m_text += KyDbMText::stackStart() + escapeStackText(run.getText());
  m_text += params.fractionBar == MsFractionBar::Horizontal ? L'/'
            : params.fractionBar == MsFractionBar::Diagonal ? L'#'
                                                            : L'^';
  // A single blank stands for no denominator: a raised 2 becomes 2^; after the start code.
  if (denominator != L" ") m_text += escapeStackText(denominator);
  m_text += L';';
}

// On failure nothing has been added yet, so that addRun can still write the plain text.
bool MsMTextContents::addField(const MsFieldRecord& field) {
  const MsFieldMap* map = MsFieldMap::current();
  KyString code;
  if (!map || failed(map->buildDwgFieldCode(field, code))) return false;
  m_text += code;
  return m_hasFields = true;
}

void MsMTextContents::addBreak(const MsText::Rare& run, bool isLast) {
  // An empty line at the end only counts for a text that does not hang from its top.
  if (isLast && convertTextJustDgn2Attachment(m_node.getJustification()) <= TextAttachment::TopRight) return;
  if (run.breakCode) m_text += breakCodesToDwg({&*run.breakCode, 1});
  // Where there is a width, the drawing breaks the lines by itself, but only at blanks.
  if (run.lineBreak && !(m_node.wrapsLines() && m_text.endsWith(L" "))) m_text += L"\\P";
}

// Every letter counts with its full width, or its height in vertical text, and the last run with
// one letter more. Four letters of 100 and a last run of two letters of 50 on the same line give
// 400 + 150 = 550. A run that breaks the line still belongs to the line it ends.
void MsMTextContents::measure(const MsText& run, bool isLast) {
  const double letter = std::abs(run.getParams().vertical ? run.getHeight() : run.getWidth());
  m_line += letter * static_cast<double>(run.getText().length() + (isLast ? 1 : 0));
  m_longestLine = std::max(m_longestLine, m_line);
  if (run.getRare().breakCode || run.getRare().lineBreak) m_line = 0.0;
}
