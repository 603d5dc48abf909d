/*
 * Walks the models of a file and records what would convert. scanV8File() takes the models in
 * index order, scanModel() counts the elements of one and collects its attachments, and the result
 * is filed under the model's name in lower case. The record is only added to, not cleared first.
 */
#include "v8/file/scan.h"

#include "core/design/scan_records.h"
#include "core/values/names.h"
#include "core/values/text_helpers.h"
#include "platform/dgn/element/cells.h"
#include "platform/dgn/file/attachment.h"
#include "platform/system/files.h"
#include "v8/element/factories.h"

namespace {

// Cells, chains and complex shapes count by their components; a shared cell stands for those of its definition.
void countElement(const ElementHandle& element, MsScanModelRecord& model) {
  // A deleted parent takes its components out of the count too.
  if (element.GetElementData()->flags & DgnElementData::kDeleted) return;
  if (Handler::ExposeChildren(element)) {
    for (const ElementHandle child : ChildElemIter(element)) countElement(child, model);
    return;
  }
  const std::uint32_t type = element.GetElementType();
  // One element can raise both counts.
  if (v8::is(type, MsElementTrait::Converts) || ICellQuery::IsSharedCell(element)) ++model.convertibleCount;
  if (v8::is(type, MsElementTrait::Body)) ++model.solidCount;
}

void addReference(const DgnAttachment& attachment, MsScanModelRecord& model) {
  KyString path = attachment.fullFileSpec;
  trimBlanks(path, TrimSide::Both);
  if (fileExists(path)) model.references.push_back({path, {}});
}

MsScanModelRecord scanModel(DgnModel& model) {
  MsScanModelRecord record;
  record.name = model.GetModelInfo().name;
  record.isSheet = model.GetModelInfo().type == DgnModelType::Sheet;
  record.is3d = model.Is3d();
  for (const ElementRefPtr& element : *model.GetGraphicElementsP()) countElement({element, &model}, record);
  if (const DgnAttachmentList* attachments = model.GetDgnAttachmentsP()) {
    for (const auto& attachment : *attachments) addReference(*attachment, record);
  }
  return record;
}

}  // namespace

void scanV8File(DgnFile& file, MsScanFileRecord& record) {
  for (const DgnModelIndexEntry& entry : file.GetModelIndexCollection()) {
    DgnModel* model = file.LoadRootModelById(entry.id);
    const KyString key = toLowerCase(entry.name);
    // Names that differ only in case share a key: of Plan and PLAN the first is kept and the
    // second is not scanned.
    if (!model || key.isEmpty() || record.models.contains(key)) continue;
    // Must come before emplace(), since an empty list is what marks the first model.
    if (record.models.empty()) record.defaultModelName = entry.name;
    record.models.emplace(key, scanModel(*model));
  }
}
