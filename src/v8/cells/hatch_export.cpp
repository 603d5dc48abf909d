// Hatches as associative regions: the fill, the closed loops as complex shapes, and the edges of the open ones.

#include "common/fills/hatch_islands.h"
#include "common/fills/hatch_setup.h"
#include "core/geometry/geometry.h"
#include "core/values/colors.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "v8/cells/cell.h"
#include "v8/element/area_fill.h"
#include "v8/geometry/hatch_components.h"

namespace {

constexpr std::uint32_t kFromDrawing = 0x100000;  // a pattern flag without a value

bool isSame(const KyGePoint2d& a, const KyGePoint2d& b) {
  return std::abs(a.x - b.x) < kTiny && std::abs(a.y - b.y) < kTiny;
}

// Behind the first one, those that stand twice are left out.
Status readSeedPoints(const KyDbHatch& hatch, const std::vector<KyGePoint2d>& seeds, MsAreaFill& fill) {
  if (seeds.empty()) return Status::Ok;
  std::vector<KyGePoint2d> kept;
  for (const KyGePoint2d& seed : seeds) {
    const auto isHere = [&](const KyGePoint2d& other) { return isSame(seed, other); };
    // The count includes the seed itself, so 1 means that it stands alone. Of A, B, B, C, A the
    // first A stays as the list is still empty, both B and the last A count 2 and go, and C stays:
    // A, C.
    if (kept.empty() || std::ranges::count_if(seeds, isHere) == 1) kept.push_back(seed);
  }
  std::vector<KyGePoint3d> inWorld;
  // Seeds are points in the plane of the hatch; normal and elevation lift them into the world
  // before they become design points.
  if (Status status = ecsToWcsPoints(kept, inWorld, hatch.normal(), hatch.elevation()); failed(status)) return status;
  for (const KyGePoint3d& seed : inWorld) fill.seedPoints.push_back(convertPointDwg2Dgn(seed, GlobalOrigin::Add));
  return Status::Ok;
}

Status readHatchGradient(const KyDbHatch& hatch, MsGradient& gradient) {
  std::vector<KyCmColor> colors;
  std::vector<float> values;
  if (Status status = hatch.getGradientColors(colors, values); failed(status)) return status;
  gradient.angle = hatch.gradientAngle();
  gradient.tint = hatch.getShadeTintValue();
  gradient.shift = hatch.gradientShift();
  // A single key says that the other colour is a tint of this one.
  const std::size_t count =
      std::min({colors.size(), values.size(), std::size_t{hatch.gradientOneColorMode() ? 1u : 2u}});
  // The smallest of the three counts keeps the index inside both arrays: two colours with one
  // value give one key.
  for (std::size_t i = 0; i < count; ++i) {
    MsGradientKey& key = gradient.keys.emplace_back();
    key.position = values[i];
    getDwgColorRgb(colors[i], key.red, key.green, key.blue);
  }
  gradient.setFromHostName(hatch.gradientName());
  return Status::Ok;
}

Status readHatchLines(const KyDbHatch& hatch, MsAreaFill& fill) {
  for (int i = 0; i < hatch.numPatternDefinitions(); ++i) {
    MsHatchPatternLine& line = fill.hatchLines.emplace_back();
    const Status status =
        hatch.getPatternDefinitionAt(i, line.angle, line.baseX, line.baseY, line.offsetX, line.offsetY, line.dashes);
    if (failed(status)) return status;
    // These are distances within the pattern, so they change units but take no global origin. The
    // angle needs no conversion.
    for (double* length : {&line.baseX, &line.baseY, &line.offsetX, &line.offsetY}) {
      *length = convertLengthDwg2Dgn(*length);
    }
    for (double& dash : line.dashes) dash = convertLengthDwg2Dgn(dash);
  }
  return Status::Ok;
}

Status readHatchPattern(const KyDbHatch& hatch, bool hasSeedPoints, MsAreaFill& fill) {
  using F = MsAreaFill;
  // Each flag vouches for a field. Those listed here hold for every pattern; the ones for spacing,
  // second direction, scale and pixel size are added below beside their values, so a flag and its
  // field have to change together.
  fill.patternFlags = F::kAngle1 | F::kStyle | F::kWeight | F::kColor | F::kRotation | F::kOrigin | F::kHoleStyle |
                      F::kHatchLines | F::kIslandStyle | kFromDrawing;
  fill.angle1 = hatch.patternAngle();
  // Such a pattern is described by its spacing and gets no scale flag; the other types get a scale
  // and no spacing.
  if (hatch.patternType() == HatchPatternType::UserDefined) {
    fill.spacing1 = convertLengthDwg2Dgn(hatch.patternSpace());
    fill.patternFlags |= F::kSpacing1;
    if (hatch.patternDouble()) {
      fill.hasSecondDirection = true;
      fill.spacing2 = fill.spacing1;
      // The second direction stands at a right angle to the first: 30 degrees gives 120.
      fill.angle2 = fill.angle1 + kPi / 2;
      fill.patternFlags |= F::kSpacing2 | F::kAngle2;
    }
  } else if (std::abs(hatch.patternScale()) > kTiny) {
    // A scale of almost zero does not get here, and the fill then goes without the scale flag.
    fill.scale = hatch.patternScale();
    fill.patternFlags |= F::kScale;
  }
  // The quaternion has its real part first, the order that turnOverPattern relies on for its
  // identity.
  const auto [w, x, y, z] = quaternionFromMatrix(planeToWorldWithElevation(hatch.normal(), hatch.elevation()));
  fill.rotation = {w, x, y, z};
  fill.holeStyle = 1;
  fill.islandStyle = static_cast<std::uint16_t>(hatch.hatchStyle());
  if (hasSeedPoints) {
    fill.pixelSize = 0.3;
    fill.patternFlags |= F::kPixelSize;
  }
  return readHatchLines(hatch, fill);
}

// Seen from the other side, the x axis of a plane runs the other way.
void turnOverPattern(MsAreaFill& fill) {
  // Mirrors the direction at the y axis: 30 degrees becomes 150.
  fill.angle1 = kPi - fill.angle1;
  // Taken anew from the turned first angle. With 30 and 120 degrees before, this gives 150 and
  // 240; as a line, 240 is the same as 60, the mirror image of 120.
  if (fill.hasSecondDirection) fill.angle2 = fill.angle1 + kPi / 2;
  // No rotation: the angles and offsets now hold the turn, and the rotation of the plane would
  // apply it a second time.
  fill.rotation = {1.0, 0.0, 0.0, 0.0};
  for (MsHatchPatternLine& line : fill.hatchLines) {
    line.angle = kPi - line.angle;
    line.baseX = -line.baseX;
    line.offsetX = -line.offsetX;
  }
}

}  // namespace

// Makes this cell a region from the hatch: first the fill, then the closed loops as boundaries,
// then the shown edges of open loops. A failure on the way returns at once and leaves the cell
// partly filled. A hatch that shows nothing returns Ok before the cell is touched.
Status MsCell::fromDwgHatch(const KyDbHatch& hatch) {
  const bool showsNothing = !hatch.isSolidFill() && !hatch.isGradient() && hatch.numPatternDefinitions() == 0;
  if (showsNothing) return Status::Ok;  // its loops would arrive as lines
  m_kind = Kind::Region;
  // Must be there before the loops, as addClosedLoop puts its shapes into it.
  m_region = std::make_unique<Region>();
  // By this prefix addBlock and nameBlock know the cell again and give it an anonymous block.
  m_name = kHatchCellName + hatch.patternName();
  setHole(true);
  // Drops an earlier fill, so that getOrCreateAreaFill starts from a new one and readHatchFill
  // does not add seeds, keys or lines to old ones.
  removeAreaFill();
  if (Status status = readHatchFill(hatch, getOrCreateAreaFill()); failed(status)) return status;
  for (const MsHatchIsland& island : findHatchIslands(hatch)) {
    if (Status status = addClosedLoop(hatch, island.loop); failed(status)) return status;
  }
  // A solid hatch gets no loose edges. Both loops of this method count in the numbering of the
  // hatch, so an index fits loopTypeAt and getLoopAt alike.
  for (int i = 0; !hatch.isSolidFill() && i < hatch.numLoops(); ++i) {
    if (!isOpenHatchLoopShown(hatch, hatch.loopTypeAt(i))) continue;
    if (Status status = addOpenLoop(hatch, i); failed(status)) return status;
  }
  return Status::Ok;
}

Status MsCell::readHatchFill(const KyDbHatch& hatch, MsAreaFill& fill) const {
  fill.patternName = hatch.patternName();
  // Only the pattern of a 3D element keeps the side of its plane.
  const bool isTurnedOver = is3d() ? hatch.isGradient() && facesAway(hatch.normal()) : hatch.normal().z < 0.0;
  KyGePoint2d origin = hatch.originPoint();
  // Has to come before the conversion, which brings in the global origin. With a shift of 10 and
  // equal units, an x of 2 must become -2 + 10 = 8; turned afterwards it would be -12.
  if (isTurnedOver) origin.x = -origin.x;
  origin = convertPoint2dDwg2Dgn(origin, GlobalOrigin::Add);
  fill.origin = {origin.x, origin.y, 0.0};
  fill.style = getLineStyle();
  fill.weight = getWeight();
  fill.color = fill.fillColor = getColor();
  std::vector<KyGePoint2d> seeds;
  if (Status status = kydbHatchSeedPoints(&hatch, seeds); failed(status)) return status;
  if (Status status = readSeedPoints(hatch, seeds, fill); failed(status)) return status;

  // Exactly one of the three flags is set. A gradient goes first, so a hatch that reports both a
  // gradient and a solid fill counts as a gradient.
  fill.hasGradient = hatch.isGradient();
  fill.isSolid = !fill.hasGradient && hatch.isSolidFill();
  fill.hasPattern = !fill.hasGradient && !fill.isSolid;
  // Colour, origin and seeds are all that a solid fill needs, so they are read above this return.
  if (fill.isSolid) return Status::Ok;
  const Status status = fill.hasGradient ? readHatchGradient(hatch, fill.gradient)
                                         : readHatchPattern(hatch, seeds.size() != 1 || !isSame(seeds[0], {}), fill);
  if (isTurnedOver && fill.hasGradient) fill.gradient.angle = kPi - fill.gradient.angle;
  // This concerns 2D cells alone: in 3D only a gradient can be turned over. So the reset of the
  // rotation does not cost a 3D pattern its plane.
  if (isTurnedOver && fill.hasPattern) turnOverPattern(fill);
  return status;
}

Status MsCell::addClosedLoop(const KyDbHatch& hatch, int index) {
  auto shape = std::make_unique<MsComplexShape>(is3d());
  shape->takeLooks(*this);
  bool isClockwise = false;
  if (Status status = convertHatchLoopsDwg2Dgn(*shape, hatch, index, isClockwise); failed(status)) return status;
  // Has to follow the conversion, which puts the components into the shape and so settles their
  // count.
  shape->expectComponents(shape->getComponentCount());
  // The conversion above finds the direction. Other fills keep the order in which the loop was
  // read.
  if (hatch.isGradient() && isClockwise) shape->reverseComponentOrder();
  // Only a finished shape is handed over, so a loop that fails leaves no half boundary in the
  // region.
  m_region->boundaries.push_back(std::move(shape));
  return Status::Ok;
}

// Unlike a closed loop, this makes no shape: the edges are converted straight into the cell.
Status MsCell::addOpenLoop(const KyDbHatch& hatch, int index) {
  int type = 0;
  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  if (Status status = hatch.getLoopAt(index, type, edges, types); failed(status)) return status;
  // Edge and type belong together by index, and the shorter list sets the end, so neither is read
  // past its last entry.
  for (int i = 0; i < std::min(edges.length(), types.length()); ++i) {
    if (Status status = convertHatchEdgeDwg2Dgn(*this, *edges[i], types[i], hatch, false, false); failed(status)) {
      return status;
    }
  }
  return Status::Ok;
}
