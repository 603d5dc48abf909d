// Levels. A file has one cache of them, and each attachment another.
#pragma once

#include "platform/dgn/base/record_table.h"
#include "platform/dgn/element/properties.h"

constexpr DgnLevelId kDefaultDgnLevel = 64;

struct LevelDefinitionColor {
  std::uint32_t color = 0;
  std::uint32_t GetColor() const { return color; }
  DGN_FIELDS(color)
};

struct LevelDefinitionLineStyle {
  std::int32_t style = 0;
  std::optional<LineStyleParams> params{};
  std::int32_t GetStyle() const { return style; }
  DGN_FIELDS(style, params)
};

struct LevelDefinition {
  DgnLevelId id = 0;
  KyString name;
  DgnLevelId GetLevelId() const { return id; }
  const KyString& GetName() const { return name; }
  DGN_PROPERTY(KyString, GetDescription, SetDescription, description)
  DGN_PROPERTY(std::uint32_t, GetLevelCode, SetLevelCode, code)
  DGN_PROPERTY(bool, GetDisplay, SetDisplay, displayed, true)
  DGN_PROPERTY(bool, GetPlot, SetPlot, plotted, true)
  DGN_PROPERTY(bool, GetFrozen, SetFrozen, frozen)
  DGN_PROPERTY(std::uint32_t, GetElementAccess, SetElementAccess, access)  // 0 all, 1 locked
  DGN_PROPERTY(LevelDefinitionLineStyle, GetOverrideLineStyle, SetOverrideLineStyle, overrideLineStyle)
  DGN_PROPERTY(LevelDefinitionLineStyle, GetByLevelLineStyle, SetByLevelLineStyle, byLevelLineStyle)
  DGN_PROPERTY(std::uint32_t, GetOverrideWeight, SetOverrideWeight, overrideWeight)
  DGN_PROPERTY(std::uint32_t, GetByLevelWeight, SetByLevelWeight, byLevelWeight)
  DGN_PROPERTY(LevelDefinitionColor, GetOverrideColor, SetOverrideColor, overrideColor)
  DGN_PROPERTY(LevelDefinitionColor, GetByLevelColor, SetByLevelColor, byLevelColor)
  DGN_PROPERTY(std::int32_t, GetDisplayPriority, SetDisplayPriority, priority)

  void CopyLevelData(const LevelDefinition& other);  // all but name and id
  DGN_FIELDS(id, name, description, code, displayed, plotted, frozen, access, overrideLineStyle, byLevelLineStyle,
             overrideWeight, byLevelWeight, overrideColor, byLevelColor, priority)
};

// Null: invalid. They point at the level in its cache.
using LevelDefinitionHandle = const LevelDefinition*;
using LevelDefinitionEditHandle = LevelDefinition*;

class LevelCache {
 public:
  std::size_t GetLevelCount() const { return m_levels.size(); }
  std::vector<LevelDefinitionEditHandle> GetLevels() const;  // in order, but the default level last
  LevelDefinitionEditHandle GetLevel(DgnLevelId id) const { return m_levels.find(id); }
  LevelDefinitionEditHandle GetLevelByName(const KyString& name) const { return m_levels.find(name); }
  // Null when the id is taken; a taken name is no reason to refuse.
  LevelDefinitionEditHandle CreateLevel(const KyString& name, std::uint32_t code, DgnLevelId id);
  [[nodiscard]] DgnLibraryStatus RemoveLevel(LevelDefinitionHandle level);  // refuses the default level
  DgnLibraryStatus Write();

  bool isWritten() const { return m_written; }
  DGN_FIELDS(m_levels, m_written)

 private:
  DgnRecordTable<LevelDefinition> m_levels;
  bool m_written = false;
};
