#include "run_folder.h"

#include <cstdlib>

#include "messages.h"
#include "platform/host/runtime/services.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"

namespace fs = std::filesystem;

namespace {

fs::path makeFolder() {
  std::error_code error;
  const fs::path parent = fs::temp_directory_path(error);
  std::string name = (parent / "dgnio-XXXXXX").string();
  if (!error && ::mkdtemp(name.data())) return name;
  const char* place = std::getenv("TMPDIR");
  throw Failure(std::string(place ? place : "/tmp") + ": no folder for temporary files can be made there");
}

}  // namespace

RunFolder::RunFolder() : m_path(makeFolder()) {
  const fs::path installed = fs::path(toLinuxPath(moduleFolder())) / "support", own = m_path / "support";
  std::error_code missing;  // what the installation lacks is missing here too
  fs::create_directory(own, missing);
  for (const char* ending : {".lin", "iso.lin", ".pat", "iso.pat"}) {
    const std::string name = hostServices().programName().toUtf8() + ending;
    if (fs::exists(installed / name, missing)) fs::create_symlink(installed / name, own / name, missing);
  }
  hostServices().setRootFolders(path(), moduleFolder());
}

RunFolder::~RunFolder() {
  std::error_code ignored;
  fs::remove_all(m_path, ignored);
}

KyString RunFolder::path() const { return toWindowsPath(m_path.string()); }
