/*
 * Ties the module to the host: one static DgnModule holds the open files, the filer and the host
 * interface, and the entry point drives it with two messages. Initialization registers the service
 * and loads two companion modules, of which either may be missing. Unloading undoes this in an
 * order that respects who still uses what. The host interface at the end passes its calls to the
 * exported functions and adapts argument types where they differ.
 */
#include "api/module.h"

#include "api/dgnio.h"
#include "core/session/guarded.h"
#include "core/session/module_state.h"
#include "core/values/line_style_bridge.h"
#include "platform/host/runtime/file_io.h"
#include "platform/host/runtime/rx.h"

namespace {

constexpr const wchar_t* kServiceName = L"KyDGNIO_QMX";
constexpr const wchar_t* kImageModule = L"kyismobj21.qmx";
constexpr const wchar_t* kLineStyleModule = L"KyDgnLsTrans.qmx";

enum Message : std::uint32_t { kInitialize = 1, kUnload = 2 };

// Constant initialization makes this null before any constructor runs; the constructor of s_module
// then fills it.
constinit DgnModule* s_instance = nullptr;
DgnModule s_module;  // made when the module is loaded, before the host can call anything

// Null when there is no registry, and also when the entry is missing or of another class, so
// callers have to test the result.
template <class T>
T* registryEntry(const wchar_t* name) {
  KyRxDictionary* registry = kyrxSysRegistry();
  return registry ? T::cast(registry->at(name)) : nullptr;
}

bool loadCompanion(KyRxDynamicLinker* linker, const wchar_t* name) {
  // Without a linker the companion counts as not loaded and the message is printed as well.
  bool loaded = linker && linker->loadModule(name, true, false);
  if (!loaded) kyutPrintf(L"\nFail to load %s.", name);
  return loaded;
}

}  // namespace

DgnModule::DgnModule() {
  s_instance = this;
  moduleState().openFiles = &files;
}

// The filer session goes first, because it works on the open files. The shared pointers are
// cleared only after that, while the members themselves still exist.
DgnModule::~DgnModule() {
  filer.endSession();
  files.closeAll();
  moduleState().openFiles = nullptr;
  s_instance = nullptr;
}

DgnModule* DgnModule::instance() { return s_instance; }

MsDatabaseList* getDatabaseList() { return s_instance ? &s_instance->files : nullptr; }

void DgnModule::initialize(void* applicationId) {
  kyrxUnlockApplication(applicationId);
  auto* linker = registryEntry<KyRxDynamicLinker>(L"DynamicLinker");
  if (linker) linker->registerApplication(applicationId);
  if (!kyrxServiceIsRegistered(kServiceName)) kyrxRegisterService(kServiceName);

  bool hasImages = loadCompanion(linker, kImageModule);
  // The image functions are switched on or off as a whole by this result; the module carries on
  // without them.
  setImageModuleLoaded(hasImages);
  setImageModuleAvailable(hasImages);
  bool hasLineStyles = loadCompanion(linker, kLineStyleModule);
  // The handle is asked for only when the load succeeded; otherwise the bridge is told that there
  // are no functions.
  lsTransLoadEntryPoints(hasLineStyles, hasLineStyles ? moduleHandle(kLineStyleModule) : nullptr);
}

void DgnModule::unload() {
  auto* linker = registryEntry<KyRxDynamicLinker>(L"DynamicLinker");
  if (linker && isImageModuleLoaded()) linker->unloadModule(kImageModule);
  // The line-style module is let go only if it was loaded from here. The order inside matters:
  // first whatever may hold its objects, then the function pointers, and only then the module
  // itself.
  if (lsTransLoadedHere()) {
    // Files may hold objects of the line-style module, and the bridge its functions.
    filer.endSession();
    files.closeAll();
    lsTransLoadEntryPoints(false, nullptr);
    if (linker) linker->unloadModule(kLineStyleModule);
  }
  // Removing the entry from the dictionary hands over the service object, which has to be deleted
  // here. Deleting null does nothing, should there be no entry.
  if (kyrxServiceIsRegistered(kServiceName))
    if (auto* services = registryEntry<KyRxDictionary>(L"ServiceDictionary")) delete services->remove(kServiceName);
}

// Answers 0 in every case, so a failed initialization is not reported to the host. Messages other
// than the two are ignored.
std::uint32_t kyrxEntryPoint(std::uint32_t message, void* applicationId) {
  DgnModule* module = DgnModule::instance();
  if (!module) return 0;
  // The comma expression turns the void call into the Status that guarded needs. An exception ends
  // here and does not reach the host.
  if (message == kInitialize) (void)guarded([&] { return module->initialize(applicationId), Status::Ok; });
  if (message == kUnload) cleanUp([&] { module->unload(); });
  return 0;
}

// Only remembers or forgets the module's handle. Other reasons change nothing and get the same
// answer.
std::uint32_t kyrxAttachModule(void* instance, std::uint32_t reason, void*) {
  constexpr std::uint32_t kDetach = 0, kAttach = 1;
  if (reason == kAttach) setModuleInstance(instance);
  if (reason == kDetach) setModuleInstance(nullptr);
  return 1;
}

void DGNCheckMemoryLeak(void*) {}
void DGNSetDbgReportFunc(void*) {}

// ---- The host's interface.

DgnFileHandle KyDbDgnIOHost::loadFile(const wchar_t* path, const wchar_t* secondPath, std::uint32_t accessMode,
                                      std::uint32_t shareMode) {
  namespace FileIO = Zelqor::Mervane::PAL::FileIO;
  // The host states access and sharing in its own terms, while DGNLoadFile expects the Win32 bits,
  // so both are translated here.
  return DGNLoadFile(path, secondPath, FileIO::toWin32AccessMode(accessMode), FileIO::toWin32ShareMode(shareMode));
}
std::uint32_t KyDbDgnIOHost::closeFile(DgnFileHandle file) { return statusNumber(DGNCloseFile(file)); }
std::uint32_t KyDbDgnIOHost::getItemCount(DgnFileHandle file) { return DGNGetItemCount(file); }
void KyDbDgnIOHost::getReferenceFiles(DgnFileHandle file, KyArray<MsDgnReferenceRecord*>& records) {
  DGNGetReferenceFiles(file, records);
}
DgnItemHandle KyDbDgnIOHost::getItem(DgnFileHandle file, std::int32_t index) { return DGNGetItem(file, index); }
Status KyDbDgnIOHost::changeRefFilePaths(DgnFileHandle file, const KyArray<std::uint64_t>& ids,
                                         const KyArray<KyString>& newPaths) {
  return DGNChangeRefFilePaths(file, ids, newPaths);
}
Status KyDbDgnIOHost::getItemName(DgnItemHandle item, KyString& name) { return DGNGetItemName(item, name); }
Status KyDbDgnIOHost::closeItem(DgnItemHandle item) { return DGNCloseItem(item); }
Status KyDbDgnIOHost::convertItem(DgnItemHandle item, std::uint32_t option, KyDbDatabase* database) {
  return DGNConvertItem(item, option, database);
}
Status KyDbDgnIOHost::convertItem2(DgnItemHandle item, std::uint32_t option, KyDbDatabase* database,
                                   MsDgnConvertItemOptions* options, DgnMessageCallback callback, void* data) {
  return DGNConvertItem2(item, option, database, options, callback, data);
}
Status KyDbDgnIOHost::scanDgnEx(DgnItemHandle item, std::uint32_t flags, std::uint32_t& result) {
  return DGNScanDgnEx(item, static_cast<std::int32_t>(flags), result);
}
Status KyDbDgnIOHost::getItemUnits(DgnItemHandle item, std::uint8_t master, std::uint32_t& units) {
  // Any byte other than 0 asks for master units, not just 1.
  return DGNGetItemUnits(item, master != 0, units);
}
Status KyDbDgnIOHost::getItemExtents(DgnItemHandle item, std::uint8_t master, KyDbExtents& extents) {
  return DGNGetItemExtents(item, master != 0, extents);
}
