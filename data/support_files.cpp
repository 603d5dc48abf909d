/*
 * Writes definitions of linetypes and hatch patterns as text, once in inches and once in
 * millimetres. The tables hold lengths in inches, and each size multiplies them on the way out, so
 * one table serves both units. The folder is created before a file is opened, and a stream that
 * fails ends the run with an exception.
 */
#include "data/support_files.h"

#include <fstream>
#include <vector>

namespace {

struct Entry {
  const char* name;
  const char* description;
  std::vector<std::pair<const char*, std::vector<double>>> lines;  // what has no unit, then lengths in inches
};

struct Size {
  const char* ending;  // of the names
  double unitsPerInch;
};

void write(const std::filesystem::path& path, const std::vector<Entry>& entries, const std::vector<Size>& sizes) {
  std::ofstream file;
  // Set before open, so that a failed open throws just as a failed write does.
  file.exceptions(std::ios::failbit | std::ios::badbit);
  file.open(path, std::ios::binary);
  for (const Size& size : sizes) {
    for (const Entry& entry : entries) {
      file << '*' << entry.name << size.ending << ',' << entry.description << "\r\n";
      for (const auto& [head, lengths] : entry.lines) {
        file << head;
        // The head goes out as it stands and the lengths alone are scaled: at 25.4 units, 0.5
        // becomes 12.7 while the angle 45 stays 45.
        for (const double length : lengths) file << ',' << length * size.unitsPerInch;
        file << "\r\n";
      }
    }
  }
  // Closed here because the destructor of the stream would swallow the error of a last flush.
  file.close();
}

}  // namespace

void writeSupportFiles(const std::filesystem::path& folder) {
  const std::vector<Entry> linetypes{
      {"DASHED", "Dashes", {{"A", {0.5, -0.25}}}},
      {"HIDDEN", "Short dashes", {{"A", {0.25, -0.125}}}},
      {"CENTER", "Long and short dashes", {{"A", {1.25, -0.25, 0.25, -0.25}}}},
      {"DASHDOT", "Dashes and dots", {{"A", {0.5, -0.25, 0, -0.25}}}},
      {"PHANTOM", "Long dashes and two short ones", {{"A", {1.25, -0.25, 0.25, -0.25, 0.25, -0.25}}}},
      {"DOT", "Dots", {{"A", {0, -0.25}}}},
  };
  const std::vector<Entry> patterns{
      {"DIAGONAL", "Lines at 45 degrees", {{"45", {0, 0, 0, 0.125}}}},
      {"MASONRY", "Courses with staggered joints", {{"0", {0, 0, 0, 0.25}}, {"90", {0, 0, 0.25, 0.25, 0.25, -0.25}}}},
  };
  std::filesystem::create_directories(folder);
  for (const auto& [name, unit] : {std::pair<std::string, double>{"default", 1.0}, {"defaultiso", 25.4}}) {
    // Three sizes of each linetype share a file: the first dash of DASHED is 0.5 inches long, that
    // of DASHED2 0.25 and that of DASHEDX2 1.
    write(folder / (name + ".lin"), linetypes, {{"", unit}, {"2", unit / 2}, {"X2", unit * 2}});
    write(folder / (name + ".pat"), patterns, {{"", unit}});
  }
}
