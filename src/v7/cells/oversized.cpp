// Elements that are too large for the format: their components move into shared cell definitions, and instances of
// those take their place.
#include "v7/cells/cell.h"
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"

namespace {

// The marker is set at once because estimateWords counts four more words for it, so the room that
// splitOversized works out already allows for it.
std::unique_ptr<MsV7SharedCellDef> startDefinition(bool is3D) {
  auto definition = std::make_unique<MsV7SharedCellDef>(is3D);
  definition->setSplitMarker(true);
  return definition;
}

// Names and registers the definition, adds it to the list, and makes the instance that stands for it.
std::unique_ptr<MsV7Element> placeDefinition(std::unique_ptr<MsV7SharedCellDef> definition, std::uint8_t level,
                                             MsV7Database& database, MsV7Elements& definitions) {
  const KyString name = database.nextGeneratedCellName();
  definition->setDefinitionName(name);
  definition->setLevel(level);
  definition->computeRange();
  // The database is given the object itself, whose address stays the same when the list takes over
  // ownership. This has to come before the instance's computeRange, which looks the definition up
  // by name to copy its local range.
  database.addSharedCellDef(name, *definition, MsV7Database::SameName::Keep);
  definitions.push_back(std::move(definition));

  auto instance = std::make_unique<MsV7SharedCell>(database.is3D());
  instance->setDefinitionName(name);
  instance->setDefinition(&database);
  instance->setLevel(level);
  instance->computeRange();
  return instance;
}

}  // namespace

void MsV7Element::splitOversized(MsV7Database& database, MsV7Elements& definitions) {
  if (!m_children || estimateWords() < v7::kElementWordLimit) return;
  MsV7Elements components = detachChildren();
  for (std::size_t next = 0; next < components.size();) {
    std::unique_ptr<MsV7SharedCellDef> definition = startDefinition(database.is3D());
    // What an empty definition takes is subtracted once; the rest is for components.
    const std::uint32_t room = v7::kElementWordLimit - definition->estimateWords();
    std::uint32_t words = components[next]->estimateWords();
    // The first component goes in without a test, so the loop moves on even when that one alone
    // exceeds the room. The sum includes the component that would come next: with room for 100 and
    // components of 60, 30 and 20 words, it goes 60, 90, 110, so the third opens a new definition.
    do {
      definition->addChild(std::move(components[next++]));
      if (next < components.size()) words += components[next]->estimateWords();
    } while (next < components.size() && words <= room);
    addChild(placeDefinition(std::move(definition), m_level, database, definitions));
  }
  computeRange();
}

MsV7Split MsV7SharedCellDef::splitIfOversized(MsV7Database& database, MsV7Elements&, MsV7Elements& before) {
  // Both steps append to the same list, so definitions made for the children stand before those
  // made for this one.
  splitChildren(database, before);
  splitOversized(database, before);
  return MsV7Split::Preceded;
}

// Each piece is a hatch.
MsV7Elements MsV7Cell::cutHatch() {
  MsV7Elements pieces;
  std::uint32_t left = 0;
  for (std::unique_ptr<MsV7Element>& group : detachChildren()) {
    const std::uint32_t words = group->estimateWords();
    if (pieces.empty() || words > left) {
      // Looks and name are set before the estimate, so that what they add is taken off the room
      // for the groups.
      std::unique_ptr<MsV7Cell> piece = create(m_is3D);
      piece->takeLooks(*this);
      piece->m_name = m_name;
      left = v7::kElementWordLimit - piece->estimateWords();
      pieces.push_back(std::move(piece));
    }
    // The numbers are unsigned, so a group larger than an empty piece brings the rest to 0 instead
    // of wrapping round.
    left -= std::min(words, left);
    pieces.back()->addChild(std::move(group));
  }
  for (const auto& piece : pieces) piece->computeRange();
  return pieces;
}

MsV7Split MsV7Cell::splitIfOversized(MsV7Database& database, MsV7Elements& replacements, MsV7Elements& before) {
  if (estimateWords() > v7::kElementWordLimit && isSolidHatch()) {
    replacements = cutHatch();
    return MsV7Split::Replaced;
  }
  splitChildren(database, before);
  splitOversized(database, before);
  if (before.empty()) return MsV7Split::Kept;
  // A cell cannot hold instances whose definitions stand in front of it, but a definition can.
  std::unique_ptr<MsV7SharedCellDef> definition = startDefinition(database.is3D());
  for (auto& component : detachChildren()) definition->addChild(std::move(component));
  // This definition goes to the end of the list, behind the ones that its own components refer to.
  replacements.push_back(placeDefinition(std::move(definition), getLevel(), database, before));
  return MsV7Split::PrecededAndReplaced;
}
