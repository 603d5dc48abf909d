// A new folder of its own for files that nobody is to keep, so that no other file can be in their way.
#pragma once

#include "platform/host/runtime/ky_string.h"

class MsTemporaryFolder {
 public:
  MsTemporaryFolder();
  ~MsTemporaryFolder();
  MsTemporaryFolder(const MsTemporaryFolder&) = delete;
  MsTemporaryFolder& operator=(const MsTemporaryFolder&) = delete;

  const KyString& path() const { return m_path; }  // ends in "\"; empty when it could not be made

 private:
  KyString m_path;
};
