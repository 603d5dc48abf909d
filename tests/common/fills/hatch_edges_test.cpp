/*
 * Checks the helpers that turn the edges of a hatch loop into geometry for a design file. They
 * sort loose edges into rings, tell the direction of a loop, describe arcs by axes, angles and an
 * orientation, and mirror edges of hatches seen from behind. The expected values come from plain
 * geometry computed in the tests, not from the helpers themselves.
 */
#include "common/fills/hatch_edges.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"

namespace {

// Two parallel arrays: entry i of types describes entry i of edges, so both must grow together.
struct Loop {
  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  void addLine(const KyGePoint2d& start, const KyGePoint2d& end) {
    edges.append(std::make_shared<KyGeLineSeg2d>(start, end));
    types.append(HatchEdgeType::Line);
  }
};

}  // namespace

// The host shows edges in any order and direction, with gaps that nobody sees; here in every one, beside a second ring.
TEST(HatchEdges, ArePutEndToEnd) {
  constexpr double kGap = 1e-8;
  const KyGePoint2d corners[] = {{0, 0}, {4, 0}, {4, 3}, {0, 3}};
  std::array<int, 4> order{0, 1, 2, 3};
  do {
    // Each bit turns one edge round: 5, binary 0101, turns edges 0 and 2. With 24 orders and 16
    // patterns that makes 384 hatches.
    for (unsigned turned = 0; turned < 16; ++turned) {
      Loop loop;
      for (const int edge : order) {
        // The end is lifted by the gap, so no edge quite meets the next and exact comparison of
        // points would find no ring.
        KyGePoint2d start = corners[edge], end = corners[(edge + 1) % 4] + KyGeVector2d{0, kGap};
        if (turned >> edge & 1) std::swap(start, end);
        loop.addLine(start, end);
      }
      // A full circle is a ring of its own. It must stay the fifth edge and not be drawn into the
      // chain of lines.
      loop.edges.append(std::make_shared<KyGeCircArc2d>(KyGePoint2d{9, 9}, 2.0));
      loop.types.append(HatchEdgeType::CircularArc);
      KyDbHatch hatch;
      ASSERT_EQ(hatch.appendLoop(hatchloop::kExternal, loop.edges, loop.types), Status::Ok);
      KyGeCurveArray edges;
      KyGeEdgeTypeArray types;
      ASSERT_EQ(readHatchEdges(hatch, 0, edges, types), Status::Ok);
      ASSERT_EQ(edges.length(), 5);
      for (int i = 0; i < 4; ++i) {
        // The remainder closes the ring: the last line must lead back to the first. Which line
        // comes first is left open.
        EXPECT_LE(edges[i]->endPoint().distanceTo(edges[(i + 1) % 4]->startPoint()), 2 * kGap) << turned;
      }
      EXPECT_EQ(types[4], HatchEdgeType::CircularArc);
    }
  } while (std::ranges::next_permutation(order).found);
}

TEST(HatchEdges, TellTheDirectionOfALoopByItsBows) {
  const KyGePoint2d a{0, 0}, b{4, 0};
  // Both edges join the same two points, so the corners alone enclose no area and only the bow can
  // tell the direction. A positive bulge runs counterclockwise.
  for (double bulge : {1.0, -1.0}) {  // the chord runs back along the diameter
    Loop loop;
    loop.edges.append(std::make_shared<KyGeCircArc2d>(KyGeCircArc2d::fromBulge(a, b, bulge)));
    loop.types.append(HatchEdgeType::CircularArc);
    loop.addLine(b, a);
    EXPECT_EQ(isHatchLoopClockwise(loop.edges, loop.types), bulge < 0.0);
  }
}

// The arc element's own geometry, as design files define it, must meet the edge at both ends and in the middle.
TEST(HatchEdges, ArcsKeepTheirPlaceInEveryPlane) {
  // The second circular arc runs clockwise over more than half a turn. The two elliptical arcs
  // differ in the sign of the minor axis, which makes one of them run the other way round.
  const std::pair<HatchEdgeType, std::shared_ptr<KyGeCurve2d>> arcs[] = {
      {HatchEdgeType::CircularArc,
       std::make_shared<KyGeCircArc2d>(KyGePoint2d{3, 4}, 2.0, 0.5, 1.25, KyGeVector2d{0, 1})},
      {HatchEdgeType::CircularArc,
       std::make_shared<KyGeCircArc2d>(KyGePoint2d{3, 4}, 2.0, 0.5, 4.0, KyGeVector2d{1, 0}, true)},
      {HatchEdgeType::EllipticalArc, std::make_shared<KyGeEllipArc2d>(KyGePoint2d{3, 4}, KyGeVector2d{0, 1},
                                                                      KyGeVector2d{-1, 0}, 5.0, 2.0, 0.5, 2.0)},
      {HatchEdgeType::EllipticalArc,
       std::make_shared<KyGeEllipArc2d>(KyGePoint2d{3, 4}, KyGeVector2d{0, 1}, KyGeVector2d{1, 0}, 5.0, 2.0, 0.5, 2.0)},
  };
  for (const KyGeVector3d& normal : {KyGeVector3d{0, 0, 1}, KyGeVector3d{0, 0, -1}, KyGeVector3d{1, 2, 2}}) {
    KyDbHatch hatch;
    ASSERT_EQ(hatch.setNormal(normal), Status::Ok);
    const KyGeMatrix3d toWorld = KyGeMatrix3d::planeToWorld(hatch.normal());
    for (const auto& [type, edge] : arcs) {
      const std::optional<MsHatchArc> arc = arcOfHatchEdge(*edge, type);
      ASSERT_TRUE(arc);
      const MsQuaternion orientation = orientationOfHatchArc(*arc, hatch);
      std::vector<KyGePoint2d> samples;
      edge->getSamplePoints(3, samples);
      // Steps 0, 1 and 2 are the start, the middle and the end, matching the three sample points.
      // The middle one catches an arc that takes the wrong way between the right ends.
      for (int i = 0; i < 3; ++i) {
        const double angle = arc->start + arc->sweep * i / 2;
        // The point is computed on the arc's own axes, then turned into the world. It is an
        // offset, so the centre is added separately.
        const KyGeVector3d offset =
            orientation.rotateVector({arc->primary * std::cos(angle), arc->secondary * std::sin(angle), 0.0});
        const KyGePoint2d& sample = samples[static_cast<std::size_t>(i)];
        EXPECT_TRUE(isNear(KyGePoint3d{arc->center.x, arc->center.y, 0}.transformBy(toWorld) + offset,
                           KyGePoint3d{sample.x, sample.y, 0}.transformBy(toWorld)));
      }
    }
  }
}

TEST(HatchEdges, OfAHatchSeenFromBehindAreMirroredInFlatFilesOnly) {
  KyDbHatch hatch;
  ASSERT_EQ(hatch.setNormal({0, 0, -1}), Status::Ok);
  KyGeLineSeg2d line({3, 4}, {5, 6});
  orientHatchEdge(line, hatch, false, true);
  EXPECT_TRUE(line.startPoint() == (KyGePoint2d{3, 4}));
  orientHatchEdge(line, hatch, true, false);
  // The mirrored line also changes its direction: the start (-5, 6) is the old end (5, 6) with x
  // negated.
  EXPECT_TRUE(line.startPoint() == (KyGePoint2d{-5, 6}));
}
