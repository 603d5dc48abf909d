// The settings of a model: its kind, units and origin, and the paper of a sheet.
#pragma once

#include <optional>

#include "platform/dgn/base/record.h"
#include "platform/dgn/file/dgn_file.h"
#include "platform/host/geometry/ge.h"

struct UnitDefinition {  // its size in metres is the denominator divided by the numerator
  std::uint32_t base = 0;
  std::uint32_t system = 0;  // 1 English, 2 metric
  double numerator = 0.0;
  double denominator = 0.0;
  KyString label;
  bool operator==(const UnitDefinition&) const = default;
  DGN_FIELDS(base, system, numerator, denominator, label)
};

struct SheetDef {
  KyString sheetName;
  KyString printerName;
  KyString formName;
  KyGePoint2d origin;
  double rotation = 0.0;
  double width = 0.0;
  double height = 0.0;
  UnitDefinition units;
  std::array<double, 4> margins{};

  // The setter takes the margins 1, 2, 3, 4; the reader answers 4, 1, 2, 3.
  void SetPaperMargins(const std::array<double, 4>& given) { margins = given; }
  std::array<double, 4> GetPaperMargins() const { return {margins[3], margins[0], margins[1], margins[2]}; }
  DGN_FIELDS(sheetName, printerName, formName, origin, rotation, width, height, units, margins)
};

struct ModelInfo {
  DgnModelType type = DgnModelType::Design;
  KyString name;
  KyString description;
  KyString defaultRefLogical;
  bool is3d = false;
  bool hidden = false;
  bool annotationCell = false;
  bool unitLock = false;
  bool gridLock = false;
  bool isoLock = false;
  bool isoGrid = false;
  std::uint32_t isoPlane = 0;
  bool useAnnotationScale = false;
  double lineStyleScale = 1.0;
  bool lineStyleScaleIsAnnotationScale = false;
  double annotationScaleFactor = 1.0;
  KyGePoint3d globalOrigin;
  double uorPerStorage = 10000.0;  // negative: the settings block has it
  UnitDefinition masterUnit{1, 2, 1.0, 1.0, L"m"};
  UnitDefinition subUnit{1, 2, 1000.0, 1.0, L"mm"};
  UnitDefinition storageUnit{1, 2, 1.0, 1.0, L"m"};
  std::optional<SheetDef> sheet;  // none on design models

  bool GetIs3d() const { return is3d; }
  DGN_FIELDS(type, name, description, defaultRefLogical, is3d, hidden, annotationCell, unitLock, gridLock, isoLock,
             isoGrid, isoPlane, useAnnotationScale, lineStyleScale, lineStyleScaleIsAnnotationScale,
             annotationScaleFactor, globalOrigin, uorPerStorage, masterUnit, subUnit, storageUnit, sheet)
};
