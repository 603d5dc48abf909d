#include "platform/host/runtime/module_loader.h"

#include <dlfcn.h>

namespace {

enum Reason : std::uint32_t { kDetach = 0, kAttach = 1 };
enum Message : std::uint32_t { kInitialize = 1, kUnload = 2 };

}  // namespace

KyRxModuleLoader::KyRxModuleLoader(const std::string& linuxPath)
    : m_library(dlopen(linuxPath.empty() ? nullptr : linuxPath.c_str(), RTLD_NOW | RTLD_LOCAL)) {
  m_entry = m_library ? function<std::remove_pointer_t<KyRxEntryPoint>>("kyrxEntryPoint") : nullptr;
  if (!m_entry) {
    const char* reason = dlerror();
    m_error = reason ? reason : "no entry point";
    return;
  }
  attach(kAttach);
  sendMessage(m_entry, kInitialize, this);
}

KyRxModuleLoader::~KyRxModuleLoader() {
  if (m_entry) {
    sendMessage(m_entry, kUnload, this);
    attach(kDetach);
  }
  if (m_library) dlclose(m_library);
}

void* KyRxModuleLoader::symbol(const char* name) const { return dlsym(m_library, name); }

void KyRxModuleLoader::attach(std::uint32_t reason) const {
  using AttachHook = std::uint32_t(void* instance, std::uint32_t reason, void* reserved);
  if (auto* hook = function<AttachHook>("kyrxAttachModule")) hook(m_library, reason, nullptr);
}
