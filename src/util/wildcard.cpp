#include "util/wildcard.h"

#include <optional>
#include <vector>

namespace {

// One place of a pattern: which characters it takes, and how many of them.
struct Step {
  enum class Count : std::uint8_t { One, OneOrMore, Any };
  std::function<bool(wchar_t)> takes;
  Count count = Count::One;
};

bool isDigit(wchar_t character) { return character >= L'0' && character <= L'9'; }
bool isAnything(wchar_t) { return true; }

class PatternReader {
 public:
  PatternReader(std::wstring_view pattern, LetterCase letterCase) : m_rest(pattern), m_letterCase(letterCase) {}

  bool isAtEnd() const { return m_rest.empty(); }

  bool take(wchar_t sign) {
    if (!m_rest.starts_with(sign)) return false;
    m_rest.remove_prefix(1);
    return true;
  }

  Step takeStep() {
    if (take(L'*')) return {isAnything, Step::Count::Any};
    if (take(L'?')) return {isAnything};
    if (take(L'#')) return {isDigit};
    if (take(L'@')) return {isAlphabetic};
    if (take(L'.')) return {[](wchar_t c) { return !isDigit(c) && !isAlphabetic(c); }};
    if (take(L' ')) return {[](wchar_t c) { return c == L' '; }, Step::Count::OneOrMore};
    if (std::optional<Step> step = takeClass()) return *step;
    const wchar_t literal = takeLiteral();
    return oneOf({{literal, literal}}, false);
  }

 private:
  using Ranges = std::vector<std::pair<wchar_t, wchar_t>>;

  wchar_t takeLiteral() {
    if (m_rest.size() > 1) take(kWildcardEscape);
    const wchar_t literal = m_rest.front();
    m_rest.remove_prefix(1);
    return literal;
  }

  // A bracket that is never closed stands for itself, and so does a "-" at either end of a class.
  std::optional<Step> takeClass() {
    const std::wstring_view start = m_rest;
    if (!take(L'[')) return std::nullopt;
    const bool isNegated = take(L'~');
    Ranges ranges;
    while (!isAtEnd()) {
      if (take(L']')) return oneOf(std::move(ranges), isNegated);
      const wchar_t low = takeLiteral();
      const bool isRange = m_rest.size() > 1 && m_rest[1] != L']' && take(L'-');
      ranges.emplace_back(low, isRange ? takeLiteral() : low);
    }
    m_rest = start;
    return std::nullopt;
  }

  Step oneOf(Ranges ranges, bool isNegated) const {
    return {[ranges = std::move(ranges), isNegated, ignoresCase = m_letterCase == LetterCase::Ignore](wchar_t c) {
      const auto holds = [&](const auto& range) {
        const auto [low, high] = range;
        return (low <= c && c <= high) ||
               (ignoresCase && foldCase(low) <= foldCase(c) && foldCase(c) <= foldCase(high));
      };
      return std::ranges::any_of(ranges, holds) != isNegated;
    }};
  }

  std::wstring_view m_rest;
  LetterCase m_letterCase;
};

}  // namespace

// Follows all ways through the text at once: trying them in turn takes ages for a pattern with many stars.
bool matchWildcard(const ZlString& text, const ZlString& pattern, LetterCase letterCase) {
  PatternReader reader(pattern.text(), letterCase);
  const bool isNegated = reader.take(L'~');
  const KyString& characters = text.text();
  std::vector<bool> reached(characters.length() + 1);  // whether the steps so far can take that many characters
  reached[0] = true;
  while (!reader.isAtEnd()) {
    const Step step = reader.takeStep();
    std::vector<bool> next = step.count == Step::Count::Any ? reached : std::vector<bool>(reached.size());
    for (std::size_t i = 0; i < characters.length(); ++i) {
      const bool mayTake = reached[i] || (step.count != Step::Count::One && next[i]);
      if (mayTake && step.takes(characters[i])) next[i + 1] = true;
    }
    reached = std::move(next);
  }
  return reached.back() != isNegated;
}
