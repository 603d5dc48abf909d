// Looking into maps.
#pragma once

#include <optional>

template <class Map>
std::optional<typename Map::mapped_type> findValue(const Map& map, const typename Map::key_type& key) {
  const auto found = map.find(key);
  return found == map.end() ? std::nullopt : std::optional(found->second);
}

// The value stays as it is when the key is missing.
template <class Map>
bool lookUp(const Map& map, const typename Map::key_type& key, typename Map::mapped_type& value) {
  const auto found = map.find(key);
  if (found == map.end()) return false;
  value = found->second;
  return true;
}
