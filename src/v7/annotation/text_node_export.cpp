// Paragraph texts become text nodes: one text for each piece that the drawing lays them out in.

#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"
#include "text/fragment_layout.h"
#include "text/text_conversion.h"
#include "text/text_placement.h"
#include "text/text_styles.h"
#include "v7/annotation/text_node.h"
#include "v7/file/database.h"

namespace {

constexpr std::uint8_t kMostLetters = 255;  // of one text

// Hands out the numbers of text nodes, from 0 on. It lives in the conversion data of the file, so
// the count runs on from one paragraph to the next; after 65535 it starts at 0 again.
class TextNodeNumbers {
 public:
  std::uint16_t getTextNodeNumber() const { return m_next; }
  void advanceTextNodeNumber() { ++m_next; }

 private:
  std::uint16_t m_next = 0;
};

// A slant of next to nothing sets no flag, so it does not cause a linkage by itself. The underline
// depends on the height: 10 UORs store 0.2 * 1000 / 6 * 10, about 333.
void takeLook(const KyDbMTextFragment& fragment, double height, MsV7TextAttributes& attributes) {
  if (fragment.isUnderlined) attributes.setUnderlineSpacing(height);
  if (std::abs(fragment.obliqueAngle) > kTiny) attributes.setSlant(fragment.obliqueAngle);
}

// A fraction in one line of vertical text lies across it and takes the room of its longer half.
double fractionWidth(const KyString& text) {
  const std::size_t slash = text.find(L"/");
  // Without a slash, or with nothing behind it, the full width stays, which also keeps a lone
  // slash from dividing by zero. In 1/16 the longer half has 2 of 3 letters, so the result is two
  // thirds.
  if (slash == KyString::npos || slash + 1 == text.length()) return 1.0;
  const std::size_t longerHalf = std::max(slash, text.length() - slash - 1);
  return static_cast<double>(longerHalf) / static_cast<double>(text.length() - 1);
}

void recordLosses(const KyDbMText& mtext, const MsTextFragments& fragments, const KyGiTextStyle& style) {
  recordStruckOutWords(mtext);
  // Stays empty when the style has no font of design files; a font that a fragment names then
  // never matches and goes to recordLostFont.
  const KyString kept = isDgnFontStyle(style) ? withoutShapeExtension(style.fileName()) : KyString();
  MsV7LostLooks looks{.masked = mtext.backgroundFillOn()};
  for (const KyDbMTextFragment& fragment : fragments) {
    looks.bold |= fragment.bold;
    looks.italic |= fragment.italic;
    looks.overlined |= fragment.isOverlined;
    looks.stacked |= fragment.isStackTop;
    const KyString& font = fragment.typeface.isEmpty() ? fragment.fontName : fragment.typeface;
    if (!withoutShapeExtension(font).equalsNoCase(kept)) recordLostFont(font);
  }
  recordLostLooks(looks);
}

}  // namespace

Status MsV7TextNode::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  if (!object) return Status::MissingObject;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  // The base class has answered for its own part only. This stays false until takeDwgMText is
  // done, so Ok alone does not mean that a node was made.
  handled = false;
  if (const KyDbText* line = KyDbText::cast(object)) {
    KyDbMText mtext;
    if (Status status = convertDwgTextToMTextV7(*line, mtext); failed(status)) return status;
    // The line itself goes along as the entity, so that colours and fields are looked up on the
    // object of the drawing and not on the temporary paragraph.
    return takeDwgMText(mtext, *line, handled);
  }
  const KyDbMText* mtext = KyDbMText::cast(object);
  return mtext ? takeDwgMText(*mtext, *mtext, handled) : Status::Ok;
}

Status MsV7TextNode::takeDwgMText(const KyDbMText& mtext, const KyDbEntity& entity, bool& handled) {
  const double height = convertLengthDwg2Dgn(mtext.textHeight());
  if (height < kTiny) return Status::Ok;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  KyGiTextStyle style;
  if (Status status = loadTextStyle(mtext.textStyle(), style); failed(status)) return status;
  m_font = getDgnFontNumberFromDwgStyle(style);
  m_justification = convertAttachmentDwg2Dgn(mtext.attachment());
  m_attributes.isVertical = mtext.flowDirection() == TextFlow::TopToBottom ||
                            (mtext.flowDirection() == TextFlow::ByStyle && style.isVertical());
  // The place and the vertical flag have to be set before the texts are made: each text copies the
  // place, and the flag decides how it is built.
  const MsV7TextPlace::Seen seen = m_place.setFromDwg(mtext.location(), mtext.normal(), mtext.rotation());

  MsTextFragments fragments;
  mtext.explodeFragments([&](const KyDbMTextFragment& fragment) { return fragments.push_back(fragment), true; });
  MsTextStackTable stacks;
  stacks.parse(mtext.contentsText(), MsTextStackTable::Separators::V7);
  if (needsFragmentLayout(fragments, stacks)) {
    if (m_attributes.isVertical) {
      layoutFragmentsHorizontal(fragments);
    } else {
      layoutFragmentsVertical(fragments, stacks.getAlignment(0));
    }
  }
  recordLosses(mtext, fragments, style);
  recordFixedField(entity);
  if (Status status = makeV7TextsFromFragments(fragments, seen, entity); failed(status)) return status;
  if (getChildCount() == 0) return Status::Ok;

  // This refers to a child, so its last use has to come before splitChildren, which may replace
  // texts.
  const MsV7Text& first = *text(0);
  m_lengthMultiplier = first.getLengthMultiplier();
  m_heightMultiplier = first.getHeightMultiplier();
  m_attributes = first.getAttributes();
  setColor(first.getColor());
  // The drawing counts from baseline to baseline: five thirds of its text height, times its factor. Larger letters can
  // spread the lines.
  const double lineHeight =
      mtext.lineSpacingStyle() == LineSpacing::AtLeast ? std::max(height, std::abs(first.getHeight())) : height;
  // Only the gap between the letters is stored. With a height of 12, a factor of 1 and a first
  // text of 12, 20 - 12 leaves 8. With a first text of 18, AtLeast gives 30 - 18 = 12, other
  // styles 20 - 18 = 2. A factor of 0.5 at height 12 would give 10 - 12, which is held to 0.
  m_lineSpacing = std::max(mtext.lineSpacingFactor() * lineHeight * 5.0 / 3.0 - std::abs(first.getHeight()), 0.0);
  m_maxLength = kMostLetters;
  auto& numbers = file->conversionData<TextNodeNumbers>();
  // Taken only once there are texts, so a paragraph that yields none uses up no number.
  m_nodeNumber = numbers.getTextNodeNumber();
  numbers.advanceTextNodeNumber();
  MsV7Elements before;  // texts put nothing there
  splitChildren(*file, before);
  computeRange();
  handled = true;
  return Status::Ok;
}

Status MsV7TextNode::makeV7TextsFromFragments(const MsTextFragments& fragments, MsV7TextPlace::Seen seen,
                                              const KyDbEntity& entity) {
  for (const KyDbMTextFragment& fragment : fragments) {
    if (fragment.text.isEmpty()) continue;  // the half that a fraction lacks
    std::uint32_t color = 0;
    if (Status status = convertEntityColorDwg2Dgn(fragment.color, color, &entity); failed(status)) return status;
    std::unique_ptr<MsV7Text> text = makeV7TextFromFragment(fragment, seen);
    text->setColor(static_cast<std::uint8_t>(color));
    // Keeps the greatest length so far within a byte: after 40, a text of 25 letters leaves 40,
    // and one of 300 makes it 255.
    m_maxUsed = static_cast<std::uint8_t>(std::clamp<std::size_t>(text->getText().length(), m_maxUsed, kMostLetters));
    addChild(std::move(text));
  }
  return Status::Ok;
}

std::unique_ptr<MsV7Text> MsV7TextNode::makeV7TextFromFragment(const KyDbMTextFragment& fragment,
                                                               MsV7TextPlace::Seen seen) const {
  std::unique_ptr<MsV7Text> text = MsV7Text::create(is3D());
  text->setLevel(getLevel());
  text->setLineStyle(getLineStyle());
  text->setWeight(getWeight());
  text->setFont(m_font);
  text->setJustification(m_justification);
  text->convertSpecialCharacters(fragment.text);
  text->setPlace(m_place);
  // Has to follow setPlace, which brings the origin of the node along.
  text->setOrigin(m_place.fromDwg(fragment.location));

  const double height = convertLengthDwg2Dgn(fragment.height);
  double length = height * fragment.widthFactor;
  MsV7TextAttributes& attributes = text->attributes();
  takeLook(fragment, height, attributes);
  if (!m_attributes.isVertical) {
    if (std::abs(fragment.trackingFactor - 1.0) > kTiny) {
      // A factor of 1.2 at a height of 10 puts 2 UORs between letters; a factor below 1 gives a
      // negative spacing.
      attributes.setCharacterSpacing((fragment.trackingFactor - 1.0) * height);
    }
  } else if (fragment.isStackTop) {
    // Measured on the converted letters, not on those of the fragment, as these are what the text
    // will hold.
    length *= fractionWidth(text->getText());
  } else {
    attributes.isVertical = true;
  }
  // Needs the place and the vertical flag set above. The calls after it depend on their order too:
  // replacing letters needs the size, and the range has to cover the final letters.
  text->setTextSize(length, height, {.inY = seen == MsV7TextPlace::Seen::FromBehind});
  text->replaceLostLetters();
  text->computeRange();
  return text;
}
