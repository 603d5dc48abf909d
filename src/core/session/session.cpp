/*
 * Keeps track of the running conversion sessions and answers questions about them from anywhere in
 * the conversion. Import options, the option value and opened files belong to activeSession, which
 * prefers a filer session. Export settings are asked of the outermost MsTransSession, even while a
 * filer session is open. Each session removes its own temporary files when it ends, while the
 * opened files wait until no session is left.
 */
#include "core/session/session.h"

#include <utility>

#include "core/design/database_base.h"
#include "core/design/open_files.h"
#include "core/session/guarded.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"

void MsSessionBase::closeOpenedFiles() {
  // The list is emptied before the first file is closed, so a second call finds nothing to close
  // again.
  for (MsDatabaseBase* file : std::exchange(m_openedFiles, {})) file->close();
  MsOpenFilesBase* files = openFiles();
  for (std::uint32_t i = 0; files && i < files->getCount(); ++i) {
    MsModelsBase& models = files->getAt(i)->getModels();
    for (std::uint32_t j = 0; j < models.getCount(HiddenModels::Included); ++j)
      if (MsModelBase* model = models.getAt(HiddenModels::Included, j)) model->reset();
  }
}

void MsSessionBase::readElementLimit() {
  // Set to 0 first, which is what remains when there are no host services, the variable isn't
  // found or it holds no 32-bit integer.
  std::uint64_t& limit = moduleState().importElementLimit = 0;
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  KyDbSystemVariable variable;
  if (!services || services->systemVariable(L"DGNIMPORTMAX", variable) != kSystemVariableFound) return;
  if (const auto* value = std::get_if<std::int32_t>(&variable.value)) limit = static_cast<std::uint64_t>(*value);
}

MsTransSession::MsTransSession(Kind kind) : m_parent(moduleState().innermostSession), m_kind(kind) {
  ModuleState& state = moduleState();
  if (!state.outermostSession) {
    // Read once for the whole conversion; nested sessions share the limit.
    readElementLimit();
    state.outermostSession = this;
  }
  state.innermostSession = this;
}

MsTransSession::~MsTransSession() {
  ModuleState& state = moduleState();
  if (state.outermostSession == this) {
    // Both pointers go together, so no nested session stays registered after the outermost one has
    // ended.
    state.outermostSession = state.innermostSession = nullptr;
  } else if (state.innermostSession == this) {
    state.innermostSession = m_parent;
  }
  // Released here and not with the other members, which would be after the files are closed. The
  // driver's state thus goes while they are still open.
  driverState.reset();
  if (!state.outermostSession && !state.filerSession) closeOpenedFiles();
  cleanUp([this] {
    // Comes after the closing, since a file that is still open may refuse to be deleted.
    for (const auto& [path, made] : m_temporaryFiles) {
      FileIdentity identity;
      if (fileIdentity(path, identity) && identity == made) deleteFile(path);
    }
  });
}

// Call this once the file exists: without an identity to compare later, the path is not remembered
// and the file stays.
void MsTransSession::addTemporaryFile(const KyString& path) {
  FileIdentity identity;
  if (fileIdentity(path, identity)) m_temporaryFiles.push_back({path, identity});
}

void resetConversionSessions() { moduleState().outermostSession = moduleState().innermostSession = nullptr; }

MsSessionBase* activeSession() {
  const ModuleState& state = moduleState();
  return state.filerSession ? state.filerSession : state.outermostSession;
}

// The outermost session decides, so a plain session nested in an export still counts as export.
bool isExportConversion() {
  const MsTransSession* session = MsTransSession::outermost();
  return session && session->isExport();
}

// Points into the session, so the result must not be kept beyond it. Null also when a session runs
// but no import has begun.
const MsDgnImportOptions* getCurrentImportOptions() {
  MsSessionBase* session = activeSession();
  return session && session->importOptions() ? &*session->importOptions() : nullptr;
}

const MsDgnExportOptions* getSessionExportOptions() {
  const MsTransSession* session = MsTransSession::outermost();
  return session && session->exportOptions ? &*session->exportOptions : nullptr;
}

const MsDgnExportOrigin* getExportOriginOption() {
  const MsTransSession* session = MsTransSession::outermost();
  return session && session->exportOrigin ? &*session->exportOrigin : nullptr;
}

KyString getReferenceOutputFolder() {
  const MsTransSession* session = MsTransSession::outermost();
  return session ? session->referenceOutputFolder : KyString();
}

// kUnset stands both for no session and for a value that was never set.
std::int32_t getConversionOptionValue() {
  const MsSessionBase* session = activeSession();
  return session ? session->conversionOptionValue : MsSessionBase::kUnset;
}

void setConversionOptionValue(std::int32_t value) {
  if (MsSessionBase* session = activeSession()) session->conversionOptionValue = value;
}

bool isImportShallow() {
  const MsDgnImportOptions* options = getCurrentImportOptions();
  return options && options->referenceOption != 0;
}

// Without a session the file is not recorded, and closing it is left to the caller. One registered
// twice is closed twice.
void registerOpenedDgnFile(MsDatabaseBase* file) {
  if (MsSessionBase* session = file ? activeSession() : nullptr) session->addOpenedDatabase(file);
}

// The guards form a linked list from the newest to the oldest through m_previous, so they must end
// in reverse order.
MsReentryGuard::MsReentryGuard(const MsModelBase* model) : m_model(model), m_previous(moduleState().newestGuard) {
  moduleState().newestGuard = this;
}

MsReentryGuard::~MsReentryGuard() { moduleState().newestGuard = m_previous; }

// Walks all living guards and compares addresses, so a model is found however deep the conversions
// are nested.
bool MsReentryGuard::isActive(const MsModelBase* model) {
  for (const MsReentryGuard* guard = moduleState().newestGuard; guard; guard = guard->m_previous)
    if (guard->m_model == model) return true;
  return false;
}
