// The levels that the layers of a drawing become. They choose among 63 in these steps, in each by the order of their
// names:
//   1. the level that the known design has by the layer's name
//   2. the level whose number is the layer's name
//   3. layer 0: level 63, if it is new
//   4. if more layers are in use than levels, one that is hidden, for other hidden ones to share: as in step 6, or any
//      that is left
//   5. the level of its place among the names, if it is new
//   6. any level: new ones first, then one that the known design draws on and no layer has now, as after a change of
//      name, then those of empty layers, which one that shared a level before leaves alone
//   7. a level to share, with layers that are as visible if there are any: its former one, that of a namesake from a
//      bound reference, or the next one
// New levels are those that the known design doesn't name, since others may hide the ones that it does. Where there are
// more layers than levels, the empty ones choose last, and take only new levels or that of step 1.
#include <algorithm>
#include <bitset>

#include "common/drawing/symbol_tables.h"
#include "core/session/drawing_symbols.h"
#include "core/values/name_rules.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
#include "v7/file/database.h"
#include "v7/file/known_design.h"

namespace {

constexpr std::uint32_t kLevels = 63;

// One level that is wanted, by a layer or by several that the user maps to it.
struct LevelWish {
  KyString name;
  const MsV7KnownDesign::Level* known;  // the level of that name; null without one
  std::uint32_t usual;                  // its number, or what the place among the layers gives
  bool isShown = false;
  bool isUsed = false;
  std::uint32_t number = 0;
  bool isShared = false;
  KyString ownName = toLowerCase(stripBoundXrefPrefix(name));

  bool hasKnownNumber() const { return known && !known->isShared() && known->number == number && !isShared; }
};

// The number that a name says, as imports name levels without one. 0: none.
std::uint32_t numberOfLevelName(const KyString& name) {
  for (std::uint32_t number = 1; number <= kLevels; ++number)
    if (name == std::to_wstring(number)) return number;
  return 0;
}

class LevelChoice {
 public:
  LevelChoice(std::vector<LevelWish>& wishes, const MsV7KnownDesign& known) : m_wishes(wishes), m_known(known) {
    for (const LevelWish& wish : wishes)
      if (wish.known) m_ofLayers.set(wish.known->number);
  }

  void run() {
    for (const bool isUsed : {true, false}) {
      each(isUsed, &LevelChoice::keepKnown);
      each(isUsed, &LevelChoice::takeNumbered);
      each(isUsed, &LevelChoice::takeLastForLayer0);
      if (isUsed) takeOneForHidden();
      each(isUsed, &LevelChoice::takeUsual);
      each(isUsed, &LevelChoice::takeAny);
    }
    each(true, &LevelChoice::takeLeft);  // those that shared a level before
    for (LevelWish& wish : m_wishes)
      if (!wish.number) share(wish);
  }

 private:
  void each(bool isUsed, void (LevelChoice::*choose)(LevelWish&)) {
    for (LevelWish& wish : m_wishes)
      if (wish.isUsed == isUsed) (this->*choose)(wish);
  }

  void keepKnown(LevelWish& wish) {
    if (wish.known && !wish.known->isShared()) take(wish, wish.known->number);
  }
  void takeNumbered(LevelWish& wish) {
    const std::uint32_t number = numberOfLevelName(wish.name);
    if (wish.isUsed || isNew(number)) take(wish, number);
  }
  void takeLastForLayer0(LevelWish& wish) {
    if (wish.name == L"0") takeUsual(wish);
  }
  void takeOneForHidden() {
    const auto isHidden = [](const LevelWish& wish) { return wish.isUsed && !wish.isShown; };
    const auto hidden = std::ranges::find_if(m_wishes, isHidden);
    if (hidden != m_wishes.end() && std::ranges::count_if(m_wishes, &LevelWish::isUsed) > kLevels) {
      takeAny(*hidden);
      takeLeft(*hidden);
    }
  }
  void takeUsual(LevelWish& wish) {
    if (isNew(wish.usual)) take(wish, wish.usual);
  }
  void takeAny(LevelWish& wish) {
    for (std::uint32_t number = 1; number <= kLevels; ++number)
      if (isNew(number)) take(wish, number);
    if (!wish.isUsed || (wish.known && wish.known->isShared())) return;
    for (std::uint32_t number = 1; number <= kLevels; ++number)
      if (m_known.getLevels()[number].isDrawnOn && !m_ofLayers[number]) take(wish, number);
    for (const LevelWish& other : m_wishes)
      if (!other.isUsed && other.known) take(wish, other.known->number);
    takeLeft(wish);
  }
  void takeLeft(LevelWish& wish) {
    for (std::uint32_t number = 1; number <= kLevels; ++number) take(wish, number);
  }
  void share(LevelWish& wish) {
    wish.number = findShared(wish);
    wish.isShared = true;
    if (wish.isShown && wish.isUsed) m_shown.set(wish.number);
    addNamesake(wish);
  }
  std::uint32_t findShared(const LevelWish& wish) const {
    const auto isAlike = [&](std::uint32_t number) { return m_shown[number] == wish.isShown; };
    if (wish.known && isAlike(wish.usual)) return wish.usual;
    const auto namesake = m_namesakes[wish.isShown].find(wish.ownName);
    if (namesake != m_namesakes[wish.isShown].end() && isAlike(namesake->second)) return namesake->second;
    for (std::uint32_t i = 0; i < kLevels; ++i)
      if (const std::uint32_t number = (wish.usual - 1 + i) % kLevels + 1; isAlike(number)) return number;
    return wish.usual;
  }

  bool isNew(std::uint32_t number) const { return !m_known.namesLevel(number); }
  void take(LevelWish& wish, std::uint32_t number) {
    if (wish.number || m_taken[number]) return;
    wish.number = number;
    m_taken.set(number);
    m_shown.set(number, wish.isShown);
    addNamesake(wish);
  }
  void addNamesake(const LevelWish& wish) {
    if (wish.isUsed) m_namesakes[m_shown[wish.number]].try_emplace(wish.ownName, wish.number);
  }

  std::vector<LevelWish>& m_wishes;
  const MsV7KnownDesign& m_known;
  std::bitset<kLevels + 1> m_ofLayers;  // levels that the known design has by the layers' names
  std::bitset<kLevels + 1> m_taken{1};  // there is no level 0
  std::bitset<kLevels + 1> m_shown;
  std::array<std::unordered_map<KyString, std::uint32_t>, 2> m_namesakes;  // levels of hidden layers, and of others
};

struct OwnLayer {
  KyString name;
  bool isShown = true;
  KyDbObjectId id{};
  bool isUsed = true;  // of more layers than there are levels: something lies on it
  std::size_t wish = 0;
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

std::vector<LevelWish> findWishes(std::vector<OwnLayer>& layers, const MsNameMap& userMap,
                                  const MsV7KnownDesign& known) {
  std::vector<LevelWish> wishes;
  std::unordered_map<KyString, std::size_t> wishOfTarget;
  for (OwnLayer& layer : layers) {
    const KyString* target = userTarget(userMap, layer.name);
    const std::size_t next = wishes.size();
    layer.wish = target ? wishOfTarget.try_emplace(toLowerCase(*target), next).first->second : next;
    if (layer.wish == next) {
      const KyString& name = target ? *target : layer.name;
      const MsV7KnownDesign::Level* level = known.findLevel(name);
      const std::uint32_t place = layer.name == L"0" ? kLevels : static_cast<std::uint32_t>(next) % kLevels + 1;
      wishes.push_back({name, level, level ? level->number : place});
    }
    wishes[layer.wish].isShown |= layer.isShown;
    wishes[layer.wish].isUsed |= layer.isUsed;
  }
  return wishes;
}

MsNameRules shortLevelNameRules() {
  MsNameRules rules;
  rules.maxLength = 16;
  rules.numberFormat = L"_%d";
  return rules;
}

}  // namespace

std::vector<MsLevelOfLayer> MsV7Database::findLevelsOfLayers(KyDbDatabase* drawing, const NameMap& userMap,
                                                             MsNameRegistry& levelNames,
                                                             const MsV7KnownDesign* knownDesign) {
  if (!drawing) return {};
  const MsV7KnownDesign none, &known = knownDesign ? *knownDesign : none;
  std::vector<OwnLayer> layers = ownLayers(*drawing);
  std::vector<LevelWish> wishes = findWishes(layers, userMap, known);
  LevelChoice(wishes, known).run();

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
  for (const OwnLayer& layer : layers) {
    const LevelWish& wish = wishes[layer.wish];
    const bool isKnown = wish.hasKnownNumber() || wish.number == numberOfLevelName(wish.name);
    result.push_back({layer.name, nameOfLevel[wish.number], wish.number, wish.isShared, layer.isUsed, isKnown,
                      wholeNames[wish.number]});
  }
  return result;
}
