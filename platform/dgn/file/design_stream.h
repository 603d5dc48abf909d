// The library's file form. A design file is a compound file that holds the document properties and the stream "Design":
//
//   8 bytes  mark
//   u64      checksum of all that follows, so that no damage passes for a design
//   u32      version of the form
//   chunks   u32 kind, u32 length, records as base/archive.h writes them. Unknown kinds are passed over.
#pragma once

#include "platform/dgn/base/archive.h"
#include "platform/dgn/base/status.h"
#include "platform/system/new_file.h"

constexpr const wchar_t* kDesignStreamName = L"Design";

// The stream is made while it is written: that of a large design takes as much room as the design.
class DesignStream {
 public:
  explicit DesignStream(DgnFile& file);
  bool isPossible() const { return m_isPossible; }  // not for what is nested too deeply or too large
  std::size_t size() const { return m_size; }
  void write(ByteTarget& target);

 private:
  std::uint64_t writeChunks(const DgnArchive::TakeOut& take);  // -> their size

  DgnFile& m_file;
  std::vector<std::uint32_t> m_lengths;  // of the chunks
  std::size_t m_size = 0;
  bool m_isPossible = true;
};

[[nodiscard]] DgnLibraryStatus readDesignStream(std::span<const std::uint8_t> stream,
                                                DgnFile& file);  // into an empty one

void sealDesignStream(Bytes& stream);  // sets the checksum
