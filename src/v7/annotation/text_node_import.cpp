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
#include "text/text_placement.h"
#include "v7/annotation/text_node.h"
#include "v7/file/database.h"

namespace {

constexpr double kMost = 100.0;  // lines and blanks in one place: a damaged text can lie anywhere
constexpr double kLeastSpacing = 0.25, kMostSpacing = 4.0;  // of lines and of letters: the drawing's limits
constexpr double kFactorOfStep = 0.6;                       // the drawing's factor for a step of one letter height
constexpr double kRounding = 1e-3;                          // of sizes, in parts of the height
constexpr double kUors = 2.0;                               // how far rounding moves one text from another
constexpr double kNarrowestFont = 0.4, kWidestFont = 1.6;   // in parts of the size of its letters

// From one letter to the next. Some programs widen the spacing with the letters and some don't: the longer way counts,
// so that no word is taken for two.
double letterAdvance(const MsV7Text& text) {
  const double length = std::abs(text.getLength());
  const double spacing = text.getAttributes().spacing();
  return std::copysign(length + std::max(spacing, spacing * length / std::abs(text.getHeight())), text.getLength());
}

// One paragraph text shows them all in the height, width and slant of the first.
bool haveSameLetters(const MsV7Text& a, const MsV7Text& b) {
  const auto slant = [](const MsV7Text& text) {
    return text.getAttributes().hasSlant ? text.getAttributes().slant : 0.0;
  };
  return a.getHeightMultiplier() == b.getHeightMultiplier() &&
         std::abs(a.getLength() - b.getLength()) <= kRounding * std::abs(a.getHeight()) &&
         std::abs(slant(a) - slant(b)) <= kRounding;
}

double countedWidthOf(const MsV7Text& text) {
  return std::abs(letterAdvance(text)) * static_cast<double>(text.getText().length());
}

// As the program has measured it that wrote the text, whose letters can be narrower or wider than their size tells.
// Many programs write a range that is empty or far too large.
double measuredWidthOf(const MsV7Text& text) {
  const double counted = countedWidthOf(text);
  if (text.getAttributes().spacing() != 0.0) return counted;  // which some programs forget
  const KyGeVector3d size = text.getRangeHigh() - text.getRangeLow();
  const KyGeVector3d along = text.getPlace().toDesign(KyGeVector3d::kUnitX);
  const KyGeVector3d up = text.getPlace().toDesign(KyGeVector3d::kUnitY);
  const double height = std::abs(text.getHeight());
  const double x = std::abs(along.x), y = std::abs(along.y), z = std::abs(along.z);
  double width = (size.x - height * std::abs(up.x)) / x;
  if (y > x && y >= z) width = (size.y - height * std::abs(up.y)) / y;
  if (z > x && z > y) width = (size.z - height * std::abs(up.z)) / z;
  return width > kNarrowestFont * counted && width < kWidestFont * counted ? width : counted;
}

KyString spacingCode(const MsV7TextAttributes& look, double height) {
  const double tracking = std::clamp(1.0 + look.spacing() / height, kLeastSpacing, kMostSpacing);
  return KyDbMText::trackChange() + KyString().format(L"%f;", tracking);
}

KyString blanksFor(double letters) {
  return letters + 0.01 >= 1.0 ? KyString(static_cast<std::size_t>(std::min(letters + 0.01, kMost)), L' ') : KyString();
}

}  // namespace

Status MsV7TextNode::toDwgEntities(MsDwgEntities& entities) {
  entities.clear();
  if (!currentV7Database()) return Status::Busy;
  if (getChildCount() == 0) return Status::Ok;
  if (isExplodeTextNodeOption() || !fitsOneMText()) return toDwgTexts(entities);
  if (std::abs(text(0)->getHeight()) < kTiny || std::abs(text(0)->getLength()) < kTiny) return Status::Ok;
  const std::optional<Layout> layout = findLayout();
  return layout ? toDwgMText(*layout, entities) : toDwgTexts(entities);
}

bool MsV7TextNode::fitsOneMText() const {
  const KyGeVector3d along = m_place.toDesign(KyGeVector3d::kUnitX);
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7Text* line = text(i);
    if (!line || line->getAttributes().isVertical != m_attributes.isVertical || !haveSameLetters(*line, *text(0)) ||
        (line->getPlace().toDesign(KyGeVector3d::kUnitX) - along).length() > kRounding) {
      return false;
    }
  }
  return true;
}

KyGePoint3d MsV7TextNode::getParagraphOrigin() const {
  const KyGePoint3d& origin = getOrigin();
  const double height = m_heightMultiplier / v7::kTextSizeUnit;
  if (is3D()) return shiftBaselineOrigin(origin, m_justification, m_place.getOrientation(), height);
  const KyGePoint2d shifted =
      adjustBaselineOrigin2d({origin.x, origin.y}, m_justification, m_place.getRotation(), height);
  return {shifted.x, shifted.y, 0.0};
}

KyGeVector3d MsV7TextNode::mirrored(KyGeVector3d vector) const {
  if (text(0)->getLength() < 0.0) vector.x = -vector.x;
  if (text(0)->getHeight() < 0.0) vector.y = -vector.y;
  return vector;
}

KyGeVector3d MsV7TextNode::getStart(const MsV7Text& line) const {
  return mirrored(m_place.toText(line.getOrigin() - getOrigin()));
}

// What stands on one baseline: its height, and from where to where it reaches.
struct MsV7TextNode::Line {
  double y;
  double start, end;
  double measuredEnd;  // in the font of the program that wrote it
};

std::vector<MsV7TextNode::Line> MsV7TextNode::getLines() const {
  std::vector<Line> lines;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const KyGeVector3d start = getStart(*text(i));
    const bool isNew = lines.empty() || std::abs(start.y - lines.back().y) > 0.5 * std::abs(text(i)->getHeight());
    if (isNew) lines.push_back({start.y, start.x, start.x, start.x});
    lines.back().start = std::min(lines.back().start, start.x);
    lines.back().end = std::max(lines.back().end, start.x + countedWidthOf(*text(i)));
    lines.back().measuredEnd = std::max(lines.back().measuredEnd, start.x + measuredWidthOf(*text(i)));
  }
  return lines;
}

// The step between baselines that is near to the given one and leads to every line; 0 without one.
double MsV7TextNode::fitLineStep(const std::vector<Line>& lines, double step, double slack) {
  std::vector<double> steps{0.0};
  for (std::size_t i = 1; i < lines.size(); ++i) {
    const double more = std::round((lines[i - 1].y - lines[i].y) / step);
    if (!(more >= 1.0 && more <= kMost)) return 0.0;
    steps.push_back(steps.back() + more);
  }
  const double fitted = (lines.front().y - lines.back().y) / steps.back();
  for (std::size_t i = 1; i < lines.size(); ++i) {
    if (std::abs(lines.front().y - fitted * steps[i] - lines[i].y) > slack) return 0.0;
  }
  return std::abs(fitted - step) * steps.back() <= kUors ? step : fitted;  // or it would wander from trip to trip
}

// What all lines are centred on or end at: the usual place, or else that of the first line. None when they disagree.
std::optional<double> MsV7TextNode::findAnchor(const std::vector<Line>& lines, double column, double usual,
                                               double slack) {
  const auto anchorOf = [&](const Line& line, double Line::*end) {
    return line.start + column * (line.*end - line.start);
  };
  for (const bool isUsual : {true, false}) {
    for (double Line::*end : {&Line::end, &Line::measuredEnd}) {
      const double place = isUsual ? usual : anchorOf(lines.front(), end);
      const auto leadsThere = [&](const Line& line) { return std::abs(anchorOf(line, end) - place) <= slack; };
      if (std::ranges::all_of(lines, leadsThere)) return place;
    }
  }
  return std::nullopt;
}

// The lines tell where they stand, whatever the node says: other programs move the one without the other.
std::optional<MsV7TextNode::Layout> MsV7TextNode::findLayout() const {
  const double height = std::abs(text(0)->getHeight()), letter = std::abs(text(0)->getLength());
  Layout layout{.step = height + std::abs(m_lineSpacing),
                .spacing = getLineSpacingFactor(m_lineSpacing, height),
                .origin = getParagraphOrigin()};
  if (m_attributes.isVertical) return layout.spacing > kMostSpacing ? std::nullopt : std::optional(layout);

  const double slackAcross = 0.1 * height + kUors, slackAlong = 0.25 * letter + kUors;
  const std::vector<Line> lines = getLines();
  if (lines.size() > 1) {
    double least = lines[0].y - lines[1].y;
    for (std::size_t i = 2; i < lines.size(); ++i) least = std::min(least, lines[i - 1].y - lines[i].y);
    const double usual = fitLineStep(lines, layout.step, slackAcross);
    layout.step = usual > 0.0 ? usual : fitLineStep(lines, least, slackAcross);
    if (!(layout.step > 0.0)) return std::nullopt;
    layout.spacing = kFactorOfStep * layout.step / height;
  }
  if (layout.spacing > kMostSpacing) return std::nullopt;

  const TextAttachment attachment = convertTextJustDgn2Attachment(m_justification);
  const KyGeVector3d hung = mirrored(m_place.toText(layout.origin - getOrigin()));
  KyGeVector3d shift{0.0, getParagraphHang(attachment, lines.front().y, lines.back().y, height) - hung.y, 0.0};
  const double column = 0.5 * getColumn();
  if (column == 0.0) {
    shift.x = std::ranges::min(lines, {}, &Line::start).start - hung.x;
  } else {
    const std::optional<double> anchor = findAnchor(lines, column, hung.x, slackAlong);
    if (!anchor) return std::nullopt;
    shift.x = *anchor - hung.x;
  }
  for (double KyGeVector3d::*way : {&KyGeVector3d::x, &KyGeVector3d::y}) {
    if (std::abs(shift.*way) <= kRounding * height + kUors) shift.*way = 0.0;
  }
  layout.origin = layout.origin + m_place.toDesign(mirrored(shift));
  return layout;
}

// In their own colours, and with what the node takes from the reference of its block.
Status MsV7TextNode::toDwgTexts(MsDwgEntities& entities) {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    std::unique_ptr<KyDbObject> object;
    MsV7GrElement* line = MsV7GrElement::cast(getChild(i));
    if (!line) continue;
    const std::uint16_t saved = line->setSymbologyFlags(getSymbologyFlags());
    Status status = line->toDwgEntity(object);
    line->setSymbologyFlags(saved);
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

Status MsV7TextNode::toDwgMText(const Layout& layout, MsDwgEntities& entities) {
  KyDbObjectId style;
  if (Status status = currentV7Database()->createTextStyleForFont(m_font, m_attributes.isVertical, style);
      failed(status)) {
    return status;
  }

  // Mirrored texts are read from behind.
  const KyGeVector3d along = m_place.toDesign(mirrored(KyGeVector3d::kUnitX));
  const KyGeVector3d up = m_place.toDesign(mirrored(KyGeVector3d::kUnitY));

  auto mtext = std::make_unique<KyDbMText>();
  FirstFailure result;
  result.add(mtext->setTextStyle(style));
  result.add(mtext->setFlowDirection(TextFlow::ByStyle));
  result.add(mtext->setNormal(along.crossProduct(up)));
  result.add(mtext->setDirection(along));
  result.add(mtext->setAttachment(convertTextJustDgn2Attachment(m_justification)));
  result.add(mtext->setLocation(m_place.toDwg(layout.origin)));
  result.add(mtext->setTextHeight(convertLengthDgn2Dwg(std::abs(text(0)->getHeight()))));
  result.add(mtext->setLineSpacingStyle(LineSpacing::Exactly));
  result.add(mtext->setLineSpacingFactor(std::max(layout.spacing, kLeastSpacing)));
  result.add(mtext->setContents(getDwgContents(layout.step)));
  if (failed(result.status())) return result.status();

  if (Status status = applySymbology(*mtext); failed(status)) return status;
  entities.push_back(std::move(mtext));
  return Status::Ok;
}

KyString MsV7TextNode::getDwgContents(double lineStep) const {
  KyString contents;
  const auto code = [&](const wchar_t* letter, const wchar_t* format, double value) {
    contents += letter;
    contents += KyString().format(format, value);
  };
  const double height = std::abs(text(0)->getHeight());
  const double width = std::abs(text(0)->getLength()) / height;
  if (std::abs(width - 1.0) > 1e-5) code(KyDbMText::widthChange(), L"%f;", width);
  if (m_attributes.hasSlant && std::abs(m_attributes.slant) > kTiny) {
    code(KyDbMText::obliqueChange(), L"%.2f;", m_attributes.slant * 180.0 / kPi);
  }
  if (m_attributes.hasCharacterSpacing) contents += spacingCode(m_attributes, height);
  if (m_attributes.hasUnderline) contents += KyDbMText::underlineOn();
  // Lines that begin further right than others are indented. In other columns they begin anywhere.
  const bool hasIndents = getColumn() == 0 && !m_attributes.isVertical;
  double left = getStart(*text(0)).x, indent = 0.0;
  for (std::size_t i = 1; i < getChildCount(); ++i) left = std::min(left, getStart(*text(i)).x);
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const KyString gap = i > 0 ? getDwgGap(*text(i - 1), *text(i), lineStep) : KyString();
    contents += gap;
    if (hasIndents && (i == 0 || gap.endsWith(L"\\P"))) {
      const double distance = getStart(*text(i)).x - left;
      const double wanted = distance > kUors ? std::round(distance / height / kRounding) * kRounding : 0.0;
      if (wanted != indent) code(L"\\pxi", L"%g,l0;", wanted);
      indent = wanted;
    }
    if (i > 0) contents += getDwgChange(*text(i - 1), *text(i));
    appendRunText(contents, text(i)->getText());
  }
  return contents;
}

// What lies between two texts: ends of lines, or blanks where a tab was.
KyString MsV7TextNode::getDwgGap(const MsV7Text& before, const MsV7Text& next, double lineStep) const {
  const KyGeVector3d step = m_place.toText(next.getOrigin() - before.getOrigin());
  const bool isVertical = m_attributes.isVertical;
  const double height = std::abs(before.getHeight());
  const double across = std::abs(isVertical ? step.x : step.y);
  KyString gap;
  if (across > 0.5 * height) {
    const double lines = std::clamp(std::round(across / lineStep), 1.0, kMost);
    for (int i = 0; i < static_cast<int>(lines); ++i) gap += L"\\P";
    return gap;
  }
  const double letters = isVertical ? -step.y / before.getHeight() : step.x / letterAdvance(before);
  return blanksFor(letters - static_cast<double>(before.getText().length()));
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
  if (std::abs(spread) > 1.0 + kRounding * height) codes += spacingCode(next.getAttributes(), height);  // whole UORs
  std::uint16_t color;
  if (next.getColor() != before.getColor() && succeeded(convertColorDgn2DwgIndex(next.getColor(), color))) {
    codes += KyDbMText::colorChange() + KyString().format(L"%d;", color);
  }
  return codes;
}
