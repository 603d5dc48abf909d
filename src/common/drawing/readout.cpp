/*
 * Carries units and readout between the settings of a design model and the variables of a drawing.
 * The import functions set one variable after another and return at the first that is refused, so
 * earlier ones stay set. linearReadoutOf goes the other way, and linetypeScaleOfModel gives the
 * scale against which new dashes are fitted.
 */
#include "common/drawing/readout.h"

#include <algorithm>

#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"

namespace {

constexpr int kFinest = 6;
constexpr std::uint32_t kDecimal = 128;

std::int16_t linearPrecision(std::uint32_t code) {
  constexpr std::int16_t kUsual = 4;
  if (code == 0) return 0;
  for (std::int16_t places = 1; places <= kFinest; ++places) {
    // Without the decimal bit 132 leaves 4, which is 1 << 2, so three places. A code that leaves
    // no single matching bit gets the usual four.
    if ((code & ~kDecimal) == 1u << (places - 1)) return places;
  }
  return kUsual;
}

}  // namespace

Status importLinearUnits(const MsModelSettingsBase& settings, DrawingUnit drawingUnit, KyDbDatabase& drawing) {
  int lunits = 2;
  if (Status status = computeLunitsForModel(&settings, lunits); failed(status)) return status;
  if (Status status = drawing.setLunits(static_cast<std::int16_t>(lunits)); failed(status)) return status;
  // Returns before the measurement and the unit scale of the context are touched.
  if (drawingUnit == DrawingUnit::OfDrawing) return drawing.setInsunits(smallUnitOf(drawing));

  const double ratio = usesMasterUnits() ? settings.getMasterUnitRatio() : settings.getSubUnitRatio();
  int unit = 0;
  const bool found = findUnitByScaleOrDefault(ratio, lunits, unit);
  if (Status status = drawing.setInsunits(static_cast<std::int16_t>(unit)); failed(status)) return status;
  // A default unit says nothing about metric or not, so the measurement then stays as it was.
  if (found) {
    if (Status status = drawing.setMeasurement(isMetricInsUnits(unit) ? 1 : 0); failed(status)) return status;
  }
  if (MsTransContext* context = MsTransContext::current()) context->setUnitScale(unitConversionToMeters(ratio, lunits));
  return Status::Ok;
}

Status importReadout(std::uint32_t linearCode, MsDwgAngleFormat angles, KyDbDatabase& drawing) {
  if (Status status = drawing.setLuprec(linearPrecision(linearCode)); failed(status)) return status;
  if (Status status = drawing.setAunits(static_cast<std::int16_t>(angles.aunits)); failed(status)) return status;
  return drawing.setAuprec(static_cast<std::int16_t>(angles.auprec));
}

double linetypeScaleOfModel(const KyDbDatabase& drawing) {
  // An ltscale of 1 at an annotation factor of 0.02 gives 50. Without a usable factor the divisor
  // is 1.
  const KyDbAnnotationScale* scale = drawing.msltscale() ? drawing.annotationScale() : nullptr;
  return drawing.ltscale() / (scale && scale->factor > 0.0 ? scale->factor : 1.0);
}

std::uint32_t linearReadoutOf(const KyDbDatabase& drawing, const MsModelSettingsBase* design) {
  constexpr int kArchitectural = 4, kFractional = 5;
  const int places = std::min<int>(drawing.luprec(), kFinest);
  int lunits = 0;
  const bool countsInInchesToo = succeeded(computeLunitsForModel(design, lunits)) && countsInInches(lunits);
  // Fractional units stay fractions in any design, architectural ones only where the design counts
  // in inches.
  const bool isFraction = drawing.lunits() == kFractional || (drawing.lunits() == kArchitectural && countsInInchesToo);
  // Three places give 4 as a fraction and 4 + 128 = 132 as decimals; no places give 0.
  return places > 0 ? (1u << (places - 1)) + (isFraction ? 0 : kDecimal) : 0;
}
