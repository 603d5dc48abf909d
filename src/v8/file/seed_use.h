// What the elements that a new file keeps from its seed need of the seed's tables, to go on looking as they do.
#pragma once

#include <bitset>
#include <cstdint>
#include <unordered_set>

class DgnFile;

struct MsSeedUse {
  std::unordered_set<std::uint32_t> levels;  // without the default one, which every file has
  std::bitset<256> colors;                   // of the elements and of their levels
};
MsSeedUse findSeedUse(DgnFile& seed);
