// What an export asks about the drawing: the levels and line styles that its layers and linetypes become, and the names
// of its blocks.
#include <algorithm>

#include "common/dimensions/arrowheads.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/drawing_symbols.h"
#include "core/values/name_rules.h"
#include "core/values/symbol_mapping.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
#include "v7/file/database.h"
#include "v7/file/known_design.h"

std::optional<std::size_t> MsV7Database::stemOfFurtherName(std::wstring_view name) {
  const std::size_t mark = name.rfind(L'$');
  const bool isNumbered = mark != name.npos && mark > 0 && mark <= kCellNameLetters && mark + 1 < name.size() &&
                          name.size() <= kLongestCellName &&
                          name.find_first_not_of(L"0123456789", mark + 1) == name.npos;
  return isNumbered ? std::optional(mark) : std::nullopt;
}

bool MsV7Database::getLevelForLayer(KyDbObjectId layer, std::uint8_t& level) const {
  const auto found = m_state->layers.find(layer);
  if (found == m_state->layers.end() || !found->second.hasLevel) return false;
  level = found->second.level;
  return true;
}

std::uint8_t MsV7Database::getLayerColor(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  return found == m_state->layers.end() ? 0 : found->second.color;
}

std::uint8_t MsV7Database::getLayerWeight(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  return found == m_state->layers.end() ? 0 : found->second.weight;
}

namespace {

constexpr std::uint32_t kLevels = 63;

MsNameRules shortLevelNameRules() {
  MsNameRules rules;
  rules.maxLength = 16;
  rules.numberFormat = L"_%d";
  return rules;
}

struct OwnLayer {
  KyString name;
  bool isShown = true;
  KyDbObjectId id{};
  bool isUsed = true;  // of more layers than there are levels: something lies on it
};

std::vector<OwnLayer> ownLayers(const KyDbDatabase& drawing) {
  std::vector<OwnLayer> layers;
  const auto add = [&](const KyDbLayerTableRecord& layer) {
    if (!layer.isDependent() || !layer.isResolved())
      layers.push_back({layer.name(), !isHidden(layer), layer.objectId()});
    return Status::Ok;
  };
  if (failed(forEachRecord<KyDbLayerTable, KyDbLayerTableRecord>(drawing, add))) return {};
  std::ranges::sort(layers, {}, [](const OwnLayer& layer) { return toLowerCase(layer.name); });
  if (layers.size() > kLevels) {
    const std::unordered_set<KyDbObjectId> used = findUsedLayers(drawing);
    for (OwnLayer& layer : layers) layer.isUsed = used.contains(layer.id);
  }
  return layers;
}

// One level that is wanted, by a layer or by several that the user maps to it.
struct LevelWish {
  KyString name;
  std::uint32_t usual;                            // the known number, or what its place among the layers gives
  const MsV7KnownDesign::Level* known = nullptr;  // the level of that name
  bool isShown = false;
  bool isUsed = false;
  std::uint32_t number = 0;
  bool isShared = false;

  bool hasKnownNumber() const { return known && !known->isShared() && known->number == number && !isShared; }
};

// The number that a name says, as imports name levels without one. 0: none.
std::uint32_t numberOfLevelName(const KyString& name) {
  for (std::uint32_t number = 1; number <= kLevels; ++number)
    if (name == std::to_wstring(number)) return number;
  return 0;
}

class LevelNumbers {
 public:
  explicit LevelNumbers(const MsV7KnownDesign& known) : m_known(known) {}

  void assign(std::vector<LevelWish>& wishes) {
    for (LevelWish& wish : wishes)
      if (wish.known && !wish.known->isShared()) take(wish, wish.known->number);
    forEach(wishes, true, [&](LevelWish& wish) { take(wish, numberOfLevelName(wish.name)); });
    for (LevelWish& wish : wishes)
      if (wish.name == L"0") take(wish, wish.usual);
    keepOneForHidden(wishes);
    for (const bool isUsed : {true, false}) {  // empty layers take what is left
      const auto takeUsual = [&](LevelWish& wish) { take(wish, isFree(wish.usual) ? wish.usual : 0); };
      forEach(wishes, isUsed, takeUsual);
      forEach(wishes, isUsed, [&](LevelWish& wish) { take(wish, lowestFree()); });
    }
    for (LevelWish& wish : wishes)
      if (!wish.number) share(wish);
  }

 private:
  template <class Visit>
  static void forEach(std::vector<LevelWish>& wishes, bool isUsed, Visit visit) {
    for (LevelWish& wish : wishes)
      if (wish.isUsed == isUsed) visit(wish);
  }

  // Others may hide the level that the design had there, and would hide the new one.
  bool isFree(std::uint32_t number) const { return !m_levels[number].isTaken && !m_known.namesLevel(number); }
  std::uint32_t lowestFree() const {
    std::uint32_t ofKnown = 0;
    for (std::uint32_t number = 1; number <= kLevels; ++number) {
      if (isFree(number)) return number;
      if (!ofKnown && !m_levels[number].isTaken) ofKnown = number;
    }
    return ofKnown;
  }
  void take(LevelWish& wish, std::uint32_t number) {
    if (wish.number || !number || m_levels[number].isTaken) return;
    wish.number = number;
    m_levels[number] = {true, wish.isShown};
  }
  // Hidden layers without a level share one that is hidden, so one of them must have it.
  void keepOneForHidden(std::vector<LevelWish>& wishes) {
    const auto isHidden = [](const LevelWish& wish) { return wish.isUsed && !wish.isShown; };
    const auto isWaiting = [](const LevelWish& wish) { return wish.isUsed && !wish.number; };
    const auto isTaken = [](const Level& level) { return level.isTaken; };
    const auto hidden = std::ranges::find_if(wishes, isHidden);
    if (hidden != wishes.end() &&
        std::ranges::count_if(wishes, isWaiting) + std::ranges::count_if(m_levels, isTaken) > kLevels)
      take(*hidden, lowestFree());
  }
  // With layers that show when this one does, where there are any.
  void share(LevelWish& wish) {
    const auto next = [](std::uint32_t number) { return number % kLevels + 1; };
    wish.isShared = true;
    wish.number = wish.usual;
    for (std::uint32_t number = next(wish.usual); m_levels[wish.number].isShown != wish.isShown;
         number = next(number)) {
      wish.number = number;
      if (number == wish.usual) break;  // there is none
    }
    m_levels[wish.number].isShown |= wish.isShown && wish.isUsed;
  }

  struct Level {
    bool isTaken = false;
    bool isShown = false;
  };
  const MsV7KnownDesign& m_known;
  std::array<Level, kLevels + 1> m_levels{};
};

}  // namespace

std::vector<MsLevelOfLayer> MsV7Database::findLevelsOfLayers(KyDbDatabase* drawing, const NameMap& userMap,
                                                             MsNameRegistry& levelNames,
                                                             const MsV7KnownDesign* knownDesign) {
  if (!drawing) return {};
  const MsV7KnownDesign none, &known = knownDesign ? *knownDesign : none;
  const std::vector<OwnLayer> layers = ownLayers(*drawing);
  std::vector<LevelWish> wishes;
  std::vector<std::size_t> wishOfLayer;
  std::unordered_map<KyString, std::size_t> wishOfTarget;
  for (const OwnLayer& layer : layers) {
    const KyString* target = userTarget(userMap, layer.name);
    const auto shared = target ? wishOfTarget.find(toLowerCase(*target)) : wishOfTarget.end();
    wishOfLayer.push_back(shared == wishOfTarget.end() ? wishes.size() : shared->second);
    if (shared == wishOfTarget.end()) {
      const KyString& name = target ? *target : layer.name;
      const MsV7KnownDesign::Level* level = known.findLevel(name);
      const std::uint32_t place = static_cast<std::uint32_t>(wishes.size()) % kLevels + 1;
      if (target) wishOfTarget[toLowerCase(*target)] = wishes.size();
      wishes.push_back({name, level ? level->number : layer.name == L"0" ? kLevels : place, level});
    }
    wishes[wishOfLayer.back()].isShown |= layer.isShown;
    wishes[wishOfLayer.back()].isUsed |= layer.isUsed;
  }
  LevelNumbers(known).assign(wishes);

  const MsNameRules rules = shortLevelNameRules();
  std::array<KyString, kLevels + 1> nameOfLevel, wholeNames;
  for (const LevelWish& wish : wishes)
    if (wish.hasKnownNumber()) levelNames.reserve(wish.known->shortName);
  for (const LevelWish& wish : wishes) {
    if (wish.isShared) continue;
    const KyString letters = toCodePageLetters(wish.hasKnownNumber() ? wish.known->name : wish.name);
    KyString& name = nameOfLevel[wish.number];
    name = wish.hasKnownNumber() ? wish.known->shortName : makeUniqueName(letters, rules, levelNames);
    if (letters.length() > name.length()) wholeNames[wish.number] = letters;
  }
  std::vector<MsLevelOfLayer> result;
  for (std::size_t i = 0; i < layers.size(); ++i) {
    const LevelWish& wish = wishes[wishOfLayer[i]];
    const bool isKnown = wish.hasKnownNumber() || wish.number == numberOfLevelName(wish.name);
    result.push_back({layers[i].name, nameOfLevel[wish.number], wish.number, wish.isShared, layers[i].isUsed, isKnown,
                      wholeNames[wish.number]});
  }
  return result;
}

namespace {

struct ArrowheadBlocks {
  std::optional<std::unordered_set<KyDbObjectId>> ofDrawing;
};

// An arrowhead is part of dimensions, which are drawn here, in the unit of the drawing: those of two drawings have
// different sizes, whatever their name.
bool isUnnamed(const KyDbBlockTableRecord& block, MsV7Database& file) {
  if (block.isAnonymous() || (block.name().startsWith(L"_") && findArrowheadName(block.name()))) return true;
  auto& arrowheads = file.conversionData<ArrowheadBlocks>().ofDrawing;
  if (!arrowheads) arrowheads = findArrowheadBlocks(*block.database());
  return arrowheads->contains(block.objectId());
}

}  // namespace

const KyString& MsV7Database::cellNameOf(const KyDbBlockTableRecord& block) {
  const auto [name, isNew] = m_state->cellNameOfBlock.try_emplace(block.objectId());
  if (isNew) name->second = isUnnamed(block, *this) ? nextAnonymousCellName() : makeV7Name(block.name(), NameSide::V7);
  return name->second;
}

KyString MsV7Database::nextAnonymousCellName() {
  for (;;) {
    const KyString name = KyString().format(L"_U$%d", ++m_state->anonymousCells);
    if (namesOf(MsV7NameKind::V7Cell).usedNames.try_emplace(toLowerCase(name)).second) return name;
  }
}

bool MsV7Database::isAnonymousCellName(const KyString& name) {
  return name.startsWith(L"_U$") && name.length() > 3 &&
         name.view().find_first_not_of(L"0123456789", 3) == std::wstring_view::npos;
}

KyString MsV7Database::makeFurtherCellName(const KyDbBlockTableRecord& block, int& lastNumber) {
  if (isUnnamed(block, *this)) return nextAnonymousCellName();
  const KyString& first = cellNameOf(block);
  const KyString stem = first.left(stemOfFurtherName(first.view()).value_or(first.length()));
  for (;;) {
    const KyString name = stem + KyString().format(L"$%d", ++lastNumber);
    if (namesOf(MsV7NameKind::V7Cell).usedNames.try_emplace(toLowerCase(name)).second) return name;
  }
}
