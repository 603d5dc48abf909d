// Names that cross between the design file and the drawing: legal on the side that gets them, and unique there.
#include "common/drawing/import_frame.h"
#include "core/session/drawing_symbols.h"
#include "core/session/losses.h"
#include "core/values/name_rules.h"
#include "core/values/standard_linetypes.h"
#include "core/values/symbol_mapping.h"
#include "v8/file/dictionary.h"
#include "v8/file/model.h"
#include "v8/file/trans_state.h"
#include "v8/tables/level.h"
#include "v8/views/view_group.h"

namespace {

MsNameRules trimmed(std::uint32_t maxLength, const wchar_t* forbidden = L"") {
  return {.maxLength = maxLength, .charMap = makeCharMap(forbidden), .trim = true};
}

MsNameRules anyText(std::uint32_t maxLength) { return {.maxLength = maxLength, .allowEmpty = true}; }

using SidedRules = std::pair<MsNameRules, MsNameRules>;  // the drawing's, the design file's

// Entry by entry: from an initializer list that runs out of memory, GCC 12 destroys what was never made.
std::vector<SidedRules> makeRules() {
  constexpr const wchar_t* kNotInDgnNames = L"<>/\\\"?*|,=:&";
  std::vector<SidedRules> rules;
  rules.emplace_back(hostNameRules(), levelNameRules());                                             // layer
  rules.emplace_back(hostNameRules(), anyText(63));                                                  // line style
  rules.emplace_back(hostNameRules(), anyText(511));                                                 // text style
  rules.emplace_back(hostNameRules(), anyText(511));                                                 // dimension style
  rules.emplace_back(hostShortNameRules(), anyText(128));                                            // multiline style
  rules.emplace_back(hostNameRules(2040), trimmed(512, kNotInDgnNames));                             // layout
  rules.emplace_back(hostShortNameRules(), anyText(512));                                            // group
  rules.emplace_back(numberedApart(hostNameRules()), numberedApart(trimmed(511, kNotInDgnNames)));   // block
  rules.emplace_back(trimmed(255), MsNameRules{.maxLength = 32, .trim = true, .allowEmpty = true});  // tag
  rules.emplace_back(hostNameRules(256), trimmed(511));                                              // view
  rules.emplace_back(hostNameRules(2040), trimmed(511));              // coordinate system
  rules.emplace_back(hostNameRules(), MsNameRules{.maxLength = 95});  // reference
  return rules;
}

const MsNameRules& rulesOf(MsNameKind kind, NameSide side) {
  static const std::vector<SidedRules> rules = makeRules();
  const SidedRules& both = rules[static_cast<std::size_t>(kind)];
  return side == NameSide::Host ? both.first : both.second;
}

// The names of applications need none.
std::optional<MsNameKind> kindOf(HostSymbol symbol) {
  switch (symbol) {
    case HostSymbol::TextStyle:
      return MsNameKind::TextStyle;
    case HostSymbol::DimStyle:
      return MsNameKind::DimStyle;
    case HostSymbol::Layer:
      return MsNameKind::Layer;
    case HostSymbol::Linetype:
      return MsNameKind::LineStyle;
    case HostSymbol::MLineStyle:
      return MsNameKind::MLineStyle;
    case HostSymbol::Group:
      return MsNameKind::Group;
    case HostSymbol::Block:
      return MsNameKind::Block;
    case HostSymbol::AttributeTag:
      return MsNameKind::Tag;
    case HostSymbol::View:
      return MsNameKind::View;
    case HostSymbol::Ucs:
      return MsNameKind::Ucs;
    case HostSymbol::RegApp:
      break;
  }
  return std::nullopt;
}

KyString anonymousName(std::uint32_t number) { return KyString().format(L"Anonym%d", static_cast<int>(number)); }

// Those that a user knows by name. "*" begins the names that the host gives, and an import makes some for the blocks of
// references.
bool isUsersName(MsNameKind kind, NameSide side, const KyString& name) {
  using enum MsNameKind;
  const bool isKnown = kind != Tag && kind != Reference && (kind != Block || side == NameSide::Dgn);
  return isKnown && !name.isEmpty() && name.view().front() != L'*';
}

KyString limited(const KyString& text, NameSide side, std::size_t inDgn, std::size_t inHost) {
  return text.left(side == NameSide::Dgn ? inDgn : inHost);
}

}  // namespace

// A multiline style never gets the name of a line style, nor the other way round.
MsNameRegistry& MsDatabase::namesOf(MsNameKind kind, NameSide side) {
  if (kind == MsNameKind::MLineStyle) kind = MsNameKind::LineStyle;
  return m_state->names[static_cast<std::size_t>(side)][static_cast<std::size_t>(kind)];
}

KyString MsDatabase::legalize(MsNameKind kind, const KyString& name, NameSide side) {
  const KyString legal = makeUniqueName(name, rulesOf(kind, side), namesOf(kind, side));
  if (legal != name && isUsersName(kind, side, name)) recordAdaptedName(name, legal, rulesOf(kind, side));
  return legal;
}

KyString MsDatabase::nextAnonymousName(MsNameKind kind) {
  return anonymousName(m_state->anonymousCounts[static_cast<std::size_t>(kind)]++);
}

KyString MsDatabase::makeUniqueTextStyleName(const KyString& name) const {
  if (!name.isEmpty() && !hasDwgTextStyleName(name)) return name;
  // Names are never given back, so the search goes on where the last one for this name ended.
  for (std::uint32_t& number = m_state->textStyleNumbers.try_emplace(toLowerCase(name), 1).first->second;; ++number) {
    const KyString candidate = name.isEmpty() ? anonymousName(number) : name + KyString(std::to_wstring(number));
    if (!hasDwgTextStyleName(candidate)) return candidate;
  }
}

// What every drawing has stays free, so that a symbol of that name in the design file becomes it. In a drawing that is
// in use, the standard styles are the user's own like any other.
Status MsDatabase::collectDwgSymbolNames(KyDbDatabase& drawing) {
  const bool isInUse = fillsUsedDrawing(*this);
  return visitDrawingSymbols(drawing, [&](HostSymbol symbol, const KyString& name, KyDbObjectId id) {
    const std::optional<MsNameKind> kind = kindOf(symbol);
    const bool isUsersOwn = isInUse && symbol != HostSymbol::Layer;
    if (!kind || (!isUsersOwn && isDefaultSymbol(symbol, name))) return;
    namesOf(*kind, NameSide::Host).reserve(name);
    if (symbol == HostSymbol::TextStyle) setDwgTextStyleIdForName(name, id);
  });
}

MsDatabase::NameMap MsDatabase::buildImportLevelMapping(const NameMap& userMap, MsNameRegistry& layerNames) const {
  const MsViewGroup* views = m_activeModel ? getDictionary().findViewGroupForModel(m_activeModel->getIndex()) : nullptr;
  std::vector<KyString> levels;
  std::set<KyString> hidden;
  for (std::uint32_t i = 0; i < getLevelCount(); ++i) {
    const auto& level = static_cast<const MsLevel&>(*getLevel(i));
    levels.push_back(level.getLevelName());
    const bool isOffInViews = views && views->isLevelOffInAllViews(0, level.getLevelId()) == true;
    if (!level.isShown() || isOffInViews) hidden.insert(levels.back());
  }
  return buildImportLayerMapping(levels, userMap, layerNames, hidden);
}

MsDatabase::NameMap MsDatabase::buildImportLineStyleMapping(const NameMap& userMap,
                                                            MsNameRegistry& linetypeNames) const {
  std::vector<KyString> styles;
  for (const MsLineStyleNumber& style : getLineStyleNumbers()) styles.push_back(style.name);
  for (std::uint32_t number = 0; number < kStandardLineStyles; ++number) styles.emplace_back(std::to_wstring(number));
  return ::buildImportLineStyleMapping(m_path, styles, userMap, linetypeNames);
}

MsDatabase::NameMap MsDatabase::buildOwnImportLevelMapping(const NameMap& userMap) {
  return buildImportLevelMapping(userMap, namesOf(MsNameKind::Layer, NameSide::Host));
}

MsDatabase::NameMap MsDatabase::buildOwnImportLineStyleMapping(const NameMap& userMap) {
  return buildImportLineStyleMapping(userMap, namesOf(MsNameKind::LineStyle, NameSide::Host));
}

void MsDatabase::applyNameMapping(const NameMap& linetypeOfStyle, const NameMap& userMap) {
  m_state->mappedLinetypes.clear();
  for (const auto& [style, linetype] : linetypeOfStyle) {
    m_state->mappedLinetypes[toLowerCase(style)] = {linetype, userTarget(userMap, style) != nullptr};
  }
}

KyString MsDatabase::resolveDwgLinetypeName(const KyString& lineStyle, bool& isUsersChoice) {
  const auto mapped = m_state->mappedLinetypes.find(toLowerCase(lineStyle));
  const bool isMapped = mapped != m_state->mappedLinetypes.end() && !mapped->second.name.isEmpty();
  isUsersChoice = isMapped && mapped->second.isUsersChoice;
  return isMapped ? mapped->second.name : legalizeLineStyleName(lineStyle, NameSide::Host);
}

KyString limitNameLength(const KyString& text, NameSide side) { return limited(text, side, 511, 1024); }
KyString limitLevelDescription(const KyString& text, NameSide side) { return limited(text, side, 511, 1000); }
KyString limitLineStyleDescription(const KyString& text, NameSide side) { return limited(text, side, 127, 47); }
KyString limitGroupDescription(const KyString& text, NameSide side) { return limited(text, side, text.length(), 448); }
