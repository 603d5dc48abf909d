/*
 * Keeps a list, sorted by order, of when a model and its references are drawn, and collects
 * dependency linkages. A reference without a known position in the drawing leaves the list
 * unchanged.
 */
#include "v8/element/application.h"

#include <algorithm>

#include "v8/file/database.h"

void MsApplication::insertOrderEntry(std::uint64_t elementId, std::int32_t order) {
  m_entries.insert(std::ranges::upper_bound(m_entries, order, {}, &OrderEntry::order), {elementId, order});
}

void MsApplication::recordReferenceOrder(std::uint64_t referenceId) {
  const MsDatabase* file = currentV8Database();
  KyDbObjectId reference;
  std::uint32_t position = 0;
  if (!file || !file->findDwgIdForElement(referenceId, reference) || !file->findEntityPosition(reference, position)) {
    return;
  }
  // The model's own entry goes in once, with the first reference that is found; without wipeouts
  // its order is 0.
  if (std::ranges::find(m_entries, 0u, &OrderEntry::elementId) == m_entries.end()) {
    const auto& own = file->getWipeoutPositions();
    insertOrderEntry(0, own.empty() ? 0 : static_cast<std::int32_t>(own.begin()->second));
  }
  insertOrderEntry(referenceId, static_cast<std::int32_t>(position));
}

Status MsApplication::readExtraData(MsByteStream& stream, std::uint16_t linkageId) {
  return linkageId == dgnlinkage::kDependency ? m_dependencies.parse(stream) : Status::Ok;
}
