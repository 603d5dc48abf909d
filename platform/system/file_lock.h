// Holds off other programs that lock the same file or folder, on this machine at least, but for files on Windows
// shares. One that ends gives it back.
#pragma once

#include <memory>

#include "platform/host/runtime/ky_string.h"

class FileLock {
 public:
  explicit FileLock(const KyString& path);
  ~FileLock();
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;

 private:
  int m_descriptor;
};

// Whoever asks while this program holds one gets the same, whatever the folder, so that it never waits for itself.
std::shared_ptr<FileLock> lockFolder(const KyString& folder);
