// What a conversion learns about a V7 file: which host objects and elements belong together, which names are taken,
// and ids of the drawing that are asked for again and again. All of it can be put aside while a nested conversion runs.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "core/design/database_base.h"
#include "core/values/names.h"
#include "v7/element/element.h"

// The kinds of names that are kept apart, each for one side.
enum class MsV7NameKind : std::uint8_t {
  HostBlock,
  HostLayer,
  HostLinetype,
  HostTextStyle,
  HostDimStyle,
  HostMLineStyle,
  HostView,
  HostUcs,
  HostXrefBlock,
  HostAttributeTag,
  V7Cell,
  V7Tag,
  V7Level,
  V7LineStyle,
  V7View,
  V7Ucs,
  V7Reference,
  Count
};

// Most keys have one value, so the first one stands apart and lists are only made for the others, in order.
template <class Key, class Value>
class MsV7Pairs {
 public:
  void add(const Key& key, const Value& value) {  // a pair that is there already is not added again
    auto [first, added] = m_first.try_emplace(key, value);
    if (added || first->second == value) return;
    std::vector<Value>& more = m_more[key];
    if (std::find(more.begin(), more.end(), value) == more.end()) more.push_back(value);
  }
  const Value* first(const Key& key) const {
    auto found = m_first.find(key);
    return found == m_first.end() ? nullptr : &found->second;
  }
  template <class Visit>
  void forEach(const Key& key, Visit visit) const {
    const Value* value = first(key);
    if (!value) return;
    visit(*value);
    auto more = m_more.find(key);
    if (more == m_more.end()) return;
    for (const Value& next : more->second) visit(next);
  }
  void remove(const Key& key) {
    m_first.erase(key);
    m_more.erase(key);
  }

 private:
  std::unordered_map<Key, Value, std::hash<Key>, std::equal_to<Key>, PoolAllocator<std::pair<const Key, Value>>>
      m_first;
  std::unordered_map<Key, std::vector<Value>> m_more;
};

// The host entity made for a component of a complex element, and the component's place in it.
struct MsV7ComponentEntity {
  KyDbObjectId id;
  std::uint32_t index = 0;
};

struct MsV7TransState final : MsTransStateSnapshot {
  template <class Value>
  using ById = std::unordered_map<KyDbObjectId, Value>;

  // Elements and host objects.
  MsV7Pairs<const MsV7Element*, KyDbObjectId> objectsOfElements;  // only of those with an id
  MsV7Pairs<KyDbObjectId, MsV7Element*> elementsOfObjects;
  std::unordered_map<std::uint32_t, MsV7ComponentEntity> componentEntities;  // by the component's element id
  std::uint64_t postedCount = 0;
  KyDbObjectIdArray importedTexts;  // texts whose alignment the import adjusts at its end

  // Levels and layers; level numbers are 1 to 63.
  std::array<KyDbObjectId, 64> layerOfLevel;
  std::array<KyDbObjectId, 64> constructionLayerOfLevel;
  struct Layer {  // what the layer export recorded
    std::uint8_t level = 0;
    std::uint8_t color = 0;
    std::uint8_t weight = 0;
    bool hasLevel = false;
    bool isFrozen = false;
    KyDbObjectId linetype;
  };
  ById<Layer> layers;

  // Line styles, text styles, multiline styles, applications.
  ById<std::uint32_t> styleOfLinetype;
  std::unordered_map<std::uint32_t, KyDbObjectId> linetypeOfStyle;
  std::unordered_map<std::uint32_t, KyDbObjectId> textStyles;  // by font and direction, see findTextStyleForFont
  std::unordered_set<KyString> regApps;                        // lower-cased

  // Blocks and cells.
  ById<KyString> cellNameOfBlock;  // export
  int anonymousCells = 0;
  std::unordered_map<KyString, KyString> tagNames;  // export: by the attribute's tag

  // Counters and marks.
  ById<std::uint64_t> dimensionMarks;
  std::uint32_t framedBSplines = 0;
  bool referencesAttached = false;
  MsConversionData conversionData;

  std::array<MsNameRegistry, static_cast<std::size_t>(MsV7NameKind::Count)> names;

  // Of the drawing, each null until asked for.
  KyDbObjectId layerZero;
  KyDbObjectId byLayerLinetype;
  KyDbObjectId byBlockLinetype;
  KyDbObjectId continuousLinetype;
  KyDbObjectId dimStyle;
  KyDbObjectId standardTextStyle;
};
