// What the shared cells of all versions have in common: variants of their blocks, their clips, and the figure that
// marks points.
#pragma once

#include <optional>

#include "common/blocks/block_references.h"
#include "core/values/element_numbers.h"

class KyDbPoint;

// Which variant of its definition's block an instance needs, and what the components of that variant take from their
// reference; 0 is the block itself. What a definition around the instance passes down joins its own flags.
std::uint16_t variantKey(std::uint16_t passedDown, std::uint16_t ownFlags);

// For the reference to a definition that stands among components: it shows as the reference around it does.
[[nodiscard]] Status inheritFromOwner(KyDbEntity& reference, KyDbObjectId layerZero, KyDbObjectId byBlockLinetype,
                                      bool withColorAndWeight);

// The part of an instance that shows: a closed polygon in a plane of its own within the definition, with distances in
// front and behind. No global origin takes part.
struct MsCellClip {
  KyGeMatrix3d matrix;
  KyGePoint3d origin;
  double frontDistance = kNoClipDistance;
  double backDistance = kNoClipDistance;
  std::vector<KyGePoint2d> points;  // UORs; the last one repeats the first
  std::vector<KyGePoint2d> hidden;  // of one around a hole: the hole, as the definition can outgrow the points
};
// The placement is that of the block's entities when they became the definition.
MsCellClip makeCellClip(const MsBlockClip& clip, const KyGePoint3d& blockOrigin, const KyGeMatrix3d& blockPlacement);
// Nothing happens for a clip without area. The enlargement is that of the definition against the block of the
// reference, which is open for write.
[[nodiscard]] Status applyCellClip(const MsCellClip& clip, KyDbBlockReference& reference, double enlargement = 1.0);

// The marker of points, around the origin in UORs.
struct MsPointFigure {
  std::vector<std::pair<KyGePoint2d, KyGePoint2d>> lines;
  std::optional<double> circleRadius;
  std::vector<KyGePoint2d> square;  // closed, or empty
  bool isHidden = false;            // it has a dot all the same: a cell cannot be empty
};
// From the drawing's display mode and size. A size of 0 or less is a share of the current drawing's height.
[[nodiscard]] Status makePointFigure(std::uint16_t mode, double size, MsPointFigure& figure);
KyGeMatrix3d orientationOfPoint(const KyDbPoint& point);
