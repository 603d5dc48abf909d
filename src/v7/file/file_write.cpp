// Writing a design file.
#include "core/session/guarded.h"
#include "core/values/byte_stream.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "v7/file/database.h"

namespace {
constexpr std::uint32_t kWritePiece = 65536;  // bytes that gather before the file receives them
}

Status MsV7Database::writeFile(const KyString& path) {
  // The new file grows beside the old one and takes its place when it is complete.
  const KyString unfinished = temporaryFile(splitPath(path).folderPath(), L"DGN");
  if (unfinished.isEmpty()) return Status::InvalidInput;
  const Status status = guarded([&] {
    const Status written = writeElements(unfinished);
    // The old file is replaced only after all elements were written; if the replacing itself
    // fails, the result is WriteFailed.
    return failed(written) || replaceFile(unfinished, path) ? written : Status::WriteFailed;
  });
  // Both kinds of failure end here, so no unfinished file stays in the folder.
  if (failed(status)) deleteFile(unfinished);
  return status;
}

Status MsV7Database::writeElements(const KyString& path) {
  RawFile file;
  if (!file.open(path, RawFile::Mode::Write)) return Status::InvalidInput;
  MsByteStream stream(MsByteStream::Write);
  try {
    for (std::size_t i = 0; i < model().getElementCount(); ++i) {
      if (Status status = MsV7Model::writeElement(stream, *model().getElementAt(i)); failed(status)) return status;
      // The length is tested after a whole element, so a piece may exceed the limit: 65000 bytes
      // and an element of 1000 go out together as 66000.
      if (stream.length() <= kWritePiece) continue;
      file.write(stream.bytes());
      if (Status status = stream.setLength(0); failed(status)) return status;
    }
    // The end mark follows the last element and leaves with the bytes still waiting, even if there
    // are no others.
    if (Status status = stream.writeUInt16(v7::kEndOfDesign); failed(status)) return status;
    file.write(stream.bytes());
    // Closing stands inside the try block so that a FileError raised by it also counts as a failed
    // write.
    file.close();
  } catch (const FileError&) {
    return Status::WriteFailed;
  }
  return Status::Ok;
}
