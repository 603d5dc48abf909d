/*
 * Lists the files that the models of a V8 design refer to, and writes new paths into those
 * references. Both jobs walk the attachments and then the graphic elements of a model, and the
 * element id in a record is what leads a later change back to its attachment or image. Listing
 * passes over hidden models, while changing goes through the whole model index. Changes are made
 * model by model and saved together by one ProcessChanges at the end.
 */
#include <algorithm>
#include <map>

#include "api/reference_listing.h"
#include "common/references/attached_files.h"
#include "core/session/support_files.h"
#include "platform/dgn/element/raster.h"
#include "platform/dgn/file/attachment.h"
#include "platform/host/database/db_database.h"
#include "v8/file/database.h"

namespace {

// Null for a reference to the design itself, and for one without any name.
std::unique_ptr<MsDgnReferenceRecord> makeRecord(const KyString& designPath, const KyString& specification,
                                                 const KyString& fileName, DgnElementId id) {
  auto record = std::make_unique<MsDgnReferenceRecord>();
  record->kind = MsDgnReferenceRecord::Kind::Raster;
  record->name = specification.isEmpty() ? fileName : specification;
  record->path = findAttachedFile(designPath, specification, fileName);
  record->id = id;
  // With a path found, only a match with the design itself drops the record. Without one the name
  // decides, so a file that cannot be found is still listed, with an empty path.
  if (record->path.isEmpty() ? record->name.isEmpty() : isSameFile(record->path, designPath)) return nullptr;
  return record;
}

DgnAttachmentList attachmentsOf(const DgnModel& model) {
  // A model may have no attachment list at all; an empty one lets the callers loop without a test.
  return model.GetDgnAttachmentsP() ? *model.GetDgnAttachmentsP() : DgnAttachmentList();
}

bool readsAsDrawing(const KyString& path) {
  return hasExtension(path, L".dwg") && succeeded(KyDbDatabase(KyDbDatabase::Contents::Empty).readDwgFile(path));
}

// It shows the model that it has shown, or the default one where the new file has none of that name.
void repoint(DgnAttachment& attachment, const KyString& path, const KyString& designPath) {
  // The new file is tried as a design first, and read as a drawing only when that fails.
  const std::shared_ptr<DgnFile> target = readDgnFile(path);
  const auto models = target ? target->GetModelIndexCollection() : std::vector<DgnModelIndexEntry>();
  const bool isDrawing = !target && readsAsDrawing(path);
  // Nothing has been written yet, so the attachment keeps its old target when the new one is
  // unusable or has no models.
  if (models.empty() && !isDrawing) return;
  const auto isShown = [&](const auto& model) { return model.name.equalsNoCase(attachment.modelName); };
  // An attachment that shows "Plan" keeps that name if the new design has a model "PLAN";
  // otherwise it takes the first model of the index. For a drawing the model name is left alone.
  if (!isDrawing && std::ranges::none_of(models, isShown)) attachment.modelName = models.front().name;
  attachment.fullFileSpec = path;
  attachment.attachFileName = makeRelativePath(path, designPath);  // looked for first
  (void)attachment.Write();                                        // it is in its model
}

void repointImage(EditElementHandle image, const KyString& path, const KyString& designPath) {
  DgnRasterFrame* frame = IRasterAttachmentEdit::GetFrameP(image);
  // The caller goes by id alone, so the element may be something other than an image.
  if (!frame) return;
  frame->SetFilespec(path);
  frame->SetFilename(makeRelativePath(path, designPath));
  (void)image.ReplaceInModel(image.GetElementRef());  // it is in its model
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
      // Deleted elements are still met in this walk and must be passed over.
      if (!frame || (element->data.flags & DgnElementData::kDeleted)) continue;
      auto record = makeRecord(file.getFileName(), frame->GetFilespec(), frame->GetFilename(), element->GetElementId());
      // Images are not classified, so they keep the raster kind from makeRecord.
      if (record) records.append(record.release());
    }
  }
}

Status changeV8ReferencePaths(MsDatabase& file, const KyArray<std::uint64_t>& ids, const KyArray<KyString>& newPaths) {
  // Having nothing to change counts as success, even for a file that could not be written.
  if (ids.isEmpty() || newPaths.isEmpty()) return Status::Ok;
  DgnFile* design = file.getDgnFile();
  if (!design || file.getFileName().isEmpty()) return Status::InvalidInput;
  if (design->IsReadOnly()) return Status::FileNotFound;
  std::map<std::uint64_t, KyString> pathOfId;
  // Surplus entries of the longer list are ignored. If an id comes twice, the later path wins: ids
  // 5 and 5 with paths "a" and "b" give "b".
  for (int i = 0; i < std::min(ids.length(), newPaths.length()); ++i) pathOfId[ids[i]] = newPaths[i];

  for (const DgnModelIndexEntry& entry : design->GetModelIndexCollection()) {
    DgnModel& model = *design->LoadRootModelById(entry.id);
    for (const auto& attachment : attachmentsOf(model)) {
      const auto path = pathOfId.find(attachment->GetElementId());
      if (path != pathOfId.end()) repoint(*attachment, path->second, file.getFileName());
    }
    for (const ElementRefPtr& element : *model.GetGraphicElementsP()) {
      const auto path = pathOfId.find(element->data.id);
      if (path != pathOfId.end()) repointImage({element, &model}, path->second, file.getFileName());
    }
    // What the wrapper remembers of the attachments may no longer fit, so it is dropped for each
    // model that has a wrapper.
    if (MsModel* wrapper = file.getModels().findByIndex(entry.id)) wrapper->forgetAttachments();
  }
  if (succeeded(design->ProcessChanges())) return Status::Ok;
  setDgnError(DgnError::LoadFailed);
  return Status::FileNotFound;
}
