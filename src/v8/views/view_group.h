// The views of one model, and the level, line style, weight and colour that its user works with. The children are the
// open views of a group that was read, and the viewports of one that an export fills.
#pragma once

#include <optional>

#include "v8/element/element.h"

class MsView;
struct ViewGroup;

class MsViewGroup final : public MsElement {
 public:
  static constexpr std::size_t kMostViews = 8;
  MsViewGroup() : MsElement(dgntype::kViewGroup, 1) { expectComponents(kMostViews); }

  void readFromViewGroup(const ViewGroup& group);
  [[nodiscard]] Status writeToViewGroup(DgnModelRef& model);

  const KyString& getName() const { return m_name; }
  void setName(const KyString& name) { m_name = name; }

  const std::vector<const MsView*>& views() const { return m_views; }  // those that were read
  const MsView* getFirstView() const { return m_views.empty() ? nullptr : m_views.front(); }
  bool showsModel(std::int32_t modelIndex) const;                          // in its first view
  const std::vector<std::uint8_t>& getZOrder() const { return m_zOrder; }  // view numbers, counted from 1
  static std::uint8_t maskOfView(std::size_t number) { return static_cast<std::uint8_t>(0x80 >> number); }
  std::uint8_t getOpenViewMask() const;
  // The attachment is a DGN id, 0 for the model itself. Nothing when no view is open or the level is unknown.
  std::optional<bool> isLevelOffInAllViews(std::uint64_t attachment, std::uint32_t levelId) const;

  std::uint32_t getActiveLevel() const { return m_activeLevel; }
  void setActiveLevel(std::uint32_t levelId) { m_activeLevel = levelId; }
  std::int32_t getActiveStyle() const { return m_activeStyle; }
  void setActiveStyle(std::int32_t style) { m_activeStyle = style; }
  std::uint32_t getActiveWeight() const { return m_activeWeight; }
  void setActiveWeight(std::uint32_t weight) { m_activeWeight = weight; }
  std::uint32_t getActiveColour() const { return m_activeColour; }
  void setActiveColour(std::uint32_t colour) { m_activeColour = colour; }

 private:
  KyString m_name;
  KyString m_description;
  std::uint32_t m_activeLevel = 0;
  std::int32_t m_activeStyle = 0;
  std::uint32_t m_activeWeight = 0;
  std::uint32_t m_activeColour = 0;
  std::vector<const MsView*> m_views;
  std::vector<std::uint8_t> m_zOrder;
};
