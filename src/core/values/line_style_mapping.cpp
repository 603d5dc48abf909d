/*
 * Builds the name maps by which a translation turns levels into layers and line styles into
 * linetypes, and back. The entry functions first bring the user's setup into maps with lower-cased
 * keys, where an empty target means no wish. The build functions look names up there through
 * userTarget and get the remaining names from makeUniqueName, which works on a registry that the
 * caller shares with them. The order in which names are asked for matters, since whoever comes
 * first gets the plain name.
 */
#include "core/values/line_style_mapping.h"

#include <algorithm>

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

// Without a current drawing the host's working database decides. With neither, the answer is
// metric.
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

// One digit from 0 to 7 and nothing else: "7" is a standard style, "8" and "07" are not.
bool isStandardStyle(const KyString& name) { return name.length() == 1 && name[0] >= L'0' && name[0] <= L'7'; }

// The drawing has it already, and no reference brought it along.
bool isOwnName(const MsNameRegistry& names, const KyString& name) {
  // The registry is searched by lower-cased names, so the name has to be lowered first.
  return !name.contains(L"|") && names.usedNames.contains(toLowerCase(name));
}

// What the symbol of a design is called in a drawing that has no other of that name.
bool isNamedForItself(const KyString& symbol, const KyString& target) {
  return target.equalsNoCase(symbol) || target.equalsNoCase(nameInDrawing(symbol));
}

// "0" becomes "CONTINUOUS" and "3" becomes "DGN3".
KyString standardLinetype(const KyString& number) { return number == L"0" ? kContinuous : L"DGN" + number; }

class LinetypeNamer {
 public:
  explicit LinetypeNamer(MsNameRegistry& names) : m_names(names), m_rules(hostNameRules()) {}
  KyString name(const KyString& wanted) {
    if (wanted.equalsNoCase(kContinuous)) {  // every drawing has it, and it is never numbered
      // Taken out of both sets, the name looks free to makeUniqueName, which would otherwise
      // number it in a drawing that has it.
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

// The pointer leads into userMap and holds only as long as the entry does. An empty target gives
// null, so callers treat an entry without a wish like no entry at all.
const KyString* userTarget(const MsNameMap& userMap, const KyString& name) {
  auto entry = userMap.find(toLowerCase(name));
  return entry == userMap.end() || entry->second.isEmpty() ? nullptr : &entry->second;
}

MsNameMap layerEntries(const IDgnMappingSetup& setup, TransDirection direction) {
  MsNameMap entries;
  for (std::uint32_t i = 0; i < setup.getLayerCount(); ++i) {
    const KyString &level = setup.getLayerItem(i)->getDgnName(), &layer = setup.getLayerItem(i)->getDwgName();
    const bool isImport = direction == TransDirection::Import;
    // emplace leaves a key that is there alone, so the first of two entries that differ only in
    // letter case wins.
    entries.emplace(toLowerCase(isImport ? level : layer), isImport ? layer : level);
  }
  return entries;
}

MsNameMap layerEntries(TransDirection direction) {
  const IDgnMappingSetup* setup = currentMappingSetup(direction);
  return setup ? layerEntries(*setup, direction) : MsNameMap();
}

MsNameMap importLineTypeEntries(const IDgnMappingSetup& setup, const KyString& dgnFile,
                                const MsNameRegistry& linetypeNames) {
  // A standard style has no wish when its target is the built-in one, such as "DGN3" for "3".
  // Another style has none when it is named for itself, unless the drawing has that linetype and
  // the translator finds no definition of the style.
  const auto isNoWish = [&](const KyString& style, const KyString& linetype) {
    if (isStandardStyle(style)) return linetype.equalsNoCase(standardLinetype(style));
    // A missing translator counts as failed too. The linetype of the drawing then serves the
    // style.
    const bool onlyNamesUsersOwn = isOwnName(linetypeNames, linetype) && failed(lsTransLSDefExists(style, dgnFile));
    return isNamedForItself(style, linetype) && !onlyNamesUsersOwn;
  };
  MsNameMap entries;
  for (std::uint32_t i = 0; i < setup.getLineTypeCount(); ++i) {
    const KyString &style = setup.getLineTypeItem(i)->getDgnName(), &linetype = setup.getLineTypeItem(i)->getDwgName();
    // An entry without a wish is stored all the same, with an empty target, so that a later entry
    // for the same style can't take its place.
    entries.emplace(toLowerCase(style), isNoWish(style, linetype) ? KyString() : linetype);
  }
  return entries;
}

MsNameMap exportLineTypeEntries(const IDgnMappingSetup& setup) {
  MsNameMap entries;
  for (std::uint32_t i = 0; i < setup.getLineTypeCount(); ++i) {
    const KyString &style = setup.getLineTypeItem(i)->getDgnName(), &linetype = setup.getLineTypeItem(i)->getDwgName();
    // Without an entry buildExportLineTypeMapping gives the stripped name anyway, so an entry that
    // says just this can be dropped.
    const bool isNoWish = style.equalsNoCase(stripBoundXrefPrefix(linetype));
    entries.emplace(toLowerCase(linetype), isNoWish ? KyString() : style);
  }
  return entries;
}

MsNameMap buildImportLayerMapping(const std::vector<KyString>& levels, const MsNameMap& userMap,
                                  MsNameRegistry& layerNames, const std::set<KyString>& hiddenLevels) {
  MsNameRules rules = hostNameRules();
  rules.numberFormat = L"_%d";
  // The copy tells which layers were there before. Names that the loop below takes must not pass
  // for layers of the drawing.
  const MsNameRegistry namesBefore = layerNames;
  MsNameMap layers;
  for (const bool isHidden : {false, true}) {  // those that show choose first
    // A fresh map for the hidden levels keeps them off the layers of the visible ones. When a
    // visible and a hidden level both want a new layer "Walls", the visible one gets it and the
    // hidden one a numbered name.
    MsNameMap layerOfTarget;
    // A layer that is there serves whoever names it for a level of another name. Setups that were made from a design
    // name each level for itself.
    for (const bool isRenamed : {true, false}) {
      for (const KyString& level : levels) {
        const KyString* target = userTarget(userMap, level);
        if (!target || hiddenLevels.contains(level) != isHidden || isNamedForItself(level, *target) == isRenamed)
          continue;
        // The first level with a target settles its layer. Later ones in the same round take that
        // name, even where they spell the target in other letter case.
        auto [shared, isNew] = layerOfTarget.try_emplace(toLowerCase(*target));
        const bool isThere = isRenamed && !isHidden && isOwnName(namesBefore, *target);
        // Reserving "0" first makes makeUniqueName give the hidden level another layer, so that
        // layer 0 isn't hidden with it.
        if (isNew && isRenamed && isHidden && *target == kLayerZero) layerNames.reserve(kLayerZero);  // always there
        if (isNew) shared->second = isThere ? *target : makeUniqueName(*target, rules, layerNames);
        layers[level] = shared->second;
      }
    }
  }
  // Level "0" keeps its name even if the registry holds it, as long as no mapped level has got
  // layer 0. Otherwise it gets a unique name like the rest.
  const bool isZeroFree = std::ranges::none_of(layers, [](const auto& layer) { return layer.second == kLayerZero; });
  for (const KyString& level : levels) {
    if (userTarget(userMap, level)) continue;
    KyString& layer = layers[level];
    layer = level == kLayerZero && isZeroFree ? level : makeUniqueName(level, rules, layerNames);
    recordAdaptedName(level, layer, rules);
  }
  return layers;
}

// Works in two steps: the first loop picks the wanted linetype of each style, the later ones turn
// these wishes into final names. Fixed styles are named first, so that they get the plain names
// before the others.
MsNameMap buildImportLineStyleMapping(const KyString& dgnFile, const std::vector<KyString>& lineStyles,
                                      const MsNameMap& userMap, MsNameRegistry& linetypeNames) {
  bool metric = isMetricDrawing();
  auto isDefined = [&](const KyString& linetype) { return isLinetypeInHostLinFile(linetype, metric); };

  MsNameMap linetypes;
  std::set<KyString> decided, fixed;  // fixed: one linetype may serve several of these
  for (const KyString& style : lineStyles) {
    // Styles that differ only in letter case are decided once, and the result has a key for the
    // first spelling only.
    if (!decided.insert(toLowerCase(style)).second) continue;
    KyString& linetype = linetypes[style];
    if (const KyString* target = userTarget(userMap, style)) {
      // The user's target has to exist in the drawing or in the host's linetype file.
      const bool isKnown = isOwnName(linetypeNames, *target) || isDefined(*target);
      if (!isKnown) reportUnresolvedLineStyle(style);
      linetype = isKnown ? *target : kContinuous;
      fixed.insert(style);
    } else if (style == L"0") {
      linetype = kContinuous;
      fixed.insert(style);
    } else if (isStandardStyle(style) || standardLineStyleOfImport(style)) {  // the second holds the first one's dashes
      linetype = isStandardStyle(style) ? standardLinetype(style) : style;
      fixed.insert(style);
    } else {
      const bool isKnown =
          getBuiltInIndex(style) != 0 || succeeded(lsTransLSDefExists(style, dgnFile)) || isDefined(style);
      // An unknown style is only reported here. It keeps its name, so that a linetype can still be
      // made for it.
      if (!isKnown) reportUnresolvedLineStyle(style);
      linetype = style;
    }
  }

  LinetypeNamer namer(linetypeNames);
  MsNameMap nameOfTarget;
  for (auto& [style, linetype] : linetypes) {
    if (!fixed.contains(style)) continue;
    auto [shared, isNew] = nameOfTarget.try_emplace(toLowerCase(linetype));
    // A linetype that the drawing has serves the user's styles under its own name. If "Fence" and
    // "Rail" both map to an existing "DASHED", both get "DASHED"; if it comes from the host's
    // file, the first gets the name from the namer and the second shares it.
    const bool isUsers = userTarget(userMap, style) && isOwnName(linetypeNames, linetype);
    if (isNew) shared->second = isUsers ? linetype : namer.name(linetype);
    linetype = shared->second;
  }
  // These never share: each asks for a name of its own.
  for (auto& [style, linetype] : linetypes)
    if (!fixed.contains(style)) linetype = namer.name(linetype);
  return linetypes;
}

Status buildExportLayerMapping(KyDbDatabase& drawing, const MsNameMap& userMap, MsNameRegistry& levelNames,
                               std::vector<MsLevelOfLayer>& levels) {
  MsNameRules rules = levelNameRules();
  rules.numberFormat = L"_%d";

  KyDbOpened<KyDbLayerTable> layers(drawing.symbolTableId(SymbolTable::Layer), OpenMode::Read);
  if (!layers) return layers.status();
  struct OwnLayer {
    KyString name;
    std::uint32_t number = 0;
    bool isHidden = false;
  };
  std::vector<OwnLayer> ownLayers;
  // Layer 0 uses up a number though its level gets 0, so the layers 0, A and B in this order get
  // 0, 2 and 3.
  std::uint32_t nextNumber = 1;
  for (auto at = layers->newIterator(); !at->done(); at->step()) {
    const KyDbOpened<KyDbLayerTableRecord> layer(at->id(), OpenMode::Read);
    if (!layer) return layer.status();
    // Layers of a resolved reference aren't the drawing's own and get no level or number.
    if (layer->isDependent() && layer->isResolved()) continue;
    const std::uint32_t number = nextNumber++;
    ownLayers.push_back({layer->name(), layer->name() == kLayerZero ? 0 : number, isHidden(*layer)});
  }

  // Hidden layers with a target wait for the second round. By then the visible ones have their
  // levels, and the fresh map keeps the hidden ones from joining them.
  for (const bool choosesLast : {false, true}) {
    std::unordered_map<KyString, std::size_t> levelOfTarget;
    for (const OwnLayer& layer : ownLayers) {
      const KyString* target = userTarget(userMap, layer.name);
      if ((target && layer.isHidden) != choosesLast) continue;
      // Only layers with a target can share; the others go straight to a level of their own.
      const auto shared = target ? levelOfTarget.find(toLowerCase(*target)) : levelOfTarget.end();
      if (shared != levelOfTarget.end()) {
        levels.push_back({layer.name, levels[shared->second].level, levels[shared->second].levelNumber});
        continue;
      }
      // The place in the vector is kept, not a pointer, because push_back may move the entries. It
      // is taken before the push and so names the entry that follows.
      if (target) levelOfTarget.emplace(toLowerCase(*target), levels.size());
      levels.push_back({layer.name, makeUniqueName(target ? *target : layer.name, rules, levelNames), layer.number});
    }
  }
  return Status::Ok;
}

MsNameMap buildExportLineTypeMapping(KyDbDatabase& drawing, const MsNameMap& userMap) {
  MsNameMap styles;
  const KyDbOpened<KyDbLinetypeTable> table(drawing.symbolTableId(SymbolTable::Linetype), OpenMode::Read);
  // If the table can't be opened, the map is empty and the caller gets no status.
  if (!table) return styles;
  for (auto at = table->newIterator(); !at->done(); at->step()) {
    const KyDbOpened<KyDbLinetypeTableRecord> linetype(at->recordId(), OpenMode::Read);
    if (!linetype) break;
    const KyString* target = userTarget(userMap, linetype->name());
    // The prefix is taken off the user's target as well.
    styles[linetype->name()] = stripBoundXrefPrefix(target ? *target : linetype->name());
  }
  return styles;
}
