// Label lines, which become a text with length and direction of a line, and notes, which become a leader with a text.

#include "core/values/tolerance.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/geometry/ge.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimension/dimension_import.h"
#include "v8/dimstyle/terminator_blocks.h"
#include "v8/file/dictionary.h"

namespace {

// Two more vertices, on a cubic that leaves the text at a slant and runs straight into the arrow.
void bendLeader(KyDbLeader& leader) {
  constexpr double kSlant = 0.9;
  const KyGePoint3d end = leader.vertexAt(1);
  const KyGeVector3d back = leader.vertexAt(0) - end;
  const double angle = angleInPlane(back, leader.normal());
  // A level leader gives no side to bend to and stays straight.
  if (std::abs(std::sin(angle)) < kTiny) return;
  // The turn brings the direction at the text to 0.9 radians past the level, on the side away from
  // the arrow. At an angle of 1 it is -1.9, which gives -0.9; at 2 it is about 2.04, which gives
  // pi + 0.9.
  const double turn = angle <= kPi / 2    ? -(angle + kSlant)
                      : angle < kPi       ? kPi - angle + kSlant
                      : angle < 1.5 * kPi ? -(angle - kPi + kSlant)
                                          : 2 * kPi - angle + kSlant;
  const KyGeVector3d nearArrow = back * 0.9;
  const KyGeVector3d nearText = (back * 0.2).rotateBy(turn, leader.normal());
  // The new vertices lie on the cubic with the controls end, end + nearText, end + nearArrow and
  // the arrow. At 1/2 the weights are 3, 3 and 1 over 8, at 1/3 they are 12, 6 and 1 over 27. The
  // end is overwritten here and appended again last, which keeps the order from arrow to text.
  leader.setVertexAt(1, end + (back + nearArrow * 3 + nearText * 3) / 8);
  leader.appendVertex(end + (back + nearArrow * 6 + nearText * 12) / 27);
  leader.appendVertex(end);
}

struct NoteSizes {
  double width;  // of the whole text
  double height;
  double letterWidth;
  double gap;
  double lift;
};
struct NotePlace {
  KyGeVector3d direction;
  KyGePoint3d location;  // top left
  KyGePoint3d hook;
};

// The text is readable and lies on the side that the last segment points to, or above that segment.
NotePlace placeNote(const KyGePoint3d& last, const KyGeVector3d& away, const KyGeVector3d& normal,
                    const NoteSizes& size, const DimElementStyle& style) {
  const double angle = angleInPlane(away, normal);
  const bool isLeft = angle > kPi / 2 && angle < 1.5 * kPi;
  // A text along a segment that points left is turned round, or it would stand on its head.
  const KyGeVector3d direction = style.isTextHorizontal ? normal.perpendicularVector() : isLeft ? -away : away;
  const KyGeVector3d up = normal.crossProduct(direction);
  const double clearance = size.gap + (style.isTextHorizontal ? 2 * size.letterWidth : 0.0);
  // To the left, the text begins its whole width before the end: a width of 20 and a clearance of
  // 5 put it from -25 to -5.
  double along = isLeft ? -(size.width + clearance) : clearance;
  // Text above its segment covers it back towards the arrow. Where the segment points left, the
  // direction is already turned that way, so the text starts at the end itself.
  if (!style.isTextHorizontal && !style.isTextInline) along = isLeft ? 0.0 : -size.width;

  const double rise = style.isTextInline ? size.height / 2 : size.height + size.lift;
  const KyGePoint3d location = last + direction * along + up * rise;
  // With height 4, lift 1 and gap 2 the text's top is 5 above the end and the hook 6 above it.
  if (!style.isTextInline) return {direction, location, location + up * (size.gap - size.lift)};
  const double reach = size.gap + (style.isTextHorizontal ? size.height : 0.0);
  return {direction, location, last + direction * (isLeft ? -reach : reach)};
}

}  // namespace

Status MsDimensionImport::convertLabelLine() {
  if (m_points.size() != 2) return Status::InvalidInput;
  const KyGeVector3d line = hostPoint(1) - hostPoint(0);
  // A scale near zero would show any length as 0, so it counts as 1.
  const double scale = std::abs(m_style.linearScale) > kTiny ? std::abs(m_style.linearScale) : 1.0;
  // The angle leaves z out while the length keeps it: a line of (3, 0, 4) shows 5 and 0 degrees.
  const double angle = angleInPlane({line.x, line.y, 0.0}, KyGeVector3d::kUnitZ);
  std::vector<KyString> texts;
  for (const auto& [point, text] : m_texts) texts.push_back(text.contents);
  const DimOwnTexts which = texts.empty()       ? DimOwnTexts::None
                            : texts.size() == 1 ? DimOwnTexts::First
                                                : DimOwnTexts::Both;
  const KyString contents =
      labelLineContents(m_style.options().value1077, formatDecimal(line.length() * scale, 4, false),
                        formatDecimal(angle * 180.0 / kPi, 4, false) + L"%%d", which, texts);
  auto text = std::make_unique<KyDbMText>();
  if (const KyDbOpened<KyDbDimStyleTableRecord> style(m_dimStyle, OpenMode::Read); style) {
    text->setTextStyle(style->dimtxsty());
  }
  text->setNormal(getNormal());
  (void)text->setDirection(line);
  text->setTextHeight(std::abs(convertLengthDgn2Dwg(m_style.textHeight)));
  text->setAttachment(TextAttachment::MiddleCenter);
  // The one segment has its offset at the last point.
  text->setLocation(hostPoint(0) + line.normal() * convertLengthDgn2Dwg(m_points[1].textOffset.x));
  text->setContents(contents);
  return append(std::move(text)).status();
}

Status MsDimensionImport::convertNote() {
  if (m_points.size() < 2) return Status::Ok;
  const auto leader = append(std::make_unique<KyDbLeader>());
  if (!leader) return leader.status();
  if (m_hasOwnDimStyle) leader->setStyle(m_dimStyle);
  leader->setPlane(KyGePlane(hostPoint(0), KyDbNormal(m_record.axisZ())));
  for (std::size_t i = 0; i < m_points.size(); ++i) leader->appendVertex(hostPoint(i));
  // A spline through two vertices would still be straight, so such a leader is bent first.
  if (m_style.options().flag405) {
    if (leader->numVertices() == 2) bendLeader(*leader);
    leader->setSpline(true);
  }
  applyNoteSettings(*leader);
  // The status is held back so that followStyle runs even when the arrowhead fails.
  const Status status = applyNoteArrowhead(*leader);
  followStyle(*leader);
  if (failed(status)) return status;
  // The text is placed by the last segment and the leader's text style, so it comes after the
  // vertices and settings.
  return m_texts.empty() ? Status::Ok : convertNoteText(*leader, m_texts.begin()->second.contents);
}

void MsDimensionImport::applyNoteSettings(KyDbLeader& leader) const {
  KyCmColor color;
  const bool hasColor = succeeded(convertColorDgn2Dwg(m_element.getColor(), color));
  if (!hasColor || leader.dimclrd() != color) leader.setDimclrd(KyCmColor::fromIndex(0));  // by block: the entity's
  if (leader.dimlwd() != convertLineWeightDgn2Dwg(m_element.getWeight())) leader.setDimlwd(lineweight::kByBlock);
  leader.setDimscale(getDivisor());
  leader.setDimasz(toHostSize(m_style.terminatorWidth));
  leader.setDimtad(m_style.isTextInline ? 0 : 1);
  // Without a text of its own, the height and the frame are those of its style.
  const bool hasText = !m_texts.empty();
  // The host marks a framed text by a negative gap, so a margin of 2 becomes -2. The old sign has
  // to be read before the gap is set.
  const bool isFramed = hasText ? m_style.options().textFrame() == 1 : leader.dimgap() < 0.0;
  leader.setDimgap(toHostSize(m_style.inlineMargin) * (isFramed ? -1.0 : 1.0));
  if (hasText) leader.setDimtxt(toHostSize(m_style.textHeight));
}

// Names a usual arrowhead or finds one for the cell. In character mode, or without a cell, head is
// passed on empty.
Status MsDimensionImport::applyNoteArrowhead(KyDbLeader& leader) const {
  constexpr std::uint8_t kUsual = 0, kCharacter = 1;
  const DimNoteSettings& options = m_style.options();
  DimArrowhead head;
  std::uint64_t cell = 0;
  if (options.noteTerminatorMode == kUsual) {
    head = usualArrowhead(options.noteTerminator);
  } else if (options.noteTerminatorMode != kCharacter &&
             m_element.dependencies().getDimCellElementId(cell, dimassoc::kNoteArrowCell)) {
    MsSharedCellDef* definition = m_file.getDictionary().findSharedCellDefById(m_file.findDependencyTarget(cell));
    // An empty cell is an arrowhead that shows nothing. For others a known arrowhead name is
    // preferred, and a block is made from the cell when none is found.
    if (definition && definition->isEmpty()) {
      head.name = arrowheadName(terminator::kNone, terminator::kOpen);
    } else if (definition && !(head.name = findArrowheadName(definition->getName()))) {  // else the style's stays
      const Status status = findOrMakeTerminatorBlock(*definition, {}, head.block);
      if (failed(status)) return status;
    }
  }
  return setArrowhead(leader, DimArrowEnd::Leader, head);
}

Status MsDimensionImport::convertNoteText(KyDbLeader& leader, const KyString& contents) {
  const auto hostLength = [](double length) { return std::abs(convertLengthDgn2Dwg(length)); };
  auto text = append(std::make_unique<KyDbMText>());
  if (!text) return text.status();
  text->setContents(contents);
  text->setTextStyle(leader.dimtxsty());
  text->setTextHeight(hostLength(m_style.textHeight));
  text->setNormal(leader.normal());

  const int last = leader.numVertices() - 1;
  // A single vertex has no segment to follow. For a bent leader this is the piece from a third of
  // the curve to its end.
  const KyGeVector3d away =
      last > 0 ? (leader.lastVertex() - leader.vertexAt(last - 1)).normal() : leader.normal().perpendicularVector();
  // The width is asked of the text itself, so its contents, style and height have to be set
  // before.
  const NoteSizes sizes{text->actualWidth(), text->textHeight(), hostLength(m_style.textWidth),
                        hostLength(m_style.inlineMargin), hostLength(m_style.textLift)};
  const NotePlace place = placeNote(leader.lastVertex(), away, leader.normal(), sizes, m_style);
  (void)text->setDirection(place.direction);
  text->setLocation(place.location);
  if (m_style.isTextInline || m_style.options().textFrame() == 0) {
    leader.setAnnotationOffset(place.hook - place.location);
  }
  const KyDbObjectId id = text->objectId();
  text.close();  // the leader opens it itself
  return leader.attachAnnotation(id);
}
