/*
 * Keeps what views show, in groups of eight and as named views. Both are built detached from the
 * file and enter its collections when saved: a group is matched by its id, a named view by its
 * name. Each view carries the file and the model id, from which its root model is looked up.
 */
#include "platform/dgn/views/views.h"

#include "platform/dgn/file/attachment.h"
#include "platform/dgn/file/contents.h"

namespace {

DgnElementId keyOf(DgnModelRef& model) {
  const auto* attachment = dynamic_cast<const DgnAttachment*>(&model);
  return attachment ? attachment->GetElementId() : 0;
}

}  // namespace

DgnModel* ViewInfo::GetRootModelP() const { return file ? file->FindLoadedModelById(modelId) : nullptr; }

DgnLibraryStatus ViewInfo::GetLevelDisplay(bool& displayed, DgnModelRef& model, DgnLevelId level) const {
  // The view's own entry wins: a level switched on in its definition but stored as false here is
  // reported as hidden.
  if (const auto own = levels.find(keyOf(model)); own != levels.end() && own->second.contains(level)) {
    displayed = own->second.at(level);
    return DgnLibraryStatus::Ok;
  }
  const LevelDefinitionHandle definition = model.GetFileLevelCacheR().GetLevel(level);
  if (definition) displayed = definition->GetDisplay();
  return refusedUnless(definition);
}

void ViewInfo::SetLevelDisplay(DgnModelRef& model, DgnLevelId level, bool displayed) {
  levels[keyOf(model)][level] = displayed;
}

DgnLibraryStatus ViewGroup::Create(std::shared_ptr<ViewGroup>& out, DgnModelRef* model, const KyString& name) {
  out = nullptr;
  if (!model || !model->GetDgnModelP()) return DgnLibraryStatus::Refused;
  out = std::make_shared<ViewGroup>();
  out->name = name;
  out->file = model->GetDgnFileP();
  out->modelId = model->GetDgnModelP()->GetModelId();
  // File and model id must be set by now, since SetViewInfo copies both into each view.
  for (std::size_t number = 0; number < kViews; ++number) out->SetViewInfo({}, number);
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus ViewGroup::SaveChanges() {
  if (!file) return DgnLibraryStatus::Refused;
  if (ViewGroup* stored = file->GetViewGroups().find(id)) {
    *stored = *this;
  } else {
    id = file->contents().newId();
    file->GetViewGroups().add(*this);
  }
  return DgnLibraryStatus::Ok;
}

void ViewGroup::SetViewInfo(const ViewInfo& view, std::size_t number) {
  ViewInfo& own = GetViewInfoR(number);
  own = view;
  // The number comes from the slot really used: 12 is cut to slot 7, so the view gets 7.
  own.number = static_cast<std::int32_t>(&own - views.data());
  own.file = file;
  own.modelId = modelId;
}

std::shared_ptr<NamedView> NamedView::Create(DgnFile& file, const KyString& name) {
  if (name.isEmpty()) return nullptr;
  auto view = std::make_shared<NamedView>();
  view->name = name;
  view->file = &file;
  return view;
}

DgnLibraryStatus NamedView::WriteToFile() {
  if (!file) return DgnLibraryStatus::Refused;
  // The view may have been set from another file or from none, so it is tied to this one before
  // storing.
  view.file = file;
  file->contents().store(file->GetNamedViews(), *this);
  return DgnLibraryStatus::Ok;
}
