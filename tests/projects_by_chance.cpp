// Plays random projects of plans that attach each other, and prints for each that goes wrong what it shows.
#include <cstdio>
#include <cstdlib>
#include <string>

#include "platform/host/runtime/rx.h"
#include "tests/support/chance/project_play.h"
#include "tests/support/test_folder.h"

int main(int count, char** texts) {
  // The comma drops the result of fputs and returns 2, which keeps wrong arguments apart from 1
  // for failed projects.
  if (count < 4 || (std::string(texts[1]) != "--v7" && std::string(texts[1]) != "--v8"))
    return std::fputs(
               "projects_by_chance --v7|--v8 FIRST COUNT [--calls]    plays COUNT projects from that number on\n",
               stderr),
           2;
  // The end is exclusive: 100 and 5 play 100 to 104.
  const std::uint64_t first = std::stoull(texts[2]), end = first + std::stoull(texts[3]);
  int failed = 0;
  for (std::uint64_t seed = first; seed < end; ++seed) {
    // A new folder for each project, so none meets the files of another.
    const TestFolder folder;
    ProjectPlay project(seed, std::string(texts[1]) == "--v8", folder.linuxPath());
    const std::string wrong = project.play();
    if (!wrong.empty()) std::printf("%s %llu: %s\n", texts[1], static_cast<unsigned long long>(seed), wrong.c_str());
    if (count > 4) std::fputs(project.calls().c_str(), stdout);
    // Flushed each time, so that earlier results are out if a later project crashes.
    std::fflush(stdout);
    failed += !wrong.empty();
  }
  return failed == 0 ? 0 : 1;
}
