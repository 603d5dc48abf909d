// Tags become attributes of the block references that their targets became, attribute definitions, or texts.
#include "common/blocks/attributes.h"
#include "core/session/first_failure.h"
#include "core/session/options.h"
#include "core/session/posting.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "text/format_codes.h"
#include "text/justification.h"
#include "text/text_placement.h"
#include "v7/annotation/placed_tags.h"
#include "v7/annotation/tag.h"
#include "v7/annotation/text.h"
#include "v7/cells/cell.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"
#include "v7/geometry/arc.h"
#include "v7/geometry/ellipse.h"
#include "v7/geometry/shape.h"
#include "v7/multilines/mline.h"

namespace {

// Tags count the rows of vertical text along the column.
MsTextModes modesOf(int justification, bool isVertical) {
  const MsTextModes modes = convertTextJustDgn2Dwg(justification);
  // Only even groups of three codes pass: 0 to 2, 6 to 8 and 12 to 14. So 7 passes, as 7 / 3 is 2,
  // while 4 (group 1) and 15 get the default modes.
  const bool isKnown = justification <= 14 && justification / 3 % 2 == 0;
  if (!isKnown) return {};
  if (!isVertical) return modes;
  // The remainder alone decides for a column: 6 and 12 both give the horizontal mode of value 0,
  // and 8 gives the one of value 2.
  return {static_cast<TextHorizontalMode>(justification % 3), TextVerticalMode::Baseline};
}

// The cast is unchecked, so the caller must have matched the type code first, and is3D must tell
// the element's real class. Points of 2D elements get z = 0.
template <class In2D, class In3D>
KyGePoint3d originOf(const MsV7Element& element, bool is3D) {
  if (is3D) return static_cast<const In3D&>(element).getOrigin();
  const KyGePoint2d origin = static_cast<const In2D&>(element).getOrigin();
  return {origin.x, origin.y, 0.0};
}

KyGePoint3d firstVertexOf(const MsV7Element& shape, bool is3D) {
  if (is3D) return static_cast<const MsV7Shape3D&>(shape).getVertexAt(0);
  const KyGePoint2d vertex = static_cast<const MsV7Shape2D&>(shape).getVertexAt(0);
  return {vertex.x, vertex.y, 0.0};
}

// The attributes of block references that no tag has filled yet, by reference and tag.
using FreeAttributes = std::unordered_map<KyDbObjectId, MsV7PlacedTags<KyDbObjectId>>;

// The nearest attribute of that tag which no other tag has filled; null without one. The definitions of blocks within
// the block can have given the reference several.
KyDbObjectId takeAttribute(const KyDbBlockReference& reference, const KyString& tag, const KyGePoint3d& point,
                           FreeAttributes& attributes) {
  // Only the first tag on a reference lists its attributes. Later ones find the entry and skip the
  // loop, since a new list would offer attributes again that were filled before. What
  // toDwgAttribute appends afterwards is not put in the list either.
  const auto [known, isNew] = attributes.try_emplace(reference.objectId());
  for (int i = 0; isNew && i < reference.numAttributes(); ++i) {
    const KyDbOpened<KyDbAttribute> attribute = reference.openAttribute(i, OpenMode::Read);
    if (attribute) known->second.add(attribute->tag(), attribute->position(), attribute->objectId());
  }
  return known->second.takeNearest(tag, point).value_or(KyDbObjectId());
}

// The set by its number, as a component of the owner or anywhere in the file.
const MsV7TagSet* findTagSet(std::uint32_t id, const MsV7Element* owner) {
  // A component of the owner wins over an element of the file with the same number. With a null
  // owner the loop does not run.
  for (std::size_t i = 0; owner && i < owner->getChildCount(); ++i) {
    const MsV7TagSet* set = MsV7TagSet::cast(owner->getChild(i));
    if (set && set->getSetId() == id) return set;
  }
  return MsV7TagSet::cast(currentV7Database()->findElementById(id));
}

}  // namespace

// Gives the design point that toDwgEntity adds the tag's origin to. A change to the choice for one
// type moves the tags on elements of that type.
KyGePoint3d MsV7Tag::anchorOf(const MsV7Element& target, bool is3D) {
  KyGePoint3d point;
  switch (target.getType()) {
    case v7::type::kCell:
      return static_cast<const MsV7Cell&>(target).getOrigin();
    case v7::type::kSharedCell:
      (void)static_cast<const MsV7SharedCell&>(target).getOrigin(point);  // the design's origin when it is lost
      return point;
    case v7::type::kShape:
      return firstVertexOf(target, is3D);
    case v7::type::kMLine:
      (void)static_cast<const MsV7MLine&>(target).getVertexPoint(0, point);  // likewise
      return point;
    case v7::type::kTextNode:
    case v7::type::kText:
      // The middle of the range: low (0, 0) and high (10, 4) give (5, 2).
      return target.getRangeLow() + (target.getRangeHigh() - target.getRangeLow()) * 0.5;
    case v7::type::kCurve:
    case v7::type::kComplexChain:
    case v7::type::kComplexShape:
      return target.getRangeLow();
    case v7::type::kEllipse:
      return originOf<MsV7Ellipse2D, MsV7Ellipse3D>(target, is3D);
    case v7::type::kArc:
      return originOf<MsV7Arc2D, MsV7Arc3D>(target, is3D);
    default:
      if (const MsV7GrElement* graphic = MsV7GrElement::cast(&target)) (void)graphic->getStartPoint(point);
      return point;  // the design's origin for elements that start nowhere
  }
}

// The signs of the multipliers only say mirrored, so the absolute values are compared. Converting
// needs this test first, because applyToDwgText divides by the height.
bool MsV7Tag::isShown() const {
  return m_isPlain && std::abs(m_lengthMultiplier) >= kTiny && std::abs(m_heightMultiplier) >= kTiny;
}

// ---- A text, or an attribute of the target.

const MsV7Element* MsV7Tag::findTarget(const MsV7Database& file) const {
  // A tag in offset form has no target and stands at m_offset itself. Otherwise a target that is
  // set already spares the search by element id.
  if (m_isOffsetForm) return nullptr;
  return m_target ? m_target : file.findElementById(m_targetElementId);
}

// Ok with a null object means that there is nothing to post: the tag is not shown, or its value
// went to the block reference. Otherwise the tag becomes a text.
Status MsV7Tag::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  object.reset();
  MsV7Database* file = currentV7Database();
  if (!file || !isShown()) return Status::Ok;
  const MsV7Element* target = findTarget(*file);
  KyGePoint3d point = m_offset;
  if (target) {
    const KyGePoint3d anchor = anchorOf(*target, m_place.is3D());
    // The origin of a tag with a target is an offset from the anchor: anchor (100, 50, 0) and
    // origin (5, -2, 0) give (105, 48, 0).
    point = anchor + (m_origin - KyGePoint3d());
    bool isAttribute = false;
    const bool isCell = target->getType() == v7::type::kCell || target->getType() == v7::type::kSharedCell;
    if (isCell && !getCellImportOption()) {
      if (Status status = toDwgAttribute(*target, point, isAttribute); failed(status)) return status;
    }
    // A text as well would show the value twice.
    if (isAttribute) return Status::Ok;
  }

  auto text = std::make_unique<KyDbText>();
  if (Status status = applyToDwgText(*text, point); failed(status)) return status;
  if (m_isInvisible) text->setVisibility(Visibility::Invisible);  // a new text takes any
  if (Status status = applySymbology(*text); failed(status)) return status;
  object = std::move(text);
  return Status::Ok;
}

// Works for texts, attributes and definitions alike, with the point in design coordinates. It
// overwrites the string with the tag's own value, so callers that want another string must set it
// afterwards.
Status MsV7Tag::applyToDwgText(KyDbText& text, const KyGePoint3d& point) const {
  KyDbObjectId style;
  if (Status status = currentV7Database()->createTextStyleForFont(m_font, m_isVertical, style); failed(status)) {
    return status;
  }
  const bool isBackwards = m_lengthMultiplier < 0.0;
  const bool isUpsideDown = m_heightMultiplier < 0.0;
  const double height = v7::textSizeOf(std::abs(m_heightMultiplier));
  const KyGePoint3d place = m_place.toDwg(point);
  const MsTextModes modes = modesOf(m_justification, m_isVertical);
  FirstFailure result;
  result.add(text.setTextStyle(style));
  result.add(text.setHeight(convertLengthDgn2Dwg(height)));
  // The ratio of two sizes needs no conversion to drawing units: length 3 and height 2 give 1.5.
  result.add(text.setWidthFactor(
      std::clamp(v7::textSizeOf(std::abs(m_lengthMultiplier)) / height, kLeastDwgWidthFactor, kMostDwgWidthFactor)));
  result.add(text.setOblique(m_hasSlant ? limitDwgOblique(m_slant) : 0.0));
  result.add(text.setTextString(applyUnderlineOverlineCodes(m_displayText, m_isUnderlined, false)));
  result.add(m_place.orientDwgText(text));
  result.add(text.mirrorInX(isBackwards));
  result.add(text.mirrorInY(isUpsideDown));
  result.add(text.setHorizontalMode(modes.horizontal));
  result.add(text.setVerticalMode(modes.vertical));
  result.add(text.setPosition(place));
  result.add(text.setAlignmentPoint(place));
  return result.status();
}

// A reference has an attribute for each definition of its block already, with the value that the definition gives.
Status MsV7Tag::toDwgAttribute(const MsV7Element& target, const KyGePoint3d& point, bool& isMade) {
  // While isMade is false, an Ok return leaves the tag to toDwgEntity, which makes a text of it.
  isMade = false;
  MsV7Database* file = currentV7Database();
  KyDbObjectId id;
  // The target must have its object already; without one the tag becomes a text.
  if (!file->getFirstObjectIdForElement(&target, id)) return Status::Ok;
  KyDbOpened<KyDbBlockReference> reference(id, OpenMode::Write);
  if (!reference || reference->isA() != KyDbBlockReference::desc()) return Status::Ok;
  if (isNonLayoutBlock(reference->ownerId())) return Status::Ok;  // all references to that block would show the value

  const MsV7TagSet* set = findTagSet(m_setId, nullptr);
  const MsV7TagDefinition* known = set ? set->findDefinition(m_definitionId) : nullptr;
  // A copy, since the names filled in below must not get into the set. A tag without a known
  // definition goes on with the defaults of the struct, as text that is not constant.
  MsV7TagDefinition from = known ? *known : MsV7TagDefinition();
  if (from.name.isEmpty()) from.name = L"Anonymous";
  if (from.prompt.isEmpty()) from.prompt = L"No Description";
  isMade = true;
  const KyString shown = applyUnderlineOverlineCodes(m_displayText, m_isUnderlined, false);
  // A constant that the block shows with this value already needs no attribute. As isMade is true
  // by now, no text appears either.
  if (from.isConstant && showsConstant(reference->block(), from.name, shown)) return Status::Ok;

  KyDbOpened<KyDbAttribute> attribute;
  const KyDbObjectId own =
      takeAttribute(*reference, from.name, m_place.toDwg(point), file->conversionData<FreeAttributes>());
  if (!own.isNull()) {
    attribute = {own, OpenMode::Write};
  } else {
    if (Status status = addDwgDefinition(set, from, point, *reference); failed(status)) return status;
    attribute = appendCountedAttribute(*reference, std::make_unique<KyDbAttribute>(KyGePoint3d(), shown, from.name));
    if (attribute) file->addImportedText(attribute->objectId());
  }
  if (!attribute) return attribute.status();
  return fillAttribute(*attribute, point);
}

// An attribute that was taken may still have the value and visibility of its definition; those of
// the tag replace both. Each step runs only if the one before succeeded.
Status MsV7Tag::fillAttribute(KyDbAttribute& attribute, const KyGePoint3d& point) {
  Status status = applySymbology(attribute);
  if (!failed(status)) status = applyToDwgText(attribute, point);
  if (!failed(status)) status = attribute.setInvisible(m_isInvisible);
  return failed(status) ? status : applyColor(attribute);
}

// Many references share the block, so it gets one definition for each name and no constant, which all of them would
// show. A new reference has the value that the tag set proposes.
Status MsV7Tag::addDwgDefinition(const MsV7TagSet* set, const MsV7TagDefinition& from, const KyGePoint3d& point,
                                 const KyDbBlockReference& reference) {
  const KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Write);
  if (!block) return block.status();
  if (!currentV7Database()->conversionData<MsDefinedTags>().add(*block, from.name)) return Status::Ok;
  auto made = std::make_unique<KyDbAttributeDefinition>(KyGePoint3d(), KyString(), from.name, from.prompt);
  if (Status status = applySymbology(*made); failed(status)) return status;
  if (Status status = applyToDwgText(*made, point); failed(status)) return status;
  // Must come after applyToDwgText, which wrote the value of this one tag; new references are to
  // get the default of the set.
  if (Status status = made->setTextString(from.showDefault()); failed(status)) return status;
  if (Status status = applyColor(*made); failed(status)) return status;
  // The place was set as the reference shows it, but a definition lives in the block's own
  // coordinates. For a block with its base at 0, inserted at (100, 50) with scale 2 and no
  // rotation, (110, 54) becomes (5, 2).
  if (Status status = made->transformBy(reference.blockTransform().inverse()); failed(status)) return status;
  made->setInvisible(from.isInvisible);  // a new definition takes any
  made->setPreset(from.isPreset);
  made->setVerifiable(from.isVerifiable);
  if (Status status = set ? set->keepOrigin(from, *made) : Status::Ok; failed(status)) return status;
  const auto definition = appendCountedEntityWithId(block.get(), std::move(made));
  return definition ? Status::Ok : definition.status();
}

// ---- A definition in the block of a cell or a shared cell definition.

Status MsV7Tag::toDwgAttributeDefinition(const MsV7Element& owner, const KyGePoint3d& basePoint,
                                         std::unique_ptr<KyDbAttributeDefinition>& definition) {
  definition.reset();
  if (!currentV7Database()) return Status::MissingObject;
  const MsV7TagSet* set = findTagSet(m_setId, &owner);
  std::unique_ptr<KyDbAttributeDefinition> made = set ? set->makeDwgAttributeDefinition(m_definitionId) : nullptr;
  // Once there is a definition, the set and its entry for the id exist too, so the next line may
  // dereference both.
  if (!made || !isShown()) return Status::Ok;
  if (Status status = set->keepOrigin(*set->findDefinition(m_definitionId), *made); failed(status)) return status;
  // No target counts here: base point (10, 10) and offset (1, 2) give (11, 12), and an origin of
  // (3, 0) moves a relative tag on to (14, 12).
  KyGePoint3d point = basePoint + (m_offset - KyGePoint3d());
  if (m_isRelativeToOrigin) point = point + (m_origin - KyGePoint3d());
  if (Status status = applySymbology(*made); failed(status)) return status;
  if (Status status = applyToDwgText(*made, point); failed(status)) return status;
  if (Status status = applyColor(*made); failed(status)) return status;  // references copy it before it is posted
  // Only ever turned on, so a definition that is invisible in the set stays so.
  if (m_isDefinitionInvisible) made->setInvisible(true);                 // a new definition takes any
  definition = std::move(made);
  return Status::Ok;
}

KyString MsV7Tag::showDefault(const MsV7Element& owner) const {
  const MsV7TagSet* set = findTagSet(m_setId, &owner);
  const MsV7TagDefinition* definition = set ? set->findDefinition(m_definitionId) : nullptr;
  return definition ? definition->showDefault() : KyString();
}
