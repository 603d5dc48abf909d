// The one door to the disk. Paths are Windows text. A file or folder without any write bit is read-only, for root too.
#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <unordered_set>
#include <vector>

#include "platform/host/runtime/ky_string.h"

using Bytes = std::vector<std::uint8_t>;

bool fileExists(const KyString& path);  // false for a folder
[[nodiscard]] bool readWholeFile(const KyString& path, Bytes& bytes);
// Creates or replaces. The old content stays until the new one is complete, and when writing fails.
std::string whyWriteFailed();  // the system's words for the last write that it refused; empty without one
[[nodiscard]] bool writeWholeFile(const KyString& path, std::span<const std::uint8_t> bytes);
[[nodiscard]] bool copyFile(const KyString& from, const KyString& to);  // with its date; creates or replaces
[[nodiscard]] bool createEmptyFile(const KyString& path);  // empties an existing file; false: cannot be written
[[nodiscard]] bool replaceFile(const KyString& newFile, const KyString& oldFile);  // newFile takes oldFile's name
bool deleteFile(const KyString& path);      // true when no file is left, also when there was none
bool isReadOnlyFile(const KyString& path);  // also true for a file that cannot be looked at
bool isWritableFolder(const KyString& path);
bool isNameTooLong(const KyString& path);  // for the disk that the file would lie on

// The files of one folder, for who makes many there: its names are read once, so that a name that is still free costs
// the same in a full folder. What others add later is found by its exact name.
class FolderFiles {
 public:
  explicit FolderFiles(const KyString& folder);
  const KyString& folder() const { return m_folder; }  // ends in "\"
  [[nodiscard]] bool read(const KyString& name, Bytes& bytes) const;
  [[nodiscard]] bool write(const KyString& name, std::span<const std::uint8_t> bytes);

 private:
  bool isKnown(const KyString& name) const;

  KyString m_folder;
  std::unordered_set<KyString> m_names;  // in capitals
};

struct FileIdentity {  // equal for hard links, not for copies
  std::uint64_t device = 0;
  std::uint64_t inode = 0;
  std::uint64_t size = 0;
  std::int64_t created = 0;  // nanoseconds since 1970, 0 when the file system has none
  bool operator==(const FileIdentity&) const = default;
};
[[nodiscard]] bool fileIdentity(const KyString& path, FileIdentity& identity);

KyString temporaryFile(const KyString& folder, const KyString& prefix);  // a new empty file; empty when it failed
KyString temporarySubfolder(const KyString& prefix);  // in the temporary folder, ends in "\"; empty when it failed
bool deleteFolder(const KyString& path);              // with everything in it; only a temporary subfolder

class FileError : public std::runtime_error {
  using std::runtime_error::runtime_error;
};

// A file that is read and patched in place. Opening answers whether it worked; a short or failing read, write or close
// throws FileError, so that a broken file is never taken for a finished one. The destructor closes in silence: call
// close() behind the last write.
class RawFile {
 public:
  enum class Mode : std::uint8_t { Read, Write, ReadWrite, Create };  // only Create makes or empties the file

  RawFile() = default;
  RawFile(const RawFile&) = delete;
  RawFile& operator=(const RawFile&) = delete;
  ~RawFile();

  [[nodiscard]] bool open(const KyString& path, Mode mode);
  bool isOpen() const { return m_descriptor >= 0; }
  std::uint64_t length() const;
  std::uint64_t position() const { return m_position; }
  void seek(std::uint64_t position) { m_position = position; }
  std::size_t readSome(std::span<std::uint8_t> bytes);  // fewer at the end of the file
  void read(std::span<std::uint8_t> bytes);             // all of them
  void write(std::span<const std::uint8_t> bytes);
  void close();

 private:
  int m_descriptor = -1;
  std::uint64_t m_position = 0;
  std::uint64_t m_writesLeft = 0;  // until the planned failure, see failWrites
  std::string m_name;              // for messages
};
