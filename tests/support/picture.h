// What a drawing shows, whatever blocks it stands in: the ends of all straight lines.
#pragma once

#include <vector>

#include "platform/host/ge.h"

class KyDbDatabase;

struct ShownLine {
  KyGePoint3d start, end;
};
std::vector<ShownLine> shownLines(const KyDbDatabase& drawing);  // of model space, references taken apart

bool shows(const std::vector<ShownLine>& lines, const KyGePoint3d& start, const KyGePoint3d& end);
