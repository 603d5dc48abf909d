/*
 * Makes names legal, then unique within a registry. makeUniqueName cleans the name by its rules,
 * then takes it as it is or, if it is held already, puts a number behind it. What it gives out
 * enters usedNames in lower case, so later calls with the same registry step round it. Existing
 * symbols have to be reserved before new names are made, or one of theirs may be given out again.
 */
#include "core/values/names.h"

namespace {

KyString numberText(const MsNameRules& rules, std::uint32_t number) {
  KyString text;
  text.format(rules.numberFormat.c_str(), static_cast<int>(number));
  return text;
}

KyString numberBehind(const KyString& name, const MsNameRules& rules, std::uint32_t number) {
  // A name of digits alone has a stem of length 0, as npos + 1 wraps. With numbers kept apart,
  // PUMP1 gets "$1" and becomes PUMP1$1, while PUMP$1 has its mark and becomes PUMP$11.
  const std::size_t stem = name.view().find_last_not_of(L"0123456789") + 1;
  const bool needsMark = rules.keepsNumbersApart && !name.left(stem).endsWith(L"$");
  return (needsMark ? L"$" : L"") + numberText(rules, number);
}

// A name over the limit loses its head and becomes one character shorter than the limit.
void cutHead(KyString& name, std::size_t over, std::uint32_t maxLength) {
  if (name.length() > over) name = name.right(maxLength ? maxLength - 1 : 0);
}

KyString cleaned(const KyString& name, const MsNameRules& rules) {
  KyString result;
  for (const wchar_t character : name) {
    if (rules.useAllowedSet) {
      if (rules.allowedChars.view().find(character) != std::wstring_view::npos) {
        result += character;
      } else {
        result += rules.replacement.view();
      }
    } else if (const auto mapped = rules.charMap.find(character); mapped != rules.charMap.end()) {
      result += mapped->second.view();
    } else {
      result += character;
    }
  }
  // Measured after the replacements, as these can change the length; trimming comes last, because
  // the cut can leave a blank in front.
  cutHead(result, rules.maxLength, rules.maxLength);
  return rules.trim ? trimName(result) : result;
}

KyString numberEmptyName(const MsNameRules& rules, MsNameRegistry& registry) {
  KyString name = L"1";
  for (;;) {
    const auto [used, isNew] = registry.usedNames.try_emplace(name.toLower(), 0);
    if (isNew) return name;
    // The count belongs to the name just tried: with "1" and "2" reserved, the tries are "1", "1",
    // "2", "1", "3".
    name = numberText(rules, ++used->second);
  }
}

// Zeros that fill the gap behind a base that was shortened for its number: half of them, rounded up.
KyString padded(const KyString& number, std::size_t gap) { return KyString((gap + 1) / 2, L'0') + number; }

KyString numberTakenName(const KyString& base, const MsNameRules& rules, MsNameRegistry& registry) {
  const std::size_t limit = rules.maxLength;
  // Door, if taken, becomes Door1, then Door2. Where the number would pass the limit, the base
  // gives up its last letter, and the shorter base is itself tried before it gets a number.
  for (std::size_t baseLength = base.length();; --baseLength) {
    const KyString shortened = base.left(baseLength);
    const auto [holder, isNew] = registry.usedNames.try_emplace(shortened.toLower(), 0);
    if (isNew) return shortened;
    // A reference outlives the rehash that entering a candidate can cause; the iterator would not.
    std::uint32_t& lastNumber = holder->second;
    for (;;) {
      KyString number = numberBehind(shortened, rules, ++lastNumber);
      const std::size_t length = baseLength + number.length();
      // Once nothing of the base is left, a free name counts for more than the limit.
      if (length > limit && baseLength > 0) break;
      if (base.length() == limit && length < limit) number = padded(number, limit - length);
      KyString candidate = shortened + number;
      // A candidate that fills the limit loses its first letter too: with limit 5, ABCD and 1 give
      // BCD1.
      if (baseLength > 0) cutHead(candidate, limit - 1, rules.maxLength);
      if (registry.usedNames.try_emplace(candidate.toLower(), 0).second) return candidate;
    }
  }
}

}  // namespace

void MsNameRegistry::reserve(const KyString& name) {
  const KyString key = name.toLower();
  sourceNames[key] = name;
  usedNames[key] = 0;
}

MsCharMap makeCharMap(std::wstring_view characters, const KyString& replacement) {
  MsCharMap map;
  for (const wchar_t character : characters) map.emplace(character, replacement);
  return map;
}

KyString makeUniqueName(const KyString& name, const MsNameRules& rules, MsNameRegistry& registry) {
  const KyString result = cleaned(name, rules);
  // The entry holds the cleaned form, without the number that may follow below.
  registry.sourceNames.try_emplace(name.toLower(), result);
  if (result.isEmpty() && !rules.allowEmpty) return numberEmptyName(rules, registry);
  return numberTakenName(result, rules, registry);
}

KyString trimName(const KyString& name) {
  const std::size_t first = name.view().find_first_not_of(L' ');
  if (first == std::wstring_view::npos) return KyString();
  return name.mid(first, name.view().find_last_not_of(L' ') - first + 1);
}

void removeCharacters(KyString& name, std::wstring_view characters) {
  std::wstring kept;
  for (const wchar_t character : name) {
    if (characters.find(character) == std::wstring_view::npos) kept += character;
  }
  name = std::move(kept);
}

// Nothing takes the place of what goes, so A/B and AB end up the same, and no registry is asked.
void cleanLayerName(KyString& name) { removeCharacters(name, L"<>/\\\":;?*|='"); }
void cleanBlockName(KyString& name) { removeCharacters(name, L",/<>?;\"|\\`*="); }
