// Blocks as shared cell definitions, and the definition of the figure that marks points.
#include <unordered_set>

#include "common/blocks/cell_contents.h"
#include "common/blocks/shared_cells.h"
#include "common/drawing/entity_filters.h"
#include "common/drawing/flatness.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "v8/cells/components.h"
#include "v8/cells/exported_tag_sets.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/cells/tag.h"
#include "v8/element/factories.h"
#include "v8/element/xdata.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/geometry/ellipse.h"
#include "v8/geometry/line.h"
#include "v8/geometry/shape.h"
#include "v8/text/text_node.h"

// The block that is being converted.
struct MsSharedCellDef::Source {
  const KyDbBlockTableRecord& block;
  MsDatabase& file;
  // Unset when the base point is at zero already; the entities are then converted where they
  // stand.
  std::optional<KyGeMatrix3d> toOrigin{};
  bool is3d = false;
  bool isOfDimension = false;
  std::optional<bool> isDynamic{};  // found out when it matters: that can take a walk over the drawing
};

namespace {

// Guards against blocks that hold themselves. fromDwgEntity finds the id here and returns Ok with
// handled false, addToDictionary makes Incomplete of that, and the reference goes without a
// definition.
struct OpenBlocks : std::unordered_set<KyDbObjectId> {};  // whose entities are being converted

// Points are those of a block for as long as this lives.
class InsideBlock {
 public:
  // The exchange saves the old flag and sets the new one in one step. If the flag was clear at
  // first, the outer guard saves false and a nested one saves true, so the end of the nested one
  // leaves it set.
  InsideBlock(KyDbObjectId block, MsDatabase& file)
      : m_block(block), m_file(file), m_noGlobalOrigin(std::exchange(MsTransContext::current()->noGlobalOrigin, true)) {
    m_file.conversionData<OpenBlocks>().insert(m_block);
  }
  // Runs on failed returns too. An id left behind would make later exports of the block
  // Incomplete.
  ~InsideBlock() {
    m_file.conversionData<OpenBlocks>().erase(m_block);
    MsTransContext::current()->noGlobalOrigin = m_noGlobalOrigin;
  }
  InsideBlock(const InsideBlock&) = delete;
  InsideBlock& operator=(const InsideBlock&) = delete;

 private:
  KyDbObjectId m_block;
  MsDatabase& m_file;
  bool m_noGlobalOrigin;
};

// The states of a block that changes its shape are anonymous blocks; their references tell.
bool isDynamicBlock(const KyDbBlockTableRecord& block) {
  // A named block is asked itself. For an anonymous one the first reference speaks for the rest;
  // without references, or when they cannot be read, the block counts as not dynamic and its
  // hidden entities are kept.
  if (!block.isAnonymous()) return KyDbDynBlockReference(block.objectId()).isDynamicBlock();
  KyDbObjectIdArray references;
  return succeeded(block.getBlockReferenceIds(references)) && !references.isEmpty() &&
         KyDbDynBlockReference(references[0]).isDynamicBlock();
}

// Converts first and adds to the dictionary after that, so a block that fails or yields nothing
// leaves no definition of its own there.
Status addToDictionary(const KyDbBlockTableRecord& block, MsSharedCellDef*& definition, MsDatabase& file) {
  definition = nullptr;
  auto made = std::make_unique<MsSharedCellDef>();
  bool handled = false;
  if (Status status = made->fromDwgEntity(&block, handled); failed(status)) return status;
  if (!handled) return Status::Incomplete;
  MsSharedCellDef* added = made.get();
  if (Status status = file.getDictionary().addSharedCellDef(std::move(made)); failed(status)) return status;
  definition = added;
  // findSharedCellDefOfBlock goes by this entry, so a second reference to the block finds the
  // definition instead of making another.
  file.setElementIdForDwgId(block.objectId(), added->getElementId());
  file.setDwgIdForElement(added->getElementId(), block.objectId());
  return added->resolveDependencies();
}

}  // namespace

Status exportBlockAsSharedCellDef(const KyDbBlockTableRecord& block, MsSharedCellDef*& definition, MsDatabase& file) {
  const Status status = addToDictionary(block, definition, file);
  // Success implies a definition, since a block that yields none comes back as Incomplete.
  return failed(status) ? status : file.getDictionary().addToDictionaryModel(*definition);
}

Status exportBlockIdAsSharedCellDef(KyDbObjectId blockId, MsSharedCellDef*& definition) {
  const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
  if (!block) return block.status();
  MsDatabase* file = currentV8Database();
  return file ? addToDictionary(*block, definition, *file) : Status::MissingObject;
}

MsSharedCellDef* findSharedCellDefOfBlock(KyDbObjectId block, const MsDatabase& file) {
  std::uint64_t id = 0;
  return file.findElementIdForDwgId(block, id) ? file.getDictionary().findSharedCellDefById(id) : nullptr;
}

// ---- Blocks.

Status MsSharedCellDef::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbBlockTableRecord* block = KyDbBlockTableRecord::cast(object);
  if (!block) return Status::MissingObject;
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  // Neither case is a failure, and both leave handled false. The test has to come before the guard
  // below, which enters the id of this very block into the set.
  if (file->conversionData<OpenBlocks>().contains(block->objectId()) || !m_nesting.fits()) return Status::Ok;

  // Names that start with *D are those of the blocks that draw dimensions; addComponent treats the
  // points in them apart.
  Source source{.block = *block, .file = *file, .isOfDimension = block->name().startsWith(L"*D")};
  // Settled before the first component, because each one is created with this flag.
  if (Status status = blockNeeds3d(block, FollowReferences::No, v8::takes, source.is3d); failed(status)) return status;
  const KyGePoint3d& base = block->origin();
  // A base point of (100, 50, 0) gives a translation by (-100, -50, 0), and an entity at (130, 50,
  // 0) lands at (30, 0, 0). A base point off the plane z = 0 makes the definition 3D, as the shift
  // lifts flat entities out of that plane.
  if (std::max({std::abs(base.x), std::abs(base.y), std::abs(base.z)}) >= kTiny) {
    source.toOrigin = KyGeMatrix3d::translation(KyGePoint3d() - base);
    source.is3d |= std::abs(base.z) >= kTiny;
  }
  m_name = block->isAnonymous() ? block->name() : file->legalizeBlockName(block->name(), NameSide::Dgn);
  if (m_name == kPointDisplay) m_name = file->legalizeBlockName(m_name, NameSide::Dgn);  // or it would become points
  m_description = limitNameLength(block->comments(), NameSide::Dgn);

  // Has to live through the loop: a reference among the entities can lead back to fromDwgEntity,
  // which must then see this block as open.
  const InsideBlock ownCoordinates(block->objectId(), *file);
  const MsNestingScope inside(m_nesting);
  const Status status = forEachEntity(*block, [&](KyDbEntity& entity) { return addEntity(entity, source); });
  if (failed(status)) return status;
  // Counted after the loop, since one entity can give several components, or none.
  expectComponents(getComponentCount());
  getRange();
  handled = true;
  return Status::Ok;
}

Status MsSharedCellDef::addEntity(KyDbEntity& entity, Source& source) {
  const bool isHidden = entity.visibility() == Visibility::Invisible;
  // Looked up at the first hidden entity and kept for the later ones.
  if (isHidden && !source.isDynamic) source.isDynamic = isDynamicBlock(source.block);
  // A hidden entity is dropped from a dynamic block, where it belongs to another state, but is
  // converted from other blocks. The optional has a value whenever it is read here, because
  // isHidden is tested first.
  const bool isLeftOut = (isHidden && *source.isDynamic) || !source.file.hasExportedLayer(entity.layerName());
  if (entity.isA() != KyDbAttributeDefinition::desc()) {
    const auto add = [&](const KyDbEntity& part) { return addComponent(part, entity.objectId(), source); };
    return isLeftOut ? Status::Ok : forEachTextPart(entity, add);
  }
  if (isLeftOut) return Status::Ok;
  // The copy must outlive the reference below, which points to it. The tag is still looked up by
  // the id of the entity in the block.
  const std::unique_ptr<KyDbEntity> moved = source.toOrigin ? movedCopy(entity, *source.toOrigin) : nullptr;
  const auto& definition = static_cast<const KyDbAttributeDefinition&>(moved ? *moved : entity);
  MsTags tags;
  const MsTagOfSet tag = findTagOfDefinition(entity.objectId(), source.block, source.file);
  if (Status status = MsTag::fromDwgAttributeDefinition(definition, source.is3d, tag, tags); failed(status))
    return status;
  for (auto& tag : tags) takeComponent(std::move(tag), entity.objectId(), source.file);
  return Status::Ok;
}

Status MsSharedCellDef::addComponent(const KyDbEntity& part, KyDbObjectId id, const Source& source) {
  // In the block of a dimension a point becomes a line, not an instance of the point display.
  const bool isDefiningPoint = source.isOfDimension && KyDbPoint::cast(&part);
  std::unique_ptr<MsElement> component =
      isDefiningPoint ? createForType(dgntype::kLine, source.is3d) : createForEntity(&part, source.is3d);
  if (!component) recordLostEntity(part, v8::takes);
  // The links of fields belong to a model.
  if (MsTextNode* node = MsTextNode::cast(component.get()); node && part.hasFields()) node->setFieldLinks(false);
  const Status status = fillComponent(component, part, source.toOrigin ? &*source.toOrigin : nullptr);
  if (component) takeComponent(std::move(component), id, source.file);
  return status;
}

void MsSharedCellDef::takeComponent(std::unique_ptr<MsElement> component, KyDbObjectId id, MsDatabase& file) {
  // The definition ends up on the level of the component that is taken last.
  setLevelId(component->getLevelId());
  file.registerWrapperTree(*component);
  file.setElementIdForDwgId(id, component->getElementId());
  file.setDwgIdForElement(component->getElementId(), id);
  addChild(std::move(component));
}

// ---- Points.

Status MsSharedCellDef::buildPointDisplay(std::uint16_t mode, double size) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  m_name = kPointDisplay;
  if (!file->getRegAppHeader()) return Status::MissingObject;
  const std::uint64_t application = findOwnApplicationId(*file);
  if (application == 0) return Status::Ok;
  addXDataItem({xdatacode::kApplication, application});
  addXDataItem({xdatacode::kShort, static_cast<std::int16_t>(mode)});
  addXDataItem({xdatacode::kReal, size});
  // A positive size is a length and is kept a second time, converted. Zero and negative sizes are
  // relative to the view, so there is no such length and the list ends one item earlier.
  if (size > 0.0) addXDataItem({xdatacode::kReal, convertLengthDwg2Dgn(size)});

  MsPointFigure figure;
  if (Status status = makePointFigure(mode, size, figure); failed(status)) return status;
  const auto add = [&](std::unique_ptr<MsGrElement> element) {
    element->getRange();
    addChild(std::move(element));
  };
  for (const auto& [start, end] : figure.lines) {
    auto line = std::make_unique<MsLine>(is3d());
    line->setStartPoint({start.x, start.y, 0.0});
    line->setEndPoint({end.x, end.y, 0.0});
    add(std::move(line));
  }
  if (figure.circleRadius) {
    auto circle = std::make_unique<MsEllipse>(is3d());
    circle->setPrimaryAxis(*figure.circleRadius);
    circle->setSecondaryAxis(*figure.circleRadius);
    add(std::move(circle));
  }
  if (!figure.square.empty()) {
    auto square = std::make_unique<MsShape>(is3d());
    for (const KyGePoint2d& corner : figure.square) square->appendVertex({corner.x, corner.y, 0.0});
    add(std::move(square));
  }
  getRange();
  return Status::Ok;
}
