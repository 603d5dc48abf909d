// How long the drawing database takes for lines: appending, saving, loading. The time for one line should not grow with
// their number.
//
//   bench_database [lines ...]      default 100000 1000000
#include <sys/resource.h>

#include <chrono>
#include <cstdio>

#include "bench/measure.h"
#include "platform/host/database/db_database.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"

namespace {

// Fills a database with short lines, saves it to a temporary file, frees it and reads the file
// into a second database, timing the steps in turn. measureEach calls measure for one count after
// another in the same process. Each reading of the stopwatch also restarts it, so a step added
// between two readings is charged to the later one.
class Watch {
 public:
  double seconds() {
    const auto now = std::chrono::steady_clock::now();
    return std::chrono::duration<double>(now - std::exchange(m_start, now)).count();
  }

 private:
  std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
};

void appendLines(KyDbDatabase& database, int count) {
  KyDbOpened<KyDbBlockTableRecord> model(database.modelSpaceId(), OpenMode::Write);
  for (int i = 0; i < count; ++i) {
    const double x = i % 1000 * 1.1, y = i / 1000 * 0.7;
    model->append(std::make_unique<KyDbLine>(KyGePoint3d{x, y, 0.0}, KyGePoint3d{x + 1.0 / 3.0, y + 0.25, 0.0}));
  }
}

bool measure(int count) {
  const KyString path = temporaryFile(temporaryFolder(), L"DGN");
  Watch watch;
  auto database = std::make_unique<KyDbDatabase>();
  appendLines(*database, count);
  const double appending = watch.seconds();
  const bool isSaved = succeeded(database->saveAs(path));
  const double saving = watch.seconds();
  database.reset();
  const double deleting = watch.seconds();
  KyDbDatabase again(KyDbDatabase::Contents::Empty);
  const bool isLoaded = succeeded(again.readDwgFile(path));
  const double loading = watch.seconds();
  deleteFile(path);

  // Linux gives the peak in kilobytes, for the whole life of the process, so a later count cannot
  // show less than an earlier one.
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  const auto micro = [count](double seconds) { return seconds * 1e6 / count; };
  std::printf("%9d %9.2f %9.2f %9.2f %9.2f %12ld\n", count, micro(appending), micro(saving), micro(deleting),
              micro(loading), usage.ru_maxrss / 1024);
  return isSaved && isLoaded;
}

}  // namespace

int main(int argc, char** argv) {
  std::printf("    lines    append      save    delete      load      peak MB\n");
  std::printf("              microseconds a line\n");
  return measureEach(argc, argv, measure);
}
