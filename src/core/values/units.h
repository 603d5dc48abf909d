// Lengths and points between design files (resolution units, relative to a global origin) and drawings (drawing
// units), and the host units that stand behind the scale of a model. All of it follows the current translation context.
#pragma once

#include <cstdint>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/status.h"

class KyDbDatabase;
class MsModelSettingsBase;

namespace insunits {  // what a drawing says that it counts in; those of surveys begin at 21
constexpr std::int16_t kInches = 1, kFeet = 2, kMillimetres = 4, kCentimetres = 5, kMetres = 6, kSurveyFeet = 21;
}
constexpr double kMetresPerInch = 0.0254, kMillimetresPerInch = 25.4;

enum class GlobalOrigin : std::uint8_t { LeaveOut, Add };

double convertLengthDgn2Dwg(double length);
double convertLengthDwg2Dgn(double length);

KyGePoint3d convertPointDgn2Dwg(const KyGePoint3d& point);
KyGePoint2d convertPoint2dDgn2Dwg(const KyGePoint2d& point);
KyGePoint3d convertPoint2dTo3dDgn2Dwg(const KyGePoint2d& point);  // from height 0

KyGePoint3d convertPointDwg2Dgn(const KyGePoint3d& point, GlobalOrigin origin);
KyGePoint2d convertPoint3dTo2dDwg2Dgn(const KyGePoint3d& point, GlobalOrigin origin);
KyGePoint2d convertPoint2dDwg2Dgn(const KyGePoint2d& point, GlobalOrigin origin);

// Units are those of insunits.
std::int16_t smallUnitOf(const KyDbDatabase& drawing);  // millimetres or inches, as its MEASUREMENT says
bool isMetricInsUnits(int unit);
// The tolerance is relative; the host variable "DGNIMPORTUNITCONVERSION" widens it to 1e-5.
bool findUnitByScale(double metresPerUnit, int& unit, double tolerance = 1e-9);
// Without a match: false, and millimetres or inches after the drawing's MEASUREMENT. With LUNITS 3 and 4: inches.
bool findUnitByScaleOrDefault(double metresPerUnit, int lunits, int& unit, double tolerance = 1e-9);
double unitConversionToMeters(double metresPerUnit, int lunits);
// Whether an export into a design that counts in this unit gives the drawing its own size. Where the drawing says
// another unit, it may still count as our seeds do.
bool countsInUnit(const KyDbDatabase& drawing, double metresPerUnit, double metresPerSeedUnit);

// LUNITS: 2 decimal, 3 engineering, 4 architectural, 5 fractional.
// A drawing that shows feet and inches: its unit is the inch, whatever the design file counts in.
constexpr bool countsInInches(int lunits) { return lunits == 3 || lunits == 4; }
[[nodiscard]] Status computeLunitsForModel(const MsModelSettingsBase* settings, int& lunits);
int computeLunitsForUnits(double masterRatio, double subRatio, bool masterUnits, bool decimalFormat);
int computeLunitsForUnitsCurrent(double masterRatio, double subRatio, bool decimalFormat);
