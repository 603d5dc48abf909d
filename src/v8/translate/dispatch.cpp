/*
 * Turns an element of a design into entities of a drawing, splitting a complex chain first where
 * needsChainSplit asks for it. The entry point wraps block and file as the target and hands over
 * to convert. That passes the element on as it is, or takes its children out, converts them in
 * runs and gives them back. The ids of the parts gather in the one array of the caller.
 */
#include "v8/translate/dispatch.h"

#include "common/drawing/symbol_tables.h"
#include "v8/element/graphic_element.h"
#include "v8/file/database.h"
#include "v8/geometry/complex_chain.h"

// Cells are let through whatever their level, and in a cell library the level does not count at
// all.
bool isPassedOver(const MsElement& element, const MsDatabase& file) {
  const bool isOnLostLevel = element.isGraphic() && element.getType() != dgntype::kCell && !file.isCellLibrary() &&
                             !file.isLevelConvertible(element.getLevelId());
  return element.getHeaderFlag31() || isOnLostLevel;
}

namespace {

// The components are lent to a chain of their own, which looks like the whole and answers to its id.
Status convertRun(const MsGrElement& chain, std::span<std::unique_ptr<MsElement>> components, const MsPostTarget& place,
                  KyDbObjectIdArray& ids) {
  if (components.empty()) return Status::Ok;
  const MsGrElement* first = MsGrElement::cast(components.front().get());
  MsComplexChain run(first ? first->is3d() : chain.is3d());
  run.setElementId(chain.getElementId());
  run.takeLooks(chain);
  if (double thickness; chain.getThickness(thickness)) run.setThickness(thickness);
  for (std::unique_ptr<MsElement>& component : components) run.addChild(std::move(component));
  const Status status = convertElement(run, place, ids);
  // The components go back to their slots before the status is returned, so a failed run gives
  // them back too.
  std::ranges::move(run.releaseChildren(), components.begin());
  return status;
}

Status convert(MsElement& element, const MsPostTarget& place, KyDbObjectIdArray& ids);

// A chain within comes before the run of components that leads up to it.
Status convertInRuns(const MsGrElement& chain, std::span<std::unique_ptr<MsElement>> components,
                     const MsPostTarget& place, KyDbObjectIdArray& ids) {
  std::size_t start = 0;
  // For components a, b, C, d with C a chain, C is converted first, then the run a b, then d. Two
  // chains side by side give an empty run, which convertRun passes over.
  for (std::size_t i = 0; i < components.size(); ++i) {
    if (components[i]->getType() != dgntype::kComplexChain) continue;
    if (Status status = convert(*components[i], place, ids); failed(status)) return status;
    if (Status status = convertRun(chain, components.subspan(start, i - start), place, ids); failed(status))
      return status;
    start = i + 1;
  }
  return convertRun(chain, components.subspan(start), place, ids);
}

Status convert(MsElement& element, const MsPostTarget& place, KyDbObjectIdArray& ids) {
  const MsGrElement* chain = element.getType() == dgntype::kComplexChain ? MsGrElement::cast(&element) : nullptr;
  if (!chain || !needsChainSplit(element)) return convertElement(element, place, ids);
  MsElements components = element.releaseChildren();
  const Status status = convertInRuns(*chain, components, place, ids);
  // Done whatever the status is; without it the element would stay behind as a chain without
  // children.
  for (std::unique_ptr<MsElement>& component : components) element.addChild(std::move(component));
  return status;
}

}  // namespace

Status convertElementDgn2Dwg(MsElement* element, KyDbBlockTableRecord* target, MsDatabase* file,
                             KyDbObjectIdArray& ids) {
  if (!element || !target || !file) return Status::InvalidInput;
  return convert(*element, {.block = target, .file = file}, ids);
}
