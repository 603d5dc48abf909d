/*
 * Keeps the open design files of both formats, shared by path and counted by reference. Opening
 * loads the file, picks the V7 or V8 class by its format and adds the database with one reference;
 * opening the same path again only adds another. The list owns the databases, while the path map
 * holds bare pointers and must never outlive them. A file leaves when its last reference goes and
 * it agrees to be released. One setup scope serves the V8 files and stays until the list is empty.
 */
#include "api/database_list.h"

#include <algorithm>

#include "core/session/guarded.h"
#include "core/session/scopes.h"
#include "core/session/support_files.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/system/compound_file.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "v7/file/database.h"
#include "v7/file/source_drawing.h"
#include "v8/file/database.h"

namespace {

// Leaves the target alone: an old one keeps its content until the new one is complete, and another program may be about
// to make a file of this name.
bool canBeWritten(const KyString& path) {
  // An existing file is tried by opening it for writing, a missing one is judged by its folder.
  if (fileExists(path)) return RawFile().open(path, RawFile::Mode::Write);
  return isWritableFolder(splitPath(path).folderPath());
}

bool isLastError(DgnError error) { return getLastErrorCode() == static_cast<std::uint32_t>(error); }

}  // namespace

std::shared_ptr<DgnFile> loadDesign(const KyString& path, bool& isV8) {
  std::shared_ptr<DgnFile> file = readDgnFile(path);
  if (!file) return nullptr;
  // Only a preset until the format is known: after a null result isV8 says nothing.
  isV8 = true;
  DgnFormat format = DgnFormat::Unknown;
  int major = 0, minor = 0;
  if (file->GetVersion(format, major, minor) != DgnLibraryStatus::Ok) return nullptr;
  if (format != DgnFormat::V7) return file;
  // A V7 file counts as loaded only if the V7 reader accepts its header too.
  if (failed(MsV7Database().readHeaderOnly(path))) return nullptr;
  isV8 = false;
  return file;
}

MsDatabaseList::MsDatabaseList() = default;
MsDatabaseList::~MsDatabaseList() { closeAll(); }

void MsDatabaseList::closeAll() {
  // The bare pointers go first, then the files, and last the setup scope, which the files may
  // still need while closing.
  m_byPath.clear();
  m_databases.clear();
  m_setupScope.reset();
}

bool MsDatabaseList::contains(const void* file) const {
  // Compares addresses only, so a pointer to a file already closed may be asked about.
  return std::ranges::any_of(m_databases, [&](const auto& listed) { return listed.get() == file; });
}

MsDatabaseBase* MsDatabaseList::findByPath(const KyString& path) const {
  MsDatabaseBase* const* found = m_byPath.find(path);
  return found ? *found : nullptr;
}

bool MsDatabaseList::probe(const KyString& path, bool& isV8) const { return loadDesign(path, isV8) != nullptr; }

Status MsDatabaseList::openDatabase(const KyString& path, const KyString&, std::uint32_t access, std::uint32_t,
                                    MsDatabaseBase*& file) {
  file = findByPath(path);
  if (file) {
    // Each successful open needs its own releaseDatabase(), also when the file was open before.
    // The access wanted this time is not looked at.
    file->addRef();
    return Status::Ok;
  }
  bool isV8 = false;
  std::shared_ptr<DgnFile> loaded = loadDesign(path, isV8);
  if (!loaded) return Status::InvalidInput;
  if (!isV8) return openV7(path, file);
  // Reached by V8 files only; a file that is read-only on the disk is opened all the same, without
  // this step.
  if ((access & dgnaccess::kWrite) && !isReadOnlyFile(path)) loaded->BecomeCopy(DgnDocument::CreateForLocalFile(path));
  return openV8(path, std::move(loaded), file);
}

Status MsDatabaseList::openV7(const KyString& path, MsDatabaseBase*& file) {
  auto database = std::make_unique<MsV7Database>(this);
  if (Status status = database->readFile(path); failed(status)) {
    setDgnError(DgnError::OpenFailed);
    return status;
  }
  file = addDatabase(std::move(database));
  return Status::Ok;
}

Status MsDatabaseList::openV8(const KyString& path, std::shared_ptr<DgnFile> loaded, MsDatabaseBase*& file) {
  // Kept locally until the file is open, so a failed first open leaves no scope behind. It is
  // declared before the database and therefore outlives it on the way out.
  auto setup = m_setupScope ? nullptr : std::make_unique<MsTransSetupScope>();
  auto database = std::make_unique<MsDatabase>(this);
  if (Status status = database->open(path, std::move(loaded)); failed(status)) {
    // Damaged and CannotOpen tell the host more, so they are not overwritten by the general error.
    if (!isLastError(DgnError::Damaged) && !isLastError(DgnError::CannotOpen)) setDgnError(DgnError::OpenFailed);
    return status;
  }
  if (setup) m_setupScope = std::move(setup);
  file = addDatabase(std::move(database));
  return Status::Ok;
}

Status MsDatabaseList::createDatabase(const KyString& targetPath, const KyString& seedFolder, bool is3d,
                                      MsDatabaseBase*& file) {
  file = nullptr;
  // Tested before anything is made from the seed. createV7Database() has no such test, which is
  // how two files of one path can get into the list.
  if (findByPath(targetPath)) {
    setDgnError(DgnError::CannotOpen);
    return Status::TargetIsOpen;
  }
  auto setup = m_setupScope ? nullptr : std::make_unique<MsTransSetupScope>();
  auto database = std::make_unique<MsDatabase>(this);
  if (Status status = database->createFromSeed(targetPath, seedFolder, is3d); failed(status)) return status;
  const Status status = addTarget(std::move(database), file);
  if (setup && succeeded(status)) m_setupScope = std::move(setup);
  return status;
}

Status MsDatabaseList::createV7Database(KyDbDatabase* drawing, KyDbObjectId layout, const KyString& targetPath,
                                        const KyString& seedFolder, bool is3d, MsDatabaseBase*& file) {
  file = nullptr;
  auto database = std::make_unique<MsV7Database>(this);
  Status status = database->createForExport(drawing, targetPath, seedFolder, layout, is3d);
  if (failed(status)) return status;
  return addTarget(std::move(database), file);
}

std::optional<KyString> MsDatabaseList::readSourceDrawing(const KyString& path) {
  FileIdentity file;
  if (!fileIdentity(path, file)) return std::nullopt;
  // Tested before reading, so that a file above 4294967295 bytes is not drawn into memory. The
  // empty text means a readable file without an answer, nullopt one that could not be read.
  if (file.size > UINT32_MAX) return KyString();  // no design is as long
  Bytes design;
  if (!readWholeFile(path, design)) return std::nullopt;
  return isCompoundFile(design) ? readV8SourceDrawing(design) : readV7SourceDrawing(design);
}

double MsDatabaseList::readDrawingScale(const KyString& path) { return readV7DrawingScale(path); }

Status MsDatabaseList::addTarget(std::unique_ptr<MsDatabaseBase> database, MsDatabaseBase*& file) {
  // On failure the new database is destroyed with the parameter and has never been in the list.
  if (!canBeWritten(database->getFileName())) {
    setDgnError(DgnError::CannotOpen);
    return Status::FileNotFound;
  }
  file = addDatabase(std::move(database));
  return Status::Ok;
}

MsDatabaseBase* MsDatabaseList::addDatabase(std::unique_ptr<MsDatabaseBase> database) {
  database->addRef();
  // The name has to be read before the database is moved away. A new path gives a null pointer
  // here, filled below; for a path already listed the first file stays the one that findByPath()
  // returns.
  MsDatabaseBase*& found = m_byPath[database->getFileName()];
  MsDatabaseBase* file = m_databases.emplace_back(std::move(database)).get();
  if (!found) found = file;  // an export can write to a file that is open
  return file;
}

void MsDatabaseList::releaseDatabase(MsDatabaseBase* file) {
  // The list is asked first, since the pointer may be of a closed file. A count of 0 means that
  // the file only waits for its models, and must not be lowered again.
  if (!contains(file) || file->getRefCount() == 0) return;
  if (file->release() == 0) removeDatabase(file);
}

bool MsDatabaseList::removeDatabase(MsDatabaseBase* file) {
  auto listed = std::ranges::find_if(m_databases, [&](const auto& entry) { return entry.get() == file; });
  if (listed == m_databases.end()) return true;
  // The file then stays listed with a count of 0, and releaseModel() tries again once a model is
  // no longer in use.
  if (!file->canRelease()) return false;
  // Out of the list first: what the file gives up on its way may ask the list.
  std::unique_ptr<MsDatabaseBase> closing = std::move(*listed);
  m_databases.erase(listed);
  m_byPath.removeValue(file);
  if (m_databases.empty()) m_byPath.clear();
  // Destroyed while the setup scope still stands; the list is looked at again afterwards, as
  // closing may have changed it.
  closing.reset();
  if (m_databases.empty()) m_setupScope.reset();
  return true;
}

bool MsDatabaseList::releaseModel(MsModelBase& model, MsModelBase::User user) {
  if (!model.releaseUse(user)) return false;
  MsDatabaseBase* file = model.getDatabase();
  // Here a file goes that its last releaseDatabase() could not remove. While references remain,
  // the end of a model's use closes nothing.
  if (!model.isInUse() && file->getRefCount() == 0) removeDatabase(file);
  return true;
}

Status MsDatabaseList::saveDatabase(MsDatabaseBase* file) {
  // A file no longer listed counts as saved, and the pointer is not followed.
  if (!contains(file)) return Status::Ok;
  return guarded([&] { return file->save(); });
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
    // Hidden models count too, so a handle to one is valid. Only addresses are compared.
    for (std::uint32_t k = 0; k < models.getCount(HiddenModels::Included); ++k)
      if (models.getAt(HiddenModels::Included, k) == model) return true;
  }
  return false;
}

// For a pointer that is no open model nothing is held, and the destructor does nothing.
MsHeldItem::MsHeldItem(void* item) : m_model(isOpenModel(item) ? static_cast<MsModelBase*>(item) : nullptr) {
  if (m_model) m_model->addUse(MsModelBase::User::Module);
}

MsHeldItem::~MsHeldItem() {
  // This may close the file, so the model must not be touched after it.
  if (m_model) getDatabaseList()->releaseModel(*m_model, MsModelBase::User::Module);
}
