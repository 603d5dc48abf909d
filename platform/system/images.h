// Packed bitmaps (header, colours, pixels in one block) and the sizes of image files. Nothing is decoded.
#pragma once

#include <optional>

#include "platform/system/files.h"

std::optional<std::size_t> bitmapSize(std::span<const std::uint8_t> bitmap);  // none when the bytes are too few
Bytes emptyBitmap();                                                          // 1 x 1 pixel, header only

struct ImageSize {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  bool operator==(const ImageSize&) const = default;
};
std::optional<ImageSize> imageFileSize(const KyString& path);  // PNG, JPEG, BMP, TIFF, GIF
