// Text nodes become paragraph texts, or, on request, a text for each piece that the drawing lays them out in.
#include "core/session/first_failure.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "text/justification.h"
#include "text/mtext_parser.h"
#include "text/text_conversion.h"
#include "text/text_placement.h"
#include "v8/file/database.h"
#include "v8/text/font.h"
#include "v8/text/fragment_texts.h"
#include "v8/text/graphics_processor.h"
#include "v8/text/mtext_contents.h"
#include "v8/text/style_conversion.h"

namespace {

constexpr int kEvaluateAlways = 63;
constexpr double kLeastBackground = 1.0, kMostBackground = 5.0;  // the drawing's limits

// The text's own style where it has the letters of the run, else another one of the file, else one made for them.
Status findStyleOfRun(const KyDbMTextFragment& run, bool isVertical, MsTextStyle* own, KyDbObjectId& style) {
  // Tries three sources in turn: the text's own style, an entry of the file's table, and a style
  // made on the spot. The first two must pass the same test of font, weight, lean and direction.
  MsDatabase& file = *currentV8Database();
  const KyString name = fontNameOf(run);
  std::uint32_t font;
  // A font name that cannot be resolved ends the search, and runsToDwgTexts then takes the
  // paragraph's own style.
  if (!file.getFontHeader()->resolveFontName(name, font)) return Status::NothingMade;
  // fromGiTextStyle marks a slanted style as italic, so an upright run that leans by, say, 0.26
  // radians must look among the italic entries too.
  const bool isItalic = run.italic || std::abs(run.obliqueAngle) > kTiny;  // as styles that lean are
  // Either font may match, because the table files a style under its big font as well. A null
  // entry does not fit, which covers both a missing own style and a search without result.
  const auto fits = [&](const MsTextStyle* entry) {
    return entry && (entry->getFontNumber() == font || entry->getBigFontNumber() == font) &&
           entry->isBold() == run.bold && entry->isItalic() == isItalic && entry->isVertical() == isVertical;
  };
  if (fits(own)) return deriveDwgTextStyle(*own, style);
  // The table's key has font, bold and italic but not the direction, so a find is tested again: a
  // horizontal style found for a vertical run is passed over.
  if (MsTextStyle* other = file.getTextStyleHeader()->findByFontAndBold(name, run.bold, isItalic); fits(other)) {
    return deriveDwgTextStyle(*other, style);
  }
  // Serves only as a pattern for deriveDwgTextStyle and is not added to the table here. The run's
  // angle is left out, since runsToDwgTexts sets it on the text itself.
  MsTextStyle made;
  made.setFonts({.font = font, .bold = run.bold, .italic = run.italic});
  made.setVertical(isVertical);
  return deriveDwgTextStyle(made, style);
}

// Parses the paragraph into runs, collects their drawn fragments and makes one text at the place
// of each fragment. A text is pushed as soon as it is complete, so those of earlier runs stay in
// the list when a later one fails.
Status runsToDwgTexts(const KyDbMText& mtext, bool isVertical, MsTextStyle* own, MsDwgEntities& entities) {
  MsTextRunRecord record;
  if (Status status = record.parseDwgMText(openTextField(mtext).get(), &mtext); failed(status)) return status;
  record.isVertical = isVertical;
  record.collectDwgFragments(mtext);
  for (const MsTextRun& run : record.runs()) {
    const KyDbMTextFragment& fragment = run.fragment;
    KyDbObjectId style;
    if (failed(findStyleOfRun(fragment, isVertical, own, style))) style = mtext.textStyle();
    auto text = std::make_unique<KyDbText>(
        fragment.location, applyUnderlineOverlineCodes(fragment.text, fragment.isUnderlined, fragment.isOverlined),
        style, fragment.height, mtext.rotation());
    KyCmColor color;
    color.setPacked(fragment.color.packed());
    FirstFailure result;
    // The paragraph's properties go first so that the run's colour, set after them, has the last
    // word. All setters run before the status is looked at.
    result.add(text->setPropertiesFrom(mtext));
    result.add(text->setColor(color));
    result.add(text->setNormal(fragment.normal));
    result.add(text->setWidthFactor(std::max(fragment.widthFactor, kLeastDwgWidthFactor)));
    result.add(text->setOblique(limitDwgOblique(fragment.obliqueAngle)));
    if (failed(result.status())) return result.status();
    // Neither the tracking nor the background is set on the new text, so both go to the records of
    // losses. A background is recorded for each run, not once for the paragraph.
    recordLostSpacing(fragment.text, fragment.trackingFactor);
    if (mtext.backgroundFillOn()) recordTextLoss(MsLoss::TextMask, fragment.text);
    entities.push_back(std::move(text));
  }
  return Status::Ok;
}

// Takes the place of setContents when the contents hold fields. A failed evaluation does not stop
// the import; only setField decides the result.
Status setFieldContents(KyDbMText& mtext, const KyString& contents) {
  auto field = std::make_unique<KyDbField>(contents);
  (void)field->evaluate(kEvaluateAlways, currentDwgDatabase());  // what has no value yet shows as "####"
  return mtext.setField(L"TEXT", field);
}

}  // namespace

// Ends in one of three ways: texts along an element, one paragraph text, or that paragraph split
// into its runs. The paragraph is built in the last case too, because the runs are read from it.
Status MsTextNode::toDwgEntities(MsDwgEntities& entities) {
  const bool explode = isExplodeTextNodeOption();
  m_isExploded = false;  // an open file keeps it from the last import
  if (explode && m_isAlongElement) return TextNodeGraphicsProcessor::explodeAlongElement(*this, entities);
  // Without children the node succeeds and adds nothing; toDwgMText would return NothingMade for
  // it.
  if (getChildCount() == 0) return Status::Ok;
  std::unique_ptr<KyDbMText> mtext;
  if (Status status = toDwgMText(mtext); failed(status)) return status;
  if (!explode) {
    entities.push_back(std::move(mtext));
    return Status::Ok;
  }
  // The colour must be on the paragraph before it is split, as each text takes its properties from
  // there.
  if (Status status = applyColorToEntity(*mtext); failed(status)) return status;
  // Tells applyToDwgObjects, which runs later, to keep the colours of the runs.
  m_isExploded = true;
  MsTextStyle* own = currentV8Database()->getTextStyleHeader()->findByElementId(m_params.textStyleId);
  return runsToDwgTexts(*mtext, m_params.vertical, own, entities);
}

// The texts of an exploded node have the colours of their runs.
Status MsTextNode::applyToDwgObjects(const MsOpenEntities& entities) {
  if (!m_isExploded) return MsGrElement::applyToDwgObjects(entities);
  // The colours are saved before the base class treats the entities and put back by index
  // afterwards, so the order of the entities must not change in between.
  std::vector<KyCmColor> colors;
  for (const KyDbEntity* entity : entities) colors.push_back(entity->color());
  FirstFailure result;
  result.add(MsGrElement::applyToDwgObjects(entities));
  for (std::size_t i = 0; i < entities.size(); ++i) result.add(entities[i]->setColor(colors[i]));
  return result.status();
}

Status MsTextNode::toDwgMText(std::unique_ptr<KyDbMText>& mtext) {
  // Cleared first and filled only at the end, so a caller sees null after any failure.
  mtext.reset();
  auto made = std::make_unique<KyDbMText>();
  if (Status status = applySymbology(*made); failed(status)) return status;
  if (getChildCount() == 0) return Status::NothingMade;
  const MsText* first = getRun(0);
  if (!first) return Status::MissingObject;
  // Letters without height or width skip all four steps, and the result is then an empty paragraph
  // that has only its symbology.
  if (std::abs(first->getHeight()) >= kTiny && std::abs(first->getWidth()) >= kTiny) {
    // The order matters: applyContents reads the style that applyTextStyle has set, and may
    // replace its line spacing style.
    for (const auto step : {&MsTextNode::applyTextStyle, &MsTextNode::applyBackground, &MsTextNode::applyOrientation,
                            &MsTextNode::applyContents}) {
      if (Status status = (this->*step)(*made); failed(status)) return status;
    }
  }
  mtext = std::move(made);
  return Status::Ok;
}

Status MsTextNode::applyTextStyle(KyDbMText& mtext) const {
  KyDbObjectId style;
  if (Status status = findDwgTextStyleForText(style, m_params.textStyleId, m_font, m_params.vertical); failed(status)) {
    return status;
  }
  const auto* record = kydbPeek<KyDbTextStyleTableRecord>(style);
  const TextFlow own = m_params.vertical ? TextFlow::TopToBottom : TextFlow::LeftToRight;
  const double height = std::abs(m_textHeight);
  FirstFailure result;
  result.add(mtext.setTextStyle(style));
  // The flow is left to the style only when the style's record agrees with the node; otherwise, or
  // without a record, the node's own direction is written out.
  result.add(mtext.setFlowDirection(record && record->isVertical() == m_params.vertical ? TextFlow::ByStyle : own));
  result.add(mtext.setTextHeight(convertLengthDgn2Dwg(height)));
  result.add(mtext.setLineSpacingStyle(
      m_paragraph.lineSpacingType == MsLineSpacingType::AtLeast ? LineSpacing::AtLeast : LineSpacing::Exactly));
  result.add(mtext.setLineSpacingFactor(m_paragraph.getDwgFactor(height)));
  return result.status();
}

Status MsTextNode::applyBackground(KyDbMText& mtext) const {
  const std::optional<MsTextBackground>& background = m_params.background;
  KyCmColor color;
  // A colour that cannot be converted drops the whole background before any setter has run, and
  // the text is still imported.
  if (!background || failed(convertColorDgn2Dwg(background->color, color))) return Status::Ok;  // without it
  FirstFailure result;
  result.add(mtext.setBackgroundFill(true));
  result.add(mtext.setUseBackgroundColor(background->color == MsTextBackground::kOfTheView));
  result.add(mtext.setBackgroundFillColor(color));
  const double scale = background->scale;
  // Scales are kept between 1 and 5: 7 becomes 5, and 0.5 becomes 1.
  result.add(mtext.setBackgroundScaleFactor(scale > kLeastBackground ? std::min(scale, kMostBackground) : 1.0));
  return result.status();
}

// A paragraph text cannot be mirrored, but it can be seen from behind.
Status MsTextNode::applyOrientation(KyDbMText& mtext) const {
  // Each flag turns one axis round, and the normal follows from both. Backwards alone gives -X and
  // +Y, so the normal is -Z and the text is seen from behind. Both flags give -X and -Y, whose
  // normal is +Z again: a half turn in the plane.
  const KyGeVector3d along = m_place.along() * (m_params.backwards ? -1.0 : 1.0);
  const KyGeVector3d up = m_place.up() * (m_params.upsideDown ? -1.0 : 1.0);
  FirstFailure result;
  result.add(mtext.setAttachment(convertTextJustDgn2Attachment(m_justification)));
  result.add(mtext.setNormal(along.crossProduct(up)));
  result.add(mtext.setDirection(along));
  result.add(mtext.setLocation(convertPointDgn2Dwg(m_place.origin)));
  return result.status();
}

Status MsTextNode::applyContents(KyDbMText& mtext) const {
  MsFonts* fonts = currentV8Database()->getFontHeader();
  if (!fonts) return Status::MissingObject;
  const MsMTextContents contents(*this, *fonts, kydbPeek<KyDbTextStyleTableRecord>(mtext.textStyle()));
  FirstFailure result;
  // Comes after applyTextStyle and overrides its choice, so that lines may move apart for tall
  // fractions.
  if (contents.hasFractions()) result.add(mtext.setLineSpacingStyle(LineSpacing::AtLeast));
  result.add(contents.hasFields() ? setFieldContents(mtext, contents.text()) : mtext.setContents(contents.text()));
  // The width is set only for a node that wraps. Along an element the longest line counts in place
  // of the document's width.
  if (wrapsLines()) {
    result.add(mtext.setWidth(convertLengthDgn2Dwg(m_isAlongElement ? contents.longestLine() : m_documentWidth)));
  }
  result.add(mtext.setHeight(convertLengthDgn2Dwg(m_nominalHeight)));
  // Contents with fields do not go through the editor, nor does a paragraph on which a setter
  // failed.
  if (succeeded(result.status()) && !contents.hasFields()) {
    KyDbTextEditor::createDbTextEditor(&mtext)->closeEditor(1);  // lets the host put the codes into its own form
  }
  return result.status();
}
