/*
 * Reduces the entities of model space to their straight lines, by exploding whatever is not a
 * line, and finds a line among them within a tolerance.
 */
#include "tests/support/picture.h"

#include <algorithm>

#include "platform/host/database/db_database.h"

namespace {

// Lines end the recursion. What cannot be exploded adds nothing and is no error. The parts die
// with each call, but the list keeps only points.
void addLines(const KyDbEntity& entity, std::vector<ShownLine>& lines) {
  if (const KyDbLine* line = KyDbLine::cast(&entity)) {
    lines.push_back({line->startPoint(), line->endPoint()});
    return;
  }
  std::vector<std::unique_ptr<KyDbObject>> parts;
  if (failed(entity.explode(parts))) return;
  for (const auto& part : parts) addLines(static_cast<const KyDbEntity&>(*part), lines);
}

}  // namespace

std::vector<ShownLine> shownLines(const KyDbDatabase& drawing) {
  std::vector<ShownLine> lines;
  for (const KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(drawing.modelSpaceId())->entityIds()) {
    if (const auto* entity = kydbPeek<KyDbEntity>(id)) addLines(*entity, lines);
  }
  return lines;
}

// A line matches in either direction. Distances must be below the tolerance, so a tolerance of 0
// matches nothing.
bool shows(const std::vector<ShownLine>& lines, const KyGePoint3d& start, const KyGePoint3d& end, double tolerance) {
  return std::any_of(lines.begin(), lines.end(), [&](const ShownLine& line) {
    return (line.start.distanceTo(start) < tolerance && line.end.distanceTo(end) < tolerance) ||
           (line.start.distanceTo(end) < tolerance && line.end.distanceTo(start) < tolerance);
  });
}
