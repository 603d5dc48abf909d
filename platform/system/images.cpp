/*
 * Finds the width and height of image files from their headers, and the length of packed bitmaps.
 * imageFileSize opens the file, and sizeIn compares its start with the known marks; the first that
 * fits chooses the function that reads the size. These functions go through ImageHeader, which
 * keeps one block of the file and gives 0 behind its end, so that offsets found in the file need
 * no range check.
 */
#include "platform/system/images.h"

#include <array>
#include <cstring>

namespace {

constexpr std::size_t kBitmapHeader = 40;

// Reads numbers anywhere in a file that may be large: only the blocks that hold them are read.
class ImageHeader {
 public:
  explicit ImageHeader(RawFile& file) : m_file(file), m_size(file.length()) {}
  std::uint64_t size() const { return m_size; }
  bool startsWith(std::string_view mark) {
    for (std::size_t i = 0; i < mark.size(); ++i)
      if (byte(i) != static_cast<std::uint8_t>(mark[i])) return false;
    return true;
  }
  // 0 behind the end.
  std::uint32_t little(std::uint64_t at, std::size_t bytes) {
    std::uint32_t value = 0;
    // From the last byte down: 34 12 gives 0x1234.
    for (std::size_t i = bytes; i-- > 0;) value = value << 8 | byte(at + i);
    return value;
  }
  std::uint32_t big(std::uint64_t at, std::size_t bytes) {
    std::uint32_t value = 0;
    for (std::size_t i = 0; i < bytes; ++i) value = value << 8 | byte(at + i);
    return value;
  }

 private:
  // No offset leads to this block number, so the first byte asked for loads its block.
  static constexpr std::uint64_t kNone = ~std::uint64_t{0};
  std::uint32_t byte(std::uint64_t at) {
    if (at >= m_size) return 0;
    // Offset 5000 lies in block 1, at 904.
    if (at / m_block.size() != m_index) {
      m_index = at / m_block.size();
      // The last block of a file may be short; zeros keep bytes of the previous block out of its
      // rest.
      m_block.fill(0);
      m_file.seek(m_index * m_block.size());
      m_file.readSome(m_block);
    }
    return m_block[at % m_block.size()];
  }

  RawFile& m_file;
  std::uint64_t m_size;
  std::uint64_t m_index = kNone;
  std::array<std::uint8_t, 4096> m_block{};
};

ImageSize pngSize(ImageHeader& file) { return {file.big(16, 4), file.big(20, 4)}; }
ImageSize gifSize(ImageHeader& file) { return {file.little(6, 2), file.little(8, 2)}; }

ImageSize bmpSize(ImageHeader& file) {
  bool isOld = file.little(14, 4) == 12;
  if (isOld) return {file.little(18, 2), file.little(20, 2)};
  // 0xFFFFFF9C is -100 and gives 100. The sign is taken off in unsigned numbers, where even the
  // lowest value does not overflow.
  auto height = static_cast<std::int32_t>(file.little(22, 4));  // negative: rows from the top
  return {file.little(18, 4),
          height < 0 ? 0u - static_cast<std::uint32_t>(height) : static_cast<std::uint32_t>(height)};
}

// Segments of a mark and a length, until the one that opens the picture.
ImageSize jpegSize(ImageHeader& file) {
  std::uint64_t at = 2;
  while (at + 4 <= file.size()) {
    std::uint32_t mark = file.big(at, 2);
    if (mark == 0xFFFF) {  // filling
      // One byte only, since the last FF of the filling begins the next mark.
      ++at;
      continue;
    }
    // C4, C8 and CC lie in the range of the frame headers but are none.
    bool opensPicture = mark >= 0xFFC0 && mark <= 0xFFCF && mark != 0xFFC4 && mark != 0xFFC8 && mark != 0xFFCC;
    // Behind the mark and the length stands one byte of precision, then the height before the
    // width.
    if (opensPicture) return {file.big(at + 7, 2), file.big(at + 5, 2)};
    if (mark < 0xFFC0) break;
    // The length counts its own two bytes but not the mark: a segment at 2 with length 16 leads to
    // 20.
    at += 2 + std::max(file.big(at + 2, 2), 2u);
  }
  return {};
}

ImageSize tiffSize(ImageHeader& file) {
  bool isBig = file.startsWith("MM");
  auto number = [&](std::uint64_t at, std::size_t bytes) {
    return isBig ? file.big(at, bytes) : file.little(at, bytes);
  };
  constexpr std::uint32_t kWidth = 256;
  constexpr std::uint32_t kHeight = 257;
  constexpr std::uint32_t kShort = 3;
  ImageSize size;
  std::uint64_t directory = number(4, 4);
  for (std::size_t i = 0, count = number(directory, 2); i < count; ++i) {
    std::uint64_t entry = directory + 2 + 12 * i;
    std::uint32_t tag = number(entry, 2);
    // A short value fills the first two bytes of its field. Read as four in a big-endian file, 640
    // would become 640 * 65536.
    std::uint32_t value = number(entry + 8, number(entry + 2, 2) == kShort ? 2 : 4);
    if (tag == kWidth) size.width = value;
    if (tag == kHeight) size.height = value;
  }
  return size;
}

std::optional<ImageSize> sizeIn(RawFile& raw) {
  ImageHeader file(raw);
  // The TIFF marks state their length because a zero byte within a mark would otherwise end it.
  const struct {
    std::string_view mark;
    ImageSize (*size)(ImageHeader&);
  } forms[] = {{"\x89PNG\r\n\x1A\n", pngSize},
               {"GIF8", gifSize},
               {"BM", bmpSize},
               {"\xFF\xD8\xFF", jpegSize},
               {std::string_view("II*\0", 4), tiffSize},
               {std::string_view("MM\0*", 4), tiffSize}};
  for (const auto& form : forms) {
    if (!file.startsWith(form.mark)) continue;
    ImageSize size = form.size(file);
    return size.width > 0 && size.height > 0 ? std::optional(size) : std::nullopt;
  }
  return std::nullopt;
}

}  // namespace

std::optional<std::size_t> bitmapSize(std::span<const std::uint8_t> bitmap) {
  if (bitmap.size() < kBitmapHeader) return std::nullopt;
  auto number = [&](std::size_t at) {
    std::uint32_t value;
    std::memcpy(&value, bitmap.data() + at, sizeof value);
    return value;
  };
  // Added up in 64 bits, so that huge fields cannot wrap to a small size. Two colours and 8 bytes
  // of pixels give 40 + 8 + 8 = 56.
  std::uint64_t size = kBitmapHeader + std::uint64_t{4} * number(32) + number(20);  // colours used, size of the pixels
  return number(0) == kBitmapHeader && size <= bitmap.size() ? std::optional<std::size_t>(size) : std::nullopt;
}

Bytes emptyBitmap() {
  Bytes bitmap(kBitmapHeader);
  bitmap[0] = kBitmapHeader;
  bitmap[4] = 1;    // width
  bitmap[8] = 1;    // height
  bitmap[12] = 1;   // planes
  bitmap[14] = 32;  // bits a pixel
  return bitmap;
}

std::optional<ImageSize> imageFileSize(const KyString& path) {
  try {
    RawFile file;
    return file.open(path, RawFile::Mode::Read) ? sizeIn(file) : std::nullopt;
  } catch (const FileError&) {  // a share that is gone, a bad sector
    return std::nullopt;
  }
}
