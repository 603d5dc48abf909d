/*
 * Carries clips of shared cells both ways between drawing and design file, and works out block
 * variants and point markers. makeCellClip expresses a clip relative to the definition, free of
 * the drawing's scale; applyCellClip brings such a clip back to drawing units and through the
 * transform of one reference into a filter on it. makePointFigure only describes lines, circle and
 * square, and orientationOfPoint tells how they are turned. Scales come from the current
 * MsTransContext and relative point sizes from the current drawing, so both must be set.
 */
#include "common/blocks/shared_cells.h"

#include "core/geometry/polygon_clipper.h"
#include "core/session/first_failure.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"

std::uint16_t variantKey(std::uint16_t passedDown, std::uint16_t ownFlags) {
  using namespace celloverride;
  // Only these of an instance's own flags ask for another variant; others are dropped, or equal
  // blocks would be made twice. What is passed down is not masked: kLevel from outside and an own
  // kColor give kLevel | kColor.
  constexpr std::uint16_t kOfVariants = kLevel | kColor | kWeight | kLineStyle;
  return passedDown | (ownFlags & kOfVariants);
}

Status inheritFromOwner(KyDbEntity& reference, KyDbObjectId layerZero, KyDbObjectId byBlockLinetype,
                        bool withColorAndWeight) {
  // Every setter runs even when one before it failed, so the reference gets as many of its looks
  // as it can take.
  FirstFailure result;
  result.add(reference.setLayer(layerZero));
  result.add(reference.setLinetype(byBlockLinetype));
  if (withColorAndWeight) {
    result.add(reference.setColorIndex(0));
    result.add(reference.setLineWeight(lineweight::kByBlock));
  }
  return result.status();
}

// ---- Clips.

// The clip's points are scaled like the drawing, the definition like its block.
MsCellClip makeCellClip(const MsBlockClip& clip, const KyGePoint3d& blockOrigin, const KyGeMatrix3d& blockPlacement) {
  const double drawingScale = MsTransContext::current()->scales().placementScale;
  // The placement includes the scale of the drawing, which is divided out. With a placement of 2
  // and a drawing scale of 4, a point (10, 6) of the clip becomes (5, 3).
  const double scale = blockPlacement.scale() / drawingScale;
  // Read from the right: from the plane of the clip to the world, then into the block. The
  // translation, counted from the block's origin, becomes the origin of the clip, and the rest its
  // matrix.
  const KyGeMatrix3d toBlock = clip.inverseBlockTransform * clip.clipToWorld;
  const KyGePoint3d offset = KyGePoint3d::kOrigin + toBlock.translationPart() - blockOrigin.toVector();
  const KyGePoint3d origin = KyGePoint3d(offset).transformBy(blockPlacement);
  auto toUors = [&](double length) { return convertLengthDwg2Dgn(length) / drawingScale; };

  MsCellClip made;
  made.matrix = KyGeMatrix3d(toBlock).setTranslationPart({});
  made.origin = {toUors(origin.x), toUors(origin.y), toUors(origin.z)};
  made.frontDistance = clip.frontDistance;
  made.backDistance = clip.backDistance;
  for (const KyGePoint2d& point : clip.points) made.points.push_back({point.x * scale, point.y * scale});
  for (const KyGePoint2d& point : clip.hidden) made.hidden.push_back({point.x * scale, point.y * scale});
  return made;
}

Status applyCellClip(const MsCellClip& clip, KyDbBlockReference& reference, double enlargement) {
  // With a hole, the polygon of the hole is the boundary and the filter is told to hide its
  // inside; the outer points are not used then.
  const bool isInverted = !clip.hidden.empty();
  const std::vector<KyGePoint2d>& ring = isInverted ? clip.hidden : clip.points;
  MsPolygonClipper polygon;
  // The last point repeats the first and is left out. The test adds to i because size() - 1 would
  // wrap around for an empty ring.
  for (std::size_t i = 0; i + 1 < ring.size(); ++i)
    polygon.appendNode({convertLengthDgn2Dwg(ring[i].x), convertLengthDgn2Dwg(ring[i].y)});
  polygon.clean();
  KyArray<KyGePoint2d> boundary;
  polygon.toPointArray(boundary);
  // Nothing is left of a ring without area, and the reference stays unclipped.
  if (boundary.isEmpty()) return Status::Ok;

  KyGeMatrix3d inBlock = clip.matrix;
  inBlock.setTranslationPart(
      {convertLengthDgn2Dwg(clip.origin.x), convertLengthDgn2Dwg(clip.origin.y), convertLengthDgn2Dwg(clip.origin.z)});
  // Read from the right: from the plane of the clip into the definition, down to the size of the
  // block, then to where the reference shows it. With an enlargement of 10, a point at 50 in the
  // definition lies at 5 in the block.
  const KyGeMatrix3d transform = reference.blockTransform() * KyGeMatrix3d::scaling(1.0 / enlargement) * inBlock;
  const KyGeVector3d normal = KyGeVector3d(KyGeVector3d::kUnitZ).transformBy(transform);
  return addClipFilter(reference, boundary, transform, normal, clip.frontDistance, clip.backDistance, isInverted);
}

// ---- Points.

namespace {

// A display mode: one of these figures, with a circle and a square around it.
enum class Figure : std::uint16_t { Dot = 0, Nothing = 1, Cross = 2, DiagonalCross = 3, Tick = 4 };
// Added to the number of the figure: 34 is a cross in a circle, 98 a cross in a circle and a
// square.
constexpr std::uint16_t kCircle = 32;
constexpr std::uint16_t kSquare = 64;

std::vector<std::pair<KyGePoint2d, KyGePoint2d>> linesOf(Figure figure, double arm) {
  // Makes the slanted arms as long as the upright ones: for an arm of 10, d is about 7.07.
  const double d = arm * std::sqrt(0.5);
  using Line = std::pair<KyGePoint2d, KyGePoint2d>;
  switch (figure) {
    case Figure::Dot:
      // A line from the origin to the origin: a dot is a line without length.
      return {Line()};
    case Figure::Cross:
      return {Line({arm, 0}, {-arm, 0}), Line({0, arm}, {0, -arm})};
    case Figure::DiagonalCross:
      return {Line({-d, d}, {d, -d}), Line({d, d}, {-d, -d})};
    case Figure::Tick:
      return {Line({0, 0}, {0, arm / 2})};
    default:
      return {};
  }
}

}  // namespace

Status makePointFigure(std::uint16_t mode, double size, MsPointFigure& figure) {
  figure = {};
  if (size <= kTiny) {  // in per cent
    const KyDbDatabase* drawing = currentDwgDatabase();
    if (!drawing) return Status::InvalidInput;
    // A size of 0 means 5 per cent, a negative one its own amount: -10 in a drawing 200 high gives
    // 20.
    const double share = std::abs(size) <= kTiny ? 5.0 : std::abs(size);
    size = share / 100.0 * std::abs(drawing->extmax().y - drawing->extmin().y);
  }
  // An unknown mode is no failure; the figure stays empty, without lines, circle or square.
  if (mode >= 4 * kCircle || mode % kCircle > static_cast<std::uint16_t>(Figure::Tick)) return Status::Ok;
  // The arms reach the full size to each side of the origin, the circle and the square only half
  // of it.
  const double arm = convertLengthDwg2Dgn(size), half = arm / 2;
  // Only the bare mode 1 is hidden. Mode 33 has no lines either, but its circle shows.
  figure.isHidden = mode == static_cast<std::uint16_t>(Figure::Nothing);
  figure.lines = linesOf(figure.isHidden ? Figure::Dot : static_cast<Figure>(mode % kCircle), arm);
  if (mode & kCircle) figure.circleRadius = half;
  if (mode & kSquare) figure.square = {{-half, half}, {half, half}, {half, -half}, {-half, -half}, {-half, half}};
  return Status::Ok;
}

KyGeMatrix3d orientationOfPoint(const KyDbPoint& point) {
  const KyGeMatrix3d upright = KyGeVector3d::kUnitZ.rotateTo(point.normal(), KyGeVector3d::kUnitX);
  // The turn about z comes first, while the figure still lies flat; then its plane is tilted to
  // the normal.
  return upright * KyGeMatrix3d::rotation(point.ecsRotation(), KyGeVector3d::kUnitZ);
}
