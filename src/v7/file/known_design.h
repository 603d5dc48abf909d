// What a design says beyond the drawing that takes its place, and on which others rely: they know levels by number
// alone, plot by the indexes of colours, hide in each view what they like, and attach it by its plane. An export goes
// on with what the design says that it replaces, then with the user's seed.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <unordered_map>

#include "core/design/color_table.h"
#include "v7/file/model.h"

class MsV7View;

class MsV7KnownDesign {
 public:
  struct Level {
    std::uint32_t number = 0;
    KyString name{};       // as that design spells it; empty for a layer that had no level to itself
    KyString shortName{};  // what stands for it in the list of levels
    KyString description{};
    bool isDrawnOn = false;

    bool isShared() const { return name.isEmpty(); }
  };

  // The design that lies where the export writes comes first. Empty without one that can be read.
  std::vector<std::uint8_t> addReplaced(const KyString& path);
  void add(std::span<const std::uint8_t> design);  // what it says counts behind what others have said

  // By the name that the level has in a drawing, or here; null without one.
  const Level* findLevel(const KyString& name) const;
  bool namesLevel(std::uint32_t number) const { return !m_levels[number].name.isEmpty(); }
  const std::array<Level, 64>& getLevels() const { return m_levels; }  // by number; without a name where it has none
  const std::optional<MsRgbTable>& getColors() const { return m_colors; }
  void setColors(const MsRgbTable& colors) { m_colors = colors; }  // a sheet has those of its model
  const MsV7View* findView(const KyString& name) const;            // a saved one; null without one
  std::uint32_t getSolidCount() const { return m_solids; }         // with surfaces, of all that was added so far

  // The new design has the level of that number again.
  void keepLevel(std::uint32_t number) { m_kept.set(number, true); }
  // What a view that showed these levels shows now: all others are new to it.
  MsV7LevelMask levelsOfView(const MsV7LevelMask& before) const;

  // ---- The plane of the design that is replaced, by which others attach it.
  const MsV7ModelSettings* getSettings() const { return m_header ? &m_settings : nullptr; }  // null: there is none
  bool hasResolutionOf(MsV7Model& model) const;
  bool isMovedBy(MsV7Model& model, double newScale) const;  // as those that attach it see it

 private:
  void addLevels(std::vector<Level> levels);

  std::shared_ptr<MsV7DgnFileHeader> m_header;
  MsV7ModelSettings m_settings;
  double m_drawingScale = 1.0;  // at which it holds its drawing
  bool m_isUnread = false;      // there is a file, which nobody could read
  std::uint32_t m_solids = 0;
  std::array<Level, 64> m_levels;
  std::unordered_map<KyString, Level> m_levelOfName;  // by every form of the name, lower-cased
  MsV7LevelMask m_kept{.bytes = {}};
  std::optional<MsRgbTable> m_colors;
  std::unordered_map<KyString, std::shared_ptr<const MsV7View>> m_views;
};
