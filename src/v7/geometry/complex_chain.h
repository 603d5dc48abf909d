// Complex chains: open sequences of lines, line strings, arcs and curves.
#pragma once

#include "v7/geometry/complex_element.h"

class MsV7ComplexChain final : public MsV7ComplexGraphBase {
 public:
  explicit MsV7ComplexChain(bool is3D) : MsV7ComplexGraphBase(v7::type::kComplexChain, is3D) {}
  bool isClosed() const override { return false; }

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
};
