// The value that a dimension shows, against what the drawing counts: dimension styles and single dimensions convert it
// alike. Units are told by their size in metres.
#pragma once

#include "common/dimensions/dimension_formats.h"
#include "core/values/formats.h"
#include "v8/dimstyle/dim_style_record.h"

class KyDbDimSettings;
class KyDbObjectId;
class MsTextStyle;

// How the host shows a value of a design. It writes feet and inches, which a design shows side by side, from inches.
struct DimShownValue {
  DimShownValue(const DimUnitBlock& units, DimValueFormat format, std::uint8_t accuracyCode);
  MsDimAccuracy accuracy;
  double unit;  // that the host counts as 1
};

constexpr bool hasFractions(int format) {
  return format == dimunits::kArchitectural || format == dimunits::kFractional;
}
bool showsFractions(const KyDbDimSettings& settings);  // in one of its values

KyDbObjectId textStyleOf(const KyDbDimSettings& settings);  // the standard one for a dimension without, as for texts

// Whether a text style gives letters of that size. Its own height, if it has one, overrules that of a dimension.
bool hasLettersOf(const MsTextStyle& style, double height, double width);

struct DimExportUnits {
  DimExportUnits(const MsModelSettingsBase& model, int format);  // for a host value of that format
  DimUnit master;
  DimUnit sub;
  bool areOwn = true;  // not the model's
  // On the host's scale factor and tolerances, which count inches for feet and inches whatever the drawing counts.
  double factor = 1.0;
};

// The host's factor counts from the unit that it measures in, which for feet and inches is the inch.
DimUnitBlock secondaryUnitsOf(const KyDbDimSettings& settings, const DimUnitBlock& primary);
DimValueFormat valueFormatOf(int format);  // without labels
std::uint8_t accuracyCodeOf(int format, int places);

// A design holds one character on each side of a value. A code of the host's texts counts as the one that it shows.
// 0 for none, and for one that a design cannot hold.
std::uint16_t firstCharacter(const KyString& text);
bool isOneCharacter(const KyString& text);  // or none: a design can hold all of it
KyString textOf(std::uint16_t character);   // empty for 0
