/*
 * Opens, loads and saves design files and gives access to their contents. Create() looks only at
 * the path and the right to write; LoadDgnFile() tells the two formats apart by the first bytes
 * and sets m_format, on which IsLoaded(), GetVersion() and saving depend. Saving completes the
 * waiting ranges, measures the design and streams it into a container. ProcessChanges() takes the
 * file on disk as that container, DoSaveAs() a new one.
 */
#include "platform/dgn/file/dgn_file.h"

#include "platform/dgn/base/failures.h"
#include "platform/dgn/element/bodies.h"
#include "platform/dgn/file/container.h"
#include "platform/dgn/file/contents.h"
#include "platform/dgn/file/design_stream.h"
#include "platform/dgn/file/library_host.h"
#include "platform/system/compound_file.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"
#include "platform/system/property_sets.h"

namespace {

// A version 7 file begins with its header element: a first byte for the dimension, type 9, and the number of 16-bit
// words that follow.
constexpr std::size_t kV7HeaderSize = 1536;
constexpr std::uint8_t kV7In2d = 0x08, kV7In3d = 0xC8;

bool isV7Header(std::span<const std::uint8_t> bytes) {
  if (bytes.size() < kV7HeaderSize) return false;
  const bool hasDimension = bytes[0] == kV7In2d || bytes[0] == kV7In3d;
  // The count leaves out the two words that hold type and count: 1536 / 2 - 2 = 766, stored as the
  // bytes 0xFE and 0x02, since 254 + 2 * 256 = 766.
  return hasDimension && bytes[1] == 9 && bytes[2] + 256u * bytes[3] == kV7HeaderSize / 2 - 2;
}

bool readStart(const KyString& path, Bytes& start) {
  try {
    RawFile raw;
    if (!raw.open(path, RawFile::Mode::Read)) return false;
    start.resize(kV7HeaderSize);
    // Cut to what was really read. A shorter file is no failure here; isV7Header checks the size
    // itself.
    start.resize(raw.readSome(start));
    return true;
  } catch (const FileError&) {
    return false;
  }
}

DgnLibraryStatus loadV8(DgnFile& file) {
  const std::shared_ptr<IStorage> storage = IStorage::open(file.GetFileName());
  if (!storage) return DgnLibraryStatus::NotADesignFile;
  const std::shared_ptr<IStream> stream = storage->openStream(kDesignStreamName);
  // A compound file without the design stream is taken for one of another form, not for a damaged
  // one.
  if (!stream) return DgnLibraryStatus::NewerVersion;
  // The container is kept without the design. The stream object, held here, is still read below.
  storage->remove(kDesignStreamName);
  file.contents().container = storage;
  return readDesignStream(stream->bytes(), file);
}

std::shared_ptr<IStorage> newContainer() {
  std::shared_ptr<IStorage> storage = IStorage::create();
  const bool made = storage && writePropertySet(*storage, kSummaryInformation, {}) &&
                    writePropertySet(*storage, kDocumentSummaryInformation, {});
  // Null when one of the steps fails; save() and DoSaveAs() turn that into CannotWrite.
  return made ? storage : nullptr;
}

// Definitions first: the ranges of instances follow from theirs.
void completeRanges(DgnFile& file) {
  // The list is emptied at once, so that a second save does not repeat the work. The partition is
  // stable: definitions keep their order among themselves, and so do the other elements.
  std::vector<ElementRefPtr> waiting = std::exchange(file.contents().waitingForDefinitions, {});
  std::ranges::stable_partition(waiting, [](const ElementRefPtr& element) { return sharedCellDefName(*element); });
  for (const ElementRefPtr& element : waiting) updateRange(*element, file);
}

DgnLibraryStatus save(DgnFile& file, const std::shared_ptr<IStorage>& container, const KyString& path) {
  // Must come before the DesignStream is made, whose constructor measures the contents: ranges
  // changed later would not be part of what was measured.
  completeRanges(file);
  DesignStream design(file);
  const std::shared_ptr<IStream> stream = container ? container->createStream(kDesignStreamName) : nullptr;
  if (!stream || !design.isPossible()) return DgnLibraryStatus::CannotWrite;
  // The source refers to the local design, which makes its bytes when asked. The container must
  // therefore be saved before this function returns.
  stream->setSource(design.size(), [&](ByteTarget& target) { design.write(target); });
  return container->save(path) ? DgnLibraryStatus::Ok : DgnLibraryStatus::CannotWrite;
}

}  // namespace

std::shared_ptr<DgnDocument> DgnDocument::CreateForLocalFile(const KyString& path) {
  if (path.isEmpty() || isFolder(path)) return nullptr;
  auto document = std::make_shared<DgnDocument>();
  document->m_path = path;
  return document;
}

std::shared_ptr<DgnFile> DgnFile::Create(std::shared_ptr<DgnDocument> document, DgnOpenMode mode, void* host) {
  if (!document || !fileExists(document->GetFileName())) return nullptr;
  if (mode == DgnOpenMode::ReadWrite && isReadOnlyFile(document->GetFileName())) return nullptr;
  auto file = std::make_shared<DgnFile>(std::move(document), mode);
  // A void pointer carries no type, so the caller must have passed exactly a DgnLibraryHost*, not
  // a pointer to a derived class that may start elsewhere.
  if (host) static_cast<DgnLibraryHost*>(host)->OnFileCreated(file);
  return file;
}

DgnFile::DgnFile(std::shared_ptr<DgnDocument> document, DgnOpenMode mode)
    : m_document(std::move(document)), m_mode(mode), m_contents(std::make_unique<DgnFileContents>(this)) {}

// Defined here because the unique_ptr needs the complete DgnFileContents to delete it, and the
// header only declares that type.
DgnFile::~DgnFile() = default;

DgnLibraryStatus DgnFile::LoadDgnFile() {
  // Asked before the test for a loaded file, so a planned failure is reported for a loaded file as
  // well.
  if (const DgnLibraryStatus status = plannedFailure(DgnCall::LoadDgnFile); failed(status)) return status;
  if (IsLoaded()) return DgnLibraryStatus::Ok;
  Bytes start;
  if (!readStart(GetFileName(), start)) return DgnLibraryStatus::CannotRead;
  if (isV7Header(start)) {
    CreateNewModel(L"Default", DgnModelType::Design, start[0] == kV7In3d, nullptr);
    m_format = DgnFormat::V7;
    return DgnLibraryStatus::Ok;
  }
  const DgnLibraryStatus status = isCompoundFile(start) ? loadV8(*this) : DgnLibraryStatus::NotADesignFile;
  if (failed(status)) {
    // A failed load may have filled part of the contents. They are replaced by empty ones and the
    // format stays Unknown, so a later call starts afresh.
    m_contents = std::make_unique<DgnFileContents>(this);
  } else {
    m_format = DgnFormat::V8;
  }
  return status;
}

DgnLibraryStatus DgnFile::GetVersion(DgnFormat& format, int& major, int& minor) const {
  // The three results are left untouched in this case.
  if (!IsLoaded()) return DgnLibraryStatus::CannotRead;
  format = m_format;
  major = m_format == DgnFormat::V7 ? 7 : 8;
  minor = 0;
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus DgnFile::ProcessChanges() {
  if (m_format != DgnFormat::V8 || IsReadOnly()) return DgnLibraryStatus::CannotWrite;
  // Opened anew from disk, so that the properties there now are kept. If the file no longer opens
  // as a compound file, a container with empty properties takes its place.
  const std::shared_ptr<IStorage> container = IStorage::open(GetFileName());
  return save(*this, container ? container : newContainer(), GetFileName());
}

DgnLibraryStatus DgnFile::DoSaveAs(const DgnDocument& target) {
  return DoSaveAs(target, [](IStorage&) { return true; });
}

DgnLibraryStatus DgnFile::DoSaveAs(const DgnDocument& target, const std::function<bool(IStorage&)>& complete) {
  // A file that is not loaded is refused here too, as its format is Unknown.
  if (m_format != DgnFormat::V8) return DgnLibraryStatus::Refused;  // of a version 7 file nothing is loaded
  const std::shared_ptr<IStorage> container = newContainer();
  // The callback runs before save(), so that what it puts into the container is written along with
  // the design.
  return container && complete(*container) ? save(*this, container, target.GetFileName())
                                           : DgnLibraryStatus::CannotWrite;
}

const IStorage* containerOf(const DgnFile& file) { return file.contents().container.get(); }

DgnModel& DgnFile::GetDictionaryModel() { return m_contents->dictionary; }

std::vector<DgnModelIndexEntry> DgnFile::GetModelIndexCollection() const {
  std::vector<DgnModelIndexEntry> entries;
  for (const auto& model : m_contents->models) {
    entries.push_back({model->GetModelId(), model->GetModelInfo().name, model->GetModelInfo().hidden});
  }
  return entries;
}

DgnModelId DgnFile::GetDefaultModelId() const {
  // The first in the list, which need not have the lowest id.
  return m_contents->models.empty() ? -1 : m_contents->models.front()->GetModelId();
}

DgnModel* DgnFile::FindLoadedModelById(DgnModelId id) {
  const auto found = m_contents->modelsById.find(id);
  return found == m_contents->modelsById.end() ? nullptr : found->second;
}

DgnModel* DgnFile::CreateNewModel(const KyString& name, DgnModelType type, bool is3d, const DgnModel* seed) {
  const auto hasName = [&](const auto& model) { return model->GetModelInfo().name == name; };
  if (std::ranges::any_of(m_contents->models, hasName)) return nullptr;
  ModelInfo info;
  info.name = name;
  info.type = type;
  info.is3d = is3d;
  // Without a seed the defaults of ModelInfo hold: metres, millimetres and 10000 units of
  // resolution. Line style scale, locks and the like are not taken from a seed.
  if (seed) {
    const ModelInfo& from = seed->GetModelInfo();
    info.globalOrigin = from.globalOrigin;
    info.uorPerStorage = from.uorPerStorage;
    info.masterUnit = from.masterUnit;
    info.subUnit = from.subUnit;
    info.storageUnit = from.storageUnit;
  }
  // Comes after the seed's units, so that the paper gets the final master unit.
  if (type == DgnModelType::Sheet) info.sheet.emplace().units = info.masterUnit;
  // Gaps are not filled: after the ids 0 and 3 comes 4. The map is sorted by id, so its last entry
  // is the highest.
  const DgnModelId id = m_contents->models.empty() ? 0 : m_contents->modelsById.rbegin()->first + 1;
  DgnModel* model = m_contents->addModel(std::make_unique<DgnModel>(this, id));
  model->SetModelInfo(info);
  return model;
}

// This pointer and the results of the getters below point into m_contents. A failed load replaces
// the contents, so none may be kept across LoadDgnFile().
DgnSettingsBlock* DgnFile::GetPersistentTcb() { return IsLoaded() ? &m_contents->settings : nullptr; }
LevelCache& DgnFile::GetLevelCacheR() { return m_contents->levels; }
LsMap* DgnFile::GetLineStyleMapP() { return &m_contents->lineStyles; }
DgnFontNumMap* DgnFile::GetDgnFontMapP() { return &m_contents->fonts; }
ViewGroupCollection& DgnFile::GetViewGroups() { return m_contents->viewGroups; }
NamedViewCollection& DgnFile::GetNamedViews() { return m_contents->namedViews; }
