/*
 * Keeps, on the block of a missing design, what an export needs to name that design again, and
 * reads it back. Writer and reader share one fixed order of seven items, so a change to one needs
 * the same change in the other. The folder isn't stored: it is taken from the block's path at
 * reading.
 */
#include "common/references/missing_designs.h"

#include "common/drawing/xrecords.h"
#include "common/references/attached_files.h"
#include "platform/host/database/db_tables.h"
#include "platform/system/paths.h"

namespace {

constexpr wchar_t kMissingEntry[] = L"DGN_SOURCE";

}  // namespace

void tellMissingDesign(KyDbBlockTableRecord& block, const MsMissingDesign& design) {
  const MsReferenceUnits& units = design.units;
  addXrecord(block.extensionDictionaryId(true), kMissingEntry,
             {{xrecordcode::kText, splitPath(block.path()).name},
              {xrecordcode::kText, splitPath(design.path).fileName()},
              {xrecordcode::kText, design.model},
              {xrecordcode::kNumber, units.uor},
              {xrecordcode::kNumber, units.unit},
              {xrecordcode::kPoint, units.globalOrigin},
              {xrecordcode::kInteger, std::int32_t{units.isUnknownSystem}}});
}

std::optional<MsMissingDesign> findMissingDesign(const KyDbBlockTableRecord& block) {
  const KyString name = splitPath(block.path()).name, folder = splitPath(block.path()).folderPath();
  const std::vector<KyDbXrecordItem> told = readXrecord(block.extensionDictionaryId(), kMissingEntry);
  if (told.empty()) {
    constexpr wchar_t kOfEarlierImports[] = L"-Default";
    if (!name.endsWith(kOfEarlierImports)) return {};
    // A block path that ends in plan-Default gives plan.dgn in the same folder, with an empty
    // model.
    return MsMissingDesign{folder + name.left(name.findLast(kOfEarlierImports)) + L".dgn", {}, unitsOfMaster()};
  }
  std::size_t next = 0;
  const auto take = [&]<class T>(T& value) {
    // A wrong type uses up its item, and a short record has none to give. Either way the value
    // stays as it was and the chain below ends.
    const T* item = next < told.size() ? std::get_if<T>(&told[next++].value) : nullptr;
    if (item) value = *item;
    return item != nullptr;
  };
  KyString drawing, file;
  std::int32_t isUnknownSystem = 0;
  MsMissingDesign design;
  MsReferenceUnits& units = design.units;
  const bool isWhole = take(drawing) && take(file) && take(design.model) && take(units.uor) && take(units.unit) &&
                       take(units.globalOrigin) && take(isUnknownSystem);
  if (!isWhole || drawing != name) return {};  // the user has named another drawing since
  design.path = folder + file;
  units.isUnknownSystem = isUnknownSystem != 0;
  return design;
}
