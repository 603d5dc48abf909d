/*
 * Makes blocks by chance and inserts them as plain references, arrays or attached drawings. A new
 * block gets one to three parts, each furnished through a Spot one level deeper, so blocks nest
 * until kDeepest ends the chain with a plain curve. Making a block yields its id and its units per
 * metre, and inserting needs both: the placement divides by these units before spot.place
 * multiplies by those of its surroundings. The reference goes into the drawing first; attributes
 * and clipping then open it by its id. Blocks made in model space are remembered in the plan for
 * later spots.
 */
#include "platform/host/database/db_filter.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/chance/ingredients.h"

namespace {

constexpr int kDeepest = 3;

// From the block's own units, of which so many make a metre, to a place by chance.
KyGeMatrix3d anyPlacement(Spot& spot, double unitsPerMetre) {
  // Taken before the switches are asked. As may draws its number even for a switch that is off,
  // turning one off leaves the other numbers as they were.
  const double angle = spot.chance.between(0, 6), size = spot.chance.pick({0.5, 1.2, 2.0}),
               narrow = spot.chance.between(0.4, 0.9);
  KyGeMatrix3d matrix =
      spot.place * KyGeMatrix3d::translation({spot.chance.between(0, 3), spot.chance.between(0, 3), 0});
  if (spot.may("turned")) matrix = matrix * KyGeMatrix3d::rotation(angle, {0, 0, 1});
  KyGeMatrix3d shape;
  if (spot.may("mirrored", 0.3)) shape(0, 0) = -1;
  if (spot.may("stretched", 0.2)) shape(1, 1) = narrow;
  if (spot.may("scaled", 0.3)) matrix = matrix * KyGeMatrix3d::scaling(size);
  // The rightmost factor acts first: 8000 units of a block with 1000 to the metre become 8 metres,
  // are mirrored and stretched along the block's own axes, and only then scaled, turned and moved.
  return matrix * shape * KyGeMatrix3d::scaling(1 / unitsPerMetre);
}

void addDefinition(Spot& spot) {
  auto definition = std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{spot.chance.between(0, 5), 5, 0}, L"12",
                                                              L"NUMBER", L"Which");
  definition->setHeight(spot.chance.between(0.2, 0.8));
  definition->setConstant(spot.chance.happens(0.2));
  definition->setInvisible(spot.chance.happens(0.1));
  spot.put(std::move(definition));
}

void addAttributes(KyDbBlockReference& reference, const KyString& value) {
  for (const KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(reference.block())->entityIds()) {
    // Null for whatever in the block is no attribute definition. A constant one shows its text
    // from the block itself, so the reference gets no attribute for it.
    const auto* definition = kydbPeek<KyDbAttributeDefinition>(id);
    if (!definition || definition->isConstant()) continue;
    auto attribute = std::make_unique<KyDbAttribute>(KyGePoint3d(), value, definition->tag());
    if (failed(attribute->setAttributeFromBlock(definition, reference.blockTransform()))) continue;
    // Once appended, the attribute belongs to the drawing and is closed, not deleted. If appending
    // fails, the unique_ptr still deletes it.
    if (succeeded(reference.appendAttribute(attribute.get()))) (void)attribute.release()->close();
  }
}

// To a part of its spot.
void clip(Spot& spot, KyDbObjectId id) {
  const double width = spot.chance.between(3, 9), height = spot.chance.between(3, 9);
  KyArray<KyGePoint2d> ring;
  // The last corner lies a metre higher, so the outline is no rectangle: 5 by 4 gives (0, 0), (5,
  // 0), (5, 4), (0, 5).
  for (KyGePoint3d corner : {KyGePoint3d{0, 0, 0}, {width, 0, 0}, {width, height, 0}, {0, height + 1, 0}}) {
    corner.transformBy(spot.place);
    ring.append({corner.x, corner.y});
  }
  const auto reference = Drawing::write<KyDbBlockReference>(id);
  auto filter = std::make_unique<KyDbSpatialFilter>();
  // Until this succeeds the unique_ptr owns the filter and deletes it on the early return;
  // afterwards it is released to KyDbOpened.
  if (failed(KyDbIndexFilterManager::addFilter(reference.get(), filter.get()))) return;
  const KyDbOpened<KyDbSpatialFilter> added(filter.release());
  constexpr double kAll = KyDbSpatialFilter::kNoDistance;
  (void)added->setDefinition(ring, {0, 0, 1}, 0, kAll, kAll, true);
  (void)added->setInverted(spot.chance.happens(0.2));
}

template <class Reference>
void insert(Spot& spot, KyDbObjectId block, double unitsPerMetre) {
  auto reference = std::make_unique<Reference>();
  reference->setBlock(block);
  if (failed(reference->setBlockTransform(anyPlacement(spot, unitsPerMetre)))) return;
  // Null for a plain reference, so only arrays get their 1 to 3 rows and columns. The spacings are
  // in units of the surroundings: 3 metres become 3000 in millimetres.
  if (auto* array = KyDbMInsertBlock::cast(reference.get())) {
    array->setRows(static_cast<std::uint16_t>(1 + spot.chance.below(3))), array->setRowSpacing(3 * spot.scale());
    array->setColumns(static_cast<std::uint16_t>(1 + spot.chance.below(3))), array->setColumnSpacing(4 * spot.scale());
  }
  // Dressed here and added directly, not through put, which would apply spot.place a second time.
  spot.dress(*reference);
  const bool isClipped = spot.may("clips", 0.2);
  const KyDbObjectId id = spot.plan.drawing.add(std::move(reference), spot.block);
  const KyString value = spot.chance.pick({L"7", L"A 12", L"103"});
  if (std::is_same_v<Reference, KyDbBlockReference> || spot.plan.has("attributes in arrays"))
    addAttributes(*Drawing::write<KyDbBlockReference>(id), value);
  if (isClipped) clip(spot, id);
}

// With one to three things side by side. -> its units, of which so many make a metre
double makeBlock(Spot& spot, KyDbObjectId& block) {
  const double small = spot.chance.pick({1e-3, 1e-2, 0.1, 1000.0});
  const double units = spot.may("small units", 0.4) ? small : 1;
  const KyGePoint3d base{spot.chance.between(-9, 9) * units, spot.chance.between(-9, 9) * units, 0};
  block = spot.plan.drawing.addBlock(spot.plan.newName(L"Block"), spot.may("base points") ? base : KyGePoint3d());
  const int parts = 1 + spot.chance.below(3);
  for (int i = 0; i < parts; ++i) {
    const KyGeMatrix3d place = KyGeMatrix3d::scaling(units) * KyGeMatrix3d::translation({8.0 * i, 0, 0});
    // A branch for each part gives it numbers of its own, whatever its neighbours use. The raised
    // depth is what ends the nesting.
    Spot part(spot.plan, spot.chance.branch("part " + std::to_string(i)), block, place, spot.depth + 1);
    part.furnish();
    if (part.may("attributes", 0.2)) addDefinition(part);
  }
  return units;
}

void freezeLayers(Spot& spot, const KyString& reference) {
  const KyDbObjectId table = spot.plan.drawing.database.symbolTableId(SymbolTable::Layer);
  for (const KyDbObjectId id : kydbPeek<KyDbLayerTable>(table)->recordIds()) {
    // Drawn for every layer in the table, before its name is looked at. The bar in the prefix
    // below keeps "part1" from matching the layers of "part10".
    const bool isFrozen = spot.may("layers frozen in references", 0.2);
    const auto layer = Drawing::write<KyDbLayerTableRecord>(id);
    if (isFrozen && layer->name().startsWith(reference + L"|")) (void)layer->setIsFrozen(true);
  }
}

}  // namespace

void addBlock(Spot& spot) {
  if (spot.depth == kDeepest) return addLine(spot);
  KyDbObjectId block;
  const double units = makeBlock(spot, block);
  insert<KyDbBlockReference>(spot, block, units);
  // Only blocks made from model space are kept, and addBlockAgain inserts them only there, so no
  // block can come to contain itself.
  if (spot.depth == 0) spot.plan.blocks.push_back({block, units});
}

void addBlockAgain(Spot& spot) {
  if (spot.depth > 0 || spot.plan.blocks.empty()) return addCircle(spot);
  const auto [block, units] = spot.chance.pick(spot.plan.blocks);
  insert<KyDbBlockReference>(spot, block, units);
}

void addArray(Spot& spot) {
  if (spot.depth == kDeepest) return addArc(spot);
  KyDbObjectId block;
  const double units = makeBlock(spot, block);
  insert<KyDbMInsertBlock>(spot, block, units);
}

void addReference(Spot& spot) {
  const KyString name = spot.plan.newName(L"part");
  const OfficePlan part(spot.plan, spot.chance.branch("part"));
  // The file has to be on disk before it is attached. Its plan has references switched off, so
  // files do not nest further.
  part.save(name + L".dwg");
  KyDbObjectId block;
  const auto attach = spot.chance.happens(0.8) ? attachXref : overlayXref;
  if (failed(attach(&spot.plan.drawing.database, spot.plan.folder() + L"\\" + name + L".dwg", name, block))) return;
  freezeLayers(spot, name);
  // The part was drawn in this plan's units, so its placement has to divide by the same number.
  insert<KyDbBlockReference>(spot, block, spot.plan.unitsPerMetre());
}
