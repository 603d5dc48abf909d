// Imports write the hatch patterns that they make into the host's support folder. This gives a test one of its own,
// with the files that the build made.
#pragma once

#include <filesystem>

#include "platform/host/runtime/services.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"

inline void useOwnSupportFolder(const std::string& testFolder) {
  std::filesystem::create_directory(testFolder + "/support");
  for (const std::string name : {"/support/default.pat", "/support/defaultiso.pat"}) {
    std::filesystem::copy_file(toLinuxPath(moduleFolder()) + name, testFolder + name);
  }
  hostServices().setRootFolders(toWindowsPath(testFolder), toWindowsPath(testFolder));
}
