/*
 * Keeps a frame as four corner points with an optional embedded item, and answers extents, plane
 * and outline from the corners alone, so an empty frame behaves like a filled one. The corners
 * move independently under a transform, with no check that they stay a rectangle. One field visit
 * serves both saving and loading: it carries the item through local values and builds a new item
 * when reading.
 */
#include "platform/host/entities/db_ole.h"

#include "platform/system/ole.h"

Status KyDbOle2Frame::setPosition(const KyDbOleRectangle& position) {
  m_position = position;
  return Status::Ok;
}

// Residency is tested first, so a refusal changes nothing. A user type that is already set stays;
// only an empty one is filled from the item, cut to 200 characters.
Status KyDbOle2Frame::setOleClientItem(const COleClientItem& item) {
  if (!isResident()) return Status::NotInDatabase;
  m_item = std::make_shared<const COleClientItem>(item);
  if (m_userType.isEmpty()) m_userType = item.userType().left(200);
  return Status::Ok;
}

Status KyDbOle2Frame::transformBy(const KyGeMatrix3d& matrix) {
  for (KyGePoint3d* corner :
       {&m_position.upperLeft, &m_position.upperRight, &m_position.lowerLeft, &m_position.lowerRight})
    corner->transformBy(matrix);
  return Status::Ok;
}

Status KyDbOle2Frame::getGeomExtents(KyDbExtents& extents) const {
  extents = KyDbExtents();
  for (const KyGePoint3d& corner :
       {m_position.upperLeft, m_position.upperRight, m_position.lowerLeft, m_position.lowerRight})
    extents.addPoint(corner);
  return Status::Ok;
}

Status KyDbOle2Frame::plane(KyGePlane& plane, Planarity& kind) const {
  // With lower left (0,0,0), lower right (4,0,0) and upper left (0,3,0) the product is (0,0,12), a
  // normal along +Z. Mirroring the corners in x turns it to -Z.
  KyGeVector3d across = m_position.lowerRight - m_position.lowerLeft, up = m_position.upperLeft - m_position.lowerLeft;
  plane = KyGePlane(m_position.lowerLeft, KyDbNormal(across.crossProduct(up)));
  kind = Planarity::Planar;
  return Status::Ok;
}

bool KyDbOle2Frame::worldDraw(KyGiWorldDraw* draw) const {
  // Runs round the outline; the struct's own order would make the edges cross.
  KyGePoint3d corners[] = {m_position.lowerLeft, m_position.lowerRight, m_position.upperRight, m_position.upperLeft};
  return draw->geometry().polygon(4, corners);
}

void KyDbOle2Frame::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.field("upperLeft", m_position.upperLeft);
  fields.field("upperRight", m_position.upperRight);
  fields.field("lowerLeft", m_position.lowerLeft);
  fields.field("lowerRight", m_position.lowerRight);

  std::uint32_t drawAspect = 1, itemType = 2;
  COleClientItem::Extent extent;
  KyString itemUserType;
  Bytes storage;  // a compound file
  // The item is const and shared, so its values go through locals instead of being visited in
  // place.
  if (m_item && !fields.isReading()) {
    drawAspect = m_item->drawAspect();
    itemType = m_item->itemType();
    extent = m_item->extent(drawAspect);
    itemUserType = m_item->userType();
    if (m_item->storage() && !m_item->storage()->toBytes(storage)) fields.refuse("storage");
  }
  if (!fields.present("drawAspect", m_item != nullptr)) return;
  fields.field("drawAspect", drawAspect);
  fields.field("itemType", itemType);
  fields.field("itemWidth", extent.width);
  fields.field("itemHeight", extent.height);
  fields.field("itemUserType", itemUserType);
  fields.field("storage", storage);
  if (!fields.isReading()) return;
  auto item = std::make_shared<COleClientItem>();
  item->setDrawAspect(drawAspect);
  item->setItemType(itemType);
  item->setExtent(extent);
  item->setUserType(itemUserType);
  if (!storage.empty()) {
    std::shared_ptr<IStorage> tree = IStorage::openBytes(storage);
    if (!tree || !item->setStorage(*tree)) fields.refuse("storage");
  }
  // Replaces the pointer, so whoever shares the former item keeps it unchanged.
  m_item = std::move(item);
}
