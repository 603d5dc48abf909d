#include "platform/host/runtime/rx.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <utility>

#include "platform/host/runtime/runtime_state.h"
#include "platform/system/network.h"

namespace {

constexpr wchar_t kLinkerEntry[] = L"DynamicLinker";
constexpr wchar_t kServicesEntry[] = L"ServiceDictionary";

std::unique_ptr<RuntimeState>& statePointer() {
  static auto state = std::make_unique<RuntimeState>();
  return state;
}

KyRxDictionary* services() { return KyRxDictionary::cast(kyrxSysRegistry()->at(kServicesEntry)); }

}  // namespace

RuntimeState& runtimeState() { return *statePointer(); }
void resetRuntime() { statePointer() = std::make_unique<RuntimeState>(); }

RuntimeState::RuntimeState() {
  registry.setAt(kLinkerEntry, std::make_unique<KyRxDynamicLinker>());
  registry.setAt(kServicesEntry, std::make_unique<KyRxDictionary>());
  CompanionModule& shares = makeModule(L"netapi32.dll");  // the system's own: there without being asked for
  shares.loads = 1;
  shares.symbols = {{"NetShareGetInfo", reinterpret_cast<void*>(&netShareGetInfo)},
                    {"NetApiBufferFree", reinterpret_cast<void*>(&netApiBufferFree)}};
}

CompanionModule* RuntimeState::findModule(const KyString& name) {
  for (auto& module : modules)
    if (module->name.equalsNoCase(name)) return module.get();
  return nullptr;
}

CompanionModule& RuntimeState::makeModule(const KyString& name) {
  if (CompanionModule* known = findModule(name)) return *known;
  modules.push_back(std::make_unique<CompanionModule>());
  modules.back()->name = name;
  return *modules.back();
}

KyRxObjectBase* KyRxDictionary::at(const KyString& name) const {
  auto entry = m_entries.find(name);
  return entry == m_entries.end() ? nullptr : entry->second.get();
}

void KyRxDictionary::setAt(const KyString& name, std::unique_ptr<KyRxObjectBase> object) {
  m_entries.insert_or_assign(name, std::move(object));
}

KyRxObjectBase* KyRxDictionary::remove(const KyString& name) {
  auto entry = m_entries.extract(name);
  return entry ? entry.mapped().release() : nullptr;
}

void KyRxDynamicLinker::registerApplication(void* applicationId) {
  runtimeState().applications.push_back(applicationId);
}

bool KyRxDynamicLinker::loadModule(const wchar_t* name, bool, bool) {
  CompanionModule* module = runtimeState().findModule(name);
  if (module) ++module->loads;
  return module != nullptr;
}

bool KyRxDynamicLinker::unloadModule(const wchar_t* name) {
  CompanionModule* module = runtimeState().findModule(name);
  if (!module || module->loads == 0) return false;
  --module->loads;
  return true;
}

KyRxDictionary* kyrxSysRegistry() { return &runtimeState().registry; }

bool kyrxServiceIsRegistered(const wchar_t* name) { return services() && services()->at(name); }

void kyrxRegisterService(const wchar_t* name) {
  if (services()) services()->setAt(name, std::make_unique<KyRxObjectBase>());
}

void kyrxUnlockApplication(void*) {}  // every application may be unloaded

void* moduleHandle(const wchar_t* name) {
  CompanionModule* module = runtimeState().findModule(name);
  return module && module->loads > 0 ? module : nullptr;
}

void* exportedSymbol(void* handle, const char* name) {
  for (auto& module : runtimeState().modules) {
    if (module.get() != handle) continue;
    auto symbol = module->symbols.find(name);
    return symbol == module->symbols.end() ? nullptr : symbol->second;
  }
  return nullptr;
}

void kyutPrintf(const wchar_t* pattern, ...) {
  std::va_list arguments;
  va_start(arguments, pattern);
  KyString text = KyString::vformat(pattern, arguments);
  va_end(arguments);
  RuntimeState& state = runtimeState();
  state.printed += text;
  if (state.printToStandardError) std::fputs(text.toUtf8().c_str(), stderr);
}

void kyutDelBuffer(wchar_t*& buffer) {
  delete[] buffer;
  buffer = nullptr;
}

wchar_t* kyutNewBuffer(const KyString& text) {
  auto* buffer = new wchar_t[text.length() + 1];
  std::memcpy(buffer, text.c_str(), (text.length() + 1) * sizeof(wchar_t));
  return buffer;
}

void setModuleAvailable(const KyString& module, bool available) {
  RuntimeState& state = runtimeState();
  if (available)
    state.makeModule(module);
  else
    std::erase_if(state.modules, [&](const auto& known) { return known->name.equalsNoCase(module); });
}

void setExportedSymbol(const KyString& module, const std::string& name, void* address) {
  CompanionModule& known = runtimeState().makeModule(module);
  if (address)
    known.symbols[name] = address;
  else
    known.symbols.erase(name);
}

bool isModuleLoaded(const KyString& module) { return moduleHandle(module.c_str()) != nullptr; }

std::uint32_t sendMessage(KyRxEntryPoint entry, std::uint32_t message, void* applicationId) {
  return entry(message, applicationId);
}

KyString takePrintedMessages() { return std::exchange(runtimeState().printed, KyString()); }
void setPrintToStandardError(bool print) { runtimeState().printToStandardError = print; }
void setAnsiPage(int page) { runtimeState().ansiPage = page; }
int ansiPage() { return runtimeState().ansiPage; }
