/*
 * Turns attributes and their definitions into plain lines of text, decides whether they show, and
 * remembers which set a definition came from. keepTagOrigin writes that origin as four values of
 * extended data, and tagOriginOf accepts nothing but this layout. MsTagOrigins and MsDefinedTags
 * read a block at the first question about it and answer from their maps afterwards, so
 * definitions that a block gets later by another way go unnoticed. showsConstant keeps no such map
 * and searches the nested blocks at each call.
 */
#include "common/blocks/attributes.h"

#include "common/drawing/host_xdata.h"
#include "core/session/posting.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "util/maps.h"

namespace {

constexpr const wchar_t* kTagSetMark = L"TagSet";

// Where the first letter would stand.
KyDbText emptyLineOf(const KyDbMText& paragraph) {
  KyDbText line(paragraph.location(), {}, paragraph.textStyle(), paragraph.textHeight(), paragraph.rotation());
  line.setNormal(paragraph.normal());  // these take any value of another text
  constexpr TextHorizontalMode kColumns[] = {TextHorizontalMode::Left, TextHorizontalMode::Center,
                                             TextHorizontalMode::Right};
  constexpr TextVerticalMode kRows[] = {TextVerticalMode::Top, TextVerticalMode::Middle, TextVerticalMode::Bottom};
  // Attachments count from 1, row by row, so 6 gives place 5: column 2 is Right and row 1 is
  // Middle. The arrays hold nothing for values outside 1 to 9.
  const int place = static_cast<int>(paragraph.attachment()) - 1;
  line.setHorizontalMode(kColumns[place % 3]);
  line.setVerticalMode(kRows[place / 3]);
  // None of the rows is Baseline, so justifiedPointOf reads the alignment point of this line and
  // not its position.
  line.setAlignmentPoint(paragraph.location());
  return line;
}

}  // namespace

Status forEachLine(const KyDbTaggedText& text, const std::function<Status(const KyDbText&)>& visit) {
  if (!text.isMultiLine()) return visit(text);
  // The parts own the lines, so a visitor must not keep a pointer to one after its call.
  std::vector<std::unique_ptr<KyDbObject>> parts;
  if (Status status = text.explode(parts); failed(status)) return status;
  if (parts.empty()) return visit(emptyLineOf(*text.multiLineText()));
  for (const auto& part : parts) {
    const KyDbText* line = KyDbText::cast(part.get());
    // Parts that are no texts are passed over as successes; the first failure of the visitor ends
    // the walk and is returned.
    if (Status status = line ? visit(*line) : Status::Ok; failed(status)) return status;
  }
  return Status::Ok;
}

KyGePoint3d justifiedPointOf(const KyDbText& text) {
  const TextHorizontalMode mode = text.horizontalMode();
  const bool startsAtPosition =
      mode == TextHorizontalMode::Left || mode == TextHorizontalMode::Aligned || mode == TextHorizontalMode::Fit;
  // Left on the baseline gives the position, but Left with Top gives the alignment point.
  return startsAtPosition && text.verticalMode() == TextVerticalMode::Baseline ? text.position()
                                                                               : text.alignmentPoint();
}

bool showsAttribute(const KyDbTaggedText& attribute) {
  constexpr int kNoneShows = 0, kAllShow = 2;
  const KyDbDatabase* drawing = currentDwgDatabase();
  // Without a current drawing the mode counts as 1, where the attribute's own flag decides. Mode 2
  // overrides that flag, but not the visibility of the entity, which is tested before.
  const int mode = drawing ? drawing->attmode() : 1;
  if (mode == kNoneShows || attribute.visibility() == Visibility::Invisible) return false;
  return mode == kAllShow || !attribute.isInvisible();
}

std::unique_ptr<KyDbText> textOfAttribute(const KyDbTaggedText& from) {
  auto text = std::make_unique<KyDbText>();
  text->copyTextFrom(from);
  text->setPropertiesFrom(from);  // a new text takes those of any entity
  // The flag of the attribute is carried over as the visibility of the entity, so that the plain
  // text is hidden too.
  if (from.isInvisible()) text->setVisibility(Visibility::Invisible);
  return text;
}

KyString showTagNumber(double value) {
  KyString text = KyString().format(L"%f", value);
  // Six decimals are written first: 2.5 goes from 2.500000 to 2.5, and 100 from 100.000000 over
  // "100." to 100, as the point protects the zeros before it. A tiny negative value ends as -0 and
  // becomes 0.
  text.erase(text.str().find_last_not_of(L'0') + 1);
  if (text.endsWith(L".")) text.erase(text.length() - 1);
  return text == L"-0" ? KyString(L"0") : text;
}

Status keepTagOrigin(const MsTagOrigin& origin, KyDbAttributeDefinition& definition) {
  if (Status status = registerApplication(kBookkeepingApplication); failed(status)) return status;
  // tagOriginOf reads these values by their index, so their order and number must change in both
  // places. A type above 32767 is stored as a negative number and comes back whole: 40000 is kept
  // as -25536.
  return definition.setExtendedData({{xdatacode::kApplication, KyString(kBookkeepingApplication)},
                                     {xdatacode::kText, KyString(kTagSetMark)},
                                     {xdatacode::kText, origin.setName},
                                     {xdatacode::kShort, static_cast<std::int16_t>(origin.type)}});
}

std::optional<MsTagOrigin> tagOriginOf(const KyDbAttributeDefinition& definition) {
  const KyDbXData kept = definition.extendedData(kBookkeepingApplication);
  if (kept.size() != 4 || definition.isMultiLine()) return std::nullopt;  // a tag has one line
  const auto* mark = std::get_if<KyString>(&kept[1].value);
  const auto* name = std::get_if<KyString>(&kept[2].value);
  const auto* type = std::get_if<std::int16_t>(&kept[3].value);
  if (!mark || *mark != kTagSetMark || !name || !type) return std::nullopt;
  return MsTagOrigin{*name, static_cast<std::uint16_t>(*type)};
}

std::optional<MsTagOrigin> MsTagOrigins::find(KyDbObjectId blockId, const KyString& tag) {
  // A block that is known already gets a null id here, so nothing is opened again. One without
  // definitions keeps its empty entry and is not searched twice either.
  const auto [origins, isNew] = m_origins.try_emplace(blockId);
  const KyDbOpened<KyDbBlockTableRecord> block(isNew ? blockId : KyDbObjectId(), OpenMode::Read);
  if (block && block->hasAttributeDefinitions()) {
    for (const KyDbObjectId id : block->entityIds()) {
      const KyDbOpened<KyDbAttributeDefinition> definition(id, OpenMode::Read);
      const std::optional<MsTagOrigin> origin = definition ? tagOriginOf(*definition) : std::nullopt;
      // When definitions share a tag, emplace keeps the first one that has an origin.
      if (origin) origins->second.emplace(definition->tag(), *origin);
    }
  }
  return findValue(origins->second, tag);
}

bool MsDefinedTags::add(const KyDbBlockTableRecord& block, const KyString& tag) {
  const auto [tags, isNew] = m_tags.try_emplace(block.objectId());
  if (isNew) {
    for (const KyDbObjectId id : block.entityIds()) {
      const KyDbOpened<KyDbAttributeDefinition> definition(id, OpenMode::Read);
      if (definition) tags->second.insert(definition->tag());
    }
  }
  // The tag counts as defined from now on, so a second call with it returns false.
  return tags->second.insert(tag).second;
}

bool showsConstant(KyDbObjectId outermost, const KyString& tag, const KyString& text) {
  // Each block enters the list once, which also ends the search in a damaged drawing whose blocks
  // contain each other.
  std::unordered_set<KyDbObjectId> seen{outermost};
  for (std::vector<KyDbObjectId> waiting{outermost}; !waiting.empty();) {
    const KyDbOpened<KyDbBlockTableRecord> block(waiting.back(), OpenMode::Read);
    waiting.pop_back();
    if (!block) continue;
    for (const KyDbObjectId id : block->entityIds()) {
      const KyDbOpened<KyDbEntity> entity(id, OpenMode::Read);
      const auto* definition = KyDbAttributeDefinition::cast(entity.get());
      if (definition && definition->isConstant() && definition->tag() == tag && definition->textString() == text) {
        return true;
      }
      const auto* nested = KyDbBlockReference::cast(entity.get());
      if (nested && seen.insert(nested->block()).second) waiting.push_back(nested->block());
    }
  }
  return false;
}

KyDbOpened<KyDbAttribute> appendCountedAttribute(KyDbBlockReference& reference,
                                                 std::unique_ptr<KyDbAttribute> attribute) {
  // The limit is tested first, so a full file leaves the reference untouched. After a failure the
  // attribute still belongs to the unique_ptr and is deleted with it; it is released and counted
  // only once the reference has it.
  const Status status = isElementLimitReached() ? Status::LimitReached : reference.appendAttribute(attribute.get());
  if (failed(status)) return KyDbOpened<KyDbAttribute>(status);
  addElementCount(1);
  return KyDbOpened<KyDbAttribute>(attribute.release());  // the reference's now
}
