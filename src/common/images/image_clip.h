// The clips of raster images, in pixels. Design files count them from the lower left corner and know masks; a drawing
// counts from the upper left corner and has one boundary.
#pragma once

#include <optional>
#include <vector>

#include "platform/host/entities/db_image.h"

using MsPixelRing = std::vector<KyGePoint2d>;

struct MsImageClip {  // as a design file counts; a ring of fewer than three points is passed over
  MsPixelRing boundary;
  std::vector<MsPixelRing> masks;
};

// What the boundary leaves of the image and the masks of the boundary, as the drawing counts. Empty: nothing. The clip
// of an image that it does not cut is none.
std::optional<MsPixelRing> computeClipBoundary(const MsImageClip& clip, const KyDbPixelSize& size);

// Where nothing is left, the image is switched off instead.
[[nodiscard]] Status applyImageClip(const MsImageClip& clip, KyDbRasterImage& image);
// Without the file of the image nobody knows how large a pixel is, and the clip is left out.
void recordUnmeasuredClip(const MsImageClip& clip, const KyDbRasterImage& image);

MsPixelRing flipRing(MsPixelRing ring, double height);  // from either way of counting to the other
// The boundary for a design file: it neither crosses nor touches itself.
MsPixelRing toDgnBoundary(const MsPixelRing& hostRing, double height);

// Drops the points that shape the ring least, until no more than that many are left (at least three).
void thinRing(MsPixelRing& ring, std::size_t mostPoints);
