/*
 * Tells what is a folder and where the program's, the temporary and the documents folder lie. The
 * last three go through folderPath: a path from setFolder wins, otherwise the system is asked anew
 * at each call.
 */
#include "platform/system/folders.h"

#include <cstdlib>
#include <filesystem>

#include "platform/system/state.h"

namespace fs = std::filesystem;

namespace {

KyString defaultFolder(SystemFolder folder) {
  std::error_code error;
  if (folder == SystemFolder::Module)
    return toWindowsPath(fs::read_symlink("/proc/self/exe", error).parent_path().string());
  if (folder == SystemFolder::Temporary) return toWindowsPath(fs::temp_directory_path(error).string());
  const char* home = std::getenv("HOME");
  if (!home || !*home) return KyString();
  fs::path documents = fs::path(home) / "Documents";
  return toWindowsPath(fs::is_directory(documents, error) ? documents.string() : home);
}

KyString folderPath(SystemFolder folder) {
  // A folder that was set to empty text counts as set, so its default does not come back.
  const auto& set = systemState().folders[static_cast<std::size_t>(folder)];
  KyString path = set ? *set : defaultFolder(folder);
  if (path.endsWith(L"\\")) path.erase(path.length() - 1);
  return path;
}

}  // namespace

bool isFolder(const KyString& path) {
  std::error_code error;
  return fs::is_directory(toLinuxPath(path), error);
}

void setFolder(SystemFolder folder, const KyString& path) {
  systemState().folders[static_cast<std::size_t>(folder)] = path;
}

KyString moduleFolder() { return folderPath(SystemFolder::Module); }
KyString documentsFolder() { return folderPath(SystemFolder::Documents); }

KyString temporaryFolder() {
  KyString path = folderPath(SystemFolder::Temporary);
  // An empty path stays empty; with the backslash it would look like a root.
  return path.isEmpty() ? path : path + L"\\";
}
