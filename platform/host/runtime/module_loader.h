// How a host loads an extension module: attach, initialisation message, and all of it back at the end.
#pragma once

#include <string>

#include "platform/host/runtime/rx.h"

class KyRxModuleLoader {
 public:
  // An empty path takes the functions from the program itself, where a module was linked in.
  explicit KyRxModuleLoader(const std::string& linuxPath);
  ~KyRxModuleLoader();
  KyRxModuleLoader(const KyRxModuleLoader&) = delete;
  KyRxModuleLoader& operator=(const KyRxModuleLoader&) = delete;

  bool isLoaded() const { return m_entry != nullptr; }
  const std::string& error() const { return m_error; }  // why it is not

  template <class Function>
  Function* function(const char* name) const {  // null when the module does not export it
    return reinterpret_cast<Function*>(symbol(name));
  }

 private:
  void* symbol(const char* name) const;
  void attach(std::uint32_t reason) const;

  void* m_library = nullptr;
  KyRxEntryPoint m_entry = nullptr;
  std::string m_error;
};
