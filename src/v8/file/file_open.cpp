// Opening a V8 file, making one from a seed, saving and closing it.
#include "core/design/open_files.h"
#include "core/session/trans_context.h"
#include "core/values/line_style_bridge.h"
#include "platform/dgn/file/container.h"
#include "platform/dgn/file/model.h"
#include "v8/cells/tag.h"
#include "v8/dimension/dimension.h"
#include "v8/element/xdata.h"
#include "v8/file/colors.h"
#include "v8/file/dictionary.h"
#include "v8/file/doc_properties.h"
#include "v8/file/known_design.h"
#include "v8/file/trans_state.h"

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

// The status tells a path that gives no document from one that gives no file. The file is handed
// out even when loading it fails, so callers must go by the status and not by the pointer.
Status readDgnFile(const KyString& path, std::shared_ptr<DgnFile>& file) {
  const std::shared_ptr<DgnDocument> document = DgnDocument::CreateForLocalFile(path);
  if (!document) return Status::NotADesignFile;
  file = DgnFile::Create(document, DgnOpenMode::Read, lsTransGetHost());
  return file ? loadDgnFile(file) : Status::FileNotFound;
}

// A file whose version cannot be read counts as not V8.
bool isV8File(const DgnFile& file) {
  DgnFormat format = DgnFormat::Unknown;
  int major = 0, minor = 0;
  return succeeded(file.GetVersion(format, major, minor)) && format != DgnFormat::V7;
}

KyString usersSeed() {  // empty: none
  const MsTransSetupBase* setup = currentTransSetup();
  return setup ? setup->getSeedFileName() : KyString();
}

// A seed chosen by the user is taken as it is, whatever is3d says; the flag only picks between the
// two seeds in the folder.
KyString seedPath(const KyString& folder, bool is3d) {
  const KyString chosen = usersSeed();
  return chosen.isEmpty() ? folder + (is3d ? L"\\seed3d.dgn" : L"\\seed2d.dgn") : chosen;
}

// The seed once more, as the one that becomes the new file changes.
void addKnownDesigns(const KyString& replaced, MsKnownDesign& known) {
  // A path that is empty, cannot be read or leads to a V7 file is passed over, so a target that
  // does not exist yet is no error.
  for (const KyString& path : {replaced, usersSeed()}) {
    std::shared_ptr<DgnFile> design = path.isEmpty() ? nullptr : readDgnFile(path);
    if (design && isV8File(*design)) known.add(std::move(design));
  }
}

}  // namespace

Status loadDgnFile(const std::shared_ptr<DgnFile>& file) {
  if (!file) return Status::InvalidInput;
  const DgnLibraryStatus status = file->LoadDgnFile();
  if (succeeded(status)) return Status::Ok;
  // The caller gets the same status for each library failure; the finer reason goes only into the
  // host's error.
  setDgnError(errorFor(static_cast<std::uint32_t>(status)));
  return Status::InvalidInput;
}

std::shared_ptr<DgnFile> readDgnFile(const KyString& path) {
  std::shared_ptr<DgnFile> file;
  return succeeded(readDgnFile(path, file)) ? file : nullptr;
}

// A file that cannot be read, or has no default model to load, counts as 2D.
bool isSeedFile3d(const KyString& path) {
  const std::shared_ptr<DgnFile> file = readDgnFile(path);
  if (!file || failed(file->FillDictionaryModel())) return false;
  const DgnModel* model = file->LoadRootModelById(file->GetDefaultModelId());
  return model && model->GetModelInfo().GetIs3d();
}

MsDatabase* currentV8Database() { return static_cast<MsDatabase*>(currentDgnDatabase(DgnFormat::V8)); }

// Some members are handed *this while the database is still being built, so their constructors
// must not use parts of it that are made later.
MsDatabase::MsDatabase(MsOpenFilesBase* owner)
    : m_owner(owner),
      m_facts(std::make_unique<MsElementFacts>()),
      m_models(*this),
      m_dictionary(std::make_unique<MsDgnDictionary>(*this)),
      m_properties(std::make_unique<MsDocProperties>()),
      m_colorBooks(std::make_unique<MsColorBookCache>(*this)),
      m_state(std::make_unique<MsTransState>()) {}

// Defined here, where the types held by unique_ptr are complete, as their deletion requires.
MsDatabase::~MsDatabase() = default;

Status MsDatabase::open(const KyString& path, std::shared_ptr<DgnFile> loaded) {
  // Set in advance, so that a return that names no reason still leaves an error; loadDgnFile
  // replaces it with a more exact one when the library refuses the file.
  setDgnError(DgnError::LoadFailed);
  m_path = path;
  // A file that the caller has loaded already is taken over as it is; otherwise readDgnFile fills
  // the same pointer, and the code below need not tell the two apart.
  if (const Status status = loaded ? Status::Ok : readDgnFile(path, loaded); failed(status)) {
    if (status == Status::FileNotFound) setDgnError(DgnError::CannotOpen);
    return status;
  }
  m_dgnFile = std::move(loaded);
  m_isCellLibrary = path.right(4).equalsNoCase(L".CEL");
  const IStorage* container = containerOf(*m_dgnFile);
  if (!container) return Status::InvalidInput;
  m_properties->readFromFile(*container);
  return load(MsModel::Origin::Existing);
}

Status MsDatabase::createFromSeed(const KyString& targetPath, const KyString& seedFolder, bool is3d) {
  std::shared_ptr<DgnFile> seed;
  const Status read = readDgnFile(seedPath(seedFolder, is3d), seed);
  // Only NotADesignFile is passed on; a missing seed and one that fails to load both end as
  // InvalidInput.
  if (failed(read)) return read == Status::NotADesignFile ? read : Status::InvalidInput;
  if (!isV8File(*seed)) {  // the library knows nothing of a V7 file but its header
    setDgnError(DgnError::SeedUnreadable);
    return Status::InvalidInput;
  }
  const std::shared_ptr<DgnDocument> target = DgnDocument::CreateForLocalFile(targetPath);
  if (!target) return Status::NotADesignFile;
  seed->BecomeCopy(target);
  // Must come before save, which writes to the target path: until then the design that is being
  // replaced can still be read there.
  addKnownDesigns(targetPath, conversionData<MsKnownDesign>());

  // Set afresh, since reading the known designs may have left an error of its own although their
  // failure does not matter.
  setDgnError(DgnError::LoadFailed);
  m_path = targetPath;
  m_dgnFile = std::move(seed);
  m_isNew = true;
  if (Status status = load(MsModel::Origin::New); failed(status)) return status;
  // The first model that is not hidden becomes the active one; a seed without any cannot be used.
  m_activeModel = m_models.getAt(HiddenModels::Skipped, 0);
  return m_activeModel ? Status::Ok : Status::InvalidInput;
}

Status MsDatabase::load(MsModel::Origin origin) {
  if (Status status = m_models.load(*m_dgnFile, origin); failed(status)) return status;
  return m_dictionary->load();
}

Status MsDatabase::save() {
  setDgnError(DgnError::LoadFailed);
  if (!m_dgnFile) return Status::InvalidInput;
  // What was put off during the conversion is completed first, and the file header is copied into
  // the settings block after it. These steps have to precede DoSaveAs, or the saved file would
  // lack their results.
  finishXDataHandles(*this);
  if (Status status = finishTagTargets(*this); failed(status)) return status;
  if (Status status = finishDimensionReferences(*this); failed(status)) return status;
  if (Status status = m_dictionary->saveFileHeader(); failed(status)) return status;
  if (m_isNew) {
    DgnFile* replaced = conversionData<MsKnownDesign>().getFile();
    // If the new design goes up to level 40 and the replaced one up to 55, 55 is recorded. This
    // has to happen before DoSaveAs, whose callback writes these properties.
    setLastLevel(std::max(lastLevelOf(*m_dgnFile), replaced ? lastLevelOf(*replaced) : 0), *m_properties);
  }
  // Passed to DoSaveAs so that the properties go into the same compound file as the design.
  const auto addProperties = [this](IStorage& file) { return m_properties->writeToFile(file); };
  // Only a new file can have changed: the others are open for reading.
  if (m_isNew && failed(m_dgnFile->DoSaveAs(m_dgnFile->GetDocument(), addProperties))) return Status::FileNotFound;
  // Reached only when nothing failed; an earlier return leaves LoadFailed or a more exact error
  // standing.
  setDgnError(DgnError::None);
  return Status::Ok;
}

bool MsDatabase::canRelease() const {
  // Hidden models count too: a single one in use keeps the database from being released. The walk
  // ends at the first index that has no model.
  for (std::uint32_t i = 0; const MsModel* model = m_models.getAt(HiddenModels::Included, i); ++i) {
    if (model->isInUse()) return false;
  }
  return true;
}

void MsDatabase::close() {
  if (m_owner) {
    m_owner->releaseDatabase(this);
  } else {
    // Without an owner the database deletes itself, so it must have been made with new, and the
    // caller must not touch it after close.
    delete this;
  }
}

// Ignores case and looks at hidden models too; the first match wins, and null means there is none.
MsModel* MsDatabase::findModelByName(const KyString& name) const {
  for (std::uint32_t i = 0; MsModel* model = m_models.getAt(HiddenModels::Included, i); ++i) {
    if (model->getName().equalsNoCase(name)) return model;
  }
  return nullptr;
}

MsColorBookCacheBase* MsDatabase::getColorBookCache() { return m_colorBooks.get(); }
