/*
 * Gives each new entity a sort key and puts the entities of a block in the order of these keys. An
 * element adds its entities with one shared key, stored once per entity; applyDrawOrder later
 * compares the keys and passes the ids on, lowest first. The position, the strongest part of a
 * key, comes from the order list of the model if it has one.
 */
#include "v8/translate/draw_order.h"

#include <algorithm>
#include <numeric>

#include "common/drawing/entity_order.h"
#include "core/session/name_maps.h"
#include "core/values/units.h"
#include "platform/system/memory.h"
#include "v8/element/application.h"
#include "v8/element/graphic_element.h"
#include "v8/file/database.h"
#include "v8/reference/reference_attachment.h"

namespace {

// An id that is not listed gets 0, the same as the first entry and as a model without a list.
std::int32_t indexIn(const MsApplication* order, std::uint64_t elementId) {
  if (!order) return 0;
  const auto& entries = order->getOrderEntries();
  const auto found = std::ranges::find(entries, elementId, &MsApplication::OrderEntry::elementId);
  return found == entries.end() ? 0 : static_cast<std::int32_t>(found - entries.begin());
}

}  // namespace

void MsDrawOrder::expect(std::size_t count) {
  m_ids.items().reserve(count);
  prepareToFill(m_ids.items().data(), count * sizeof(KyDbObjectId));
  m_keys.reserve(count);
  prepareToFill(m_keys.data(), count * sizeof(MsDrawOrderKey));
}

void MsDrawOrder::add(const MsElement& element, std::uint64_t place, const KyDbObjectIdArray& ids) {
  if (ids.isEmpty()) return;
  m_keys.insert(m_keys.end(), static_cast<std::size_t>(ids.length()), keyOf(element, place));
  m_ids.append(ids);
}

MsDrawOrderKey MsDrawOrder::keyOf(const MsElement& element, std::uint64_t place) {
  MsDrawOrderKey key{.sequence = place};
  if (const auto* reference = MsReferenceAttachment::cast(&element)) {
    // A reference on top keeps its level and element priorities at 0, but its ordinal is compared
    // before them: at equal position, ordinal 2 lies above an element with level priority 5.
    key.isOnTop = !reference->getElementsBelow();
    key.position = key.isOnTop ? positionOfReference(element) : positionOf(element);
    key.referenceOrder = key.isOnTop ? reference->getAttachmentOrdinal() : 0;
    return key;
  }
  key.position = positionOf(element);
  key.levelPriority = static_cast<std::int32_t>(m_model.file().getLevelAttribute(element.getLevelId()));
  if (const MsGrElement* graphic = MsGrElement::cast(&element)) key.elementPriority = graphic->getPriority();
  return key;
}

std::int32_t MsDrawOrder::positionOf(const MsElement& element) {
  const MsApplication* order = m_model.findApplicationElement();
  if (element.getType() == dgntype::kRasterReference && order && order->getSubKind() == MsApplication::kRastersFirst)
    return -1;
  // The model's own elements are looked up under id 0. indexIn gives no negative number, so -1 can
  // mean that nothing was looked up yet.
  if (m_ownPosition < 0) m_ownPosition = indexIn(order, 0);
  return m_ownPosition;
}

// Without a draw order of the model's own, 3D references lie above flat ones.
std::int32_t MsDrawOrder::positionOfReference(const MsElement& element) const {
  if (const MsApplication* order = m_model.findApplicationElement()) return indexIn(order, element.getElementId());
  const MsModelSettings* settings = m_model.getSettings();
  if (settings && settings->is3D()) return 1;
  MsUnitsInfo attached;
  return findReferenceUnits(element.getElementId(), m_model.file(), attached) && attached.is3d ? 1 : 0;
}

bool drawsAbove(const MsDrawOrderKey& a, const MsDrawOrderKey& b) {
  const auto rank = [](const MsDrawOrderKey& key) {
    // Compared from left to right, so the sequence decides only when all else is equal. Of two
    // equal keys neither is above the other, as the sort requires.
    return std::tuple(key.position, key.referenceOrder, key.levelPriority, key.elementPriority, key.isOnTop,
                      key.sequence);
  };
  return rank(a) > rank(b);
}

void MsDrawOrder::applyDrawOrder(KyDbBlockTableRecord& block) {
  const auto drawsBelow = [](const MsDrawOrderKey& a, const MsDrawOrderKey& b) { return drawsAbove(b, a); };
  if (std::ranges::is_sorted(m_keys, drawsBelow)) return setDrawOrder(block, m_ids);
  std::vector<int> order(m_keys.size());
  std::iota(order.begin(), order.end(), 0);
  // Sorting indices keeps ids and keys matched: positions 1, 0, 0 give the order 1, 2, 0. It has
  // to be stable, because the entities of one element have equal keys and must stay as they were
  // added.
  std::ranges::stable_sort(order, drawsBelow, [this](int index) -> const MsDrawOrderKey& { return m_keys[index]; });
  KyDbObjectIdArray sorted;
  for (int index : order) sorted.append(m_ids[index]);
  setDrawOrder(block, sorted);
}
