#include "api/database_list.h"

#include <algorithm>

#include "core/session/support_files.h"
#include "core/values/line_style_bridge.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/system/files.h"
#include "v7/file/database.h"

namespace {

// What a library status means to the host.
DgnError errorFor(std::uint32_t libraryStatus) {
  switch (libraryStatus) {
    case 0x13004:
    case 0x13005:
    case 0x13010:
      return DgnError::CannotOpen;
    case 0x13007:
    case 0x13008:
    case 0x13009:
    case 0x13014:
    case 0x13022:
      return DgnError::Damaged;
    case 0x13011:
      return DgnError::Refused;
    case 0x13018:
      return DgnError::UnsupportedForm;
    default:
      return DgnError::LoadFailed;
  }
}

// An existing target keeps its content until the export has written the new file.
bool canBeWritten(const KyString& path) {
  if (fileExists(path)) return RawFile().open(path, RawFile::Mode::Write);
  return createEmptyFile(path) && deleteFile(path);
}

}  // namespace

MsDatabaseList::~MsDatabaseList() { closeAll(); }

void MsDatabaseList::closeAll() { m_databases.clear(); }

bool MsDatabaseList::contains(const void* file) const {
  return std::ranges::any_of(m_databases, [&](const auto& listed) { return listed.get() == file; });
}

MsDatabaseBase* MsDatabaseList::findByPath(const KyString& path) const {
  auto found =
      std::ranges::find_if(m_databases, [&](const auto& listed) { return isSameFile(listed->getFileName(), path); });
  return found == m_databases.end() ? nullptr : found->get();
}

bool MsDatabaseList::probe(const KyString& path, bool& isV8) const {
  auto document = DgnDocument::CreateForLocalFile(path);
  if (!document) return false;
  auto file = DgnFile::Create(document, DgnOpenMode::Read, lsTransGetHost());
  if (!file || failed(loadDgnFile(file))) return false;
  isV8 = true;
  DgnFormat format = DgnFormat::Unknown;
  int major = 0, minor = 0;
  if (file->GetVersion(format, major, minor) != DgnLibraryStatus::Ok) return false;
  if (format != DgnFormat::V7) return true;
  if (failed(MsV7Database().readHeaderOnly(path))) return false;
  isV8 = false;
  return true;
}

Status MsDatabaseList::openDatabase(const KyString& path, const KyString&, std::uint32_t, std::uint32_t,
                                    MsDatabaseBase*& file) {
  file = findByPath(path);
  if (!file) {
    bool isV8 = false;
    if (!probe(path, isV8) || isV8) return Status::InvalidInput;
    auto database = std::make_unique<MsV7Database>(this);
    if (Status status = database->readFile(path); failed(status)) {
      setDgnError(DgnError::OpenFailed);
      return status;
    }
    file = m_databases.emplace_back(std::move(database)).get();
  }
  file->addRef();
  return Status::Ok;
}

Status MsDatabaseList::createV7Database(KyDbDatabase* drawing, KyDbObjectId layout, const KyString& targetPath,
                                        const KyString& seedFolder, bool is3d, MsDatabaseBase*& file) {
  file = nullptr;
  auto database = std::make_unique<MsV7Database>(this);
  Status status = database->createForExport(drawing, targetPath, seedFolder, layout, is3d);
  if (failed(status)) return status;
  if (!canBeWritten(targetPath)) {
    setDgnError(DgnError::CannotOpen);
    return Status::FileNotFound;
  }
  file = database.get();
  file->addRef();
  m_databases.push_back(std::move(database));
  return Status::Ok;
}

void MsDatabaseList::releaseDatabase(MsDatabaseBase* file) {
  if (!contains(file) || file->getRefCount() == 0) return;
  if (file->release() == 0) removeDatabase(file);
}

bool MsDatabaseList::removeDatabase(MsDatabaseBase* file) {
  auto listed = std::ranges::find_if(m_databases, [&](const auto& entry) { return entry.get() == file; });
  if (listed == m_databases.end()) return true;
  if (!file->canRelease()) return false;
  // Out of the list first: what the file gives up on its way may ask the list.
  std::unique_ptr<MsDatabaseBase> closing = std::move(*listed);
  m_databases.erase(listed);
  return true;
}

Status MsDatabaseList::saveDatabase(MsDatabaseBase* file) {
  if (!contains(file)) return Status::Ok;
  try {
    return file->save();
  } catch (const std::exception&) {
    return Status::InvalidInput;
  }
}

bool isListedDatabase(const void* file) {
  const MsDatabaseList* list = getDatabaseList();
  return list && list->contains(file);
}

bool isOpenModel(const void* model) {
  const MsDatabaseList* list = getDatabaseList();
  if (!list || !model) return false;
  for (std::uint32_t i = 0; i < list->getCount(); ++i) {
    MsModelsBase& models = list->getAt(i)->getModels();
    for (std::uint32_t k = 0; k < models.getCount(HiddenModels::Included); ++k)
      if (models.getAt(HiddenModels::Included, k) == model) return true;
  }
  return false;
}

Status loadDgnFile(const std::shared_ptr<DgnFile>& file) {
  if (!file) return Status::InvalidInput;
  DgnLibraryStatus status = file->LoadDgnFile();
  if (status == DgnLibraryStatus::Ok) return Status::Ok;
  setDgnError(errorFor(static_cast<std::uint32_t>(status)));
  return Status::InvalidInput;
}
