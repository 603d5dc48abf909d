/*
 * Chooses the names that layers, levels, linetypes and line styles get on the other side of a
 * translation, from the user's entries, the names already taken and the naming rules. The registry
 * that the caller passes in fills up on the way, so the order of naming decides who gets the plain
 * name. That is why lists are gone over in rounds: on an import the user's choices come first, and
 * among them the levels that show. The export of layers reads the whole table before it names a
 * level, since the rank of one layer depends on the others.
 */
#include "core/values/symbol_mapping.h"

#include <algorithm>
#include <optional>
#include <unordered_set>

#include "core/session/drawing_symbols.h"
#include "core/session/losses.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/line_style_bridge.h"
#include "core/values/line_styles.h"
#include "core/values/name_rules.h"
#include "core/values/standard_linetypes.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"

namespace {

constexpr const wchar_t* kContinuous = L"CONTINUOUS";
constexpr const wchar_t* kLayerZero = L"0";
constexpr std::uint32_t kUnresolvedLineStyle = 108;  // resource string

bool isMetricDrawing() {
  const KyDbDatabase* drawing = currentDwgDatabase();
  const KyDbHostApplicationServices* host = kydbHostApplicationServices();
  if (!drawing && host) drawing = host->workingDatabase();
  return !drawing || drawing->measurement() != 0;
}

void reportUnresolvedLineStyle(const KyString& lineStyle) {
  KyString pattern;
  if (loadResourceString(pattern, kUnresolvedLineStyle)) kyutPrintf(pattern.c_str(), lineStyle.c_str());
}

class LinetypeNamer {
 public:
  explicit LinetypeNamer(MsNameRegistry& names) : m_names(names), m_rules(hostNameRules()) {}
  KyString name(const KyString& wanted) {
    if (wanted.equalsNoCase(kContinuous)) {  // every drawing has it, and it is never numbered
      // Both sets have lower-case keys. With the name taken out of them, makeUniqueName finds it
      // free each time, so that several styles can end on "CONTINUOUS".
      m_names.sourceNames.erase(toLowerCase(wanted));
      m_names.usedNames.erase(toLowerCase(wanted));
    }
    const KyString linetype = makeUniqueName(wanted, m_rules, m_names);
    recordAdaptedName(wanted, linetype, m_rules);
    return linetype;
  }

 private:
  MsNameRegistry& m_names;
  MsNameRules m_rules;
};

}  // namespace

MsNameMap buildImportLayerMapping(const std::vector<KyString>& levels, const MsNameMap& userMap,
                                  MsNameRegistry& layerNames, const std::set<KyString>& hiddenLevels) {
  MsNameRules rules = hostNameRules();
  rules.numberFormat = L"_%d";
  // A copy from before the first choice. It tells layers that were there from those that the loops
  // below name, which layerNames may hold by then.
  const MsNameRegistry namesBefore = layerNames;
  MsNameMap layers;
  for (const bool isHidden : {false, true}) {  // those that show choose first
    // Starts empty again for hidden levels, so that they never join a layer found here for those
    // that show. With "A" shown and "B" hidden, both mapped to "Walls", A is served first and B
    // has to ask for a name of its own.
    MsNameMap layerOfTarget;
    // A layer that is there serves whoever names it for a level of another name. Setups that were made from a design
    // name each level for itself.
    for (const bool isRenamed : {true, false}) {
      for (const KyString& level : levels) {
        const KyString* target = userTarget(userMap, level);
        if (!target || hiddenLevels.contains(level) != isHidden || isNamedForItself(level, *target) == isRenamed)
          continue;
        // The lower-case key makes "WALLS" and "walls" one target, spelled as the first level has
        // it.
        auto [shared, isNew] = layerOfTarget.try_emplace(toLowerCase(*target));
        // A level mapped to its own name does not claim a layer that was there, but joins one that
        // a renamed level has claimed before it: with "A" and "Walls" both mapped to "Walls", A
        // comes first and they share.
        const bool isThere = isRenamed && !isHidden && isOwnName(namesBefore, *target);
        if (isNew && isRenamed && isHidden && *target == kLayerZero) layerNames.reserve(kLayerZero);  // always there
        if (isNew) shared->second = isThere ? *target : makeUniqueName(*target, rules, layerNames);
        layers[level] = shared->second;
      }
    }
  }
  // So far layers holds the mapped levels only, so this asks whether the user has given "0" to one
  // of them.
  const bool isZeroFree = std::ranges::none_of(layers, [](const auto& layer) { return layer.second == kLayerZero; });
  for (const KyString& level : levels) {
    if (userTarget(userMap, level)) continue;
    KyString& layer = layers[level];
    // Level "0" goes straight to layer "0", past makeUniqueName, as that layer need not be free in
    // the registry.
    layer = level == kLayerZero && isZeroFree ? level : makeUniqueName(level, rules, layerNames);
    recordAdaptedName(level, layer, rules);
  }
  return layers;
}

// Chooses a linetype for each style, then names those in fixed, then the rest. If the user maps
// "Dash" to "Fence", that style gets its linetype before a style of the design called "Fence" is
// named.
MsNameMap buildImportLineStyleMapping(const KyString& dgnFile, const std::vector<KyString>& lineStyles,
                                      const MsNameMap& userMap, MsNameRegistry& linetypeNames) {
  bool metric = isMetricDrawing();
  auto isDefined = [&](const KyString& linetype) { return isLinetypeInHostLinFile(linetype, metric); };

  MsNameMap linetypes;
  std::set<KyString> decided, fixed;  // fixed: one linetype may serve several of these
  for (const KyString& style : lineStyles) {
    if (!decided.insert(toLowerCase(style)).second) continue;
    KyString& linetype = linetypes[style];
    if (const KyString* target = userTarget(userMap, style)) {
      const bool isKnown = isOwnName(linetypeNames, *target) || isDefined(*target);
      if (!isKnown) reportUnresolvedLineStyle(style);
      linetype = isKnown ? *target : kContinuous;
      fixed.insert(style);
    } else if (const auto standard = standardLineStyle(style)) {  // "DGN3" holds the dashes of "3"
      // "3" becomes "DGN3" and "0" becomes "CONTINUOUS", while "dgn3" keeps its spelling. The
      // naming below compares in lower case, so "3" and "dgn3" share one linetype.
      linetype = standardLineStyleOfNumber(style) ? linetypeOfStandardStyle(*standard) : style;
      fixed.insert(style);
    } else {
      // This only decides on the message, for the style keeps its name either way.
      const bool isKnown =
          getBuiltInIndex(style) != 0 || succeeded(lsTransLSDefExists(style, dgnFile)) || isDefined(style);
      if (!isKnown) reportUnresolvedLineStyle(style);
      linetype = style;
    }
  }

  LinetypeNamer namer(linetypeNames);
  MsNameMap nameOfTarget;
  for (auto& [style, linetype] : linetypes) {
    if (!fixed.contains(style)) continue;
    auto [shared, isNew] = nameOfTarget.try_emplace(toLowerCase(linetype));
    // A linetype of the drawing that the user chose is used as it is, since the namer would find
    // its name taken. A standard style goes through the namer even if the drawing has a "DGN3".
    const bool isUsers = userTarget(userMap, style) && isOwnName(linetypeNames, linetype);
    if (isNew) shared->second = isUsers ? linetype : namer.name(linetype);
    linetype = shared->second;
  }
  for (auto& [style, linetype] : linetypes)
    if (!fixed.contains(style)) linetype = namer.name(linetype);
  return linetypes;
}

namespace {

struct OwnLayer {
  KyString name;
  KyString wanted;  // the name of its level, as the user maps it
  bool isHidden = false;
};

class LevelNamer {
 public:
  LevelNamer(const MsKnownLevels& known, MsNameRegistry& names) : m_known(known), m_names(names) {}

  // Layers that hide get another level than those that show, which have the first choice of its name. So do those whose
  // names levels can have.
  void nameAll(const std::vector<OwnLayer>& layers, std::vector<MsLevelOfLayer>& levels) {
    using Names = std::unordered_set<KyString, KyStringNoCaseHash, KyStringNoCaseEqual>;
    // By the name that was asked for: layers whose names become alike only as they are made legal stay apart.
    using Places = std::unordered_map<KyString, std::size_t, KyStringNoCaseHash, KyStringNoCaseEqual>;
    Names shown;
    for (const OwnLayer& layer : layers)
      if (!layer.isHidden) shown.insert(layer.wanted);
    // First come layers that show and hidden ones whose name no shown layer wants, then the other
    // hidden ones. placeOfLevel starts empty for these, so they cannot join a shown level: if "A"
    // shows, "B" hides and both want "Walls", B gets another level.
    for (const bool isApart : {false, true}) {
      Places placeOfLevel;
      for (const bool isRenamed : {false, true}) {
        for (const OwnLayer& layer : layers) {
          const bool hidesBesideOthers = layer.isHidden && shown.contains(layer.wanted);
          if (hidesBesideOthers != isApart || needsOtherName(layer.wanted) != isRenamed) continue;
          // The place is the index that the entry pushed next will have in levels, which may hold
          // entries from before.
          const auto [place, isNew] = placeOfLevel.try_emplace(layer.wanted, levels.size());
          levels.push_back(
              isNew ? levelOf(layer)
                    : MsLevelOfLayer{.layer = layer.name, .level = levels[place->second].level, .isShared = true});
        }
      }
    }
  }

 private:
  const KyString* findKnown(const KyString& wanted) const { return m_known.find ? m_known.find(wanted) : nullptr; }

  bool needsOtherName(const KyString& wanted) const {
    const auto isForbidden = [this](wchar_t character) { return m_rules.charMap.contains(character); };
    return !findKnown(wanted) && std::ranges::any_of(wanted.view(), isForbidden);
  }

  MsLevelOfLayer levelOf(const OwnLayer& layer) {
    // Has to come before nameFor, which would take a name that the layer then does not use. Layers
    // handled before "0" find no default yet and get levels of their own.
    if (sharesDefault(layer))
      return {.layer = layer.name, .level = m_default->level, .isShared = true, .wholeName = layer.wanted};
    const MsLevelOfLayer level{.layer = layer.name, .level = nameFor(layer.wanted)};
    // By the layer's own name, not the wanted one: "0" holds the default level even if the user
    // maps it to another name.
    if (layer.name == kLayerZero) m_default = {level.level, layer.isHidden};
    return level;
  }

  // An import makes a layer of the default level, beside the layer "0", whose level it is. They share it while they are
  // as visible.
  bool sharesDefault(const OwnLayer& layer) const {
    const auto isWanted = [&](const KyString& name) { return name.equalsNoCase(layer.wanted); };
    return m_default && m_default->isHidden == layer.isHidden && !findKnown(layer.wanted) &&
           std::ranges::any_of(m_known.namesOfDefault, isWanted);
  }

  KyString nameFor(const KyString& wanted) {
    const KyString* known = findKnown(wanted);
    // The design's spelling is kept while it is free. A hidden layer that comes after a shown one
    // of that name finds it taken and is named below.
    if (known && !m_names.usedNames.contains(toLowerCase(*known))) return m_names.reserve(*known), *known;
    const KyString name = makeUniqueName(wanted, m_rules, m_names);
    recordAdaptedName(wanted, name, m_rules);
    return name;
  }

  struct Default {
    KyString level;
    bool isHidden = false;
  };
  const MsKnownLevels& m_known;
  MsNameRegistry& m_names;
  const MsNameRules m_rules = levelNameRules();
  std::optional<Default> m_default;  // once the layer "0" has it
};

}  // namespace

Status buildExportLayerMapping(const KyDbDatabase& drawing, const MsNameMap& userMap, MsNameRegistry& levelNames,
                               std::vector<MsLevelOfLayer>& levels, const MsKnownLevels& known,
                               DependentLayers dependent) {
  const KyDbOpened<KyDbLayerTable> table(drawing.symbolTableId(SymbolTable::Layer), OpenMode::Read);
  if (!table) return table.status();
  std::vector<OwnLayer> layers;
  for (auto at = table->newIterator(); !at->done(); at->step()) {
    const KyDbOpened<KyDbLayerTableRecord> layer(at->id(), OpenMode::Read);
    // A failure here returns before any level is named, so levels and levelNames stay as they
    // were.
    if (!layer) return layer.status();
    if (layer->isDependent() && dependent == DependentLayers::LeaveOut) continue;
    const KyString* target = userTarget(userMap, layer->name());
    layers.push_back({layer->name(), target ? *target : layer->name(), isHidden(*layer)});
  }
  LevelNamer(known, levelNames).nameAll(layers, levels);
  return Status::Ok;
}

MsNameMap buildExportLineTypeMapping(KyDbDatabase& drawing, const MsNameMap& userMap) {
  MsNameMap styles;
  const KyDbOpened<KyDbLinetypeTable> table(drawing.symbolTableId(SymbolTable::Linetype), OpenMode::Read);
  if (!table) return styles;
  for (auto at = table->newIterator(); !at->done(); at->step()) {
    const KyDbOpened<KyDbLinetypeTableRecord> linetype(at->recordId(), OpenMode::Read);
    if (!linetype) break;
    const KyString* target = userTarget(userMap, linetype->name());
    // The key keeps the full name while the style loses the prefix, even in a name that the user
    // gave. Styles are not made unique, so several linetypes can share one.
    styles[linetype->name()] = stripBoundXrefPrefix(target ? *target : linetype->name());
  }
  return styles;
}
