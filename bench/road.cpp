// What a design costs on its way into a drawing and back: processor time and memory for each element. Neither should
// grow with their number. Each figure is the median of some runs; the memory is that of opening and importing.
//
//   bench_road [design ...] [elements ...]      default: all designs, each with its two counts
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <ctime>

#include "api/dgnio.h"
#include "bench/designs.h"
#include "data/support_files.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"

namespace {

// Every step runs in a process of its own, so that it begins with fresh memory as a host does.
template <class Step>
bool runApart(Step step) {
  std::fflush(stdout);
  const pid_t child = ::fork();
  if (child == 0) ::_exit(step() ? 0 : 1);
  int status = 1;
  return child > 0 && ::waitpid(child, &status, 0) == child && status == 0;
}

class Watch {
 public:
  double microseconds() {  // of this process since the last call, the system's work for it included
    const std::clock_t now = std::clock();
    return 1e6 * static_cast<double>(now - std::exchange(m_start, now)) / CLOCKS_PER_SEC;
  }

 private:
  std::clock_t m_start = std::clock();
};

double peakBytes() {  // the most that the process has held at any time
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return 1024.0 * static_cast<double>(usage.ru_maxrss);
}

enum Column { Opening, Importing, Closing, Exporting, Memory, ColumnCount };
using Costs = std::array<double, ColumnCount>;

// Imports leave the patterns that they make in the host's support folder, where the next run would find them.
class OwnSupportFolder {
 public:
  OwnSupportFolder() {
    writeSupportFiles(toLinuxPath(m_root + L"support"));
    hostServices().setRootFolders(m_root, m_root);
  }
  ~OwnSupportFolder() { deleteFolder(m_root); }

 private:
  KyString m_root = temporarySubfolder(L"bench");
};

bool travel(const KyString& path, bool isV8, Costs& costs) {
  const OwnSupportFolder support;
  const KyString folder = temporarySubfolder(L"bench"), copy = folder + L"copy.dgn";
  const double bytesBefore = peakBytes();
  Watch watch;
  const DgnFileHandle file = DGNLoadFile(path, KyString(), 0x80000000, 1);
  costs[Opening] = watch.microseconds();
  KyDbDatabase drawing;
  const DgnItemHandle item = DGNGetItem(file, 0);
  const MsDgnImportOptions options;
  const Status imported = DGNConvertItemEx(item, &options, &drawing);
  costs[Importing] = watch.microseconds();
  costs[Memory] = peakBytes() - bytesBefore;
  (void)DGNCloseItem(item);
  (void)DGNCloseFile(file);
  costs[Closing] = watch.microseconds();
  const Status exported = DGNExport(copy.c_str(), MsDgnExportOptions(), &drawing, nullptr, isV8);
  costs[Exporting] = watch.microseconds();

  deleteFolder(folder);
  if (failed(imported)) std::fprintf(stderr, "the import failed with status %u\n", statusNumber(imported));
  if (failed(exported)) std::fprintf(stderr, "the export failed with status %u\n", statusNumber(exported));
  return succeeded(imported) && succeeded(exported);
}

using Runs = std::array<Costs, 5>;

void printMedians(Runs& runs, const BenchDesign& design, int count) {
  std::printf("%-11s %9d", design.name.data(), count);
  for (std::size_t column = 0; column < ColumnCount; ++column) {
    std::ranges::sort(runs, {}, [column](const Costs& costs) { return costs[column]; });
    std::printf(column == Memory ? " %12.0f\n" : " %9.2f", runs[runs.size() / 2][column] / count);
  }
}

bool measure(const BenchDesign& design, int count) {
  void* shared = ::mmap(nullptr, sizeof(Runs), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) return false;
  Runs& runs = *new (shared) Runs;
  const KyString folder = temporarySubfolder(L"bench"), path = folder + L"design.dgn";
  bool isDone = runApart([&] { return design.write(path, count); });
  for (Costs& costs : runs) isDone = isDone && runApart([&] { return travel(path, design.returnsAsV8, costs); });
  if (isDone) printMedians(runs, design, count);
  deleteFolder(folder);
  ::munmap(shared, sizeof(Runs));
  return isDone;
}

bool measureNamed(std::span<char*> words) {
  std::vector<std::string_view> names;
  std::vector<int> counts;
  for (const char* word : words) std::atoi(word) > 0 ? counts.push_back(std::atoi(word)) : names.push_back(word);
  std::size_t measured = 0;
  for (const BenchDesign& design : benchDesigns()) {
    if (!names.empty() && !std::ranges::count(names, design.name)) continue;
    ++measured;
    for (const int count : counts.empty() ? std::vector{design.count, 10 * design.count} : counts) {
      if (!measure(design, count)) return false;
    }
  }
  if (measured < names.size()) std::fputs("there is no design of such a name\n", stderr);
  return measured >= names.size();
}

}  // namespace

int main(int argc, char** argv) {
  std::printf("design       elements      open    import     close    export  peak memory\n");
  std::printf("                                 microseconds an element             bytes\n");
  const KyString settings = temporarySubfolder(L"bench");
  hostServices().setSystemVariable(L"DGNMAPPINGPATH", settings);
  setPrintToStandardError(false);  // the module announces companion modules that it works without
  kyrxEntryPoint(1, nullptr);
  const bool isDone = measureNamed({argv + 1, argv + argc});
  deleteFolder(settings);
  return isDone ? 0 : 1;
}
