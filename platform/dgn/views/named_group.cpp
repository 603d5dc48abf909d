/*
 * Makes, lists and stores the named groups of a model. A group from Create or GetAll is a detached
 * copy that remembers its model, and WriteToFile brings its state into the model's table.
 */
#include "platform/dgn/views/named_group.h"

#include "platform/dgn/file/contents.h"

DgnLibraryStatus NamedGroup::Create(std::shared_ptr<NamedGroup>& out, const KyString& name, const KyString& description,
                                    NamedGroupFlags flags, DgnModelRef* model) {
  DgnModel* root = model ? model->GetDgnModelP() : nullptr;
  // The values follow the order of the fields; id 0 marks a group not yet written.
  out = root ? std::make_shared<NamedGroup>(NamedGroup{0, name, description, flags, {}, root}) : nullptr;
  return refusedUnless(root);
}

std::vector<std::shared_ptr<NamedGroup>> NamedGroup::GetAll(DgnModelRef* model) {
  std::vector<std::shared_ptr<NamedGroup>> groups;
  DgnModel* root = model ? model->GetDgnModelP() : nullptr;
  if (!root) return groups;
  for (const auto& stored : root->namedGroups().all()) {
    groups.emplace_back(std::make_shared<NamedGroup>(*stored))->model = root;
  }
  return groups;
}

DgnLibraryStatus NamedGroup::WriteToFile() {
  if (!model) return DgnLibraryStatus::Refused;
  // The id decides, not the name: two groups of one name can stand side by side.
  if (NamedGroup* stored = model->namedGroups().find(id)) {
    *stored = *this;
  } else {
    id = model->GetDgnFileP()->contents().newId();
    model->namedGroups().add(*this);
  }
  return DgnLibraryStatus::Ok;
}

bool NamedGroup::ContainsGroups() const {
  return model && std::ranges::any_of(members, [&](DgnElementId member) { return model->namedGroups().find(member); });
}
