#include "common/references/attachment_labels.h"

#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_block_reference.h"

namespace {

constexpr wchar_t kEntry[] = L"DGN_ATTACHMENT";
constexpr std::int16_t kText = 1, kNumber = 90;

}  // namespace

void tellLabels(KyDbBlockReference& reference, const MsAttachmentLabels& labels) {
  auto record = std::make_unique<KyDbXrecord>();
  const bool isSet = succeeded(
      record->setItems({{kText, labels.logicalName}, {kText, labels.description}, {kNumber, labels.nestDepth}}));
  const KyDbOpened<KyDbDictionary> extras(reference.extensionDictionaryId(true), OpenMode::Write);
  if (extras && isSet) (void)extras->setAt(kEntry, std::move(record));  // a new reference has no such entry
}

std::optional<MsAttachmentLabels> findLabels(const KyDbBlockReference& reference) {
  const KyDbOpened<KyDbDictionary> extras(reference.extensionDictionaryId(), OpenMode::Read);
  KyDbObjectId id;
  if (!extras || failed(extras->getAt(kEntry, id))) return {};
  const KyDbOpened<KyDbXrecord> record(id, OpenMode::Read);
  if (!record || record->items().size() != 3) return {};
  const auto* logicalName = std::get_if<KyString>(&record->items()[0].value);
  const auto* description = std::get_if<KyString>(&record->items()[1].value);
  const auto* nestDepth = std::get_if<std::int32_t>(&record->items()[2].value);
  if (!logicalName || !description || !nestDepth) return {};
  return MsAttachmentLabels{*logicalName, *description, *nestDepth};
}
