/*
 * Keeps the names and nesting depth of an attachment in an extended record on its block reference.
 * Writing and reading share one entry key and rely on the same order and types of the three items.
 */
#include "common/references/attachment_labels.h"

#include "common/drawing/xrecords.h"
#include "platform/host/entities/db_block_reference.h"

namespace {

constexpr wchar_t kLabelsEntry[] = L"DGN_ATTACHMENT";

}  // namespace

void tellLabels(KyDbBlockReference& reference, const MsAttachmentLabels& labels) {
  addXrecord(reference.extensionDictionaryId(true), kLabelsEntry,
             {{xrecordcode::kText, labels.logicalName},
              {xrecordcode::kText, labels.description},
              {xrecordcode::kInteger, labels.nestDepth}});
}

std::optional<MsAttachmentLabels> findLabels(const KyDbBlockReference& reference) {
  const std::vector<KyDbXrecordItem> told = readXrecord(reference.extensionDictionaryId(), kLabelsEntry);
  // A record of another length, or with an item of another type, counts as no labels at all.
  if (told.size() != 3) return {};
  const auto* logicalName = std::get_if<KyString>(&told[0].value);
  const auto* description = std::get_if<KyString>(&told[1].value);
  const auto* nestDepth = std::get_if<std::int32_t>(&told[2].value);
  if (!logicalName || !description || !nestDepth) return {};
  return MsAttachmentLabels{*logicalName, *description, *nestDepth};
}
