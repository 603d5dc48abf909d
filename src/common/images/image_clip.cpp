/*
 * Turns the clip boundary and masks of a design file's image into the one ring that a drawing's
 * image takes, and back. computeClipBoundary flips the rings, unites the masks, subtracts them
 * from the boundary and cuts the rest to the image. applyImageClip makes of its result no change,
 * a hidden image or a clip polygon. toDgnBoundary goes the other way, and thinRing shortens a ring
 * in rounds.
 */
#include "common/images/image_clip.h"

#include <algorithm>

#include "core/geometry/polygon_clipper.h"
#include "core/session/losses.h"

namespace {

MsPolygonClipper toHostPolygon(const MsPixelRing& points, double height) {  // empty for what is no polygon
  MsPixelRing ring = flipRing(points, height);
  // The closing point is no corner of its own: A, B, A has three entries but two corners, and
  // gives an empty polygon.
  if (ring.size() > 1 && ring.back().isEqualTo(ring.front())) ring.pop_back();
  return ring.size() >= 3 ? MsPolygonClipper(ring) : MsPolygonClipper();
}

// A polygon wholly beside the image comes back from the clipper as it was.
bool liesBeside(const MsPixelRing& ring, const KyDbPixelSize& size) {
  constexpr double kTolerance = 1e-6;
  // One point outside is enough, as a ring that was really cut has all of its points within the
  // box. The tolerance lets rounding at the edges pass.
  return std::ranges::any_of(ring, [&](const KyGePoint2d& point) {
    return point.x < -kTolerance || point.y < -kTolerance || point.x > size.width + kTolerance ||
           point.y > size.height + kTolerance;
  });
}

// What the ring would lose with each point: the triangle with its neighbours.
std::vector<double> cornerAreas(const MsPixelRing& ring) {
  std::vector<double> areas(ring.size());
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const KyGePoint2d &before = ring[(i + ring.size() - 1) % ring.size()], &behind = ring[(i + 1) % ring.size()];
    // Twice the area of the triangle, which serves as well for comparing. A value that is not
    // finite becomes 0, as a NaN would break the ordering that nth_element needs.
    const double area = std::abs((ring[i] - before).cross(behind - ring[i]));
    areas[i] = std::isfinite(area) ? area : 0.0;
  }
  return areas;
}

}  // namespace

MsPixelRing flipRing(MsPixelRing ring, double height) {
  for (KyGePoint2d& point : ring) point.y = height - point.y;
  return ring;
}

std::optional<MsPixelRing> computeClipBoundary(const MsImageClip& clip, const KyDbPixelSize& size) {
  MsPolygonClipper visible = toHostPolygon(clip.boundary, size.height);
  MsPolygonClipper masked;
  for (const MsPixelRing& points : clip.masks) {
    const MsPolygonClipper mask = toHostPolygon(points, size.height);
    if (!mask.isEmpty()) masked = masked.isEmpty() ? mask : MsPolygonClipper::unite(masked, mask);
  }
  // No value means that there is no clip to set, the empty ring further down that nothing shows.
  // Callers must tell the two apart.
  if (visible.isEmpty() && masked.isEmpty()) return std::nullopt;
  if (visible.isEmpty()) {
    // Masks without a boundary are cut out of the whole image.
    visible = MsPolygonClipper({{0, size.height}, {0, 0}, {size.width, 0}, {size.width, size.height}});
  }
  if (!masked.isEmpty()) visible = MsPolygonClipper::subtract(visible, masked);
  visible.clipToBox({0, 0}, {size.width, size.height});
  MsPixelRing ring = visible.points();
  if (ring.size() < 3 || liesBeside(ring, size)) ring.clear();
  return ring;
}

Status applyImageClip(const MsImageClip& clip, KyDbRasterImage& image) {
  std::optional<MsPixelRing> visible = computeClipBoundary(clip, image.imageSize());
  if (!visible) return Status::Ok;
  if (visible->empty()) return image.setDisplayOption(ImageOption::Show, false);
  if (!visible->back().isEqualTo(visible->front())) visible->push_back(visible->front());
  return image.setClipPolygon(KyDbRasterImage::kPolygon, KyArray<KyGePoint2d>(*visible));
}

void recordUnmeasuredClip(const MsImageClip& clip, const KyDbRasterImage& image) {
  const KyDbOpened<KyDbRasterImageDef> definition(image.definition(), OpenMode::Read);
  const bool cuts = clip.boundary.size() >= 3 || !clip.masks.empty();
  if (definition && cuts) recordLoss(MsLoss::UnmeasuredClip, definition->sourceFileName());
}

MsPixelRing toDgnBoundary(const MsPixelRing& hostRing, double height) {
  MsPolygonClipper ring(flipRing(hostRing, height));
  ring.separateCoincidentVertices();
  ring.splitSelfIntersections();
  return ring.points();
}

// A round drops no two neighbours, as the one changes what the other is worth. The ends stay: they may close the ring.
void thinRing(MsPixelRing& ring, std::size_t mostPoints) {
  mostPoints = std::max<std::size_t>(mostPoints, 3);
  while (ring.size() > mostPoints) {
    std::size_t excess = ring.size() - mostPoints;
    const std::vector<double> areas = cornerAreas(ring);
    std::vector<double> inner(areas.begin() + 1, areas.end() - 1);
    // With 10 points and 6 allowed, excess is 4 and inner holds 8 areas, so the limit is the fifth
    // smallest. Each round drops at least the first point at or below it, so the loop ends;
    // neighbours held back wait for the next round.
    const auto limit = inner.begin() + static_cast<std::ptrdiff_t>(std::min(excess, inner.size() / 2));
    std::ranges::nth_element(inner, limit);
    MsPixelRing kept{ring.front()};
    bool wasDropped = false;
    for (std::size_t i = 1; i < ring.size(); ++i) {
      wasDropped = !wasDropped && excess > 0 && i + 1 < ring.size() && areas[i] <= *limit;
      if (wasDropped) {
        --excess;
      } else {
        kept.push_back(ring[i]);
      }
    }
    ring = std::move(kept);
  }
}
