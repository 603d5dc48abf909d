// The lines that a hatch pattern is made of, and the files that patterns come from.
#pragma once

#include <unordered_map>

#include "platform/host/entities/hatch_loop.h"
#include "platform/system/files.h"

enum class HatchPatternType : int { UserDefined = 0, PreDefined = 1, Custom = 2 };

struct HatchPatternLine {  // a family of parallel lines
  double angle = 0.0;      // radians
  KyGePoint2d base;
  KyGeVector2d offset;         // to the next line: in a pattern file along and across the line, as drawn in the plane
  std::vector<double> dashes;  // positive ones draw, negative ones are gaps; none = unbroken
  void visitFields(KyDbFields& fields);
};

constexpr auto kHatchTooDense = static_cast<Status>(420);

struct HatchLine {
  KyGePoint2d start;
  KyGePoint2d end;
};

// The lines that fill the rings. Each loop counts once, however many rings it has; isFilled says from the number of
// loops around a place whether it is filled. False when they are more than a million.
[[nodiscard]] bool fillWithLines(const std::vector<HatchPatternLine>& pattern,
                                 const std::vector<std::vector<HatchRing>>& loops, bool (*isFilled)(int loopsAround),
                                 std::vector<HatchLine>& lines);

// The patterns that hatches have taken from files, so that thousands of equal hatches read theirs once.
struct KnownHatchPatterns {
  struct Pattern {
    KyString path;
    FileIdentity file;  // another one: it has been written anew
    std::vector<HatchPatternLine> lines;
  };
  std::unordered_map<KyString, Pattern> patterns;  // by the file's name and the pattern's
};

// FileNotFound, KeyNotFound. A custom pattern has a file of its own; a predefined one stands in the host's file for
// metric or other drawings.
Status loadHatchPattern(HatchPatternType type, const KyString& name, bool isMetric,
                        std::vector<HatchPatternLine>& lines);
