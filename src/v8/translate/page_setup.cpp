// The paper of a sheet model becomes the plot settings of its layout. These count in millimetres, but for the scale,
// which counts in the paper units.

#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/services.h"
#include "v8/file/model_settings.h"
#include "v8/translate/import_space.h"

namespace {

constexpr int kPlotExtents = 1, kPlotLayout = 5;

// The angle is first brought into one positive turn, as std::fmod keeps the sign: -π/2 becomes
// 3π/2 and gives 3. The range test is negated so that a NaN, which fails both comparisons, gives
// 0.
int quarterTurnsOf(double rotation) {
  double angle = std::fmod(rotation, 2 * kPi);
  if (angle < 0) angle += 2 * kPi;
  if (!(angle >= kPi / 4 && angle <= 3 * kPi / 2)) return 0;
  return angle < 3 * kPi / 4 ? 1 : angle < 5 * kPi / 4 ? 2 : 3;
}

// The size is that of the sheet in the model: its paper times its scale.
KyGePoint2d plotOriginOf(int quarterTurns, const KyGePoint2d& origin, double width, double height) {
  // For a sheet of 420 by 297 with its origin at (10, 20), no turn gives (-10, -20), one gives
  // (-20, 287), two give (410, 277) and three give (400, -10).
  switch (quarterTurns) {
    case 1:
      return {-origin.y, height - origin.x};
    case 2:
      return {width - origin.x, height - origin.y};
    case 3:
      return {width - origin.y, -origin.x};
    default:
      return {-origin.x, -origin.y};
  }
}

MsPaperUnits paperUnitsOf(const KyDbDatabase& drawing) {
  MsModelBase* model = currentDgnModel();
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  // Stays at 1.0 when there is no current model or it has no settings, so the overload still gets
  // a usable factor.
  double metres = 1.0;
  if (settings) metres = usesMasterUnits() ? settings->getMasterUnitRatio() : settings->getSubUnitRatio();
  return paperUnitsOf(drawing, metres);
}

// The paper is the sheet plus its margins: the second and fourth widen it, the first and third
// heighten it. The host takes them as second, first, fourth, third, so keep both orders in step.
Status setPaper(KyDbLayout& layout, const MsSheet& sheet, const MsPaperUnits& units) {
  const auto paper = [&units](double length) { return convertLengthDgn2Dwg(length) * units.drawing; };
  const auto& [first, second, third, fourth] = sheet.margins;
  const Status status =
      kydbSetPaperSize(&layout, paper(sheet.width + second + fourth), paper(sheet.height + first + third));
  return failed(status) ? status
                        : kydbSetPaperMargins(&layout, paper(second), paper(first), paper(fourth), paper(third));
}

Status setScaleAndOrigin(KyDbPlotSettingsValidator& validator, KyDbLayout& layout, const MsSheet& sheet, double scale,
                         const MsPaperUnits& units) {
  const double drawingUnits = scale * units.paper / units.drawing;
  if (Status status = validator.setCustomPrintScale(&layout, 1.0, drawingUnits); failed(status)) return status;
  const KyGePoint2d origin =
      plotOriginOf(quarterTurnsOf(sheet.rotation), sheet.origin, sheet.width * scale, sheet.height * scale);
  // The origin was worked out at model size, so dividing by the scale brings it back to paper:
  // 21000 at a scale of 50 is 420. The scale must not be zero, which the caller's test ensures.
  const auto paper = [&](double length) { return convertLengthDgn2Dwg(length) * units.drawing / scale; };
  return validator.setPlotOrigin(&layout, paper(origin.x), paper(origin.y));
}

}  // namespace

Status importPageSetup(KyDbLayout& layout, const MsModelSettings& settings) {
  const MsSheet& sheet = settings.getSheet();
  const MsPaperUnits units = paperUnitsOf(*layout.database());
  layout.setPaperUnits(layout.database()->measurement() == 0 ? PaperUnits::Inches : PaperUnits::Millimetres);
  const KyDbHostApplicationServices* host = kydbHostApplicationServices();
  KyDbPlotSettingsValidator* validator = host ? host->plotSettingsService() : nullptr;
  // Without the validator only the size and margins are set; rotation, scale, origin and plot type
  // stay as they are.
  if (!validator) return setPaper(layout, sheet, units);

  if (Status status = validator->refreshLists(&layout); failed(status)) return status;
  if (Status status = validator->setPlotRotation(&layout, quarterTurnsOf(sheet.rotation)); failed(status))
    return status;
  if (Status status = setPaper(layout, sheet, units); failed(status)) return status;
  // A scale of zero or less skips this step, which would divide by it, but the plot type is still
  // set.
  if (const double scale = settings.getAnnotationScale(); scale > kTiny) {
    if (Status status = setScaleAndOrigin(*validator, layout, sheet, scale, units); failed(status)) return status;
  }
  return validator->setPlotType(&layout, unitsystem::isKnown(sheet.unitCode) ? kPlotLayout : kPlotExtents);
}
