// How wide a line is drawn where it starts and where it ends.
#pragma once

#include <cmath>

#include "core/values/tolerance.h"

struct MsWidths {  // drawing units
  double start = 0.0;
  double end = 0.0;

  bool isVisible() const { return std::abs(start) > kTiny || std::abs(end) > kTiny; }
  // Of one among so many segments, when the width changes in even steps.
  MsWidths step(std::size_t segment, std::size_t segments) const {
    const auto at = [&](std::size_t vertex) {
      return start + (end - start) * static_cast<double>(vertex) / static_cast<double>(segments);
    };
    return {at(segment), at(segment + 1)};
  }
};
