#include "common/fills/hatch_edges.h"

#include <gtest/gtest.h>

#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/geometry.h"

namespace {

struct Loop {
  KyGeCurveArray edges;
  KyGeEdgeTypeArray types;
  void addLine(const KyGePoint2d& start, const KyGePoint2d& end) {
    edges.append(std::make_shared<KyGeLineSeg2d>(start, end));
    types.append(HatchEdgeType::Line);
  }
};

}  // namespace

TEST(HatchEdges, AreSortedIntoARing) {
  const KyGePoint2d a{0, 0}, b{4, 0}, c{4, 3};
  Loop loop;
  loop.addLine(a, b);
  loop.addLine(c, a);
  loop.addLine(b, c);
  EXPECT_TRUE(sortHatchLoopEdges(loop.edges, loop.types));
  EXPECT_TRUE(loop.edges[1]->endPoint() == c);
  EXPECT_FALSE(isHatchLoopClockwise(loop.edges, loop.types));

  Loop apart;
  apart.addLine(a, b);
  apart.addLine(c, a);
  EXPECT_FALSE(sortHatchLoopEdges(apart.edges, apart.types));
}

TEST(HatchEdges, TellTheDirectionOfALoopByItsBows) {
  const KyGePoint2d a{0, 0}, b{4, 0};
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
      for (int i = 0; i < 3; ++i) {
        const double angle = arc->start + arc->sweep * i / 2;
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
  EXPECT_TRUE(line.startPoint() == (KyGePoint2d{-5, 6}));
}
