// Each reference of the host's association becomes a root of the element's dependency, with the number of its point.
// What cannot be named in the design stays untied; that is no failure.
#include "common/dimensions/snaps.h"
#include "platform/host/annotation/db_leader.h"
#include "v8/cells/cell.h"
#include "v8/dimension/association_entry.h"
#include "v8/dimension/dimension_export.h"

namespace {

// The reference to the one of the two points that lies on a line of an angle.
struct LineEnd {
  KyDbOsnapPointRef reference;
  std::size_t index;
};
// Finds which of the two points belongs to the line and makes a nearest-point reference for it. A
// missing, curved or zero-length line gives nothing.
std::optional<LineEnd> makeLineEndReference(const KyDbOsnapPointRef* line, const KyGePoint3d& first,
                                            const KyGePoint3d& second) {
  if (!line || line->mainPath().ids.empty()) return std::nullopt;
  const KyDbObjectPath& path = line->mainPath();
  KyGePoint3d start, end;
  if (!getStraightPiece(KyDbOpened<KyDbEntity>(path.ids.back(), OpenMode::Read).get(), path.edge, start, end)) {
    return std::nullopt;
  }
  // The piece is in the coordinates of the object that holds it, so both ends are brought into the
  // drawing before they are compared with the points.
  const KyGeMatrix3d toDrawing = pathTransform(path);
  start.transformBy(toDrawing);
  const KyGeVector3d along = end.transformBy(toDrawing) - start;
  if (along.isZeroLength()) return std::nullopt;
  // The cross product's length is the distance from the line times the line's own length. That
  // factor is the same for both points, so it needn't be divided out.
  const auto aside = [&](const KyGePoint3d& point) { return (point - start).crossProduct(along).length(); };
  const bool isFirst = aside(first) <= aside(second);
  KyDbOsnapPointRef reference(isFirst ? first : second);
  reference.setSnapType(SnapType::Nearest);
  reference.setMainPath(path);
  reference.setNearPointParam((reference.point() - start).dotProduct(along) / along.dotProduct(along));
  return LineEnd{reference, isFirst ? 1u : 2u};
}

void setNoteFrame(std::uint8_t code, DimElementStyle& style) {
  constexpr std::uint8_t kFirstShapedFrame = 3, kLastFrame = 10;
  if (code > kLastFrame) return;
  style.noteFrame = code;
  // Frames 3 to 10 are stored a second time as 0 to 7, so 5 gives 2; lower codes leave that
  // setting as it was.
  if (code >= kFirstShapedFrame) style.options().value837 = code - kFirstShapedFrame;
}

}  // namespace

Status MsDimension::resolveDependencies() {
  if (Status status = MsGrElement::resolveDependencies(); failed(status)) return status;
  MsDatabase* file = currentV8Database();
  // Points that are tied already are left alone, so a second call doesn't add the same roots
  // again.
  if (!file || m_dependencies.findGenericByAppValue(dimassoc::kPoints)) return Status::Ok;
  if (const KyDbOpened<KyDbEntity> source(m_source, OpenMode::Read); source) {
    MsDimensionExport(*this, *file).addAssociations(*source);
  }
  return Status::Ok;
}

void MsDimensionExport::addAssociations(const KyDbEntity& source) {
  // associateLeaderAnnotation takes the number of points less one, which would wrap round on an
  // empty list.
  if (m_record.points.empty()) return;
  const KyDbLeader* leader = KyDbLeader::cast(&source);
  // This comes before the search for an association, so that a leader without one still gets its
  // annotation tied.
  if (leader) associateLeaderAnnotation(*leader);
  KyDbObjectId id;
  if (failed(kydbGetDimAssocId(source.objectId(), id))) return;
  const KyDbOpened<KyDbDimAssoc> association(id, OpenMode::Read);
  if (!association) return;

  if (const auto* arc = KyDbCenteredArcDimension::cast(&source)) return addArcAssociations(*arc, *association);
  if (const auto* angle = KyDb2LineAngularDimension::cast(&source)) return addTwoLineAssociations(*angle, *association);
  const KyDbDimension* dimension = KyDbDimension::cast(&source);
  for (const DimTie& tie : findDimTies(m_record.kind, 1, false, false)) {
    const KyGePoint3d* followed = dimension ? dimension->associatedPoint(tie.index) : nullptr;
    // A leader has no associated point here, so its first vertex is used; a dimension that lacks
    // the point skips the tie.
    if (!followed && !leader) continue;
    addAssociation(association->pointRef(tie.index), followed ? *followed : leader->vertexAt(0), tie.point);
  }
}

void MsDimensionExport::addArcAssociations(const KyDbCenteredArcDimension& dimension, const KyDbDimAssoc& association) {
  // With exchanged arms the first extension point is point 2 and the second 3 - 2 = 1; otherwise
  // they are 1 and 2.
  const std::size_t first = findArms(dimension)->areExchanged ? 2 : 1;
  addAssociation(association.pointRef(2), dimension.center(), 0);
  addAssociation(association.pointRef(0), dimension.firstExtensionPoint(), first);
  addAssociation(association.pointRef(1), dimension.secondExtensionPoint(), 3 - first);
}

// The centre is where the lines cross, and each of the other points lies on one of them.
void MsDimensionExport::addTwoLineAssociations(const KyDb2LineAngularDimension& dimension,
                                               const KyDbDimAssoc& association) {
  const std::optional<DimArms> arc = findArms(dimension);
  if (!arc) return;
  const std::array lines{association.pointRef(0), association.pointRef(2)};
  // The crossing needs both lines, but an end needs just its own, so one missing line still lets
  // the other be tied.
  if (lines[0] && lines[1]) {
    KyDbOsnapPointRef crossing;
    crossing.setSnapType(SnapType::Intersection);
    crossing.setMainPath(lines[0]->mainPath());
    crossing.setIntersectionPath(lines[1]->mainPath());
    addAssociation(&crossing, arc->centre, 0);
  }
  for (const KyDbOsnapPointRef* line : lines) {
    if (const auto end = makeLineEndReference(line, arc->first, arc->second)) {
      addAssociation(&end->reference, end->reference.point(), end->index);
    }
  }
}

void MsDimensionExport::addAssociation(const KyDbOsnapPointRef* reference, const KyGePoint3d& point,
                                       std::size_t index) {
  auto entry = reference ? makeAssociationEntry(*reference, point, m_file) : std::nullopt;
  if (!entry) return;
  entry->assocPointIndex = index;
  m_element.m_dependencies.addGenericRoot(*entry, dimassoc::kPoints);
}

void MsDimensionExport::associateLeaderAnnotation(const KyDbLeader& leader) {
  // The annotation is tied to the last point, at the text end of the leader.
  MsAttrDepGenericEntryIDValue entry{.assocType = dimassoc::kOrigin, .assocPointIndex = m_record.points.size() - 1};
  if (!m_file.findElementIdForDwgId(leader.annotation(), entry.assocElementId)) return;
  m_element.m_dependencies.addGenericRoot(entry, dimassoc::kPoints);

  // The root stays when the annotation is no note cell; just the settings of the note are left out
  // then.
  const MsCell* cell = MsCell::cast(m_file.findElement(entry.assocElementId));
  const MsCellNoteInfo* note = cell ? cell->getNoteInfo() : nullptr;
  if (!note) return;
  setNoteFrame(note->frame, m_style);  // an unknown one changes nothing
  DimNoteSettings& options = m_style.options();
  options.value108 = note->arrowRatio;
  options.value410 = note->gapRatios[0];
  options.value411 = note->gapRatios[1];
}
