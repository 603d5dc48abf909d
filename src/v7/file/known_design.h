// What a design says beyond the drawing that takes its place, and on which others rely: they know levels by number
// alone, plot by the indexes of colours, and hide in each view what they like. An export goes on with what the design
// says that it replaces, and the user's seed.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <unordered_map>

#include "core/design/color_table.h"
#include "v7/file/levels.h"

class MsV7View;

class MsV7KnownDesign {
 public:
  struct Level {
    std::uint32_t number = 0;
    KyString name{};  // as that design spells it; empty for a layer that had no level to itself

    bool isShared() const { return name.isEmpty(); }
  };

  void read(std::span<const std::uint8_t> design);  // what it says counts before what another one has said

  // By the name that the level has in a drawing, or here; null without one.
  const Level* findLevel(const KyString& name) const;
  bool namesLevel(std::uint32_t number) const { return !m_names[number].isEmpty(); }
  const std::array<KyString, 64>& getLevelNames() const { return m_names; }  // by number
  const std::optional<MsRgbTable>& getColors() const { return m_colors; }
  const MsV7View* findView(const KyString& name) const;  // a saved one; null without one

  // The new design has the level of that number again.
  void keepLevel(std::uint32_t number) { m_kept.set(number, true); }
  // What a view that showed these levels shows now: all others are new to it.
  MsV7LevelMask levelsOfView(const MsV7LevelMask& before) const;

 private:
  void readLevels(MsByteStream& stream);

  std::unordered_map<KyString, Level> m_levels;  // by every form of the name, lower-cased
  std::array<KyString, 64> m_names;
  MsV7LevelMask m_kept{.bytes = {}};
  std::optional<MsRgbTable> m_colors;
  std::unordered_map<KyString, std::shared_ptr<const MsV7View>> m_views;
};
