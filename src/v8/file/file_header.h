// The file-wide settings of a V8 file, copied out of the library's settings block when the file is opened and back into
// it when the file is saved. It is never an element of its own.
#pragma once

#include "v8/element/element.h"

class DgnFile;

class MsDgnFileHeader final : public MsElement {
 public:
  MsDgnFileHeader();

  [[nodiscard]] Status readFromFile(DgnFile& file);
  [[nodiscard]] Status writeToFile(DgnFile& file);

  void setActiveModelId(std::uint32_t index) { m_activeModelId = index; }
  std::uint64_t getActiveViewGroupId() const { return m_activeViewGroupId; }  // a DGN id, like the text style's
  void setActiveViewGroupId(std::uint64_t id) { m_activeViewGroupId = id; }
  std::uint32_t getActiveTextStyleId() const { return m_activeTextStyleId; }
  void setActiveTextStyleId(std::uint32_t id) { m_activeTextStyleId = id; }
  std::uint32_t getActiveLevel() const { return m_activeLevel; }
  void setActiveLevel(std::uint32_t levelId) { m_activeLevel = levelId; }
  void setActiveColor(std::uint32_t color) { m_activeColor = color; }
  std::uint32_t getActiveWeight() const { return m_activeWeight; }
  void setActiveWeight(std::uint32_t weight) { m_activeWeight = weight; }
  void setActiveLineStyle(std::uint32_t number) { m_activeLineStyle = number; }

  double getLineStyleScale() const { return m_lineStyleScale; }
  void setLineStyleScale(double scale) { m_lineStyleScale = scale; }
  double getActiveLineStyleScale() const { return m_activeLineStyleScale; }
  void setActiveLineStyleScale(double scale) { m_activeLineStyleScale = scale; }
  bool getActiveLineStyleScaleOn() const { return m_activeLineStyleScaleOn; }
  void setActiveLineStyleScaleOn(bool on) { m_activeLineStyleScaleOn = on; }
  bool getPaperSpaceLineStyleScale() const { return m_paperSpaceLineStyleScale; }
  void setPaperSpaceLineStyleScale(bool on) { m_paperSpaceLineStyleScale = on; }
  void setTcbFlagBit6() { m_tcbFlagBit6 = true; }
  double getUorScale() const { return m_uorScale; }  // UORs per storage unit, for a model that has none

  std::uint16_t getAngleMode() const { return m_angleMode; }
  void setAngleMode(std::uint16_t mode) { m_angleMode = mode; }
  std::uint16_t getAnglePrecision() const { return m_anglePrecision; }
  void setAnglePrecision(std::uint16_t code) { m_anglePrecision = code; }
  bool isDecimalReadout() const { return !m_isFractional; }
  // 0 whole units; 129, 130, 132 ... 160 one to six decimals; 1, 2, 4 ... 32 halves to sixty-fourths.
  std::uint32_t getReadoutPrecision() const;
  void setReadoutPrecision(std::uint32_t code);

 private:
  template <class Io>
  void fields(Io& io);

  std::uint32_t m_activeModelId = 0;
  std::uint64_t m_activeViewGroupId = 0;
  std::uint32_t m_activeTextStyleId = 0;
  std::uint32_t m_activeLevel = 0;
  std::uint32_t m_activeColor = 0;
  std::uint32_t m_activeWeight = 0;
  std::uint32_t m_activeLineStyle = 0;
  double m_lineStyleScale = 0.0;
  double m_activeLineStyleScale = 0.0;
  double m_uorScale = 0.0;
  bool m_activeLineStyleScaleOn = false;
  bool m_paperSpaceLineStyleScale = false;
  bool m_tcbFlagBit6 = false;
  std::uint16_t m_angleMode = 0;
  std::uint16_t m_anglePrecision = 0;
  std::uint8_t m_readout = 0;  // the decimal precision in the low three bits, the fractional one above
  bool m_isFractional = false;
};
