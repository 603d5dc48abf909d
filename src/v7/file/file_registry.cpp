// Elements that a design file is asked for: by id, by name, or because they stand for the file as a whole.
#include "v7/cells/shared_cell.h"
#include "v7/file/database.h"
#include "v7/reference/reference.h"

// Keeps the indexes through which the rest of the program finds elements: maps from ids, names and
// keys to elements that the model owns. Elements enter while the file is read, and later ones may
// replace earlier ones under rules that differ from map to map. The same passes move the counters
// for new ids and name keys beyond what the file uses, so numbers should be handed out only after
// reading. Parent links between components are kept as ids and followed step by step to the
// outermost one.
Status MsV7Database::registerElement(MsV7DgnFileHeader& element) {
  m_header = &element;
  return model().getSettings()->initFromHeader(&element);
}

Status MsV7Database::registerElement(MsV7NameMaps& element) {
  m_nameMaps.push_back(&element);
  for (const auto& [key, name] : element.getNames()) {
    // When two elements hold the same key, the one registered first keeps it. If the next key is
    // 500 and this element has the keys 490 and 480, the next key becomes 479.
    m_nameMapOfKey.try_emplace(key, &element);
    m_nextNameMapKey = std::min(m_nextNameMapKey, key - 1);  // new names get keys below every key of the file
  }
  return Status::Ok;
}

// The list keeps the definitions in order, and the map holds each one's place in it, so the
// container must leave those places valid when others come and go. With Keep the known definition
// stays; otherwise it leaves the list and the new one goes to the end, not into the old place.
void MsV7Database::addSharedCellDef(const KyString& name, MsV7SharedCellDef& element, SameName sameName) {
  const auto known = m_sharedCellDefOfName.find(name);
  if (known != m_sharedCellDefOfName.end()) {
    if (sameName == SameName::Keep) return;
    m_sharedCellDefs.erase(known->second);
  }
  m_sharedCellDefOfName[name] = m_sharedCellDefs.insert(m_sharedCellDefs.end(), &element);
}

MsV7SharedCellDef* MsV7Database::findSharedCellDef(const KyString& name) const {
  const auto found = m_sharedCellDefOfName.find(name);
  return found == m_sharedCellDefOfName.end() ? nullptr : *found->second;
}

void MsV7Database::setPointCell(std::unique_ptr<MsV7SharedCellDef> cell) {
  // The name is read before the cell is moved away. It remains known after takePointCell has
  // handed the cell over.
  m_pointCellName = cell->getDefinitionName();
  m_pointCell = std::move(cell);
}

std::unique_ptr<MsV7SharedCellDef> MsV7Database::takePointCell() { return std::move(m_pointCell); }

KyString MsV7Database::nextGeneratedCellName() {
  KyString name;
  do {
    // The counter moves on with each try, so two calls give different names even if the first was
    // not registered. Number 7 gives "CMP007", and 1000 gives "CMP1000"; names that the file
    // already defines are passed over.
    name.format(L"CMP%03d", static_cast<int>(m_nextGeneratedCell++));
  } while (findSharedCellDef(name));
  return name;
}

void MsV7Database::registerElementId(MsV7Element& element) {
  std::uint32_t id;
  if (element.getLinkage7D2F(id) == MsV7IdState::None) return;
  MsV7Element*& named = m_elementOfId[id];
  // The latest element with an id wins, but a deleted one only fills an empty place. A live
  // element is thus not hidden by a deleted form that comes after it.
  if (!named || !element.isDeleted()) named = &element;
  m_nextElementId = std::max(m_nextElementId, id + 1);
}

// An id that the element already has is kept; only an element without one uses up a new number.
// Either way it is marked as stored.
std::uint32_t MsV7Database::storeElementId(MsV7Element& element) {
  std::uint32_t id = 0;
  if (element.getLinkage7D2F(id) == MsV7IdState::None) id = nextSequenceNumber();
  element.setLinkage7D2F(MsV7IdState::Stored, id);
  return id;
}

MsV7Element* MsV7Database::findElementById(std::uint32_t id) const {
  auto found = m_elementOfId.find(id);
  return found == m_elementOfId.end() ? nullptr : found->second;
}

void MsV7Database::recordComponentParent(const MsV7Element& component, const MsV7Element& parent) {
  std::uint32_t id;
  std::uint32_t parentId;
  if (component.getLinkage7D2F(id) == MsV7IdState::None) return;
  if (parent.getLinkage7D2F(parentId) == MsV7IdState::None) return;
  m_parentOfComponent[id] = parentId;
}

bool MsV7Database::findParentId(std::uint32_t id, std::uint32_t& parentId) const {
  const auto found = m_parentOfComponent.find(id);
  if (found == m_parentOfComponent.end()) return false;
  parentId = found->second;
  return true;
}

// Copied cells repeat the ids of their components, so the way up may lead in a circle: it ends with the last new id.
bool MsV7Database::resolveIdChain(std::uint32_t id, std::uint32_t& outermostId) const {
  // Without a recorded parent the answer is false and outermostId is left as it was.
  if (!findParentId(id, outermostId)) return false;
  std::unordered_set<std::uint32_t> met{id, outermostId};
  // With 5 in 8 and 8 in 12, the way from 5 ends at 12. If 8 lies in 5 again, 5 has been met
  // already and the answer stays 8.
  for (std::uint32_t next; findParentId(outermostId, next) && met.insert(next).second;) outermostId = next;
  return true;
}

const std::vector<MsV7Tag*>& MsV7Database::getEntryListTagsOf(std::uint32_t elementId) const {
  static const std::vector<MsV7Tag*> none;
  const auto found = m_entryListTagsOfElement.find(elementId);
  return found == m_entryListTagsOfElement.end() ? none : found->second;
}

// Keys are handed out downwards, below every key of the file.
std::uint32_t MsV7Database::allocateNameMapKey(const KyString& name) {
  const std::uint32_t key = m_nextNameMapKey--;
  for (MsV7NameMaps* element : m_nameMaps) {
    // An element may refuse the name; the first one that accepts it becomes the owner of the key.
    if (!element->addName(key, name)) continue;
    m_nameMapOfKey.try_emplace(key, element);
    return key;
  }
  auto element = std::make_unique<MsV7NameMaps>();
  element->addName(key, name);
  // The pointer has to be entered before the next line moves the element into the model.
  m_nameMapOfKey.try_emplace(key, element.get());
  model().appendElement(std::move(element), MsV7Model::Ids::Keep);
  return key;
}

std::vector<MsAttachedFile> MsV7Database::getAttachedFiles() {
  std::vector<MsAttachedFile> files;
  for (std::size_t i = 0; i < model().getElementCount(); ++i) {
    MsV7Element* element = model().getElementAt(i);
    const auto type = element->getType();
    if (element->isDeleted() || (type != v7::type::kApplication && type != v7::type::kSettings)) continue;
    const MsV7Reference* reference = MsV7Reference::cast(element);
    // Elements that are no reference go through the same test with an empty path. A file that is
    // attached twice is listed twice.
    if (const KyString path = reference ? reference->findFile(*this) : KyString(); MsV7Reference::isOtherFile(path)) {
      files.push_back({path});
    }
  }
  return files;
}
