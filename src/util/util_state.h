// All that the room remembers between calls: one object, so that a test can start afresh.
#pragma once

#include <optional>

#include "util/path_caches.h"
#include "util/shares.h"

class UtilState {
 public:
  NetComputerCache computers;
  LongPathCache longPaths;

  // Each is asked of the system once, when it is first needed.
  const ZlString& ownComputerName();
  const ProcAddressGetter& shareLibrary();

 private:
  std::once_flag m_nameAsked, m_libraryAsked;
  ZlString m_ownComputerName;
  std::optional<ProcAddressGetter> m_shareLibrary;
};

UtilState& utilState();
void resetUtilState();  // for tests: as after loading
