// The list of open design files, as conversions and the files themselves see it.
#pragma once

#include <cstdint>

#include "core/session/module_state.h"
#include "platform/host/database/db_object.h"
#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

class MsDatabaseBase;

class MsOpenFilesBase {
 public:
  virtual ~MsOpenFilesBase() = default;
  virtual std::uint32_t getCount() const = 0;
  virtual MsDatabaseBase* getAt(std::uint32_t index) const = 0;
  // Reads a design file, or shares it when it is open. Every success adds a use that MsDatabaseBase::close gives back.
  [[nodiscard]] virtual Status openForReading(const KyString& path, MsDatabaseBase*& file) = 0;
  // A new V8 file from a seed. It is in memory until it is saved; an existing target keeps its content until then.
  [[nodiscard]] virtual Status createDatabase(const KyString& targetPath, const KyString& seedFolder, bool is3d,
                                              MsDatabaseBase*& file) = 0;
  // A new V7 file for the layout of a drawing. It is in memory until the export writes it; an existing target keeps
  // its content until then.
  [[nodiscard]] virtual Status createV7Database(KyDbDatabase* drawing, KyDbObjectId layout, const KyString& targetPath,
                                                const KyString& seedFolder, bool is3d, MsDatabaseBase*& file) = 0;
  // What a design, which need not be open, tells of the drawing that it was made of.
  virtual std::optional<KyString> readSourceDrawing(const KyString& path) = 0;  // none: nobody can read the file
  virtual double readDrawingScale(const KyString& path) = 0;                    // at which it holds the drawing
  virtual void releaseDatabase(MsDatabaseBase* file) = 0;  // gives one use back; without users the file is gone
};

inline MsOpenFilesBase* openFiles() { return moduleState().openFiles; }  // null before the module is loaded
