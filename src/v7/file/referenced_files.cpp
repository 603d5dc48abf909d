/*
 * Finds, rewrites and rereads the names of other files that stand inside a V7 design. Listing and
 * changing work on the raw bytes, where an element is known by its position, counted from 1.
 * findReferencedFiles hands positions out as ids and changeV7ReferencePaths takes them back, so
 * the elements must keep their order in between. Both find the name through nameField, so they
 * agree on where it stands. rereadReferencedNames brings the names on disk into a design that is
 * already open, pairing the attachments by order.
 */
#include "v7/file/referenced_files.h"

#include <algorithm>
#include <map>

#include "core/session/module_state.h"
#include "core/session/support_files.h"
#include "core/values/byte_stream.h"
#include "core/values/text_helpers.h"
#include "platform/system/code_pages.h"
#include "platform/system/files.h"
#include "v7/annotation/image_manager.h"
#include "v7/annotation/raster.h"
#include "v7/element/application.h"
#include "v7/file/database.h"
#include "v7/file/file_header.h"
#include "v7/file/raw_elements.h"
#include "v7/reference/reference.h"
#include "v7/reference/reference_path.h"

namespace {

constexpr std::size_t kNameBytes = 65;

using ElementBytes = std::span<std::uint8_t>;
using Kind = MsV7ReferencedFile::Kind;

// Where an element keeps the name of the file that it refers to.
struct NameField {
  Kind kind = Kind::Design;
  std::size_t offset = 0;
  std::size_t length = 0;  // as far as the element goes
};

// Gives nothing for deleted elements, for types without a file name and for elements too short to
// hold the start of one.
std::optional<NameField> nameField(const MsV7ElementHeaderPeek& peek, std::span<const std::uint8_t> element) {
  constexpr std::uint32_t kLengthWord = 18, kRasterPartWord = 18;
  constexpr std::size_t kDesignNameAt = 38, kRasterNameAt = 42, kAttachmentBytes = 40;
  // Forty bytes make word 18 (bytes 36 and 37) readable and keep the subtraction of 38 below from
  // wrapping round.
  if (peek.deleted || element.size() < kAttachmentBytes) return {};
  if (v7::isReference(peek)) {
    const std::size_t length = std::min<std::size_t>(v7::wordAt(element.data(), kLengthWord), kNameBytes);
    // The stored length is bounded twice, by the field and by the element. With a length word of
    // 200 in an element of 90 bytes, 65 is left after the first bound and 90 - 38 = 52 after the
    // second.
    return NameField{Kind::Design, kDesignNameAt, std::min(length, element.size() - kDesignNameAt)};
  }
  const bool isRaster = peek.type == v7::type::kRasterReference && v7::wordAt(element.data(), kRasterPartWord) == 0;
  // Elements of 40 or 41 bytes pass the first check, but the name would start behind their end.
  if (!isRaster || element.size() < kRasterNameAt) return {};
  return NameField{Kind::Raster, kRasterNameAt, std::min(kNameBytes, element.size() - kRasterNameAt)};
}

// The settings file of the application that keeps a list of images, and then these.
void addApplicationImages(const KyString& designPath, std::uint64_t position, ElementBytes element,
                          std::vector<MsV7ReferencedFile>& files) {
  MsV7ApplicationInfo application;
  MsByteStream stream(MsByteStream::Read, element);
  if (failed(application.read(stream)) || !application.isRasterApplication()) return;
  KyString name = application.getSettingsFileName();
  trimBlanks(name, TrimSide::Both);
  if (name.isEmpty()) return;
  const auto add = [&](const KyString& file, std::uint64_t id) {
    files.push_back({Kind::Raster, file, resolveImagePath(designPath, file), id});
  };
  add(name, position);
  // The names of these images stand in the settings file, not in the design. All ones is an id
  // that no position reaches, so a change request cannot hit an element by mistake.
  for (const KyString& image : listRasterFiles(name, designPath)) add(image, ~std::uint64_t{0});
}

bool readDesign(const KyString& path, Bytes& design) {
  if (readWholeFile(path, design)) return true;
  setDgnError(DgnError::CannotOpen);
  return false;
}

// With its position, under which a reference is known; deleted elements count too.
template <class Visit>
void forEachPlacedElement(Bytes& design, Visit visit) {
  std::uint64_t position = 0;
  v7::forEachRawElement(ElementBytes(design), [&](const MsV7ElementHeaderPeek& peek, ElementBytes element) {
    // Counted before the visitor can skip anything, so the first element is 1 and reading and
    // changing number alike.
    visit(++position, peek, element);
  });
}

std::vector<MsV7Element*> findAttachments(MsV7Database& design) {
  std::vector<MsV7Element*> found;
  for (std::size_t i = 0; i < design.model().getElementCount(); ++i) {
    MsV7Element* element = design.model().getElementAt(i);
    if (MsV7Reference::cast(element) || MsV7RasterRefAttachment::cast(element)) found.push_back(element);
  }
  return found;
}

}  // namespace

std::vector<MsV7ReferencedFile> findReferencedFiles(const KyString& designPath) {
  std::vector<MsV7ReferencedFile> files;
  Bytes design;
  // A file shorter than the header gives an empty list, as an unreadable one does, but only the
  // unreadable one sets the error.
  if (!readDesign(designPath, design) || design.size() < MsV7DgnFileHeader::kBytes) return files;
  forEachPlacedElement(design, [&](std::uint64_t position, const MsV7ElementHeaderPeek& peek, ElementBytes element) {
    const std::optional<NameField> field = nameField(peek, element);
    if (!field) {
      if (MsV7ApplicationInfo::isAt(peek)) addApplicationImages(designPath, position, element, files);
      return;
    }
    MsV7ReferencedFile file{field->kind, textOfField(element.subspan(field->offset, field->length)), {}, position};
    // Leading blanks of a design's name are kept; those of a raster's name go.
    trimBlanks(file.name, file.kind == Kind::Design ? TrimSide::Trailing : TrimSide::Both);
    const bool isFound = resolveV7ReferencePath(designPath, file.name, file.path);
    // A file that was found is listed unless it is the design itself. One that was not found is
    // still listed under its name, so that the caller can give it a new path; only a blank name is
    // dropped.
    if (isFound ? !isSameFile(file.path, designPath) : !file.name.isEmpty()) files.push_back(std::move(file));
  });
  return files;
}

Status changeV7ReferencePaths(const KyString& designPath, const KyArray<std::uint64_t>& ids,
                              const KyArray<KyString>& newPaths) {
  if (ids.isEmpty() || newPaths.isEmpty()) return Status::Ok;
  std::map<std::uint64_t, std::string> nameOfPosition;
  // Ids and paths pair up by index and the surplus of the longer list is ignored. When an id comes
  // twice, its last path counts.
  for (int i = 0; i < std::min(ids.length(), newPaths.length()); ++i) {
    bool lost = false;
    std::string name = wideToBytes(newPaths[i], kProcessPage, std::string::npos, &lost);
    // All names are checked before the file is touched. A character that the code page lacks, or a
    // name of 66 bytes or more, refuses the whole call.
    if (lost || name.size() > kNameBytes) return Status::InvalidInput;
    nameOfPosition[ids[i]] = std::move(name);
  }

  Bytes design;
  // Opening for writing is only a trial, so a file that cannot be written is noticed before any
  // work is done. The temporary object is gone when the condition ends, ahead of writeWholeFile.
  if (!RawFile().open(designPath, RawFile::Mode::ReadWrite) || !readDesign(designPath, design)) {
    setDgnError(DgnError::CannotOpen);
    return Status::FileNotFound;
  }
  if (design.size() < MsV7DgnFileHeader::kBytes) return Status::InvalidInput;
  forEachPlacedElement(design, [&](std::uint64_t position, const MsV7ElementHeaderPeek& peek, ElementBytes element) {
    const auto name = nameOfPosition.find(position);
    if (name == nameOfPosition.end()) return;
    const std::optional<NameField> field = nameField(peek, element);
    // The whole field must lie within the element, or writing would run into the next one: 38 + 65
    // = 103 bytes for a design, 42 + 65 = 107 for a raster. Shorter elements stay as they are.
    if (!field || element.size() < field->offset + kNameBytes) return;
    if (field->kind == Kind::Design) {
      // The length word stands right before the name, low byte first. At most 65 fits into the low
      // byte: a name of 12 bytes gives 12, 0. Rasters have no such word.
      element[field->offset - 2] = static_cast<std::uint8_t>(name->second.size());
      element[field->offset - 1] = 0;
    }
    const ElementBytes bytes = element.subspan(field->offset, kNameBytes);
    // Cleared in full first, so that a shorter name leaves no tail of the old one behind.
    std::ranges::fill(bytes, std::uint8_t{0});
    std::ranges::copy(name->second, bytes.begin());
  });
  return writeWholeFile(designPath, design) ? Status::Ok : Status::FileNotFound;
}

Status rereadReferencedNames(MsV7Database& design) {
  MsV7Database now;
  if (Status status = now.readFile(design.getFileName()); failed(status)) return status;
  const std::vector<MsV7Element*> attachments = findAttachments(design), named = findAttachments(now);
  // Pairing by index holds only while both lists have the same length and the same types in the
  // same order. The unchecked casts below rest on this too.
  if (!std::ranges::equal(attachments, named, {}, &MsV7Element::getType, &MsV7Element::getType))
    return Status::Ok;  // another program has changed more than names
  for (std::size_t i = 0; i < attachments.size(); ++i) {
    if (MsV7Reference* reference = MsV7Reference::cast(attachments[i])) {
      reference->setFileName(static_cast<const MsV7Reference*>(named[i])->getFileName());
    } else {
      static_cast<MsV7RasterRefAttachment*>(attachments[i])
          ->setFileName(static_cast<const MsV7RasterRefAttachment*>(named[i])->getFileName());
    }
  }
  return Status::Ok;
}
