// Holds off other programs that lock the same folder, on this machine at least; they wait half a minute at most. One
// that ends gives it back.
#pragma once

#include <memory>

#include "platform/host/runtime/ky_string.h"

class FolderLock {
 public:
  explicit FolderLock(const KyString& folder);
  ~FolderLock();
  FolderLock(const FolderLock&) = delete;
  FolderLock& operator=(const FolderLock&) = delete;

 private:
  int m_descriptor;
};

// Whoever asks while this program holds one gets the same, whatever the folder, so that it never waits for itself.
std::shared_ptr<FolderLock> lockFolder(const KyString& folder);
