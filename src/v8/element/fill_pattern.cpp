// The pattern of an area fill as one of the host: spaced lines, a repeated cell, or a name with hatch lines.
#include <algorithm>

#include "common/fills/hatch_setup.h"
#include "common/fills/pattern_lattice.h"
#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "v8/cells/shared_cell_def.h"
#include "v8/element/area_fill.h"
#include "v8/element/graphic_element.h"
#include "v8/file/database.h"
#include "v8/file/dictionary.h"

namespace {

// The sign is dropped and a scale near zero counts as 1, so convertHatchLine can divide by the
// result.
double scaleOf(const MsAreaFill& fill) { return std::abs(fill.scale) < kTiny ? 1.0 : std::abs(fill.scale); }

// A hatch line is as it is drawn; the host's is without the angle, the scale and the origin of its hatch.
MsHatchPatternLine convertHatchLine(const MsHatchPatternLine& line, const MsAreaFill& fill, const KyGePoint2d& origin) {
  // Base and offset go through the same turn and scaling but with different angles: the base by
  // that of the fill, the offset by that of the line itself.
  const double scale = scaleOf(fill);
  const auto turnedBack = [scale](double x, double y, double angle) {
    return KyGeVector2d(x * std::cos(angle) + y * std::sin(angle), y * std::cos(angle) - x * std::sin(angle)) / scale;
  };
  // The base is taken from the hatch origin before it is turned. With angle1 at 90 degrees, scale
  // 2 and a converted base 4 above the origin, (0, 4) turns back to (4, 0) and becomes (2, 0).
  const KyGeVector2d base =
      turnedBack(convertLengthDgn2Dwg(line.baseX) - origin.x, convertLengthDgn2Dwg(line.baseY) - origin.y, fill.angle1);
  const KyGeVector2d offset =
      turnedBack(convertLengthDgn2Dwg(line.offsetX), convertLengthDgn2Dwg(line.offsetY), line.angle);
  // A line at 30 degrees in a fill at 45 gives -15, which is stored as 345.
  const double degrees = (line.angle - fill.angle1) * 180.0 / kPi;
  MsHatchPatternLine host{degrees < 0.0 ? degrees + 360.0 : degrees, base.x, base.y, offset.x, offset.y, {}};
  for (double dash : line.dashes) host.dashes.push_back(convertLengthDgn2Dwg(dash) / scale);
  return host;
}

// The name alone is not enough: the lines must agree in number and order too, or a file's own
// pattern would be replaced by a different one of the same name. The lines must already be in the
// host's form.
bool isPredefined(const MsHatchPattern& pattern) {
  MsTransContext* root = MsTransContext::root();
  if (!root || pattern.name == L"SOLID") return false;
  MsHatchPatterns& known = root->getHatchPatterns();
  loadPatFile(known);
  const auto found = std::ranges::find(known, pattern.name, &MsHatchPattern::name);
  return found != known.end() && std::ranges::equal(found->lines, pattern.lines, isSamePatternLine);
}

// The hatch needs its origin before this call, because each line is converted relative to
// originPoint().
Status setNamedPattern(KyDbHatch& hatch, const MsAreaFill& fill) {
  if (fill.hatchLines.empty()) return Status::NothingMade;
  MsHatchPattern pattern{fill.patternName, {}};
  for (const MsHatchPatternLine& line : fill.hatchLines) {
    pattern.lines.push_back(convertHatchLine(line, fill, hatch.originPoint()));
  }
  // When the host refuses the predefined name, the same lines go on as a custom pattern.
  if (isPredefined(pattern) && succeeded(hatch.setPattern(HatchPatternType::PreDefined, pattern.name)))
    return Status::Ok;

  // An empty name yields the bare prefix. It is cut from a name that already has it, so that
  // customPatternName below does not put it there twice.
  const KyString prefix = customPatternName({});
  const bool hasPrefix = pattern.name.length() > prefix.length() && pattern.name.left(prefix.length()) == prefix;
  const KyString name = hasPrefix ? pattern.name.mid(prefix.length()) : pattern.name;
  pattern.name = customPatternName(name.isEmpty() ? L"ANONYMOUS" : name);
  return setCustomPatternOrSolid(hatch, pattern);
}

Status patternFromCell(KyDbHatch& hatch, const MsAreaFill& fill, MsHatchPattern& pattern) {
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  const MsSharedCellDef* cell =
      file->getDictionary().findSharedCellDefById(file->findDependencyTarget(fill.cellElementId));
  if (!cell) return Status::NothingMade;
  // The hatch gets one colour, that of the first child; the colours of the other children are not
  // looked at.
  if (const MsGrElement* first = MsGrElement::cast(cell->getChild(0))) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(first->getColor(), color); failed(status)) return status;
    if (Status status = hatch.setColor(color); failed(status)) return status;
  }
  pattern.name = customPatternName(cell->getName());
  std::vector<KyGeLineSeg2d> pieces;
  for (std::size_t i = 0; i < cell->getChildCount(); ++i) {
    cell->getChild(i)->strokeToSegments(pieces, KyGeVector3d::kUnitZ, 0.0);  // it is flat, however the hatch lies
  }
  if (pieces.empty()) return Status::NothingMade;
  // The cell's stored range is used as it is, so it has to be worked out before this.
  const KyGePoint3d low = cell->range().lowPoint(), high = cell->range().highPoint();
  return addCellPatternLines({low, high, low, high, fill.spacing1, fill.spacing2, scaleOf(fill)}, pieces, pattern);
}

}  // namespace

// The angle is set for each kind of fill, the scale just for cells and hatch definitions. A cell
// goes before a hatch definition when the fill has both.
Status setHatchPattern(KyDbHatch& hatch, const MsAreaFill& fill) {
  if (Status status = hatch.setPatternAngle(fill.angle1); failed(status)) return status;
  if (!fill.hasHatchDefinition && !fill.isCellPattern) {
    if (!fill.hasPatternFlag(MsAreaFill::kSpacing1)) return Status::NothingMade;
    const MsSpacedLines second{fill.spacing2, fill.angle2};
    return setSpacedLinePattern(hatch, {fill.spacing1, fill.angle1},
                                fill.hasSecondDirection ? std::optional(second) : std::nullopt);
  }
  if (Status status = hatch.setPatternScale(scaleOf(fill)); failed(status)) return status;
  if (!fill.isCellPattern) return setNamedPattern(hatch, fill);
  MsHatchPattern pattern;
  if (Status status = patternFromCell(hatch, fill, pattern); failed(status)) return status;
  return setCustomPatternOrSolid(hatch, pattern);
}
