/*
 * Collects where the colour, linetype, weight and layer of a block's contents come from, and
 * whether it has fills. looksOf() walks the entities of a block and add() merges each into the
 * looks of that walk, going through the parts of composite entities in the same way. A block
 * reference goes to addReference(), which calls looksOf() for the inner block one level deeper and
 * translates the answer to the outer block. Finished answers stay in m_looks, so changes made to a
 * block later are not seen by the same object.
 */
#include "common/drawing/block_tests.h"

#include "common/blocks/cell_contents.h"
#include "common/drawing/entity_kinds.h"
#include "core/values/colors.h"
#include "core/values/nesting.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_underlay.h"

namespace {

constexpr MsLookSources kOwn{.own = true}, kByBlock{.byBlock = true}, kOfLayer{.ofLayer = true};

// Keeps the set and the flag in step; level.own without any layer is left to mean that the layers
// are not known.
void addLayer(KyDbObjectId layer, MsBlockLooks& looks) {
  looks.ownLayers.insert(layer);
  looks.level.own = true;
}

// What one entity says of itself.
class Asked {
 public:
  Asked(const KyDbEntity& entity, const KyDbDatabase& drawing)
      : m_entity(entity),
        m_drawing(drawing),
        m_isOnLayerZero(entity.layer().isNull() || entity.layer() == drawing.layerZeroId()),
        m_byLayer(m_isOnLayerZero ? kOfLayer : kOwn) {}

  bool isOnLayerZero() const { return m_isOnLayerZero; }
  // By layer gives two answers: on layer "0" the look follows the reference's layer, on another
  // layer it is the entity's own.
  MsLookSources color(KyCmEntityColor color) const {
    return isByBlockEntityColor(color) ? kByBlock : isByLayerEntityColor(color) ? m_byLayer : kOwn;
  }
  MsLookSources color() const { return color(KyCmEntityColor(m_entity.color().color())); }
  MsLookSources linetype() const {
    const KyDbObjectId linetype = m_entity.linetype();
    return linetype == m_drawing.byBlockLinetypeId()   ? kByBlock
           : linetype == m_drawing.byLayerLinetypeId() ? m_byLayer
                                                       : kOwn;
  }
  MsLookSources weight() const {
    const int weight = m_entity.lineWeight();
    return weight == lineweight::kByBlock ? kByBlock : weight == lineweight::kByLayer ? m_byLayer : kOwn;
  }

 private:
  const KyDbEntity& m_entity;
  const KyDbDatabase& m_drawing;
  // Has to stay declared before m_byLayer, which is initialised from it.
  bool m_isOnLayerZero;
  MsLookSources m_byLayer;
};

// Of a block within a block: what its parts have from their reference comes from where that has it from.
MsLookSources through(const Asked& reference, MsLookSources ofReference, MsLookSources ofParts) {
  // Own looks stay own. If the parts are by block and the reference is by block too, the answer is
  // by block again; if the reference has a fixed colour, it becomes own.
  MsLookSources found{.own = ofParts.own};
  if (ofParts.byBlock) found |= ofReference;
  // Parts on layer "0" take the reference's layer. If that is another layer, the look is settled
  // there and no longer depends on references further out.
  if (ofParts.ofLayer) found |= reference.isOnLayerZero() ? kOfLayer : kOwn;
  return found;
}

bool showsNothingOfItsOwn(const KyDbEntity& entity) {
  if (entity.visibility() == Visibility::Invisible) return true;
  // An attribute definition that is not constant is not drawn with the block; its values belong to
  // the attributes of each reference.
  if (const auto* definition = KyDbAttributeDefinition::cast(&entity)) return !definition->isConstant();
  // Raster images are asked by exact class, so a wipeout passes on to add(), which looks at its
  // frame.
  return entity.isA() == KyDbRasterImage::desc() || KyDbUnderlayReference::cast(&entity);
}

// Their parts have looks of their own.
bool hasParts(const KyDbEntity& entity) {
  return KyDbDimension::cast(&entity) || KyDbLeader::cast(&entity) || KyDbMLeader::cast(&entity) ||
         KyDbFcf::cast(&entity) || KyDbMline::cast(&entity);
}

void forEachPart(const KyDbEntity& entity, const std::function<void(const KyDbEntity&)>& visit) {
  std::vector<std::unique_ptr<KyDbObject>> parts;
  // Entities that cannot be exploded, or yield nothing, are taken by what they draw. Either way a
  // part may be gone after the call, so visitors must not keep it.
  if (failed(entity.explode(parts)) || parts.empty()) {
    return forEachDrawnPart(entity, [&](const KyDbEntity& part, const KyGiTextStyle*) { visit(part); });
  }
  for (const auto& part : parts) {
    if (const KyDbEntity* shown = KyDbEntity::cast(part.get())) visit(*shown);
  }
}

// The codes of a paragraph text can colour its pieces.
MsLookSources colorsOf(const KyDbMText& text, const Asked& asked) {
  // Formatting codes begin with a backslash; without one the text has a single colour and need not
  // be taken apart.
  if (!text.contentsText().contains(L"\\")) return asked.color();
  MsLookSources found;
  text.explodeFragments([&](const KyDbMTextFragment& piece) { return found |= asked.color(piece.color), true; });
  return found;
}

}  // namespace

MsLookSources& MsLookSources::operator|=(const MsLookSources& other) {
  own |= other.own;
  byBlock |= other.byBlock;
  ofLayer |= other.ofLayer;
  return *this;
}

// A block that holds itself adds nothing while it is looked into. What cannot be read, or lies deeper than anybody
// nests, keeps its looks.
const MsBlockLooks& MsBlockTests::looksOf(KyDbObjectId block, int depth) {
  // The empty entry goes in before the walk, so a block met again within itself finds it and the
  // recursion ends.
  const auto [known, isNew] = m_looks.try_emplace(block);
  // Nested calls insert into the map while this reference is held. An unordered_map keeps
  // references to its elements valid through that, and callers rely on it too.
  MsBlockLooks& looks = known->second;
  if (!isNew) return looks;
  // The cautious answer: everything own, on layers not known, and with a fill.
  const MsBlockLooks unknown{kOwn, kOwn, kOwn, kOwn, {}, true};
  const KyDbOpened<KyDbBlockTableRecord> record(block, OpenMode::Read);
  if (!record || depth > kDeepestNesting) return looks = unknown;
  Walk walk{*record->database(), depth, {}};
  for (auto it = record->newIterator(); !it->done(); it->step()) {
    const KyDbOpened<KyDbEntity> entity(it->entityId(), OpenMode::Read);
    // One entity that cannot be read makes the whole block unknown; what was gathered so far is
    // dropped.
    if (!entity) return looks = unknown;
    add(*entity, walk);
  }
  return looks = walk.looks;
}

void MsBlockTests::add(const KyDbEntity& entity, Walk& walk) {
  MsBlockLooks& looks = walk.looks;
  const bool isFill = hidesWhatLiesBelow(entity);
  // Comes before the returns below, so a fill counts even where the entity adds nothing to the
  // looks.
  looks.hasFill |= isFill;
  if (const auto* reference = KyDbBlockReference::cast(&entity)) return addReference(*reference, walk);
  if (showsNothingOfItsOwn(entity)) return;
  if (hasParts(entity)) return forEachPart(entity, [&](const KyDbEntity& part) { add(part, walk); });

  const Asked asked(entity, walk.drawing);
  if (asked.isOnLayerZero()) {
    looks.level |= kOfLayer;
  } else {
    addLayer(entity.layer(), looks);
  }
  const KyDbHatch* hatch = KyDbHatch::cast(&entity);
  const KyDbMText* paragraph = KyDbMText::cast(&entity);
  const KyDbWipeout* mask = KyDbWipeout::cast(&entity);  // only its frame has a colour
  // A gradient has colours of its own, whatever the hatch entity says.
  if (!mask || mask->frame())
    looks.color |= hatch && hatch->isGradient() ? kOwn : paragraph ? colorsOf(*paragraph, asked) : asked.color();
  // A fill has no lines, so its weight and linetype would only blur the answer.
  if (isFill) return;
  looks.weight |= asked.weight();
  // Texts are drawn without linetypes, though they carry one.
  if (!paragraph && !KyDbText::cast(&entity)) looks.linetype |= asked.linetype();
}

void MsBlockTests::addReference(const KyDbBlockReference& reference, Walk& walk) {
  MsBlockLooks& looks = walk.looks;
  const MsBlockLooks& inner = looksOf(reference.block(), walk.depth + 1);
  // Like the fill in add(), taken before the test for visibility.
  looks.hasFill |= inner.hasFill;
  if (reference.visibility() == Visibility::Invisible) return;
  const Asked asked(reference, walk.drawing);
  looks.color |= through(asked, asked.color(), inner.color);
  looks.linetype |= through(asked, asked.linetype(), inner.linetype);
  looks.weight |= through(asked, asked.weight(), inner.weight);
  // Merged apart from the set, since an unknown block has the flag but no layers.
  looks.level.own |= inner.level.own;
  looks.ownLayers.insert(inner.ownLayers.begin(), inner.ownLayers.end());
  const KyDbOpened<KyDbLayerTableRecord> layer(reference.layer(), OpenMode::Read);
  // Then the reference's layer matters even if all parts lie on layers of their own.
  if (layer && layer->isFrozen()) return addLayer(reference.layer(), looks);  // which hides all that is in the block
  // Only parts on layer "0" depend on the reference's layer. With the reference on layer "Walls"
  // they add "Walls" to the own layers; with it on layer "0" the question passes outwards.
  if (!inner.level.ofLayer) return;
  if (asked.isOnLayerZero()) {
    looks.level |= kOfLayer;
  } else {
    addLayer(reference.layer(), looks);
  }
}
