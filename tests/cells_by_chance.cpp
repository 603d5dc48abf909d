// Imports random designs of symbols, and prints for each in which cells show something else than their components do
// alone the seed and the differences.
#include <cstdio>
#include <cstdlib>

#include "tests/support/chance/symbols.h"
#include "tests/support/test_folder.h"

int main(int count, char** texts) {
  if (count < 3) {
    std::fputs("cells_by_chance SEED COUNT [FOLDER]   COUNT designs of both versions; the last one stays in FOLDER\n",
               stderr);
    return 2;
  }
  const TestFolder own;
  const std::filesystem::path folder = count > 3 ? std::filesystem::absolute(texts[3]) : own.linuxPath();
  const std::uint64_t first = std::strtoull(texts[1], nullptr, 10), end = first + std::strtoull(texts[2], nullptr, 10);
  int different = 0;
  for (std::uint64_t seed = first; seed < end; ++seed) {
    for (const bool isV8 : {false, true}) {
      const std::vector<Difference> found = findDifferencesOfCells(seed, isV8, folder);
      different += !found.empty();
      for (const auto& [what, at, times] : found)
        std::printf("%llu v%d: %s at %.2f %.2f, %d times\n", static_cast<unsigned long long>(seed), isV8 ? 8 : 7,
                    what.c_str(), at.x, at.y, times);
      std::fflush(stdout);
    }
  }
  return different > 0;
}
