/*
 * Gives the host objects of a block the drawing order that the design's update sequence asks for.
 * Objects are collected with the place of the element they came from, and apply() sorts them once
 * all are in. A sort table is made only when a reference or an element with fill linkages has
 * turned up.
 */
#include "v7/file/draw_order.h"

#include <limits>

#include "platform/host/db_dictionary.h"
#include "v7/file/database.h"
#include "v7/file/graphic_element.h"

namespace {

constexpr std::int32_t kBottom = std::numeric_limits<std::int32_t>::min();
constexpr std::int32_t kTop = std::numeric_limits<std::int32_t>::max();

bool isReference(const MsV7Element& element) {
  return (element.getType() == v7::type::kSettings && element.getLevel() == 9) ||
         (element.getType() == v7::type::kApplication && element.getLevel() == 5);
}

}  // namespace

MsV7DrawOrder::Place MsV7DrawOrder::placeOf(const MsV7Element& element) {
  const MsV7UpdateSequence* sequence = m_file.getUpdateSequence();
  std::uint32_t number = 0;  // stands for the file's own elements
  if (isReference(element)) {
    (void)element.getReferenceNumber(number);  // a reference has one
    // Only the low byte is looked up in the sequence: 0x0103 counts as reference 3.
    number &= 0xFF;
    m_isFileOrder = false;
  } else if (const MsV7GrElement* graphic = MsV7GrElement::cast(&element); graphic && graphic->hasFillLinkages()) {
    m_isFileOrder = false;
  }
  return {static_cast<std::int32_t>(sequence ? sequence->indexOf(number) : number)};
}

void MsV7DrawOrder::add(const MsV7Element& element, const KyDbObjectIdArray& ids) {
  if (ids.isEmpty()) return;
  const Place place = placeOf(element);
  for (KyDbObjectId id : ids) m_entries.push_back({id, place});
}

void MsV7DrawOrder::apply(KyDbBlockTableRecord& block) {
  if (m_isFileOrder || m_entries.size() < 2) return;
  // The sort has to be stable: objects of equal place keep the order in which they were added.
  std::ranges::stable_sort(m_entries, {}, &Entry::place);
  KyDbObjectIdArray ids;
  for (const Entry& entry : m_entries) ids.append(entry.id);
  KyDbSortentsTable* table = nullptr;
  if (failed(block.getSortentsTable(table, OpenMode::Write, true))) return;  // the order of the file stays
  (void)KyDbOpened<KyDbSortentsTable>(table)->setRelativeDrawOrder(ids);
}
