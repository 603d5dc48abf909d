// Viewports: windows on model space that stand on a sheet.
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"

void KyDbViewport::becameResident() {
  // A number other than 0 is kept. Otherwise each viewport met in the block at or above the
  // candidate pushes it one higher than itself: the numbers 1 and 4 take it from 1 to 2 and then
  // to 5, and met the other way round they end at 5 too.
  if (m_number != 0) return;
  const auto* block = kydbPeek<KyDbBlockTableRecord>(ownerId());
  if (!block) return;
  m_number = 1;
  for (KyDbObjectId id : block->entityIds())
    if (const auto* other = kydbPeek<KyDbViewport>(id); other && other->number() >= m_number)
      m_number = static_cast<std::int16_t>(other->number() + 1);
}

Status KyDbViewport::setStandardScale(int code) {
  if (code < 0 || code > 34) return Status::InvalidInput;
  m_standardScale = code;
  return Status::Ok;
}

Status KyDbViewport::setCustomScale(double scale) {
  // Written as a negation so that NaN is refused too.
  if (!(scale > 0.0)) return Status::InvalidInput;
  m_customScale = scale;
  // Code 0 leaves no former standard scale standing beside the new custom one.
  m_standardScale = 0;
  return Status::Ok;
}

Status KyDbViewport::getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const {
  origin = m_ucsOrigin;
  xAxis = m_ucsXAxis;
  yAxis = m_ucsYAxis;
  return Status::Ok;
}

Status KyDbViewport::setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis) {
  m_ucsOrigin = origin;
  m_ucsXAxis = xAxis;
  m_ucsYAxis = yAxis;
  return Status::Ok;
}

Status KyDbViewport::getFrozenLayerList(KyDbObjectIdArray& ids) const {
  ids = KyDbObjectIdArray(m_frozenLayers);
  return Status::Ok;
}

Status KyDbViewport::freezeLayers(const KyDbObjectIdArray& ids) {
  // The ids are checked before the first is added, so a wrong one leaves the list as it was. Ids
  // already in it are passed over.
  for (KyDbObjectId id : ids)
    if (!kydbPeek<KyDbLayerTableRecord>(id)) return Status::NotALayer;
  for (KyDbObjectId id : ids)
    if (std::ranges::find(m_frozenLayers, id) == m_frozenLayers.end()) m_frozenLayers.push_back(id);
  return Status::Ok;
}

Status KyDbViewport::transformBy(const KyGeMatrix3d& matrix) {
  const double scale = matrix.scale();
  if (!(scale > 0.0)) return Status::CannotTransform;
  m_centerPoint.transformBy(matrix);
  m_width *= scale;
  m_height *= scale;
  // A window 100 wide at scale 0.5 shows 200 units; doubled, it is 200 wide at scale 1 and still
  // shows 200.
  m_customScale *= scale;  // the window shows the same part of model space
  return Status::Ok;
}

Status KyDbViewport::getGeomExtents(KyDbExtents& extents) const {
  // The window keeps no direction of its own: its sides run along x and y, so half the width and
  // height give the exact box, and the same half sizes give worldDraw its corners.
  const KyGeVector3d half{m_width / 2.0, m_height / 2.0, 0.0};
  extents.set(m_centerPoint - half, m_centerPoint + half);
  return Status::Ok;
}

Status KyDbViewport::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(m_centerPoint, KyGeVector3d::kUnitZ);
  kind = Planarity::Planar;
  return Status::Ok;
}

bool KyDbViewport::worldDraw(KyGiWorldDraw* draw) const {
  const KyGeVector3d right{m_width / 2.0, 0.0, 0.0}, up{0.0, m_height / 2.0, 0.0};
  const KyGePoint3d corners[] = {m_centerPoint - right - up, m_centerPoint + right - up, m_centerPoint + right + up,
                                 m_centerPoint - right + up};
  return draw->geometry().polygon(4, corners);
}

void KyDbViewport::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.field("standardScale", m_standardScale);
  fields.field("customScale", m_customScale);
  fields.field("ucsOrigin", m_ucsOrigin);
  fields.field("ucsXAxis", m_ucsXAxis);
  fields.field("ucsYAxis", m_ucsYAxis);
  fields.list("frozenLayers", m_frozenLayers);
}
