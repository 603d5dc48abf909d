// What the host argument of DgnFile::Create points at.
#pragma once

#include <memory>

class DgnFile;

class DgnLibraryHost {
 public:
  virtual ~DgnLibraryHost() = default;
  virtual void OnFileCreated(const std::shared_ptr<DgnFile>& file) = 0;  // it is not loaded yet
};
