// Names that cross between the design file and the drawing: legal on the side that gets them, and unique there.
#include "core/session/drawing_symbols.h"
#include "core/session/losses.h"
#include "core/values/name_rules.h"
#include "platform/host/database/db_database.h"
#include "platform/system/code_pages.h"
#include "v7/annotation/tag_set.h"
#include "v7/file/database.h"

namespace {

constexpr const wchar_t* kV7Characters = L"ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789$._";
// As above with a blank added, so that view names keep their spaces. Neither list has small
// letters, which is why callers upper-case first: otherwise these would count as characters to
// replace.
constexpr const wchar_t* kV7ViewCharacters = L"ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789$._ ";

// Six characters, as two words of the file hold them. The name is upper-cased before.
MsNameRules shortV7Rules(const wchar_t* allowed, std::uint32_t maxLength = 6) {
  MsNameRules rules;
  rules.maxLength = maxLength;
  rules.trim = true;
  rules.useAllowedSet = true;
  rules.allowedChars = allowed;
  // The replacement must itself be in the allowed set, as it is in both lists.
  rules.replacement = L"_";
  return rules;
}

// Limits the length and leaves the other rules at their defaults. Callers that need letters of the
// code page convert the name before.
MsNameRules plainRules(std::uint32_t maxLength) {
  MsNameRules rules;
  rules.maxLength = maxLength;
  return rules;
}

// A V7 file makes no groups, and keeps the names of applications apart.
std::optional<MsV7NameKind> kindOf(HostSymbol symbol) {
  // There is no default case, so that a compiler can warn when a new symbol is not handled.
  // Without a kind, collectDwgSymbolNames reserves nothing for the symbol.
  switch (symbol) {
    case HostSymbol::TextStyle:
      return MsV7NameKind::HostTextStyle;
    case HostSymbol::DimStyle:
      return MsV7NameKind::HostDimStyle;
    case HostSymbol::Layer:
      return MsV7NameKind::HostLayer;
    case HostSymbol::Linetype:
      return MsV7NameKind::HostLinetype;
    case HostSymbol::MLineStyle:
      return MsV7NameKind::HostMLineStyle;
    case HostSymbol::Block:
      return MsV7NameKind::HostBlock;
    case HostSymbol::AttributeTag:
      return MsV7NameKind::HostAttributeTag;
    case HostSymbol::View:
      return MsV7NameKind::HostView;
    case HostSymbol::Ucs:
      return MsV7NameKind::HostUcs;
    case HostSymbol::Group:
    case HostSymbol::RegApp:
      break;
  }
  return std::nullopt;
}

}  // namespace

// One registry for each kind: names are unique within their kind, and the same name may occur in
// two. The method is const, yet callers change the registry through the reference, since it lies
// behind m_state.
MsNameRegistry& MsV7Database::namesOf(MsV7NameKind kind) const {
  return m_state->names[static_cast<std::size_t>(kind)];
}

// On the host side the name is made unique among blocks, including those that
// collectDwgSymbolNames reserved.
KyString MsV7Database::makeV7Name(const KyString& name, NameSide side) {
  static const MsNameRules toHost = numberedApart(hostNameRules()),
                           toV7 = shortV7Rules(kV7Characters, kCellNameLetters),
                           furtherToV7 = shortV7Rules(kV7Characters, kLongestCellName);
  if (side == NameSide::Host) return makeUniqueName(name, toHost, namesOf(MsV7NameKind::HostBlock));
  // The name as given, before upper-casing, decides which length applies. Both lengths use the
  // same registry, so a short cell name can't coincide with a longer one.
  return makeUniqueName(toUpperCase(name), isFurtherCellName(name.view()) ? furtherToV7 : toV7,
                        namesOf(MsV7NameKind::V7Cell));
}

// The host side allows 256 characters, the file six.
KyString MsV7Database::makeViewName(const KyString& name, NameSide side) {
  static const MsNameRules toHost = hostNameRules(256), toV7 = shortV7Rules(kV7ViewCharacters);
  return side == NameSide::V7 ? makeUniqueName(toUpperCase(name), toV7, namesOf(MsV7NameKind::V7View))
                              : makeUniqueName(name, toHost, namesOf(MsV7NameKind::HostView));
}

KyString MsV7Database::makeUcsName(const KyString& name, NameSide side) {
  // The set for the file has no blank here, unlike that for views: "My ucs" is upper-cased to "MY
  // UCS" and then becomes "MY_UCS", if that is still free.
  static const MsNameRules toHost = hostNameRules(2040), toV7 = shortV7Rules(kV7Characters);
  return side == NameSide::V7 ? makeUniqueName(toUpperCase(name), toV7, namesOf(MsV7NameKind::V7Ucs))
                              : makeUniqueName(name, toHost, namesOf(MsV7NameKind::HostUcs));
}

// The end of a long name is what tells it from others.
const KyString& MsV7Database::tagNameOf(const KyString& attributeTag) {
  // Counts bytes, not characters, since one letter can take more than one byte in the code page.
  const auto fits = [](const KyString& name, std::size_t bytes) { return wideToBytes(name).size() <= bytes; };
  // The entry starts out as the tag itself. A later call with the same tag returns the first
  // answer, so that all uses of a tag agree and a change is recorded once.
  const auto [name, isNew] = m_state->tagNames.try_emplace(attributeTag, attributeTag);
  if (!isNew) return name->second;
  const KyString letters = toCodePageLetters(attributeTag);
  if (letters == attributeTag && fits(letters, kLongestTagName)) return name->second;
  // This takes characters, but the limit is in bytes. The loop below therefore drops letters from
  // the front until the rest fits, and stays one byte under the longest name.
  KyString end = letters.right(kLongestTagName - 1);
  while (!fits(end, kLongestTagName - 1)) end = end.mid(1);
  name->second = makeUniqueName(end, plainRules(kLongestTagName), namesOf(MsV7NameKind::V7Tag));
  recordChangedName(MsLoss::ChangedName, attributeTag, name->second);
  return name->second;
}

KyString MsV7Database::makeLayerName(const KyString& name, NameSide side) {
  static const MsNameRules toHost = hostNameRules(255), toV7 = plainRules(16);
  // Letters are converted before the name is made unique, since two different names can become
  // equal by the conversion.
  if (side == NameSide::V7) return makeUniqueName(toCodePageLetters(name), toV7, namesOf(MsV7NameKind::V7Level));
  const KyString layer = makeUniqueName(name, toHost, namesOf(MsV7NameKind::HostLayer));
  // Reached for the host side only; names for the file have returned above.
  recordAdaptedName(name, layer, toHost);
  return layer;
}

KyString MsV7Database::makeTextStyleName(const KyString& name, NameSide side) {  // V7 files have no such styles
  static const MsNameRules toHost = hostNameRules(255);
  // The empty name for the file is returned without touching a registry.
  return side == NameSide::V7 ? KyString() : makeUniqueName(name, toHost, namesOf(MsV7NameKind::HostTextStyle));
}

KyString MsV7Database::makeMLineStyleName(const KyString& name, NameSide side) {  // a V7 file has one, without a name
  static const MsNameRules toHost = hostShortNameRules();
  return side == NameSide::V7 ? KyString() : makeUniqueName(name, toHost, namesOf(MsV7NameKind::HostMLineStyle));
}

// Linetypes may share a style, so that a name which the file can hold stays as it is.
KyString MsV7Database::makeLineStyleName(const KyString& name) {
  static const MsNameRules toV7 = plainRules(255);
  const KyString letters = toCodePageLetters(name);
  if (letters == name) return name;
  // A changed name does have to be unique: two linetypes that differ only in letters the code page
  // lacks would otherwise end up with one style.
  const KyString made = makeUniqueName(letters, toV7, namesOf(MsV7NameKind::V7LineStyle));
  recordChangedName(MsLoss::ChangedName, name, made);
  return made;
}

KyString MsV7Database::makeXrefBlockName(const KyString& name) {
  static const MsNameRules toHost = hostNameRules(255);
  // Kept apart from HostBlock, so these names are compared with each other and not with those of
  // ordinary blocks.
  return makeUniqueName(name, toHost, namesOf(MsV7NameKind::HostXrefBlock));
}

// At most 21 characters, in the case that the caller gives.
KyString MsV7Database::makeReferenceName(const KyString& name) {
  static const MsNameRules toV7 = plainRules(21);
  return makeUniqueName(name, toV7, namesOf(MsV7NameKind::V7Reference));
}

// Has to run before names for the host are made, since they avoid only what is in the registries
// by then.
Status MsV7Database::collectDwgSymbolNames(KyDbDatabase& drawing) {
  const Status status = visitDrawingSymbols(drawing, [this](HostSymbol symbol, const KyString& name, KyDbObjectId id) {
    if (symbol == HostSymbol::RegApp) {
      addRegAppName(name);
    } else if (isDefaultSymbol(symbol, name)) {
      // Default symbols are not reserved, so their names remain free for what is imported. Of the
      // text style and the layer the id is kept.
      if (symbol == HostSymbol::TextStyle) m_state->standardTextStyle = id;
      if (symbol == HostSymbol::Layer) m_state->layerZero = id;
    } else if (const std::optional<MsV7NameKind> kind = kindOf(symbol)) {
      // Groups have no kind and are passed over here.
      namesOf(*kind).reserve(name);
    }
  });
  // Set only after a complete visit. Names reserved before a failure stay reserved.
  if (succeeded(status)) m_state->dimStyle = drawing.dimstyle();
  return status;
}
