/*
 * Gives a hatch its pattern and ties it to its boundary objects. One set of spaced lines, or two
 * that cross squarely, fit the host's user-defined pattern; other pairs are written as a custom
 * pattern. Where a custom pattern cannot be written or set, the hatch becomes solid and the loss
 * is recorded.
 */
#include "common/fills/hatch_setup.h"

#include <cwchar>

#include "core/session/losses.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "platform/system/paths.h"

namespace {

// The same lines once more, at a right angle.
bool isCrossed(const MsSpacedLines& first, const MsSpacedLines& second) {
  if (std::abs(first.spacing - second.spacing) >= kTiny) return false;
  // Any odd number of quarter turns will do: 270 degrees apart gives 3 and counts as crossed, 180
  // degrees gives 2 and does not.
  const double quarters = std::abs(first.angle - second.angle) / (kPi / 2);
  const double whole = std::round(quarters);
  return std::abs(quarters - whole) < kTiny && std::fmod(whole, 2.0) == 1.0;
}

// The angle of the hatch turns both lines.
Status setTwoLinePattern(KyDbHatch& hatch, const MsSpacedLines& first, const MsSpacedLines& second) {
  // The offsets below are already in drawing units, and another scale would stretch them.
  if (Status status = hatch.setPatternScale(1.0); failed(status)) return status;
  MsHatchPattern pattern{.name = customPatternName(L"USER"), .lines = std::vector<MsHatchPatternLine>(2)};
  pattern.lines[0].offsetY = convertLengthDgn2Dwg(first.spacing);
  pattern.lines[1].offsetY = convertLengthDgn2Dwg(second.spacing);
  // Only the difference is stored, in degrees: lines at 30 and 75 degrees give 45 here, and the 30
  // have to come from the angle of the hatch.
  pattern.lines[1].angle = (second.angle - first.angle) * 180.0 / kPi;
  return setCustomPatternOrSolid(hatch, pattern);
}

}  // namespace

Status setSpacedLinePattern(KyDbHatch& hatch, const MsSpacedLines& first, const std::optional<MsSpacedLines>& second) {
  const double spacing = std::abs(convertLengthDgn2Dwg(first.spacing));
  // A spacing of practically zero is replaced by 1.
  if (Status status = hatch.setPatternSpace(spacing < kTiny ? 1.0 : spacing); failed(status)) return status;
  if (second && !isCrossed(first, *second)) return setTwoLinePattern(hatch, first, *second);
  if (Status status = hatch.setPatternDouble(second.has_value()); failed(status)) return status;
  return hatch.setPattern(HatchPatternType::UserDefined, L"USER");
}

// What neither a file nor a symbol may be called. In the pattern file a comma or a blank would end the name.
KyString customPatternName(const KyString& name) {
  KyString legal = safeFileName(name);
  for (std::size_t i = 0; i < legal.length(); ++i) {
    if (std::wcschr(L" ,;=`", legal[i])) legal[i] = L'_';
  }
  return L"DGN_" + legal;
}

Status setSolidPattern(KyDbHatch& hatch) { return hatch.setPattern(HatchPatternType::PreDefined, L"SOLID"); }

Status setCustomPatternOrSolid(KyDbHatch& hatch, MsHatchPattern& pattern) {
  // The file has to be written first, since the host looks a custom pattern up there by its name.
  // Ok may also mean that the hatch is now solid; only the recorded loss tells.
  const bool isSet =
      succeeded(writePatFile(pattern)) && succeeded(hatch.setPattern(HatchPatternType::Custom, pattern.name));
  if (isSet) return Status::Ok;
  recordLoss(MsLoss::PatternAsSolid, pattern.name);
  return setSolidPattern(hatch);
}

void followBoundaryObjects(const KyDbHatch& hatch) {
  KyDbObjectIdArray sources;
  if (failed(hatch.getAssocObjIds(sources))) return;
  for (KyDbObjectId id : sources) {
    // Adding a reactor changes the source, hence the opening for writing. The hatch must already
    // have its object id, as that is what the source keeps. Sources that cannot be opened are
    // passed over.
    KyDbOpened<KyDbObject> source(id, OpenMode::Write);
    if (source) (void)source->addReactorId(hatch.objectId());  // without it the hatch only stays as it is
  }
}

bool hasOpenLoop(const KyDbHatch& hatch) {
  for (int i = 0; i < hatch.numLoops(); ++i) {
    if (hatch.loopTypeAt(i) & hatchloop::kNotClosed) return true;
  }
  return false;
}
