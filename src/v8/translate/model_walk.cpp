/*
 * Sorts the elements of a model into those to convert now, to keep and to pass over, and gathers
 * the new entities with the keys for their draw order. convertModelElement is called for each
 * element and leaves the conversion itself to the derived class's convertElement. Ids and keys
 * grow together, so an entity and its key share an index.
 */
#include "v8/translate/model_walk.h"

#include <algorithm>

#include "core/session/name_maps.h"
#include "core/session/trans_context.h"
#include "platform/system/memory.h"
#include "v8/element/element_types.h"

bool isPassedOver(const MsWalkedElement& element, const MsWalkedFile& file) {
  // Cells are exempt from the level test, and so is everything in a cell library.
  const bool isOnLostLevel = element.isGraphic() && element.getType() != dgntype::kCell && !file.isCellLibrary() &&
                             !file.isLevelConvertible(element.getLevelId());
  return element.getHeaderFlag31() || isOnLostLevel;
}

void MsModelWalk::expectElements(std::size_t count) {
  m_ids.items().reserve(count);
  prepareToFill(m_ids.items().data(), count * sizeof(KyDbObjectId));
  m_keys.reserve(count);
  prepareToFill(m_keys.data(), count * sizeof(MsDrawOrderKey));
}

Status MsModelWalk::convertModelElement(MsWalkedElement& element, Source source, std::uint64_t place, Fate& fate) {
  MsDatabaseBase* file = currentDgnDatabase(DgnFormat::V8);
  if (!file) return Status::Busy;
  // Set before the early returns, so that passed-over and failed elements are released unless a
  // later step decides otherwise.
  fate = Fate::Release;
  std::uint32_t type = element.getType();
  if (type == dgntype::kReference && source == Source::Walk) return Status::Ok;  // comes again, from its list
  if (isPassedOver(element, m_file)) {
    m_file.markConverted(element);
    return Status::Ok;
  }
  if (type == dgntype::kNamedGroup) {  // converted when all its members are
    fate = Fate::Keep;
    return Status::Ok;
  }

  if (checkUserBreak() || isElementLimitReached()) return Status::LimitReached;
  KyDbObjectIdArray ids;
  if (Status status = convertElement(element, ids); failed(status)) return status;
  if (!element.dependenciesResolvable()) {
    fate = Fate::Pending;
    // An element from a list already has an owner, so the file only borrows it; one just read is
    // handed over. Entities that it has already yielded still get their keys below.
    bool isListed = source == Source::List;
    m_file.addPendingElement(element, isListed ? MsWalkedFile::Ownership::Borrowed : MsWalkedFile::Ownership::Taken);
  }
  if (ids.isEmpty()) return Status::Ok;

  // An attachment with a place among the elements is ordered like an element, not on top.
  const bool isReference = type == dgntype::kReference && !element.getElementsBelow();
  const MsDrawOrderKey key{
      .position = isReference ? positionOfReference(element, *file) : positionOf(element),
      .referenceOrder = isReference ? element.getAttachmentOrdinal() : 0,
      .levelPriority = type == dgntype::kReference ? 0 : m_file.getLevelAttribute(element.getLevelId()),
      .elementPriority = element.isGraphic() ? element.getDisplayPriority() : 0,
      .isOnTop = isReference,
      .sequence = place};
  // One copy of the key per entity keeps both lists equally long.
  m_keys.insert(m_keys.end(), static_cast<std::size_t>(ids.length()), key);
  m_ids.append(ids);
  return Status::Ok;
}

namespace {

// An unknown id counts as 0, like the first entry. In the order 7, 0, 9, element 9 gives 2 and the
// model's own elements give 1.
std::int32_t indexIn(const MsModelDrawOrder* order, std::uint64_t elementId) {
  if (!order) return 0;
  auto found = std::find(order->elementIds.begin(), order->elementIds.end(), elementId);
  return found == order->elementIds.end() ? 0 : static_cast<std::int32_t>(found - order->elementIds.begin());
}

}  // namespace

std::int32_t MsModelWalk::positionOf(const MsWalkedElement& element) {
  const MsModelDrawOrder* order = m_file.findApplicationElement();
  // Indices start at 0, so -1 lies below them all.
  if (element.getType() == dgntype::kRasterReference && order && order->rastersFirst) return -1;
  // Searched once; a found position is never negative, so -1 can mean not yet known.
  if (m_ownPosition < 0) m_ownPosition = indexIn(order, 0);
  return m_ownPosition;
}

// Without a draw order of the model's own, 3D references lie above flat ones.
std::int32_t MsModelWalk::positionOfReference(const MsWalkedElement& element, MsDatabaseBase& file) const {
  if (const MsModelDrawOrder* order = m_file.findApplicationElement()) return indexIn(order, element.getElementId());
  MsModelBase* active = file.getActiveModel();
  const MsModelSettingsBase* settings = active ? active->getSettings() : nullptr;
  if (settings && settings->is3D()) return 1;
  MsTransNameMaps* maps = activeNameMaps();
  MsUnitsInfo attached;
  // The lookup fills attached, so is3d may be read only after it has succeeded.
  return maps && maps->findBlockNameForCell(element.getElementId(), file, attached) && attached.is3d ? 1 : 0;
}
