// The calls with which a host starts a conversion. Each sets up the state that a conversion reads (settings, session,
// reports) in scope objects, so that all of it is as before on every way out, exceptions included.
#include <optional>

#include "api/database_list.h"
#include "api/dgnio.h"
#include "api/settings/trans_setup.h"
#include "core/session/drivers.h"
#include "core/session/guarded.h"
#include "core/session/posting.h"
#include "core/session/report.h"
#include "core/session/scopes.h"
#include "platform/system/clock.h"

namespace {

// A conversion inside another one works with the settings of its caller.
class OutermostSetupScope {
 public:
  // The depth at this moment decides, so the callers make this object before their
  // MsConversionScope.
  OutermostSetupScope() {
    if (getConversionDepth() == 0) m_loaded.emplace();
  }
  // With nothing loaded there is nothing that could have failed, so a nested call goes on.
  Status status() const { return m_loaded ? m_loaded->status() : Status::Ok; }

 private:
  std::optional<LoadedSetupScope> m_loaded;
};

// The handle is only compared with the models of the open files until it is found there; the cast
// and the first use come after that. A handle whose file has been closed therefore ends as
// InvalidInput without being followed. Sheets are turned down too, though model is already set by
// then.
[[nodiscard]] Status findItem(DgnItemHandle item, MsModelBase*& model) {
  if (!item || item == kInvalidDgnHandle) return Status::NullHandle;
  if (!isOpenModel(item)) return Status::InvalidInput;
  model = static_cast<MsModelBase*>(item);
  return model->isSheet() ? Status::InvalidInput : Status::Ok;
}

// What a conversion inside another one changes of the outer one's state.
class NestedConversionScope {
 public:
  // Takes the values before convertItemCore() changes them, so it must be made ahead of the first
  // setter. Of the setup only the import's master units are kept, as nothing else in it is changed
  // there.
  NestedConversionScope() : m_setup(currentTransSetup()), m_mode(activeConversionMode()) {
    if (m_setup) m_masterUnits = m_setup->isMasterUnits(TransDirection::Import);
    if (MsTransNameMaps* maps = activeNameMaps()) m_referenceDrawings = maps->getReferenceDrawings();
  }
  ~NestedConversionScope() {
    if (m_setup) m_setup->setMasterUnits(TransDirection::Import, m_masterUnits);
    setCurrentConversionMode(m_mode);
    // The name maps are asked for again instead of being remembered, since the active ones may not
    // be those of the start.
    if (MsTransNameMaps* maps = activeNameMaps()) maps->setReferenceDrawings(std::move(m_referenceDrawings));
  }
  NestedConversionScope(const NestedConversionScope&) = delete;
  NestedConversionScope& operator=(const NestedConversionScope&) = delete;

 private:
  MsTransSetupBase* m_setup;
  ConversionMode m_mode;
  bool m_masterUnits = true;
  std::vector<KyString> m_referenceDrawings;
};

// Sets the import's element limit to 0 while it lives and then puts the earlier one back, on an
// exception too.
class NoElementLimitScope {
 public:
  NoElementLimitScope() : m_limit(getImportElementLimit()) { setImportElementLimit(0); }
  ~NoElementLimitScope() { setImportElementLimit(m_limit); }
  NoElementLimitScope(const NoElementLimitScope&) = delete;
  NoElementLimitScope& operator=(const NoElementLimitScope&) = delete;

 private:
  std::uint64_t m_limit;
};

// The waiting notes are delivered inside the guard: the host's callback may throw.
template <class Body>
Status reporting(MsReportCallback callback, void* data, Body body) {
  return guarded([&] {
    MsReportScope report(callback, data);
    const Status status = body();
    // Only the outermost report delivers; a nested one leaves its notes to the one around it. It
    // has to happen while the scope still lives, and an exception from the body skips it.
    if (moduleState().rootReport == &report) flushReportMessages();
    return status;
  });
}

// Converts one item on its own, inside another conversion too: a reference becomes a drawing this way.
Status convertItemCore(DgnItemHandle item, std::uint32_t option, KyDbDatabase* drawing,
                       const MsDgnConvertItemOptions& choice) {
  MsModelBase* model = nullptr;
  if (Status status = findItem(item, model); failed(status)) return status;
  MsDgnImportOptions options;
  options.drawingUse = option;
  options.conversionMode = static_cast<std::uint64_t>(ConversionMode::None);

  MsTransSession session;
  // Declared after the session, so it is destroyed before it and puts the outer values back while
  // the nested session still exists.
  std::optional<NestedConversionScope> outer;
  MsTransSetupBase* setup = currentTransSetup();
  // Inside another conversion the depth goes to the running context and the mode is cleared for
  // the time being. On its own there is no outer state to save, so the depth becomes an option
  // value and the text node choice comes from the loaded setup.
  if (!session.isOutermost()) {
    outer.emplace();
    if (MsTransContext* context = MsTransContext::current()) context->setNestDepth(choice.nestDepth);
    setCurrentConversionMode(ConversionMode::None);
  } else {
    setConversionOptionValue(choice.nestDepth);
    if (setup) options.explodeTextNode = setup->getExplodeTextNode();
  }
  // After the branch, because the nested scope must have read the old value first.
  if (setup) setup->setMasterUnits(TransDirection::Import, choice.masterUnits != 0);

  // A model that the outer conversion has already put into the tree must not become a root a
  // second time.
  if (MsModelTree* tree = activeModelTree(); tree && tree->find(model) < 0) tree->addRoot(model);
  // The low byte is flagA, the high byte flagB: 1 and 2 give 1 | 2 << 8 = 513. At a depth of -1
  // the caller's flagA is ignored and 1 taken.
  std::uint8_t flagA = choice.nestDepth != -1 ? choice.flagA : 1;
  NoElementLimitScope noLimit;
  return convertModel(session, model, options, static_cast<std::uint16_t>(flagA | choice.flagB << 8), drawing,
                      BindReferences::Yes);
}

// An item that is being converted further up is left alone.
Status convertItemUnlessActive(DgnItemHandle item, std::uint32_t option, KyDbDatabase* drawing,
                               const MsDgnConvertItemOptions& choice, MsReportCallback callback, void* data) {
  // Made first and so released last: the model stays in use until the scopes below are gone. For a
  // handle that is no open model it holds nothing, and findItem() reports the error later.
  const MsHeldItem held(item);
  OutermostSetupScope setup;
  if (failed(setup.status())) return setup.status();
  MsConversionScope running;
  // Ok and not an error, so that designs referring to each other in a circle do not make the outer
  // conversion fail.
  if (MsReentryGuard::isActive(static_cast<MsModelBase*>(item))) return Status::Ok;
  const auto convert = [&] { return convertItemCore(item, option, drawing, choice); };
  return callback ? reporting(callback, data, convert) : guarded(convert);
}

KyString textOrEmpty(const wchar_t* text) { return text ? KyString(text) : KyString(); }

Status handOnError(Status status) {
  // Copies the library's error code to the thread's last error, on failure only; after a success
  // the thread's value stays as it was.
  if (failed(status)) setLastError(getLastErrorCode());
  return status;
}

}  // namespace

bool Dgn2DwgInProgress() { return getConversionDepth() != 0; }

Status DGNConvertItem(DgnItemHandle item, std::uint32_t option, KyDbDatabase* drawing) {
  return convertItemUnlessActive(item, option, drawing, MsDgnConvertItemOptions(), nullptr, nullptr);
}

Status DGNConvertItem2(DgnItemHandle item, std::uint32_t option, KyDbDatabase* drawing,
                       const MsDgnConvertItemOptions* options, MsReportCallback callback, void* data) {
  return convertItemUnlessActive(item, option, drawing, options ? *options : MsDgnConvertItemOptions(), callback, data);
}

Status DGNConvertItemEx(DgnItemHandle item, const MsDgnImportOptions* options, KyDbDatabase* drawing) {
  const MsHeldItem held(item);
  OutermostSetupScope setup;
  if (failed(setup.status())) return setup.status();
  MsConversionScope running;
  MsModelBase* model = nullptr;
  if (Status status = findItem(item, model); failed(status)) return status;
  if (!options) return Status::InvalidInput;
  // Tests the running context and not the depth, because DGNConvertItemEx2() calls this function
  // from within its own MsConversionScope.
  if (MsTransContext::root()) return Status::Busy;
  // No context is running here, so a session that still stands is cleared away before the new one
  // begins.
  if (MsTransSession::outermost()) resetConversionSessions();
  return guarded([&] {
    MsTransSession session;
    // The option has 64 bits, of which only the lower 32 choose the mode.
    setCurrentConversionMode(static_cast<ConversionMode>(static_cast<std::uint32_t>(options->conversionMode)));
    activeModelTree()->addRoot(model);
    return convertModel(session, model, *options, 1, drawing, BindReferences::No);
  });
}

Status DGNConvertItemEx2(DgnItemHandle item, const MsDgnImportOptions* options, KyDbDatabase* drawing,
                         MsReportCallback callback, void* data) {
  // Turned down before anything is held or loaded, so the running conversion notices nothing of
  // it.
  if (getConversionDepth() != 0) return Status::Busy;
  const MsHeldItem held(item);
  // Loaded here already, so the call inside finds a conversion running and works with these
  // settings instead of loading them again.
  LoadedSetupScope setup;
  if (failed(setup.status())) return setup.status();
  MsConversionScope running;
  Status status = reporting(callback, data, [&] { return DGNConvertItemEx(item, options, drawing); });
  // On success too, unlike handOnError().
  setLastError(getLastErrorCode());
  return status;
}

Status DGNExport(const wchar_t* path, MsDgnExportOptions options, KyDbDatabase* drawing, const wchar_t* seedPath,
                 bool writeV8) {
  if (MsTransContext::root()) return Status::Busy;
  if (!path || !drawing) return Status::InvalidInput;
  LoadedSetupScope setup;
  if (failed(setup.status())) return setup.status();
  KyString seed = textOrEmpty(seedPath);
  // The export seed path is set even when empty, which clears one from the settings. The seed file
  // name is replaced only by a given one, so without it the name from the settings holds.
  setup.setup().setExportSeedPath(seed);
  if (!seed.isEmpty()) setup.setup().setSeedFileName(seed);
  return handOnError(guarded([&] {
    MsTransSession session;
    setCurrentConversionMode(static_cast<ConversionMode>(options.conversionMode));
    setExportFormat(writeV8 ? DgnFormat::V8 : DgnFormat::V7);
    return exportToDgn(session, drawing, path, options, KyString());
  }));
}

Status DGNExport2(const wchar_t* path, MsDgnExportOptions options, KyDbDatabase* drawing, const wchar_t* seedPath,
                  bool writeV8, MsReportCallback callback, void* data) {
  // The report scope lies around the whole export, so notes from loading the settings can reach
  // the callback as well.
  Status status = reporting(callback, data, [&] { return DGNExport(path, options, drawing, seedPath, writeV8); });
  setLastError(getLastErrorCode());
  return status;
}

Status DGNSaveDatabaseEx(const wchar_t* path, const wchar_t* seedPath, const MsDgnExportOrigin* origin,
                         KyDbDatabase* drawing, bool writeV8, DgnTagSets* tagSets,
                         const KyArray<KyDbObjectId>* onlyThese, DgnUnitsChoice units, MsDgnExportOptions options,
                         KyArray<MsDgnSkippedEntity>* skipped) {
  // An empty path is refused here as well as a null one.
  if (!path || !*path) return Status::InvalidInput;
  if (MsTransContext::root()) return Status::Busy;
  LoadedSetupScope setup;
  if (failed(setup.status())) return setup.status();
  if (KyString seed = textOrEmpty(seedPath); !seed.isEmpty()) setup.setup().setSeedFileName(seed);
  setDirectionFlag(TransDirection::Export);  // stays so: the host asks for settings of the export afterwards
  // Needs the direction set just above, since the setter works on the current one. Any other
  // choice of units leaves what the settings say.
  if (units == DgnUnitsChoice::Master || units == DgnUnitsChoice::Sub)
    setup.setup().setMasterUnitsForCurrentDirection(units == DgnUnitsChoice::Master);
  return handOnError(guarded([&] {
    // The session is made inside the guard, so an exception from its making also becomes a status.
    MsTransSession session(MsTransSession::Kind::Export);
    setExportFormat(writeV8 ? DgnFormat::V8 : DgnFormat::V7);
    MsExportRequest request;
    request.onlyThese = onlyThese;
    request.tagSets = tagSets;
    request.origin = origin;
    request.skipped = skipped;
    return exportToDgn(session, drawing, path, options, KyString(), request);
  }));
}
