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
  void add(MsLoss kind, const KyString& what, std::uint32_t count);
  void addOnce(MsLoss kind, const KyString& name, const KyString& what);
  // Whose losses follow: a reference by its file, or the drawing or design of the conversion itself (empty).
  KyString changeFile(const KyString& path);                        // -> the one before
  KyString prefix() const { return prefixOf(m_files[m_current]); }  // "hall.dwg: ", or empty
  std::vector<KyString> takeNotes();

 private:
  struct Record {
    std::uint32_t count = 0;
    bool hasMoreNames = false;
    std::vector<KyString> names;  // the first few, each once
    std::unordered_set<KyString> counted;
  };
  struct File {
    KyString path;
    std::vector<Record> records;  // by kind
  };
  Record& recordOf(MsLoss kind);
  static KyString prefixOf(const File& file);
  static KyString noteOf(std::size_t kind, const File& file);

  std::vector<File> m_files{{}};
  std::size_t m_current = 0;
};
