#include "api/reference_listing.h"

#include <algorithm>
#include <map>

#include "api/database_list.h"
#include "core/session/module_state.h"
#include "core/session/support_files.h"
#include "core/values/byte_stream.h"
#include "core/values/text_helpers.h"
#include "platform/system/code_pages.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "v7/annotation/image_manager.h"
#include "v7/element/application.h"
#include "v7/reference/reference_path.h"

namespace {

constexpr std::size_t kHeaderBytes = 1536;  // of the shortest design file
constexpr std::uint16_t kEndOfDesign = 0xFFFF;
constexpr std::uint16_t kWideTextMark = 0xFDFF;
constexpr std::size_t kNameBytes = 65;

using ElementBytes = std::span<std::uint8_t>;

std::uint16_t wordAt(std::span<const std::uint8_t> bytes, std::size_t offset) {
  return static_cast<std::uint16_t>(bytes[offset] | bytes[offset + 1] << 8);
}

// Every element counts for the position, deleted ones too: it is the id under which a reference is known. An element
// that runs past the end of the file is cut there.
template <class Visit>
void forEachElement(std::span<std::uint8_t> design, Visit visit) {
  std::uint64_t position = 0;
  for (std::size_t at = 0; at + 4 <= design.size();) {
    if (wordAt(design, at) == kEndOfDesign) return;
    std::size_t length = 2 * std::size_t{wordAt(design, at + 2)} + 4;
    visit(++position, design.subspan(at, std::min(length, design.size() - at)));
    at += length;
  }
}

// Where an element keeps the name of the file that it refers to.
struct NameField {
  enum class Kind : std::uint8_t { None, Design, Raster };
  Kind kind = Kind::None;
  std::size_t offset = 0;
  std::size_t length = 0;  // as far as the element goes
};

NameField nameField(std::span<const std::uint8_t> element) {
  constexpr std::size_t kLengthAt = 36, kDesignNameAt = 38, kRasterNameAt = 42, kAttachmentBytes = 40;
  std::uint16_t header = wordAt(element, 0);
  int type = header >> 8 & 0x7F, level = header & 0x3F;
  bool isDeleted = header & 0x8000;
  if (isDeleted || element.size() < kAttachmentBytes) return {};
  if ((type == 5 && level == 9 && wordAt(element, 28) == 0) || (type == 66 && level == 5)) {
    std::size_t length = std::min<std::size_t>(wordAt(element, kLengthAt), kNameBytes);
    return {NameField::Kind::Design, kDesignNameAt, std::min(length, element.size() - kDesignNameAt)};
  }
  if (type == 90 && wordAt(element, 36) == 0 && element.size() >= kRasterNameAt)
    return {NameField::Kind::Raster, kRasterNameAt, std::min(kNameBytes, element.size() - kRasterNameAt)};
  return {};
}

KyString readName(std::span<const std::uint8_t> bytes) {
  if (bytes.size() < 2 || wordAt(bytes, 0) != kWideTextMark)
    return bytesToWide({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  std::u16string text;
  for (std::size_t at = 2; at + 2 <= bytes.size() && wordAt(bytes, at) != 0; at += 2)
    text += static_cast<char16_t>(wordAt(bytes, at));
  return KyString::fromUtf16(text);
}

// The settings file of the application that keeps a list of images, and then these.
void listApplicationImages(const KyString& designPath, std::uint64_t position, ElementBytes element,
                           KyArray<MsDgnReferenceRecord*>& records) {
  constexpr std::uint16_t kTypeLevelAndDeleted = 0xFF3F, kApplication = 66 << 8 | 20;
  if ((wordAt(element, 0) & kTypeLevelAndDeleted) != kApplication) return;
  MsV7ApplicationInfo application;
  MsByteStream stream(MsByteStream::Read, element);
  if (failed(application.read(stream)) || !application.isRasterApplication()) return;
  KyString name = application.getSettingsFileName();
  trimBlanks(name, TrimSide::Both);
  if (name.isEmpty()) return;
  const auto list = [&](const KyString& file, std::uint64_t id) {
    records.append(
        new MsDgnReferenceRecord{MsDgnReferenceRecord::Kind::Raster, file, resolveImagePath(designPath, file), id});
  };
  list(name, position);
  for (const KyString& image : listRasterFiles(name, designPath)) list(image, ~std::uint64_t{0});
}

bool readDesign(const KyString& path, Bytes& design) {
  if (readWholeFile(path, design)) return true;
  setDgnError(DgnError::CannotOpen);
  return false;
}

}  // namespace

void classifyReferenceRecord(MsDgnReferenceRecord& record) {
  using Kind = MsDgnReferenceRecord::Kind;
  bool isV8 = false;
  KyString extension = splitPath(record.path.isEmpty() ? record.name : record.path).extension;
  if (extension.equalsNoCase(L".dgn") || (!record.path.isEmpty() && getDatabaseList()->probe(record.path, isV8)))
    record.kind = Kind::DesignFile;
  else
    record.kind = extension.equalsNoCase(L".dwg") ? Kind::Drawing : Kind::Other;

  record.name = splitPath(record.name).name;
  if (std::size_t colon = record.name.findLast(L":"); colon != KyString::npos && colon > 0)
    record.name = record.name.mid(colon + 1);
}

void listV7ReferenceFiles(const KyString& designPath, KyArray<MsDgnReferenceRecord*>& records) {
  Bytes design;
  if (!readDesign(designPath, design) || design.size() < kHeaderBytes) return;
  forEachElement(design, [&](std::uint64_t position, ElementBytes element) {
    NameField field = nameField(element);
    if (field.kind == NameField::Kind::None) return listApplicationImages(designPath, position, element, records);
    bool isDesign = field.kind == NameField::Kind::Design;
    auto record = std::make_unique<MsDgnReferenceRecord>();
    record->name = readName(element.subspan(field.offset, field.length));
    trimBlanks(record->name, isDesign ? TrimSide::Trailing : TrimSide::Both);
    record->id = position;
    bool found = resolveV7ReferencePath(designPath, record->name, record->path);
    if (found && isSameFile(record->path, designPath)) return;
    if (record->path.isEmpty() && record->name.isEmpty()) return;
    if (isDesign)
      classifyReferenceRecord(*record);
    else
      record->kind = MsDgnReferenceRecord::Kind::Raster;
    records.append(record.release());
  });
}

Status changeV7ReferencePaths(const KyString& designPath, const KyArray<std::uint64_t>& ids,
                              const KyArray<KyString>& newPaths) {
  if (ids.isEmpty() || newPaths.isEmpty()) return Status::Ok;
  std::map<std::uint64_t, std::string> nameOfPosition;
  for (int i = 0; i < std::min(ids.length(), newPaths.length()); ++i) {
    bool lost = false;
    std::string name = wideToBytes(newPaths[i], kProcessPage, std::string::npos, &lost);
    if (lost || name.size() > kNameBytes) return Status::InvalidInput;
    nameOfPosition[ids[i]] = std::move(name);
  }

  Bytes design;
  if (!RawFile().open(designPath, RawFile::Mode::ReadWrite) || !readDesign(designPath, design)) {
    setDgnError(DgnError::CannotOpen);
    return Status::FileNotFound;
  }
  if (design.size() < kHeaderBytes) return Status::InvalidInput;
  forEachElement(design, [&](std::uint64_t position, ElementBytes element) {
    auto name = nameOfPosition.find(position);
    if (name == nameOfPosition.end()) return;
    NameField field = nameField(element);
    if (field.kind == NameField::Kind::None || element.size() < field.offset + kNameBytes) return;
    if (field.kind == NameField::Kind::Design) {
      element[field.offset - 2] = static_cast<std::uint8_t>(name->second.size());
      element[field.offset - 1] = 0;
    }
    ElementBytes bytes = element.subspan(field.offset, kNameBytes);
    std::ranges::fill(bytes, std::uint8_t{0});
    std::ranges::copy(name->second, bytes.begin());
  });
  return writeWholeFile(designPath, design) ? Status::Ok : Status::FileNotFound;
}
