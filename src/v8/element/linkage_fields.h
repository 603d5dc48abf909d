// Reader and writer of linkage bodies, so that one description of the fields serves both. The first failure stays.
#pragma once

#include <type_traits>

#include "core/values/byte_stream.h"

// The values are read from left to right. After a failure nothing more is read, and the remaining
// values keep what they held, so callers have to give them defaults.
class MsLinkageReader {
 public:
  explicit MsLinkageReader(MsByteStream& stream) : m_stream(stream) {}
  template <class... Value>
  void operator()(Value&... values) {
    // The bytes go straight into the memory of the value, which a string or a vector would not
    // survive.
    static_assert((std::is_trivially_copyable_v<Value> && ...));
    ((m_status = failed(m_status) ? m_status : m_stream.readBytes(&values, sizeof values)), ...);
  }
  [[nodiscard]] Status status() const { return m_status; }

 private:
  MsByteStream& m_stream;
  Status m_status = Status::Ok;
};

class MsLinkageWriter {
 public:
  explicit MsLinkageWriter(MsByteStream& stream) : m_stream(stream) {}
  template <class... Value>
  void operator()(const Value&... values) {
    static_assert((std::is_trivially_copyable_v<Value> && ...));
    (bytes(&values, sizeof values), ...);
  }
  // Also for runs whose length is known only at run time. After a failure it does nothing.
  void bytes(const void* source, std::size_t count) {
    if (succeeded(m_status)) m_status = m_stream.writeBytes(source, static_cast<std::uint32_t>(count));
  }
  [[nodiscard]] Status status() const { return m_status; }

 private:
  MsByteStream& m_stream;
  Status m_status = Status::Ok;
};
