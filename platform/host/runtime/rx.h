// Run-time classes, the system registry and the dynamic linker with its companion modules.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/host/runtime/ky_string.h"

class KyRxObjectBase;

class KyRxClass {
 public:
  constexpr KyRxClass(const char* name, const KyRxClass* base) : m_name(name), m_base(base) {}

  const char* name() const { return m_name; }
  const KyRxClass* base() const { return m_base; }
  KyRxObjectBase* create() const;                               // null for classes that no drawing holds
  constexpr bool isDerivedFrom(const KyRxClass* other) const {  // true for the class itself
    for (const KyRxClass* at = this; at; at = at->m_base)
      if (at == other) return other != nullptr;
    return false;
  }

 private:
  const char* m_name;
  const KyRxClass* m_base;
};

class KyRxObjectBase {
 public:
  static inline constexpr KyRxClass s_class{"KyRxObjectBase", nullptr};
  static const KyRxClass* desc() { return &s_class; }
  virtual ~KyRxObjectBase() = default;
  virtual const KyRxClass* isA() const { return desc(); }
};

// The body that every run-time class starts with.
#define KYRX_CLASS(Class, Base) \
  KYRX_CASTS(Class, Base)       \
  const KyRxClass* isA() const override { return &s_class; }

// The same with an isA that one source of this library defines.
#define KYRX_CASTS(Class, Base)                                                                    \
 public:                                                                                           \
  using BaseClass = Base;                                                                          \
  static inline constexpr KyRxClass s_class{#Class, &Base::s_class};                               \
  static const KyRxClass* desc() { return &s_class; }                                              \
  static Class* cast(KyRxObjectBase* object) {                                                     \
    return object && object->isA()->isDerivedFrom(desc()) ? static_cast<Class*>(object) : nullptr; \
  }                                                                                                \
  static const Class* cast(const KyRxObjectBase* object) { return cast(const_cast<KyRxObjectBase*>(object)); }

class KyRxDictionary : public KyRxObjectBase {
  KYRX_CLASS(KyRxDictionary, KyRxObjectBase)
  KyRxObjectBase* at(const KyString& name) const;
  void setAt(const KyString& name, std::unique_ptr<KyRxObjectBase> object);
  KyRxObjectBase* remove(const KyString& name);  // the caller deletes it

 private:
  std::unordered_map<KyString, std::unique_ptr<KyRxObjectBase>, KyStringNoCaseHash, KyStringNoCaseEqual> m_entries;
};

class KyRxDynamicLinker : public KyRxObjectBase {
  KYRX_CLASS(KyRxDynamicLinker, KyRxObjectBase)
  void registerApplication(void* applicationId);
  bool loadModule(const wchar_t* name, bool printMessages, bool asCommand);
  bool unloadModule(const wchar_t* name);
};

KyRxDictionary* kyrxSysRegistry();  // entries "DynamicLinker" and "ServiceDictionary"
bool kyrxServiceIsRegistered(const wchar_t* name);
void kyrxRegisterService(const wchar_t* name);
void kyrxUnlockApplication(void* applicationId);

// Companion modules are entries of a built-in table, not files.
void* moduleHandle(const wchar_t* name);  // null when the module is not loaded
void* exportedSymbol(void* module, const char* name);

void kyutPrintf(const wchar_t* pattern, ...);  // names travel as arguments, never as the pattern
void kyutDelBuffer(wchar_t*& buffer);          // frees a text buffer that the host handed out; null allowed
wchar_t* kyutNewBuffer(const KyString& text);

// What a host or a test sets.
void setModuleAvailable(const KyString& module, bool available);
void setExportedSymbol(const KyString& module, const std::string& name, void* address);  // null takes it away
bool isModuleLoaded(const KyString& module);
using KyRxEntryPoint = std::uint32_t (*)(std::uint32_t message, void* applicationId);
std::uint32_t sendMessage(KyRxEntryPoint entry, std::uint32_t message, void* applicationId);
KyString takePrintedMessages();  // what kyutPrintf printed since the last call
void setPrintToStandardError(bool print);
void setAnsiPage(int page);  // 1252 at the start
int ansiPage();
void resetRuntime();
