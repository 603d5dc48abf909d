// What a version 7 design costs on its way into a drawing and back: processor time and memory for each element. Neither
// should grow with their number.
//
//   bench_v7road [elements ...]      default 100000 1000000
#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <cstdio>
#include <ctime>

#include "api/dgnio.h"
#include "bench/measure.h"
#include "platform/host/db_database.h"
#include "platform/host/services.h"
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
  return cell(header, "DOOR", at, {line(header, at, from(900, 0)), line(header, from(900, 0), from(900, 900)),
                                   line(header, from(900, 900), from(0, 900)), line(header, from(0, 900), at)});
}

// In a process of its own, so that the measured one begins with fresh memory as a host does.
KyString writeDesign(int count) {
  const KyString path = temporaryFile(temporaryFolder(), L"DGN");
  const pid_t writer = ::fork();
  if (writer == 0) {
    V7Design design;
    for (int i = 0; i < count; ++i) design.add(makeElement(i));
    design.save(path);
    ::_exit(0);
  }
  ::waitpid(writer, nullptr, 0);
  return path;
}

class Watch {
 public:
  double microseconds() {  // of this process since the last call
    const std::clock_t now = std::clock();
    return 1e6 * static_cast<double>(now - std::exchange(m_start, now)) / CLOCKS_PER_SEC;
  }

 private:
  std::clock_t m_start = std::clock();
};

bool measure(int count) {
  const KyString path = writeDesign(count), copy = temporaryFile(temporaryFolder(), L"DGN");
  const auto usedBefore = mallinfo2();

  Watch watch;
  const DgnFileHandle file = DGNLoadFile(path, KyString(), 0x80000000, 1);
  const double opening = watch.microseconds();
  KyDbDatabase drawing;
  const DgnItemHandle item = DGNGetItem(file, 0);
  const MsDgnImportOptions options;
  const Status imported = DGNConvertItemEx(item, &options, &drawing);
  const double importing = watch.microseconds();
  const auto used = mallinfo2();
  (void)DGNCloseItem(item);
  (void)DGNCloseFile(file);
  watch.microseconds();
  const Status exported = DGNExport(copy.c_str(), MsDgnExportOptions(), &drawing, nullptr, false);
  const double exporting = watch.microseconds();

  deleteFile(path);
  deleteFile(copy);
  const std::size_t memory = used.uordblks + used.hblkhd - usedBefore.uordblks - usedBefore.hblkhd;
  std::printf("%9d %9.2f %9.2f %9.2f %12zu\n", count, opening / count, importing / count, exporting / count,
              memory / static_cast<std::size_t>(count));
  if (failed(imported)) std::printf("the import failed with status %u\n", statusNumber(imported));
  if (failed(exported)) std::printf("the export failed with status %u\n", statusNumber(exported));
  return succeeded(imported) && succeeded(exported);
}

}  // namespace

int main(int argc, char** argv) {
  std::printf(" elements      open    import    export       memory\n");
  std::printf("                microseconds an element        bytes\n");
  const KyString settings = temporarySubfolder(L"bench");
  hostServices().setSystemVariable(L"DGNMAPPINGPATH", settings);
  setPrintToStandardError(false);  // the module announces companion modules that it works without
  kyrxEntryPoint(1, nullptr);
  const int result = measureEach(argc, argv, measure);
  deleteFolder(settings);
  return result;
}
