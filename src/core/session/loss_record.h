// The losses of one conversion, in the module's state. Apart from the kinds, so that a new one does not concern all who
// use that state.
#pragma once

#include <cstdint>
#include <unordered_set>
#include <vector>

#include "platform/host/runtime/ky_string.h"

enum class MsLoss : std::uint8_t;

class MsLosses {
 public:
  void add(MsLoss kind, const KyString& name, std::uint32_t count);
  void addOnce(MsLoss kind, const KyString& name);
  std::vector<KyString> takeNotes();

 private:
  struct Record {
    std::uint32_t count = 0;
    bool hasMoreNames = false;
    std::vector<KyString> names;  // the first few, each once
    std::unordered_set<KyString> counted;
  };
  std::vector<Record> m_records;  // by kind
};
