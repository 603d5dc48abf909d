// A leader becomes a note without a text: its annotation is an element of its own, which the last point is tied to.
#include "common/dimensions/leader_lines.h"
#include "platform/host/annotation/db_leader.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/dimension/dimension_export.h"

namespace {

// Where the hook line to the annotation begins, in design coordinates. The annotation has not moved with the leader.
bool findHookPoint(const KyDbLeader& leader, const KyGeMatrix3d& moved, KyGePoint3d& hook) {
  if (leader.numVertices() < 2 || !leader.hasHookLine()) return false;
  const KyDbOpened<KyDbEntity> annotation(leader.annotation(), OpenMode::Read);
  const KyDbMText* text = KyDbMText::cast(annotation.get());
  const KyDbFcf* frame = KyDbFcf::cast(annotation.get());
  KyArray<KyGePoint3d> box;
  // A text needs only its corners, while anything else must be a feature control frame with
  // corners. On false the caller keeps the leader's last vertex.
  if (text ? failed(text->getBoundingPoints(box)) : !frame || failed(frame->getBoundingPoints(box))) return false;
  for (KyGePoint3d& corner : box) corner.transformBy(moved);
  KyGePoint3d end;
  return computeFrameSegment(box, text ? text->actualWidth() : 0.0, text ? text->normal() : frame->normal(), &leader,
                             hook, end);
}

}  // namespace

Status MsDimensionExport::fromLeader(const KyDbLeader& leader, bool& handled) {
  // The style comes first because the values taken from the leader further down replace some of
  // its fields.
  if (Status status = takeDimStyle(leader.style()); failed(status)) return status;
  if (Status status = m_element.MsGrElement::fromDwgEntity(&leader, handled); failed(status) || !handled) return status;
  std::uint32_t color = 0, weight = 0;
  if (Status status = getEntityDgnWeight(&leader, weight); failed(status)) return status;
  if (Status status = getEntityDgnColor(&leader, color); failed(status)) return status;
  m_element.setWeight(weight);
  m_element.setColor(color);

  m_record.kind = dimkind::kNote;
  setPlane(leader.normal());
  for (int i = 0; i < leader.numVertices(); ++i) addPoint(leader.vertexAt(i));
  // Assigned directly, since the hook is already in design coordinates and addPoint would convert
  // it again. A hook is found only with two or more vertices, so there is a last point.
  if (KyGePoint3d hook; findHookPoint(leader, m_moved, hook)) m_record.points.back().point = hook;
  m_element.getRange();

  takeScale(leader);
  m_style.terminatorWidth = std::abs(toDgnSize(leader.dimasz()));
  // The arrow is three times as long as it is high: a width of 3000 gives a height of 1000.
  m_style.terminatorHeight = m_style.terminatorWidth / 3.0;
  // With no text of its own, the note takes its text size from the arrow. An arrow of no size
  // leaves the text size as it was, so that it does not become zero.
  if (m_style.terminatorWidth >= kTiny) m_style.textHeight = m_style.textWidth = m_style.terminatorWidth;
  m_style.inlineMargin = m_style.textLift = std::abs(toDgnSize(leader.dimgap()));
  m_style.isTextInline = leader.dimtad() == 0;

  DimNoteSettings& options = m_style.options();
  const bool hasText = leader.dimtxt() > kTiny;
  // Ratios to the text height: a gap of 1 with a text of 4 gives 0.25. Without a text height fixed
  // ratios stand in, which avoids a division by zero.
  options.value410 = options.value411 = hasText ? std::abs(leader.dimgap()) / leader.dimtxt() : 0.5;
  options.value108 = hasText ? leader.dimasz() / leader.dimtxt() : 1.0;
  options.flag405 = leader.isSpline();
  return exportLeaderArrowhead(leader);
}

Status MsDimensionExport::exportLeaderArrowhead(const KyDbLeader& leader) {
  DimNoteSettings& options = m_style.options();
  if (!leader.hasArrowhead()) return Status::Ok;
  // A null block means the standard filled arrow, which needs no cell.
  if (leader.dimldrblk().isNull()) {
    options.noteTerminator = terminator::kArrow;
    m_style.arrowheadForm = terminator::kFilled;
    return Status::Ok;
  }
  MsSharedCellDef* cell = nullptr;
  // When no cell comes back without an error, the status is still Ok and the terminator options
  // stay untouched.
  if (Status status = findArrowCell(leader.dimldrblk(), cell); failed(status) || !cell) return status;
  constexpr std::uint8_t kOwnCell = 3;
  options.noteTerminator = dimterminator::kNoteCell;
  options.noteTerminatorMode = kOwnCell;
  // The same cell is registered under two values, that of the arrow terminator and that of the
  // note's arrow.
  m_element.m_dependencies.setDimCellRoot(cell->getElementId(), terminator::kArrow);
  m_element.m_dependencies.setDimCellRoot(cell->getElementId(), dimassoc::kNoteArrowCell);
  return Status::Ok;
}
