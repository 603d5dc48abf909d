/*
 * Writes, reads and reshapes the clips of block references, and tells what kind of block or file
 * stands behind an entity. addClipFilter stores a cleaned boundary as a spatial filter, and
 * readClipFilterOfBlockReference turns a filter into a closed ring in UORs, which turnInvertedClip
 * can then change into a ring with a hole. getClipPolygonOfBlockReference gives the boundary in
 * world points instead, and isBeyondClip compares an outline with it. A filter keeps the matrix
 * from clip space to the world and the inverse block transform from the time of clipping; with the
 * present block transform in front, they lead to where the clip lies now.
 */
#include "common/blocks/block_references.h"

#include <utility>

#include "core/geometry/geometry.h"
#include "core/geometry/polygon_clipper.h"
#include "core/session/losses.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_underlay.h"

namespace {

// The polygon as the host wants it: open, simple, without needless points. Fewer than two points show no area.
KyArray<KyGePoint2d> cleanedBoundary(const KyArray<KyGePoint2d>& boundary, const KyGeMatrix3d& toPlane) {
  MsPolygonClipper polygon;
  for (const KyGePoint2d& point : boundary) {
    const KyGePoint3d inPlane = KyGePoint3d{point.x, point.y, 0.0}.transformBy(toPlane);
    polygon.appendNode({inPlane.x, inPlane.y});
  }
  // Splitting at self-intersections can leave new nodes that coincide or lie on a line, so the
  // cleaning runs once before it and once after.
  for (const bool again : {false, true}) {
    if (again) polygon.splitSelfIntersections();
    polygon.removeCoincidentNodes();
    polygon.removeCollinearNodes();
    polygon.separateCoincidentVertices();
  }
  KyArray<KyGePoint2d> points;
  polygon.toPointArray(points);
  // A ring A, B, C, A is left as A, B, C. The test of the size leaves one point when all are
  // equal, which addClipFilter then takes for no area.
  std::vector<KyGePoint2d>& items = points.items();
  while (items.size() > 1 && items.back() == items.front()) items.pop_back();
  return points;
}

// Opens nothing for a reference that shows whole.
KyDbOpened<KyDbSpatialFilter> openSpatialFilter(const KyDbBlockReference& reference) {
  KyDbFilter* filter = nullptr;
  const Status status =
      KyDbIndexFilterManager::getFilter(&reference, KyDbSpatialFilter::desc(), OpenMode::Read, filter);
  if (failed(status)) return KyDbOpened<KyDbSpatialFilter>(status);
  return KyDbOpened<KyDbSpatialFilter>(KyDbSpatialFilter::cast(filter));
}

// Holds all that getDefinition gives, so that moveClipBack can change the points and write the
// rest back as it was.
struct Definition {
  KyArray<KyGePoint2d> points;
  KyGeVector3d normal{0.0, 0.0, 1.0};
  double elevation = 0.0;
  double frontDistance = kNoClipDistance;
  double backDistance = kNoClipDistance;
  bool isEnabled = true;

  Status readFrom(const KyDbSpatialFilter& filter) {
    return filter.getDefinition(points, normal, elevation, frontDistance, backDistance, isEnabled);
  }
};

// Two points are the corners of a rectangle.
bool isRectangle(const KyArray<KyGePoint2d>& points) { return points.length() == 2; }

}  // namespace

bool hasArea(const KyDbBlockReference& reference) {
  return reference.scaleFactors().x != 0.0 && reference.scaleFactors().y != 0.0;
}

KyGeMatrix3d transformOfBlock(const KyDbBlockReference& reference) {
  const KyGeScale3d& scale = reference.scaleFactors();
  // A scale of 0 along Z gives a matrix without an inverse. A temporary reference with the same
  // position, normal and rotation supplies the transform instead: scales of 2, 2, 0 count as 2, 2,
  // 1.
  if (scale.z != 0.0) return reference.blockTransform();
  KyDbBlockReference raised(reference.position(), reference.block());
  raised.setNormal(reference.normal()), raised.setRotation(reference.rotation());
  raised.setScaleFactors({scale.x, scale.y, 1.0});
  return raised.blockTransform();
}

bool isInsideBlock(MsBlockStack references, KyDbObjectId block) {
  return std::any_of(references.begin(), references.end(), [&](const KyDbEntity* entity) {
    // Other entities in the stack are passed over.
    const KyDbBlockReference* reference = KyDbBlockReference::cast(entity);
    return reference && reference->block() == block;
  });
}

bool isNonLayoutBlock(KyDbObjectId block) {
  const KyDbOpened<KyDbBlockTableRecord> record(block, OpenMode::Read);
  return record && !record->isLayout();
}

bool isExternalReferenceBlock(KyDbObjectId block) {
  const KyDbOpened<KyDbBlockTableRecord> record(block, OpenMode::Read);
  return record && (record->isFromExternalReference() || record->isFromOverlayReference());
}

bool isAttached(const KyDbEntity& entity) {
  const auto* reference = KyDbBlockReference::cast(&entity);
  // Images and underlays must be of exactly these classes, as isA does not match derived ones. The
  // cast above is wider and takes derived block references too.
  return entity.isA() == KyDbRasterImage::desc() || entity.isA() == KyDbDgnReference::desc() ||
         (reference && isExternalReferenceBlock(reference->block()));
}

KyString fileOfAttached(const KyDbEntity& attached) {
  if (const auto* image = KyDbRasterImage::cast(&attached)) {
    const KyDbOpened<KyDbRasterImageDef> definition(image->definition(), OpenMode::Read);
    return definition ? definition->sourceFileName() : KyString();
  }
  if (const auto* underlay = KyDbDgnReference::cast(&attached)) {
    const KyDbOpened<KyDbDgnDefinition> definition(underlay->definition(), OpenMode::Read);
    return definition ? definition->sourceFileName() : KyString();
  }
  const auto* reference = KyDbBlockReference::cast(&attached);
  // An entity of another kind leads to a null id, which opens no block, and so to an empty name.
  const KyDbOpened<KyDbBlockTableRecord> block(reference ? reference->block() : KyDbObjectId(), OpenMode::Read);
  return block ? block->path() : KyString();
}

Status addClipFilterToBlockReference(const KyArray<KyGePoint2d>& boundary, const KyGeMatrix3d& transform,
                                     const KyGeVector3d& normal, KyDbObjectId reference, double frontDistance,
                                     double backDistance, bool isInverted) {
  // An empty boundary is an error here, while addClipFilter takes it for one without area and
  // returns Ok. The object stays open for write until that call is done.
  if (boundary.isEmpty()) return Status::InvalidInput;
  const KyDbOpened<KyDbObject> object(reference, OpenMode::Write);
  if (!object) return object.status();
  KyDbBlockReference* target = KyDbBlockReference::cast(object.get());
  if (!target) return Status::InvalidInput;
  return addClipFilter(*target, boundary, transform, normal, frontDistance, backDistance, isInverted);
}

Status addClipFilter(KyDbBlockReference& reference, const KyArray<KyGePoint2d>& boundary, const KyGeMatrix3d& transform,
                     const KyGeVector3d& normal, double frontDistance, double backDistance, bool isInverted) {
  // The transform acts first and brings the points into the world; the second matrix then lays
  // them into the plane of the normal, where x and y are all that the filter needs.
  const KyArray<KyGePoint2d> points = cleanedBoundary(boundary, KyGeMatrix3d::worldToPlane(normal) * transform);
  // Two points are enough, since they stand for the corners of a rectangle.
  if (points.length() < 2) return Status::Ok;
  auto created = std::make_unique<KyDbSpatialFilter>();
  if (Status status = KyDbIndexFilterManager::addFilter(&reference, created.get()); failed(status)) return status;
  // The reference has the filter now, so the unique_ptr gives it up; had addFilter failed, it
  // would have deleted it.
  const KyDbOpened<KyDbSpatialFilter> filter(created.release());
  if (failed(filter->setDefinition(points, normal, 1.0, frontDistance, backDistance, true))) return Status::Ok;
  return isInverted ? filter->setInverted(true) : Status::Ok;
}

Status readClipFilterOfBlockReference(const KyDbBlockReference* reference, bool& found, MsBlockClip& clip) {
  if (!reference) return Status::InvalidInput;
  const KyDbOpened<KyDbSpatialFilter> filter = openSpatialFilter(*reference);
  found = static_cast<bool>(filter);
  if (!found) return Status::Ok;
  clip.isInverted = filter->isInverted();
  Definition definition;
  if (failed(definition.readFrom(*filter))) return Status::Ok;
  found = definition.isEnabled;
  // The reference shows whole, so a switched-off clip is reported as a loss and not handed over.
  if (!found) {
    recordLoss(MsLoss::SwitchedOffClip);
    return Status::Ok;
  }
  clip.frontDistance = definition.frontDistance;
  // Near 1e300 neighbouring doubles lie far more than kTiny apart, so this is a test for exactly
  // kNoClipDistance. Without a back distance the front one is used for both.
  const bool hasBack = std::abs(definition.backDistance - kNoClipDistance) >= kTiny;
  clip.backDistance = hasBack ? definition.backDistance : definition.frontDistance;

  auto append = [&](double x, double y) { clip.points.push_back({x, y}); };
  std::vector<KyGePoint2d> points;
  for (const KyGePoint2d& point : definition.points) {
    points.push_back({convertLengthDwg2Dgn(point.x), convertLengthDwg2Dgn(point.y)});
  }
  // Corners (0, 0) and (4, 2) become (0, 0), (0, 2), (4, 2), (4, 0), and the first point is then
  // repeated below.
  if (isRectangle(definition.points)) {
    append(points[0].x, points[0].y);
    append(points[0].x, points[1].y);
    append(points[1].x, points[1].y);
    append(points[1].x, points[0].y);
  } else {
    clip.points.insert(clip.points.end(), points.begin(), points.end());
  }
  // turnInvertedClip relies on this repeated point and leaves out the last one.
  if (!clip.points.empty()) append(clip.points.front().x, clip.points.front().y);
  filter->getClipSpaceToWCSMatrix(clip.clipToWorld);
  filter->getOriginalInverseBlockXform(clip.inverseBlockTransform);
  return Status::Ok;
}

void moveClipBack(KyDbBlockReference& copy, const KyGeVector3d& offset) {
  KyDbFilter* found = nullptr;
  if (failed(KyDbIndexFilterManager::getFilter(&copy, KyDbSpatialFilter::desc(), OpenMode::Write, found))) return;
  KyDbSpatialFilter& filter = static_cast<KyDbSpatialFilter&>(*found);
  Definition clip;
  KyGeMatrix3d toBlock, toWorld;
  filter.getOriginalInverseBlockXform(toBlock);
  filter.getClipSpaceToWCSMatrix(toWorld);
  // Read from the right: from clip space to the world at the time of clipping, from there into the
  // block, and on to where the copy lies now.
  const KyGeMatrix3d fromClip = copy.blockTransform() * toBlock * toWorld;
  // A determinant of zero, infinity or NaN leaves no usable inverse; the clip then stays as it is.
  if (failed(clip.readFrom(filter)) || !std::isnormal(fromClip.determinant())) return;
  // The offset is a vector, so only rotation and scale act on it. If clip space is doubled on its
  // way to the world, a move by 10 along their common X axis takes 5 off the points. What lies
  // along the normal of the clip is dropped.
  const KyGeVector3d back = KyGeVector3d(-offset).transformBy(fromClip.inverse());
  for (KyGePoint2d& point : clip.points.items()) point = {point.x + back.x, point.y + back.y};
  // It refuses only a clip of one point, which none is.
  (void)filter.setDefinition(clip.points, clip.normal, clip.elevation, clip.frontDistance, clip.backDistance,
                             clip.isEnabled);
}

void turnInvertedClip(const KyDbBlockReference& reference, MsBlockClip& clip) {
  KyDbExtents extents;
  // A reference without extents, such as an empty one, gets a large box, so that there is
  // something to cut the hole from.
  if (failed(reference.getGeomExtents(extents))) extents.set({-50000, -50000, -50000}, {50000, 50000, 50000});
  // The reference may have moved since it was clipped.
  const KyGeMatrix3d clipToBlock = clip.inverseBlockTransform * clip.clipToWorld;
  // Brings the extents into clip space, where the points of the clip lie. This must come before
  // the conversion to UORs, because the matrices work in drawing units.
  extents.transformBy((reference.blockTransform() * clipToBlock).inverse());

  MsPolygonClipper polygon;
  KyDbExtents box;
  for (const KyGePoint3d* corner : {&extents.minPoint(), &extents.maxPoint()}) {
    box.addPoint({convertLengthDwg2Dgn(corner->x), convertLengthDwg2Dgn(corner->y), 0.0});
  }
  // The box takes in the polygon as well as the reference, so the outer rectangle surrounds both
  // even where the clip reaches beyond the contents. The last point only repeats the first and is
  // left out.
  for (std::size_t i = 0; i + 1 < clip.points.size(); ++i) {
    polygon.appendNode(clip.points[i]);
    box.addPoint({clip.points[i].x, clip.points[i].y, 0.0});
  }
  const KyGePoint3d &low = box.minPoint(), &high = box.maxPoint();
  const KyGeVector3d size = high - low;
  // A box from 0 to 10 gets an outer rectangle from -4 to 14.
  const KyGePoint3d outerLow = low - 0.4 * size, outerHigh = high + 0.4 * size;
  auto rectangle = [](const KyGePoint3d& a, const KyGePoint3d& b) {
    return std::vector<KyGePoint2d>{{a.x, a.y}, {b.x, a.y}, {b.x, b.y}, {a.x, b.y}};
  };
  MsPolygonClipper around = MsPolygonClipper::subtract(MsPolygonClipper(rectangle(outerLow, outerHigh)), polygon);
  around.clean();
  clip.hidden = std::exchange(clip.points, around.points());
  // For a box from 0 to 10 this is the square from -4 to -2, which touches neither the contents
  // nor the polygon.
  if (clip.points.size() < 3) clip.points = rectangle(outerLow, low - 0.2 * size);  // nothing shows: beside it all
  // The rectangle above comes open, and a clip must end with its first point.
  if (!isEqualPoint2d(clip.points.front(), clip.points.back())) clip.points.push_back(KyGePoint2d(clip.points.front()));
  clip.isInverted = false;
}

Status getClipPolygonOfBlockReference(const KyDbBlockReference* reference, const KyGeMatrix3d& transform, bool& found,
                                      std::vector<KyGePoint3d>& polygon) {
  if (!reference) return Status::InvalidInput;
  found = false;
  const KyDbOpened<KyDbSpatialFilter> filter = openSpatialFilter(*reference);
  Definition definition;
  if (!filter || failed(definition.readFrom(*filter)) || !definition.isEnabled) return Status::Ok;
  KyGeMatrix3d inverseBlockTransform;
  KyGeMatrix3d clipToWorld;
  filter->getOriginalInverseBlockXform(inverseBlockTransform);
  filter->getClipSpaceToWCSMatrix(clipToWorld);
  // The same chain as in moveClipBack, with the transform of the owner applied last.
  const KyGeMatrix3d toWorld = transform * reference->blockTransform() * inverseBlockTransform * clipToWorld;
  auto append = [&](double x, double y) { polygon.push_back(KyGePoint3d{x, y, 0.0}.transformBy(toWorld)); };
  const KyArray<KyGePoint2d>& points = definition.points;
  if (isRectangle(points)) {
    // This ring runs the other way round than the one of readClipFilterOfBlockReference: (0, 0),
    // (4, 0), (4, 2), (0, 2).
    append(points[0].x, points[0].y);
    append(points[1].x, points[0].y);
    append(points[1].x, points[1].y);
    append(points[0].x, points[1].y);
  } else {
    for (const KyGePoint2d& point : points) append(point.x, point.y);
  }
  // The count and the first point are those of the whole vector, so the polygon must come empty
  // for the ring to close on itself. Found stays false when fewer than three points are there.
  if (polygon.size() > 2) {
    polygon.push_back(KyGePoint3d(polygon.front()));
    found = true;
  }
  return Status::Ok;
}

bool isBeyondClip(const KyDbBlockReference& reference, const KyGeMatrix3d& transform,
                  const std::vector<KyGePoint3d>& outline) {
  std::vector<KyGePoint3d> polygon;
  bool found = false;
  KyGeVector3d normal;
  // Whatever cannot be determined, here and below, counts as not beyond the clip, so the outline
  // is kept.
  if (failed(getClipPolygonOfBlockReference(&reference, transform, found, polygon)) || !found) return false;
  if (!computePointsPlane(polygon, normal)) return false;
  std::vector<KyGePoint2d> shown, clip;
  // Both rings are laid into the plane of the clip, as seen along its normal, so their heights
  // above it play no part.
  if (failed(wcsToEcsPoints2d(outline, shown, normal)) || failed(wcsToEcsPoints2d(polygon, clip, normal))) return false;
  const KyDbOpened<KyDbSpatialFilter> filter = openSpatialFilter(reference);
  // An ordinary clip hides an outline that lies wholly beside it, an inverted one an outline
  // wholly within. One that crosses the border shows in part and gives false in both cases.
  return placeOfRing(shown, clip) == (filter && filter->isInverted() ? MsRingPlace::Within : MsRingPlace::Beside);
}
