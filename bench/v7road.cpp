// What a version 7 design costs on its way into a drawing and back: processor time and memory for each element. Neither
// should grow with their number. Each figure is the median of seven runs; the memory is that of opening and importing.
//
//   bench_v7road [elements ...]      default 100000 1000000
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <ctime>

#include "api/dgnio.h"
#include "bench/measure.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "tests/support/v7_design.h"

namespace {

using namespace v7words;

// Of 20 elements 8 are lines, 5 line strings of ten vertices, 2 each shapes, arcs and texts, and one a cell of 4 lines.
Words makeElement(int number) {
  const KyGePoint3d at{number % 1000 * 3000.0, number / 1000 * 2000.0, 0};
  auto from = [&](double x, double y) { return at + KyGeVector3d{x, y, 0}; };
  const Header header{.level = 1 + number % 60, .color = number % 250, .weight = number % 8, .style = number % 3};
  const int kind = number % 20;
  if (kind < 8) return line(header, at, from(2500, 1000));
  if (kind < 13) {
    std::vector<KyGePoint3d> points;
    for (int i = 0; i < 10; ++i) points.push_back(from(250 * i, i % 2 * 900));
    return lineString(header, points);
  }
  if (kind < 15) return shape(header, {at, from(2500, 0), from(2500, 1500), from(0, 1500)});
  if (kind < 17) return arc(header, at, 1200, 30, 200);
  if (kind < 19) return text(header, at, 400, "Room " + std::to_string(number % 10000));
  return cell(header, "DOOR", at,
              {line(header, at, from(900, 0)), line(header, from(900, 0), from(900, 900)),
               line(header, from(900, 900), from(0, 900)), line(header, from(0, 900), at)});
}

// Every step runs in a process of its own, so that it begins with fresh memory as a host does.
template <class Step>
bool runApart(Step step) {
  std::fflush(stdout);
  const pid_t child = ::fork();
  if (child == 0) ::_exit(step() ? 0 : 1);
  int status = 1;
  return child > 0 && ::waitpid(child, &status, 0) == child && status == 0;
}

bool writeDesign(const KyString& path, int count) {
  V7Design design;
  for (int i = 0; i < count; ++i) design.add(makeElement(i));
  design.save(path);
  return true;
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

bool travel(const KyString& path, const KyString& copy, Costs& costs) {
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
  const Status exported = DGNExport(copy.c_str(), MsDgnExportOptions(), &drawing, nullptr, false);
  costs[Exporting] = watch.microseconds();

  deleteFile(copy);
  if (failed(imported)) std::fprintf(stderr, "the import failed with status %u\n", statusNumber(imported));
  if (failed(exported)) std::fprintf(stderr, "the export failed with status %u\n", statusNumber(exported));
  return succeeded(imported) && succeeded(exported);
}

using Runs = std::array<Costs, 7>;

void printMedians(Runs& runs, int count) {
  std::printf("%9d", count);
  for (std::size_t column = 0; column < ColumnCount; ++column) {
    std::ranges::sort(runs, {}, [column](const Costs& costs) { return costs[column]; });
    std::printf(column == Memory ? " %12.0f\n" : " %9.2f", runs[runs.size() / 2][column] / count);
  }
}

bool measure(int count) {
  void* shared = ::mmap(nullptr, sizeof(Runs), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) return false;
  Runs& runs = *new (shared) Runs;
  const KyString path = temporaryFile(temporaryFolder(), L"DGN"), copy = path + L".dgn";
  bool isDone = runApart([&] { return writeDesign(path, count); });
  for (Costs& costs : runs) isDone = isDone && runApart([&] { return travel(path, copy, costs); });
  if (isDone) printMedians(runs, count);
  deleteFile(path);
  ::munmap(shared, sizeof(Runs));
  return isDone;
}

}  // namespace

int main(int argc, char** argv) {
  std::printf(" elements      open    import     close    export  peak memory\n");
  std::printf("                     microseconds an element             bytes\n");
  const KyString settings = temporarySubfolder(L"bench");
  hostServices().setSystemVariable(L"DGNMAPPINGPATH", settings);
  setPrintToStandardError(false);  // the module announces companion modules that it works without
  kyrxEntryPoint(1, nullptr);
  const int result = measureEach(argc, argv, measure);
  deleteFolder(settings);
  return result;
}
