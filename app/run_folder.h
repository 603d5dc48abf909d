// A folder of its own for each run, gone with it. The module takes it for the host's root folder, so what it writes
// there, hatch patterns and settings, neither stays in the installation nor meets another run.
#pragma once

#include <filesystem>

#include "platform/host/runtime/ky_string.h"

class RunFolder {
 public:
  RunFolder();
  ~RunFolder();
  RunFolder(const RunFolder&) = delete;
  RunFolder& operator=(const RunFolder&) = delete;
  KyString path() const;

 private:
  explicit RunFolder(std::filesystem::path path);
  std::filesystem::path m_path;
};
