// What the user is told while something runs.
#pragma once

#include <vector>

#include "core/session/report.h"

template <class Run>
std::vector<KyString> notesOf(Run run) {
  std::vector<KyString> notes;
  const auto listen = [](MsReportRecord* record, void* data) -> std::uint8_t {
    return static_cast<std::vector<KyString>*>(data)->push_back(record->text), 1;
  };
  {
    // The listener writes into notes through a bare pointer, so the scope ends before the vector
    // is returned, also when run throws.
    const MsReportScope scope(listen, &notes);
    run();
  }
  return notes;
}
