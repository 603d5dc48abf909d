// A copy of a drawing with its external references bound, for exports that take them along.
#pragma once

#include <memory>
#include <optional>

#include "core/session/temporary_folder.h"
#include "platform/host/runtime/status.h"

class KyDbDatabase;

class MsBoundCopy {
 public:
  MsBoundCopy();
  ~MsBoundCopy();
  MsBoundCopy(const MsBoundCopy&) = delete;
  MsBoundCopy& operator=(const MsBoundCopy&) = delete;

  [[nodiscard]] Status make(KyDbDatabase& drawing);
  KyDbDatabase* database() const { return m_copy.get(); }  // null until it is made

 private:
  std::optional<MsTemporaryFolder> m_folder;  // for the file behind the copy, which outlives it
  std::unique_ptr<KyDbDatabase> m_copy;
};

// A copy lies in another folder than the drawing: relative paths of references and images are made to lead from there
// to the same files.
[[nodiscard]] Status fixCopyReferencePaths(KyDbDatabase& copy, const KyString& sourceFileName);
