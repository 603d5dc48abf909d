// Attributes and their definitions become tags, each with a tag set that is named after it.

#include <unordered_map>

#include "common/blocks/attributes.h"
#include "common/blocks/cell_contents.h"
#include "core/session/losses.h"
#include "core/values/name_rules.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "core/values/xdata_value.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/geometry/ge.h"
#include "text/format_codes.h"
#include "text/text_conversion.h"
#include "text/text_placement.h"
#include "text/text_styles.h"
#include "v7/annotation/tag.h"
#include "v7/annotation/text.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"
#include "v7/geometry/design_cube.h"

namespace {

// Picks the tag's justification from the modes of the text. The table for vertical text is indexed
// by the number of the horizontal mode, so its order has to follow that enumeration.
std::uint8_t justificationFromDwgText(const KyDbText& text, bool isVertical) {
  const MsTextModes modes = textModesOf(text);
  if (isVertical && modes.vertical == TextVerticalMode::Baseline) {  // down the column
    constexpr std::uint8_t kDown[] = {6, 7, 8, 6, 0, 0};
    return kDown[static_cast<int>(modes.horizontal)];
  }
  // Tags know no line below the letters: the baseline takes its place.
  const std::uint8_t justification = convertTextJustDwg2Dgn(modes);
  // Four values in a row share one result: 16 to 19 become 2, 20 to 23 become 8, and 24 to 27
  // become 14.
  if (justification >= 16) return static_cast<std::uint8_t>(2 + (justification - 16) / 4 * 6);
  return modes.horizontal == TextHorizontalMode::Fit ? 2 : justification;
}

// The point that a tag of that justification stands on.
KyGePoint3d tagPoint(const KyDbText& text) {
  // For bottom text the alignment point lies below the baseline. It is moved along the text's up
  // direction to the height of the position: with no rotation, alignment at (10, 0) and position
  // at (4, 1) give (10, 1).
  if (text.verticalMode() != TextVerticalMode::Bottom) return justifiedPointOf(text);
  const KyGeVector3d up = computeOrientation(text.normal(), text.rotation()).rotateVector(KyGeVector3d::kUnitY);
  return text.alignmentPoint() + up * up.dotProduct(text.position() - text.alignmentPoint());
}

KyGePoint3d toDesign(const KyGePoint3d& point) { return convertPointDwg2Dgn(point, GlobalOrigin::Add); }
// The global origin is in both points and drops out, so the result is a plain distance in the form
// of a point.
KyGePoint3d difference(const KyGePoint3d& a, const KyGePoint3d& b) { return KyGePoint3d() + (a - b); }

// Kept with the file for the length of the conversion. The pointers own nothing: the sets belong
// to the model.
struct TagSetsByName {
  std::unordered_map<KyString, MsV7TagSet*> sets;
};

// Finds the set of that name or makes an empty one. The set gets its id before it enters the
// model, and the pointer noted here stays good because the move hands over ownership, not the
// object.
MsV7TagSet& tagSetNamed(const KyString& name, MsV7Database& file) {
  MsV7TagSet*& known = file.conversionData<TagSetsByName>().sets[name];
  if (known) return *known;
  auto made = std::make_unique<MsV7TagSet>();
  MsV7TagSet& set = *made;
  set.setName(name);
  set.setSetId(file.nextSequenceNumber());
  known = &set;
  file.model().appendElement(std::move(made), MsV7Model::Ids::Keep);
  return set;
}

// A value needs a record that is not constant; a definition one with all its flags.
bool serves(const MsV7TagDefinition& record, const MsV7TagDefinition& wanted, bool isValue) {
  const auto flags = [](const MsV7TagDefinition& d) { return std::tie(d.isInvisible, d.isPreset, d.isVerifiable); };
  return record.name == wanted.name && record.isConstant == wanted.isConstant &&
         (isValue || flags(record) == flags(wanted));
}

// Blocks can use one tag in different ways: the later ways get sets with a number behind the name.
MsV7TagSet& tagSetFor(const KyString& name, const MsV7TagDefinition& wanted, bool isValue, MsV7Database& file) {
  // Ends at the first set that lacks the name or has a definition that serves. A set made just now
  // is empty, so the search always comes to an end. For "DOOR" the names tried are DOOR, DOOR_1,
  // DOOR_2 and so on; the stem is cut to leave room for the number.
  for (int number = 0;; ++number) {
    MsV7TagSet& set = tagSetNamed(number ? name.left(kTagNameStem) + L"_" + std::to_wstring(number) : name, file);
    const auto present = std::ranges::find(set.getDefinitions(), wanted.name, &MsV7TagDefinition::name);
    if (present == set.getDefinitions().end() || serves(*present, wanted, isValue)) return set;
  }
}

MsTagType typeOf(const MsTagOrigin& origin) {
  constexpr std::uint16_t kShort = 2;  // which only version 8 has
  return origin.type == kShort ? MsTagType::Integer : static_cast<MsTagType>(origin.type);
}

// A definition carries its origin itself, while an attribute's is looked up by block and tag.
// Without a block there is none, and the tag then stays a text in a set named after it.
std::optional<MsTagOrigin> originOf(const KyDbTaggedText& source, KyDbObjectId block, MsV7Database& file) {
  if (const auto* definition = KyDbAttributeDefinition::cast(&source)) return tagOriginOf(*definition);
  return block.isNull() ? std::nullopt : file.conversionData<MsTagOrigins>().find(block, source.tag());
}

// Other programs show a value as it stands. The code of a sign that the code page lacks stays, for the way back.
KyString withSigns(KyString text) {
  // The two strings run in step: a code's place in the first is the place of its sign in the
  // second.
  constexpr std::wstring_view kCodes = L"cCdDpP%", kSigns = L"\xD8\xD8\xB0\xB0\xB1\xB1%";
  for (std::size_t at = 0; (at = text.find(L"%%", at)) != KyString::npos; ++at) {
    const std::size_t sign = kCodes.find(text[at + 2]);
    if (sign == kCodes.npos || !fitsCodePage(kSigns.substr(sign, 1))) continue;
    // After two characters are erased, the code letter stands at this place and is overwritten:
    // "%%c50" becomes the diameter sign and 50. The loop then steps past the result, so "%%%%c"
    // ends as "%%c" and is not converted a second time.
    text.erase(at, 2);
    text[at] = kSigns[sign];
  }
  return text;
}

MsV7TagDefinition definitionOf(const KyDbTaggedText& source, MsV7Database& file) {
  MsV7TagDefinition definition;
  definition.name = file.tagNameOf(source.tag());
  // An attribute has no prompt here, so its tag serves as one; a definition replaces it below,
  // together with the flags.
  definition.prompt = source.tag();
  definition.defaultText = withSigns(convertLetterCodes(source.textString(), kProcessPage));
  if (const auto* from = KyDbAttributeDefinition::cast(&source)) {
    definition.prompt = from->prompt();
    definition.isInvisible = from->isInvisible();
    definition.isPreset = from->isPreset();
    definition.isConstant = from->isConstant();
    definition.isVerifiable = from->isVerifiable();
  }
  return definition;
}

}  // namespace

// Ties the tag to a set and a definition in it, making either where needed. With a known origin
// the set takes the name and the type from there; otherwise it is named after the tag.
void MsV7Tag::takeDefinition(const KyDbTaggedText& source, const std::optional<MsTagOrigin>& origin,
                             MsV7Database& file) {
  MsV7TagDefinition definition = definitionOf(source, file);
  KyString setName = definition.name;
  if (origin) {
    setName = toCodePageLetters(origin->setName, kLongestTagName - 1);
    definition.type = typeOf(*origin);
    definition.setDefault(definition.defaultText);
  }
  // An attribute passes as a value, which can share a definition whose flags differ; a definition
  // cannot.
  MsV7TagSet& set = tagSetFor(setName, definition, KyDbAttribute::cast(&source) != nullptr, file);
  m_setId = set.getSetId();
  m_definitionId = set.addDefinition(definition).getId();
  m_sequenceNumber = file.nextSequenceNumber();
}

// The text of an attribute, whose definition takes numbers, unless the number would show otherwise.
void MsV7Tag::takeNumber(MsTagType type) {
  MsV7TagDefinition value;
  value.type = type;
  value.setDefault(m_valueText);
  // The text is turned into a number and shown again. If "007" came back as "7", the two would
  // differ and the tag would keep its text.
  if (value.showDefault() != m_valueText) return;
  m_valueType = type;
  m_integerValue = value.defaultInteger;
  m_doubleValue = value.defaultDouble;
}

// Fills in the value and everything about its look from one line of text. The type is set to Text
// here, so a number can be taken from the value only afterwards.
Status MsV7Tag::takeDwgText(const KyDbText& text) {
  KyGiTextStyle style;
  if (Status status = loadTextStyle(text.textStyle(), style); failed(status)) return status;
  KyString typeface;
  bool bold, italic;
  int charset, pitch, family;
  if (Status status = style.font(typeface, bold, italic, charset, pitch, family); failed(status)) return status;

  const MsPlainText plain = convertDwgFormatCodes(convertLetterCodes(text.textString(), kProcessPage));
  m_valueType = MsTagType::Text;
  m_valueText = m_displayText = withSigns(plain.text);
  m_font = getDgnFontNumberFromDwgStyle(style);
  m_isVertical = style.isVertical();
  m_justification = justificationFromDwgText(text, m_isVertical);

  const auto seen = m_place.setFromDwg(text.position(), text.normal(), text.rotation());
  const bool isBackwards = text.isMirroredInX() || style.isBackward();
  // Seen from behind, the sense is reversed: an upright text then counts as upside down, and one
  // that was upside down as upright.
  const bool isUpsideDown = (text.isMirroredInY() || style.isUpsideDown()) != (seen == MsV7TextPlace::Seen::FromBehind);
  double height = convertLengthDwg2Dgn(text.height());
  if (m_place.is3D() && height < kTiny) height = 1.0;  // or the tag would be lost
  // The fitting factor is applied before both multipliers are made, so height and width shrink or
  // grow together.
  height *= fitTextSize(height * text.widthFactor(), height, plain.text);
  // Mirroring is kept in the signs. With height 10, width factor 0.8 and a fitting factor of 1, a
  // backwards text gets 10 for the height and -8 for the length, each times the unit.
  m_heightMultiplier = height * v7::kTextSizeUnit * (isUpsideDown ? -1.0 : 1.0);
  m_lengthMultiplier = height * text.widthFactor() * v7::kTextSizeUnit * (isBackwards ? -1.0 : 1.0);

  m_isUnderlined = style.isUnderlined() || plain.isUnderlined;
  if (m_isUnderlined) m_underlineSpacing = height * 0.2 * v7::kTextSizeUnit;
  // Tracking is a factor with 1 as normal, whereas the tag counts the extra space: 1.25 becomes
  // 0.25.
  m_characterSpacing = style.trackingPercent() - 1.0;
  m_hasSpacing = m_characterSpacing != 0.0;
  m_hasSlant = std::abs(text.oblique()) > kTiny;
  if (m_hasSlant) m_slant = text.oblique();
  if (!isDgnFontStyle(style)) recordLostFont(typeface.isEmpty() ? style.fileName() : typeface);
  recordLostLooks({.bold = bold, .italic = italic, .overlined = plain.isOverlined});
  return Status::Ok;
}

// Runs the common steps for each line of the source. General properties and the definition come
// from the source as a whole, value and look from the line; the callback then says where the tag
// belongs. If a later line fails, the tags of earlier lines remain in the list.
Status MsV7Tag::makeTags(const KyDbTaggedText& source, KyDbObjectId block, bool is3D, MsV7Tags& tags,
                         const Complete& complete) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  const std::optional<MsTagOrigin> origin = originOf(source, block, *file);
  recordFixedField(source);
  return forEachLine(source, [&](const KyDbText& line) {
    auto tag = std::make_unique<MsV7Tag>(is3D);
    bool handled = false;
    // Calls the base class by name, since the tag's own override would put a text into the model
    // instead of filling this tag.
    if (Status status = static_cast<MsV7GrElement&>(*tag).MsV7GrElement::fromDwgEntity(&source, handled);
        failed(status) || !handled) {
      return status;
    }
    tag->takeDefinition(source, origin, *file);
    if (Status status = tag->takeDwgText(line); failed(status)) return status;
    // Has to follow takeDwgText, which sets the text that is tested here.
    if (origin) tag->takeNumber(typeOf(*origin));
    complete(*tag, line);
    tag->computeRange();
    tags.push_back(std::move(tag));
    return Status::Ok;
  });
}

// A definition that stands alone in the drawing shows its tag.
Status MsV7Tag::fromDwgEntity(const KyDbObject* object, bool& handled) {
  // Stays false to the end: this tag is not filled, and a text element goes to the model in its
  // place.
  handled = false;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  const auto* definition = KyDbAttributeDefinition::cast(object);
  if (!definition) return Status::NothingMade;
  std::unique_ptr<MsV7Text> text = MsV7Text::create(m_place.is3D());
  bool isText = false;
  if (Status status = text->fromDwgEntity(object, isText); failed(status)) return status;
  if (!isText) return Status::Ok;
  recordLoss(MsLoss::LoneDefinition, definition->tag());
  file->model().appendElement(std::move(text), MsV7Model::Ids::Register);
  return Status::Ok;
}

Status MsV7Tag::fromDwgAttributeDefinition(const KyDbAttributeDefinition& definition, const MsV7SharedCellDef& owner,
                                           bool is3D, MsV7Tags& tags) {
  // No block is needed, as a definition knows its own origin. The tag itself is hidden in every
  // case; whether the definition was hidden is kept in a flag of its own. The offset counts from
  // the stored origin of the cell definition.
  return makeTags(definition, {}, is3D, tags, [&](MsV7Tag& tag, const KyDbText& line) {
    tag.m_isInvisible = true;
    tag.m_isDefinitionInvisible = definition.isInvisible();
    tag.m_isRelativeToOrigin = true;
    tag.m_isOffsetForm = true;
    tag.m_offset = difference(toDesign(tagPoint(line)), owner.getStoredOrigin());
  });
}

Status MsV7Tag::fromDwgAttributeInCell(const KyDbAttribute& attribute, bool is3D, MsV7Tags& tags) {
  // The block is left empty, so no origin is found and the value stays a text. The offset is a
  // full design position, not counted from the cell.
  return makeTags(attribute, {}, is3D, tags, [&](MsV7Tag& tag, const KyDbText& line) {
    tag.m_isInvisible = !showsAttribute(attribute);
    tag.m_isOffsetForm = true;
    tag.m_offset = toDesign(tagPoint(line));
  });
}

Status MsV7Tag::exportBlockAttributes(const KyDbTaggedText& attribute, KyDbObjectId block, const MsV7Element& target,
                                      const KyGeMatrix3d& transform, bool is3D, MsV7Tags& tags) {
  // The transform is applied to a copy, which leaves the drawing's attribute as it is. Visibility
  // is still asked of the attribute itself further down, not of the copy.
  const std::unique_ptr<KyDbEntity> placed = looseCopy(attribute);
  if (Status status = transformEntity(*placed, transform); failed(status)) return status;
  const KyGePoint3d anchor = anchorOf(target, is3D);
  return makeTags(static_cast<const KyDbTaggedText&>(*placed), block, is3D, tags,
                  [&](MsV7Tag& tag, const KyDbText& line) {
                    tag.m_isInvisible = !showsAttribute(attribute);
                    tag.m_isRelativeToOrigin = true;
                    // These tags keep the attached form, so the place is stored as a distance from
                    // the target's anchor.
                    tag.m_origin = difference(toDesign(tagPoint(line)), anchor);
                    if (!isInsideDesignPlane(tag.m_origin, is3D)) tag.m_origin = {};  // too far to be stored
                  });
}

Status MsV7Tag::fromMapXDataItem(const KyDbEntity* entity, const MsV7Element* target, std::uint32_t setId,
                                 std::uint16_t definitionId, MsTagType definitionType, const KyDbXDataItem* value) {
  if (!entity || !target || !value) return Status::MissingObject;
  bool handled = false;
  if (Status status = MsV7GrElement::fromDwgEntity(entity, handled); failed(status)) return status;
  (void)target->getLinkage7D2F(m_targetElementId);  // 0 without one; whoever adds the tag sets it
  m_setId = setId;
  m_definitionId = definitionId;
  m_valueType = definitionType;
  // Code and definition type have to agree: a short or a long goes with Integer, a real with
  // Double, a text with Text. Other pairs, such as a short for a Double, are refused. The item
  // must also hold the kind of value that its code stands for, or std::get throws.
  if (value->code == xdatacode::kText && definitionType == MsTagType::Text) {
    m_valueText = std::get<KyString>(value->value);
  } else if (value->code == xdatacode::kShort && definitionType == MsTagType::Integer) {
    m_integerValue = std::get<std::int16_t>(value->value);
  } else if (value->code == xdatacode::kLong && definitionType == MsTagType::Integer) {
    m_integerValue = std::get<std::int32_t>(value->value);
  } else if (value->code == xdatacode::kReal && definitionType == MsTagType::Double) {
    m_doubleValue = std::get<double>(value->value);
  } else {
    return Status::InvalidInput;
  }
  // They are not shown: one below the other, in letters that would be read from afar.
  m_isInvisible = true;
  m_font = 1;
  m_heightMultiplier = convertLengthDwg2Dgn(1000.0);
  m_lengthMultiplier = convertLengthDwg2Dgn(800.0);
  // The definition id sets the row: the third value stands 30 drawing units below the place, so
  // the values of one entity do not cover each other.
  m_origin = {0.0, convertLengthDwg2Dgn(-10.0 * definitionId), 0.0};
  KyDbExtents extents;
  // An entity without extents is accepted, and the place then keeps the origin it had.
  if (!failed(entity->getGeomExtents(extents))) m_place.setOrigin(toDesign(extents.minPoint()));
  const KyGePoint3d low = m_place.getOrigin();
  // The range is set directly, from the row up to the place. The offset is zero or negative, which
  // keeps the low corner below the high one.
  setRange({low.x, low.y + m_origin.y, low.z}, {low.x + 1.2 * static_cast<double>(m_valueText.length()), low.y, low.z});
  return Status::Ok;
}
