// Plans of offices by chance, through design files and back: what was shown is shown afterwards, or its loss is told.
// When one fails, the program `plans_by_chance` finds the fewest ingredients that bring the difference.
#include "tests/support/chance/plan_trip.h"
#include "tests/support/host_fixture.h"
#include "tests/support/images.h"

namespace {

class PlansByChance : public HostFixture, public testing::WithParamInterface<std::tuple<bool, std::uint64_t>> {
 protected:
  PlansByChance() { loadImageModule(); }
};

}  // namespace

TEST_P(PlansByChance, ShowTheSame) {
  const auto [isV8, seed] = GetParam();
  PlanTrip trip(isV8, folder() + "/plan");
  for (const auto& [what, at, count] : trip.differences(seed, OfficePlan::allSwitches(isV8)))
    ADD_FAILURE() << what << " at " << at.x << " " << at.y << ", " << count << " times";
}

INSTANTIATE_TEST_SUITE_P(Versions, PlansByChance,
                         testing::Combine(testing::Bool(), testing::Range<std::uint64_t>(3, 8)), [](const auto& info) {
                           return std::string(std::get<0>(info.param) ? "v8" : "v7") + "Seed" +
                                  std::to_string(std::get<1>(info.param));
                         });
