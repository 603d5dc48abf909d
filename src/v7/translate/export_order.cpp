#include "v7/translate/export_order.h"

#include <algorithm>

#include "common/drawing/block_tests.h"
#include "common/drawing/covering.h"
#include "common/references/nested_order.h"
#include "core/session/losses.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_tables.h"
#include "platform/system/paths.h"
#include "v7/annotation/raster.h"
#include "v7/file/database.h"
#include "v7/reference/reference.h"

namespace {

KyString toldNameOf(const KyDbEntity& entity, const MsV7Element& element) {
  if (KyDbViewport::cast(&entity)) {
    const KyDbOpened<KyDbBlockTableRecord> paper(entity.ownerId(), OpenMode::Read);
    const KyDbOpened<KyDbLayout> sheet(paper ? paper->layout() : KyDbObjectId(), OpenMode::Read);
    return sheet ? L"a view on " + toldName(sheet->name()) : KyString();
  }
  const auto* image = MsV7RasterRefAttachment::cast(&element);
  const auto* reference = dynamic_cast<const MsV7Reference*>(&element);
  const KyString path = image ? image->getFileName() : reference ? reference->getFileName() : KyString();
  return toldName(splitPath(path).fileName());
}

}  // namespace

void MsV7ExportOrder::add(const KyDbEntity& entity, const MsV7Element& element, MsV7Database& file) {
  std::uint32_t number = 0;
  if (!element.getReferenceNumber(number)) return;
  if (number != 0) return addAttachment(entity, element, number, file);
  file.getUpdateSequence()->append(number);
  const bool hides = coversOthers(entity, file.conversionData<MsBlockTests>());
  m_hasOwn = true;
  if (hides) m_fills.push_back(entity.objectId());
  if (!m_above.empty() && isShown(entity)) tellCovered(entity, hides);
}

void MsV7ExportOrder::tellCovered(const KyDbEntity& entity, bool hidesOthers) {
  if (!hidesOthers && std::ranges::none_of(m_above, &Attachment::hasFill)) return;
  const KyDbExtents box = shownBoxOf(entity);
  std::erase_if(m_above, [&](const Attachment& above) {
    const bool isCovered =
        (hidesOthers || above.hasFill) && overlap(above.box, box) && partReachesInto(entity, above.box);
    if (isCovered) recordLossOf(MsLoss::FlattenedOrder, above.name);
    return isCovered;
  });
}

bool MsV7ExportOrder::liesOnFill(const KyDbEntity& image) {
  while (m_fillBoxes.size() < m_fills.size()) {
    const KyDbOpened<KyDbEntity> fill(m_fills[m_fillBoxes.size()], OpenMode::Read);
    m_fillBoxes.push_back(fill && isShown(*fill) ? shownBoxOf(*fill) : KyDbExtents());
  }
  const KyDbExtents box = shownBoxOf(image);
  return std::ranges::any_of(m_fillBoxes, [&](const KyDbExtents& fill) { return overlap(fill, box); });
}

// Images go below everything unless a fill would hide the first one.
void MsV7ExportOrder::addAttachment(const KyDbEntity& entity, const MsV7Element& element, std::uint32_t number,
                                    MsV7Database& file) {
  const auto* image = MsV7RasterRefAttachment::cast(&element);
  const auto* reference = dynamic_cast<const MsV7Reference*>(&element);
  const KyString name = toldNameOf(entity, element);
  if (image && (m_areImagesBelow || m_fills.empty())) {
    if (isShown(entity) && liesOnFill(entity)) recordLossOf(MsLoss::FlattenedOrder, name);
    m_areImagesBelow = true;
    return file.getUpdateSequence()->putRastersFirst();
  }
  const bool isShared = reference && number == MsV7Reference::kLastNumber && m_isLastAbove;
  if (isShared && *m_isLastAbove != m_hasOwn) return recordLossOf(MsLoss::FlattenedOrder, name);
  if (!isShared) file.getUpdateSequence()->append(number);
  if (reference && number == MsV7Reference::kLastNumber) m_isLastAbove = m_hasOwn;
  if (m_hasOwn && isShown(entity))
    m_above.push_back({shownBoxOf(entity), coversOthers(entity, file.conversionData<MsBlockTests>()), name});
}
