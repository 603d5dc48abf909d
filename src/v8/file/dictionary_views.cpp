// The view groups and named views of a file.
#include "v8/file/database.h"
#include "v8/file/dictionary.h"

// SEAM(views): the bodies of this file, once MsViewGroup, MsView and MsViewHeader are declared
void MsDgnDictionary::loadViewGroups() {}
MsViews* MsDgnDictionary::getViewTable() const { return nullptr; }
MsViewGroup* MsDgnDictionary::getViewGroupAt(std::uint32_t index) const {
  return index < m_viewGroups.size() ? m_viewGroups[index] : nullptr;
}
MsViewGroup* MsDgnDictionary::findViewGroupById(std::uint64_t) const { return nullptr; }
MsViewGroup* MsDgnDictionary::findViewGroupByName(const KyString&) const { return nullptr; }
MsViewGroup* MsDgnDictionary::findOrCreateViewGroup(const KyString&) { return nullptr; }
MsViewGroup* MsDgnDictionary::findViewGroupForModel(std::int32_t) const { return nullptr; }
std::optional<bool> MsDgnDictionary::activeViewShowsConstructions() const { return std::nullopt; }
Status MsDgnDictionary::saveViewGroups() { return Status::Ok; }
MsViewGroup* MsDatabase::findFirstViewGroup() const { return nullptr; }
