// How long the import of a V7 design takes, and how much memory design and drawing need together. Neither should grow
// for one element with their number.
//
//   bench_import [lines ...]      default 100000 1000000
#include <sys/resource.h>

#include <chrono>
#include <cstdio>
#include <fstream>

#include "api/dgnio.h"
#include "bench/measure.h"
#include "platform/host/db_database.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "v7/file/database.h"
#include "v7/geometry/line.h"

namespace {

// Writes a V7 design of 2D lines to a temporary file, then loads and converts it through the same
// API calls that a host makes, and prints time and memory for each line. The clock is read around
// loading and again around conversion, so both are elapsed time, not processor time. Memory is the
// growth in resident pages, read while file, item and drawing are all still open; closing one
// earlier would change what the figure means.
double secondsSince(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

long residentBytes() {
  long pages = 0, resident = 0;
  // The first two numbers in statm are total and resident size, counted in pages; the product
  // below holds for pages of 4096 bytes.
  std::ifstream("/proc/self/statm") >> pages >> resident;
  return resident * 4096;
}

bool writeDesign(const KyString& path, int count) {
  MsV7Database design;
  auto header = std::make_unique<MsV7DgnFileHeader>();
  header->setMasterUnitName(L"m");
  header->setSubUnitName(L"mm");
  header->setSubUnitsPerMaster(1000);
  design.addElement(std::move(header));
  for (int i = 0; i < count; ++i) {
    auto line = std::make_unique<MsV7Line2D>();
    const double x = i % 1000 * 1100.0, y = i / 1000 * 700.0;
    line->setStartPoint({x, y});
    line->setEndPoint({x + 333.0, y + 250.0});
    line->setLevel(static_cast<std::uint8_t>(1 + i % 60));
    line->setColor(static_cast<std::uint8_t>(i % 255));
    // Comes after both points are set, since the range is worked out from them.
    line->computeRange();
    design.model().appendElement(std::move(line), MsV7Model::Ids::Keep);
  }
  return succeeded(design.writeFile(path));
}

bool measure(int count) {
  const KyString path = temporaryFile(temporaryFolder(), L"DGN");
  if (!writeDesign(path, count)) return false;
  const long before = residentBytes();
  auto start = std::chrono::steady_clock::now();
  const DgnFileHandle file = DGNLoadFile(path, KyString(), 0x80000000, 1);
  const double reading = secondsSince(start);
  start = std::chrono::steady_clock::now();
  KyDbDatabase drawing;
  const DgnItemHandle item = DGNGetItem(file, 0);
  const MsDgnImportOptions options;
  const Status status = DGNConvertItemEx(item, &options, &drawing);
  const double converting = secondsSince(start);
  const long used = residentBytes() - before;
  (void)DGNCloseItem(item);
  (void)DGNCloseFile(file);
  deleteFile(path);
  std::printf("%9d %9.2f %9.2f %12ld\n", count, reading * 1e6 / count, converting * 1e6 / count, used / count);
  return succeeded(status);
}

}  // namespace

int main(int argc, char** argv) {
  std::printf("    lines      read   convert       memory\n");
  std::printf("              microseconds           bytes a line\n");
  return measureEach(argc, argv, measure);
}
