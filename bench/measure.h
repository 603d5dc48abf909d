// What the programs here share: they measure for some counts, which the command line may name.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <vector>

// Ends with the first count for which measure answers false.
inline int measureEach(int argc, char** argv, bool (*measure)(int count)) {
  std::vector<int> counts;
  for (int i = 1; i < argc; ++i) counts.push_back(std::max(std::atoi(argv[i]), 1));
  if (counts.empty()) counts = {100000, 1000000};
  return std::all_of(counts.begin(), counts.end(), measure) ? 0 : 1;
}
