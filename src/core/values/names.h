// Names that cross between design files and drawings: made legal and unique, cleaned, folded.
#pragma once

#include <cstdint>
#include <unordered_map>

#include "platform/host/runtime/ky_string.h"

// The names that one kind of symbol holds on one side. All keys are lower-cased.
struct MsNameRegistry {
  std::unordered_map<KyString, KyString> sourceNames;     // incoming name -> its cleaned form, the first one seen
  std::unordered_map<KyString, std::uint32_t> usedNames;  // name given out -> the last number tried behind it

  void reserve(const KyString& name);  // a symbol that is there already holds it
};

using MsCharMap = std::unordered_map<wchar_t, KyString>;

MsCharMap makeCharMap(std::wstring_view characters, const KyString& replacement = L" ");

struct MsNameRules {
  std::uint32_t maxLength = 255;
  MsCharMap charMap{};  // unused when allowedChars are given
  bool trim = false;
  bool allowEmpty = false;  // otherwise an empty name becomes "1", "2" ...
  bool useAllowedSet = false;
  KyString allowedChars{};  // with useAllowedSet every other character becomes the replacement
  KyString replacement{};
  KyString numberFormat = L"%d";
  bool keepsNumbersApart = false;  // a further PUMP becomes PUMP$1, as PUMP1 can be another's
};

// The name in a form that the receiving side accepts and that no symbol in the registry holds; it is entered there.
KyString makeUniqueName(const KyString& name, const MsNameRules& rules, MsNameRegistry& registry);

inline KyString toLowerCase(const KyString& name) { return name.toLower(); }
inline KyString toUpperCase(const KyString& name) { return name.toUpper(); }
KyString trimName(const KyString& name);  // blanks only

void removeCharacters(KyString& text, std::wstring_view characters);
void cleanLayerName(KyString& name);  // takes out the characters that a layer name cannot hold
void cleanBlockName(KyString& name);
