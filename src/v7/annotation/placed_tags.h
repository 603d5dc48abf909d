// Finds attributes and their definitions again by tag and place, however many of one tag stand in a block.
#pragma once

#include <limits>
#include <map>
#include <optional>
#include <unordered_map>
#include <utility>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

template <class Thing>
class MsV7PlacedTags {
 public:
  void add(const KyString& tag, const KyGePoint3d& place, Thing thing = {}) {
    m_things[tag].emplace(alongLine(place), std::pair(place, std::move(thing)));
  }
  bool hasWithin(double distance, const KyString& tag, const KyGePoint3d& place) {
    Things& things = m_things[tag];
    const auto nearest = findNearest(things, place);
    return nearest != things.end() && nearest->second.first.distanceTo(place) <= distance;
  }
  std::optional<Thing> takeNearest(const KyString& tag, const KyGePoint3d& place) {
    Things& things = m_things[tag];
    const auto nearest = findNearest(things, place);
    if (nearest == things.end()) return std::nullopt;
    Thing thing = std::move(nearest->second.second);
    things.erase(nearest);
    return thing;
  }

 private:
  using Things = std::multimap<double, std::pair<KyGePoint3d, Thing>>;

  // They are sorted along a line that no row of rooms follows. Two of them are as far apart as there, or farther.
  static double alongLine(const KyGePoint3d& place) { return 0.8 * place.x + 0.53 * place.y + 0.28 * place.z; }

  static typename Things::iterator findNearest(Things& things, const KyGePoint3d& place) {
    const double middle = alongLine(place);
    auto after = things.lower_bound(middle), before = after, nearest = things.end();
    double least = std::numeric_limits<double>::infinity();
    const auto compare = [&](typename Things::iterator one) {
      const double distance = one->second.first.distanceTo(place);
      if (distance < least) nearest = one, least = distance;
    };
    for (; after != things.end() && after->first - middle < least; ++after) compare(after);
    while (before != things.begin() && middle - std::prev(before)->first < least) compare(--before);
    return nearest;
  }

  std::unordered_map<KyString, Things> m_things;
};
