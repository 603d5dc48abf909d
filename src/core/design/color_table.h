// The colour table of a design file: what its 256 colour indexes look like.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <vector>

#include "platform/host/runtime/cm.h"
#include "platform/host/runtime/status.h"

struct MsRgb {
  std::uint8_t red = 0;
  std::uint8_t green = 0;
  std::uint8_t blue = 0;
  bool operator==(const MsRgb&) const = default;
};
using MsRgbTable = std::array<MsRgb, 256>;

struct MsNumberedColor {    // of a drawing
  std::uint8_t number = 0;  // 0: a true colour, or that of the foreground
  MsRgb rgb;
};

MsRgb paletteColor(std::uint8_t number);
// The number that an entry of a colour table has in a drawing, the nearest. The palette has many colours twice, and who
// plots by number needs that of the entry.
std::uint8_t findPaletteNumber(MsRgb color, std::uint8_t entry);

// This entry is the background's: an area in it hides what lies below, and nothing else that an export writes has it.
inline constexpr std::uint8_t kBackgroundColor = 255;

class MsColorTableBase {
 public:
  virtual ~MsColorTableBase() = default;
  virtual void reset() = 0;
  virtual const MsRgbTable& getColors() const = 0;
  virtual bool isLoaded() const = 0;  // read from a file
  virtual std::unique_ptr<MsColorTableBase> clone() const = 0;

  MsRgb getColor(std::uint32_t index) const { return getColors()[index & 0xFF]; }
  // The entry of that number where it is exactly this colour, else the nearest, and the lowest of equally near ones.
  std::uint8_t findColor(MsRgb color, std::uint8_t number = 0) const;
};

// A table that stands for no element of a file.
class MsColorTable : public MsColorTableBase {
 public:
  enum class Palette : std::uint8_t { DgnDefault, Dwg };
  explicit MsColorTable(Palette palette = Palette::DgnDefault);
  explicit MsColorTable(const MsRgbTable& colors) : m_colors(colors) {}

  void fillDgnDefault();      // what a file without a table of its own uses
  void fillFromDwgPalette();  // the drawing's palette, with white at 0 and black at 255
  void setColors(const MsRgbTable& colors) { m_colors = colors; }
  // Those that it lacks take the places of colours that are not among them: numbers their own where they can, true
  // colours that of the nearest, as other designs may show them in their own colours. True colours leave mapped numbers
  // alone, and those with which people draw most, and get no place where no other is free. The foreground's white, and
  // all of them where there are 100, become the nearest of the palette.
  void makeRoomFor(const std::vector<MsNumberedColor>& colors, const std::bitset<256>& mapped = {});

  void reset() override { fillFromDwgPalette(); }
  const MsRgbTable& getColors() const override { return m_colors; }
  bool isLoaded() const override { return m_loaded; }
  std::unique_ptr<MsColorTableBase> clone() const override { return std::make_unique<MsColorTable>(*this); }

 protected:
  MsRgbTable m_colors;
  std::bitset<256> m_kept;  // that never change
  bool m_loaded = false;
};

// Translates colours beyond the table: element colours above 255, which V8 files keep in colour books.
class MsColorBookCacheBase {
 public:
  virtual ~MsColorBookCacheBase() = default;
  virtual void toElementColor(const KyCmColor& color, std::uint32_t& elementColor) = 0;
  virtual void toElementColorRgb(MsRgb color, std::uint32_t& elementColor) = 0;
  [[nodiscard]] virtual Status toDwgColor(std::uint32_t elementColor, KyCmColor& color) = 0;
};
