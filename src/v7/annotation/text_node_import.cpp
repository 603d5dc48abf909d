// Text nodes become paragraph texts, or one text for each of theirs.

#include "common/drawing/symbol_tables.h"
#include "core/session/first_failure.h"
#include "core/session/options.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"
#include "text/format_codes.h"
#include "text/paragraph_layout.h"
#include "text/text_placement.h"
#include "v7/annotation/text_node.h"
#include "v7/file/database.h"

namespace {

constexpr double kLeastTracking = 0.25, kMostTracking = 4.0;  // the drawing's limits
constexpr double kRounding = 1e-3;                            // of sizes, in parts of the height
constexpr double kNarrowestFont = 0.4, kWidestFont = 1.6;     // in parts of the size of its letters

// From one letter to the next. Some programs widen the spacing with the letters and some don't: the longer way counts,
// so that no word is taken for two.
double letterAdvance(const MsV7Text& text) {
  // Both sizes count without their signs. With length 50, height 100 and spacing 20 the candidates
  // are 20 and 10, so the advance is 70; with length 200 they are 20 and 40, so it is 240. The
  // height must not be zero, which toDwgEntities sees to before it asks for the paragraph.
  const double length = std::abs(text.getLength());
  const double spacing = text.getAttributes().spacing();
  return length + std::max(spacing, spacing * length / std::abs(text.getHeight()));
}

// One paragraph text shows them all in the height, width and slant of the first.
bool haveSameLetters(const MsV7Text& a, const MsV7Text& b) {
  const auto slant = [](const MsV7Text& text) {
    return text.getAttributes().hasSlant ? text.getAttributes().slant : 0.0;
  };
  // The lengths keep their signs, so a text that is mirrored against the first does not match it,
  // and the node falls apart into single texts.
  return a.getHeightMultiplier() == b.getHeightMultiplier() &&
         std::abs(a.getLength() - b.getLength()) <= kRounding * std::abs(a.getHeight()) &&
         std::abs(slant(a) - slant(b)) <= kRounding;
}

// As the program has measured it that wrote the text, whose letters can be narrower or wider than their size tells.
// Many programs write a range that is empty or far too large, forget the spacing, or leave out blanks at the end.
std::optional<double> measuredWidthOf(const MsV7Text& text, double counted) {
  if (text.getAttributes().spacing() != 0.0 || text.getAttributes().isVertical || text.getText().endsWith(L" ")) {
    return std::nullopt;
  }
  const KyGeVector3d size = text.getRangeHigh() - text.getRangeLow();
  const KyGeVector3d along = text.getPlace().toDesign(KyGeVector3d::kUnitX);
  const KyGeVector3d up = text.getPlace().toDesign(KyGeVector3d::kUnitY);
  const double height = std::abs(text.getHeight());
  const double x = std::abs(along.x), y = std::abs(along.y), z = std::abs(along.z);
  // Along an axis the box of a turned line spans width * |along| + height * |up|, which is solved
  // for the width here. Turned by 30 degrees, 100 wide and 20 high, it spans 86.6 + 10 = 96.6 in
  // x, and (96.6 - 10) / 0.866 gives 100 again.
  double width = (size.x - height * std::abs(up.x)) / x;
  // The axis nearest to the line replaces x, which is no divisor for an upright line. For a unit
  // vector the largest part is at least 0.577.
  if (y > x && y >= z) width = (size.y - height * std::abs(up.y)) / y;
  if (z > x && z > y) width = (size.z - height * std::abs(up.z)) / z;
  // A width counted as 200 accepts a measure between 80 and 320. An empty text, counted as 0,
  // cannot pass both tests and gets no measured width.
  const bool isLikely = width > kNarrowestFont * counted && width < kWidestFont * counted;
  return isLikely ? std::optional(width) : std::nullopt;
}

KyString spacingCode(const MsV7TextAttributes& look, double height) {
  // Spacing 50 at height 100 gives 1.5; 400 would give 5 and is held at 4, and -90 would give 0.1
  // and is held at 0.25.
  const double tracking = std::clamp(1.0 + look.spacing() / height, kLeastTracking, kMostTracking);
  return KyDbMText::trackChange() + KyString().format(L"%f;", tracking);
}

}  // namespace

Status MsV7TextNode::toDwgEntities(MsDwgEntities& entities) {
  entities.clear();
  if (!currentV7Database()) return Status::Busy;
  if (getChildCount() == 0) return Status::Ok;
  recordLostLinks();
  // The contents carry colour codes only from the second text on, and toDwgTexts compares each
  // text with the node's colour, so this has to come before both.
  if (const MsV7Text* first = text(0)) setColor(first->getColor());  // the header shows nothing itself
  // fitsOneMText also makes sure that every child is a text. The methods for the paragraph use
  // text(0) and text(i) without a check, so they may run only after it.
  if (isExplodeTextNodeOption() || !fitsOneMText()) return toDwgTexts(entities);
  // Such letters give no entity but still count as success. Behind this line the height serves as
  // a divisor.
  if (std::abs(text(0)->getHeight()) < kTiny || std::abs(text(0)->getLength()) < kTiny) return Status::Ok;
  const std::optional<MsParagraphLayout> layout = layOutParagraph(getParagraph());
  return layout ? toDwgMText(*layout, entities) : toDwgTexts(entities);
}

bool MsV7TextNode::fitsOneMText() const {
  const KyGeVector3d along = m_place.toDesign(KyGeVector3d::kUnitX);
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7Text* line = text(i);
    // A missing text ends the test before text(0) is used, which matters for the first child. The
    // difference of two unit vectors is nearly their angle in radians, so lines may stray from the
    // node's direction by about 0.06 degrees.
    if (!line || line->getAttributes().isVertical != m_attributes.isVertical || !haveSameLetters(*line, *text(0)) ||
        (line->getPlace().toDesign(KyGeVector3d::kUnitX) - along).length() > kRounding) {
      return false;
    }
  }
  return true;
}

KyGePoint3d MsV7TextNode::getParagraphOrigin() const {
  const KyGePoint3d& origin = getOrigin();
  const double height = v7::textSizeOf(m_heightMultiplier);
  if (is3D()) return shiftBaselineOrigin(origin, m_justification, m_place.getOrientation(), height);
  const KyGePoint2d shifted =
      adjustBaselineOrigin2d({origin.x, origin.y}, m_justification, m_place.getRotation(), height);
  return {shifted.x, shifted.y, 0.0};
}

// Undoes itself when applied twice, so it works both ways: getParagraph uses it after turning into
// the frame of the text, toDwgMText before turning out of it.
KyGeVector3d MsV7TextNode::mirrored(KyGeVector3d vector) const {
  if (text(0)->getLength() < 0.0) vector.x = -vector.x;
  if (text(0)->getHeight() < 0.0) vector.y = -vector.y;
  return vector;
}

MsNodeParagraph MsV7TextNode::getParagraph() const {
  const auto fromOrigin = [&](const KyGePoint3d& point) {
    const KyGeVector3d way = mirrored(m_place.toText(point - getOrigin()));
    // A vertical text is laid out as if it were a line: down becomes x, and left becomes y. A
    // point 50 to the right and 300 below, (50, -300), turns into (300, -50).
    return m_attributes.isVertical ? KyGePoint2d{-way.y, -way.x} : KyGePoint2d{way.x, way.y};
  };
  const double height = std::abs(text(0)->getHeight());
  MsNodeParagraph paragraph{.texts = {},
                            .letterHeight = height,
                            .letterWidth = std::abs(text(0)->getLength()),
                            .lineSpacing = m_lineSpacing,
                            .attachment = convertTextJustDgn2Attachment(m_justification),
                            .hook = fromOrigin(getParagraphOrigin()),
                            .isVertical = m_attributes.isVertical};
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7Text& line = *text(i);
    const double advance = m_attributes.isVertical ? height : letterAdvance(line);
    const double width = advance * static_cast<double>(line.getText().length());
    paragraph.texts.push_back({fromOrigin(line.getOrigin()), advance, width, measuredWidthOf(line, width)});
  }
  return paragraph;
}

// In their own colours, and with what the node takes from the reference of its block.
Status MsV7TextNode::toDwgTexts(MsDwgEntities& entities) {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    std::unique_ptr<KyDbObject> object;
    MsV7GrElement* line = MsV7GrElement::cast(getChild(i));
    if (!line) continue;
    // The child borrows the flags of the node just for its conversion. They are put back before
    // any return, so a failure does not leave them behind.
    const std::uint16_t saved = line->setSymbologyFlags(getSymbologyFlags());
    Status status = line->toDwgEntity(object);
    line->setSymbologyFlags(saved);
    // The node has the colour of its first text by now: texts that share it are coloured through
    // the node, the others by themselves.
    if (object && succeeded(status)) status = (line->getColor() == getColor() ? this : line)->applyColor(*object);
    if (failed(status)) {
      entities.clear();
      return status;
    }
    if (auto entity = takeAs<KyDbEntity>(std::move(object))) entities.push_back(std::move(entity));
  }
  return Status::Ok;
}

Status MsV7TextNode::applyToDwgObjects(const MsOpenEntities& entities) {
  for (KyDbEntity* entity : entities) {
    const bool hasColor = KyDbText::cast(entity);
    if (Status status = hasColor ? setDwgProperties(*entity) : finishDwgObject(*entity); failed(status)) {
      return status;
    }
  }
  return Status::Ok;
}

Status MsV7TextNode::toDwgMText(const MsParagraphLayout& layout, MsDwgEntities& entities) {
  KyDbObjectId style;
  if (Status status = currentV7Database()->createTextStyleForFont(m_font, m_attributes.isVertical, style);
      failed(status)) {
    return status;
  }

  // Mirrored texts are read from behind.
  const KyGeVector3d along = m_place.toDesign(mirrored(KyGeVector3d::kUnitX));
  const KyGeVector3d up = m_place.toDesign(mirrored(KyGeVector3d::kUnitY));
  const KyGePoint3d origin = getParagraphOrigin() + along * layout.shift.x + up * layout.shift.y;

  auto mtext = std::make_unique<KyDbMText>();
  FirstFailure result;
  result.add(mtext->setTextStyle(style));
  result.add(mtext->setFlowDirection(TextFlow::ByStyle));
  // One mirrored axis turns the normal round. With both mirrored the signs cancel: the normal
  // stays, and the text is only turned by half a turn.
  result.add(mtext->setNormal(along.crossProduct(up)));
  result.add(mtext->setDirection(along));
  result.add(mtext->setAttachment(convertTextJustDgn2Attachment(m_justification)));
  result.add(mtext->setLocation(m_place.toDwg(origin)));
  result.add(mtext->setTextHeight(convertLengthDgn2Dwg(std::abs(text(0)->getHeight()))));
  result.add(mtext->setLineSpacingStyle(LineSpacing::Exactly));
  result.add(mtext->setLineSpacingFactor(layout.lineSpacingFactor));
  result.add(mtext->setContents(getDwgContents(layout)));
  if (failed(result.status())) return result.status();

  if (Status status = applySymbology(*mtext); failed(status)) return status;
  entities.push_back(std::move(mtext));
  return Status::Ok;
}

KyString MsV7TextNode::getDwgContents(const MsParagraphLayout& layout) const {
  KyString contents;
  const auto code = [&](const wchar_t* letter, const wchar_t* format, double value) {
    contents += letter;
    contents += KyString().format(format, value);
  };
  const double height = std::abs(text(0)->getHeight());
  const double width = std::abs(text(0)->getLength()) / height;
  if (std::abs(width - 1.0) > 1e-5) code(KyDbMText::widthChange(), L"%f;", width);
  const MsV7TextAttributes& look = text(0)->getAttributes();  // from which the codes behind it count
  if (look.hasSlant && std::abs(look.slant) > kTiny) {
    code(KyDbMText::obliqueChange(), L"%.2f;", look.slant * 180.0 / kPi);
  }
  if (look.hasCharacterSpacing) contents += spacingCode(look, height);
  if (look.hasUnderline) contents += KyDbMText::underlineOn();
  double indent = 0.0;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    // Needs one gap for each child, in the order in which getParagraph listed the texts.
    const MsParagraphLayout::Gap& gap = layout.gaps[i];
    for (int line = 0; line < gap.lines; ++line) contents += L"\\P";
    contents += KyString(static_cast<std::size_t>(gap.blanks), L' ');
    // Written only on a change, as an indent holds until the next code: 0, 5, 5, 0 gives one at
    // the first 5 and one at the last 0.
    if (gap.indent != indent) code(L"\\pxi", L"%g,l0;", gap.indent);
    indent = gap.indent;
    // The look of the first text already stands before the loop. Coming after the gap, an
    // underline that starts with a later text leaves out the blanks before it.
    if (i > 0) contents += getDwgChange(*text(i - 1), *text(i));
    appendRunText(contents, text(i)->getText());
  }
  return contents;
}

// Codes for what looks different from here on.
KyString MsV7TextNode::getDwgChange(const MsV7Text& before, const MsV7Text& next) {
  KyString codes;
  const bool isUnderlined = next.getAttributes().hasUnderline;
  if (isUnderlined != before.getAttributes().hasUnderline) {
    codes += isUnderlined ? KyDbMText::underlineOn() : KyDbMText::underlineOff();
  }
  const double height = std::abs(next.getHeight());
  const double spread = next.getAttributes().spacing() - before.getAttributes().spacing();
  // At height 500 the threshold is 1.5: a difference of one unit counts as rounding and gets no
  // code, a difference of two gets one.
  if (std::abs(spread) > 1.0 + kRounding * height) codes += spacingCode(next.getAttributes(), height);  // whole UORs
  std::uint16_t color;
  if (next.getColor() != before.getColor() && succeeded(convertColorDgn2DwgIndex(next.getColor(), color))) {
    codes += KyDbMText::colorChange() + KyString().format(L"%d;", color);
  }
  return codes;
}
