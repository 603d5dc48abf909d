// What an element and its components use of each kind of property that the library tells of. It reports the element
// first.
#pragma once

#include <algorithm>
#include <vector>

#include "platform/dgn/element/properties.h"

// In the order of appearance. Nearly every element has one value of each kind: only further ones take memory.
template <class Value>
class MsCollectedValues {
 public:
  // The first value goes into the optional, later ones behind it, so the order holds. Repeated
  // values are kept.
  void append(const Value& value) { m_first ? m_others.push_back(value) : void(m_first = value); }
  // An empty optional differs from every value, so the first one always gets in. Reporting 3, 5, 3
  // leaves 3 as the first and 5 among the others. The comparison is exact, for doubles too: values
  // that differ by rounding are both kept.
  void addOnce(const Value& value) {
    if (m_first != value && std::find(m_others.begin(), m_others.end(), value) == m_others.end()) append(value);
  }
  const std::optional<Value>& first() const { return m_first; }
  std::vector<Value> all() const {
    // Gives a vector of length zero or one. The fallback is built even when nothing was collected,
    // so Value needs a default constructor.
    std::vector<Value> values(m_first ? 1 : 0, m_first.value_or(Value()));
    values.insert(values.end(), m_others.begin(), m_others.end());
    return values;
  }

 private:
  std::optional<Value> m_first;
  std::vector<Value> m_others;
};

// Handed to the library, which calls back once for each property it meets. Nearly all callbacks
// only pass their argument to collect; colours and line styles have a rule of their own. Results
// add up over the life of the object, so each question needs a new one.
class ElementPropertiesQuery final : public IQueryProperties {
 public:
  MsCollectedValues<std::uint32_t> levels, colors, fonts, textStyles, weights, elementClasses;
  MsCollectedValues<std::uint64_t> dimStyles, mlineStyles, materials, elementTemplates;
  MsCollectedValues<std::int32_t> lineStyles, displayPriorities;
  MsCollectedValues<double> transparencies, thicknesses;
  MsCollectedValues<LineStyleParams> lineStyleParams;  // one for each line style that was reported

  void EachLevelCallback(const EachLevelArg& arg) override { collect(arg, levels); }
  void EachColorCallback(const EachColorArg& arg) override {
    constexpr std::uint32_t kNotItsOwn = 0x4;
    // On top of the general test in collect, a colour with this flag is left out.
    if (!(arg.GetPropertyFlags() & kNotItsOwn)) collect(arg, colors);
  }
  void EachLineStyleCallback(const EachLineStyleArg& arg) override {
    // Appended without a check for duplicates, while the styles are collected once each. A style
    // reported twice has one entry in lineStyles and two here, so the two lists cannot be matched
    // by index. As append bypasses collect, the ignored ones have to be sorted out here.
    if (counts(arg)) lineStyleParams.append(arg.GetParams());
    collect(arg, lineStyles);
  }
  void EachFontCallback(const EachFontArg& arg) override { collect(arg, fonts); }
  void EachTextStyleCallback(const EachTextStyleArg& arg) override { collect(arg, textStyles); }
  void EachDimStyleCallback(const EachDimStyleArg& arg) override { collect(arg, dimStyles); }
  void EachMLineStyleCallback(const EachMLineStyleArg& arg) override { collect(arg, mlineStyles); }
  void EachMaterialCallback(const EachMaterialArg& arg) override { collect(arg, materials); }
  void EachWeightCallback(const EachWeightArg& arg) override { collect(arg, weights); }
  void EachElementClassCallback(const EachElementClassArg& arg) override { collect(arg, elementClasses); }
  void EachTransparencyCallback(const EachTransparencyArg& arg) override { collect(arg, transparencies); }
  void EachThicknessCallback(const EachThicknessArg& arg) override { collect(arg, thicknesses); }
  void EachDisplayPriorityCallback(const EachDisplayPriorityArg& arg) override { collect(arg, displayPriorities); }
  void EachElementTemplateCallback(const EachElementTemplateArg& arg) override { collect(arg, elementTemplates); }
  // All bits set asks for every kind of property, for the element and below for its components.
  std::uint32_t GetElementPropertyMask() const override { return kAll; }
  std::uint32_t GetComponentPropertyMask() const override { return kAll; }

 private:
  static constexpr std::uint32_t kAll = ~std::uint32_t{0};
  static bool counts(const EachPropertyBaseArg& arg) {
    constexpr std::uint32_t kIgnored = 0x1;
    return !(arg.GetPropertyFlags() & kIgnored);
  }
  // Works for any argument that offers GetStoredValue; its type has to suit the list.
  template <class Arg, class Values>
  static void collect(const Arg& arg, Values& values) {
    if (counts(arg)) values.addOnce(arg.GetStoredValue());
  }
};
