/*
 * Decides for each attribute definition or attribute of a drawing which tag set it belongs to and
 * under which number. All answers rest on one TagSets, held as conversion data of the file. The
 * first question walks the blocks of the drawing to complete the sets that came from a design;
 * after that each block is worked out once, when it is first asked for. Definitions are then found
 * by object id and attributes by tag, and an attribute without a match falls back to a set of one
 * tag.
 */
#include "v8/cells/exported_tag_sets.h"

#include "common/blocks/attributes.h"
#include "common/blocks/cell_contents.h"
#include "common/drawing/symbol_tables.h"
#include "core/session/trans_context.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/database/db_tables.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"

namespace {

// The set has a definition for each line, and shortens long tags: so its names and places are not those of the block.
struct TagsOfBlock {
  std::unordered_map<KyDbObjectId, MsTagOfSet> ofDefinition;
  std::unordered_map<KyString, MsTagOfSet> ofTag;
};

// A set of the design that the drawing came from, with what all blocks define of it.
struct KeptSet {
  MsDgnStoreHeader* set = nullptr;
  std::unordered_map<KyString, std::uint16_t> numberOfTag;
};

struct TagSets {
  std::unordered_map<KyDbObjectId, TagsOfBlock> ofBlock;
  std::unordered_map<KyString, KeptSet> kept;                        // by name
  bool hasKept = false;                                              // whether they were looked for
  std::unordered_map<KyString, const MsDgnStoreHeader*> ofStrayTag;  // of attributes that their block does not define
};

template <class Visit>
Status forEachDefinition(const KyDbBlockTableRecord& block, Visit visit) {
  // Spares blocks without definitions the walk through all their entities.
  if (!block.hasAttributeDefinitions()) return Status::Ok;
  return forEachEntity(block, [&](const KyDbEntity& entity) {
    if (const auto* definition = KyDbAttributeDefinition::cast(&entity)) visit(*definition);
    return Status::Ok;
  });
}

// A definition without an origin is left to the set of its own block.
void addToKeptSet(const KyDbAttributeDefinition& definition, TagSets& sets, MsDatabase& file) {
  const std::optional<MsTagOrigin> origin = tagOriginOf(definition);
  if (!origin) return;
  KeptSet& kept = sets.kept[origin->setName];
  if (!kept.set) {
    auto set = std::make_unique<MsDgnStoreHeader>();
    set->setSetName(origin->setName);
    kept.set = file.getDictionary().addObject(std::move(set));
  }
  // Numbers start at 1 and follow the order of adding: with two definitions in the set, the next
  // is 3.
  const auto number = static_cast<std::uint16_t>(kept.set->getTagDefinitions().size() + 1);
  // The first definition of a tag decides its prompt, type and default text. The same tag in a
  // later block adds nothing and shares the number, so the numbers have no gaps.
  if (!kept.numberOfTag.try_emplace(definition.tag(), number).second) return;
  MsTagDefinition made;
  made.name = definition.tag();
  made.id = number;
  made.prompt = definition.prompt();
  made.type = origin->type;
  made.setValue(definition.textString());
  kept.set->addTagDefinition(std::move(made));
}

// A set is written with its first tag, and must be whole by then.
TagSets& tagSetsOf(MsDatabase& file) {
  auto& sets = file.conversionData<TagSets>();
  const KyDbDatabase* drawing = currentDwgDatabase();
  // The flag is raised before the walk, which therefore runs once. Without a drawing it stays
  // down, and a later call tries again.
  if (!drawing || std::exchange(sets.hasKept, true)) return sets;
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(*drawing, [&](const KyDbBlockTableRecord& block) {
    return forEachDefinition(block, [&](const auto& definition) { addToKeptSet(definition, sets, file); });
  });  // of a block that can't be read, the tags come into sets of their own
  return sets;
}

const TagsOfBlock& tagsOfBlock(const KyDbBlockTableRecord& block, MsDatabase& file) {
  TagSets& sets = tagSetsOf(file);
  // The entry is made before its contents, so a block that yields nothing is not tried again.
  // References into an unordered_map survive later insertions, so the returned one holds while
  // other blocks are added.
  const auto [known, isNew] = sets.ofBlock.try_emplace(block.objectId());
  TagsOfBlock& found = known->second;
  if (!isNew || !block.hasAttributeDefinitions()) return found;
  auto made = std::make_unique<MsDgnStoreHeader>();
  bool handled = false;
  if (succeeded(made->fromDwgEntity(&block, handled)) && handled && !made->getTagDefinitions().empty()) {
    const MsDgnStoreHeader* own = file.getDictionary().addObject(std::move(made));
    // A definition that names no attribute has no object id to be found by.
    for (const MsTagDefinition& tag : own->getTagDefinitions())
      if (!tag.attribute.isNull()) found.ofDefinition[tag.attribute] = {own, tag.id};
  }
  (void)forEachDefinition(block, [&](const KyDbAttributeDefinition& definition) {
    // Runs behind the block's own set, so that for a tag from a design the number in the kept set
    // replaces the own one.
    if (const auto origin = tagOriginOf(definition)) {
      const KeptSet& kept = sets.kept[origin->setName];
      const auto number = kept.numberOfTag.find(definition.tag());
      if (number != kept.numberOfTag.end()) found.ofDefinition[definition.objectId()] = {kept.set, number->second};
    }
    const auto tag = found.ofDefinition.find(definition.objectId());
    // The key is the full tag of the definition, as attributes carry it. When two definitions of a
    // block share a tag, the first one stands.
    if (tag != found.ofDefinition.end()) found.ofTag.try_emplace(definition.tag(), tag->second);
  });
  return found;
}

}  // namespace

const MsDgnStoreHeader* addTagSetOfOne(const KyString& tag, const KyString& prompt, const KyString& text,
                                       MsDatabase& file) {
  const KyString stem(MsDgnStoreHeader::kStemOfOne);
  // The counter moves on with each set, which keeps the names apart: at 4 it gives the stem with
  // _4 and leaves 5 for the next.
  const std::uint32_t number = file.getNameSuffixCounter(stem);
  file.setNameSuffixCounter(stem, number + 1);
  auto set = std::make_unique<MsDgnStoreHeader>();
  set->setSetName(KyString().format(L"%s_%d", stem.c_str(), static_cast<int>(number)));
  // The id must stay 1, since findTagOfAttribute answers with that number without looking.
  set->addTagDefinition({.name = tag, .id = 1, .prompt = prompt, .defaultText = text});
  return file.getDictionary().addObject(std::move(set));
}

MsTagOfSet findTagOfDefinition(KyDbObjectId definition, const KyDbBlockTableRecord& block, MsDatabase& file) {
  const TagsOfBlock& tags = tagsOfBlock(block, file);
  const auto found = tags.ofDefinition.find(definition);
  return found == tags.ofDefinition.end() ? MsTagOfSet() : found->second;
}

MsTagOfSet findTagOfAttribute(const KyDbTaggedText& attribute, KyDbObjectId blockId, MsDatabase& file) {
  // A block that cannot be opened is no error here: its attributes are treated like those without
  // a definition.
  if (const KyDbOpened<KyDbBlockTableRecord> block(blockId, OpenMode::Read); block) {
    const TagsOfBlock& tags = tagsOfBlock(*block, file);
    if (const auto named = tags.ofTag.find(attribute.tag()); named != tags.ofTag.end()) return named->second;
  }
  // The key is the tag alone, so stray attributes with the same tag share one set, in whatever
  // blocks their references point to. The reference to the pointer lets the new set be stored in
  // place.
  const MsDgnStoreHeader*& own = tagSetsOf(file).ofStrayTag[attribute.tag()];
  if (!own) own = addTagSetOfOne(attribute.tag(), attribute.tag(), {}, file);
  return {own, 1};
}
