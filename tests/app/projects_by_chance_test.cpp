// Projects by chance that are delivered again and again. The program `projects_by_chance` plays any number of them.
#include "tests/support/chance/project_play.h"
#include "tests/support/host_fixture.h"

namespace {

class ProjectsByChance : public HostFixture, public testing::WithParamInterface<std::tuple<bool, std::uint64_t>> {};

}  // namespace

TEST_P(ProjectsByChance, ShowTheirPlansAndKeepWhatIsDrawn) {
  const auto [isV8, seed] = GetParam();
  ProjectPlay project(seed, isV8, folder());
  EXPECT_EQ(project.play(), "") << project.calls();
}

INSTANTIATE_TEST_SUITE_P(Versions, ProjectsByChance,
                         testing::Combine(testing::Bool(), testing::Values<std::uint64_t>(1, 2, 14, 22, 43)),
                         [](const auto& info) {
                           return std::string(std::get<0>(info.param) ? "v8" : "v7") + "Seed" +
                                  std::to_string(std::get<1>(info.param));
                         });
