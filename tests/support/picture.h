// What a drawing shows, whatever stands for it: the ends of all straight lines.
#pragma once

#include <vector>

#include "platform/host/geometry/ge.h"

class KyDbDatabase;

struct ShownLine {
  KyGePoint3d start, end;
};
std::vector<ShownLine> shownLines(const KyDbDatabase& drawing);  // of model space

bool shows(const std::vector<ShownLine>& lines, const KyGePoint3d& start, const KyGePoint3d& end,
           double tolerance = 1e-5);
