// Hatch patterns and the host's pattern files.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"
#include "platform/system/files.h"

struct MsHatchPatternLine {
  double angle = 0.0;  // degrees
  double baseX = 0.0;
  double baseY = 0.0;
  double offsetX = 0.0;        // along the line
  double offsetY = 0.0;        // to the next line
  std::vector<double> dashes;  // negative for gaps
};

struct MsHatchPattern {
  KyString name;
  std::vector<MsHatchPatternLine> lines;
};

using MsHatchPatterns = std::vector<MsHatchPattern>;

// Fills an empty list from the host's pattern file; without one it stays empty.
void loadPatFile(MsHatchPatterns& patterns);
void parsePatFile(std::span<const std::uint8_t> bytes, MsHatchPatterns& patterns);  // appends

// The pattern files that a conversion has met, so that it looks at each of them once.
class MsPatternFiles {
 public:
  [[nodiscard]] Status write(MsHatchPattern& pattern);

 private:
  [[nodiscard]] Status findOrCreate(MsHatchPattern& pattern, const KyString& base, const KyString& lines);

  std::optional<FolderFiles> m_files;
  std::unordered_map<KyString, KyString> m_names;   // of the file, by the pattern's name and its lines
  std::unordered_map<KyString, int> m_nextNumbers;  // behind a name, to be looked at
};

// Writes the pattern as a file of its own beside the host's. When its name stands for another pattern there, it gets a
// number.
[[nodiscard]] Status writePatFile(MsHatchPattern& pattern);

// The step is what nobody could tell from nothing.
KyString formatPatNumber(double value, bool leadingComma = true, double step = 1e-12);
bool isSamePatternLine(const MsHatchPatternLine& a, const MsHatchPatternLine& b);
