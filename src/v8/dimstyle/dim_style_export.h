// Fills the record of a dimension style from a host's, group by group.
//
//   dim_style_export.cpp          lines, text and scale, and the order of all
//   dim_style_export_values.cpp   units, what stands around the value, tolerances
//   dim_style_export_arrows.cpp   arrowheads
#pragma once

#include <cmath>

#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/dimstyle/dim_values.h"

class KyDbDimSettings;
class MsModelSettings;

class MsDimStyleExport {
 public:
  MsDimStyleExport(MsDimStyle& style, const KyDbDimSettings& host, MsDatabase& file, const MsModelSettings& model);

  [[nodiscard]] Status readText();
  [[nodiscard]] Status readLines();
  void readScale();
  [[nodiscard]] Status readUnits();
  void readSecondaryUnits();
  void readAffixes();
  void readTolerance();
  [[nodiscard]] Status readTerminators();
  void readNoteDefaults();

 private:
  struct ArrowNames {  // of the cells; empty for the filled arrow
    KyString first;
    KyString second;
    KyString leader;
  };
  bool hasTextHeight() const { return std::abs(m_style.textHeight) >= kTiny; }
  double relative(double length) const { return convertLengthDwg2Dgn(length) / m_style.textHeight; }
  [[nodiscard]] Status readTextStyle(double& height, double& widthFactor);
  void readTextPlace();
  void chooseUnits();
  [[nodiscard]] Status readAngleFormat();
  [[nodiscard]] Status readArrowhead(KyDbObjectId block, KyString& name);
  bool isImportedAs(std::uint8_t terminator, std::uint8_t form, const KyString& name) const;
  bool keepRestoredTerminators(const ArrowNames& names);
  void useBlocksAsCells(const ArrowNames& names);
  void readLeaderArrow(const KyString& name, bool isRestored);
  void refreshTemplates();
  void readExtensionFlags();

  DimStyleRecord& m_style;
  const KyString& m_name;
  DimNoteSettings& m_notes;
  const KyDbDimSettings& m_host;
  MsDatabase& m_file;
  const DimExportUnits m_units;
  const bool m_hasModelScale;
};
