#include "v7/cells/exported_blocks.h"

#include <algorithm>

#include "common/drawing/block_tests.h"
#include "core/session/losses.h"
#include "core/session/scopes.h"
#include "core/values/colors.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v7/cells/shared_cell.h"
#include "v7/element/dash_scales.h"
#include "v7/element/host_level.h"
#include "v7/file/database.h"

namespace {

// Nothing places it but dimensions and leaders, and their pictures.
bool isArrowhead(KyDbObjectId block, const KyDbDatabase& drawing) {
  return std::ranges::all_of(drawing.referencesTo(block), [](KyDbObjectId id) {
    const KyDbOpened<KyDbEntity> reference(id, OpenMode::Read);
    const KyDbOpened<KyDbBlockTableRecord> owner(reference ? reference->ownerId() : KyDbObjectId(), OpenMode::Read);
    return owner && owner->name().startsWith(L"*D");
  });
}

}  // namespace

MsV7HandedLooks MsV7HandedLooks::of(const KyDbBlockReference& reference, MsV7Database& file) {
  const MsBlockLooks& looks = file.conversionData<MsBlockTests>().looksOf(reference.block());
  MsV7HandedLooks handed;
  const auto take = [&](const MsLookSources& from, std::size_t place, std::uint16_t flags, const auto& resolve) {
    std::optional<std::uint32_t> byBlock, ofLayer;
    if (from.isMixed()) {
      const MsBlockScope inside(reference);
      if (from.byBlock) (void)resolve(false, byBlock.emplace());  // 0 for what has no place in the file
      if (from.ofLayer) (void)resolve(true, ofLayer.emplace());
    }
    if (!from.own && byBlock == ofLayer) {
      handed.flags |= flags;
    } else {
      handed.mixed[place] = byBlock;
      handed.mixed[place + 1] = ofLayer;
    }
  };
  take(looks.color, 0, celloverride::kSymbology | celloverride::kColor, [&](bool ofLayer, std::uint32_t& value) {
    KyCmColor color;
    (void)color.setColorMethod(ofLayer ? ColorMethod::ByLayer : ColorMethod::ByBlock);
    return convertColorDwg2Dgn(color, value, &reference);
  });
  take(looks.weight, 2, celloverride::kWeight, [&](bool ofLayer, std::uint32_t& value) {
    return convertLineWeightDwg2Dgn(ofLayer ? lineweight::kByLayer : lineweight::kByBlock, value, &reference);
  });
  take(looks.linetype, 4, celloverride::kLineStyle, [&](bool ofLayer, std::uint32_t& value) {
    const KyDbObjectId linetype = ofLayer ? file.getByLayerLinetypeId() : file.getByBlockLinetypeId();
    return convertLineStyleDwg2DgnV7(linetype, value, &reference);
  });
  const KyDbObjectId layer = reference.layer();
  if (file.getObjectFlag(layer) || !looks.level.own || looks.ownLayer == layer) {
    handed.flags |= celloverride::kLevel;
  } else if (looks.level.isMixed()) {
    handed.mixed.back() = findLevelOf(reference, file);
  }
  return handed;
}

bool MsV7ExportedBlocks::getBlockMatrix(KyDbObjectId block, KyGeMatrix3d& matrix) const {
  const auto found = m_blocks.find(block);
  if (found == m_blocks.end() || !found->second.matrix) return false;
  matrix = *found->second.matrix;
  return true;
}

bool MsV7ExportedBlocks::findDefinition(KyDbObjectId block, const MsV7HandedLooks::Values& looks,
                                        MsV7SharedCellDef*& found) const {
  const auto known = m_blocks.find(block);
  return known != m_blocks.end() && lookUp(known->second.definitions, looks, found);
}

void MsV7ExportedBlocks::setDefinition(KyDbObjectId block, const MsV7HandedLooks::Values& looks,
                                       MsV7SharedCellDef* definition) {
  m_blocks[block].definitions[looks] = definition;
}

Status MsV7ExportedBlocks::findOrMake(const KyDbBlockReference& reference, const MsV7HandedLooks& looks,
                                      MsV7Database& file, MsV7SharedCellDef*& definition) {
  definition = nullptr;
  const KyDbObjectId block = reference.block();
  auto& blocks = file.conversionData<MsV7ExportedBlocks>();
  if (blocks.findDefinition(block, looks.mixed, definition) || !MsNesting().fits()) return Status::Ok;
  blocks.setDefinition(block, looks.mixed, nullptr);  // a block can hold itself

  std::vector<const KyDbEntity*> around;
  if (looks.mixed != MsV7HandedLooks::Values()) {
    const MsBlockStack outer = MsTransContext::current()->blockReferences();
    around.assign(outer.begin(), outer.end());
    around.push_back(&reference);
  }
  const MsBlockScope inside(around);
  if (Status status = make(block, &reference, file, definition); failed(status)) return status;
  blocks.setDefinition(block, looks.mixed, definition);
  return Status::Ok;
}

Status MsV7ExportedBlocks::makeForAll(KyDbObjectId block, Dependent dependent, MsV7Database& file) {
  auto& blocks = file.conversionData<MsV7ExportedBlocks>();
  if (!blocks.m_blocks[block].definitions.empty()) return Status::Ok;
  const MsBlockLooks& looks = file.conversionData<MsBlockTests>().looksOf(block);
  const bool isMixed =
      looks.color.isMixed() || looks.weight.isMixed() || looks.linetype.isMixed() || looks.level.isMixed();
  const bool isDependent = isMixed || (!looks.linetype.own && isArrowhead(block, *currentDwgDatabase()));
  if (isDependent && dependent == Dependent::Wait) return Status::Ok;
  MsV7SharedCellDef* definition = nullptr;
  blocks.setDefinition(block, {}, nullptr);
  const Status status = make(block, nullptr, file, definition);
  if (succeeded(status)) blocks.setDefinition(block, {}, definition);
  return status;
}

// The first definition keeps the name of the block, and tells its losses.
Status MsV7ExportedBlocks::make(KyDbObjectId blockId, const KyDbBlockReference* reference, MsV7Database& file,
                                MsV7SharedCellDef*& definition) {
  const KyDbOpened<KyDbBlockTableRecord> record(blockId, OpenMode::Read);
  if (!record) return record.status();
  auto& blocks = file.conversionData<MsV7ExportedBlocks>();
  Block& block = blocks.m_blocks[blockId];
  const bool isFurther = std::ranges::any_of(block.definitions, [](const auto& made) { return made.second; });
  std::optional<MsToldLossesScope> told;
  if (blocks.m_areLossesTold || isFurther) told.emplace();

  auto made = std::make_unique<MsV7SharedCellDef>(file.is3D());
  bool handled = false;
  const MsV7DashedPlace dashes(*record, reference, file);
  if (Status status = made->fromDwgEntity(record.get(), handled); failed(status) || !handled) return status;
  made->setDefinitionName(isFurther ? file.makeFurtherCellName(*record, block.lastNumber) : file.cellNameOf(*record));
  definition = &MsV7SharedCellDef::addToFile(file, std::move(made));
  return Status::Ok;
}
