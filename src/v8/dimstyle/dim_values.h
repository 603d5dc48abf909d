// The value that a dimension shows, against what the drawing counts: dimension styles and single dimensions convert it
// alike. Units are told by their size in metres.
#pragma once

#include "common/dimensions/dimension_formats.h"
#include "core/values/formats.h"
#include "v8/dimstyle/dim_style_record.h"

// A value in feet is written as feet and inches.
MsDimAccuracy accuracyIn(double unit, std::uint8_t code);
// What the host counts as 1 in a value of that unit and format: it writes feet and inches from inches.
double countedUnit(double unit, int format);

struct DimExportUnits {
  DimExportUnits(const MsModelSettingsBase& model, int format);  // for a host value of that format
  DimUnit master;
  DimUnit sub;
  bool areOwn = true;  // not the model's
  // On the host's scale factor and tolerances, which count inches for feet and inches whatever the drawing counts.
  double factor = 1.0;
};

// A design holds one character on each side of a value. A code of the host's texts counts as the one that it shows.
// 0 for none, and for one that a design cannot hold.
std::uint16_t firstCharacter(const KyString& text);
bool isOneCharacter(const KyString& text);  // or none: a design can hold all of it
KyString textOf(std::uint16_t character);   // empty for 0
