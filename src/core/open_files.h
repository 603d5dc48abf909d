// The list of open design files, as conversions and the files themselves see it.
#pragma once

#include <cstdint>

#include "core/module_state.h"
#include "platform/host/ky_string.h"
#include "platform/host/status.h"

class MsDatabaseBase;

class MsOpenFilesBase {
 public:
  virtual ~MsOpenFilesBase() = default;
  virtual std::uint32_t getCount() const = 0;
  virtual MsDatabaseBase* getAt(std::uint32_t index) const = 0;
  // Reads a design file, or shares it when it is open. Every success adds a use that MsDatabaseBase::close gives back.
  [[nodiscard]] virtual Status openForReading(const KyString& path, MsDatabaseBase*& file) = 0;
  virtual void releaseDatabase(MsDatabaseBase* file) = 0;  // gives one use back; without users the file is gone
};

inline MsOpenFilesBase* openFiles() { return moduleState().openFiles; }  // null before the module is loaded
