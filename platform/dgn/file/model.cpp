/*
 * Holds a model's elements in two lists and its attachments in a list with a map by id. One
 * archive routine both loads and saves them. Elements are made known to the file's contents by
 * append() and, for the control list, after loading.
 */
#include "platform/dgn/file/model.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/base/failures.h"
#include "platform/dgn/element/bodies.h"
#include "platform/dgn/file/attachment.h"
#include "platform/dgn/file/contents.h"
#include "platform/dgn/views/named_group.h"

LevelCache& DgnModelRef::GetFileLevelCacheR() { return m_file->GetLevelCacheR(); }

DgnAttachment* DgnModelRef::FindDgnAttachmentByElementId(DgnElementId id) const {
  const auto found = m_attachmentsById.find(id);
  return found == m_attachmentsById.end() ? nullptr : found->second;
}

DgnLibraryStatus DgnModelRef::CreateDgnAttachment(std::shared_ptr<DgnAttachment>& out,
                                                  const DgnDocumentMoniker& moniker, const KyString& modelName) {
  out = nullptr;
  if (const DgnLibraryStatus status = plannedFailure(DgnCall::CreateDgnAttachment); failed(status)) return status;
  // Refers to this model but is not yet in its list.
  out = std::make_shared<DgnAttachment>(*this);
  out->fullFileSpec = moniker.fullFileSpec;
  out->attachFileName = moniker.attachFileName;
  out->modelName = modelName;
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus DgnModel::SetModelInfo(const ModelInfo& info) {
  m_info = info;
  return DgnLibraryStatus::Ok;
}

bool DgnModel::GetRange(KyGePoint3d& low, KyGePoint3d& high) const {
  KyDbExtents range;
  for (const ElementRefPtr& element : m_graphics) {
    // Deleted elements stay in the list, so they are skipped here. If no others are left, the
    // answer is false and both points stay untouched.
    if (!(element->data.flags & DgnElementData::kDeleted)) range.addExtents(storedRange(*element));
  }
  if (range.isEmpty()) return false;
  low = range.minPoint();
  high = range.maxPoint();
  return true;
}

void DgnModel::append(ElementRefPtr element) {
  // Comes before the move below, which leaves the pointer empty.
  m_file->contents().remember(*element);
  // Shared cell definitions go to the controls even when graphic, so GetRange() does not count
  // them.
  const bool isControl = !element->IsGraphics() || element->data.type == dgnelement::kSharedCellDef;
  (isControl ? m_controls : m_graphics).push_back(std::move(element));
}

void DgnModel::archive(DgnArchive& io) {
  io.setModel(this);
  io(m_info, m_graphics, m_controls, m_coordinateSystems, m_namedGroups);
  const std::size_t attachments = io.count(m_attachments.size());
  for (std::size_t i = 0; i < attachments && !io.hasFailed(); ++i) {
    // The index fits the new entry only if the list was empty before loading.
    if (io.isLoading()) m_attachments.push_back(std::make_shared<DgnAttachment>(*this));
    m_attachments[i]->archive(io);
    // When loading, the id is known only after the attachment is read. When saving, emplace leaves
    // an id that is already listed alone.
    m_attachmentsById.emplace(m_attachments[i]->GetElementId(), m_attachments[i].get());
  }
  if (!io.isLoading()) return;
  for (const ElementRefPtr& element : m_controls) m_file->contents().remember(*element);
}
