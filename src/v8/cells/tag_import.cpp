// Tags become attributes of the block references that their targets became, attribute definitions, or texts.
#include <unordered_set>

#include "common/blocks/attributes.h"
#include "core/session/first_failure.h"
#include "core/session/options.h"
#include "core/session/scopes.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "text/format_codes.h"
#include "text/justification.h"
#include "text/text_placement.h"
#include "v8/cells/cell.h"
#include "v8/cells/shared_cell.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/cells/tag.h"
#include "v8/file/database.h"
#include "v8/text/style_conversion.h"

namespace {

// What was made of a cell's component has been moved by this, into the cell's block.
KyGeMatrix3d movementOf(KyDbObjectId made, const MsDatabase& file) {
  // The owner tells whether the object lies in the block of a cell. If it doesn't, or the cell has
  // no recorded movement, the result is the identity, which applyToDwgText skips.
  const KyDbOpened<KyDbObject> object(made, OpenMode::Read);
  std::uint64_t cell = 0;
  KyGeMatrix3d movement;
  const bool isInCell = object && file.findElementIdForDwgId(object->ownerId(), cell);
  return isInCell && file.findCellMovement(cell, movement) ? movement : KyGeMatrix3d();
}

// Whether the instance of that id lies within the definition. The matrix is then taken on into its block.
bool isUnderTargetInstance(std::uint64_t id, const MsSharedCellDef* definition, const MsDatabase& file,
                           KyGeMatrix3d& matrix, std::unordered_set<const MsSharedCellDef*>& seen) {
  MsNesting level;
  // The set ends the search in definitions that contain each other, and spares a second search of
  // one that was reached before. The level limits the depth.
  if (!definition || !level.fits() || !seen.insert(definition).second) return false;
  const MsNestingScope inside(level);
  for (std::size_t i = 0; i < definition->getChildCount(); ++i) {
    const MsSharedCell* instance = MsSharedCell::cast(definition->getChild(i));
    if (!instance) continue;
    // The outer matrix stands on the left, so a point of the inner block goes through the instance
    // first and then through what encloses it. Working on a copy keeps a branch without a match
    // from changing the caller's matrix.
    KyGeMatrix3d inner = matrix * instance->getTransform();
    if (instance->getElementId() == id ||
        isUnderTargetInstance(id, instance->findDefinition(file), file, inner, seen)) {
      // The transform of the instance that was found is included. With an outer matrix M, an
      // instance A and the wanted B within its definition, the result is M * A * B.
      matrix = inner;
      return true;
    }
  }
  return false;
}

// A text in place of an attribute looks as that would, which has some of its looks from its reference.
Status takeLooksOf(KyDbObjectId referenceId, KyDbText& text) {
  const KyDbOpened<KyDbEntity> reference(referenceId, OpenMode::Read);
  // The id is null when the target didn't become a plain block reference; the text then keeps its
  // own looks.
  if (!reference) return Status::Ok;
  FirstFailure result;
  // By-block color and layer 0 are the values that an attribute would take from its reference. Any
  // other color or layer is the text's own and stays.
  if (isByBlockEntityColor(KyCmEntityColor(text.color().color()))) result.add(text.setColor(reference->color()));
  if (text.layer().isNull() || text.layer() == reference->database()->layerZeroId())
    result.add(text.setLayer(reference->layer()));
  return result.status();
}

}  // namespace

bool MsTag::isShown() const {
  // Letters without a size are left out here, which also protects the division of width by height
  // in applyToDwgText. Being invisible isn't enough to drop a tag, since it can become an
  // invisible attribute; only with the marker of map data is it skipped.
  return m_definition.type != kListValue && std::abs(m_look.width) >= kTiny && std::abs(m_look.height) >= kTiny &&
         !(isInvisible() && hasMapXDataMarker());
}

const MsDgnStoreHeader* MsTag::findSet(const MsDatabase& file) const {
  const MsElement* set = file.findElement(file.findDependencyTarget(m_setId));
  // The type is tested before the cast, as the id could lead to another element. Callers take null
  // as a tag without a set and mostly fall back to a text.
  return set && set->getType() == dgntype::kStoreHeader ? static_cast<const MsDgnStoreHeader*>(set) : nullptr;
}

// Of an attribute definition that stood alone in a drawing. Null for every other tag.
const MsTagDefinition* MsTag::findLoneDefinition(const MsDatabase& file) const {
  const MsDgnStoreHeader* set = m_targetId == 0 && !getCellImportOption() ? findSet(file) : nullptr;
  // The name of the set tells a lone definition from other tags without a target. The result can
  // still be null if the set lacks that number.
  return set && set->getSetName().startsWith(MsDgnStoreHeader::kStemOfOne) ? set->getTagDefinition(m_definition.id)
                                                                           : nullptr;
}

// Null unless it became a plain block reference. Within a definition it becomes one for each variant: the last is
// meant.
KyDbObjectId MsTag::findDwgTarget(const MsDatabase& file) const {
  KyDbObjectIdArray made;
  if (!file.findDwgIdsForElement(file.findDependencyTarget(m_targetId), made)) return {};
  const KyDbObjectId id = made[made.length() - 1];
  const KyDbOpened<KyDbObject> object(id, OpenMode::Read);
  // The class is compared exactly, so an object of a class derived from the block reference is
  // refused too.
  return object && object->isA() == KyDbBlockReference::desc() ? id : KyDbObjectId();
}

Status MsTag::applyToDwgText(KyDbText& text, const KyGeMatrix3d& moved) const {
  KyDbObjectId style;
  if (Status status = findDwgTextStyleForText(style, m_look.dgnStyleId, m_look.font, m_look.isVertical);
      failed(status)) {
    return status;
  }
  // In vertical text the two sizes change places: letters 800 wide and 1000 high give a text
  // height of 800 and a width factor of 1.25, where horizontal text gets 1000 and 0.8.
  const double height = std::abs(m_look.isVertical ? m_look.width : m_look.height);
  const double width = std::abs(m_look.isVertical ? m_look.height : m_look.width);
  const KyGePoint3d point = convertPointDgn2Dwg(m_place.origin);
  const MsTextModes modes = convertTextJustDgn2Dwg(static_cast<int>(m_look.justification));
  FirstFailure result;
  result.add(applySymbology(text));
  if (!style.isNull()) result.add(text.setTextStyle(style));
  result.add(text.setHeight(convertLengthDgn2Dwg(height)));
  result.add(text.setWidthFactor(std::clamp(width / height, kLeastDwgWidthFactor, kMostDwgWidthFactor)));
  result.add(text.setOblique(m_look.isItalic ? limitDwgOblique(m_look.slant) : 0.0));
  result.add(
      text.setTextString(applyUnderlineOverlineCodes(getDisplayText(), m_look.isUnderlined, m_look.isOverlined)));
  // Must come before the rotation, which is measured in the plane of the normal that the text has
  // by then.
  if (is3d()) result.add(text.setNormal(m_place.normal()));
  // The direction is taken from the world into the plane of the text, where its angle to the X
  // axis is the rotation: (0, 1) gives a quarter turn.
  const KyGeVector3d along = m_place.along().transformBy(KyGeMatrix3d::worldToPlane(text.normal()));
  result.add(text.setRotation(std::atan2(along.y, along.x)));
  result.add(text.mirrorInX(m_look.isBackwards));
  result.add(text.mirrorInY(m_look.isUpsideDown));
  result.add(text.setHorizontalMode(modes.horizontal));
  result.add(text.setVerticalMode(modes.vertical));
  // The modes decide which of the two points places the text, so both get the same one.
  result.add(text.setPosition(point));
  result.add(text.setAlignmentPoint(point));
  if (!moved.isIdentity()) (void)text.transformBy(moved);  // refused: it stays as it was made
  return result.status();
}

// ---- A text, or an attribute.

Status MsTag::toDwgText(const KyString& shown, std::unique_ptr<KyDbText>& text) const {
  auto made = std::make_unique<KyDbText>();
  Status status = applyToDwgText(*made);
  if (succeeded(status)) status = made->setTextString(shown);
  // Handed over only on success, so a failure leaves the caller's pointer as it was.
  if (succeeded(status)) text = std::move(made);
  return status;
}

Status MsTag::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  // Nothing is made, and that is no failure: the object stays null with Ok.
  if (!isShown() || file->isConverted(file->findDependencyTarget(m_targetId))) return Status::Ok;
  // An attribute needs both a set and a target that became a block reference. With the cell option
  // on, the id stays null and the tag ends as a text.
  const KyDbObjectId reference = getCellImportOption() || !findSet(*file) ? KyDbObjectId() : findDwgTarget(*file);
  // The attribute is appended to the reference right here, so the object stays null for the
  // caller.
  if (!reference.isNull()) return toDwgAttribute(reference, movementOf(reference, *file), *file);
  if (const MsTagDefinition* definition = findLoneDefinition(*file)) {
    std::unique_ptr<KyDbAttributeDefinition> made;
    Status status = makeDwgDefinition(*definition, false, made);
    if (succeeded(status)) status = made->setTextString(definition->defaultText);  // the tag shows its name
    object = std::move(made);
    return status;
  }
  std::unique_ptr<KyDbText> text;
  const Status status = toDwgText(getDisplayText(), text);
  object = std::move(text);
  return status;
}

Status MsTag::finishDwgObject(KyDbObject& object) {
  // The common part comes first, since takeLooksOf replaces color and layer only where they would
  // come from the reference.
  const Status status = MsGrElement::finishDwgObject(object);
  KyDbText* text = getCellImportOption() ? KyDbText::cast(&object) : nullptr;
  return succeeded(status) && text ? takeLooksOf(findDwgTarget(*currentV8Database()), *text) : status;
}

bool MsTag::isValueOf(const MsCell& cell, const MsDatabase& file) const {
  // A tag without a target counts as a value of the cell that holds it. One with a target must
  // hang on this very cell, compared by the translated id.
  return !getCellImportOption() && findSet(file) &&
         (m_targetId == 0 || file.findDependencyTarget(m_targetId) == cell.getElementId());
}

// The reference is moved later, with its attributes.
Status MsTag::toDwgCellAttribute(KyDbObjectId reference) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  return isShown() ? toDwgAttribute(reference, {}, *file) : Status::Ok;
}

Status MsTag::toDwgComponent(std::unique_ptr<KyDbText>& text) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  if (!isShown() || file->isConverted(file->findDependencyTarget(m_targetId))) return Status::Ok;
  const KyDbObjectId reference = m_targetId ? findDwgTarget(*file) : KyDbObjectId();
  // A null text with Ok therefore has two meanings: the tag shows nothing, or its value went into
  // the reference as an attribute.
  if (getCellImportOption() || !findSet(*file) || reference.isNull()) return toDwgText(getDisplayText(), text);
  return toDwgAttribute(reference, movementOf(reference, *file), *file);
}

// A set that is called like its block needs no record: an export makes it anew.
Status MsTag::keepOrigin(const MsTagDefinition& from, const KyString& blockName, const MsDatabase& file,
                         KyDbAttributeDefinition& made) const {
  // Callers must have made sure that the tag has a set.
  const KyString& name = findSet(file)->getSetName();
  // The type counts as well as the name: in a block DOOR, a text tag of the set DOOR needs no
  // record, but an integer tag of the same set does, or its type would be lost.
  const bool isOfBlock = name == blockName && from.type == MsTagDefinition::Text;
  return isOfBlock || name.isEmpty() || name.startsWith(MsDgnStoreHeader::kStemOfOne)
             ? Status::Ok
             : keepTagOrigin({name, from.type}, made);
}

Status MsTag::toDwgAttribute(KyDbObjectId referenceId, const KyGeMatrix3d& moved, MsDatabase& file) {
  const KyDbOpened<KyDbBlockReference> reference(referenceId, OpenMode::Write);
  if (!reference) return reference.status();
  // The set must exist, which the callers test, but it can lack this number. The attribute then
  // gets a substitute name, and the block no definition.
  const MsTagDefinition* definition = findSet(file)->getTagDefinition(m_definition.id);
  if (definition) {
    if (Status status = defineInBlock(*definition, *reference, moved, file); failed(status)) return status;
  }
  auto made = std::make_unique<KyDbAttribute>();
  FirstFailure result;
  result.add(made->setTag(definition ? definition->name : file.legalizeTagName(L"IsolatedAttribute", NameSide::Host)));
  result.add(applyToDwgText(*made, moved));
  // With a default of "A", a value of one blank becomes empty. Without a default the blank is kept
  // as a real value.
  const bool isEmptied = definition && !definition->defaultText.isEmpty() && getDisplayText() == L" ";
  if (isEmptied) result.add(made->setTextString({}));  // an export wrote the blank so that the default doesn't show
  result.add(made->setInvisible(isInvisible()));
  result.add(made->setVisibility(Visibility::Visible));  // or no display mode could show it
  if (failed(result.status())) return result.status();
  // The reference takes ownership here, and the attribute has an object id from now on, which the
  // two steps after it rely on.
  const KyDbOpened<KyDbAttribute> attribute = appendCountedAttribute(*reference, std::move(made));
  if (!attribute) return attribute.status();
  file.addImportedText(attribute->objectId());
  return finishDwgObject(*attribute);
}

// The block gets a definition unless it has one of that name, with the value that the tag set proposes. The tag can
// belong to an instance within the block, whose own block is meant then.
Status MsTag::defineInBlock(const MsTagDefinition& definition, const KyDbBlockReference& reference,
                            const KyGeMatrix3d& moved, MsDatabase& file) const {
  KyDbObjectId blockId = reference.block();
  // Takes points of the block to where the reference shows them. Its inverse is used below to
  // bring the tag back into the block.
  KyGeMatrix3d fromBlock = reference.blockTransform();
  // The root differs from the target when the tag hangs on an instance inside the definition of
  // that target.
  if (m_dependencyRootId != 0 && m_dependencyRootId != m_targetId) {
    // Transforms within a definition are in its own coordinates, so no global origin may enter
    // while they are combined. The guard ends with this block, before the tag itself is placed.
    const MsGlobalOriginGuard ownCoordinates(KyGePoint3d::kOrigin);
    const std::uint64_t root = file.findDependencyTarget(m_dependencyRootId);
    std::unordered_set<const MsSharedCellDef*> seen;
    KyDbObjectId nestedId;
    (void)file.findDwgIdForElement(root, nestedId);  // null opens nothing
    const KyDbOpened<KyDbBlockReference> nested(nestedId, OpenMode::Read);
    // Only a match changes block and matrix, and both change together. Otherwise the definition
    // goes into the block of the outer reference.
    if (nested && isUnderTargetInstance(root, findSharedCellDefOfBlock(blockId, file), file, fromBlock, seen)) {
      blockId = nested->block();
    }
  }
  KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read);
  if (!block) return block.status();
  // Adding the name fails when the block already has it, so the first tag of a name makes the
  // definition and later ones leave it alone. Reading is enough for this test.
  if (!file.conversionData<MsDefinedTags>().add(*block, definition.name)) return Status::Ok;
  // The read access has to end before the same block is opened for writing.
  block.close();
  block = {blockId, OpenMode::Write};
  if (!block) return block.status();

  auto made = std::make_unique<KyDbAttributeDefinition>(KyGePoint3d(), KyString(), definition.name, definition.prompt);
  FirstFailure result;
  // First to where the tag shows, then back through the reference: with a block placed at (10, 0)
  // and a tag at (12, 1), the definition lies at (2, 1).
  result.add(applyToDwgText(*made, fromBlock.inverse() * moved));
  // Replaces the value of this one tag, which applyToDwgText has just set, by the default of the
  // set.
  result.add(made->setTextString(definition.showValue()));
  result.add(keepOrigin(definition, block->name(), file, *made));
  result.add(made->setVisibility(Visibility::Visible));
  result.add(made->setInvisible(isInvisible()));
  if (failed(result.status())) return result.status();
  const KyDbOpened<KyDbAttributeDefinition> added = appendCountedEntityWithId(block.get(), std::move(made));
  return added ? applyColorToEntity(*added) : added.status();
}

// ---- Within a shared cell definition. A tag that is visible there shows with every instance, as a constant does.

Status MsTag::toDwgAttributeDefinition(const KyString& blockName,
                                       std::unique_ptr<KyDbAttributeDefinition>& made) const {
  // Cleared first, so that the early returns leave null and the caller can tell that there is no
  // definition.
  made.reset();
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  const MsDgnStoreHeader* set = isShown() ? findSet(*file) : nullptr;
  const MsTagDefinition* definition = set ? set->getTagDefinition(m_definition.id) : nullptr;
  if (!definition) return Status::Ok;
  // A visible tag is passed as seemingly constant, an invisible one as not.
  const Status status = makeDwgDefinition(*definition, !isInvisible(), made);
  return failed(status) ? status : keepOrigin(*definition, blockName, *file, *made);
}

Status MsTag::makeDwgDefinition(const MsTagDefinition& definition, bool seemsConstant,
                                std::unique_ptr<KyDbAttributeDefinition>& made) const {
  made = std::make_unique<KyDbAttributeDefinition>(KyGePoint3d(), KyString(), definition.name, definition.prompt);
  FirstFailure result;
  // Name and prompt come from the set, but looks, place and text from this tag. A caller that
  // wants the default value has to set the text afterwards, as toDwgEntity does.
  result.add(applyToDwgText(*made));
  result.add(made->setVisibility(Visibility::Visible));
  result.add(restoreDefinitionFlags(*made, seemsConstant));
  return result.status();
}
