/*
 * Holds a single run of text and carries it between the drawing and the file. From a drawing, the
 * text is read into size, looks and place by one shared method, whichever way its style was given.
 * To a file, createElement prepares a block from the style and toElement then fills it and uses it
 * up, so the two must be called in this order. Towards a drawing, only stand-alone letters are
 * converted here. Lengths in the members are in the file's units, and are converted where a
 * drawing's entity is read or written.
 */
#include "v8/text/text.h"

#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/dgn/text/text_element.h"
#include "platform/host/annotation/text_frame.h"
#include "platform/host/geometry/ge.h"
#include "text/text_placement.h"
#include "v8/file/database.h"
#include "v8/text/field.h"
#include "v8/text/font.h"
#include "v8/text/style_conversion.h"

namespace {

constexpr std::uint32_t kSpacingInHeights = 2;  // the library's type of character spacing

}  // namespace

MsText::MsText(bool is3d) : MsGrElement(dgntype::kText, is3d) {}
MsText::~MsText() = default;

std::unique_ptr<MsText> MsText::create(bool is3d) {
  if (is3d) return std::make_unique<MsText3D>();
  return std::make_unique<MsText2D>();
}

// Reading makes nothing: all runs without rare values share one empty record. Only the writing
// access below gives a run a record of its own.
const MsText::Rare& MsText::getRare() const {
  static const Rare none;
  return m_rare ? *m_rare : none;
}

MsText::Rare& MsText::rare() {
  if (!m_rare) m_rare = std::make_unique<Rare>();
  return *m_rare;
}

double MsText::getRotation() const { return angleInPlane(m_place.along(), m_place.normal()); }

// An estimate that gives every letter the full size, and a fraction the length of its longer part.
// Five letters of 100 by 120 take 500 by 120, and written vertically 100 by 600 downwards from the
// origin. Backwards text runs the other way from its start.
void MsText::getRange() {
  const auto letters = static_cast<double>(std::max(m_text.length(), getRare().denominator.length()));
  const KyGeVector3d along = m_place.along() * (m_width * (m_params.vertical ? 1.0 : letters));
  const KyGeVector3d up = m_place.up() * (m_height * (m_params.vertical ? -letters : 1.0));
  const KyGePoint3d &start = m_place.origin, end = m_params.backwards ? start - along : start + along;
  setRange(MsElementRange::around(std::array{start, end, start + up, end + up}));
}

// ---- From a file.

void MsText::readRunProperties(const RunProperties& run, DgnFile& file) {
  m_width = run.GetFontSize().x;
  // The height must be known before the spacing and the background below, which are worked out
  // from it.
  m_height = run.GetFontSize().y;
  findDgnFontNumber(file, run.GetFont(), m_font);
  // A big font counts only if a number is found for it, otherwise the run has none.
  if (std::uint32_t number; run.GetBigFontCP() && findDgnFontNumber(file, *run.GetBigFontCP(), number)) {
    m_params.bigFont = number;
  }
  if (run.HasColor()) setColor(run.GetColor());
  m_params.textStyleId = run.GetTextStyleId();
  m_params.bold = run.IsBold();
  m_params.italic = run.IsItalic();
  // Kept even when it is zero: an angle that is present but zero tells that the letters are italic
  // without a lean of their own.
  if (run.IsItalic()) m_params.slant = run.GetCustomSlantAngle();
  if (run.IsUnderlined()) m_params.underlineOffset = run.GetUnderlineOffset();
  if (run.IsOverlined()) m_params.overlineOffset = run.GetOverlineOffset();
  // The spacing is kept as a length. A factor of 0.5 at a height of 200 becomes 100, and
  // setRunProperties divides by the height again.
  const bool isFactor = run.GetCharacterSpacingType() == kSpacingInHeights;
  m_params.characterSpacing = run.GetCharacterSpacingValue() * (isFactor ? m_height : 1.0);
  if (run.ShouldUseBackground()) {
    const DgnTextBackground& background = run.GetBackgroundStyle();
    // The gap around the letters is kept as a scale: 50 at a height of 200 gives 1.25. Without a
    // height the scale is 1, which means no gap.
    m_params.background = {background.fillColor, 1.0 + (m_height == 0.0 ? 0.0 : background.borderGap.y / m_height)};
  }
}

// ---- To a drawing: only the letters along an element. Texts of a file are placed by text_node_import.cpp.

Status MsText::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  object.reset();
  // A text without letters or without a size is no failure, but leaves the object null, so callers
  // must look at the object as well as the status. Sizes that are not numbers end here too.
  if (!(std::abs(m_width) >= kTiny && std::abs(m_height) >= kTiny) || m_text.isEmpty()) {
    return Status::Ok;
  }
  KyDbObjectId style;
  if (Status status = findDwgTextStyleForText(style, m_params.textStyleId, m_font, m_params.vertical); failed(status)) {
    return status;
  }
  auto text = std::make_unique<KyDbText>();
  // The steps all run even after one has failed, and the first failure is what is told. The entity
  // is only handed over when none failed.
  FirstFailure result;
  result.add(applySymbology(*text));
  result.add(text->setTextStyle(style));
  // The entity gets the size without its sign. What negative sizes mean for the direction is left
  // to applyOrientation.
  result.add(text->setHeight(convertLengthDgn2Dwg(std::abs(m_height))));
  result.add(text->setOblique(limitDwgOblique(m_params.slant.value_or(0.0))));
  // A ratio above the limit leaves the width factor that the new text has, while one that is too
  // small is raised to the least.
  if (const double ratio = std::abs(m_width / m_height); ratio <= kMostDwgWidthFactor) {
    result.add(text->setWidthFactor(std::max(ratio, kLeastDwgWidthFactor)));
  }
  result.add(text->setTextString(
      applyUnderlineOverlineCodes(m_text, m_params.underlineOffset.has_value(), m_params.overlineOffset.has_value())));
  result.add(applyOrientation(*text));
  // Comes last, since the alignment is worked out from the style, the size and the direction set
  // above.
  result.add(alignDwgText(*text));
  if (succeeded(result.status())) object = std::move(text);
  return result.status();
}

Status MsText::applyOrientation(KyDbText& text) const {
  // Width and height both negative amount to half a turn. As the entity has neither sign, the
  // rotation takes it over: 30 degrees become -150.
  const bool isTurnedAround = is3d() && m_width < 0.0 && m_height < 0.0;
  FirstFailure result;
  result.add(text.mirrorInX(m_params.backwards));
  result.add(text.mirrorInY(m_params.upsideDown));
  result.add(text.setNormal(m_place.normal()));
  result.add(text.setRotation(getRotation() - (isTurnedAround ? kPi : 0.0)));
  return result.status();
}

Status MsText::alignDwgText(KyDbText& text) const {
  if (!currentDwgDatabase()) return Status::MissingObject;
  const MsTextModes modes = convertTextJustDgn2Dwg(m_justification);
  const KyGePoint3d point = convertPointDgn2Dwg(m_place.origin);
  FirstFailure result;
  result.add(text.setHorizontalMode(modes.horizontal));
  result.add(text.setVerticalMode(modes.vertical));
  // The modes must be set before this question is asked. A text with the default alignment is
  // placed by its position, any other by its alignment point, from which updateAlignment then
  // works out the position.
  result.add(text.hasDefaultAlignment() ? text.setPosition(point) : text.setAlignmentPoint(point));
  result.add(text.updateAlignment(currentDwgDatabase()));
  return result.status();
}

// ---- From a drawing.

Status MsText::fromDwgEntity(const KyDbObject* object, bool& handled) {
  if (!object) return Status::MissingObject;
  if (Status status = MsGrElement::fromDwgEntity(object, handled); failed(status)) return status;
  // The base class may have set this, but only a text that was really filled in counts as handled.
  // An empty text therefore gives Ok and stays unhandled.
  handled = false;
  const KyDbText* text = KyDbText::cast(object);
  if (!text) return Status::InvalidInput;
  MsDwgStyleRecord style;
  if (Status status = getDgnTextParamsFromDwgStyle(text->textStyle(), style); failed(status)) return status;
  // The text has a slant of its own, and a style that leans is only italic for that.
  style.italic = style.italic && style.slant == 0.0;
  // Slant and width are those of the text and not of its style, even where the style came from an
  // entry.
  style.slant = text->oblique();
  style.widthFactor = text->widthFactor();
  m_textStyle = style.dgnStyle;
  fillFromDwgText(*text, style, handled);
  return Status::Ok;
}

// Here the caller gives the style, and its slant and width factor are used as they are. The entry
// is looked up by the name of the style and may be missing.
Status MsText::fromDwgText(const KyDbObject* object, const KyGiTextStyle& style, bool& handled) {
  if (!object) return Status::MissingObject;
  if (Status status = MsGrElement::fromDwgEntity(object, handled); failed(status)) return status;
  handled = false;
  const KyDbText* text = KyDbText::cast(object);
  const MsDatabase* file = currentV8Database();
  if (!text || !file || !file->getTextStyleHeader()) return Status::InvalidInput;
  MsDwgStyleRecord record;
  if (Status status = readGiTextStyle(style, record); failed(status)) return status;
  // readGiTextStyle does not fill in these two, so they are taken from the style here.
  record.backwards = style.isBackward();
  record.upsideDown = style.isUpsideDown();
  m_textStyle = static_cast<const MsTextStyle*>(file->getTextStyleHeader()->findEntry(style.styleName()));
  fillFromDwgText(*text, record, handled);
  return Status::Ok;
}

// Whatever its alignment, the text is placed by the start of its baseline, and a vertical one by its top.
void MsText::fillFromDwgText(const KyDbText& text, const MsDwgStyleRecord& style, bool& handled) {
  const MsPlainText plain = convertDwgFormatCodes(convertLetterCodes(text.textString()));
  // Returns before anything is changed or marked as handled.
  if (plain.text.isEmpty()) return;
  m_text = plain.text;
  m_font = style.font;
  m_justification = style.vertical ? dgnjustification::kLeftTop : dgnjustification::kLeftBaseline;
  m_height = convertLengthDwg2Dgn(text.height());
  // A height of 200 with a width factor of 0.8 gives letters 160 wide.
  m_width = m_height * style.widthFactor;

  if (style.bigFont != 0) m_params.bigFont = style.bigFont;
  // A slant that is practically zero is not stored at all, so that setRunProperties does not make
  // the letters italic for it.
  if (std::abs(style.slant) > kTiny) m_params.slant = style.slant;
  if (plain.isUnderlined) m_params.underlineOffset = kLineOffset * std::abs(m_height);
  if (plain.isOverlined) m_params.overlineOffset = kLineOffset * std::abs(m_height);
  // A line from the style replaces one from the codes in the text, together with its offset, and
  // so has to be set after it.
  if (style.underline) m_params.underlineOffset = std::abs(m_height);
  if (style.overline) m_params.overlineOffset = std::abs(m_height);
  m_params.bold = style.bold;
  m_params.italic = style.italic;
  m_params.vertical = style.vertical;
  // The text and its style can each ask for this, and both together still mean backwards once, not
  // twice.
  m_params.backwards = text.isMirroredInX() || style.backwards;
  m_params.upsideDown = text.isMirroredInY() || style.upsideDown;

  // The directions have to be settled before this, because the place depends on whether the text
  // runs backwards.
  m_place.setFromDwg(text.position(), text.normal(), directionInPlane(text.normal(), text.rotation()), is3d(),
                     m_params.backwards);
  // The origin is moved with the help of the height, and only for horizontal text, as vertical
  // text hangs from its top.
  if (m_params.upsideDown && !style.vertical) {
    m_place.origin = fixUpsideDownOrigin(m_place.origin, m_place.orientation, m_height);
  }
  // Needs the final origin, sizes and directions, so nothing that changes them may come after it.
  getRange();
  handled = true;
}

// ---- To a file.

Status createTextBlock(const MsTextStyle* style, const MsTextParams& params, const MsTextPlace& place,
                       DgnModelRef& model, std::shared_ptr<TextBlock>& block) {
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  // The style may be just the first of the file, so it is only a start, and what the text says
  // itself is set over it.
  const std::shared_ptr<DgnTextStyle> dgnStyle = findDgnTextStyle(style, *file->getDgnFile());
  block = dgnStyle ? TextBlock::Create(*dgnStyle, &model) : nullptr;
  if (!block) return Status::DgnLibraryFailed;
  // The properties start from the style, and the three directions always come from the text, even
  // when they are off.
  TextBlockProperties properties = TextBlockProperties::Create(*dgnStyle);
  properties.SetIsVertical(params.vertical);
  properties.SetIsUpsideDown(params.upsideDown);
  properties.SetIsBackwards(params.backwards);
  block->SetProperties(properties);
  place.applyTo(*block);
  return Status::Ok;
}

// The block waits in the member until toElement takes it.
Status MsText::createElement(EditElementHandle&, DgnModelRef& model) {
  return createTextBlock(m_textStyle, m_params, m_place, model, m_textBlock);
}

Status MsText::toElement(EditElementHandle& handle) {
  // The block is taken out of the member, so that a second call without a new createElement fails
  // instead of adding the letters twice.
  const std::shared_ptr<TextBlock> block = std::exchange(m_textBlock, nullptr);
  if (!block) return Status::InvalidInput;
  ParagraphProperties paragraph = block->GetParagraphPropertiesForAdd();
  paragraph.SetJustification(m_justification);
  block->SetParagraphPropertiesForAdd(paragraph);
  // Paragraph and run properties apply to what is added after them, so both must be set before the
  // fragment is appended.
  if (Status status = setRunProperties(*block); failed(status)) return status;
  appendFragment(*block);
  if (failed(TextHandlerBase::CreateElement(handle, *block))) return Status::DgnLibraryFailed;
  return MsGrElement::toElement(handle);
}

Status MsText::setRunProperties(TextBlock& block) const {
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  MsFonts* fonts = file->getFontHeader();
  if (!fonts) return Status::MissingObject;
  RunProperties run = block.GetRunPropertiesForAdd();
  // A font that isn't found leaves the one that the block has from its style. The big font is
  // different: without one, it is cleared.
  if (const DgnFont* font = fonts->findDgnFont(m_font)) run.SetFont(*font);
  run.SetBigFont(m_params.bigFont ? fonts->findDgnFont(*m_params.bigFont) : nullptr);
  run.SetFontSize({m_width, m_height});
  run.SetColor(getColor());
  run.SetIsBold(m_params.bold);
  run.SetIsItalic(m_params.italic || m_params.slant);  // only italic letters can lean
  run.SetCustomSlantAngle(m_params.slant.value_or(0.0));
  run.SetIsUnderlined(m_params.underlineOffset.has_value());
  run.SetUnderlineOffset(m_params.underlineOffset.value_or(0.0));
  run.SetIsOverlined(m_params.overlineOffset.has_value());
  run.SetOverlineOffset(m_params.overlineOffset.value_or(0.0));
  run.SetShouldUseBackground(m_params.background.has_value());
  if (const std::optional<MsTextBackground>& background = m_params.background) {
    // Turns the scale back into gaps: 1.25 gives a quarter of the letter's width and height on the
    // two axes.
    const double gap = std::abs(1.0 - background->scale);
    run.SetBackgroundStyle({.fillColor = background->color,
                            .borderColor = background->color,
                            .borderGap = {gap * m_width, gap * m_height}});
  }
  // Without spacing the block keeps what its style says. Otherwise the length becomes a factor
  // again, 100 at a height of 200 being written as 0.5.
  if (m_params.characterSpacing != 0.0) {
    run.SetCharacterSpacingType(kSpacingInHeights);
    run.SetCharacterSpacingValue(m_params.characterSpacing / m_height);
  }
  block.SetRunPropertiesForAdd(run);
  return Status::Ok;
}

void MsText::appendFragment(TextBlock& block) const {
  const Rare& rare = getRare();
  // A fraction goes first, so a field code in the same run is not looked at. Bar and alignment are
  // passed on as the numbers of their enumerations, which must therefore keep their values.
  if (m_params.fractionBar != MsFractionBar::NoFraction) {
    block.AppendStackedFraction(m_text, rare.denominator, static_cast<std::uint32_t>(m_params.fractionBar),
                                static_cast<std::uint32_t>(m_params.fractionAlignment));
  } else if (rare.dwgFieldCode.isEmpty()) {
    block.AppendText(m_text);
  } else if (!appendDgnField(block, rare.dwgFieldCode, m_text)) {
    // The field becomes fixed text: the reader still sees the same letters, and the loss is
    // recorded because they no longer follow their source.
    recordTextLoss(MsLoss::FixedField, m_text);
    block.AppendText(m_text);
  }
}
