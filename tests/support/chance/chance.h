// Numbers by chance that a seed repeats, on every machine.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <vector>

class Chance {
 public:
  explicit Chance(std::uint64_t seed) : m_seed(seed), m_state(seed) {}
  // Numbers of its own, whatever was taken from this one: what one branch is used for changes no other.
  Chance branch(std::string_view name) const {
    std::uint64_t seed = m_seed;
    for (const char letter : name) seed = Chance(seed ^ static_cast<unsigned char>(letter)).next();
    return Chance(seed);
  }

  double between(double low, double high) {
    return low + (high - low) * static_cast<double>(next() >> 11) / 9007199254740992.0;
  }
  int below(int count) { return static_cast<int>(next() % static_cast<std::uint64_t>(count)); }
  bool happens(double share) { return between(0, 1) < share; }
  template <class T>
  T pick(std::initializer_list<T> from) {
    return from.begin()[below(static_cast<int>(from.size()))];
  }
  template <class T>
  const T& pick(const std::vector<T>& from) {
    return from[static_cast<std::size_t>(below(static_cast<int>(from.size())))];
  }

 private:
  std::uint64_t next() {
    m_state += 0x9E3779B97F4A7C15u;
    std::uint64_t mixed = m_state;
    mixed = (mixed ^ (mixed >> 30)) * 0xBF58476D1CE4E5B9u;
    mixed = (mixed ^ (mixed >> 27)) * 0x94D049BB133111EBu;
    return mixed ^ (mixed >> 31);
  }
  std::uint64_t m_seed, m_state;
};
