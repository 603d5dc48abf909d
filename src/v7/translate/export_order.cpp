#include "v7/translate/export_order.h"

#include <algorithm>
#include <map>

#include "common/drawing/block_tests.h"
#include "common/drawing/covering.h"
#include "common/references/nested_order.h"
#include "common/references/xref_export.h"
#include "core/session/losses.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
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

// A layer that is off takes only what lies on layer "0" from a block reference; partReachesInto looks at the parts.
bool canShow(const KyDbEntity& entity) {
  const auto* reference = KyDbBlockReference::cast(&entity);
  return reference ? showsReference(*reference) : isShown(entity);
}

}  // namespace

void MsV7ExportOrder::add(const KyDbEntity& entity, const MsV7Element& element, MsV7Database& file) {
  std::uint32_t number = 0;
  if (!element.getReferenceNumber(number)) return;
  if (number != 0) return addAttachment(entity, element, number, file);
  const bool hides = coversOthers(entity, file.conversionData<MsBlockTests>());
  (hides ? m_fills : m_others).elements.push_back(entity.objectId());
  if (!m_bare.empty() && canShow(entity)) findDrawnOn(entity, hides);
}

// Lines on lines look the same in any order.
void MsV7ExportOrder::findDrawnOn(const KyDbEntity& entity, bool hidesOthers) {
  const auto matters = [&](std::size_t i) { return hidesOthers || m_attachments[i].hasFill; };
  if (std::ranges::none_of(m_bare, matters)) return;
  const KyDbExtents box = shownBoxOf(entity);
  std::erase_if(m_bare, [&](std::size_t i) {
    Attachment& below = m_attachments[i];
    const bool isDrawnOn = matters(i) && overlap(below.box, box) && partReachesInto(entity, below.box);
    below.belongsBelow |= isDrawnOn;
    return isDrawnOn;
  });
}

bool MsV7ExportOrder::Ground::reachesInto(const KyDbExtents& box) {
  while (boxes.size() < elements.size()) {
    const KyDbOpened<KyDbEntity> element(elements[boxes.size()], OpenMode::Read);
    boxes.push_back(element && canShow(*element) ? shownBoxOf(*element) : KyDbExtents());
  }
  for (std::size_t i = 0; i < elements.size(); ++i) {
    if (overlap(boxes[i], box) && partReachesInto(*KyDbOpened<KyDbEntity>(elements[i], OpenMode::Read), box))
      return true;
  }
  return false;
}

// What comes before everything else belongs below it, and so do the images if the first comes before all fills.
void MsV7ExportOrder::addAttachment(const KyDbEntity& entity, const MsV7Element& element, std::uint32_t number,
                                    MsV7Database& file) {
  const bool isImage = number == MsV7UpdateSequence::kRasters;
  const bool isFirst = m_fills.elements.empty() && (isImage || m_others.elements.empty());
  m_areImagesFirst |= isImage && isFirst;
  const KyDbExtents box = canShow(entity) ? shownBoxOf(entity) : KyDbExtents();
  const bool hasFill = coversOthers(entity, file.conversionData<MsBlockTests>());
  if (!isFirst && !box.isEmpty()) m_bare.push_back(m_attachments.size());
  // On what would hide it, or on what it hides. An image that goes below lies below the references, too.
  const auto isUnderImage = [&](const Attachment& one) { return one.number != number && overlap(one.box, box); };
  const bool liesOnSomething = (isImage && std::ranges::any_of(m_attachments, isUnderImage)) ||
                               (!isFirst && (m_fills.reachesInto(box) || (hasFill && m_others.reachesInto(box))));
  m_attachments.push_back({number, box, hasFill, toldNameOf(entity, element), liesOnSomething, isFirst});
}

// What was drawn on goes below, unless it lies on something itself. References keep their order, and images stay
// together: the first that lies on something keeps all behind it above, or all images.
void MsV7ExportOrder::finish(MsV7UpdateSequence& sequence) {
  constexpr std::uint32_t kImages = MsV7UpdateSequence::kRasters;
  std::map<std::uint32_t, bool> lieOnSomething{{0, false}}, belongBelow;  // by number
  for (const Attachment& one : m_attachments) {
    lieOnSomething[one.number] |= one.liesOnSomething;
    belongBelow[one.number] |= one.belongsBelow;
  }
  const bool areImagesBelow = m_areImagesFirst || (belongBelow[kImages] && !lieOnSomething[kImages]);
  std::uint32_t lastBelow = 0;
  for (const auto& [number, liesOnSomething] : lieOnSomething) {
    if (liesOnSomething || number == kImages) break;
    if (belongBelow[number]) lastBelow = number;
  }
  if (areImagesBelow) sequence.append(kImages);
  for (const auto& [number, liesOnSomething] : lieOnSomething) {
    if (number != 0) sequence.append(number);
    if (number == lastBelow) sequence.append(0);
  }
  sequence.normalize();
  for (const Attachment& one : m_attachments) {
    const bool isBelow = one.number == kImages ? areImagesBelow : one.number <= lastBelow;
    if (isBelow ? one.liesOnSomething : one.belongsBelow) recordLossOf(MsLoss::FlattenedOrder, one.name);
  }
}
