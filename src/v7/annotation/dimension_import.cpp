/*
 * Turns one V7 dimension element into host objects, finishes them and ties them to what was
 * measured. A builder is chosen by kind; it appends its objects to the shared id list, and
 * everything from m_firstId on is then finished in one pass before associations are made. The
 * remaining functions answer the builders' questions about geometry: where a point lies, which
 * plane a dimension belongs to and which way its text reads. Element points stay in UORs until
 * toHost converts them.
 */
#include "v7/annotation/dimension_import.h"

#include "common/dimensions/dimension_geometry.h"
#include "core/session/losses.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/geometry/ge.h"

namespace {

KyGeMatrix3d getRotationMatrix(const MsV7Dimension& element) {
  const auto& r = element.record().rotation;
  if (element.is3D()) return MsQuaternion(r[0], r[1], r[2], r[3]).toMatrix();
  KyGeMatrix3d matrix;
  // The 2D matrix is stored by rows, so its columns are the axes: {0, -1, 1, 0}, a quarter turn,
  // gives x = (0, 1, 0) and y = (-1, 0, 0).
  return matrix.setAxes({}, {r[0], r[2], 0.0}, {r[1], r[3], 0.0}, KyGeVector3d::kUnitZ);
}

// Leads from design to view, which is why the constructor inverts it. Without a header or such a
// view it is the identity, and the view axes are then the design's.
KyGeMatrix3d getViewMatrix(const MsV7Dimension& element, const MsV7Database* file) {
  const MsV7DgnFileHeader* header = file ? file->getFileHeader() : nullptr;
  const MsV7ViewBlock* view = header ? header->getView(element.record().view) : nullptr;
  return view ? viewBlockToMatrix(*view, element.is3D(), MsV7ViewPart::Rotation) : KyGeMatrix3d();
}

}  // namespace

// The record and points are references into the element, which must outlive the import.
// m_viewToDesign needs m_file, so m_file has to stay declared before it.
MsV7DimensionImport::MsV7DimensionImport(MsV7Dimension& element, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids)
    : m_element(element),
      m_record(element.record()),
      m_points(element.points()),
      m_target(target),
      m_ids(ids),
      m_firstId(ids.length()),
      m_file(currentV7Database()),
      m_matrix(getRotationMatrix(element)),
      m_viewToDesign(getViewMatrix(element, m_file).inverse()) {}

Status MsV7DimensionImport::run() {
  // Comes first because append and the association code use m_file unchecked.
  if (!m_file) return Status::Busy;
  if (Status status = create(); failed(status)) return status;
  if (!hasAllPoints()) recordLoss(MsLoss::FailedElement);  // what is measured there has not been made
  // The mark is made before the final pass, so that its objects are finished too.
  if (dimkind::measuresCircle(m_record.kind) && m_record.hasCentreMark) {
    if (Status status = createCentreMark(); failed(status)) return status;
  }
  return postProcessCreated();
}

bool MsV7DimensionImport::hasAllPoints() const {
  KyGePoint3d point;
  for (std::size_t i = 0; i < m_points.size(); ++i) {
    if (!getPoint(i, point)) return false;
  }
  return true;
}

Status MsV7DimensionImport::create() {
  const std::uint8_t kind = m_record.kind;
  if (dimkind::isLinear(kind)) return createLinear();
  if (dimkind::isAngular(kind)) return createAngular();
  if (dimkind::isRadial(kind)) return createRadial();
  if (dimkind::isDiametric(kind)) return createDiametric();
  switch (kind) {
    case dimkind::kDiameterInView:
    case dimkind::kDiameterAlong:
      return createDiameterLinear();
    case dimkind::kOrdinate:
      return createOrdinate();
    case dimkind::kCentreMark:
      return createCentreMark();
    case dimkind::kLabelLine:
      return createLabelLine();
    case dimkind::kNote:
      return createNote();
    default:
      // A kind without a builder makes nothing and is no failure.
      return Status::Ok;
  }
}

Status MsV7DimensionImport::postProcessCreated() {
  if (m_ids.length() == m_firstId) return Status::Ok;
  for (int i = m_firstId; i < m_ids.length(); ++i) {
    // The handle ends with each turn of the loop, so none is still open for write when
    // createAssociations opens the objects to read.
    const KyDbOpened<KyDbEntity> entity(m_ids[i], OpenMode::Write);
    if (!entity) return entity.status();
    if (Status status = m_element.finishDwgObject(*entity); failed(status)) return status;
    if (KyDbDimension* dimension = KyDbDimension::cast(entity.get())) {
      if (m_record.textPlace == MsV7DimRecord::TextPlace::Horizontal) alignTextToView(*dimension);
    } else if (KyDbMText::cast(entity.get()) && m_record.hasTextColor) {
      KyCmColor color;
      if (Status status = convertColorDgn2Dwg(m_record.textColor, color); failed(status)) return status;
      if (Status status = entity->setColor(color); failed(status)) return status;
    }
  }
  createAssociations();
  return Status::Ok;
}

void MsV7DimensionImport::placeInPlane(KyDbDimension& dimension, const KyGeVector3d& normal,
                                       const KyGePoint3d& point) const {
  // The qualified name reaches the free function, which this member hides.
  if (m_element.is3D()) ::placeInPlane(dimension, normal, point);
}

// Only when the view looks at the dimension from its front.
void MsV7DimensionImport::alignTextToView(KyDbDimension& dimension) const {
  constexpr double kNearlyNone = 5e-6;  // a rotation of 0 leaves the text to the dimension line
  KyGeMatrix3d plane;
  dimension.planeMatrix(plane);
  KyGePoint3d origin;
  KyGeVector3d x;
  KyGeVector3d y;
  KyGeVector3d z;
  plane.getAxes(origin, x, y, z);
  // A view from behind or from the side leaves the text rotation untouched.
  if (!z.hasSameDirectionAs(viewAxis(KyGeVector3d::kUnitZ), {1e-4, 1e-4})) return;
  const double angle = x.angleTo(viewAxis(KyGeVector3d::kUnitX), z);
  // Angles just below a full turn count as none too: 6.283183 becomes 5e-6.
  const bool isNone = angle <= kTiny || angle >= kTwoPi - kNearlyNone;
  dimension.setTextRotation(isNone ? kNearlyNone : angle);  // takes any angle
}

// An association overrides the stored position, and one that cannot be resolved makes the point
// unavailable. On false the output may already be changed and must not be used.
bool MsV7DimensionImport::getPoint(std::size_t index, KyGePoint3d& point) const {
  if (index >= m_points.size()) return false;
  const MsV7DimPoint& at = m_points[index];
  if (at.association) return resolveV7AssocPoint(*at.association, m_record.rotation, point);
  point = at.position;
  // Other kinds use the stored position even when it is flagged relative. With the centre at (100,
  // 50, 0), a relative (25, 0, 0) gives (125, 50, 0). Point 0 is never relative, which ends the
  // recursion.
  const bool isFromCentre = at.isRelative && index > 0 && dimkind::measuresCircle(m_record.kind);
  if (!isFromCentre) return true;
  KyGePoint3d centre;
  if (!getPoint(0, centre)) return false;
  point = centre + point.toVector();
  return true;
}

KyGePoint3d MsV7DimensionImport::toHost(const KyGePoint3d& point) const {
  const KyGePoint3d converted = convertPointDgn2Dwg(point);
  return m_element.is3D() ? converted : KyGePoint3d{converted.x, converted.y, 0.0};
}

KyGeVector3d MsV7DimensionImport::elementNormal() const {
  const KyGeVector3d normal = KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(m_matrix).normal();
  // A rotation that leaves no usable z axis falls back to unit Z, so callers always get a unit
  // vector.
  return !m_element.is3D() || normal.isZeroLength() ? KyGeVector3d::kUnitZ : normal;
}

bool MsV7DimensionImport::isSeenFromView() const {
  // Parallel includes opposite, so a view from behind counts as well.
  return !m_element.is3D() || viewAxis(KyGeVector3d::kUnitZ).isParallelTo(elementNormal());
}

// As the view shows it, unless that has been turned since the dimension was placed in it.
KyGeVector3d MsV7DimensionImport::linearNormal() const {
  if (!m_element.is3D()) return KyGeVector3d::kUnitZ;
  // The view's own axis is taken even where the planes agree, since the element's normal may point
  // the other way.
  return isSeenFromView() ? viewAxis(KyGeVector3d::kUnitZ).normal() : dimensionNormal(elementNormal());
}

KyGeVector3d MsV7DimensionImport::getNormal() const {
  // Source 0 means the view for each kind that asks here, source 1 only for ordinates; other
  // values mean the element's own plane.
  const bool isViewed = m_record.planeSource == 0 || (m_record.planeSource == 1 && m_record.kind == dimkind::kOrdinate);
  // A view that no longer shows the element's plane loses to it only if the points really lie
  // there; otherwise the view's direction still wins.
  const bool isOwn = !m_element.is3D() || !isViewed || (!isSeenFromView() && holdsPoints(elementNormal()));
  return isOwn ? elementNormal() : viewAxis(KyGeVector3d::kUnitZ).normal();
}

bool MsV7DimensionImport::holdsPoints(const KyGeVector3d& normal) const {
  constexpr double kRounding = 2.0;  // UORs; the rotation is rounded too
  KyGePoint3d first;
  KyGePoint3d point;
  if (!getPoint(0, first)) return false;
  for (std::size_t i = 1; i < m_points.size(); ++i) {
    if (!getPoint(i, point)) return false;
    const KyGeVector3d step = point - first;
    // The dot product is a distance only for a unit normal. Points 1,000,000 UORs apart may be 2 +
    // 1 = 3 UORs off the plane through point 0. A single point passes.
    if (std::abs(step.dotProduct(normal)) > kRounding + 1e-6 * step.length()) return false;
  }
  return true;
}

// For who looks from the view where that shows the front of the plane, else in the plane itself.
KyGeVector3d MsV7DimensionImport::readable(const KyGeVector3d& direction, const KyGeVector3d& normal) const {
  if (!viewAxis(KyGeVector3d::kUnitZ).hasSameDirectionAs(normal)) return readableInPlane(direction, normal);
  const double angle = viewAxis(KyGeVector3d::kUnitX).angleTo(direction);
  // The angle is unsigned, from 0 to pi: 120 degrees from the view's x is reversed to 60, while an
  // exact right angle is kept, with kTiny absorbing rounding.
  return angle > kPi / 2 + kTiny ? -direction : direction;
}
