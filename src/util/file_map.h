// What is recorded for files, found again under any path that names the same file.
#pragma once

#include <algorithm>
#include <deque>
#include <initializer_list>
#include <map>
#include <optional>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "platform/host/runtime/ky_string.h"

// Files by number, in the order of adding. The disk is asked about those that have the name of the one looked for, and
// once more for one that is reached under another name.
class FileIndex {
 public:
  std::size_t add(const KyString& path);  // the number that the file has already, or the next one
  std::optional<std::size_t> find(const KyString& path) const;
  void remove(std::size_t number) noexcept;  // the numbers of the others stay
  void clear() noexcept;

 private:
  using Identity = std::tuple<std::uint64_t, std::uint64_t, std::uint64_t, std::int64_t>;
  static std::optional<Identity> identityOf(const KyString& path);

  std::vector<KyString> m_paths;
  std::unordered_map<KyString, std::vector<std::size_t>> m_byName;  // lower case, without the folder
  std::map<Identity, std::size_t> m_byIdentity;                     // as it was when the file was added
};

class FileSet {
 public:
  FileSet(std::initializer_list<KyString> paths = {}) {
    for (const KyString& path : paths) add(path);
  }
  void add(const KyString& path) {
    if (!path.isEmpty()) m_files.add(path);
  }
  bool contains(const KyString& path) const { return m_files.find(path).has_value(); }

 private:
  FileIndex m_files;
};

template <class Value>
class FileMap {
 public:
  Value* find(const KyString& path) {
    const std::optional<std::size_t> number = m_files.find(path);
    return number ? &m_values[*number] : nullptr;
  }
  const Value* find(const KyString& path) const { return const_cast<FileMap*>(this)->find(path); }
  Value& operator[](const KyString& path) {
    const std::size_t number = m_files.add(path);
    if (number == m_values.size()) m_values.emplace_back();
    return m_values[number];
  }
  // Both without taking memory, for who cleans up.
  void removeValue(const Value& value) noexcept {
    const auto found = std::ranges::find(m_values, value);
    if (found == m_values.end()) return;
    m_files.remove(static_cast<std::size_t>(found - m_values.begin()));
    *found = {};
  }
  void clear() noexcept {
    m_files.clear();
    m_values.clear();
  }

 private:
  FileIndex m_files;
  std::deque<Value> m_values;  // which stay where they are
};
