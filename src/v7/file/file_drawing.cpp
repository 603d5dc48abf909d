// What an export asks about the drawing: the levels and the looks of its layers, and the names of its blocks.
#include "common/dimensions/arrowheads.h"
#include "platform/host/database/db_database.h"
#include "v7/file/database.h"

bool MsV7Database::isFurtherCellName(std::wstring_view name) {
  const std::size_t mark = name.find(L'$', name.find_last_not_of(L"0123456789$") + 1);  // before all numbers at its end
  return mark <= kCellNameLetters && name.size() <= kLongestCellName && name.back() != L'$';
}

bool MsV7Database::getLevelForLayer(KyDbObjectId layer, std::uint8_t& level) const {
  const auto found = m_state->layers.find(layer);
  if (found == m_state->layers.end() || !found->second.hasLevel) return false;
  level = found->second.level;
  return true;
}

std::uint8_t MsV7Database::getLayerColor(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  return found == m_state->layers.end() ? 0 : found->second.color;
}

std::uint8_t MsV7Database::getLayerWeight(KyDbObjectId layer) const {
  const auto found = m_state->layers.find(layer);
  return found == m_state->layers.end() ? 0 : found->second.weight;
}

namespace {

struct ArrowheadBlocks {
  std::optional<std::unordered_set<KyDbObjectId>> ofDrawing;
};

// An arrowhead is part of dimensions, which are drawn here, in the unit of the drawing: those of two drawings have
// different sizes, whatever their name.
bool isUnnamed(const KyDbBlockTableRecord& block, MsV7Database& file) {
  if (block.isAnonymous() || (block.name().startsWith(L"_") && findArrowheadName(block.name()))) return true;
  auto& arrowheads = file.conversionData<ArrowheadBlocks>().ofDrawing;
  if (!arrowheads) arrowheads = findArrowheadBlocks(*block.database());
  return arrowheads->contains(block.objectId());
}

}  // namespace

const KyString& MsV7Database::cellNameOf(const KyDbBlockTableRecord& block) {
  const auto [name, isNew] = m_state->cellNameOfBlock.try_emplace(block.objectId());
  if (isNew) name->second = isUnnamed(block, *this) ? nextAnonymousCellName() : makeV7Name(block.name(), NameSide::V7);
  return name->second;
}

KyString MsV7Database::nextAnonymousCellName() {
  for (;;) {
    const KyString name = KyString().format(L"_U$%d", ++m_state->anonymousCells);
    if (namesOf(MsV7NameKind::V7Cell).usedNames.try_emplace(toLowerCase(name)).second) return name;
  }
}

bool MsV7Database::isAnonymousCellName(const KyString& name) {
  return name.startsWith(L"_U$") && name.length() > 3 &&
         name.view().find_first_not_of(L"0123456789", 3) == std::wstring_view::npos;
}

KyString MsV7Database::makeFurtherCellName(const KyDbBlockTableRecord& block, int& lastNumber) {
  if (isUnnamed(block, *this)) return nextAnonymousCellName();
  const KyString& first = cellNameOf(block);
  for (;;) {
    const KyString number = KyString().format(L"$%d", ++lastNumber);
    const KyString name = first.left(kLongestCellName - number.length()) + number;
    if (namesOf(MsV7NameKind::V7Cell).usedNames.try_emplace(toLowerCase(name)).second) return name;
  }
}
