// Frames with embedded objects of other programs. In a design file each is a cell with one text, "OLE1", that takes the
// place of the frame; the object lies in the file's OLE storage under the same number.
#include "common/blocks/cell_contents.h"
#include "core/session/first_failure.h"
#include "core/values/units.h"
#include "platform/host/entities/db_ole.h"
#include "platform/system/ole.h"
#include "v7/annotation/text.h"
#include "v7/cells/cell.h"
#include "v7/file/database.h"

Status MsV7Cell::fromDwgOleFrame(const KyDbObject& object, bool& handled) {
  handled = false;
  const auto& frame = static_cast<const KyDbOle2Frame&>(object);
  const COleClientItem* item = frame.getOleClientItem();
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  if (!item || !item->storage()) return Status::Ok;  // an empty frame has nothing that a design could show
  std::uint16_t number = 0;
  if (Status status = file->createOleStorageName(number, *item->storage()); failed(status)) return status;

  KyDbExtents box;
  if (Status status = frame.getGeomExtents(box); failed(status)) return status;
  auto inPlane = [](const KyGePoint3d& point) {
    const KyGePoint2d flat = convertPoint3dTo2dDwg2Dgn(point, GlobalOrigin::Add);
    return KyGePoint3d{flat.x, flat.y, 0.0};
  };
  const KyGePoint3d low = inPlane(box.minPoint()), high = inPlane(box.maxPoint());

  setOleItem(number);
  setOrigin(inPlane(frame.location()));
  setGraphicGroup(number);
  setName(L"OLEOBJ");
  std::unique_ptr<MsV7Text> text = MsV7Text::create(is3D());
  text->setGraphicGroup(number);
  text->setLevel(getLevel());
  text->setOleItemNumber(number);
  text->setText(KyString().format(L"OLE%d", int{number}));
  text->setOrigin(low);
  text->setTextSize((high.x - low.x) / static_cast<double>(text->getText().length()), high.y - low.y);
  text->computeRange();
  addChild(std::move(text));
  computeRange();
  handled = true;
  return Status::Ok;
}

Status MsV7Cell::toDwgOleFrame(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  COleClientItem item;
  const Status loaded = file->loadOleItem(getOleItem(), item);
  if (loaded == Status::RefusedOleClass) return Status::Ok;  // shown by a program of its own
  if (failed(loaded)) return loaded;

  auto made = std::make_unique<KyDbOle2Frame>();
  if (Status status = applySymbology(*made); failed(status)) return status;
  const KyDbOpened<KyDbOle2Frame> frame = appendCountedEntityWithId(&target, std::move(made));
  if (!frame) return frame.status();
  const KyGeVector3d origin = getOrigin().toVector();
  FirstFailure result;
  result.add(frame->setOleClientItem(item));
  result.add(frame->setPosition(oleRectangleOf(getLocalLow() + origin, getLocalHigh() + origin)));
  ids.append(frame->objectId());
  return result.status();
}
