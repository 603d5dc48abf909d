// The ids of the file's wrappers, and what is known of an element as long as the file is open.
#include "core/session/trans_context.h"
#include "platform/dgn/file/attachment.h"
#include "platform/dgn/file/model.h"
#include "util/maps.h"
#include "v8/element/application.h"
#include "v8/file/dictionary.h"
#include "v8/file/trans_state.h"
#include "v8/tables/reg_app.h"

namespace {

// Table entries and the like are named by numbers of their own, which may equal the DGN id of any element.
bool canBeDependencyTarget(const MsElement& element) {
  // Of the table entries only registered applications pass. They share their type number with the
  // other entries, so the class has to decide.
  switch (element.getType()) {
    case dgntype::kTableEntry:
      return dynamic_cast<const MsRegApp*>(&element) != nullptr;
    case dgntype::kTableHeader:
    case dgntype::kFileHeader:
      return false;
    default:
      return true;
  }
}

template <class Visit>
void forEachChild(const MsElement& element, Visit visit) {
  // The count is read once, so children that the visitor adds are not visited. Empty places are
  // skipped.
  for (std::size_t i = 0, count = element.getChildCount(); i < count; ++i) {
    if (MsElement* child = element.getChild(i)) visit(*child);
  }
}

}  // namespace

std::uint64_t MsDatabase::nextElementId() {
  return nextElementId(isImporting() ? TransDirection::Import : TransDirection::Export);
}

std::uint64_t MsDatabase::nextElementId(TransDirection direction) {
  // The two directions count towards each other. downId is the next id to give, upId the last one
  // given: with upId 500 and downId 9000 an import gets 9000, then 8999, and an export gets 501.
  return direction == TransDirection::Import ? m_facts->downId-- : ++m_facts->upId;
}

// Gives ids and records types, owners and dependency ids as registerElement does, but findElement
// will not find these wrappers.
void MsDatabase::registerWrapperTree(MsElement& element) { registerTree(element, Registry::Leave); }
void MsDatabase::registerElement(MsElement& element) { registerTree(element, Registry::Enter); }

// Level by level, so that the components of one element get ids in a row.
void MsDatabase::registerTree(MsElement& root, Registry registry) {
  registerOne(root, registry);
  if (root.getChildCount() == 0) return;
  // Serves as a queue that grows while it is walked, hence the index instead of iterators. For a
  // root with children A and B, where A has a child C, the order is root, A, B, C. An owner is
  // registered before its children, so its id is set by the time setTableOwner needs it.
  std::vector<const MsElement*> owners{&root};
  for (std::size_t i = 0; i < owners.size(); ++i) {
    const MsElement& owner = *owners[i];
    forEachChild(owner, [&](MsElement& child) {
      registerOne(child, registry);
      setTableOwner(child.getElementId(), owner.getElementId());
      if (child.getChildCount() != 0) owners.push_back(&child);
    });
  }
}

void MsDatabase::registerOne(MsElement& element, Registry registry) {
  MsElementFacts& facts = *m_facts;
  std::uint64_t id = element.getElementId();
  if (id == 0) {
    // An id from the file that lies between the counters lifts upId, so that later export ids
    // start above it. Ids at or above downId are left out: an id given on import would otherwise
    // push upId to the top of the range.
    element.setElementId(id = nextElementId());
  } else if (id > facts.upId && id < facts.downId) {
    facts.upId = id;
  }
  if (registry == Registry::Enter && id <= MsElementFacts::kHighestId) {
    MsElement*& entry = facts.wrappers[id];
    // On import the first application element under an id keeps its place, and the later one
    // leaves its type and dependency id unrecorded too. Other elements replace the earlier entry.
    if (entry && element.getType() == dgntype::kApplication && isImporting()) return;
    entry = &element;
  }
  setElementType(id, element.getType());
  if (canBeDependencyTarget(element)) recordDependencyId(element.getDgnElementId(), id);
}

void MsDatabase::unregisterElement(const MsElement& element) {
  // Another wrapper may have taken over this id since, and its entry must stay. The type, owner
  // and marks of the id are kept in either case.
  if (findElement(element.getElementId()) == &element) m_facts->wrappers.erase(element.getElementId());
  forEachChild(element, [this](const MsElement& child) { unregisterElement(child); });
}

MsElement* MsDatabase::findElement(std::uint64_t id) const { return m_facts->wrappers.get(id); }

void MsDatabase::setElementType(std::uint64_t id, std::uint32_t type) {
  MsElementFacts::Marks& marks = m_facts->marks[id];
  marks.type = static_cast<std::uint16_t>(type);
  // An entry may exist only because markConverted made it, so a type of 0 alone would not show
  // that none was set.
  marks.hasType = true;
}

bool MsDatabase::findElementType(std::uint64_t id, std::uint32_t& type) const {
  const MsElementFacts::Marks marks = m_facts->marks.get(id);
  if (marks.hasType) type = marks.type;
  return marks.hasType;
}

// Keeps owners and members in step: an id leaves the list of its former owner before it joins the
// new one. Setting the same owner again changes nothing, so the id is not listed twice.
void MsDatabase::setTableOwner(std::uint64_t id, std::uint64_t ownerId) {
  const std::uint64_t before = std::exchange(m_facts->owners[id], ownerId);
  if (before == ownerId) return;
  if (before != 0) std::erase(m_facts->members[before], id);
  m_facts->members[ownerId].push_back(id);
}

bool MsDatabase::findLinkedId(std::uint64_t id, std::uint64_t& ownerId) const {
  const std::uint64_t found = m_facts->owners.get(id);
  if (found != 0) ownerId = found;
  return found != 0;
}

// The rank counts from 1 and follows the size of the ids, not the order in which they were
// entered. With members 30, 10 and 20, id 20 has rank 2 of 3.
bool MsDatabase::findTableEntryRank(std::uint64_t id, std::uint64_t& ownerId, std::uint32_t& count,
                                    std::uint32_t& rank) const {
  if (!findLinkedId(id, ownerId)) return false;
  const std::vector<std::uint64_t>& members = m_facts->members.at(ownerId);
  count = static_cast<std::uint32_t>(members.size());
  rank = static_cast<std::uint32_t>(std::ranges::count_if(members, [id](std::uint64_t other) { return other <= id; }));
  return true;
}

void MsDatabase::markConverted(MsElement& element) {
  // An element without an id is passed over, but its children are still marked.
  if (element.getElementId() != 0) m_facts->marks[element.getElementId()].isConverted = true;
  forEachChild(element, [this](MsElement& child) { markConverted(child); });
}

bool MsDatabase::isConverted(std::uint64_t id) const { return m_facts->marks.get(id).isConverted; }

void MsDatabase::recordDependencyId(std::uint64_t dgnId, std::uint64_t id) {
  if (dgnId != 0 && id != 0) m_facts->translatorIds[dgnId] = id;
}

// Checks the target again, since the wrapper now registered under the id may be of a kind that
// cannot be one. An id with no wrapper, as registerWrapperTree leaves it, is returned unchecked.
std::uint64_t MsDatabase::findDependencyTarget(std::uint64_t dgnId) const {
  const std::uint64_t id = m_facts->translatorIds.get(dgnId);
  const MsElement* element = findElement(id);
  return element && !canBeDependencyTarget(*element) ? 0 : id;
}

// Runs from the wrapper's id to the DGN id, the opposite way to recordDependencyId. Zero stands
// for no id and is not recorded on either side.
void MsDatabase::setMappedId(std::uint64_t id, std::uint64_t dgnId) {
  if (id != 0 && dgnId != 0) m_facts->writtenIds[id] = dgnId;
}

void MsDatabase::enterAttachment(const MsElement& attachment, DgnModel& model) {
  setMappedId(attachment.getElementId(), attachment.getDgnElementId());
  // If the model has no such attachment, the mapping of the ids stands and no levels are loaded.
  if (DgnAttachment* source = model.FindDgnAttachmentByElementId(attachment.getDgnElementId()))
    getDictionary().loadReferenceLevels(*source);
}

std::uint64_t MsDatabase::findMappedId(std::uint64_t id) const { return m_facts->writtenIds.get(id); }

void MsDatabase::setDgnModelForElement(std::uint64_t dgnId, DgnModel* model) {
  if (dgnId != 0 && model) m_facts->modelOfElement[dgnId] = model;
}

DgnModel* MsDatabase::findDgnModelForElement(std::uint64_t dgnId) const {
  return findValue(m_facts->modelOfElement, dgnId).value_or(nullptr);
}

MsApplication* MsDatabase::addReferenceAppElement(std::uint32_t key, std::uint16_t signature) {
  if (!m_activeModel) return nullptr;
  auto element = std::make_unique<MsApplication>();
  element->setKind(signature);
  // The pointer is filed before the move below empties the unique_ptr. The model owns the element
  // and the list only borrows it, so the model must outlive any use of the list.
  MsApplication* added = m_facts->applicationElements[key].emplace_back(element.get());
  m_activeModel->addReference(std::move(element));
  return added;
}

MsApplication* MsDatabase::findReferenceAppElement(std::uint32_t key, std::uint16_t signature) const {
  const auto filed = m_facts->applicationElements.find(key);
  if (filed == m_facts->applicationElements.end()) return nullptr;
  // Several elements may share a key. The first one added with this signature wins.
  const auto found = std::ranges::find(filed->second, signature, &MsApplication::getKind);
  return found == filed->second.end() ? nullptr : *found;
}

void MsDatabase::setWipeoutPosition(KyDbObjectId wipeout, std::uint32_t position) {
  m_facts->wipeoutPositions[wipeout] = position;
}

const std::map<KyDbObjectId, std::uint32_t>& MsDatabase::getWipeoutPositions() const {
  return m_facts->wipeoutPositions;
}

void MsDatabase::setEntityPosition(KyDbObjectId reference, std::uint32_t position) {
  m_facts->referencePositions[reference] = position;
}

bool MsDatabase::findEntityPosition(KyDbObjectId reference, std::uint32_t& position) const {
  return lookUp(m_facts->referencePositions, reference, position);
}
