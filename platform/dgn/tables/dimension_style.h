// Dimension styles: values by the number of their property, and flags by template and number. No reader fails: what
// is not set reads 0, false or empty.
#pragma once

#include "platform/dgn/file/model_info.h"
#include "platform/dgn/tables/text_style.h"

using DimStyleProp = std::uint32_t;

#define DGN_DIM_INTEGER_PROP(Kind, Type)                                                                \
  Type Get##Kind##Prop(DimStyleProp number) const { return static_cast<Type>(m_integers.get(number)); } \
  void Set##Kind##Prop(Type value, DimStyleProp number) { m_integers.set(number, static_cast<std::uint32_t>(value)); }

class DimensionStyle {
 public:
  // Each answers a copy of its own, or null. A new style has a text of 2500 units and scales of 1.
  static std::shared_ptr<DimensionStyle> Create(const KyString& name, DgnFile& file);  // not yet in the file
  static std::shared_ptr<DimensionStyle> GetByID(DgnElementId id, DgnFile& file);
  static std::shared_ptr<DimensionStyle> GetSettings(DgnFile& file);  // the active one

  // The file then holds the style as Create made it, under the id of one of that name if there is one. Replace stores
  // what was set.
  [[nodiscard]] DgnLibraryStatus Add();
  [[nodiscard]] DgnLibraryStatus Replace() const;
  static DgnLibraryStatus ReplaceSettings(const DimensionStyle& style, DgnFile& file);
  DgnElementId GetID() const { return id; }
  const KyString& GetName() const { return name; }
  DgnFile* GetFile() const { return file; }
  std::uint32_t GetTextStyleId() const { return m_textStyle ? static_cast<std::uint32_t>(m_textStyle->id) : 0; }

  // All kinds of integer share one map: a property reads the same through each of them.
  DGN_DIM_INTEGER_PROP(Accuracy, std::uint8_t)
  DGN_DIM_INTEGER_PROP(Boolean, bool)
  DGN_DIM_INTEGER_PROP(Char, std::uint16_t)
  DGN_DIM_INTEGER_PROP(Color, std::uint32_t)
  DGN_DIM_INTEGER_PROP(Weight, std::uint32_t)
  DGN_DIM_INTEGER_PROP(Font, std::uint32_t)
  DGN_DIM_INTEGER_PROP(Level, std::uint32_t)
  DGN_DIM_INTEGER_PROP(Integer, std::int32_t)
  DGN_DIM_INTEGER_PROP(LineStyle, std::int32_t)
  double GetDoubleProp(DimStyleProp number) const { return m_reals.get(number); }
  void SetDoubleProp(double value, DimStyleProp number) { m_reals.set(number, value); }
  // 306 is the name, which only Create sets; 1049 to 1052 are the labels of the units 1048 and 1053.
  KyString GetStringProp(DimStyleProp number) const;
  void SetStringProp(const KyString& value, DimStyleProp number);
  std::shared_ptr<DgnTextStyle> GetTextStyleProp() const;  // 827: a copy, or null
  void SetTextStyleProp(const DgnTextStyle& style) { m_textStyle = style; }
  void GetUnitsProp(UnitDefinition& master, UnitDefinition& sub, DimStyleProp number) const;
  void SetUnitsProp(const UnitDefinition& master, const UnitDefinition& sub, DimStyleProp number);
  std::uint16_t GetTemplateFlagProp(std::uint32_t kind, DimStyleProp number) const;
  void SetTemplateFlagProp(std::uint16_t value, std::uint32_t kind, DimStyleProp number);

  DgnElementId id = 0;
  KyString name;
  DgnFile* file = nullptr;
  DGN_FIELDS(id, name, file, m_integers, m_reals, m_strings, m_units, m_textStyle)

 private:
  DgnPropertyMap<std::uint32_t> m_integers;
  DgnPropertyMap<double> m_reals;
  DgnPropertyMap<KyString> m_strings;
  std::array<UnitDefinition, 4> m_units;  // master and sub unit of the primary, then of the secondary value
  std::optional<DgnTextStyle> m_textStyle;
};

#undef DGN_DIM_INTEGER_PROP

std::vector<std::shared_ptr<DimensionStyle>> DimStyleCollection(DgnFile& file);  // copies, in the file's order
