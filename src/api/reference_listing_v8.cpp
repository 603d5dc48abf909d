#include <map>

#include "api/reference_listing.h"
#include "core/session/reference_files.h"
#include "core/session/support_files.h"
#include "platform/dgn/element/raster.h"
#include "platform/dgn/file/attachment.h"
#include "v8/file/database.h"

namespace {

// Null for a reference to the design itself, and for one without any name.
std::unique_ptr<MsDgnReferenceRecord> makeRecord(const KyString& designPath, const KyString& specification,
                                                 const KyString& fileName, DgnElementId id) {
  auto record = std::make_unique<MsDgnReferenceRecord>();
  record->kind = MsDgnReferenceRecord::Kind::Raster;
  record->name = specification.isEmpty() ? fileName : specification;
  record->path = findReferenceFile(designPath, specification, fileName);
  record->id = id;
  if (record->path.isEmpty() ? record->name.isEmpty() : isSameFile(record->path, designPath)) return nullptr;
  return record;
}

DgnAttachmentList attachmentsOf(const DgnModel& model) {  // a copy: the model's own list changes on the way
  return model.GetDgnAttachmentsP() ? *model.GetDgnAttachmentsP() : DgnAttachmentList();
}

// The old attachment goes only when the new one is there.
void repoint(DgnModel& model, const DgnAttachment& old, const KyString& path) {
  const std::shared_ptr<DgnFile> target = readDgnFile(path);
  const DgnModel* shown = target ? target->LoadRootModelById(target->GetDefaultModelId()) : nullptr;
  if (!shown) return;
  const DgnDocumentMoniker moniker = *DgnDocumentMoniker::CreateFromFileName(path);
  std::shared_ptr<DgnAttachment> fresh;
  if (failed(model.CreateDgnAttachment(fresh, moniker, shown->GetModelInfo().name))) return;
  DgnAttachmentSettings settings = old;
  settings.fullFileSpec = fresh->fullFileSpec;
  settings.attachFileName = fresh->attachFileName;
  settings.modelName = fresh->modelName;
  static_cast<DgnAttachmentSettings&>(*fresh) = settings;
  if (succeeded(fresh->Write())) (void)model.DeleteDgnAttachment(old);  // it is one of this model's
}

}  // namespace

void listV8ReferenceFiles(MsDatabase& file, KyArray<MsDgnReferenceRecord*>& records) {
  for (std::uint32_t i = 0; const MsModel* wrapper = file.getModels().getAt(HiddenModels::Skipped, i); ++i) {
    DgnModel* model = wrapper->getDgnModel();
    if (!model) continue;
    for (const auto& attachment : attachmentsOf(*model)) {
      auto record = makeRecord(file.getFileName(), attachment->fullFileSpec, attachment->attachFileName,
                               attachment->GetElementId());
      if (!record) continue;
      classifyReferenceRecord(*record);
      records.append(record.release());
    }
    for (const ElementRefPtr& element : *model->GetGraphicElementsP()) {
      const DgnRasterFrame* frame = IRasterAttachmentQuery::GetFrame({element, model});
      if (!frame || (element->data.flags & DgnElementData::kDeleted)) continue;
      auto record = makeRecord(file.getFileName(), frame->GetFilespec(), frame->GetFilename(), element->GetElementId());
      if (record) records.append(record.release());
    }
  }
}

Status changeV8ReferencePaths(MsDatabase& file, const KyArray<std::uint64_t>& ids, const KyArray<KyString>& newPaths) {
  if (ids.isEmpty() || newPaths.isEmpty()) return Status::Ok;
  DgnFile* design = file.getDgnFile();
  if (!design || file.getFileName().isEmpty()) return Status::InvalidInput;
  if (design->IsReadOnly()) return Status::FileNotFound;
  std::map<std::uint64_t, KyString> pathOfId;
  for (int i = 0; i < std::min(ids.length(), newPaths.length()); ++i) pathOfId[ids[i]] = newPaths[i];

  for (const DgnModelIndexEntry& entry : design->GetModelIndexCollection()) {
    DgnModel& model = *design->LoadRootModelById(entry.id);
    for (const auto& attachment : attachmentsOf(model)) {
      const auto path = pathOfId.find(attachment->GetElementId());
      if (path != pathOfId.end()) repoint(model, *attachment, path->second);
    }
    if (MsModel* wrapper = file.getModels().findByIndex(entry.id)) wrapper->forgetAttachments();
  }
  if (succeeded(design->ProcessChanges())) return Status::Ok;
  setDgnError(DgnError::LoadFailed);
  return Status::FileNotFound;
}
