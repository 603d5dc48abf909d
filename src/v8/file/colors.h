// The colours of a V8 file: its table of 256, and the true colours and colour books above them.
#pragma once

#include <map>
#include <optional>
#include <unordered_map>

#include "core/design/color_table.h"
#include "v8/element/element.h"

class DgnFile;
class MsDatabase;

class MsFileColorTable final : public MsElement, public MsColorTable {
 public:
  MsFileColorTable() : MsElement(dgntype::kGroupData, dgntable::kColorTable) {}
  void readFromFile(DgnFile& file);
  void writeToFile(DgnFile& file) const;
  // These stay whatever the others get: those of a design, or without one the drawing's palette.
  void keep(const std::bitset<256>& colors, DgnFile* design);
  void reset() override;

 private:
  std::optional<MsRgbTable> m_others;
};

// Asks the library once for each colour.
class MsColorBookCache final : public MsColorBookCacheBase {
 public:
  explicit MsColorBookCache(MsDatabase& file) : m_file(file) {}

  void toElementColor(const KyCmColor& color, std::uint32_t& elementColor) override;
  void toElementColorRgb(MsRgb color, std::uint32_t& elementColor) override;
  [[nodiscard]] Status toDwgColor(std::uint32_t elementColor, KyCmColor& color) override;

 private:
  struct Key {
    MsRgb rgb;
    KyString book;
    KyString name;
    bool operator<(const Key& other) const;
  };
  std::uint32_t elementColorOf(const Key& key);

  MsDatabase& m_file;
  std::map<Key, std::uint32_t> m_elementColors;
  std::unordered_map<std::uint32_t, Key> m_hostColors;
};
