// The cursor through which element data is read and written: little-endian scalars, the middle-endian integers, VAX
// doubles and scaled angles of version 7 elements, and texts that may carry a wide-text marker.
#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <span>

#include "core/values/v7_numbers.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

// A wide text in element data begins with this word; without it the bytes are text of the ANSI page.
inline constexpr std::uint16_t kWideTextMarker = 0xFDFF;

// The text of a field up to its first 0 character, whether wide or not.
KyString textOfField(std::span<const std::uint8_t> field);

// Every read answers WrongDirection on a stream that may not read and EndOfStream when fewer bytes are left than it
// needs; output and position then stay as they were. A failing write changes nothing either.
class MsByteStream {
 public:
  enum Mode : std::uint8_t { Read = 1, Write = 2, ReadWrite = 3 };

  explicit MsByteStream(Mode mode) : m_mode(mode) {}
  MsByteStream(Mode mode, std::span<const std::uint8_t> bytes) : MsByteStream(mode) { attach(bytes); }
  MsByteStream(const MsByteStream&) = delete;
  MsByteStream& operator=(const MsByteStream&) = delete;

  // Reads from bytes that stay their owner's. The first write to such a stream copies them into a buffer of its own.
  void attach(std::span<const std::uint8_t> bytes);

  std::uint32_t tell() const { return m_position; }
  std::uint32_t length() const { return m_length; }
  std::uint32_t capacity() const { return m_capacity; }
  std::uint32_t remaining() const { return m_position < m_length ? m_length - m_position : 0; }
  std::span<const std::uint8_t> bytes() const { return {m_data, m_length}; }

  void seek(std::uint32_t position) {  // ignored past the length
    if (position <= m_length) m_position = position;
  }
  // Also backwards, where it stops at 0. Past the length every read answers EndOfStream, and a write fills the gap
  // with zeros.
  void skip(std::int64_t count);
  // Limited to the bytes at hand on a stream that only reads; new bytes of a writing stream are zero.
  [[nodiscard]] Status setLength(std::uint32_t length);
  [[nodiscard]] Status reserve(std::uint32_t count);  // room for that many bytes at the position

  [[nodiscard]] Status readBytes(void* destination, std::uint32_t count) {
    const std::uint8_t* at = take(count);
    if (!at) return readFailure();
    if (count) std::memcpy(destination, at, count);
    return Status::Ok;
  }
  // The bytes where they lie, without a copy; good until the stream is written or destroyed.
  [[nodiscard]] Status readView(std::span<const std::uint8_t>& view, std::uint32_t count) {
    const std::uint8_t* at = take(count);
    if (!at) return readFailure();
    view = {at, count};
    return Status::Ok;
  }
  [[nodiscard]] Status readByte(std::uint8_t& value) { return readRaw(value); }
  [[nodiscard]] Status readUInt16(std::uint16_t& value) { return readRaw(value); }
  [[nodiscard]] Status readUInt32(std::uint32_t& value) { return readRaw(value); }
  [[nodiscard]] Status readUInt64(std::uint64_t& value, bool reversed = false);
  [[nodiscard]] Status readDouble(double& value) { return readRaw(value); }
  [[nodiscard]] Status readPoint2d(KyGePoint2d& point) { return readRaw(point); }
  [[nodiscard]] Status readMiddleEndianInt32(std::int32_t& value) {
    std::uint32_t stored;
    const Status status = readRaw(stored);
    if (!failed(status)) value = static_cast<std::int32_t>(stored << 16 | stored >> 16);
    return status;
  }
  [[nodiscard]] Status readMiddleEndianInt32(std::uint32_t& value) {
    std::int32_t number;
    const Status status = readMiddleEndianInt32(number);
    if (!failed(status)) value = static_cast<std::uint32_t>(number);
    return status;
  }
  [[nodiscard]] Status readVaxDouble(double& value) {
    VaxD words;
    const Status status = readRaw(words);
    if (failed(status)) return status == Status::EndOfStream && !m_data ? Status::MissingObject : status;
    value = vaxDToIeee(words);
    return Status::Ok;
  }
  [[nodiscard]] Status readScaledAngle(double& value);

  // Text up to its 0 character. With wide texts allowed, one that begins with the marker is UTF-16.
  [[nodiscard]] Status readTerminatedString(KyString& text, bool wideAllowed);
  // Text in a field of that many bytes, up to its first 0 character.
  [[nodiscard]] Status readString(KyString& text, std::uint32_t byteCount, bool wideAllowed);
  [[nodiscard]] Status readUtf16String(KyString& text, std::uint32_t byteCount);

  [[nodiscard]] Status writeBytes(const void* source, std::uint32_t count) {
    std::uint8_t* at = nullptr;
    if (Status status = make(count, at); failed(status)) return status;
    if (count) std::memcpy(at, source, count);
    return Status::Ok;
  }
  [[nodiscard]] Status writeByte(std::uint8_t value) { return writeRaw(value); }
  [[nodiscard]] Status writeUInt16(std::uint16_t value) { return writeRaw(value); }
  [[nodiscard]] Status writeUInt32(std::uint32_t value) { return writeRaw(value); }
  [[nodiscard]] Status writeRaw64(std::uint64_t value) { return writeRaw(value); }
  [[nodiscard]] Status writeRaw64(double value) { return writeRaw(value); }
  [[nodiscard]] Status writePoint2d(const KyGePoint2d& point) { return writeRaw(point); }
  [[nodiscard]] Status writeMiddleEndianInt32(std::int32_t value) {
    const auto bits = static_cast<std::uint32_t>(value);
    return writeRaw(bits << 16 | bits >> 16);
  }
  [[nodiscard]] Status writeVaxDouble(double value) { return writeRaw(ieeeToVaxD(value)); }
  [[nodiscard]] Status writeScaledAngle(double value);

  // ---- No conversion calls these.
  [[nodiscard]] Status readPoint3d(KyGePoint3d& point) { return readRaw(point); }
  [[nodiscard]] Status readRgb(std::uint8_t& red, std::uint8_t& green, std::uint8_t& blue);
  [[nodiscard]] Status writeUInt64(std::uint64_t value, bool reversed = false);
  [[nodiscard]] Status writePoint3d(const KyGePoint3d& point) { return writeRaw(point); }
  [[nodiscard]] Status writeRgb(std::uint8_t red, std::uint8_t green, std::uint8_t blue);
  // Exclusive or of the 16-bit words from that byte on; words that do not lie wholly within the length are left out.
  std::uint16_t xorChecksum(std::uint32_t byteOffset, std::uint32_t wordCount) const;

 private:
  // The bytes at the position, which moves past them; null when they cannot be read.
  const std::uint8_t* take(std::uint32_t count) {
    if (!(m_mode & Read) || std::uint64_t{m_position} + count > m_length) return nullptr;
    const std::uint8_t* at = m_data + m_position;
    m_position += count;
    return count ? at : kNoBytes;
  }
  Status readFailure() const { return m_mode & Read ? Status::EndOfStream : Status::WrongDirection; }

  template <class T>
  Status readRaw(T& value) {
    const std::uint8_t* at = take(sizeof(T));
    if (!at) return readFailure();
    std::memcpy(&value, at, sizeof(T));
    return Status::Ok;
  }

  // Room for the bytes at the position, which moves past them; the length grows to cover them.
  Status make(std::uint32_t count, std::uint8_t*& at) {
    const std::uint64_t end = std::uint64_t{m_position} + count;
    if (!m_buffer || end > m_capacity || m_position > m_length) {
      if (Status status = prepareWrite(count); failed(status)) return status;
    }
    at = m_buffer.get() + m_position;
    m_position = static_cast<std::uint32_t>(end);
    if (m_length < m_position) m_length = m_position;
    return Status::Ok;
  }
  Status prepareWrite(std::uint32_t count);

  template <class T>
  Status writeRaw(const T& value) {
    std::uint8_t* at = nullptr;
    if (Status status = make(sizeof(T), at); failed(status)) return status;
    std::memcpy(at, &value, sizeof(T));
    return Status::Ok;
  }

  static constexpr std::uint8_t kNoBytes[1] = {0};

  std::unique_ptr<std::uint8_t[]> m_buffer;  // only of a stream that has written
  const std::uint8_t* m_data = nullptr;      // the buffer, or the attached bytes
  std::uint32_t m_capacity = 0;
  std::uint32_t m_position = 0;
  std::uint32_t m_length = 0;
  Mode m_mode;
};
