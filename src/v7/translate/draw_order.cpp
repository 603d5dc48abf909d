/*
 * Collects the objects made from the elements and puts them into the drawing order of the design.
 * Each add appends ids to one shared list and starts a new run when the place changes; a run
 * stores only its start in that list. applyDrawOrder therefore belongs after the last add, when
 * the ends of all runs are known.
 */
#include "v7/translate/draw_order.h"

#include <algorithm>
#include <limits>

#include "common/drawing/entity_order.h"
#include "v7/annotation/raster.h"
#include "v7/element/application.h"
#include "v7/file/database.h"
#include "v7/reference/reference.h"

namespace {

constexpr std::int32_t kBottom = std::numeric_limits<std::int32_t>::min();
constexpr std::int32_t kTop = std::numeric_limits<std::int32_t>::max();

bool isRasterApplication(const MsV7Element& element) {
  return element.getType() == v7::type::kApplication && element.getLevel() == v7::application::kInfo &&
         static_cast<const MsV7ApplicationInfo&>(element).isRasterApplication();
}

}  // namespace

MsV7DrawOrder::Place MsV7DrawOrder::placeOf(const MsV7Element& element) {
  const MsV7UpdateSequence* sequence = m_file.getUpdateSequence();
  auto positionOf = [sequence](std::uint32_t number) {
    // Without an update sequence the number itself is the position, so the file's own elements, at
    // 0, come before its references.
    return static_cast<std::int32_t>(sequence ? sequence->indexOf(number) : number);
  };
  if (isRasterApplication(element)) return {kBottom};
  if (element.getType() == v7::type::kRasterReference) {
    const bool isBelow = !sequence || sequence->getFlag();
    // Attachments lie just above the raster applications or on top of everything, and their order
    // byte ranks them among themselves.
    return {isBelow ? kBottom + 1 : kTop, static_cast<const MsV7RasterRefAttachment&>(element).getOrderByte()};
  }
  if (!v7::isReference(element)) return {positionOf(0)};  // the file's own elements
  std::uint32_t number = 0;
  (void)element.getReferenceNumber(number);  // a reference has one
  return {positionOf(number & 0xFF)};
}

void MsV7DrawOrder::add(const MsV7Element& element, const KyDbObjectIdArray& ids) {
  if (ids.isEmpty()) return;
  const Place place = placeOf(element);
  if (m_runs.empty() || m_runs.back().place != place) m_runs.push_back({place, m_ids.length()});
  for (KyDbObjectId id : ids) m_ids.append(id);
}

void MsV7DrawOrder::applyDrawOrder(KyDbBlockTableRecord& block) {
  // When the runs already ascend, the list is in order as it stands.
  if (std::ranges::is_sorted(m_runs, {}, &Run::place)) return setDrawOrder(block, m_ids);
  std::vector<std::pair<Run, int>> runs;  // with the place behind each
  // A run ends where the next begins. Places 1, 1, 0 with one id each give runs from 0 to 2 and
  // from 2 to 3.
  for (std::size_t i = 0; i < m_runs.size(); ++i)
    runs.emplace_back(m_runs[i], i + 1 < m_runs.size() ? m_runs[i + 1].first : m_ids.length());
  // The sort must be stable, so that runs of the same place keep the order in which they were
  // added.
  std::ranges::stable_sort(runs, {}, [](const auto& run) { return run.first.place; });
  KyDbObjectIdArray ids;
  for (const auto& [run, end] : runs)
    for (int i = run.first; i < end; ++i) ids.append(m_ids[i]);
  setDrawOrder(block, ids);
}
