// What makes dgnio a host: the loaded module with its companions, and the design files that are open in it. All of it
// throws a Failure when something is wrong.
#pragma once

#include <memory>
#include <string>

#include "api/dgnio.h"
#include "messages.h"
#include "platform/host/runtime/module_loader.h"
#include "run_folder.h"

class LoadedModule {
 public:
  LoadedModule();
  static const LoadedModule& current();
  const KyRxModuleLoader& loader() const { return m_loader; }
  KyString runFolder() const { return m_folder.path(); }

 private:
  RunFolder m_folder;
  KyRxModuleLoader m_loader;
};

// An exported function by its name: DGN(DGNLoadFile)(...).
template <class Function>
Function& exported(const char* name) {
  Function* function = LoadedModule::current().loader().function<Function>(name);
  if (!function) throw Failure(std::string("the module does not export ") + name);
  return *function;
}
#define DGN(name) exported<decltype(name)>(#name)

KyString windowsPath(const std::string& path);
void require(Status status, const std::string& what);
[[noreturn]] void refuseTarget(const std::string& path, const std::string& why);
// What the module would refuse without telling why.
void requireFile(const std::string& path);
void requireTarget(const std::string& path);
void requireRoomFor(const KyString& folder);  // it takes a new file: on a full disk the module would look for another
bool isText(const std::string& path);         // as drawings are
bool isDrawing(const std::string& path);      // damaged or not
bool isVersion8(const std::string& design);   // likewise, and of whatever program
// The first kilobyte, which holds the settings of a drawing.
std::string startOf(const std::string& path);

class DesignFile {
 public:
  explicit DesignFile(const std::string& path) : m_path(path) {
    requireFile(path);
    m_file = DGN(DGNLoadFile)(windowsPath(path), KyString(), dgnaccess::kRead, dgnaccess::kShareAll);
    if (m_file != kInvalidDgnHandle) return;
    throw Failure(path + ": " + describeLastError(isDrawing(path)));
  }
  ~DesignFile() { DGN(DGNCloseFile)(m_file); }
  DesignFile(const DesignFile&) = delete;
  DesignFile& operator=(const DesignFile&) = delete;
  DgnFileHandle handle() const { return m_file; }
  const std::string& path() const { return m_path; }

 private:
  std::string m_path;
  DgnFileHandle m_file;
};

class Item {  // one model of a design file
 public:
  Item(const DesignFile& file, std::int32_t index) : m_item(DGN(DGNGetItem)(file.handle(), index)) {
    if (m_item == kInvalidDgnHandle) throw Failure(file.path() + ": it has no model to convert");
    require(DGN(DGNGetItemInfo)(m_item, m_info), file.path());
  }
  ~Item() { (void)DGN(DGNCloseItem)(m_item); }  // it is open
  Item(const Item&) = delete;
  Item& operator=(const Item&) = delete;
  DgnItemHandle handle() const { return m_item; }
  const MsDgnItemInfo& info() const { return m_info; }

 private:
  DgnItemHandle m_item;
  MsDgnItemInfo m_info;
};
