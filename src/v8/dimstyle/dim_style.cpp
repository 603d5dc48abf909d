/*
 * Keeps a file's dimension styles in a table and carries them from and to a DGN file. Both
 * directions need the table bound to a database first and stop at the first failure, leaving what
 * was done until then. Each notes which entry belongs to a DGN element id, which is what
 * findByElementId searches.
 */
#include "v8/dimstyle/dim_style.h"

#include "platform/dgn/tables/dimension_style.h"

MsDimStyle::MsDimStyle() : MsTableEntry(dgntype::kTableEntry, dgntable::kDimStyles) { setComponent(true); }

MsDimStyle* MsDimStyles::addEntry(std::unique_ptr<MsDimStyle> style) {
  if (MsDimStyle* present = findByName(style->getName())) return present;
  // With 1 and 2 taken, the search moves on to 3. The number counts as taken only once take has
  // accepted the style.
  if (style->styleNumber == 0) {
    while (m_numbers.contains(m_lowestFreeNumber)) ++m_lowestFreeNumber;
    style->styleNumber = m_lowestFreeNumber;
  }
  MsDimStyle* added = take(std::move(style));
  if (added) m_numbers.insert(added->styleNumber);
  return added;
}

MsDimStyle* MsDimStyles::findByElementId(std::uint64_t dgnId) const {
  const auto found = m_styleOfDgnId.find(dgnId);
  return found == m_styleOfDgnId.end() ? nullptr : found->second;
}

Status MsDimStyles::loadFromFile(DgnFile& file) {
  if (!getDatabase()) return Status::InvalidInput;
  for (const auto& dgnStyle : DimStyleCollection(file)) {
    auto style = std::make_unique<MsDimStyle>();
    if (Status status = style->readFromDgn(*dgnStyle, *getDatabase()); failed(status)) return status;
    MsDimStyle* entry = addEntry(std::move(style));
    if (!entry) return Status::LinkageRefused;
    // Two DGN styles of one name both lead to the entry that came first.
    m_styleOfDgnId.try_emplace(dgnStyle->GetID(), entry);
  }
  if (const auto active = DimensionStyle::GetSettings(file)) m_activeStyleId = active->GetID();
  return Status::Ok;
}

Status MsDimStyles::saveToFile(DgnFile& file) {
  if (!getDatabase()) return Status::InvalidInput;
  for (const auto& [name, entry] : entriesByName()) {
    auto* style = static_cast<MsDimStyle*>(entry);
    if (Status status = style->writeToDgn(file, *getDatabase()); failed(status)) return status;
    m_styleOfDgnId[style->getDgnElementId()] = style;
  }
  return Status::Ok;
}
