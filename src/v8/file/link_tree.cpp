/*
 * Keeps one link tree for each element id, and the field record that was last set for it.
 */
#include "v8/file/link_tree.h"

MsLinkTree& MsLinkTreeCache::findOrCreate(std::uint64_t elementId) {
  const auto [tree, isNew] = m_trees.try_emplace(elementId, elementId);
  // Only a new tree enters its id, so none is listed twice.
  if (isNew) m_elementIds.push_back(elementId);
  return tree->second;
}

const MsLinkTree* MsLinkTreeCache::find(std::uint64_t elementId) const {
  const auto found = m_trees.find(elementId);
  return found == m_trees.end() ? nullptr : &found->second;
}

void MsLinkTreeCache::setFieldRecord(std::uint64_t elementId, std::shared_ptr<MsFieldLink> record) {
  m_fieldRecords[elementId] = std::move(record);
}
