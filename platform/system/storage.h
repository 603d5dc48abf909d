// Compound files: a small file system of named streams and storages in one file. The whole tree is held in memory;
// save() and toBytes() make the file. Names compare without regard to case and have 1 to 31 UTF-16 units.
#pragma once

#include <array>
#include <memory>
#include <unordered_map>

#include "platform/system/new_file.h"

using ClassId = std::array<std::uint8_t, 16>;  // as in the file: the first three fields little-endian
// makeClassId(0x7AABBB95, 0x79BE, 0x4C0F, {0x80, 0x24, ...}) is {7AABBB95-79BE-4C0F-8024-...}.
constexpr ClassId makeClassId(std::uint32_t a, std::uint16_t b, std::uint16_t c, std::array<std::uint8_t, 8> d) {
  auto byte = [](std::uint32_t value, int index) { return static_cast<std::uint8_t>(value >> (8 * index)); };
  return {byte(a, 0), byte(a, 1), byte(a, 2), byte(a, 3), byte(b, 0), byte(b, 1), byte(c, 0), byte(c, 1),
          d[0],       d[1],       d[2],       d[3],       d[4],       d[5],       d[6],       d[7]};
}

class IStream {
 public:
  const Bytes& bytes() const { return m_bytes; }
  void setBytes(Bytes bytes);  // the position goes back to the start
  // Instead of bytes: makes so many of them each time that they go into a file.
  void setSource(std::size_t size, ByteSource source);
  const ByteSource& source() const { return m_source; }
  std::size_t size() const { return m_source ? m_sourceSize : m_bytes.size(); }
  std::size_t position() const { return m_position; }
  void seek(std::size_t position) { m_position = position; }
  std::size_t read(std::span<std::uint8_t> bytes);
  [[nodiscard]] bool write(std::span<const std::uint8_t> bytes, std::size_t* written = nullptr);  // at the position

 private:
  Bytes m_bytes;
  std::size_t m_position = 0;
  ByteSource m_source;
  std::size_t m_sourceSize = 0;
};

class IStorage {
 public:
  struct Entry {  // one of the two is set
    KyString name;
    std::shared_ptr<IStream> stream;
    std::shared_ptr<IStorage> storage;
  };

  // Null when it is no compound file, a damaged one, or (for writing) a read-only one.
  static std::shared_ptr<IStorage> open(const KyString& path, bool forWriting = false);
  static std::shared_ptr<IStorage> openBytes(std::span<const std::uint8_t> file);
  static std::shared_ptr<IStorage> create();

  const ClassId& classId() const { return m_classId; }
  void setClassId(const ClassId& id) { m_classId = id; }
  const std::vector<Entry>& entries() const { return m_entries; }  // in the order of making

  // Creating replaces an entry of that name; null for a name that cannot be.
  std::shared_ptr<IStream> createStream(const KyString& name);
  std::shared_ptr<IStorage> createStorage(const KyString& name);
  bool add(Entry entry);  // false when the name is taken or cannot be
  std::shared_ptr<IStream> openStream(const KyString& name) const;
  std::shared_ptr<IStorage> openStorage(const KyString& name) const;
  bool remove(const KyString& name);
  [[nodiscard]] bool copyTo(IStorage& target) const;  // everything below, and the class id

  [[nodiscard]] bool toBytes(Bytes& file) const;
  [[nodiscard]] bool save(const KyString& path) const;

 private:
  const Entry* find(const KyString& name) const;
  std::shared_ptr<IStorage> clone() const;

  ClassId m_classId{};
  std::vector<Entry> m_entries;
  std::unordered_map<KyString, std::size_t, KyStringNoCaseHash, KyStringNoCaseEqual> m_positions;  // in m_entries
};
