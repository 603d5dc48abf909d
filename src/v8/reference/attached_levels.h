// What an attachment makes of the levels of the file that it attaches: the looks that it gives them, and which ones it
// hides.
#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "common/references/xref_import.h"

class KyDbLayerTableRecord;
class MsDatabase;
class MsLevel;
class MsLevelbase;
class MsLevels;
class MsViewGroup;
struct MsFileRecord;

// Known by the names that their layers have in the drawing made of the attached file, once there is one.
class MsAttachedLevels {
 public:
  MsAttachedLevels(MsDatabase& file, std::uint64_t attachment);  // a translator id; 0: it says nothing

  // Levels that share a layer hide it only together; tells of those that show again.
  MsAttachedLayers findHiddenLayers() const;
  bool hides(const MsLevelbase& levelOfFile) const;  // and the file itself doesn't
  [[nodiscard]] Status applyTo(KyDbLayerTableRecord& layer, const KyString& name) const;

 private:
  template <class T>
  using ByName = std::unordered_map<KyString, T, KyStringNoCaseHash, KyStringNoCaseEqual>;
  struct Level {
    KyString layer;
    KyString name;
    std::uint32_t id = 0;
    const MsLevel* own = nullptr;  // that the attachment has; null: that of the attached file counts
  };

  void collectLevels(const MsLevels& table);
  void collectLevelIds();
  void chooseLevelsForLooks();
  const Level* findLevelForLooks(const KyString& layer) const;
  bool isHidden(const Level& level) const;
  std::optional<bool> isHiddenInViews(std::uint32_t levelId) const;  // of the model
  bool overridesLineStyle(const MsLevel& level) const;
  [[nodiscard]] Status applyLevel(const MsLevel& level, KyDbLayerTableRecord& layer) const;

  MsDatabase& m_file;
  std::uint64_t m_attachment;
  const MsFileRecord* m_record = nullptr;
  const MsViewGroup* m_views = nullptr;
  std::vector<Level> m_levels;
  ByName<std::size_t> m_levelsForLooks;  // whose looks a layer gets: the first of its levels that shows, if any does
};
