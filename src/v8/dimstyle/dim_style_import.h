// Fills a host's dimension style from the record of a design's, group by group. The host's settings take any value, so
// that their setters cannot fail; only an arrowhead that is set by name can.
//
//   dim_style_import.cpp          lines, text and arrowheads, and the order of all
//   dim_style_import_values.cpp   units, what stands around the value, tolerances
#pragma once

#include <cmath>

#include "core/values/units.h"
#include "v8/dimstyle/dim_values.h"
#include "v8/dimstyle/terminator_blocks.h"

class KyDbDimSettings;
class MsDatabase;
class MsModelSettings;
class MsTextStyle;

class MsDimStyleImport {
 public:
  MsDimStyleImport(const DimStyleRecord& style, KyDbDimSettings& host, MsDatabase& file, const MsModelSettings& model)
      : m_style(style), m_host(host), m_file(file), m_model(model) {}

  [[nodiscard]] Status applyDimensionLine() const;
  [[nodiscard]] Status applyExtensionLines() const;
  [[nodiscard]] Status applyText() const;
  void applyScale() const;
  [[nodiscard]] Status applyUnits() const;
  void applyAffixes() const;
  void applyTolerance() const;
  [[nodiscard]] Status applyArrowheads(const MsTerminatorBlocks& blocks) const;

 private:
  double sizeOf(double relative) const { return std::abs(convertLengthDgn2Dwg(relative * m_style.textHeight)); }
  DimZeros zeros() const { return {m_style.showLeadingZero, m_style.showTrailingZeros}; }
  DimZeros secondaryZeros() const { return {m_style.secondaryShowLeadingZero, m_style.secondaryShowTrailingZeros}; }
  bool needsOwnTextStyle(const MsTextStyle* entry) const;
  std::uint32_t defaultFont() const;
  [[nodiscard]] Status applyTextStyle() const;
  DimShownValue primaryValue() const;
  double unitFactor() const;  // from a length of the drawing to the value that the host shows
  void applyNumberFormat(const MsDimAccuracy& accuracy) const;
  void applyFractionFormat() const;
  void applyAngleFormat() const;
  DimArrowhead findArrowhead(std::uint8_t terminator, const MsTerminatorBlocks& blocks) const;
  DimArrowhead findLeaderArrowhead(const MsTerminatorBlocks& blocks) const;

  const DimStyleRecord& m_style;
  KyDbDimSettings& m_host;
  MsDatabase& m_file;
  const MsModelSettings& m_model;
};
