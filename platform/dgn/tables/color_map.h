// The colours of a file: a table of 256, and behind it the true colours and those of colour books.
#pragma once

#include "platform/dgn/base/geometry.h"
#include "platform/host/runtime/ky_string.h"

class DgnFile;

struct DgnColorInfo {
  DgnRgb color;
  std::uint32_t index = 0;  // in the table; 0 for a true colour
  bool isTrueColor = false;
  KyString book;  // both may be empty
  KyString name;
  DGN_FIELDS(color, index, isTrueColor, book, name)
};

class DgnColorMap {
 public:
  DgnColorMap();  // the default colours
  static DgnColorMap GetForFile(DgnFile& file);
  static DgnLibraryStatus SetForFile(const DgnColorMap& map, DgnFile& file);
  DgnRgb& GetColor(std::uint8_t index) { return m_colors[index]; }
  const DgnRgb& GetColor(std::uint8_t index) const { return m_colors[index]; }

  // Above 255, and the same for the same input.
  static std::uint32_t CreateElementColor(DgnRgb color, const KyString& book, const KyString& name, DgnFile& file);
  // Fails for a colour above 255 that the file did not make.
  [[nodiscard]] static DgnLibraryStatus ExtractElementColorInfo(DgnColorInfo& info, std::uint32_t elementColor,
                                                                DgnFile& file);
  DGN_FIELDS(m_colors)

 private:
  std::array<DgnRgb, 256> m_colors;
};
