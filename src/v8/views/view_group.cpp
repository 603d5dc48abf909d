/*
 * Reads a view group into an element with its open views, writes a new group from viewports, and
 * answers questions about the views that were read. Reading fills both the children, which own the
 * views, and m_views, which the questions go through. Writing looks at the children alone.
 */
#include "v8/views/view_group.h"

#include "platform/dgn/views/string_module.h"
#include "v8/views/view.h"
#include "v8/views/viewport.h"

void MsViewGroup::readFromViewGroup(const ViewGroup& group) {
  setDgnElementId(group.GetElementId());
  m_name = KyDgnMsStr::getGroupName(group);
  m_description = KyDgnMsStr::getGroupDescription(group);
  m_activeLevel = group.GetActiveLevel();
  m_activeStyle = group.GetActiveStyle();
  m_activeWeight = group.GetActiveWeight();
  m_activeColour = group.GetActiveColor();
  for (std::uint8_t number = 0; number < kMostViews; ++number) {
    auto view = std::make_unique<MsView>();
    view->readFromViewGroup(group, number);
    // A closed view is destroyed here, so an index into m_views is not a view number.
    if (!view->isOpen()) continue;
    m_views.push_back(view.get());
    addChild(std::move(view));
  }
  for (std::uint8_t entry : group.GetZOrder()) {
    if (entry != 0) m_zOrder.push_back(entry);
  }
}

// The views of a new group are closed until a viewport opens them.
Status MsViewGroup::writeToViewGroup(DgnModelRef& model) {
  std::shared_ptr<ViewGroup> group;
  if (failed(ViewGroup::Create(group, &model, m_name))) return Status::InvalidInput;
  group->SetDescription(m_description);
  group->SetActiveLevel(m_activeLevel);
  group->SetActiveStyle(m_activeStyle);
  group->SetActiveWeight(m_activeWeight);
  group->SetActiveColor(m_activeColour);
  ViewGroup::ZOrder order{};
  for (std::size_t i = 0; i < std::min(getChildCount(), kMostViews); ++i) {
    if (const auto* viewport = dynamic_cast<const MsViewport*>(getChild(i))) viewport->writeToViewGroup(*group, model);
    // Counted from 1, as 0 marks an unused place: three children give 1, 2, 3 and five zeros,
    // which reading skips.
    order[i] = static_cast<std::uint8_t>(i + 1);
  }
  group->SetZOrder(order);
  if (failed(group->SaveChanges())) return Status::InvalidInput;
  // Taken over after saving, so a failed save leaves the old id.
  setDgnElementId(group->GetElementId());
  return Status::Ok;
}

bool MsViewGroup::showsModel(std::int32_t modelIndex) const {
  return getFirstView() && getFirstView()->getModelIndex() == modelIndex;
}

std::uint8_t MsViewGroup::getOpenViewMask() const {
  std::uint8_t mask = 0;
  // View 0 has the highest bit: views 0 and 2 give 0x80 | 0x20 = 0xA0.
  for (const MsView* view : m_views) mask |= maskOfView(view->getViewNumber());
  return mask;
}

std::optional<bool> MsViewGroup::isLevelOffInAllViews(std::uint64_t attachment, std::uint32_t levelId) const {
  if (m_views.empty()) return std::nullopt;
  for (const MsView* view : m_views) {
    const std::optional<bool> displayed = view->getLevelDisplay(attachment, levelId);
    // The views are asked in order, so a level unknown to the first one gives nothing even if a
    // later view shows it.
    if (!displayed) return std::nullopt;
    if (*displayed) return false;
  }
  return true;
}
