#include "v7/translate/export_order.h"

#include <algorithm>

#include "common/drawing/block_tests.h"
#include "common/drawing/entity_kinds.h"
#include "core/session/losses.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_underlay.h"
#include "v7/annotation/raster.h"
#include "v7/file/database.h"
#include "v7/reference/reference.h"

namespace {

// What an underlay shows is not known here: it may lie anywhere within its clip, and have fills.
const KyDbExtents kEverywhere({-1e300, -1e300, -1e300}, {1e300, 1e300, 1e300});

bool overlap(const KyDbExtents& a, const KyDbExtents& b) {
  return !a.isEmpty() && !b.isEmpty() && a.minPoint().x < b.maxPoint().x && b.minPoint().x < a.maxPoint().x &&
         a.minPoint().y < b.maxPoint().y && b.minPoint().y < a.maxPoint().y;
}

// The model space of the drawing behind an external reference; null for anything else.
KyDbObjectId findExternalSpace(const KyDbEntity& entity) {
  const auto* reference = KyDbBlockReference::cast(&entity);
  const KyDbOpened<KyDbBlockTableRecord> block(reference ? reference->block() : KyDbObjectId(), OpenMode::Read);
  const KyDbDatabase* external = block ? block->xrefDatabase() : nullptr;
  return external ? external->modelSpaceId() : KyDbObjectId();
}

KyDbExtents boxOf(const KyDbEntity& entity) {  // empty for what shows nothing
  KyDbExtents box;
  if (const auto* underlay = KyDbDgnReference::cast(&entity)) {
    if (underlay->isOn() && failed(underlay->getGeomExtents(box))) box = kEverywhere;
    return box;
  }
  const KyDbOpened<KyDbBlockTableRecord> external(findExternalSpace(entity), OpenMode::Read);
  if (!external) {
    (void)entity.getGeomExtents(box);
  } else if (succeeded(external->getGeomExtents(box))) {
    box.transformBy(static_cast<const KyDbBlockReference&>(entity).blockTransform());
  }
  return box;
}

bool hidesOthers(const KyDbEntity& entity, MsBlockTests& tests) {
  if (KyDbViewport::cast(&entity)) return !tests.isBlockWithoutFills(entity.database()->modelSpaceId());
  const KyDbObjectId external = findExternalSpace(entity);
  if (!external.isNull()) return !tests.isBlockWithoutFills(external);
  if (const auto* reference = KyDbBlockReference::cast(&entity)) return !tests.isBlockWithoutFills(reference->block());
  return KyDbRasterImage::cast(&entity) || KyDbDgnReference::cast(&entity) || hidesWhatLiesBelow(entity);
}

}  // namespace

void MsV7ExportOrder::add(const KyDbEntity& entity, const MsV7Element& element, MsV7Database& file) {
  std::uint32_t number = 0;
  if (!element.getReferenceNumber(number)) return;
  if (number != 0) return addAttachment(entity, element, number, file);
  file.getUpdateSequence()->append(number);
  const bool hides = (!m_hasFill || !m_above.empty()) && hidesOthers(entity, file.conversionData<MsBlockTests>());
  m_hasOwn = true;
  m_hasFill |= hides;
  if (!m_above.empty()) tellCovered(entity, hides);
}

void MsV7ExportOrder::tellCovered(const KyDbEntity& entity, bool hidesOthers) {
  if (!hidesOthers && std::ranges::none_of(m_above, &Attachment::hasFill)) return;
  const KyDbExtents box = boxOf(entity);
  std::erase_if(m_above, [&](const Attachment& above) {
    const bool isCovered = (hidesOthers || above.hasFill) && overlap(above.box, box);
    if (isCovered) recordLoss(MsLoss::FlattenedOrder, above.fileName);
    return isCovered;
  });
}

// Images go below everything unless a fill would hide the first one.
void MsV7ExportOrder::addAttachment(const KyDbEntity& entity, const MsV7Element& element, std::uint32_t number,
                                    MsV7Database& file) {
  const auto* image = MsV7RasterRefAttachment::cast(&element);
  const auto* reference = dynamic_cast<const MsV7Reference*>(&element);
  const KyString fileName = image ? image->getFileName() : reference ? reference->getFileName() : KyString();
  if (image && (m_areImagesBelow || !m_hasFill)) {
    if (m_hasFill) recordLoss(MsLoss::FlattenedOrder, fileName);
    m_areImagesBelow = true;
    return file.getUpdateSequence()->putRastersFirst();
  }
  file.getUpdateSequence()->append(number);
  if (m_hasOwn) m_above.push_back({boxOf(entity), hidesOthers(entity, file.conversionData<MsBlockTests>()), fileName});
}
