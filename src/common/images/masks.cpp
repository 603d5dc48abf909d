/*
 * Makes wipeouts out of outlines and puts them in place of filled hatches. replaceByMask reads the
 * edges of a hatch's only loop as points, lifts them into space and closes them; makeWipeout then
 * lays a square image over their box and clips it to the outline. The outline must have at least
 * one point, as the first gives the height of the plane.
 */
#include "common/images/masks.h"

#include "common/curves/points.h"
#include "common/curves/polylines.h"
#include "common/fills/hatch_edges.h"
#include "core/geometry/geometry.h"
#include "core/session/module_state.h"
#include "core/session/posting.h"
#include "core/values/tolerance.h"
#include "platform/host/entities/db_hatch.h"

Status makeWipeout(const std::vector<KyGePoint3d>& outline, const KyGeVector3d& normal, bool is3D,
                   std::unique_ptr<KyDbWipeout>& wipeout) {
  std::vector<KyGePoint2d> corners;
  if (Status status = wcsToEcsPoints2d(outline, corners, normal); failed(status)) return status;
  KyDbExtents box;
  for (const KyGePoint2d& corner : corners) box.addPoint(inSpace(corner));
  const KyGeVector3d sides = box.maxPoint() - box.minPoint();
  // The longer side of the box, or 1 for an outline shrunk to a point, so that the divisions below
  // hold.
  const double size = sides.x - sides.y > kTiny ? sides.x : sides.y, unit = size > kTiny ? size : 1.0;
  const double side = is3D ? 1.0 : -1.0;
  const KyGePoint2d base{is3D ? box.minPoint().x : box.maxPoint().x, box.minPoint().y};

  KyGePoint3d origin;
  const double elevation = normal.dotProduct(outline.front().toVector());
  if (Status status = ecsToWcsPoint(base, origin, normal, elevation); failed(status)) return status;
  const KyGeVector3d x = normal.perpendicularVector(), y = normal.crossProduct(x);
  KyArray<KyGePoint2d> clip;
  for (const KyGePoint2d& corner : corners) {
    // Clip coordinates run from -0.5 to 0.5 over the square, with y downwards. For a box from (10,
    // 0) to (14, 2) the unit is 4: in 3D the base is (10, 0) and corner (14, 2) becomes (0.5, 0).
    // In a flat design the base is (14, 0) and x runs backwards, so the same corner becomes (-0.5,
    // 0).
    clip.append({side * (corner.x - base.x) / unit - 0.5, 0.5 - (corner.y - base.y) / unit});
  }
  auto made = std::make_unique<KyDbWipeout>();
  if (Status status = made->setOrientation(origin, x * (side * unit), y * unit); failed(status)) return status;
  if (Status status = made->setClipPolygon(KyDbWipeout::kPolygon, clip); failed(status)) return status;
  wipeout = std::move(made);
  return Status::Ok;
}

Status replaceByMask(KyDbHatch& hatch, KyDbBlockTableRecord& target, KyDbObjectId& id) {
  // The early returns with Ok leave the hatch standing, and this is then the id that the caller
  // gets.
  id = hatch.objectId();
  if (hatch.numLoops() != 1 || !isImageModuleAvailable()) return Status::Ok;
  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  if (Status status = readHatchEdges(hatch, 0, edges, types); failed(status)) return status;
  std::vector<KyGePoint2d> corners;
  for (int i = 0; i < edges.length(); ++i) appendPointsAlong(*edges[i], types[i], corners);
  if (corners.empty()) return Status::Ok;
  std::vector<KyGePoint3d> outline;
  if (Status status = ecsToWcsPoints(corners, outline, hatch.normal(), hatch.elevation()); failed(status))
    return status;
  closeOutline(outline);
  std::unique_ptr<KyDbWipeout> mask;
  if (Status status = makeWipeout(outline, hatch.normal(), true, mask); failed(status)) return status;
  mask->setFrame(false);
  if (Status status = mask->setLayer(hatch.layer()); failed(status)) return status;
  if (Status status = mask->setVisibility(hatch.visibility()); failed(status)) return status;
  // Erased only once the mask is complete, so that a failure in building it leaves the hatch in
  // place.
  if (Status status = hatch.erase(); failed(status)) return status;
  const KyDbOpened<KyDbWipeout> added = appendCountedEntityWithId(&target, std::move(mask));
  if (added) id = added->objectId();
  return added.status();
}
