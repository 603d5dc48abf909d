/*
 * Checks the thinning of a pixel ring and the area left by overlapping masks.
 */
#include "common/images/image_clip.h"

#include "tests/support/images.h"

TEST(ImageClip, ThinningKeepsTheCorners) {
  const MsPixelRing corners{{0, 0}, {900, 0}, {900, 1}, {901, 1}, {901, 500}, {0, 500}};
  MsPixelRing ring;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const KyGeVector2d side = corners[(i + 1) % corners.size()] - corners[i];
    // Four long sides give 128 points each, the two short ones a single point, so the tiny step is
    // easily lost among 515 points.
    const int steps = side.length() > 1 ? 128 : 1;
    for (int step = 0; step < steps; ++step) ring.push_back(corners[i] + side * (1.0 * step / steps));
  }
  ring.push_back(ring.front());
  thinRing(ring, 20);
  EXPECT_EQ(ring.size(), 20u);
  for (const KyGePoint2d& corner : corners) EXPECT_NE(std::ranges::find(ring, corner), ring.end());
  EXPECT_EQ(ring.back(), ring.front());
}

TEST(ImageClip, MasksThatOverlapAreTakenOutOnce) {
  const MsImageClip clip{{}, {{{10, 10}, {50, 10}, {50, 50}, {10, 50}}, {{30, 30}, {70, 30}, {70, 70}, {30, 70}}}};
  // 1600 + 1600 - 400 for the shared square gives 2800.
  EXPECT_NEAR(areaOf(computeClipBoundary(clip, {200, 100}).value()), 200 * 100 - 2800, 1);
}
