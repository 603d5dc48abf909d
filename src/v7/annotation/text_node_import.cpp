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
constexpr double kRounding = 1e-3;                          // of sizes, in parts of the height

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

KyString spacingCode(const MsV7TextAttributes& look, double height) {
  const double tracking = std::clamp(1.0 + look.spacing() / height, kLeastSpacing, kMostSpacing);
  return KyDbMText::trackChange() + KyString().format(L"%f;", tracking);
}

KyString blanksFor(double letters) {
  return letters + 0.01 >= 1.0 ? KyString(static_cast<std::size_t>(std::min(letters + 0.01, kMost)), L' ') : KyString();
}

}  // namespace

Status MsV7TextNode::toDwgTextNode(std::vector<std::unique_ptr<KyDbEntity>>& entities) {
  entities.clear();
  if (!currentV7Database()) return Status::Busy;
  if (getChildCount() == 0) return Status::Ok;
  if (isExplodeTextNodeOption() || !fitsOneMText()) return toDwgTexts(entities);
  const double height = std::abs(text(0)->getHeight());
  if (height < kTiny || std::abs(text(0)->getLength()) < kTiny) return Status::Ok;
  const double spacing = getLineSpacingFactor(m_lineSpacing, height);
  return spacing > kMostSpacing ? toDwgTexts(entities) : toDwgMText(std::max(spacing, kLeastSpacing), entities);
}

bool MsV7TextNode::fitsOneMText() const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7Text* line = text(i);
    if (!line || line->getAttributes().isVertical != m_attributes.isVertical || !haveSameLetters(*line, *text(0))) {
      return false;
    }
  }
  return hangsFromOrigin();
}

// The drawing hangs a paragraph text from its own letters. Lines that end or are centred there can be wider than the
// letters tell.
bool MsV7TextNode::hangsFromOrigin() const {
  if (m_attributes.isVertical) return true;
  KyDbExtents letters;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const KyGePoint3d start = KyGePoint3d() + m_place.toText(text(i)->getOrigin() - getOrigin());
    letters.addPoint(start);
    letters.addPoint(start + text(i)->getExtent());
  }
  const KyGeVector3d size = letters.maxPoint() - letters.minPoint();
  const double height = std::abs(text(0)->getHeight());
  const double slack = 0.5 * std::abs(text(0)->getLength()) + (getColumn() == 0 ? 0.0 : 0.5 * size.x);
  return letters.minPoint().x <= slack && letters.maxPoint().x >= -slack &&  //
         letters.minPoint().y <= height && letters.maxPoint().y >= -height;
}

// In their own colours, and with what the node takes from the reference of its block.
Status MsV7TextNode::toDwgTexts(std::vector<std::unique_ptr<KyDbEntity>>& entities) {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    std::unique_ptr<KyDbObject> object;
    MsV7GrElement* line = MsV7GrElement::cast(getChild(i));
    if (!line) continue;
    const std::uint16_t saved = line->setSymbologyFlags(getSymbologyFlags());
    Status status = line->applyToDwgEntity(object);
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

Status MsV7TextNode::applyToDwgEntities(const std::vector<KyDbEntity*>& entities) {
  for (KyDbEntity* entity : entities) {
    const bool hasColor = KyDbText::cast(entity);
    if (Status status = hasColor ? setDwgProperties(*entity) : applyColorAndConvertTo(*entity); failed(status)) {
      return status;
    }
  }
  return Status::Ok;
}

Status MsV7TextNode::toDwgMText(double spacing, std::vector<std::unique_ptr<KyDbEntity>>& entities) {
  KyDbObjectId style;
  if (Status status = currentV7Database()->createTextStyleForFont(m_font, m_attributes.isVertical, style);
      failed(status)) {
    return status;
  }

  // Mirrored texts are read from behind.
  const KyGeVector3d along = m_place.toDesign(KyGeVector3d::kUnitX) * (m_lengthMultiplier < 0.0 ? -1.0 : 1.0);
  const KyGeVector3d up = m_place.toDesign(KyGeVector3d::kUnitY) * (m_heightMultiplier < 0.0 ? -1.0 : 1.0);
  const double nodeHeight = m_heightMultiplier / v7::kTextSizeUnit;
  KyGePoint3d location = getOrigin();
  if (is3D()) {
    location = shiftBaselineOrigin(location, m_justification, m_place.getOrientation(), nodeHeight);
  } else {
    const KyGePoint2d shifted =
        adjustBaselineOrigin2d({location.x, location.y}, m_justification, m_place.getRotation(), nodeHeight);
    location = {shifted.x, shifted.y, 0.0};
  }

  auto mtext = std::make_unique<KyDbMText>();
  FirstFailure result;
  result.add(mtext->setTextStyle(style));
  result.add(mtext->setFlowDirection(TextFlow::ByStyle));
  result.add(mtext->setNormal(along.crossProduct(up)));
  result.add(mtext->setDirection(along));
  result.add(mtext->setAttachment(convertTextJustDgn2Attachment(m_justification)));
  result.add(mtext->setLocation(m_place.toDwg(location)));
  result.add(mtext->setTextHeight(convertLengthDgn2Dwg(std::abs(text(0)->getHeight()))));
  result.add(mtext->setLineSpacingStyle(LineSpacing::Exactly));
  result.add(mtext->setLineSpacingFactor(spacing));
  result.add(mtext->setContents(getDwgContents()));
  if (failed(result.status())) return result.status();

  if (Status status = applySymbology(*mtext); failed(status)) return status;
  entities.push_back(std::move(mtext));
  return Status::Ok;
}

KyString MsV7TextNode::getDwgContents() const {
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
  double left = getStart(*text(0));
  for (std::size_t i = 1; i < getChildCount(); ++i) left = std::min(left, getStart(*text(i)));
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const KyString gap = i > 0 ? getDwgGap(*text(i - 1), *text(i)) : KyString();
    contents += gap;
    if (hasIndents && (i == 0 || gap.endsWith(L"\\P"))) contents += blanksFor(getStart(*text(i)) - left);
    if (i > 0) contents += getDwgChange(*text(i - 1), *text(i));
    appendRunText(contents, text(i)->getText());
  }
  return contents;
}

double MsV7TextNode::getStart(const MsV7Text& line) const {
  const double advance = letterAdvance(line);
  return std::abs(advance) < kTiny ? 0.0 : m_place.toText(line.getOrigin() - getOrigin()).x / advance;
}

// What lies between two texts: ends of lines, or blanks where a tab was.
KyString MsV7TextNode::getDwgGap(const MsV7Text& before, const MsV7Text& next) const {
  const KyGeVector3d step = m_place.toText(next.getOrigin() - before.getOrigin());
  const bool isVertical = m_attributes.isVertical;
  const double height = std::abs(before.getHeight());
  const double across = std::abs(isVertical ? step.x : step.y);
  KyString gap;
  if (across > 0.5 * height) {
    const double lines = std::clamp(std::round(across / (height + std::abs(m_lineSpacing))), 1.0, kMost);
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
