// Attributes, their definitions and the object data of maps become tags.
#include "common/blocks/attributes.h"
#include "common/blocks/cell_contents.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/annotation/db_attribute.h"
#include "text/format_codes.h"
#include "text/text_conversion.h"
#include "text/text_placement.h"
#include "v8/cells/exported_tag_sets.h"
#include "v8/cells/tag.h"
#include "v8/element/xdata.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"
#include "v8/text/style_conversion.h"

// Turns attributes, attribute definitions and the object data of map entities into tags. Sources
// that are texts share one step, which converts style, height, justification and placement into
// the tag's look and then computes its range; the callers add the id of the set, the number in it,
// the visibility and the definition flags. What belongs to a block is first split into lines, with
// a tag for each, while a definition outside of blocks stays one tag that shows its name. Map
// values skip the text step and carry a typed value with letters of a fixed size.
Status MsTag::fromDwgText(const KyDbText& text, const KyString& value) {
  MsDwgStyleRecord style;
  if (Status status = getDgnTextParamsFromDwgStyle(text.textStyle(), style); failed(status)) return status;
  const MsPlainText plain = convertDwgFormatCodes(value);
  // An angle of the text itself wins over the slant of its style. It also has to make the tag
  // italic, because applyToDwgText uses the slant of italic tags only.
  const bool isOblique = std::abs(text.oblique()) > kTiny;
  const double height = convertLengthDwg2Dgn(text.height());
  m_definition.defaultText = plain.text;
  // Underline, overline and mirroring are on when either the style or the text has them. The width
  // follows from the factor: a height of 1000 with a factor of 0.8 gives letters 800 wide.
  m_look = {.font = style.font,
            .justification = convertTextJustDwg2Dgn(textModesOf(text)),
            .width = height * text.widthFactor(),
            .height = height,
            .slant = isOblique ? text.oblique() : style.slant,
            .isBold = style.bold,
            .isItalic = style.italic || isOblique,
            .isUnderlined = style.underline || plain.isUnderlined,
            .isOverlined = style.overline || plain.isOverlined,
            .isVertical = style.vertical,
            .isBackwards = style.backwards || text.isMirroredInX(),
            .isUpsideDown = style.upsideDown || text.isMirroredInY(),
            .style = style.dgnStyle};
  // A tag has one point: a text that fills the space between two starts at the first.
  const TextHorizontalMode mode = text.horizontalMode();
  if (mode == TextHorizontalMode::Aligned || mode == TextHorizontalMode::Fit) {
    m_look.justification = convertTextJustDwg2Dgn({TextHorizontalMode::Left, text.verticalMode()});
  }
  // The rotation is measured about the text's normal, so the X axis is turned by both to get the
  // direction in space.
  const KyGeVector3d direction = computeOrientation(text.normal(), text.rotation()).rotateVector(KyGeVector3d::kUnitX);
  m_place.setFromDwg(justifiedPointOf(text), text.normal(), direction, is3d(), m_look.isBackwards);
  getRange();
  return Status::Ok;
}

Status MsTag::makeTags(const KyDbTaggedText& source, bool is3d, MsTags& tags) {
  recordFixedField(source);
  return forEachLine(source, [&](const KyDbText& line) {
    auto tag = std::make_unique<MsTag>(is3d);
    bool handled = false;
    // The base class is named because the override of this class takes attribute definitions only,
    // makes a set for them and shows the name instead of the line. Common properties come from the
    // whole source, the text and its place from the line.
    Status status = tag->MsGrElement::fromDwgEntity(&source, handled);
    if (succeeded(status) && handled) status = tag->fromDwgText(line, line.textString());
    if (succeeded(status) && handled) tags.push_back(std::move(tag));
    return status;
  });
}

Status MsTag::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  if (Status status = MsGrElement::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  // Set back after the base class has set it, so that an early return below doesn't claim the
  // object.
  handled = false;
  const KyDbAttributeDefinition* definition = KyDbAttributeDefinition::cast(object);
  if (!definition) return Status::NothingMade;
  if (Status status = fromDwgText(*definition, definition->tag()); failed(status)) return status;
  recordFixedField(*definition);
  // The tag shows only its name, so prompt and default value are kept in the set. It has a single
  // definition, hence the number 1.
  const MsDgnStoreHeader* set =
      addTagSetOfOne(definition->tag(), definition->prompt(), definition->textString(), *file);
  setDefinitionId(set->getElementId(), 1);
  keepDefinitionFlags(*definition, false);
  handled = true;
  return Status::Ok;
}

// Only a constant shows in the definition: the values of the others come with each instance.
Status MsTag::fromDwgAttributeDefinition(const KyDbAttributeDefinition& definition, bool is3d, MsTagOfSet tag,
                                         MsTags& tags) {
  // The caller's list can already hold tags of other definitions; only those from here on are
  // numbered.
  const std::size_t first = tags.size();
  const Status status = makeTags(definition, is3d, tags);
  for (std::size_t i = first; i < tags.size(); ++i) {
    // The number counts on with each line: a definition of two lines that starts at 3 takes 3 and
    // 4. The caller's copy of the number doesn't change.
    tags[i]->setDefinitionId(tag.set ? tag.set->getElementId() : 0, tag.number++);
    tags[i]->setInvisible(!definition.isConstant() || definition.isInvisible());
    tags[i]->keepDefinitionFlags(definition, definition.isConstant());
  }
  return status;
}

Status MsTag::exportBlockAttributes(const KyDbTaggedText& attribute, KyDbObjectId block, const KyGeMatrix3d& transform,
                                    bool is3d, MsTags& tags) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  const std::unique_ptr<KyDbEntity> moved = transform.isIdentity() ? nullptr : movedCopy(attribute, transform);
  // Gathered apart, so that a failure adds nothing to the caller's list.
  MsTags lines;
  const Status status = makeTags(moved ? static_cast<const KyDbTaggedText&>(*moved) : attribute, is3d, lines);
  if (failed(status)) return status;
  const auto [set, number] = findTagOfAttribute(attribute, block, *file);
  for (auto& tag : lines) {
    tag->setDefinitionId(set->getElementId(), number);
    tag->setInvisible(!showsAttribute(attribute));
    tags.push_back(std::move(tag));
  }
  return Status::Ok;
}

Status MsTag::fromMapXDataItem(const KyDbEntity& entity, const MsElement& target, std::uint64_t setId,
                               std::uint16_t index, std::uint16_t definitionType, const KyDbXDataItem& item) {
  bool handled = false;
  if (Status status = MsGrElement::fromDwgEntity(&entity, handled); failed(status)) return status;
  // The code of the item has to fit the type of the definition; short and long both become an
  // integer. A mismatch ends here, before the tag has a set or a target.
  if (item.code == xdatacode::kText && definitionType == MsTagDefinition::Text) {
    m_definition.defaultText = std::get<KyString>(item.value);
  } else if (item.code == xdatacode::kShort && definitionType == MsTagDefinition::Integer) {
    m_definition.defaultInteger = std::get<std::int16_t>(item.value);
  } else if (item.code == xdatacode::kLong && definitionType == MsTagDefinition::Integer) {
    m_definition.defaultInteger = std::get<std::int32_t>(item.value);
  } else if (item.code == xdatacode::kReal && definitionType == MsTagDefinition::Double) {
    m_definition.defaultDouble = std::get<double>(item.value);
  } else {
    return Status::InvalidInput;
  }
  m_definition.type = definitionType;
  // The index counts from 0 and definitions from 1, so index 0 becomes number 1. The target must
  // have its element id by now.
  setDefinitionId(setId, static_cast<std::uint16_t>(index + 1));
  setTargetId(target.getElementId());

  // They are not shown: one below the other, in letters of any size.
  setInvisible(true);
  m_look.width = 800.0;
  m_look.height = 1000.0;
  m_offset = {0.0, -10.0 * index, 0.0};
  // An entity without extents is no failure: the origin keeps its default, and the offset is kept
  // in either case. Index 3 lies 30 units below the lower corner.
  if (KyDbExtents extents; succeeded(entity.getGeomExtents(extents))) {
    m_place.origin = convertPointDwg2Dgn(extents.minPoint(), GlobalOrigin::Add) + *m_offset;
  }
  getRange();
  return Status::Ok;
}
