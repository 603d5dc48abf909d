// The clip of an attachment, on the object that it became.
#include "common/drawing/import_frame.h"
#include "common/references/clips.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/file/database.h"
#include "v8/reference/reference_attachment.h"

namespace {

// The offsets count from the master origin, so they convert as plain lengths without the global
// origin; clipFromPoints puts the master origin into the plane instead. No points give an empty
// ring.
MsClipRing toDrawing(const MsReferenceAttachment::Points& offsets) {
  MsClipRing ring;
  for (const KyGePoint2d& point : offsets)
    ring.push_back({convertLengthDgn2Dwg(point.x), convertLengthDgn2Dwg(point.y)});
  return ring;
}

// Through the block references of the cells around an element.
KyGeMatrix3d blockToWorld(std::uint64_t id, const MsDatabase& file) {
  KyGeMatrix3d transform;
  // Climbs from owner to owner, and stops at an element that has none or is linked to itself.
  for (std::uint64_t owner = 0; file.findLinkedId(id, owner) && owner != id; id = owner) {
    KyDbObjectId object;
    // An owner that became nothing in the drawing adds no transform, but the climb goes on to the
    // next one.
    if (!file.findDwgIdForElement(owner, object)) continue;
    if (const KyDbOpened<KyDbBlockReference> cell(object, OpenMode::Read); cell) {
      // The inner cell's transform has to act first, so each outer one is multiplied on from the
      // left.
      transform.preMultBy(cell->blockTransform());
    }
  }
  return transform;
}

}  // namespace

bool MsReferenceAttachment::dependenciesResolvable() {
  return MsElement::dependenciesResolvable() && (!currentV8Database() || !isClipped());
}

Status MsReferenceAttachment::postProcessDependencies() {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  KyDbObjectId id;
  // Only what recordHostObject or the like has put down is found here; an attachment that became
  // nothing has no clip to set.
  if (!file->findDwgIdForElement(getElementId(), id)) return Status::Ok;
  const KyDbOpened<KyDbEntity> entity(id, OpenMode::Write);
  if (!entity) return entity.status();
  if (auto* viewport = KyDbViewport::cast(entity.get())) return clipViewport(*viewport, nullptr, *file);
  return applyReferenceClip(*entity, *file);
}

Status MsReferenceAttachment::applyReferenceClip(KyDbEntity& reference, MsDatabase& file) const {
  if (!fillsUsedDrawing(file)) {
    if (Status status = reference.database()->setXclipFrame(m_flags.clipFrameShown); failed(status)) return status;
  }
  MsReferenceClip clip = clipFromPoints();
  if (Status status = clipFromElement(file, clip); failed(status)) return status;
  return setReferenceClip(reference, clip);
}

MsReferenceClip MsReferenceAttachment::clipFromPoints() const {
  // All rings share one plane: x and y lie along the clip rotation's axes, and the master origin
  // is its zero.
  MsReferenceClip clip{.boundary = toDrawing(m_clipPoints), .masks = {}, .toWorld = m_clipRotation.ToMatrix()};
  for (const Points& mask : m_clipMasks) clip.masks.push_back(toDrawing(mask));
  // Written as a negated comparison so that a NaN determinant falls back to the master's axes too.
  // The origin is set after this, since the reset would wipe it.
  if (!m_flags.rotateClipping || !(std::abs(clip.toWorld.determinant()) > kTiny)) clip.toWorld = {};
  clip.toWorld.setTranslationPart(convertPointDgn2Dwg(m_masterOrigin).toVector());
  return clip;
}

// The outline, where a filled element has become hatches too.
KyDbObjectId MsReferenceAttachment::findClipEntity(const MsDatabase& file) const {
  KyDbObjectIdArray made;
  if (m_clipElementId == 0 || !file.findDwgIdsForElement(file.findDependencyTarget(m_clipElementId), made)) return {};
  for (KyDbObjectId id : made) {
    const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
    if (KyDbCurve::cast(entity.get()) || KyDbBlockReference::cast(entity.get())) return id;
  }
  return made.isEmpty() ? KyDbObjectId() : made[0];
}

// Its outline takes the place of the boundary. Masks keep their plane; without any the outline's own counts.
Status MsReferenceAttachment::clipFromElement(const MsDatabase& file, MsReferenceClip& clip) const {
  const KyDbOpened<KyDbEntity> entity(findClipEntity(file), OpenMode::Read);
  if (!entity) return Status::Ok;
  std::vector<KyGePoint3d> outline;
  // Fewer than three points enclose nothing; the boundary from the clip points then stays as it
  // was.
  if (Status status = boundaryFromEntities(*entity, outline); failed(status) || outline.size() < 3) return status;
  const KyGeMatrix3d toWorld = blockToWorld(file.findDependencyTarget(m_clipElementId), file);
  for (KyGePoint3d& point : outline) point.transformBy(toWorld);

  // The masks are already given in the present plane, so a new plane would move them. After this,
  // z is dropped, which projects the outline along the plane's normal.
  if (clip.masks.empty()) clip.toWorld = planeOfOutline(outline);
  const KyGeMatrix3d toPlane = clip.toWorld.inverse();
  clip.boundary.clear();
  for (KyGePoint3d& point : outline) {
    point.transformBy(toPlane);
    clip.boundary.push_back({point.x, point.y});
  }
  return Status::Ok;
}

void MsReferenceAttachment::setClipFromWorldPolygon(const std::vector<KyGePoint3d>& polygon, bool isMask) {
  const KyGeMatrix3d toWorld = planeOfOutline(polygon), toPlane = toWorld.inverse();
  Points points;
  for (const KyGePoint3d& point : polygon) {
    // Needs the final master origin. With the origin at (1000, 2000) UORs and a plane along the
    // master's axes, a corner at (1500, 2300) is stored as (500, 300); clipFromPoints adds the
    // origin again.
    const KyGeVector3d offset = (convertPointDwg2Dgn(point, GlobalOrigin::Add) - m_masterOrigin).transformBy(toPlane);
    points.push_back({offset.x, offset.y});
  }
  setClipRotation(toWorld);
  // The polygon is either the boundary or the single mask, so nothing of an earlier clip may stay
  // beside it.
  m_clipPoints.clear();
  m_clipMasks.clear();
  (isMask ? m_clipMasks.emplace_back() : m_clipPoints) = std::move(points);
}
