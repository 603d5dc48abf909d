// Solid fills.
#pragma once

#include "core/design/color_table.h"
#include "v7/fills/hatch_base.h"

class MsV7FilledHatch final : public MsV7HatchBase {
 public:
  explicit MsV7FilledHatch(std::uint8_t color = 0) : m_color(color) {}
  std::uint8_t getFillColor() const { return m_color; }
  void setFillColor(std::uint8_t color) { m_color = color; }

  bool isSolidFill() const override { return true; }
  bool isMask() const override { return m_color == kBackgroundColor; }
  [[nodiscard]] Status read(std::uint32_t size, MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t getSizeInWords() const override { return 8; }

 protected:
  bool getHatchNormal(KyGeVector3d& normal) const override;
  [[nodiscard]] Status fillHatch(KyDbHatch& hatch, const KyGePoint3d& reference) const override;
  bool goesBelowOutline() const override;

 private:
  std::uint8_t m_color;
};

// Takes all fills from the element and gives it this one.
void setSolidFill(MsV7GrElement& element, std::uint8_t color);
// The same, and tells when the element is too long to keep it.
void replaceFillsBySolid(MsV7GrElement& element, std::uint8_t color);
