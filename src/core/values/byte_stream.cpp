/*
 * Carries out the parts of the byte cursor that need more than a raw copy: growing the buffer,
 * moving past the ends, cutting texts at their 0 character and scaling angles. Attached bytes are
 * read where they lie; reserve copies them into a buffer of the stream's own when a write first
 * needs one, and m_data points there from then on. Writes reach reserve through prepareWrite,
 * which also zeroes a gap between length and position.
 */
#include "core/values/byte_stream.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <string>
#include <utility>

namespace {

// Position, length and capacity are 32-bit, so larger sizes are cut or refused.
constexpr std::uint64_t kMaxSize = 0xFFFFFFFFu;
constexpr std::uint32_t kFirstCapacity = 1024;
// The stored integer is the value times this: 1.5 is written as 322122.
constexpr double kAngleScale = 214748.0;

KyString fromAnsiField(std::span<const std::uint8_t> bytes) {
  const auto end = std::find(bytes.begin(), bytes.end(), 0);
  return KyString::fromAnsi(
      {reinterpret_cast<const char*>(bytes.data()), static_cast<std::size_t>(end - bytes.begin())});
}

// The UTF-16 text of a field up to its first 0 character; an odd last byte counts as a character of its own.
KyString fromUtf16Field(std::span<const std::uint8_t> bytes) {
  // Rounded up, so 5 bytes give 3 units, the last with a zero upper half. The copy also spares
  // reading 16-bit units from an odd address.
  std::u16string units((bytes.size() + 1) / 2, u'\0');
  if (!bytes.empty()) std::memcpy(units.data(), bytes.data(), bytes.size());
  return KyString::fromUtf16(std::u16string_view(units).substr(0, units.find(u'\0')));
}

bool beginsWithMarker(std::span<const std::uint8_t> bytes) {
  return bytes.size() >= 2 && (bytes[0] | bytes[1] << 8) == kWideTextMarker;
}

}  // namespace

KyString textOfField(std::span<const std::uint8_t> field) {
  return beginsWithMarker(field) ? fromUtf16Field(field.subspan(2)) : fromAnsiField(field);
}

// The stream's own buffer goes first, so the bytes must not be a view into it. Having no buffer
// afterwards is what sends the next write through reserve.
void MsByteStream::attach(std::span<const std::uint8_t> bytes) {
  m_buffer.reset();
  m_data = bytes.data();
  m_capacity = m_length = static_cast<std::uint32_t>(std::min<std::uint64_t>(bytes.size(), kMaxSize));
  m_position = 0;
}

void MsByteStream::skip(std::int64_t count) {
  const auto past = static_cast<std::int64_t>(kMaxSize);
  // The count is limited before the addition so that the sum cannot overflow. From position 10, a
  // skip of -20 ends at 0.
  m_position =
      static_cast<std::uint32_t>(std::clamp(std::clamp(count, -past, past) + m_position, std::int64_t{0}, past));
}

Status MsByteStream::setLength(std::uint32_t length) {
  if (!(m_mode & Write)) {
    // The capacity is the limit, not the length, so a stream that was shortened can be lengthened
    // again.
    length = std::min(length, m_capacity);
  } else if (length > m_length) {
    // reserve counts from the position, which therefore stands at the old end for the call.
    // Growing from 10 to 50 bytes asks for 40 at 10, wherever the cursor was.
    const std::uint32_t position = std::exchange(m_position, m_length);
    const Status status = reserve(length - m_length);
    m_position = position;
    if (failed(status)) return status;
    std::memset(m_buffer.get() + m_length, 0, length - m_length);
  }
  m_length = length;
  m_position = std::min(m_position, length);
  return Status::Ok;
}

Status MsByteStream::reserve(std::uint32_t count) {
  if (!(m_mode & Write)) return Status::WrongDirection;
  const std::uint64_t needed = std::uint64_t{m_position} + count;
  if (needed > kMaxSize) return Status::OutOfMemory;
  // Without an own buffer the capacity is that of the attached bytes, which must be copied even if
  // the write would fit in them.
  if (m_buffer && needed <= m_capacity) return Status::Ok;

  // Growth is by half, 1024 to 1536 to 2304, which keeps repeated small writes from copying each
  // time. A capacity of 1 has no half to add and grows by one.
  std::uint64_t capacity = m_capacity ? m_capacity : kFirstCapacity;
  while (capacity < needed) capacity = std::max(capacity + capacity / 2, capacity + 1);
  capacity = std::min(capacity, kMaxSize);
  std::unique_ptr<std::uint8_t[]> buffer(new (std::nothrow) std::uint8_t[capacity]);
  if (!buffer) return Status::OutOfMemory;
  // Copied before the old buffer is replaced, as m_data may point into it.
  if (m_length) std::memcpy(buffer.get(), m_data, m_length);
  m_buffer = std::move(buffer);
  m_data = m_buffer.get();
  m_capacity = static_cast<std::uint32_t>(capacity);
  return Status::Ok;
}

Status MsByteStream::prepareWrite(std::uint32_t count) {
  if (Status status = reserve(count); failed(status)) return status;
  // New memory is not cleared, so the gap would otherwise hold leftover bytes.
  if (m_position > m_length) std::memset(m_buffer.get() + m_length, 0, m_position - m_length);
  return Status::Ok;
}

Status MsByteStream::readUInt64(std::uint64_t& value, bool reversed) {
  const Status status = readRaw(value);
  if (!failed(status) && reversed) value = __builtin_bswap64(value);
  return status;
}

Status MsByteStream::readRgb(std::uint8_t& red, std::uint8_t& green, std::uint8_t& blue) {
  for (std::uint8_t* component : {&red, &green, &blue}) {
    if (Status status = readByte(*component); failed(status)) return status;
  }
  return Status::Ok;
}

Status MsByteStream::readScaledAngle(double& value) {
  std::int32_t stored;
  const Status status = readMiddleEndianInt32(stored);
  if (!failed(status)) value = stored / kAngleScale;
  return status;
}

Status MsByteStream::readTerminatedString(KyString& text, bool wideAllowed) {
  if (!(m_mode & Read)) return Status::WrongDirection;
  // The position may lie past the length after a skip; the limit keeps the subspan valid.
  const std::span<const std::uint8_t> rest = bytes().subspan(std::min(m_position, m_length));
  if (rest.size() < 2) return Status::EndOfStream;

  std::size_t end = 0;
  if (wideAllowed && beginsWithMarker(rest)) {
    // Looks for a pair of zero bytes in steps of two. FF FD 41 00 00 00 stops at 4, gives "A" and
    // moves the position by 6.
    for (end = 2; end + 1 < rest.size() && (rest[end] || rest[end + 1]);) end += 2;
    if (end + 1 >= rest.size()) return Status::EndOfStream;
    text = fromUtf16Field(rest.subspan(2, end - 2));
    end += 2;
  } else {
    end = static_cast<std::size_t>(std::find(rest.begin(), rest.end(), 0) - rest.begin());
    if (end == rest.size()) return Status::EndOfStream;
    text = fromAnsiField(rest.first(end));
    end += 1;
  }
  m_position += static_cast<std::uint32_t>(end);
  return Status::Ok;
}

Status MsByteStream::readString(KyString& text, std::uint32_t byteCount, bool wideAllowed) {
  std::span<const std::uint8_t> field;
  if (Status status = readView(field, byteCount); failed(status)) return status;
  // The position has passed the whole field by now, however early the text ends.
  text = wideAllowed ? textOfField(field) : fromAnsiField(field);
  return Status::Ok;
}

Status MsByteStream::readUtf16String(KyString& text, std::uint32_t byteCount) {
  std::span<const std::uint8_t> field;
  if (Status status = readView(field, byteCount); failed(status)) return status;
  // Fields that were never filled hold this pattern.
  const bool neverFilled =
      field.size() >= 5 && std::all_of(field.begin(), field.begin() + 5, [](auto b) { return b == 0xCC; });
  text = neverFilled ? KyString() : fromUtf16Field(field);
  return Status::Ok;
}

Status MsByteStream::writeUInt64(std::uint64_t value, bool reversed) {
  return writeRaw(reversed ? __builtin_bswap64(value) : value);
}

Status MsByteStream::writeRgb(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
  // Written as one piece, so that a failure leaves no single component behind.
  return writeRaw(std::array{red, green, blue});
}

Status MsByteStream::writeScaledAngle(double value) {
  constexpr double kLimit = 2147483647.0;
  // Limited before the cast, which is undefined for numbers outside the integer's range. A value
  // of 20000 is stored as 2147483647; the fraction is dropped, not rounded.
  return writeMiddleEndianInt32(static_cast<std::int32_t>(std::fmin(std::fmax(value * kAngleScale, -kLimit), kLimit)));
}

std::uint16_t MsByteStream::xorChecksum(std::uint32_t byteOffset, std::uint32_t wordCount) const {
  if (byteOffset >= m_length) return 0;
  // With a length of 7 and an offset of 2, two words count and the last byte is left out.
  const std::uint32_t words = std::min(wordCount, (m_length - byteOffset) / 2);
  std::uint16_t sum = 0;
  for (const std::uint8_t* at = m_data + byteOffset; at != m_data + byteOffset + words * std::size_t{2}; at += 2) {
    std::uint16_t word;
    std::memcpy(&word, at, 2);
    sum ^= word;
  }
  return sum;
}
