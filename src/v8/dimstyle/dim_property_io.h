// Reads or writes the numbered properties of the DGN library's dimension styles, so that one list of them serves both
// ways: for the styles of a file and for the copy of one that every dimension has.
#pragma once

#include <cmath>
#include <concepts>
#include <optional>

#include "platform/dgn/tables/dimension_style.h"
#include "v8/dimstyle/dim_style_record.h"

class DimPropertyReader {
 public:
  static constexpr bool kReads = true;
  // The template is the kind of dimension that the flags are for.
  explicit DimPropertyReader(const DimensionStyle& style, std::uint32_t templateNumber = 0)
      : m_style(style), m_template(templateNumber) {}
  void useTemplate(std::uint32_t number) { m_template = number; }
  bool isSound() const { return m_isSound; }  // every real was a number; one that is not leaves its field alone

  void operator()(DimStyleProp number, KyString& field) { field = m_style.GetStringProp(number); }
  void operator()(DimStyleProp number, bool& field) { field = m_style.GetBooleanProp(number); }
  void operator()(DimStyleProp number, double& field, double unit = 1.0) {
    const double value = m_style.GetDoubleProp(number) * unit;
    m_isSound &= std::isfinite(value);
    if (std::isfinite(value)) field = value;
  }
  template <std::integral Integer>
  void operator()(DimStyleProp number, Integer& field, int bits = 32) {
    field = static_cast<Integer>(lowBits(m_style.GetIntegerProp(number), bits));
  }
  // A value that the field keeps in a way of its own.
  template <class Field, std::invocable<std::int32_t> Keep>
  void operator()(DimStyleProp number, Field& field, Keep keep) {
    field = keep(m_style.GetIntegerProp(number));
  }
  template <class Field>
  void templateFlag(DimStyleProp number, Field& field, int bits = 32) {
    field = static_cast<Field>(lowBits(m_style.GetTemplateFlagProp(m_template, number), bits));
  }
  template <class Field, std::invocable<std::uint16_t> Keep>
  void templateFlag(DimStyleProp number, Field& field, Keep keep) {
    field = static_cast<Field>(keep(m_style.GetTemplateFlagProp(m_template, number)));
  }
  void units(DimStyleProp number, DimUnit& master, DimUnit& sub) {
    UnitDefinition first, second;
    m_style.GetUnitsProp(first, second, number);
    master = DimUnit::fromDgn(first);
    sub = DimUnit::fromDgn(second);
  }
  // What only some have. Null: this one has not.
  template <class Block>
  Block* block(std::optional<Block>& block, bool isInFile = true) {
    return isInFile ? &block.emplace() : nullptr;
  }

 private:
  static std::int32_t lowBits(std::int32_t value, int bits) { return bits < 32 ? value & ((1 << bits) - 1) : value; }

  const DimensionStyle& m_style;
  std::uint32_t m_template;
  bool m_isSound = true;
};

class DimPropertyWriter {
 public:
  static constexpr bool kReads = false;
  explicit DimPropertyWriter(DimensionStyle& style, std::uint32_t templateNumber = 0)
      : m_style(style), m_template(templateNumber) {}
  void useTemplate(std::uint32_t number) { m_template = number; }

  void operator()(DimStyleProp number, const KyString& field) { m_style.SetStringProp(field, number); }
  void operator()(DimStyleProp number, double field, double unit = 1.0) { m_style.SetDoubleProp(field / unit, number); }
  template <std::integral Integer>
  void operator()(DimStyleProp number, Integer field, auto...) {
    m_style.SetIntegerProp(static_cast<std::int32_t>(field), number);
  }
  void templateFlag(DimStyleProp number, std::uint16_t field, auto...) {
    m_style.SetTemplateFlagProp(field, m_template, number);
  }
  void units(DimStyleProp number, const DimUnit& master, const DimUnit& sub) {
    m_style.SetUnitsProp(master.toDgn(), sub.toDgn(), number);
  }
  template <class Block>
  Block* block(std::optional<Block>& block, bool = true) {
    return block ? &*block : nullptr;
  }

 private:
  DimensionStyle& m_style;
  std::uint32_t m_template;
};

template <class Io>
void dimValueFormat(Io& io, DimStyleProp number, DimValueFormat& format) {  // an unknown one changes nothing
  auto value = static_cast<std::uint32_t>(format);
  io(number, value);
  if (value <= static_cast<std::uint32_t>(DimValueFormat::MasterLabelDashSubLabel)) {
    format = static_cast<DimValueFormat>(value);
  }
}
