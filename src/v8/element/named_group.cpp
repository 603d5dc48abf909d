/*
 * Turns groups of a drawing into named groups and back, with MsNamedGroupHeader holding the
 * members as element ids in between. On export fromDwgEntity collects the ids of elements already
 * written, and createGroup makes the group in the model from them. On import readGroup takes over
 * a named group, and finishDwgObject fills the host group, flattening nested ones. Both directions
 * find their counterparts through the current database.
 */
#include "v8/element/named_group.h"

#include <unordered_set>

#include "platform/dgn/views/named_group.h"
#include "platform/host/database/db_dictionary.h"
#include "v8/file/database.h"

namespace {

Status appendObjectsOf(std::uint64_t elementId, const MsDatabase& file, KyDbGroup& group) {
  KyDbObjectIdArray objects;
  // One element can have made several host objects, or none, in which case nothing is added.
  file.findDwgIdsForElement(elementId, objects);
  for (KyDbObjectId object : objects) {
    const Status status = object.isNull() ? Status::Ok : group.appendMember(object);
    // Different members, or groups nested in each other, can lead to the same object. Meeting it
    // again is no failure.
    if (failed(status) && status != Status::AlreadyInGroup) return status;
  }
  return Status::Ok;
}

}  // namespace

void MsNamedGroupHeader::readGroup(const NamedGroup& group) {
  setDgnElementId(group.GetElementId());
  m_name = group.GetName();
  m_description = group.GetDescription();
  m_isSelectable = group.GetFlags().bits & NamedGroupFlags::kSelectable;
  m_containsGroups = group.ContainsGroups();
  // What an earlier read left behind must not mix with the members of this group.
  m_members.clear();
  for (std::size_t i = 0; i < group.GetMemberCount(); ++i) {
    if (const DgnElementId member = group.GetMember(i)) m_members.push_back(member);
  }
}

Status MsNamedGroupHeader::createGroup(DgnModelRef& model) {
  std::shared_ptr<NamedGroup> group;
  const NamedGroupFlags flags{m_isSelectable ? NamedGroupFlags::kSelectable : 0};
  // Success without a group counts as a failure too.
  if (failed(NamedGroup::Create(group, m_name, m_description, flags, &model)) || !group) return Status::InvalidInput;
  for (std::uint64_t member : m_members) group->AddMember(member);
  if (failed(group->WriteToFile())) return Status::InvalidInput;
  // Taken over only after the write has succeeded, so a failed attempt leaves the old id in place.
  setDgnElementId(group->GetElementId());
  return Status::Ok;
}

Status MsNamedGroupHeader::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbGroup* group = KyDbGroup::cast(object);
  MsDatabase* file = currentV8Database();
  if (!group || !file) return Status::MissingObject;
  // Succeeds with handled still false, and no name or member is taken over.
  if (!group->isAccessible()) return Status::Ok;
  m_name = file->legalizeGroupName(group->name(), NameSide::Dgn);
  m_description = limitGroupDescription(group->description(), NameSide::Dgn);
  m_isSelectable = group->isSelectable();
  std::vector<std::uint64_t> elements;  // a text in columns is several
  for (KyDbObjectId entity : group->members()) {
    file->findElementIdsForDwgId(entity, elements);
    for (std::uint64_t element : elements) {
      // A member whose element has no written counterpart is left out silently.
      if (const std::uint64_t written = file->findMappedId(element)) m_members.push_back(written);
    }
  }
  handled = true;
  return Status::Ok;
}

Status MsNamedGroupHeader::finishDwgObject(KyDbObject& object) {
  KyDbGroup* group = KyDbGroup::cast(&object);
  if (!group || !currentV8Database()) return Status::InvalidInput;
  // An empty description does not erase the one that the host group has.
  if (!m_description.isEmpty()) group->setDescription(limitGroupDescription(m_description, NameSide::Host));
  group->setIsSelectable(m_isSelectable);
  return appendMembers(*group);
}

// Groups can hold each other, and be nested deeper than the stack would bear.
Status MsNamedGroupHeader::appendMembers(KyDbGroup& group) const {
  const MsDatabase& file = *currentV8Database();
  // Starts with this group, so that a circle back to it ends. If A holds B and 5, and B holds A
  // and 7, the walk enters B, skips A, appends the objects of 7, returns to A and appends those of
  // 5. A group that is reached twice is flattened once.
  std::unordered_set<const MsElement*> entered{this};
  std::vector<std::pair<const MsNamedGroupHeader*, std::size_t>> path{{this, 0}};  // each with its next member
  while (!path.empty()) {
    auto& [current, next] = path.back();
    if (next == current->m_members.size()) {
      path.pop_back();
      continue;
    }
    // The position moves on before a nested group is pushed: emplace_back can move the path in
    // memory, after which current and next must not be used.
    const std::uint64_t member = file.findDependencyTarget(current->m_members[next++]);
    // Only a group known to contain groups pays for the lookup; otherwise members are appended
    // directly.
    const MsElement* wrapper = current->m_containsGroups ? file.findElement(member) : nullptr;
    if (wrapper && wrapper->getType() == dgntype::kNamedGroup) {
      if (entered.insert(wrapper).second) path.emplace_back(static_cast<const MsNamedGroupHeader*>(wrapper), 0);
    } else if (Status status = appendObjectsOf(member, file, group); failed(status)) {
      return status;
    }
  }
  return Status::Ok;
}
