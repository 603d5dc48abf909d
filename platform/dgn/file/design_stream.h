// The library's file form. A design file is a compound file that holds the document properties and the stream "Design":
//
//   8 bytes  mark
//   u64      checksum of all that follows, so that no damage passes for a design
//   u32      version of the form
//   chunks   u32 kind, u32 length, records as base/archive.h writes them. Unknown kinds are passed over.
#pragma once

#include "platform/dgn/base/status.h"
#include "platform/system/files.h"

class DgnFile;

constexpr const wchar_t* kDesignStreamName = L"Design";

[[nodiscard]] bool writeDesignStream(DgnFile& file, Bytes& stream);
[[nodiscard]] DgnLibraryStatus readDesignStream(std::span<const std::uint8_t> stream,
                                                DgnFile& file);  // into an empty one

void sealDesignStream(Bytes& stream);  // sets the checksum
