// What a design says beyond the drawing that takes its place, and on which others rely: they know levels by number
// alone, plot by the indexes of colours, attach a model by its name and hide in each view what they like. An export
// goes on with what the design says that it replaces, then with the user's seed. Both stay open until it is done.
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "common/drawing/viewport_layout.h"

class DgnFile;
class DgnModel;
class MsLevels;
struct LevelDefinition;
struct LsMapEntry;
struct NamedView;
struct ViewGroup;
struct ViewInfo;

struct MsLevelInView {
  std::uint32_t levelId = 0;
  bool isShown = true;
};

class MsKnownDesign {
 public:
  void add(std::shared_ptr<DgnFile> design);  // what it says counts behind what others have said

  DgnFile* getFile() const { return m_files.empty() ? nullptr : m_files.front().get(); }  // the first; null: none
  std::vector<const LevelDefinition*> getLevels() const;  // of all, without the default ones
  const LevelDefinition* getDefaultLevel() const;         // of the first; null without one
  DgnModel* getDesignModel() const;                       // likewise; of several the first, as an import takes it

  // By the name that each has in a drawing, in any letter case; null without one.
  const LevelDefinition* findLevel(const KyString& layer) const { return find(m_levels, layer); }
  const LsMapEntry* findLineStyle(const KyString& linetype) const { return find(m_lineStyles, linetype); }
  const DgnModel* findSheet(const KyString& layout) const { return find(m_sheets, layout); }

  // ---- Views of the first.
  const NamedView* findView(const KyString& name) const;  // null without one
  const ViewGroup* findViewGroup() const;                 // that shows the design model; null without one
  // The levels that are there again, where the view shows them otherwise than they now say themselves.
  std::vector<MsLevelInView> getLevelsOf(const ViewInfo& view, const MsLevels& now) const;
  // The same for a view of that group, without the levels that a drawing made of these tiles shows or hides otherwise.
  std::vector<MsLevelInView> getLevelsOf(const ViewGroup& group, std::size_t view,
                                         const std::vector<MsViewWindow>& tiles, const MsLevels& now) const;

 private:
  template <class Item>
  using ByName = std::unordered_map<KyString, const Item*, KyStringNoCaseHash, KyStringNoCaseEqual>;
  template <class Item>
  static const Item* find(const ByName<Item>& items, const KyString& name) {
    const auto found = items.find(name);
    return found == items.end() ? nullptr : found->second;
  }

  std::vector<std::shared_ptr<DgnFile>> m_files;
  ByName<LevelDefinition> m_levels;
  ByName<LsMapEntry> m_lineStyles;
  ByName<DgnModel> m_sheets;
};
