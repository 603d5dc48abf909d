/*
 * Chooses or makes the shared cell definition that stands for a block in a design file.
 * MsV7HandedLooks::of splits what a reference hands down into flags, which the instance applies by
 * itself, and values, which have to be built into a definition. findOrMake takes those values as a
 * key into the definitions of the block, and make converts the block when the key is new.
 * makeForAll uses an empty key, for blocks without a definition. The table belongs to the
 * conversion data of the file; a null entry there marks a definition that is being filled or came
 * to nothing.
 */
#include "v7/cells/exported_blocks.h"

#include <algorithm>

#include "common/drawing/block_tests.h"
#include "common/drawing/viewport_freezes.h"
#include "core/session/losses.h"
#include "core/session/scopes.h"
#include "core/values/colors.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/host_level.h"
#include "v7/file/database.h"

namespace {

// What by block means in the block of a reference, and by layer on layer "0" there. 0 for what has no place in the
// file.
class Inside {
 public:
  Inside(const KyDbBlockReference& reference, MsV7Database& file)
      : m_reference(reference), m_file(file), m_scope(reference) {}

  std::uint32_t color(bool ofLayer) const {
    KyCmColor color;
    std::uint32_t value = 0;
    (void)color.setColorMethod(ofLayer ? ColorMethod::ByLayer : ColorMethod::ByBlock);
    (void)convertColorDwg2Dgn(color, value, &m_reference);
    return value;
  }
  std::uint32_t weight(bool ofLayer) const {
    std::uint32_t value = 0;
    (void)convertLineWeightDwg2Dgn(ofLayer ? lineweight::kByLayer : lineweight::kByBlock, value, &m_reference);
    return value;
  }
  std::uint32_t lineStyle(bool ofLayer) const {
    std::uint32_t value = 0;
    const KyDbObjectId linetype = ofLayer ? m_file.getByLayerLinetypeId() : m_file.getByBlockLinetypeId();
    (void)convertLineStyleDwg2DgnV7(linetype, value, &m_reference);
    return value;
  }

 private:
  const KyDbBlockReference& m_reference;
  MsV7Database& m_file;
  MsBlockScope m_scope;
};

// A viewport hides a block with the layer of its reference, a design each part with its own level.
void tellPartsThatShow(const KyDbBlockReference& reference, const MsBlockLooks& looks, MsV7Database& file) {
  if (file.conversionData<MsV7ExportedBlocks>().areLossesTold()) return;
  const KyDbObjectId layer = reference.layer();
  for (const KyDbObjectId own : looks.ownLayers)
    file.conversionData<MsViewportFreezes>().tellShown(reference, {&layer, 1}, {own});
}

}  // namespace

MsV7HandedLooks MsV7HandedLooks::of(const KyDbBlockReference& reference, MsV7Database& file) {
  const MsBlockLooks& looks = file.conversionData<MsBlockTests>().looksOf(reference.block());
  const Inside inside(reference, file);
  MsV7HandedLooks handed;
  // A flag is enough when no part has a look of its own and all get one value; otherwise the
  // values join the key. If parts by block and by layer get colours 3 and 3, the flag is set; with
  // 3 and 5, mixed[0] is 3, mixed[1] is 5 and there is no flag. If all parts have their own look,
  // two empty values leave the key as it was.
  const auto take = [&](const MsLookSources& from, std::size_t place, std::uint16_t flags, const auto valueOf) {
    std::optional<std::uint32_t> byBlock, ofLayer;
    if (from.isMixed() && from.byBlock) byBlock = (inside.*valueOf)(false);
    if (from.isMixed() && from.ofLayer) ofLayer = (inside.*valueOf)(true);
    if (!from.own && byBlock == ofLayer) {
      handed.flags |= flags;
    } else {
      handed.values.mixed[place] = byBlock;
      handed.values.mixed[place + 1] = ofLayer;
    }
  };
  take(looks.color, 0, celloverride::kSymbology | celloverride::kColor, &Inside::color);
  take(looks.weight, 2, celloverride::kWeight, &Inside::weight);
  take(looks.linetype, 4, celloverride::kLineStyle, &Inside::lineStyle);
  const KyDbObjectId layer = reference.layer();
  const bool isAllOnIt = looks.ownLayers.size() == 1 && looks.ownLayers.contains(layer);
  // On a frozen layer the whole instance takes the level of the reference, so that no part keeps
  // showing on a level of its own.
  if (file.isLayerFrozen(layer) || !looks.level.own || isAllOnIt) {
    handed.flags |= celloverride::kLevel;
  } else {
    if (looks.level.isMixed()) handed.values.mixed.back() = findLevelOf(reference, file);
    tellPartsThatShow(reference, looks, file);
  }

  // Where parts mix both sources, the flag was set because the two styles are equal, so either one
  // gives the length.
  if ((handed.flags & celloverride::kLineStyle) && looks.linetype.isHanded()) {
    const std::uint32_t style = inside.lineStyle(looks.linetype.ofLayer);
    handed.values.dashes = file.conversionData<MsV7DashScales>().lengthOf(style, file);
  }
  return handed;
}

bool MsV7ExportedBlocks::getBlockMatrix(KyDbObjectId block, KyGeMatrix3d& matrix) const {
  const auto found = m_blocks.find(block);
  if (found == m_blocks.end() || !found->second.matrix) return false;
  matrix = *found->second.matrix;
  return true;
}

// Keys sort by mixed first, then by dashes. If lengths 2 and 5 were made for the same mixed
// values, a solid line gets the one with 2, while dashes of 3 land on 5 and are refused. True with
// a null result means that the entry exists without a definition, and the caller must not make it
// again.
bool MsV7ExportedBlocks::findDefinition(KyDbObjectId block, const MsV7HandedLooks::Values& looks,
                                        MsV7SharedCellDef*& found) const {
  const auto known = m_blocks.find(block);
  if (known == m_blocks.end()) return false;
  const auto& definitions = known->second.definitions;
  const auto made = definitions.lower_bound(looks);  // the shortest dashes, for a solid line
  const bool isSolid = looks.dashes == MsV7DashLength();
  if (made == definitions.end() || !(isSolid ? made->first.mixed == looks.mixed : made->first == looks)) return false;
  found = made->second;
  return true;
}

Status MsV7ExportedBlocks::findOrMake(const KyDbBlockReference& reference, const MsV7HandedLooks& looks,
                                      MsV7Database& file, MsV7SharedCellDef*& definition) {
  definition = nullptr;
  const KyDbObjectId block = reference.block();
  const auto& blocks = file.conversionData<MsV7ExportedBlocks>();
  // Nesting that is too deep leaves no entry behind, so a reference that stands less deep can
  // still get the definition made.
  if (blocks.findDefinition(block, looks.values, definition) || !MsNesting().fits()) return Status::Ok;

  std::vector<const KyDbEntity*> around;
  // Values are built in from the references around the block, this one innermost. With an empty
  // key the scope is empty too, since that definition also serves references in other
  // surroundings.
  if (looks.values != MsV7HandedLooks::Values()) {
    const MsBlockStack outer = MsTransContext::current()->blockReferences();
    around.assign(outer.begin(), outer.end());
    around.push_back(&reference);
  }
  const MsBlockScope inside(around);
  return make(block, looks.values, file, definition);
}

Status MsV7ExportedBlocks::makeForAll(KyDbObjectId block, Dependent dependent, MsV7Database& file) {
  if (!file.conversionData<MsV7ExportedBlocks>().m_blocks[block].definitions.empty()) return Status::Ok;
  const MsBlockLooks& looks = file.conversionData<MsBlockTests>().looksOf(block);
  // A line type counts as soon as it is handed down, even if all parts take it alike, because the
  // length of its dashes is part of the key.
  const bool isDependent =
      looks.color.isMixed() || looks.weight.isMixed() || looks.linetype.isHanded() || looks.level.isMixed();
  if (isDependent && dependent == Dependent::Wait) return Status::Ok;
  MsV7SharedCellDef* definition = nullptr;
  return make(block, {}, file, definition);
}

// The first definition keeps the name of the block, and tells its losses.
Status MsV7ExportedBlocks::make(KyDbObjectId blockId, const MsV7HandedLooks::Values& looks, MsV7Database& file,
                                MsV7SharedCellDef*& definition) {
  auto& blocks = file.conversionData<MsV7ExportedBlocks>();
  // Converting the contents can add other blocks to the table; references to elements of an
  // unordered_map stay valid when it grows.
  Block& block = blocks.m_blocks[blockId];
  const bool isFurther = std::ranges::any_of(block.definitions, [](const auto& made) { return made.second; });
  // The entry stays null when the conversion fails or finds nothing, so later references get null
  // with Ok at once instead of another try.
  block.definitions[looks] = nullptr;  // a block can hold itself
  const KyDbOpened<KyDbBlockTableRecord> record(blockId, OpenMode::Read);
  if (!record) return record.status();
  std::optional<MsToldLossesScope> told;
  if (blocks.m_areLossesTold || isFurther) told.emplace();

  auto made = std::make_unique<MsV7SharedCellDef>(file.is3D());
  bool handled = false;
  if (Status status = made->fromDwgEntity(record.get(), handled); failed(status) || !handled) return status;
  made->setDefinitionName(isFurther ? file.makeFurtherCellName(*record, block.lastNumber) : file.cellNameOf(*record));
  definition = &MsV7SharedCellDef::addToFile(file, std::move(made));
  block.definitions[looks] = definition;
  return Status::Ok;
}
