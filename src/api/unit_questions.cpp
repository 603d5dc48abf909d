// Exported functions that turn lengths, scales and colours of a design into those of a drawing.
#include "api/database_list.h"
#include "api/dgnio.h"
#include "core/geometry/block_extents.h"
#include "core/session/guarded.h"
#include "core/session/name_maps.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "core/values/placement.h"
#include "core/values/text_helpers.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"

namespace {

// Null without a file, an active model or its settings, so that callers need to test only one
// pointer.
MsModelSettingsBase* activeSettings(MsDatabaseBase* file) {
  MsModelBase* model = file ? file->getActiveModel() : nullptr;
  return model ? model->getSettings() : nullptr;
}

}  // namespace

// Moves the range of the model to its global origin and turns it from the smallest steps of the
// design into the wanted unit.
Status DGNGetItemExtents(DgnItemHandle item, bool masterUnits, KyDbExtents& extents) {
  // The handle has no type, and the cast below can't check it, so this must come first.
  if (!isOpenModel(item)) return Status::InvalidInput;
  auto* model = static_cast<MsModelBase*>(item);
  const MsModelSettingsBase* settings = model->getSettings();
  const MsDatabaseBase* file = model->getDatabase();
  if (!settings || !file) return Status::InvalidInput;

  double masterRatio = settings->getMasterUnitRatio(), subRatio = settings->getSubUnitRatio();
  double unit = masterUnits ? masterRatio : subRatio;
  // Inches win over both ratios, whichever unit the caller asked for.
  if (countsInInches(computeLunitsForUnits(masterRatio, subRatio, masterUnits, file->getHeaderOption()))) {
    unit = kMetresPerInch;
  }
  // A ratio of nearly nothing would blow up the division below. It counts as 1.
  if (std::abs(unit) < kTiny) unit = 1.0;
  // From steps to storage units, to metres, to the wanted unit. With a storage ratio of 1, 1000
  // steps in each and a unit of 0.001, the scale is 1 / 1000 / 0.001 = 1: 5000 steps become 5.
  const double scale = settings->getStorageUnitRatio() / settings->getUorPerStorage() / unit;
  const KyGePoint3d origin = settings->getGlobalOrigin();
  KyGePoint3d low, high;
  settings->getRange(low, high);
  extents.set(KyGePoint3d() + (low - origin) * scale, KyGePoint3d() + (high - origin) * scale);
  return Status::Ok;
}

// False also stands for a missing drawing and for a file that can't be read, not only for one that
// fits as it is.
bool DGNNeedScale(KyDbDatabase* drawing, const KyString& path, bool masterUnits) {
  MsDatabaseList* list = getDatabaseList();
  if (!drawing || !list) return false;
  bool needed = false;
  Status status = guarded([&] {
    MsDatabaseBase* opened = nullptr;
    if (Status status = list->openForReading(path, opened); failed(status)) return status;
    MsDatabaseHolder file;
    file.reset(opened);
    MsModelBase* model = file->getModels().getAt(HiddenModels::Skipped, 0);
    // Only version 7 can need it. For other files, and for those with no model that shows, the
    // answer stays false.
    if (!model || !file->isV7()) return Status::Ok;
    KyDbOpened<KyDbBlockTableRecord> block(drawing->modelSpaceId(), OpenMode::Read);
    KyGeMatrix3d placement = computeV7PlacementTransform(computeBlockExtents(block.get()), masterUnits, drawing, model);
    // Anything but the identity counts, so a mere shift is enough.
    needed = !placement.isEqualTo(KyGeMatrix3d());
    return Status::Ok;
  });
  return succeeded(status) && needed;
}

Status DGNConvertColorDgn2Dwg(std::int64_t color, KyCmColor& out) {
  // Keeps the low 32 bits: -1 arrives as 0xFFFFFFFF.
  return convertColorDgn2Dwg(static_cast<std::uint32_t>(color), out);
}

double DGNConvertLengthDgn2Dwg(double length, bool useActiveFile) {
  if (!useActiveFile) return convertLengthDgn2Dwg(length);
  const MsModelSettingsBase* settings = activeSettings(currentDgnDatabase());
  int lunits = 0;
  if (!settings || failed(computeLunitsForModel(settings, lunits))) return 1.0;
  double ratio = settings->getMasterUnitRatio();
  double divisor = usesMasterUnits() ? ratio : settings->getSubUnitRatio();
  // Takes a length in master units. With a master unit of 0.3048 and a drawing in inches, 2
  // becomes 0.3048 / 0.0254 * 2 = 24. In master units the ratios cancel, and the length stays.
  return ratio / (countsInInches(lunits) ? kMetresPerInch : divisor) * length;
}

bool DGNUnitScaleDgn2Dwg(double& first, double& second) {
  // Set before anything can fail, so a caller that ignores the answer multiplies by 1.
  first = second = 1.0;
  MsTransContext* context = MsTransContext::current();
  const MsModelSettingsBase* settings = activeSettings(currentDgnDatabase());
  if (!context || !settings) return false;
  double masterRatio = settings->getMasterUnitRatio();
  first = masterRatio;
  second = context->uorScale();
  if (isDgnImportUnitConversionOn()) return true;

  // Only the relation of the two is kept from here on. What follows scales both alike and leaves
  // it as it is.
  second /= first;
  first = 1.0;
  double divisor = 1.0;
  auto scaleBoth = [&](double factor) { first *= factor, second *= factor; };
  if (const MsTransSetupBase* setup = currentTransSetup()) {
    divisor = masterRatio;
    if (!setup->isMasterUnitsForCurrentDirection()) {
      divisor = settings->getSubUnitRatio();
      scaleBoth(masterRatio / divisor);
    }
  }
  const KyDbDatabase* drawing = context->dwgDatabase();
  // The divisor cancels what was chosen above. For a master unit of 0.3048, both ways end at a
  // first factor of 0.3048 / 0.0254 = 12.
  if (drawing && countsInInches(drawing->lunits())) scaleBoth(divisor / kMetresPerInch);
  // Within a reference, the scale of the context just around this one comes on top.
  if (const MsTransContext* enclosing = context->previous()) scaleBoth(enclosing->getReferenceScale());
  return true;
}

KyString& DGNGetActiveDGNFile(KyString& path) {
  const MsDatabaseBase* file = currentDgnDatabase();
  path = file ? file->getFileName() : KyString();
  return path;
}

bool DGNDwgIsFromDgnXref(const wchar_t* path) {
  MsTransNameMaps* maps = activeNameMaps();
  if (!path || !maps) return false;
  KyString wanted(path);
  return std::ranges::any_of(maps->getReferenceDrawings(), [&](const KyString& drawing) {
    // Names that differ can still lead to one file, so the second test follows where the plain
    // comparison fails.
    return drawing.equalsNoCase(wanted) || isSameFile(drawing, wanted);
  });
}
