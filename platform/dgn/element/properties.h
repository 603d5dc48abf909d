// The properties of an element: setting some, and being told of all.
#pragma once

#include <optional>

#include "platform/dgn/base/geometry.h"
#include "platform/dgn/element/element.h"

struct LineStyleParams {
  std::uint32_t modifiers = 0;  // which of the values count; all are kept as given
  double scale = 1.0;
  double dashScale = 1.0;
  double gapScale = 1.0;
  double startWidth = 0.0;
  double endWidth = 0.0;
  double phaseDistance = 0.0;
  double phaseFraction = 0.0;
  rotMatrix rotation;
  bool operator==(const LineStyleParams&) const = default;
  DGN_FIELDS(modifiers, scale, dashScale, gapScale, startWidth, endWidth, phaseDistance, phaseFraction, rotation)
};

// Changes only what was set, and only the element itself: its children carry their own.
class ElementPropertiesSetter {
 public:
  void SetLevel(DgnLevelId level) { m_level = level; }
  void SetColor(std::uint32_t color) { m_color = color; }
  void SetLineStyle(std::int32_t style, const LineStyleParams* params);
  void SetWeight(std::uint32_t weight) { m_weight = weight; }
  void SetDisplayPriority(std::int32_t priority) { m_priority = priority; }
  void SetThickness(double thickness) { m_thickness = thickness; }  // along (0, 0, 1)
  bool Apply(EditElementHandle& handle) const;

 private:
  std::optional<DgnLevelId> m_level;
  std::optional<std::uint32_t> m_color;
  std::optional<std::int32_t> m_lineStyle;
  LineStyleParams m_params;
  std::optional<std::uint32_t> m_weight;
  std::optional<std::int32_t> m_priority;
  std::optional<double> m_thickness;
};

struct EachPropertyBaseArg {
  std::uint32_t flags = 0;
  std::uint32_t GetPropertyFlags() const { return flags; }
};

template <class Value>
struct EachPropertyArg : EachPropertyBaseArg {
  Value value{};
  Value GetStoredValue() const { return value; }
};
using EachLevelArg = EachPropertyArg<DgnLevelId>;
using EachColorArg = EachPropertyArg<std::uint32_t>;
using EachFontArg = EachPropertyArg<std::uint32_t>;
using EachTextStyleArg = EachPropertyArg<std::uint32_t>;
using EachDimStyleArg = EachPropertyArg<DgnElementId>;
using EachMLineStyleArg = EachPropertyArg<DgnElementId>;
using EachMaterialArg = EachPropertyArg<DgnElementId>;
using EachWeightArg = EachPropertyArg<std::uint32_t>;
using EachElementClassArg = EachPropertyArg<std::uint32_t>;
using EachTransparencyArg = EachPropertyArg<double>;
using EachThicknessArg = EachPropertyArg<double>;
using EachDisplayPriorityArg = EachPropertyArg<std::int32_t>;
using EachElementTemplateArg = EachPropertyArg<DgnElementId>;

struct EachLineStyleArg : EachPropertyArg<std::int32_t> {
  LineStyleParams params;  // modifiers 0 when the element has none
  const LineStyleParams& GetParams() const { return params; }
};

// This library tells of levels, colours, line styles, weights, classes, thicknesses and priorities only.
class IQueryProperties {
 public:
  virtual ~IQueryProperties() = default;
  virtual void EachLevelCallback(const EachLevelArg&) {}
  virtual void EachColorCallback(const EachColorArg&) {}
  virtual void EachLineStyleCallback(const EachLineStyleArg&) {}
  virtual void EachFontCallback(const EachFontArg&) {}
  virtual void EachTextStyleCallback(const EachTextStyleArg&) {}
  virtual void EachDimStyleCallback(const EachDimStyleArg&) {}
  virtual void EachMLineStyleCallback(const EachMLineStyleArg&) {}
  virtual void EachMaterialCallback(const EachMaterialArg&) {}
  virtual void EachWeightCallback(const EachWeightArg&) {}
  virtual void EachElementClassCallback(const EachElementClassArg&) {}
  virtual void EachTransparencyCallback(const EachTransparencyArg&) {}
  virtual void EachThicknessCallback(const EachThicknessArg&) {}  // only when the element has one
  virtual void EachDisplayPriorityCallback(const EachDisplayPriorityArg&) {}
  virtual void EachElementTemplateCallback(const EachElementTemplateArg&) {}
  // Which kinds of property are wanted, of the element and of its components: a bit each.
  virtual std::uint32_t GetElementPropertyMask() const = 0;
  virtual std::uint32_t GetComponentPropertyMask() const = 0;
};

struct PropertyContext {
  static void QueryElementProperties(const ElementHandle& handle, IQueryProperties& query);  // then its children
};
