// Designs of symbols by chance, as other programs write them: cells and groups, nested, turned, mirrored and scaled.
#pragma once

#include <filesystem>
#include <vector>

#include "tests/support/chance/plan_trip.h"

// Imports one, and its components once more without their cells; both have to show the same. What differs lies in the
// folder: cells.dgn and alone.dgn, with their drawings.
std::vector<Difference> findDifferencesOfCells(std::uint64_t seed, bool isV8, const std::filesystem::path& folder);
