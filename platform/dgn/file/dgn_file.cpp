#include "platform/dgn/file/dgn_file.h"

#include <array>

#include "platform/system/compound_file.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

// A version 7 file begins with its header element: a first byte for the dimension, type 9, and the number of 16-bit
// words that follow.
constexpr std::size_t kV7HeaderSize = 1536;

bool isV7Header(std::span<const std::uint8_t> bytes) {
  bool hasDimension = bytes[0] == 0x08 || bytes[0] == 0xC8;
  return hasDimension && bytes[1] == 9 && bytes[2] + 256u * bytes[3] == kV7HeaderSize / 2 - 2;
}

}  // namespace

std::shared_ptr<DgnDocument> DgnDocument::CreateForLocalFile(const KyString& path) {
  bool isFolder = !longPath(path).isEmpty() && !fileExists(path);
  if (path.isEmpty() || isFolder) return nullptr;
  auto document = std::make_shared<DgnDocument>();
  document->m_path = path;
  return document;
}

std::shared_ptr<DgnFile> DgnFile::Create(std::shared_ptr<DgnDocument> document, DgnOpenMode mode, void*) {
  if (!document || !fileExists(document->GetFileName())) return nullptr;
  if (mode == DgnOpenMode::ReadWrite && isReadOnlyFile(document->GetFileName())) return nullptr;
  return std::make_shared<DgnFile>(std::move(document), mode);
}

DgnLibraryStatus DgnFile::LoadDgnFile() {
  RawFile raw;
  std::array<std::uint8_t, kV7HeaderSize> start{};
  std::size_t size = 0;
  try {
    if (!raw.open(m_document->GetFileName(), RawFile::Mode::Read)) return DgnLibraryStatus::CannotRead;
    size = raw.readSome(start);
  } catch (const FileError&) {
    return DgnLibraryStatus::CannotRead;
  }
  if (isCompoundFile(std::span(start).first(size))) return DgnLibraryStatus::NewerVersion;
  if (size < start.size() || !isV7Header(start)) return DgnLibraryStatus::NotADesignFile;
  m_format = DgnFormat::V7;
  return DgnLibraryStatus::Ok;
}

DgnLibraryStatus DgnFile::GetVersion(DgnFormat& format, int& major, int& minor) const {
  if (!IsLoaded()) return DgnLibraryStatus::CannotRead;
  format = m_format;
  major = 7;
  minor = 0;
  return DgnLibraryStatus::Ok;
}

struct DgnFileContents {};
DgnFile::DgnFile(std::shared_ptr<DgnDocument> document, DgnOpenMode mode) : m_document(document), m_mode(mode) {}
DgnFile::~DgnFile() = default;
