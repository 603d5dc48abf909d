/*
 * Makes chains out of polylines and splines from the drawing. Other objects return Ok with handled
 * false, and the base class must accept the object before buildFromPolyline adds the components,
 * over which the range is then computed.
 */
#include "v7/geometry/complex_chain.h"

#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "v7/geometry/polyline_parts.h"

Status MsV7ComplexChain::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* polyline = KyDbPolyline::cast(object);
  if (!polyline) polyline = KyDbVertexPolyline::cast(object);
  if (!polyline) polyline = KyDbSpline::cast(object);
  if (!polyline) return Status::Ok;
  if (Status status = MsV7GrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  if (Status status = buildFromPolyline(*this, *polyline); failed(status)) return status;
  computeRange();
  return Status::Ok;
}
