/*
 * Converts lengths and points with the scales of the current translation context, and finds the
 * host unit whose length in metres fits that of a model. A point on its way to the drawing loses
 * the global origin and is then scaled; on the way back it is placed, scaled and then given the
 * origin, because each step works in its own units. Without a context, scaling and placement are
 * left out. What the unit functions decide about LUNITS and metres rests on findUnitByScale and
 * its table, which is built once.
 */
#include "core/values/units.h"

#include <cmath>
#include <vector>

#include "core/session/session.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"

namespace {

// Survey units lie beyond this, so a survey foot can only match the foot: it is 2e-6 off, within a
// tolerance of 1e-5 but not of 1e-9.
constexpr int kLastUnit = 20;

// The offset of a point from the global origin, in drawing units. An import moves the finished entities by the
// placement; an export, which asks about single points, takes it out here.
KyGePoint3d toDwg(const KyGePoint3d& offset) {
  MsTransContext* context = MsTransContext::current();
  if (!context) return offset;
  const MsScales& scales = context->scales();
  KyGePoint3d point{offset.x * scales.toDwg, offset.y * scales.toDwg, offset.z * scales.toDwg};
  // After the scaling, since the placement is in drawing units.
  if (scales.isPlaced && !context->isImport()) point.transformBy(scales.inversePlacement);
  return point;
}

// What the file's points are counted from.
KyGePoint3d fileOrigin(const MsTransContext& context, GlobalOrigin origin) {
  MsDatabaseBase* file = context.dgnDatabase();
  if (origin == GlobalOrigin::LeaveOut || context.noGlobalOrigin || !file) return {};
  MsModelBase* model = file->getActiveModel();
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  return settings ? settings->getGlobalOrigin() : KyGePoint3d();
}

struct HostUnit {
  int code;
  double metres;
};

const std::vector<HostUnit>& hostUnits() {
  static const std::vector<HostUnit> units = [] {
    std::vector<HostUnit> known;
    for (int code = 1; code <= kLastUnit; ++code) {
      // Units that the host cannot convert are left out. The order by code matters to
      // findUnitByScale, which takes the first that fits.
      if (double metres = 0.0; succeeded(kydbGetUnitsConversion(code, insunits::kMetres, metres)))
        known.push_back({code, metres});
    }
    return known;
  }();
  return units;
}

}  // namespace

double convertLengthDgn2Dwg(double length) {
  MsTransContext* context = MsTransContext::current();
  if (!context) return length;
  const MsScales& scales = context->scales();
  // With toDwg 0.001 and placementScale 2, a length of 5000 gives 2.5, and convertLengthDwg2Dgn
  // makes 5000 of it again if toDgn is 1000.
  return length * scales.toDwg / scales.placementScale;
}

double convertLengthDwg2Dgn(double length) {
  MsTransContext* context = MsTransContext::current();
  if (!context) return length;
  const MsScales& scales = context->scales();
  return length * scales.placementScale * scales.toDgn;
}

KyGePoint3d convertPointDgn2Dwg(const KyGePoint3d& point) {
  const KyGePoint3d& origin = moduleState().globalOrigin;
  return toDwg({point.x - origin.x, point.y - origin.y, point.z - origin.z});
}

KyGePoint3d convertPoint2dTo3dDgn2Dwg(const KyGePoint2d& point) {
  const KyGePoint3d& origin = moduleState().globalOrigin;
  // Height 0 is meant from the origin, so origin.z is not taken off.
  return toDwg({point.x - origin.x, point.y - origin.y, 0.0});
}

KyGePoint2d convertPoint2dDgn2Dwg(const KyGePoint2d& point) {
  const KyGePoint3d converted = convertPoint2dTo3dDgn2Dwg(point);
  return {converted.x, converted.y};
}

KyGePoint3d convertPointDwg2Dgn(const KyGePoint3d& point, GlobalOrigin origin) {
  MsTransContext* context = MsTransContext::current();
  if (!context) return point;
  const MsScales& scales = context->scales();
  KyGePoint3d placed = point;
  // The placement comes before the factor and the origin after it, for the one is in drawing units
  // and the other in design units.
  if (scales.isPlaced) placed.transformBy(context->placement());
  const KyGePoint3d from = fileOrigin(*context, origin);
  return {placed.x * scales.toDgn + from.x, placed.y * scales.toDgn + from.y, placed.z * scales.toDgn + from.z};
}

KyGePoint2d convertPoint3dTo2dDwg2Dgn(const KyGePoint3d& point, GlobalOrigin origin) {
  const KyGePoint3d converted = convertPointDwg2Dgn(point, origin);
  return {converted.x, converted.y};
}

KyGePoint2d convertPoint2dDwg2Dgn(const KyGePoint2d& point, GlobalOrigin origin) {
  return convertPoint3dTo2dDwg2Dgn({point.x, point.y, 0.0}, origin);
}

std::int16_t smallUnitOf(const KyDbDatabase& drawing) {
  return drawing.measurement() != 0 ? insunits::kMillimetres : insunits::kInches;
}

bool isMetricInsUnits(int unit) { return (unit >= 4 && unit <= 7) || (unit >= 11 && unit <= 19); }

bool findUnitByScale(double metresPerUnit, int& unit, double tolerance) {
  // Replaces the caller's tolerance, whatever it was. unit changes only on a match, so callers
  // that read it regardless set it first.
  if (isDgnImportUnitConversionOn()) tolerance = 1e-5;
  for (const HostUnit& known : hostUnits()) {
    if (std::abs((metresPerUnit - known.metres) / known.metres) <= tolerance) {
      unit = known.code;
      return true;
    }
  }
  return false;
}

bool findUnitByScaleOrDefault(double metresPerUnit, int lunits, int& unit, double tolerance) {
  if (!findUnitByScale(metresPerUnit, unit, tolerance)) {
    const KyDbDatabase* drawing = currentDwgDatabase();
    unit = drawing ? smallUnitOf(*drawing) : insunits::kInches;
    return false;
  }
  // 0.3048 metres give feet with LUNITS 2 but inches with 4. LUNITS is not asked when nothing
  // matched.
  if (countsInInches(lunits)) unit = insunits::kInches;
  return true;
}

bool countsInUnit(const KyDbDatabase& drawing, double metresPerUnit, double metresPerSeedUnit) {
  int unit = 0;
  // The table ends before the survey foot, so the unit found could never equal it.
  const int ofDrawing = drawing.insunits() == insunits::kSurveyFeet ? insunits::kFeet : drawing.insunits();
  return countsInInches(drawing.lunits()) || std::abs(metresPerUnit - metresPerSeedUnit) <= 1e-9 ||
         (findUnitByScale(metresPerUnit, unit) && unit == ofDrawing);
}

double unitConversionToMeters(double metresPerUnit, int lunits) {
  int unit = 0;
  const bool isKnown = findUnitByScaleOrDefault(metresPerUnit, lunits, unit);
  // A survey foot counts as a foot but keeps its length: two millionths are four feet in a state's grid.
  if (isKnown && !countsInInches(lunits)) return metresPerUnit;
  // Takes the length of the unit chosen above: for 0.3048 with LUNITS 4 that is the inch, not the
  // foot. If the host cannot convert it, the result is 1.0.
  double metres = 1.0;
  return succeeded(kydbGetUnitsConversion(unit, insunits::kMetres, metres)) ? metres : 1.0;
}

Status computeLunitsForModel(const MsModelSettingsBase* settings, int& lunits) {
  const MsModelBase* model = settings ? settings->getDgnModel() : nullptr;
  const MsDatabaseBase* file = model ? model->getDatabase() : nullptr;
  if (!file) return Status::MissingObject;
  lunits = computeLunitsForUnitsCurrent(settings->getMasterUnitRatio(), settings->getSubUnitRatio(),
                                        file->getHeaderOption());
  return Status::Ok;
}

int computeLunitsForUnits(double masterRatio, double subRatio, bool masterUnits, bool decimalFormat) {
  // 0 stays where no unit matches and equals none of the codes asked for. Feet over inches give 3
  // or 4, and so does a master unit of inches when masterUnits is set, whatever the sub unit;
  // metres over millimetres give 2 or 5.
  int master = 0, sub = 0;
  findUnitByScale(masterRatio, master);
  findUnitByScale(subRatio, sub);
  const int feetAndInches = decimalFormat ? 3 : 4, plain = decimalFormat ? 2 : 5;
  const bool inches = sub == insunits::kInches && (master == insunits::kFeet || master == insunits::kInches);
  return inches || (master == insunits::kInches && masterUnits) ? feetAndInches : plain;
}

int computeLunitsForUnitsCurrent(double masterRatio, double subRatio, bool decimalFormat) {
  return computeLunitsForUnits(masterRatio, subRatio, usesMasterUnits(), decimalFormat);
}
