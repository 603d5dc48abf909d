// Takes random plans of offices through design files and back, and prints for each difference the seed and the fewest
// switches that show it.
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>

#include "platform/host/runtime/rx.h"
#include "tests/support/chance/plan_trip.h"
#include "tests/support/images.h"
#include "tests/support/test_folder.h"

namespace {

const char* const kUsage = R"(plans_by_chance [--v7 | --v8]    takes plans of that version only, else of both
  --from SEED --count N            N plans from that seed on; 100 from 1
  --jobs N                         at a time; 1
  --without "SWITCH, SWITCH"       leaves these ingredients out
  --only "SWITCH, SWITCH"          takes these alone: a line that was printed is a command that shows it again
  --folder FOLDER                  keeps the last plan there, and what became of it: plan.dwg, 1/plan.dgn, 1/plan.dwg;
                                   for one job only
  --against PROGRAM                another build's dgnio: prints what shows otherwise than there; say it again with a
                                   line that was printed
)";

// Each entry of versions tells whether V8 is meant. When "only" is not empty, it is used alone and
// "without" has no effect.
struct Arguments {
  std::vector<bool> versions{false, true};
  std::uint64_t first = 1, count = 100;
  int jobs = 1;
  Switches only, without;
  std::string folder, against;
};

// Without a further separator, find gives npos, which is cut to the length of the list. "A, B"
// gives A, then B from position 3, and the start of 6 ends the loop. An empty list gives no names.
Switches split(const std::string& list) {
  Switches names;
  for (std::size_t start = 0; start < list.size();) {
    const std::size_t end = std::min(list.find(", ", start), list.size());
    names.insert(list.substr(start, end - start));
    start = end + 2;
  }
  return names;
}

// The inverse of split, so that a printed line can be given back to --only.
std::string join(const Switches& switches) {
  std::string list;
  for (const std::string& name : switches) list += (list.empty() ? "" : ", ") + name;
  return list;
}

bool parse(int count, char** texts, Arguments& all) {
  for (int i = 1; i < count; ++i) {
    const std::string name = texts[i];
    if (name == "--v7" || name == "--v8") {
      all.versions = {name == "--v8"};
      continue;
    }
    // All other options take a value; one that ends the line without it is refused.
    if (++i == count) return false;
    const std::string value = texts[i];
    if (name == "--from")
      all.first = std::stoull(value);
    else if (name == "--count")
      all.count = std::stoull(value);
    else if (name == "--jobs")
      all.jobs = std::stoi(value);
    else if (name == "--only")
      all.only = split(value);
    else if (name == "--without")
      all.without = split(value);
    else if (name == "--folder")
      all.folder = std::filesystem::absolute(value);
    else if (name == "--against")
      all.against = std::filesystem::absolute(value);
    else
      return false;
  }
  // Several jobs would write over each other's files in one kept folder.
  return all.jobs == 1 || all.folder.empty();
}

void report(std::uint64_t seed, bool isV8, const Switches& switches, const std::vector<Difference>& found,
            const std::string& notes) {
  // The first line is a set of arguments that repeats this one case.
  std::string text = "--" + std::string(isV8 ? "v8" : "v7") + " --from " + std::to_string(seed) +
                     " --count 1 --only \"" + join(switches) + "\"\n";
  constexpr std::size_t kShown = 4;
  for (std::size_t i = 0; i < std::min(found.size(), kShown); ++i) {
    char place[64];
    std::snprintf(place, sizeof place, " at %.2f %.2f, %d times\n", found[i].at.x, found[i].at.y, found[i].count);
    text += "    " + found[i].what + place;
  }
  if (!notes.empty()) text += "    told: " + notes;
  // Written in one call, so that the reports of several jobs are less likely to mix. The flush is
  // needed because the jobs end with _exit, which drops what is still buffered.
  std::fputs((text + "\n").c_str(), stdout);
  std::fflush(stdout);
}

// Each cause by itself: what is left of the plan without the things that showed the last one is tried again.
bool findCauses(PlanTrip& trip, std::uint64_t seed, bool isV8, Switches switches) {
  constexpr int kCauses = 3;
  for (int cause = 0; cause < kCauses; ++cause) {
    // An empty first round means that the plan came back the same. In a later round it only means
    // that no cause is left, and the earlier ones still count as a failure.
    if (trip.differences(seed, switches).empty()) return cause == 0;
    const Switches fewest = trip.reduce(seed, switches);
    // Takes the trip again with the fewest switches, so that differences and notes belong to the
    // plan that is printed.
    report(seed, isV8, fewest, trip.differences(seed, fewest), trip.notes());
    const auto isShown = [&](const std::string& name) { return fewest.contains(name) && OfficePlan::isThing(name); };
    // Only things are taken out, not the other switches. If the cause holds no thing, the next
    // round would find the same again, so the search ends.
    if (std::erase_if(switches, isShown) == 0) break;
  }
  return false;
}

// Takes the switches as they are given, without reducing them, so a printed line shows again just
// what it names.
bool tryOnly(PlanTrip& trip, std::uint64_t seed, bool isV8, const Switches& switches) {
  const std::vector<Difference> found = trip.differences(seed, switches);
  if (!found.empty()) report(seed, isV8, switches, found, trip.notes());
  return found.empty();
}

int tryPlans(const Arguments& arguments, int job) {
  const TestFolder own;
  const std::filesystem::path folder =
      arguments.folder.empty() ? (own.linuxPath() / "plan").string() : arguments.folder;
  int different = 0;
  // Jobs take turns through the seeds: of 7 plans and 3 jobs, job 1 takes numbers 1 and 4. No seed
  // is done twice.
  for (std::uint64_t i = static_cast<std::uint64_t>(job); i < arguments.count;
       i += static_cast<std::uint64_t>(arguments.jobs)) {
    for (const bool isV8 : arguments.versions) {
      Switches switches = OfficePlan::allSwitches(isV8);
      for (const std::string& name : arguments.without) switches.erase(name);
      const std::uint64_t seed = arguments.first + i;
      PlanTrip trip(isV8, folder, arguments.against);
      const bool isSame =
          arguments.only.empty() ? findCauses(trip, seed, isV8, switches) : tryOnly(trip, seed, isV8, arguments.only);
      if (!isSame) ++different;
    }
  }
  return different;
}

}  // namespace

int main(int count, char** texts) {
  Arguments arguments;
  if (!parse(count, texts, arguments)) return std::fputs(kUsage, stderr), 2;
  // Loaded before the fork, so that each job inherits it.
  loadImageModule();
  for (int job = 0; job < arguments.jobs; ++job) {
    // The child must not return into this loop, or it would start jobs of its own. The number of
    // differences becomes 0 or 1, as an exit status keeps only eight bits.
    if (::fork() == 0) ::_exit(tryPlans(arguments, job) == 0 ? 0 : 1);
  }
  bool isSame = true;
  // wait gives -1 when no child is left. A job that crashed also has a status other than zero and
  // so counts as a difference.
  for (int status; ::wait(&status) > 0;) isSame = isSame && status == 0;
  return isSame ? 0 : 1;
}
