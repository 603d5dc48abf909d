/*
 * Keeps the levels of one cache, with the default level protected from removal and listed last.
 */
#include "platform/dgn/tables/levels.h"

void LevelDefinition::CopyLevelData(const LevelDefinition& other) {
  // Copying the whole record and then restoring id and name carries over later added fields
  // without a change here.
  LevelDefinition copy = other;
  copy.id = id;
  copy.name = name;
  *this = std::move(copy);
}

std::vector<LevelDefinitionEditHandle> LevelCache::GetLevels() const {
  std::vector<LevelDefinitionEditHandle> levels;
  for (const auto& level : m_levels.all()) levels.push_back(level.get());
  // Stable, so the other levels keep their order.
  std::ranges::stable_partition(levels, [](LevelDefinitionHandle level) { return level->id != kDefaultDgnLevel; });
  return levels;
}

LevelDefinitionEditHandle LevelCache::CreateLevel(const KyString& name, std::uint32_t code, DgnLevelId id) {
  if (GetLevel(id)) return nullptr;
  LevelDefinition level;
  level.id = id;
  level.name = name;
  level.code = code;
  return &m_levels.add(std::move(level));
}

DgnLibraryStatus LevelCache::RemoveLevel(LevelDefinitionHandle level) {
  // The null test must come first, since the next one reads the level.
  return refusedUnless(level && level->id != kDefaultDgnLevel && m_levels.remove(level));
}

DgnLibraryStatus LevelCache::Write() {
  m_written = true;
  return DgnLibraryStatus::Ok;
}
