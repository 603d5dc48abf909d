// Text styles: a name and values by the number of their property. A value that is not set reads 0, false or null.
#pragma once

#include "platform/dgn/base/record_table.h"
#include "platform/dgn/base/status.h"
#include "platform/dgn/tables/fonts.h"

// Those that the library itself reads; any other number is kept as well.
enum class TextStyleProperty : std::uint32_t {
  Font = 3,
  BigFont = 4,
  Width = 5,
  Height = 6,
  Slant = 7,
  Underline = 8,
  Overline = 9,
  Italic = 10,
  Bold = 11,
  Backwards = 41,
  UpsideDown = 42,
  Vertical = 45,
};

class DgnTextStyle {
 public:
  // Each answers a copy of its own, or null.
  static std::shared_ptr<DgnTextStyle> Create(const KyString& name, DgnFile& file);  // not yet in the file
  static std::shared_ptr<DgnTextStyle> GetByID(DgnElementId id, DgnFile& file);
  static std::shared_ptr<DgnTextStyle> GetByName(const KyString& name, DgnFile& file);
  static std::shared_ptr<DgnTextStyle> GetSettings(DgnFile& file);  // the active settings: never null

  [[nodiscard]] DgnLibraryStatus Add();  // a style of that name gives up its values and hands over its id
  DgnLibraryStatus ReplaceSettings() const;
  DgnElementId GetID() const { return id; }
  DgnFile* GetFile() const { return file; }
  DGN_PROPERTY(KyString, GetName, SetName, name)

  double GetDouble(TextStyleProperty property) const { return m_reals.get(number(property)); }
  bool GetBool(TextStyleProperty property) const { return GetUInt32(property) != 0; }
  std::uint32_t GetUInt32(TextStyleProperty property) const { return m_integers.get(number(property)); }
  const DgnFont* GetFont(TextStyleProperty property) const { return m_fonts.get(number(property)); }
  void SetDouble(TextStyleProperty property, double value) { m_reals.set(number(property), value); }
  void SetBool(TextStyleProperty property, bool value) { SetUInt32(property, value); }
  void SetUInt32(TextStyleProperty property, std::uint32_t value) { m_integers.set(number(property), value); }
  void SetFont(TextStyleProperty property, const DgnFont* font) { m_fonts.set(number(property), font); }

  DgnElementId id = 0;
  DgnFile* file = nullptr;
  DGN_FIELDS(id, name, file, m_reals, m_integers, m_fonts)

 private:
  static std::uint32_t number(TextStyleProperty property) { return static_cast<std::uint32_t>(property); }
  DgnPropertyMap<double> m_reals;
  DgnPropertyMap<std::uint32_t> m_integers;
  DgnPropertyMap<const DgnFont*> m_fonts;
};

std::vector<std::shared_ptr<DgnTextStyle>> TextStyleCollection(DgnFile& file);  // copies, in the file's order
