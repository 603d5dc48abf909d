// A copy of a drawing with its external references bound, for exports that take them along.
#pragma once

#include <memory>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class KyDbDatabase;

class MsBoundCopy {
 public:
  MsBoundCopy();
  ~MsBoundCopy();  // with the file behind the copy
  MsBoundCopy(const MsBoundCopy&) = delete;
  MsBoundCopy& operator=(const MsBoundCopy&) = delete;

  [[nodiscard]] Status make(KyDbDatabase& drawing);
  KyDbDatabase* database() const { return m_copy.get(); }  // null until it is made

 private:
  std::unique_ptr<KyDbDatabase> m_copy;
  KyString m_folder;  // of its own, so that no other file can be in its way
};

// A copy lies in another folder than the drawing: relative paths of references and images are made to lead from there
// to the same files.
[[nodiscard]] Status fixCopyReferencePaths(KyDbDatabase& copy, const KyString& sourceFileName);
