// What the header of an element does not tell: its thickness and the parameters of its line style. The library reports
// the element first and then its components; the first value of each kind counts.
#pragma once

#include "platform/dgn/element/properties.h"

class ElementPropertiesQuery final : public IQueryProperties {
 public:
  const std::optional<double>& thickness() const { return m_thickness; }
  const std::optional<LineStyleParams>& lineStyleParams() const { return m_params; }

  void EachThicknessCallback(const EachThicknessArg& arg) override {
    if (!m_thickness && counts(arg)) m_thickness = arg.GetStoredValue();
  }
  void EachLineStyleCallback(const EachLineStyleArg& arg) override {
    if (!m_params && counts(arg)) m_params = arg.GetParams();
  }

 private:
  static bool counts(const EachPropertyBaseArg& arg) {
    constexpr std::uint32_t kIgnored = 0x1;
    return !(arg.GetPropertyFlags() & kIgnored);
  }

  std::optional<double> m_thickness;
  std::optional<LineStyleParams> m_params;
};
