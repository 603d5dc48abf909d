#include "platform/dgn/file/attachment.h"

#include "platform/dgn/base/archive.h"
#include "platform/dgn/file/contents.h"
#include "platform/system/paths.h"

namespace {

std::shared_ptr<DgnFile> loadFile(const KyString& path) {
  auto file = DgnFile::Create(DgnDocument::CreateForLocalFile(path), DgnOpenMode::Read, nullptr);
  return file && succeeded(file->LoadDgnFile()) ? file : nullptr;
}

}  // namespace

std::optional<DgnDocumentMoniker> DgnDocumentMoniker::CreateFromFileName(const KyString& path) {
  if (path.isEmpty()) return std::nullopt;
  return DgnDocumentMoniker{path, splitPath(path).fileName()};
}

DgnLibraryStatus DgnAttachment::Write() {
  if (!m_levels.isWritten()) m_levels = {}, m_levelsFilled = false;  // it may name another file now
  if (m_id != 0) return DgnLibraryStatus::Ok;                        // the model holds this very object
  m_id = m_file->contents().newId();
  m_parent.m_attachments.push_back(shared_from_this());
  m_parent.m_attachmentsById.emplace(m_id, this);
  return DgnLibraryStatus::Ok;
}

LevelCache& DgnAttachment::GetFileLevelCacheR() {
  if (std::exchange(m_levelsFilled, true)) return m_levels;
  std::shared_ptr<DgnFile> other;
  const bool namesNoFile = fullFileSpec.isEmpty() && attachFileName.isEmpty();
  const bool isOwnFile = namesNoFile || fullFileSpec == m_file->GetFileName();
  if (!isOwnFile) other = loadFile(fullFileSpec);
  if (!isOwnFile && !other) {
    other = loadFile(splitPath(m_file->GetFileName()).folderPath() + attachFileName);
  }
  if (DgnFile* referenced = isOwnFile ? m_file : other.get()) {
    for (LevelDefinitionHandle source : referenced->GetLevelCacheR().GetLevels()) {
      if (auto* copy = m_levels.CreateLevel(source->name, source->code, source->id)) copy->CopyLevelData(*source);
    }
  }
  return m_levels;
}

void DgnAttachment::archive(DgnArchive& io) {
  bool hasOwnLevels = m_levels.isWritten();
  io(m_id, static_cast<DgnAttachmentSettings&>(*this), hasOwnLevels);
  if (!hasOwnLevels) return;
  io(m_levels);
  m_levelsFilled = true;
}
