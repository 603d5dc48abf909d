/*
 * Makes closed shapes of polylines, wipeouts and hatches, and finds the plane of a shape. The base
 * class takes the object first, then the source adds its components; only afterwards are fills
 * replaced and the range computed. An element that ends up without components is left unhandled.
 */
#include "v7/geometry/complex_shape.h"

#include "core/geometry/entity_geometry.h"
#include "core/geometry/geometry.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_polyline.h"
#include "v7/fills/filled_hatch.h"
#include "v7/geometry/coordinates.h"
#include "v7/geometry/polyline_parts.h"

namespace {

// The wipeout goes through a temporary polyline, so that its outline is cut into components in the
// same way as a polyline of the drawing.
Status addWipeoutParts(MsV7ComplexShape& shape, const KyDbWipeout& wipeout) {
  KyDbPolyline outline;
  if (Status status = buildOutlinePolyline(&wipeout, outline, shape.is3D()); failed(status)) return status;
  return buildFromPolyline(shape, outline);
}

Status addHatchLoops(MsV7ComplexShape& shape, const KyDbHatch& hatch) {
  for (int i = 0; i < hatch.numLoops(); ++i) {
    if (Status status = shape.addHatchLoop(hatch, i); failed(status)) return status;
  }
  return Status::Ok;
}

}  // namespace

Status MsV7ComplexShape::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbWipeout* wipeout = KyDbWipeout::cast(object);
  const KyDbHatch* hatch = KyDbHatch::cast(object);
  const KyDbEntity* polyline = KyDbPolyline::cast(object);
  if (!polyline) polyline = KyDbVertexPolyline::cast(object);
  if (!wipeout && !hatch && !polyline) return Status::Ok;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status)) return status;

  const Status status = wipeout ? addWipeoutParts(*this, *wipeout)
                        : hatch ? addHatchLoops(*this, *hatch)
                                : buildFromPolyline(*this, *polyline);
  if (failed(status)) return status;
  if (wipeout) replaceFillsBySolid(*this, kBackgroundColor);
  if (hatch) replaceFillsBySolid(*this, getColor());
  // Without a frame the outline takes the background colour, like the fill.
  if (wipeout && !wipeout->frame()) setColor(kBackgroundColor);
  computeRange();
  // Overrules what the base class said: a hatch without loops, for example, leaves no shape.
  handled = getChildCount() > 0;
  return Status::Ok;
}

bool MsV7ComplexShape::getNormal(KyGeVector3d& normal) const {
  normal = KyGeVector3d::kUnitZ;
  if (!is3D()) return true;
  std::vector<KyGePoint3d> points;
  // In 3D the result is false when there are no vertices or when no common plane holds them within
  // the rounding; the normal is not to be used then.
  return appendVertices(points) && findV7Plane(points, normal, getRounding());
}
