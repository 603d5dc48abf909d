#include "platform/dgn/file/contents.h"

#include "platform/dgn/element/bodies.h"

DgnFileContents::DgnFileContents(DgnFile* file) : dictionary(file, -1) {
  textStyles.active.file = file;
  multilineStyles.active.file = file;
  dimensionStyles.active.file = file;
}

DgnModel* DgnFileContents::addModel(std::unique_ptr<DgnModel> model) {
  if (!modelsById.emplace(model->GetModelId(), model.get()).second) return nullptr;
  return models.emplace_back(std::move(model)).get();
}

ElementRefBase* DgnFileContents::findElement(DgnElementId id) {
  if (!m_elements) {
    m_elements.emplace();
    const auto indexModel = [this](const DgnModel& model) {
      for (const ElementRefPtr& element : *model.GetControlElementsP()) index(*element);
      for (const ElementRefPtr& element : *model.GetGraphicElementsP()) index(*element);
    };
    indexModel(dictionary);
    for (const auto& model : models) indexModel(*model);
  }
  const auto found = m_elements->find(id);
  return found == m_elements->end() ? nullptr : found->second;
}

void DgnFileContents::index(ElementRefBase& element) {
  m_elements->emplace(element.data.id, &element);
  for (const ElementRefPtr& child : element.GetComponents()) index(*child);
}

void DgnFileContents::remember(ElementRefBase& element) {
  if (m_elements) index(element);
  if (element.data.type == dgnelement::kSharedCellDef || element.data.type == dgnelement::kTagSet) {
    if (const KyString* name = sharedCellDefName(element)) sharedCellDefs.emplace(*name, &element);
    if (const KyString* name = tagSetName(element)) tagSets.emplace(*name, &element);
  }
}

void DgnFileContents::forget(const ElementRefBase& element) {
  if (m_elements) m_elements->erase(element.data.id);
  if (const KyString* name = sharedCellDefName(element)) sharedCellDefs.erase(*name);
  if (const KyString* name = tagSetName(element)) tagSets.erase(*name);
  for (const ElementRefPtr& child : element.GetComponents()) forget(*child);
}
