/*
 * Turns the viewports of a layout into attachments of the file's first model that is not hidden.
 * The viewports of one layout block depend on each other: the first one is not converted, but
 * leaves its frozen layers in the conversion data of the database, where the later ones look them
 * up. Placement, clip and symbology are set at once; frozen levels and the clip outline follow in
 * resolveDependencies(), which finds the viewport again through the element id of the attachment.
 */
#include "v8/views/view_to_reference.h"

#include <algorithm>

#include "common/blocks/block_references.h"
#include "common/drawing/view_records.h"
#include "common/references/viewport_scale.h"
#include "core/session/losses.h"
#include "core/values/colors.h"
#include "core/values/units.h"
#include "platform/host/database/db_layout.h"
#include "util/maps.h"
#include "v8/file/database.h"
#include "v8/reference/reference_attachment.h"
#include "v8/tables/level.h"
#include "v8/views/frozen_levels.h"

namespace {

// What the viewports of a layout's block have told so far.
class Sheets {
 public:
  void setViewportCount(KyDbObjectId layoutBlock, std::uint32_t count) { m_counts[layoutBlock] = count; }
  std::uint32_t getViewportCount(KyDbObjectId layoutBlock) const {
    // A block that was not met yet counts 0, which makes its next viewport the first one.
    return findValue(m_counts, layoutBlock).value_or(0);
  }
  void setFrozenLayers(KyDbObjectId layoutBlock, const KyDbObjectIdArray& layers) { m_frozen[layoutBlock] = layers; }
  bool getFrozenLayers(KyDbObjectId layoutBlock, KyDbObjectIdArray& layers) const {
    return lookUp(m_frozen, layoutBlock, layers);
  }

 private:
  std::unordered_map<KyDbObjectId, std::uint32_t> m_counts;
  std::unordered_map<KyDbObjectId, KyDbObjectIdArray> m_frozen;
};

// The levels of these layers are hidden in the view of the sheet, see MsViewport.
Status freezeOnSheet(const KyDbViewport& sheet, MsDatabase& file) {
  KyDbObjectIdArray layers;
  const Status status = sheet.getFrozenLayerList(layers);
  if (succeeded(status)) file.conversionData<Sheets>().setFrozenLayers(sheet.ownerId(), layers);
  return status;
}

bool isFrozenOnSheet(const KyDbViewport& viewport, MsDatabase& file) {
  KyDbObjectIdArray layers;
  // False as well when the first viewport of this block has not been met, so that one must come
  // before the others.
  return file.conversionData<Sheets>().getFrozenLayers(viewport.ownerId(), layers) &&
         std::ranges::count(layers, viewport.layer()) > 0;
}

bool showsAnything(const KyDbViewport& viewport) {
  // NaN fails the first comparison and infinity the second test.
  const auto isSize = [](double value) { return value > 0.0 && std::isfinite(value); };
  return isSize(viewport.width()) && isSize(viewport.height()) && isSize(getViewportScale(&viewport));
}

std::uint32_t lineStyleOf(KyDbObjectId linetype, MsDatabase& file) {
  if (linetype == file.getByLayerLinetypeId()) return v8::kStyleByLevel;
  if (linetype == file.getByBlockLinetypeId()) return v8::kStyleByCell;
  // A linetype without a line style gets style 0.
  return file.getLineStyleForLinetype(linetype).value_or(0);
}

}  // namespace

// Both origins of the attachment mean the middle of the viewport, once on the sheet and once in
// the model; scale and rotation then work around that point.
void MsViewToReference::place(const KyDbViewport& viewport) {
  const KyGeMatrix3d toView = viewRotation(viewport.twistAngle(), viewport.viewDirection());
  KyGePoint3d shown = viewport.viewTarget();  // becomes the point in the middle of the viewport
  shown.transformBy(toView);
  // The view centre is an offset in the plane of the view, so it is added between the two
  // rotations. With an identity rotation, target (10, 20, 3) and centre (5, 5) give (15, 25, 0).
  shown = {shown.x + viewport.viewCenter().x, shown.y + viewport.viewCenter().y, 0.0};
  shown.transformBy(toView.inverse());
  m_attachment.setScale(getViewportScale(&viewport));
  m_attachment.setRotation(toView);
  m_attachment.setMasterOrigin(convertPointDwg2Dgn(viewport.centerPoint(), GlobalOrigin::Add));
  m_attachment.setReferenceOrigin(convertPointDwg2Dgn(shown, GlobalOrigin::Add));

  if (!viewport.isFrontClipOn() && !viewport.isBackClipOn()) return;
  const double target = KyGePoint3d(viewport.viewTarget()).transformBy(toView).z;  // above the shown point
  const auto depthOf = [&](bool isOn, double distance) {
    // Clip distances count from the target, but the attachment's origin has depth 0 in the view,
    // hence the sum. Target depth 5, distance 2 and scale 0.5 give (5 + 2) * 0.5 = 3.5 drawing
    // units, which are then converted.
    return isOn ? convertLengthDwg2Dgn((target + distance) * getViewportScale(&viewport)) : kNoClipDistance;
  };
  m_attachment.setClipDepths(depthOf(viewport.isFrontClipOn(), viewport.frontClipDistance()),
                             depthOf(viewport.isBackClipOn(), viewport.backClipDistance()));
}

void MsViewToReference::clip(const KyDbViewport& viewport, MsDatabase& file) {
  const double x = convertLengthDwg2Dgn(viewport.width() / 2), y = convertLengthDwg2Dgn(viewport.height() / 2);
  // The ring is closed by repeating its first corner. The corners count from the middle of the
  // viewport, the master origin that place() sets: a width of 4 and a height of 2 run from (-2,
  // -1) to (2, 1) before conversion.
  for (const KyGePoint2d& corner : {KyGePoint2d{-x, -y}, {-x, y}, {x, y}, {x, -y}, {-x, -y}}) {
    m_attachment.addClipPoint(corner);
  }
  MsReferenceFlags flags = m_attachment.getFlags();
  flags.displayed = viewport.isOn();
  // The frame stands for the border of the viewport, so it disappears with the viewport's own
  // layer.
  flags.clipFrameShown = !isFrozenOnSheet(viewport, file);
  flags.rotateClipping = true;
  flags.showRasterReferences = true;
  m_attachment.setFlags(flags);
}

Status MsViewToReference::takeSymbology(const KyDbViewport& viewport, MsDatabase& file) {
  std::uint32_t weight = 0, color = 0;
  if (Status status = convertLineWeightDwg2Dgn(viewport.lineWeight(), weight); failed(status)) return status;
  if (Status status = convertColorDwg2Dgn(viewport.color(), color); failed(status)) return status;
  std::uint64_t id = 0;
  // A layer without a level in the table falls back to the default level below.
  const MsLevel* level =
      file.findElementIdForDwgId(viewport.layer(), id) ? file.getLevelHeader()->findByEntryId(id) : nullptr;
  m_attachment.setSymbology(lineStyleOf(viewport.linetype(), file), level ? level->getLevelId() : v8::kDefaultLevel,
                            weight, color);
  return Status::Ok;
}

Status MsViewToReference::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbViewport* viewport = KyDbViewport::cast(object);
  if (!viewport) return Status::Ok;
  MsDatabase* file = currentV8Database();
  MsModel* shown = file ? file->getModels().getAt(HiddenModels::Skipped, 0) : nullptr;
  if (!shown) return Status::InvalidInput;
  auto& sheets = file->conversionData<Sheets>();
  const std::uint32_t number = sheets.getViewportCount(viewport->ownerId());
  // Counted before the checks for size and scale, so an empty viewport uses up a number too: if
  // the second of three is empty, the third still becomes "Viewport 2".
  sheets.setViewportCount(viewport->ownerId(), number + 1);
  if (number == 0) return freezeOnSheet(*viewport, *file);
  if (!showsAnything(*viewport)) {
    recordLoss(MsLoss::EmptyViewport);
    // Still not handled, but no failure: the conversion can go on without this viewport.
    return Status::Ok;
  }

  m_attachment.setModelName(shown->getName());
  m_attachment.setAttachName({});
  m_attachment.setFullFileSpec({});
  place(*viewport);
  clip(*viewport, *file);
  if (Status status = takeSymbology(*viewport, *file); failed(status)) return status;
  m_attachment.setLogicalName(file->legalizeReferenceName((L"Viewport " + std::to_wstring(number)).c_str()));
  handled = true;
  return Status::Ok;
}

Status MsViewToReference::resolveDependencies() {
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  KyDbObjectId id;
  // An attachment that did not come from an object of the drawing has nothing to look up.
  if (!file->findDwgIdForElement(m_attachment.getElementId(), id)) return Status::Ok;
  const KyDbOpened<KyDbViewport> viewport(id, OpenMode::Read);
  // The id may belong to an object that is no viewport, which is fine; other failures to open it
  // are passed on.
  if (!viewport) return viewport.status() == Status::OtherClass ? Status::Ok : viewport.status();
  for (std::uint64_t level : findFrozenLevels(*viewport, *file)) m_attachment.addFrozenLevel(level);
  if (std::uint64_t outline = 0;
      viewport->isClipEntityOn() && file->findElementIdForDwgId(viewport->clipEntityId(), outline)) {
    // The rectangle from clip() stays in the attachment beside the outline.
    m_attachment.setClipElementId(outline);
  }
  return Status::Ok;
}
