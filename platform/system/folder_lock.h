// Holds off others who lock the same folder, on this machine at least; they wait half a minute at most. A program that
// ends gives it back.
#pragma once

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
