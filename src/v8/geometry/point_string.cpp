#include "v8/geometry/point_string.h"

#include "platform/host/entities/db_polyline.h"

Status MsPointString::fromElement(const ElementHandle& handle) {
  if (Status status = MsGrElement::fromElement(handle); failed(status)) return status;
  setPoints(getPathPoints(handle));
  return Status::Ok;
}

Status MsPointString::toDwgEntities(MsDwgEntities& entities) {
  if (isContinuous()) return Status::Ok;
  MsDwgEntities made;
  for (const KyGePoint3d& point : points()) {
    made.push_back(std::make_unique<KyDbPoint>(toDwg(point)));
    if (Status status = applySymbology(*made.back()); failed(status)) return status;
  }
  entities.insert(entities.end(), std::make_move_iterator(made.begin()), std::make_move_iterator(made.end()));
  return Status::Ok;
}

Status MsPointString::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  if (getVertexCount() == 1) return complete(std::make_unique<KyDbPoint>(toDwg(points()[0])), object);
  if (points().empty() || !isContinuous()) return complete(nullptr, object);
  return complete(std::make_unique<KyDb3dPolyline>(Polyline3dType::Simple, getDwgPoints(), false), object);
}

Status MsPointString::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbPoint* point = KyDbPoint::cast(object);
  if (!point) return Status::Ok;
  appendVertex(toDgn(point->position()));
  return MsGrElement::fromDwgEntity(object, handled);
}
