// Bytes on their way into a file. Large contents are written in pieces, so that they need not stand in memory whole.
#pragma once

#include <functional>
#include <optional>

#include "platform/system/files.h"
#include "platform/system/paths.h"

class ByteTarget {
 public:
  virtual ~ByteTarget() = default;
  virtual void write(std::span<const std::uint8_t> bytes) = 0;  // behind the others
  virtual void rewrite(std::uint64_t position, std::span<const std::uint8_t> bytes) = 0;
  std::uint64_t position() const { return m_position; }

 protected:
  std::uint64_t m_position = 0;
};

using ByteSource = std::function<void(ByteTarget&)>;

class MemoryTarget final : public ByteTarget {
 public:
  explicit MemoryTarget(Bytes& bytes) : m_bytes(bytes) { m_position = bytes.size(); }
  void write(std::span<const std::uint8_t> bytes) override;
  void rewrite(std::uint64_t position, std::span<const std::uint8_t> bytes) override;

 private:
  Bytes& m_bytes;
};

struct FileAccess {  // who may do what
  std::uint32_t owner = 0;
  std::uint32_t group = 0;
  std::uint32_t mode = 0;
};

// Creates or replaces a file. The old content stays until finish(), and when anything fails, which finish() tells.
class NewFile final : public ByteTarget {
 public:
  explicit NewFile(const KyString& path, Spelling spelling = Spelling::AnyCase);
  NewFile(const NewFile&) = delete;
  NewFile& operator=(const NewFile&) = delete;
  ~NewFile() override;  // leaves no trace of what was not finished

  void write(std::span<const std::uint8_t> bytes) override;
  void rewrite(std::uint64_t position, std::span<const std::uint8_t> bytes) override;
  [[nodiscard]] bool finish();

 private:
  std::string m_target;
  std::string m_temporary;
  int m_descriptor = -1;
  std::optional<FileAccess> m_old;  // of the file that is replaced
  std::uint64_t m_writesLeft = 0;   // until the planned failure, see failWrites
  bool m_isSound = false;
};
