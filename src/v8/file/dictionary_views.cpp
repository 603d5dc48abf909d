// The view groups and named views of a file.
#include "platform/dgn/file/model.h"
#include "platform/dgn/views/string_module.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/file/file_header.h"
#include "v8/views/view.h"
#include "v8/views/view_group.h"

namespace {

// Goes in list order, so of several matching groups the earliest wins; null if none matches.
template <class Test>
MsViewGroup* firstOf(const std::vector<MsViewGroup*>& groups, Test test) {
  const auto found = std::ranges::find_if(groups, [&](const MsViewGroup* group) { return test(*group); });
  return found == groups.end() ? nullptr : *found;
}

}  // namespace

void MsDgnDictionary::loadViewGroups() {
  // No count is needed: the loop stops at the first index that yields no group.
  for (std::size_t i = 0; const ViewGroup* stored = KyDgnMsStr::getViewGroup(dgnFile().GetViewGroups(), i); ++i) {
    auto group = std::make_unique<MsViewGroup>();
    group->readFromViewGroup(*stored);
    // own() is a template defined in dictionary.cpp and cannot be instantiated here, so listing
    // and owning are done by hand. The address stays the same when the unique_ptr moves into the
    // owning list.
    m_file.registerElement(*m_viewGroups.emplace_back(group.get()));
    m_ownedObjects.push_back(std::move(group));
  }
}

MsViews* MsDgnDictionary::getViewTable() const { return m_viewHeader ? &m_viewHeader->getTable() : nullptr; }

MsViewGroup* MsDgnDictionary::getViewGroupAt(std::uint32_t index) const {
  return index < m_viewGroups.size() ? m_viewGroups[index] : nullptr;
}

// Compares the id in the file, not the translator's element id that findFirstViewGroup() goes by.
MsViewGroup* MsDgnDictionary::findViewGroupById(std::uint64_t dgnId) const {
  return firstOf(m_viewGroups, [&](const MsViewGroup& group) { return group.getDgnElementId() == dgnId; });
}

MsViewGroup* MsDgnDictionary::findViewGroupByName(const KyString& name) const {
  return firstOf(m_viewGroups, [&](const MsViewGroup& group) { return group.getName().equalsNoCase(name); });
}

MsViewGroup* MsDgnDictionary::findOrCreateViewGroup(const KyString& name) {
  // The match ignores case, so asking for "PLAN" returns an existing "Plan" with its spelling
  // unchanged.
  if (MsViewGroup* present = findViewGroupByName(name)) return present;
  auto group = std::make_unique<MsViewGroup>();
  group->setName(name);
  m_file.registerElement(*m_viewGroups.emplace_back(group.get()));
  m_ownedObjects.push_back(std::move(group));
  return m_viewGroups.back();
}

MsViewGroup* MsDgnDictionary::findViewGroupForModel(std::int32_t modelIndex) const {
  MsViewGroup* active = m_fileHeader ? findViewGroupById(m_fileHeader->getActiveViewGroupId()) : nullptr;
  if (active && active->showsModel(modelIndex)) return active;
  // Reached when the active group is missing or does not show the model. If the active group shows
  // only model 1 and another shows model 3, asking for 3 gives that other one.
  return firstOf(m_viewGroups, [&](const MsViewGroup& group) { return group.showsModel(modelIndex); });
}

const MsViewGroup* MsDgnDictionary::findViewGroupOf(const MsModel* model) const {
  if (const MsViewGroup* group = model ? findViewGroupForModel(model->getIndex()) : nullptr) return group;
  return m_fileHeader ? findViewGroupById(m_fileHeader->getActiveViewGroupId()) : nullptr;
}

std::optional<bool> MsDgnDictionary::activeViewShowsConstructions() const {
  const MsViewGroup* active = m_fileHeader ? findViewGroupById(m_fileHeader->getActiveViewGroupId()) : nullptr;
  // No answer is kept apart from false, which means that a view exists and hides constructions.
  if (!active || !active->getFirstView()) return std::nullopt;
  return active->getFirstView()->getViewFlags()[MsViewFlags::kConstructions];
}

Status MsDgnDictionary::saveViewGroups() {
  for (MsViewGroup* group : m_viewGroups) {
    // Groups and models are paired by name. A group without a written model ends the save, and the
    // groups after it are not written.
    const MsModel* model = m_file.findModelByName(group->getName());
    if (!model || !model->getDgnModel()) return Status::NoDgnObject;
    (void)group->writeToViewGroup(*model->getDgnModel());  // a refusal costs only this one
  }
  return Status::Ok;
}

MsViewGroup* MsDatabase::findFirstViewGroup() const {
  MsViewGroup* first = nullptr;
  for (std::uint32_t i = 0; MsViewGroup* group = m_dictionary->getViewGroupAt(i); ++i) {
    // The lowest element id decides, not the list order: ids 40, 12 and 31 give the group with 12.
    if (!first || group->getElementId() < first->getElementId()) first = group;
  }
  return first;
}
