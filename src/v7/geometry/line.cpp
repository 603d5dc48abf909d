/*
 * Reads and writes lines and converts them to and from the host's linear entities. The body gives
 * the check word that the fractions in a linkage are tested or written with, so read comes before
 * readLinkage and write before writeLinkages. Beside its two points a line keeps what host entity
 * it stood for, so that a ray or construction line, cut to the design cube on the way in, can be
 * made again on the way out.
 */
#include "v7/geometry/line.h"

#include "common/curves/polylines.h"
#include "core/geometry/entity_geometry.h"
#include "core/geometry/quaternion.h"
#include "core/values/tolerance.h"
#include "platform/host/entities/db_polyline.h"
#include "v7/element/fields.h"
#include "v7/fills/hatch_loops.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/design_cube.h"
#include "v7/geometry/widths.h"

template <class Point>
void MsV7LineBase<Point>::computeRange() {
  const KyDbExtents range = rangeOfV7Points<Point>(m_points);
  setRange(range.minPoint(), range.maxPoint());
}

template <class Point>
Status MsV7LineBase<Point>::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  // Until a word list with the right check turns up in readLinkage, the line counts as rounded.
  m_keepsFractions = false;
  return readV7Points<Point>(stream, m_points, m_check);
}

template <class Point>
Status MsV7LineBase<Point>::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  return writeV7Points<Point>(stream, m_points, m_check);
}

// Runs after the body has been read: the fractions are added to m_points and tested against
// m_check.
template <class Point>
Status MsV7LineBase<Point>::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id,
                                        MsByteStream& stream) {
  if (id == v7::linkage::kWordList) return readV7Fractions<Point>(size, stream, m_points, m_check, m_keepsFractions);
  return id == v7::linkage::kHostLineKind ? m_hostLine.read(stream, size)
                                          : MsV7GrElement::readLinkage(size, header, id, stream);
}

template <class Point>
Status MsV7LineBase<Point>::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7GrElement::writeLinkages(stream); failed(status)) return status;
  if (m_hostLine.isEndless()) {
    MsV7FieldWriter writer(stream);
    // The lower bits count the words after this one: the id and the body. A body of 16 bytes would
    // give 0x1009.
    writer.word(0x1000 | (1 + MsHostLine::kBytes / 2));
    writer.word(v7::linkage::kHostLineKind);
    if (failed(writer.status())) return writer.status();
    if (Status status = m_hostLine.write(stream); failed(status)) return status;
  }
  // Uses m_check as write has just left it, over the rounded coordinates.
  return m_keepsFractions ? writeV7Fractions<Point>(stream, m_points, m_check) : Status::Ok;
}

template <class Point>
std::uint32_t MsV7LineBase<Point>::estimateWords() const {
  constexpr bool is3D = kAxes<Point> == 3;
  // Room for the fractions is counted even if they will not be written, while the host line's
  // linkage counts only when there is one. Its 2 words are the header and the id.
  return MsV7GrElement::estimateWords() + wordsForPoints(2, is3D) + wordListLinkageWords(2, is3D) +
         (m_hostLine.isEndless() ? 2 + MsHostLine::kBytes / 2 : 0);
}

// Ends are fetched first, so an entity that has none fails before the base takes anything over.
// From there on the ends are in UORs, and the range is computed after they have been cut.
template <class Point>
Status MsV7LineBase<Point>::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return Status::MissingObject;
  KyGePoint3d ends[2];
  if (Status status = getLinearEntityEndPoints(entity, ends[0], ends[1]); failed(status)) return status;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;

  for (KyGePoint3d& end : ends) end = inSpace(toDgnPoint<Point>(end));
  // The design plane is fitted to what has extents, so lines without an end can lie outside.
  if (lineKindOf(*entity) != MsLineKind::Line && isSegmentOutsideDesignCube(ends[0], ends[1])) {
    // Takes back what the base has set, so that the caller does not use the half-made element.
    handled = false;
    return Status::Ok;
  }
  clipSegmentToDesignCube(ends[0], ends[1]);
  // Built from the ends after clipping, because these are what m_points gets and what
  // createDwgEntity later passes to kindBetween.
  m_hostLine = MsHostLine(*entity, ends[0], ends[1]);
  m_points = {fromSpace<Point>(ends[0]), fromSpace<Point>(ends[1])};
  computeRange();
  MsWidths widths;
  if (Status status = getEntityWidths(*entity, widths); failed(status)) return status;
  if (widths.isVisible()) setDgnWidths(*this, widths);
  return Status::Ok;
}

// Picks the entity by the first case that fits: an endless line, a point for two ends that
// coincide, a plain line without widths, and otherwise a polyline that carries them.
template <class Point>
Status MsV7LineBase<Point>::createDwgEntity(std::unique_ptr<KyDbObject>& object) const {
  const KyGePoint3d start = toDwgPoint(m_points[0]), end = toDwgPoint(m_points[1]);
  if (const MsLineKind kind = m_hostLine.kindBetween(inSpace(m_points[0]), inSpace(m_points[1]));
      kind != MsLineKind::Line) {
    object = createUnboundedLine(kind, start, end);
    return Status::Ok;
  }
  // Measured in UORs, not in drawing units, so the scale of the drawing does not decide what
  // counts as a point.
  if (inSpace(m_points[0]).distanceTo(inSpace(m_points[1])) < kTiny) {
    object = std::make_unique<KyDbPoint>(end);
    return Status::Ok;
  }
  const std::optional<MsWidths> widths = getDwgWidths(*this);
  if (!widths) {
    object = std::make_unique<KyDbLine>(start, end);
    return Status::Ok;
  }
  // Z unless the element has rotation modifiers. The quaternion is applied inversely to bring the
  // axis into the design.
  KyGeVector3d normal = KyGeVector3d::kUnitZ;
  if (std::array<double, 4> q; getRotationModifiers(q)) {
    normal = MsQuaternion(q[0], q[1], q[2], q[3]).inverseRotateVector(normal);
  }
  std::unique_ptr<KyDbPolyline> polyline;
  // On failure the object is left as it came in.
  if (Status status = createWideLine(start, end, normal, *widths, polyline); failed(status)) return status;
  object = std::move(polyline);
  return Status::Ok;
}

template <class Point>
bool MsV7LineBase<Point>::getStartPoint(KyGePoint3d& point) const {
  point = inSpace(m_points[0]);
  return true;
}

template <class Point>
bool MsV7LineBase<Point>::getEndPoint(KyGePoint3d& point) const {
  point = inSpace(m_points[1]);
  return true;
}

template <class Point>
bool MsV7LineBase<Point>::appendVertices(std::vector<KyGePoint3d>& points) const {
  for (const Point& point : m_points) points.push_back(toDwgPoint(point));
  return true;
}

template <class Point>
Status MsV7LineBase<Point>::appendHatchBoundary(MsV7HatchLoop& loop, KyDbHatch& hatch) const {
  return appendStraightEdges<Point>(loop, hatchloop::kExternal, m_points, hatch);
}

template <class Point>
void MsV7LineBase<Point>::appendCurvePieces2d(std::vector<KyGeLineSeg2d>& pieces, const KyGeVector3d& normal,
                                              double) const {
  appendStraightPieces<Point>(pieces, m_points, normal);
}

// The method bodies are in this file, so both point types that MsV7Line2D and MsV7Line3D build on
// are instantiated here.
template class MsV7LineBase<KyGePoint2d>;
template class MsV7LineBase<KyGePoint3d>;
