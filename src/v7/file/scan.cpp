/*
 * Fills a scan record from the raw elements of a V7 file. scanV7File checks size and header first,
 * then scanV7Elements sorts the elements with classify and adds to the record's counters without
 * resetting them. References are also resolved to paths, and those whose file exists are listed.
 */
#include "v7/file/scan.h"

#include "core/design/scan_records.h"
#include "core/session/module_state.h"
#include "core/session/reference_files.h"
#include "core/session/support_files.h"
#include "core/values/byte_stream.h"
#include "core/values/text_helpers.h"
#include "platform/system/files.h"
#include "v7/element/application.h"
#include "v7/element/factories.h"
#include "v7/file/file_header.h"
#include "v7/file/raw_elements.h"
#include "v7/reference/reference.h"

namespace {

enum class Finding : std::uint8_t { Nothing, Convertible, Solid, Reference };

// The first match wins, so a reference is never taken for a solid. The size is tested before word
// 18 is read, as an application element can be shorter.
Finding classify(const MsV7ElementHeaderPeek& peek, std::span<const std::uint8_t> element) {
  if (v7::isReference(peek)) return Finding::Reference;
  if (v7::is(peek.type, MsElementTrait::Body)) return Finding::Solid;
  const bool isRaster = peek.type == v7::type::kApplication && element.size() >= 50 &&
                        v7::wordAt(element.data(), 18) == MsV7ApplicationInfo::kRasterApplication;
  return isRaster || v7::is(peek.type, MsElementTrait::Converts) ? Finding::Convertible : Finding::Nothing;
}

void scanV7Reference(std::span<const std::uint8_t> element, const KyString& path, MsScanModelRecord& model) {
  MsByteStream stream(MsByteStream::Read, element);
  std::uint16_t bytes;
  KyString name;
  // The length of the name is the word at byte 36 and the name follows it, the same place that
  // nameField uses.
  stream.seek(36);
  if (failed(stream.readUInt16(bytes)) || failed(stream.readString(name, bytes, true))) return;  // damaged: not listed
  KyString found = resolveReferenceFilePath(name, name, path, HostSearch::Yes);
  trimBlanks(found, TrimSide::Trailing);
  if (found.isEmpty() || !fileExists(found) || isSameFile(found, path)) return;
  model.references.push_back({found, KyString()});
}

void scanV7Elements(std::span<const std::uint8_t> image, const KyString& path, MsScanModelRecord& model) {
  v7::forEachRawElement(image, [&](const MsV7ElementHeaderPeek& peek, std::span<const std::uint8_t> element) {
    // An element cut by the end of the file is not counted: one that claims 100 words needs 200
    // bytes, and with 120 left it is skipped.
    if (peek.deleted || element.size() < 2 * std::size_t{peek.totalWords}) return;
    const Finding finding = classify(peek, element);
    if (finding == Finding::Reference) scanV7Reference(element, path, model);
    if (finding == Finding::Solid) {
      ++model.solidCount;
    } else if (finding != Finding::Nothing) {
      // References count here as well, even those whose file was not listed.
      ++model.convertibleCount;
    }
  });
}

}  // namespace

Status scanV7File(const KyString& path, MsScanModelRecord& model) {
  Bytes image;
  if (!readWholeFile(path, image)) {
    setDgnError(DgnError::CannotOpen);
    return Status::FileNotFound;
  }
  // Comes before the header test; a file this short is refused without setting an error.
  if (image.size() < MsV7DgnFileHeader::kBytes) return Status::NotADesignFile;
  if (!MsV7DgnFileHeader::isAtStartOf(image)) {
    setDgnError(DgnError::Damaged);
    return Status::NotADesignFile;
  }
  scanV7Elements(image, path, model);
  return Status::Ok;
}
