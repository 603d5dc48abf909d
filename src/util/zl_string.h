// The text type of the file-identity utilities. Positions are signed, and -1 answers a search that finds nothing.
#pragma once

#include <span>

#include "platform/host/runtime/ky_string.h"

enum class LetterCase : std::uint8_t { Exact, Ignore };

class ZlString {
 public:
  static constexpr int kNotFound = -1;
  static constexpr int kBufferLength = 1024;  // of the buffers that the system fills, with the closing 0

  ZlString() = default;
  ZlString(const wchar_t* text) : m_text(text) {}  // null counts as empty
  ZlString(KyString text) : m_text(std::move(text)) {}

  const KyString& text() const { return m_text; }
  const wchar_t* c_str() const { return m_text.c_str(); }
  std::string toAnsi() const { return m_text.toAnsi(); }
  wchar_t operator[](int index) const { return m_text[static_cast<std::size_t>(index)]; }
  int length() const { return static_cast<int>(m_text.length()); }
  bool isEmpty() const { return m_text.isEmpty(); }
  bool fitsBuffer() const { return length() < kBufferLength; }

  ZlString mid(int start, int count = INT32_MAX) const;  // a start below 0 counts as 0
  ZlString left(int count) const { return mid(0, count); }
  ZlString right(int count) const { return mid(length() - count); }

  void makeLower() { m_text = m_text.toLower(); }
  void makeEmpty() { m_text.clear(); }
  void append(const ZlString& other) { m_text += other.m_text; }
  friend ZlString operator+(const ZlString& a, const ZlString& b) { return a.m_text + b.m_text; }

  // Both leave the text empty when the result does not fit the buffer.
  void format(const wchar_t* pattern, ...);  // as KyString::format
  void formatMessage(const ZlString& pattern, std::span<const KyString> arguments);
  void expandEnvironment();  // unchanged when the result does not fit the buffer

  int find(const ZlString& what, int start = 0) const;
  int reverseFind(const ZlString& what, int start = INT32_MAX) const;
  int findFirstOf(const ZlString& set, int start = 0) const;
  int findFirstNotOf(const ZlString& set, int start = 0) const;
  int findLastOf(const ZlString& set, int start = INT32_MAX) const;
  int findLastNotOf(const ZlString& set, int start = INT32_MAX) const;
  bool contains(const ZlString& what) const { return find(what) != kNotFound; }

  // The system collates by code units, so that collating and comparing agree.
  int compare(const ZlString& other) const { return m_text.compare(other.m_text); }
  int compareNoCase(const ZlString& other) const { return m_text.compareNoCase(other.m_text); }
  int collate(const ZlString& other) const { return compare(other); }
  int collateNoCase(const ZlString& other) const { return compareNoCase(other); }
  bool equals(const ZlString& other, LetterCase letterCase) const;
  bool operator==(const ZlString&) const = default;
  bool startsWith(const ZlString& prefix, LetterCase letterCase = LetterCase::Exact) const;
  bool endsWith(const ZlString& suffix, LetterCase letterCase = LetterCase::Exact) const;
  // The patterns of wildcard.h, with commas between them.
  bool matchesAny(const ZlString& patterns, LetterCase letterCase = LetterCase::Exact) const;

  // At most count occurrences; all of them for a count of 0 or less.
  void replace(const ZlString& old, const ZlString& by, LetterCase letterCase = LetterCase::Exact, int count = 0);

  // Without repetitions of a text at its ends.
  ZlString trimmed(const ZlString& what, LetterCase letterCase = LetterCase::Exact) const;
  ZlString trimmedLeft(const ZlString& what, LetterCase letterCase = LetterCase::Exact) const;
  ZlString trimmedRight(const ZlString& what, LetterCase letterCase = LetterCase::Exact) const;

  // The whole text when it has no character of the set.
  ZlString afterLastOf(const ZlString& set) const { return mid(findLastOf(set) + 1); }
  ZlString beforeFirstOf(const ZlString& set) const;
  // Answers the text before the separator and keeps what follows it; without one, answers all and keeps nothing.
  ZlString splitFirst(const ZlString& separator);

 private:
  bool holdsAt(int position, const ZlString& what, LetterCase letterCase) const;
  void assignIfFits(KyString text);

  KyString m_text;
};
