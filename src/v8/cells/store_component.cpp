/*
 * Carries an embedded OLE object between a cell of a DGN file and an OLE frame of a drawing. One
 * direction is fromElement and then toDwgOleFrame, the other fromDwgEntity and then createElement;
 * the first of each pair fills the members and the second writes them out. In between, the object
 * is the plain bytes of its compound file, and its frame is a closed outline in the coordinates of
 * the DGN file, so points are converted only on the side of the drawing.
 */
#include "v8/cells/store_component.h"

#include "common/blocks/cell_contents.h"
#include "core/session/first_failure.h"
#include "core/values/units.h"
#include "platform/dgn/file/model.h"
#include "platform/system/ole.h"
#include "v8/file/database.h"
#include "v8/geometry/shape.h"

namespace {

// Four corners, and the first one again to close the outline.
constexpr std::size_t kOutlinePoints = 5;
constexpr std::uint32_t kEmbeddedFlags = 0x26;

}  // namespace

Status MsDgnStoreComponent::fromElement(const ElementHandle& cell) {
  if (Status status = MsElement::fromElement(cell); failed(status)) return status;
  setType(dgntype::kStoreComponent);  // the header was the cell's
  if (!OleCellHeaderHandler::IsOleElement(cell, m_info)) return Status::InvalidInput;
  (void)ICellQuery::ExtractName(cell, m_userType);  // the object does without

  // The children are taken out of the component, and the last shape among them gives the outline.
  for (const auto& child : releaseChildren()) {
    if (child->getType() != dgntype::kShape) continue;
    const auto points = static_cast<const MsShape&>(*child).points();
    m_outline.assign(points.begin(), points.end());
  }
  // Any other outline is replaced by the range in the header, since toDwgOleFrame reads corners 0
  // to 3 unchecked. A range from (0, 0) to (40, 30) gives (0, 0), (40, 0), (40, 30), (0, 30), (0,
  // 0), at the lowest z.
  if (m_outline.size() != kOutlinePoints) {
    const DgnDisplayHeader& header = cell.GetElementData()->display;
    const auto corner = [&](const std::int64_t* x, const std::int64_t* y) {
      return KyGePoint3d{static_cast<double>(x[0]), static_cast<double>(y[1]), static_cast<double>(header.rangeLow[2])};
    };
    const std::int64_t *low = header.rangeLow, *high = header.rangeHigh;
    m_outline = {corner(low, low), corner(high, low), corner(high, high), corner(low, high), corner(low, low)};
  }
  return failed(OleCellHeaderHandler::ExtractOleData(cell, m_data)) ? Status::LinkageRefused : Status::Ok;
}

Status MsDgnStoreComponent::toDwgOleFrame(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) const {
  MsDatabase* file = currentV8Database();
  const std::shared_ptr<IStorage> storage = IStorage::openBytes(m_data);
  if (!file || !storage) return Status::NothingMade;
  // Ok, but no frame is made and ids stay as they were.
  if (isDrawnByItsOwnProgram(*storage)) return Status::Ok;
  COleClientItem item;
  if (!loadOleObject(*storage, item)) return Status::NothingMade;
  item.setDrawAspect(static_cast<std::uint32_t>(m_info.drawAspect));
  item.setExtent({m_info.extentWidth, m_info.extentHeight});

  auto made = std::make_unique<KyDbOle2Frame>();
  KyDbObjectId layer;
  // A level that has no layer in the drawing falls back to layer zero.
  if (!file->findDwgLayerIdForLevel(getLevelId(), layer)) layer = file->getLayerZeroId();
  if (Status status = made->setLayer(layer); failed(status)) return status;
  const KyDbOpened<KyDbOle2Frame> frame = appendCountedEntityWithId(&target, std::move(made));
  if (!frame) return frame.status();
  const auto corner = [&](std::size_t index) { return convertPointDgn2Dwg(m_outline[index]); };
  FirstFailure result;
  result.add(frame->setOleClientItem(item));
  result.add(frame->setUserType(m_userType));
  // The rectangle takes upper left, upper right, lower left, lower right, while the outline runs
  // round from the lower left; hence 3, 2, 0, 1.
  result.add(frame->setPosition({corner(3), corner(2), corner(0), corner(1)}));
  // All three setters have run by now. A frame that any of them refused is erased again, so ids
  // get only complete ones.
  if (failed(result.status())) {
    (void)frame->erase();  // the failure is told
  } else {
    ids.append(frame->objectId());
  }
  return result.status();
}

Status MsDgnStoreComponent::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbOle2Frame* frame = KyDbOle2Frame::cast(object);
  if (!frame) return Status::MissingObject;
  const COleClientItem* item = frame->getOleClientItem();
  if (!item || !item->storage()) return Status::Ok;
  const std::shared_ptr<IStorage> storage = IStorage::create();
  if (!saveOleObject(*item, *storage) || !storage->toBytes(m_data)) return Status::InvalidInput;

  const KyDbOleRectangle& at = frame->position();
  // The lower left corner comes twice, which gives the five points that an outline has here.
  for (const KyGePoint3d& corner : {at.lowerLeft, at.lowerRight, at.upperRight, at.upperLeft, at.lowerLeft}) {
    m_outline.push_back(convertPointDwg2Dgn(corner, GlobalOrigin::Add));
  }
  m_userType = frame->userType();
  // The size depends on the aspect, so it is asked for the same one that is recorded.
  const COleClientItem::Extent extent = item->extent(item->drawAspect());
  m_info.drawAspect = static_cast<std::int32_t>(item->drawAspect());
  m_info.extentWidth = extent.width;
  m_info.extentHeight = extent.height;
  m_info.flags = kEmbeddedFlags;
  handled = true;
  return Status::Ok;
}

Status MsDgnStoreComponent::createElement(EditElementHandle& handle, DgnModelRef& model) {
  const DgnLibraryStatus status =
      OleCellHeaderHandler::CreateOleElement(handle, m_info, m_userType, m_outline, m_data, model.Is3d(), &model);
  return failed(status) ? Status::DgnLibraryFailed : Status::Ok;
}
