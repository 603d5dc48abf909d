// The file's summary and thumbnail.
#include <algorithm>
#include <cstring>

#include "platform/dgn/file/container.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/dgn/tables/levels.h"
#include "v8/file/database.h"
#include "v8/file/doc_properties.h"

namespace {

// Keeps a few facts about a design in its document properties and reads them back: the source
// drawing, the highest level number and the thumbnail. The database's methods work on
// m_properties, which it holds in memory, while the free functions read a fresh set from a file's
// storage. A property that is absent or holds another type counts as not told, so readers give an
// empty or zero result instead of failing.
constexpr const wchar_t* kThumbnail = L"Thumbnail";
constexpr const wchar_t* kSourceDrawing = L"Template";  // no drawing has this property
constexpr const wchar_t* kLastLevel = L"MMClips";       // nor this one
constexpr std::uint32_t kBitmapFormat = 8;              // of the clipboard; this number stands before the bitmap
constexpr std::size_t kFormatSize = sizeof kBitmapFormat;

// Before the colours, four bytes each, and the pixels. As it stands it describes a bitmap of one pixel.
struct BitmapHeader {
  std::uint32_t size = sizeof(BitmapHeader);
  std::int32_t width = 1;
  std::int32_t height = 1;
  std::uint16_t planes = 1;
  std::uint16_t bitsPerPixel = 32;
  std::uint32_t compression = 0;
  std::uint32_t imageSize = 0;
  std::int32_t resolution[2]{};
  std::uint32_t colorsUsed = 0;
  std::uint32_t colorsImportant = 0;
};
static_assert(sizeof(BitmapHeader) == 40);

// Copies the value's bytes as they lie in memory, so T must be trivially copyable and free of
// padding. BitmapHeader is: its fields add up to the 40 bytes asserted above.
template <class T>
void append(Bytes& bytes, const T& value) {
  const auto* first = reinterpret_cast<const std::uint8_t*>(&value);
  bytes.insert(bytes.end(), first, first + sizeof value);
}

KyString sourceDrawingIn(const MsDocProperties& properties) {
  const PropVariant* value = properties.getProperty(kSourceDrawing);
  return value ? MsDocProperties::getValueText(*value) : KyString();
}

}  // namespace

void MsDatabase::copySummaryInfo(const KyDbSummaryInfo& info) { m_properties->fromHostSummaryInfo(info); }

Status MsDatabase::setSourceDrawing(const KyString& told) {
  m_properties->setProperty(kSourceDrawing, PropVariant::fromText(told));
  return Status::Ok;
}

KyString MsDatabase::getSourceDrawing() { return sourceDrawingIn(*m_properties); }

KyString readV8SourceDrawing(std::span<const std::uint8_t> design) {
  const std::shared_ptr<IStorage> file = IStorage::openBytes(design);
  if (!file) return {};
  MsDocProperties properties;
  properties.readFromFile(*file);
  return sourceDrawingIn(properties);
}

// Takes the larger of the stored number and the highest level present, leaving out the default
// level. With 70 stored and levels 5 and 64 in the file the result is 70, so the number does not
// fall when a level goes. A stored zero or negative number counts as 0.
std::uint32_t lastLevelOf(DgnFile& design) {
  MsDocProperties properties;
  if (const IStorage* container = containerOf(design)) properties.readFromFile(*container);
  const PropVariant* value = properties.getProperty(kLastLevel);
  const auto* told = value ? std::get_if<std::int32_t>(&value->value) : nullptr;
  std::uint32_t last = told && *told > 0 ? static_cast<std::uint32_t>(*told) : 0;
  for (const LevelDefinition* level : design.GetLevelCacheR().GetLevels())
    if (level->GetLevelId() != kDefaultDgnLevel) last = std::max(last, level->GetLevelId());
  return last;
}

void setLastLevel(std::uint32_t level, MsDocProperties& properties) {
  properties.setProperty(kLastLevel, {PropVariant::Int32, static_cast<std::int32_t>(level)});
}

void MsDatabase::writeThumbnail(const Bytes& bitmap) {
  ClipboardData data;
  append(data.bytes, kBitmapFormat);
  // Too short to hold even a header, so the one-pixel header goes in instead. readThumbnail turns
  // that one down by its width and height, and an empty thumbnail comes back empty.
  if (bitmap.size() < sizeof(BitmapHeader)) {
    append(data.bytes, BitmapHeader());
  } else {
    data.bytes.insert(data.bytes.end(), bitmap.begin(), bitmap.end());
  }
  m_properties->setProperty(kThumbnail, {PropVariant::Clipboard, std::move(data)});
}

Bytes MsDatabase::readThumbnail() const {
  const PropVariant* value = m_properties->getProperty(kThumbnail);
  const auto* data = value ? std::get_if<ClipboardData>(&value->value) : nullptr;
  if (!data || data->bytes.size() < kFormatSize + sizeof(BitmapHeader)) return {};
  std::uint32_t format = 0;
  BitmapHeader header;
  std::memcpy(&format, data->bytes.data(), kFormatSize);
  std::memcpy(&header, data->bytes.data() + kFormatSize, sizeof header);
  // Added up in 64 bits, since four times a large colour count would wrap in 32. With 256 colours
  // and 10000 bytes of pixels this is 4 + 40 + 1024 + 10000 = 11068.
  const std::uint64_t needed = kFormatSize + sizeof header + std::uint64_t{4} * header.colorsUsed + header.imageSize;
  if (format != kBitmapFormat || header.width < 2 || header.height < 2 || needed > data->bytes.size()) return {};
  // The format number is dropped, so the result has the same layout that writeThumbnail takes.
  return {data->bytes.begin() + kFormatSize, data->bytes.end()};
}
