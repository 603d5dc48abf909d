// Design files as the DGN library opens them. So far it tells version 7 from version 8 and loads version 7 files, which
// it knows by their header only: their elements are read by the module itself.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/host/runtime/ky_string.h"

enum class DgnLibraryStatus : std::uint32_t {
  Ok = 0,
  CannotRead = 0x13004,
  NotADesignFile = 0x13007,  // or a damaged one
  NewerVersion = 0x13018,    // a form that this library cannot read
};

enum class DgnFormat : std::uint32_t { Unknown = 0, V7 = 1, V8 = 2 };

class DgnDocument {
 public:
  // Null for an empty path and for a folder; the file itself may still be missing.
  static std::shared_ptr<DgnDocument> CreateForLocalFile(const KyString& path);
  const KyString& GetFileName() const { return m_path; }

 private:
  KyString m_path;
};

class DgnFileBase {
 public:
  virtual ~DgnFileBase() = default;
  DgnLibraryStatus LoadDgnFile();
  bool IsLoaded() const { return m_format != DgnFormat::Unknown; }
  // Fails before the file is loaded.
  DgnLibraryStatus GetVersion(DgnFormat& format, int& major, int& minor) const;

 protected:
  std::shared_ptr<DgnDocument> m_document;
  DgnFormat m_format = DgnFormat::Unknown;
};

enum class DgnOpenMode : int { Read = 1, ReadWrite = 2 };

class DgnFile : public DgnFileBase {
 public:
  // Null when there is no such file or, for writing, no right to write it. The host object may be null.
  static std::shared_ptr<DgnFile> Create(std::shared_ptr<DgnDocument> document, DgnOpenMode mode, void* host);
};
