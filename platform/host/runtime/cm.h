// Colours, transparency and the palette.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/host/runtime/ky_string.h"
#include "platform/host/runtime/status.h"

enum class ColorMethod : std::uint8_t {
  ByLayer = 192,
  ByBlock = 193,
  TrueColor = 194,
  Index = 195,
  Foreground = 197,
  None = 200
};

class KyCmEntityColor {  // packed: blue byte 0, green byte 1, red byte 2, method byte 3
 public:
  KyCmEntityColor() = default;
  explicit KyCmEntityColor(std::uint32_t packed) : m_packed(packed) {}
  std::uint32_t packed() const { return m_packed; }
  ColorMethod colorMethod() const { return static_cast<ColorMethod>(m_packed >> 24); }
  static std::uint8_t lookUpACI(std::uint8_t red, std::uint8_t green, std::uint8_t blue);  // nearest of 1 to 255
  static std::uint32_t lookUpRGB(std::uint8_t index);                                      // blue in the low byte

 private:
  std::uint32_t m_packed = 0xC0000000u;
};

std::uint32_t kydbiGetRGB(std::uint8_t index);  // the same palette the other way round: red in the low byte

class KyCmColor {  // by layer until set
 public:
  KyCmColor() = default;
  static KyCmColor fromIndex(std::uint16_t index) {
    KyCmColor c;
    (void)c.setColorIndex(index);
    return c;
  }
  static KyCmColor fromRgb(std::uint8_t red, std::uint8_t green, std::uint8_t blue);

  ColorMethod colorMethod() const { return static_cast<ColorMethod>(m_packed >> 24); }
  [[nodiscard]] Status setColorMethod(ColorMethod method);
  std::uint8_t red() const { return static_cast<std::uint8_t>(m_packed >> 16); }
  std::uint8_t green() const { return static_cast<std::uint8_t>(m_packed >> 8); }
  std::uint8_t blue() const { return static_cast<std::uint8_t>(m_packed); }
  [[nodiscard]] Status setRed(std::uint8_t value) { return setByte(16, value); }  // only of a true colour
  [[nodiscard]] Status setGreen(std::uint8_t value) { return setByte(8, value); }
  [[nodiscard]] Status setBlue(std::uint8_t value) { return setByte(0, value); }
  std::uint16_t colorIndex() const;  // 0 by block, 256 by layer, of a true colour the nearest index
  [[nodiscard]] Status setColorIndex(std::uint16_t index);
  std::uint32_t color() const { return m_packed; }  // packed as KyCmEntityColor
  void setPacked(std::uint32_t packed);             // index 0 and 256 become by block and by layer
  bool isByLayer() const { return colorMethod() == ColorMethod::ByLayer; }
  bool isByBlock() const { return colorMethod() == ColorMethod::ByBlock; }

  Status setNames(const KyString& colorName, const KyString* bookName);  // the red, green and blue stay
  const KyString* colorName() const { return m_names ? &m_names->color : nullptr; }
  const KyString* bookName() const { return m_names && m_names->hasBook ? &m_names->book : nullptr; }

  friend bool operator==(const KyCmColor& a, const KyCmColor& b);  // method, value and names

 private:
  struct Names {
    KyString color;
    KyString book;
    bool hasBook = false;
    bool operator==(const Names&) const = default;
  };
  [[nodiscard]] Status setByte(int shift, std::uint8_t value);
  std::uint32_t m_packed = 0xC0000000u;
  std::shared_ptr<const Names> m_names;  // most colours have none
};

Status kycmGetColorFromRGBName(const KyString& text, KyCmColor& color);  // "%d,%d,%d"
Status kycmGetColorFromACIName(const KyString& text, KyCmColor& color);  // "%d", "BYLAYER", "BYBLOCK"
Status kycmGetColorFromColorBookName(const KyString& book, const KyString& name, KyCmColor& color);
void addColorBookEntry(const KyString& book, const KyString& name, std::uint8_t red, std::uint8_t green,
                       std::uint8_t blue);

enum class TransparencyMethod : std::uint8_t { ByLayer = 0, ByBlock = 1, ByAlpha = 2 };

class KyCmTransparency {
 public:
  KyCmTransparency() = default;
  explicit KyCmTransparency(std::uint8_t alpha) : m_method(TransparencyMethod::ByAlpha), m_alpha(alpha) {}
  TransparencyMethod method() const { return m_method; }
  void setMethod(TransparencyMethod method) { m_method = method; }
  std::uint8_t alpha() const { return m_alpha; }  // 255 is opaque
  void setAlpha(std::uint8_t alpha) {
    m_method = TransparencyMethod::ByAlpha;
    m_alpha = alpha;
  }
  bool operator==(const KyCmTransparency&) const = default;

 private:
  TransparencyMethod m_method = TransparencyMethod::ByLayer;
  std::uint8_t m_alpha = 255;
};
