/*
 * Stores an entity's hyperlinks as one xrecord in its extension dictionary and reads them back.
 * Both functions rely on the same layout of items: name, description, name, description. Reading
 * leaves the entity as it is, while writing creates the dictionary and the record when needed.
 */
#include "platform/host/database/db_hyperlink.h"

#include "platform/host/database/db_database.h"

namespace {

constexpr const wchar_t* kEntry = L"HYPERLINKS";  // an xrecord with a name and a description in turn

}  // namespace

Status KyDbEntityHyperlinkPE::hyperlinks(const KyDbEntity* entity, std::vector<KyDbHyperlink>& links) {
  links.clear();
  if (!entity) return Status::NullObject;
  // Asking creates nothing: most entities have no extension dictionary.
  auto* dictionary = kydbPeek<KyDbDictionary>(const_cast<KyDbEntity*>(entity)->extensionDictionaryId(false));
  KyDbObjectId id;
  if (!dictionary || failed(dictionary->getAt(kEntry, id))) return Status::Ok;
  auto* record = kydbPeek<KyDbXrecord>(id);
  if (!record) return Status::Ok;
  const std::vector<KyDbXrecordItem>& items = record->items();
  // With five items the pairs 0/1 and 2/3 are read and item 4 is ignored. A pair that does not
  // hold two strings is skipped.
  for (std::size_t i = 0; i + 1 < items.size(); i += 2) {
    auto* name = std::get_if<KyString>(&items[i].value);
    auto* description = std::get_if<KyString>(&items[i + 1].value);
    if (name && description) links.push_back({*name, *description});
  }
  return Status::Ok;
}

Status KyDbEntityHyperlinkPE::setHyperlinks(KyDbEntity* entity, const std::vector<KyDbHyperlink>& links) {
  if (!entity) return Status::NullObject;
  KyDbOpened<KyDbDictionary> dictionary(entity->extensionDictionaryId(true), OpenMode::Write);
  if (!dictionary) return dictionary.status();
  std::vector<KyDbXrecordItem> items;
  for (const KyDbHyperlink& link : links) {
    // Both strings get group code 1; the reader tells them apart by position alone.
    items.push_back({1, link.name});
    items.push_back({1, link.description});
  }
  // An existing record is refilled instead of replaced. An empty links leaves a record without
  // items, which reads back as no hyperlinks.
  if (dictionary->has(kEntry)) {
    KyDbXrecord* known = nullptr;
    if (Status status = dictionary->getAt(kEntry, known, OpenMode::Write); failed(status)) return status;
    return KyDbOpened<KyDbXrecord>(known)->setItems(std::move(items));
  }
  KyDbOpened<KyDbXrecord> record = dictionary->setAt(kEntry, std::make_unique<KyDbXrecord>());
  return record ? record->setItems(std::move(items)) : record.status();
}
