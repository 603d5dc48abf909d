// Maps over the ids of elements and host objects, which come by the million and nearly always in a row.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/system/memory.h"

// Neighbouring ids share a page. An id that was never set has the value 0.
template <class Value>
class MsIdMap {
 public:
  Value get(std::uint64_t id) const {
    const auto page = m_pages.find(id / kPageSize);
    return page == m_pages.end() ? Value() : page->second[id % kPageSize];
  }
  Value& operator[](std::uint64_t id) { return m_pages[id / kPageSize][id % kPageSize]; }
  void erase(std::uint64_t id) {
    if (const auto page = m_pages.find(id / kPageSize); page != m_pages.end()) page->second[id % kPageSize] = Value();
  }

 private:
  static constexpr std::size_t kPageSize = 32;  // small, so that ids far apart cost little more than their elements
  using Page = std::array<Value, kPageSize>;
  std::unordered_map<std::uint64_t, Page, std::hash<std::uint64_t>, std::equal_to<>,
                     PoolAllocator<std::pair<const std::uint64_t, Page>>>
      m_pages;
};

// The partners of each id, ascending. Most ids have one, and only the others get a list. 0 is no partner.
class MsIdPairs {
 public:
  void add(std::uint64_t id, std::uint64_t partner) {
    if (partner == 0) return;
    std::uint64_t& lowest = m_lowest[id];
    if (lowest != 0 && (lowest != partner || m_several.contains(id))) {
      std::vector<std::uint64_t>& all = m_several.try_emplace(id, 1, lowest).first->second;
      if (const auto at = std::ranges::lower_bound(all, partner); at == all.end() || *at != partner) {
        all.insert(at, partner);
      }
      partner = all.front();
    }
    lowest = partner;
  }
  void erase(std::uint64_t id) {
    m_lowest.erase(id);
    if (!m_several.empty()) m_several.erase(id);
  }
  std::uint64_t lowest(std::uint64_t id) const { return m_lowest.get(id); }
  template <class Visit>
  void forEach(std::uint64_t id, Visit visit) const {
    if (const auto several = m_several.find(id); several != m_several.end()) {
      std::ranges::for_each(several->second, visit);
    } else if (const std::uint64_t only = lowest(id)) {
      visit(only);
    }
  }

 private:
  MsIdMap<std::uint64_t> m_lowest;
  std::unordered_map<std::uint64_t, std::vector<std::uint64_t>> m_several;
};
