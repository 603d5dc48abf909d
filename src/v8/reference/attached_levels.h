// What an attachment makes of the levels of the file that it attaches: the looks that it gives them, and which ones it
// hides.
#pragma once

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

  MsAttachedLayers findHiddenLayers() const;
  bool hides(const MsLevelbase& levelOfFile) const;  // and the file itself doesn't
  [[nodiscard]] Status applyTo(KyDbLayerTableRecord& layer, const KyString& name) const;

 private:
  template <class T>
  using ByName = std::unordered_map<KyString, T, KyStringNoCaseHash, KyStringNoCaseEqual>;

  void collectLevels(const MsLevels& table);
  void collectLevelIds();
  std::optional<bool> isHidden(std::uint32_t levelId) const;  // in the views of the model
  bool overridesLineStyle(const MsLevel& level) const;
  [[nodiscard]] Status applyLevel(const MsLevel& level, KyDbLayerTableRecord& layer) const;

  MsDatabase& m_file;
  std::uint64_t m_attachment;
  const MsFileRecord* m_record = nullptr;
  const MsViewGroup* m_views = nullptr;
  ByName<const MsLevel*> m_levels;   // when the attachment has levels of its own,
  ByName<std::uint32_t> m_levelIds;  // else those of the attached file
};
