/*
 * Makes a temporary folder, links the installed linetype and pattern files into its "support"
 * folder, and then names it to the host services as the root folder. The destructor removes it
 * with all that was written there; an error in that is ignored.
 */
#include "run_folder.h"

#include <cstdlib>

#include "messages.h"
#include "platform/host/runtime/services.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"

namespace fs = std::filesystem;

namespace {

void requireRoom(bool done) {
  if (done) return;
  const char* place = std::getenv("TMPDIR");
  throw Failure(std::string(place ? place : "/tmp") + ": no folder for temporary files can be made there");
}

fs::path makeFolder() {
  std::error_code error;
  const fs::path parent = fs::temp_directory_path(error);
  // mkdtemp replaces the six X in place with letters that make the name unique, so afterwards this
  // string is the path of the new folder.
  std::string name = (parent / "dgnio-XXXXXX").string();
  requireRoom(!error && ::mkdtemp(name.data()));
  return name;
}

}  // namespace

RunFolder::RunFolder(fs::path path) : m_path(std::move(path)) {}

// It is made by then: when it can't be filled, the destructor takes it away.
RunFolder::RunFolder() : RunFolder(makeFolder()) {
  const fs::path installed = fs::path(toLinuxPath(moduleFolder())) / "support", own = m_path / "support";
  std::error_code error;
  requireRoom(fs::create_directory(own, error));
  for (const char* ending : {".lin", "iso.lin", ".pat", "iso.pat"}) {
    const std::string name = hostServices().programName().toUtf8() + ending;
    if (!fs::exists(installed / name, error)) continue;  // what the installation lacks is missing here too
    // Links suffice, and removing the folder later deletes the links but not the installed files.
    fs::create_symlink(installed / name, own / name, error);
    requireRoom(!error);
  }
  hostServices().setRootFolders(this->path(), moduleFolder());
}

RunFolder::~RunFolder() {
  try {
    std::error_code ignored;
    fs::remove_all(m_path, ignored);
  } catch (const std::bad_alloc&) {  // it stays
  }
}

KyString RunFolder::path() const { return toWindowsPath(m_path.string()); }
