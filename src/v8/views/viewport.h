// A tile of model space, or the viewport that shows a whole sheet, on its way into a view group.
#pragma once

#include "platform/dgn/views/views.h"
#include "v8/element/element.h"
#include "v8/file/known_design.h"

class MsViewport final : public MsElement {
 public:
  MsViewport() : MsElement(dgntype::kView, 1) {}

  void setViewNumber(std::uint16_t number) { m_number = number; }
  void setViewPortFlag() { m_window.flag = true; }
  void setLevels(std::vector<MsLevelInView> levels) { m_levels = std::move(levels); }

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* viewport, bool& handled) override;
  void writeToViewGroup(ViewGroup& group, DgnModelRef& model) const;

 private:
  template <class Viewport>
  [[nodiscard]] Status takeUcs(const Viewport& viewport);

  ViewGeomInfo m_geometry;
  ViewPortInfo m_window;
  IAuxCoordSys m_acs;
  std::vector<MsLevelInView> m_levels;  // of the model that it shows: those that this view shows in its own way
  std::uint16_t m_number = 0;
};
