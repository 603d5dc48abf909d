// Symbols by chance, as other programs write them: in cells they show what they show alone. The program
// `cells_by_chance` tries as many as one likes.
#include "tests/support/chance/symbols.h"
#include "tests/support/host_fixture.h"

using CellsByChance = HostFixture;

TEST_F(CellsByChance, ShowWhatTheirComponentsDo) {
  for (const std::uint64_t seed : {1, 2, 8, 21, 22, 27}) {
    for (const bool isV8 : {false, true}) {
      for (const auto& [what, at, count] : findDifferencesOfCells(seed, isV8, folder()))
        ADD_FAILURE() << seed << (isV8 ? " v8: " : " v7: ") << what << " at " << at.x << " " << at.y;
    }
  }
}
