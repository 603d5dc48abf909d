#include "util/zl_string.h"

#include <utility>

#include "platform/system/code_pages.h"
#include "util/wildcard.h"

namespace {

std::size_t toIndex(int position) { return static_cast<std::size_t>(std::max(position, 0)); }
int toPosition(std::size_t index) { return index == KyString::npos ? ZlString::kNotFound : static_cast<int>(index); }

}  // namespace

ZlString ZlString::mid(int start, int count) const { return m_text.mid(toIndex(start), toIndex(count)); }

void ZlString::assignIfFits(KyString text) {
  m_text = std::move(text);
  if (!fitsBuffer()) makeEmpty();
}

void ZlString::format(const wchar_t* pattern, ...) {
  std::va_list arguments;
  va_start(arguments, pattern);
  assignIfFits(KyString::vformat(pattern, arguments));
  va_end(arguments);
}

void ZlString::formatMessage(const ZlString& pattern, std::span<const KyString> arguments) {
  assignIfFits(::formatMessage(pattern.m_text, arguments));
}

void ZlString::expandEnvironment() {
  ZlString expanded = ::expandEnvironment(m_text);
  if (expanded.fitsBuffer()) *this = std::move(expanded);
}

int ZlString::find(const ZlString& what, int start) const {
  return toPosition(m_text.find(what.m_text, toIndex(start)));
}

int ZlString::reverseFind(const ZlString& what, int start) const {
  return start < 0 ? kNotFound : toPosition(m_text.view().rfind(what.m_text, toIndex(start)));
}

int ZlString::findFirstOf(const ZlString& set, int start) const {
  return toPosition(m_text.findAnyOf(set.m_text, toIndex(start)));
}

int ZlString::findFirstNotOf(const ZlString& set, int start) const {
  return toPosition(m_text.view().find_first_not_of(set.m_text, toIndex(start)));
}

int ZlString::findLastOf(const ZlString& set, int start) const {
  return start < 0 ? kNotFound : toPosition(m_text.view().find_last_of(set.m_text, toIndex(start)));
}

int ZlString::findLastNotOf(const ZlString& set, int start) const {
  return start < 0 ? kNotFound : toPosition(m_text.view().find_last_not_of(set.m_text, toIndex(start)));
}

bool ZlString::equals(const ZlString& other, LetterCase letterCase) const {
  return (letterCase == LetterCase::Ignore ? collateNoCase(other) : collate(other)) == 0;
}

bool ZlString::holdsAt(int position, const ZlString& what, LetterCase letterCase) const {
  return position >= 0 && what.equals(mid(position, what.length()), letterCase);
}

bool ZlString::startsWith(const ZlString& prefix, LetterCase letterCase) const {
  return holdsAt(0, prefix, letterCase);
}

bool ZlString::endsWith(const ZlString& suffix, LetterCase letterCase) const {
  return holdsAt(length() - suffix.length(), suffix, letterCase);
}

bool ZlString::matchesAny(const ZlString& patterns, LetterCase letterCase) const {
  int start = 0;
  for (int at = 0; at < patterns.length(); ++at) {
    if (patterns[at] == kWildcardEscape) {
      ++at;
    } else if (patterns[at] == L',') {
      if (matchWildcard(*this, patterns.mid(start, at - start), letterCase)) return true;
      start = at + 1;
    }
  }
  return matchWildcard(*this, patterns.mid(start), letterCase);
}

void ZlString::replace(const ZlString& old, const ZlString& by, LetterCase letterCase, int count) {
  if (old.isEmpty()) return;
  KyString result;
  for (int at = 0, done = 0; at < length();) {
    if ((count <= 0 || done < count) && holdsAt(at, old, letterCase)) {
      result += by.m_text;
      at += old.length();
      ++done;
    } else {
      result += (*this)[at++];
    }
  }
  m_text = std::move(result);
}

ZlString ZlString::trimmed(const ZlString& what, LetterCase letterCase) const {
  return trimmedLeft(what, letterCase).trimmedRight(what, letterCase);
}

ZlString ZlString::trimmedLeft(const ZlString& what, LetterCase letterCase) const {
  int start = 0;
  while (!what.isEmpty() && holdsAt(start, what, letterCase)) start += what.length();
  return mid(start);
}

ZlString ZlString::trimmedRight(const ZlString& what, LetterCase letterCase) const {
  int end = length();
  while (!what.isEmpty() && holdsAt(end - what.length(), what, letterCase)) end -= what.length();
  return left(end);
}

ZlString ZlString::beforeFirstOf(const ZlString& set) const {
  const int end = findFirstOf(set);
  return end == kNotFound ? *this : left(end);
}

ZlString ZlString::splitFirst(const ZlString& separator) {
  const int end = find(separator);
  if (end == kNotFound) return std::exchange(*this, {});
  return std::exchange(*this, mid(end + separator.length())).left(end);
}
