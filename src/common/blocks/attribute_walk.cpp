/*
 * Visits the attributes and attribute definitions of a block reference and of those nested in it,
 * and tells for each where it lies. run() sets the budget of steps and starts walk(), which
 * handles one reference and goes deeper through walkNested(), once for each place of an array.
 * contentsOf() reads a block once and keeps what is wanted of it, leaving out references that lead
 * to nothing. Each text passes through show(), which works out hiding and freezing only when
 * values are searched.
 */
#include "common/blocks/attribute_walk.h"

#include <ranges>

#include "common/blocks/block_references.h"
#include "common/blocks/cell_contents.h"
#include "core/session/losses.h"
#include "core/values/nesting.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"

namespace {

// Hidden when any reference around the text is invisible, or when a clip that applies to it leaves
// its whole box outside.
bool isHiddenAt(const KyDbTaggedText& text, const MsAttributeWalk::Place& place) {
  const auto isInvisible = [](const KyDbEntity* shown) { return shown->visibility() == Visibility::Invisible; };
  if (std::ranges::any_of(place.references, isInvisible)) return true;
  // The clip of a reference leaves its own attributes whole, but not the definitions in its block.
  const std::size_t clips = place.references.size() - (KyDbAttribute::cast(&text) ? 1 : 0);
  KyDbExtents box;
  // A text without extents can't be compared with a clip, and counts as shown.
  if (clips == 0 || failed(text.getGeomExtents(box))) return false;
  const KyGePoint3d &low = box.minPoint(), &high = box.maxPoint();
  std::vector<KyGePoint3d> outline{low, {high.x, low.y, low.z}, {high.x, high.y, low.z}, {low.x, high.y, low.z}};
  // The box is that of the text in its own block. The corners go to the space of the outermost
  // reference, from which owners[i] leads to each clip.
  for (KyGePoint3d& corner : outline) corner.transformBy(place.transform);
  // Within two references, an attribute is tested against the first clip only, a definition
  // against both.
  for (std::size_t i = 0; i < clips; ++i) {
    const auto* reference = KyDbBlockReference::cast(place.references[i]);
    if (reference && isBeyondClip(*reference, place.owners[i], outline)) return true;
  }
  return false;
}

// That of a reference within the outermost one, with which everything freezes anyway.
KyDbObjectId frozenLayerAround(const MsAttributeWalk::Place& place) {
  // From the outside in: with several frozen layers, the outermost of them is the answer.
  for (std::size_t i = 1; i < place.references.size(); ++i) {
    const KyDbOpened<KyDbLayerTableRecord> layer(place.references[i]->layer(), OpenMode::Read);
    if (layer && layer->isFrozen()) return layer->objectId();
  }
  return {};
}

}  // namespace

void MsAttributeWalk::show(const KyDbTaggedText& text, Place& place, const Visit& visit) {
  if (!m_search.values) return visit(text, place);
  place.isHidden = isHiddenAt(text, place);
  const KyDbObjectId frozen = frozenLayerAround(place);
  if (frozen.isNull()) {
    // It goes to the outermost reference, and freezes with that.
    std::vector<KyDbObjectId> around;
    for (const KyDbEntity* reference : place.references | std::views::drop(1)) around.push_back(reference->layer());
    // Only for nested texts that show: directly in the outermost reference, there are no layers
    // between that could freeze them apart.
    if (!around.empty() && !place.isHidden)
      m_freezes.tellShown(*place.references[0], around, {text.layer(), place.references[0]->layer()});
    return visit(text, place);
  }
  // The text is open for reading and stays as it is, so a copy goes to the frozen layer. It ends
  // with this call: visit must not keep its address.
  const std::unique_ptr<KyDbEntity> copy = looseCopy(text);
  moveToLayer(*copy, frozen);
  visit(static_cast<const KyDbTaggedText&>(*copy), place);
}

Status MsAttributeWalk::run(const KyDbBlockReference& reference, const Follows& follows, const Visit& visit) {
  m_stepsLeft = m_search.mostSteps;
  const Status status = walk(reference, {}, {}, follows, visit);
  // Less than 0 means that a step was refused. With 3 allowed, the third leaves 0 and nothing is
  // lost; the fourth makes it -1.
  if (m_stepsLeft < 0 && m_search.values) {
    const KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Read);
    recordLoss(MsLoss::NestedAttributes, block ? block->name() : KyString());
  }
  return status;
}

bool MsAttributeWalk::isWanted(const KyDbAttributeDefinition& definition) const {
  return definition.isConstant() ? m_search.constants : m_search.definitions;
}

bool MsAttributeWalk::leadsToSomething(const KyDbBlockReference& reference) {
  // Values of its own are enough, whatever its block holds.
  if (m_search.values && reference.numAttributes() != 0) return true;
  const Contents* inner = nullptr;
  // What is nested too deep or can't be read counts as leading nowhere, and the walk never meets
  // it.
  if (!MsNesting().fits() || failed(contentsOf(reference.block(), inner))) return false;
  return !inner->definitions.empty() || !inner->references.empty();
}

Status MsAttributeWalk::contentsOf(KyDbObjectId blockId, const Contents*& contents) {
  // The entry is made before the block is read. A block that places itself finds it on the way
  // down, and the search ends there.
  const auto [known, isNew] = m_contents.try_emplace(blockId);
  Contents& found = known->second;
  contents = &found;
  if (!isNew) return Status::Ok;
  const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
  if (!block) return block.status();
  const MsNestingScope inside(found.nesting);
  for (auto it = block->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
    if (!entity) return entity.status();
    const auto* definition = KyDbAttributeDefinition::cast(entity.get());
    if (definition && isWanted(*definition)) found.definitions.push_back(it->entityId());
    const auto* reference = KyDbBlockReference::cast(entity.get());
    if (reference && leadsToSomething(*reference)) found.references.push_back(it->entityId());
  }
  return Status::Ok;
}

// The place is passed by value: what is added to it here is gone for the next reference beside
// this one.
Status MsAttributeWalk::walk(const KyDbBlockReference& reference, const KyGeVector3d& offset, Place place,
                             const Follows& follows, const Visit& visit) {
  const Contents* contents = nullptr;
  if (Status status = contentsOf(reference.block(), contents); failed(status)) return status;
  const bool isNested = !place.references.empty();
  // Texts of the outermost reference are free, and each nested one costs a step. Once the count is
  // below 0, the loops over nested contents stop on all levels.
  const auto step = [&] { return !isNested || --m_stepsLeft >= 0; };

  // references and owners grow together: isHiddenAt() needs the transform at the same index as its
  // reference.
  place.references.push_back(&reference);
  place.owners.push_back(place.transform);  // where the clip of an array stays
  place.transform.postMultBy(KyGeMatrix3d::translation(offset));
  for (int i = 0; m_search.values && i < reference.numAttributes() && step(); ++i) {
    const KyDbOpened<KyDbAttribute> attribute = reference.openAttribute(i, OpenMode::Read);
    if (attribute) show(*attribute, place, visit);  // others were erased
  }
  // Only now, since attributes lie in the space around the reference, but definitions and nested
  // references in that of its block.
  place.transform.postMultBy(transformOfBlock(reference));
  for (std::size_t i = 0; i < contents->definitions.size() && step(); ++i) {
    const KyDbOpened<KyDbAttributeDefinition> definition(contents->definitions[i], OpenMode::Read);
    if (definition) show(*definition, place, visit);
  }
  // At the deepest level the texts were still shown, and only the way further down ends.
  if (std::ssize(place.references) >= kDeepestNesting) return Status::Ok;
  for (std::size_t i = 0; i < contents->references.size() && step(); ++i) {
    const KyDbOpened<KyDbBlockReference> nested(contents->references[i], OpenMode::Read);
    // A block that is already around this one would go round in circles. follows is asked last,
    // only about references that could be walked.
    if (!nested || isInsideBlock(place.references, nested->block()) || !follows(*nested)) continue;
    walkNested(*nested, place, follows, visit);
  }
  return Status::Ok;
}

// Each place of an array shows the same texts.
void MsAttributeWalk::walkNested(const KyDbBlockReference& nested, const Place& place, const Follows& follows,
                                 const Visit& visit) {
  const auto* array = KyDbMInsertBlock::cast(&nested);
  const int rows = array ? array->rows() : 1, columns = array ? array->columns() : 1;
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      // Each place costs a step even if it shows nothing, so that a huge array can't run on
      // without end.
      if (array && --m_stepsLeft < 0) return;
      const KyGeVector3d offset = array ? offsetInArray(*array, row, column) : KyGeVector3d();
      (void)walk(nested, offset, place, follows, visit);  // the others still have their say
    }
  }
}
