// Small helpers for names, models and file objects.
#pragma once

#include <cstdint>

#include "platform/host/runtime/ky_string.h"

class MsDatabaseBase;
class MsModelBase;

enum class TrimSide : std::uint8_t { Leading = 1, Trailing = 2, Both = 3 };
bool trimBlanks(KyString& text, TrimSide side);  // blanks only; true when the text changed

// The name without the prefix "reference$0$" that a bound external reference leaves; others stay as they are.
KyString stripBoundXrefPrefix(const KyString& name);
inline bool isBoundName(const KyString& name) { return stripBoundXrefPrefix(name) != name; }

// An empty name, and any name in a V7 file, gives the first model.
MsModelBase* findModelByName(MsDatabaseBase* file, const KyString& name);

// Holds one use of an open design file.
class MsDatabaseHolder {
 public:
  MsDatabaseHolder() = default;
  explicit MsDatabaseHolder(MsDatabaseBase* file);  // adds a use
  ~MsDatabaseHolder();
  MsDatabaseHolder(const MsDatabaseHolder&) = delete;
  MsDatabaseHolder& operator=(const MsDatabaseHolder&) = delete;

  void assignPointer(MsDatabaseBase* file);  // adds a use
  void assign(const MsDatabaseHolder& other) { assignPointer(other.m_file); }
  void reset(MsDatabaseBase* file = nullptr);  // takes over the caller's use
  MsDatabaseBase* get() const { return m_file; }
  MsDatabaseBase* operator->() const { return m_file; }
  explicit operator bool() const { return m_file != nullptr; }

 private:
  MsDatabaseBase* m_file = nullptr;
};
