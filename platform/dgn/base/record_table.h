// The containers of the library: records in the order of adding that are found by id and by name, and values by the
// number of a property.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/dgn/base/record.h"
#include "platform/host/runtime/ky_string.h"

// A record has the members id and name, which don't change while it stands here. Of two with one id or one name the
// first is found.
template <class Record>
class DgnRecordTable {
 public:
  using Records = std::vector<std::shared_ptr<Record>>;

  const Records& all() const { return m_records; }
  std::size_t size() const { return m_records.size(); }
  Record* at(std::size_t index) const { return index < size() ? m_records[index].get() : nullptr; }
  Record* find(std::uint64_t id) const { return lookUp(m_byId, id); }
  Record* find(const KyString& name) const { return lookUp(m_byName, name); }

  Record& add(Record record) {
    m_records.push_back(std::make_shared<Record>(std::move(record)));
    index(*m_records.back());
    return *m_records.back();
  }
  bool remove(const Record* record) {
    const bool removed = std::erase_if(m_records, [&](const auto& entry) { return entry.get() == record; }) != 0;
    indexAll();
    return removed;
  }

  template <class Io>
  void fields(Io& io) {
    io(m_records);
    if (io.isLoading()) indexAll();
  }

 private:
  static Record* lookUp(const auto& map, const auto& key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : found->second;
  }
  void index(Record& record) {
    m_byId.emplace(static_cast<std::uint64_t>(record.id), &record);
    m_byName.emplace(record.name, &record);
  }
  void indexAll() {
    m_byId.clear();
    m_byName.clear();
    for (const auto& record : m_records) index(*record);
  }

  Records m_records;
  std::unordered_map<std::uint64_t, Record*> m_byId;
  std::unordered_map<KyString, Record*> m_byName;
};

// What is not set reads as Value(), and such a value takes no room.
template <class Value>
class DgnPropertyMap {
 public:
  Value get(std::uint32_t number) const {
    const std::size_t at = position(number);
    return holds(at, number) ? m_entries[at].value : Value();
  }
  void set(std::uint32_t number, Value value) {
    const std::size_t at = position(number);
    const auto place = m_entries.begin() + static_cast<std::ptrdiff_t>(at);
    if (value == Value()) {
      if (holds(at, number)) m_entries.erase(place);
    } else if (holds(at, number)) {
      place->value = std::move(value);
    } else {
      m_entries.insert(place, {number, std::move(value)});
    }
  }
  DGN_FIELDS(m_entries)

 private:
  struct Entry {
    std::uint32_t number = 0;
    Value value{};
    DGN_FIELDS(number, value)
  };
  std::size_t position(std::uint32_t number) const {
    std::size_t low = 0;
    for (std::size_t high = m_entries.size(); low < high;) {
      const std::size_t middle = (low + high) / 2;
      if (m_entries[middle].number < number) {
        low = middle + 1;
      } else {
        high = middle;
      }
    }
    return low;
  }
  bool holds(std::size_t at, std::uint32_t number) const {
    return at < m_entries.size() && m_entries[at].number == number;
  }

  std::vector<Entry> m_entries;  // by number
};
