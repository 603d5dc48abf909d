// Polylines written as a list of vertices, to make one and to compare one, and directions in their planes.
#pragma once

#include "platform/host/entities/db_polyline.h"
#include "tests/support/geometry.h"

struct Corner {
  double x, y, bulge = 0.0, startWidth = 0.0, endWidth = 0.0;
};

inline std::unique_ptr<KyDbPolyline> polylineOf(const std::vector<Corner>& corners, bool closed = false) {
  auto polyline = std::make_unique<KyDbPolyline>();
  for (const Corner& at : corners) {
    EXPECT_EQ(polyline->addVertexAt(polyline->numVerts(), {at.x, at.y}, at.bulge, at.startWidth, at.endWidth),
              Status::Ok);
  }
  polyline->setClosed(closed);
  return polyline;
}

// In the polyline's own plane. The widths of the last vertex draw nothing, and are not looked at.
inline void expectCorners(const KyDbEntity* entity, const std::vector<Corner>& corners) {
  const KyDbPolyline* polyline = KyDbPolyline::cast(entity);
  ASSERT_TRUE(polyline);
  ASSERT_EQ(static_cast<std::size_t>(polyline->numVerts()), corners.size());
  for (int i = 0; i < polyline->numVerts(); ++i) {
    SCOPED_TRACE(i);
    const Corner& wanted = corners[static_cast<std::size_t>(i)];
    KyGePoint2d point;
    double bulge, start, end;
    ASSERT_EQ(polyline->getPointAt(i, point), Status::Ok);
    ASSERT_EQ(polyline->getBulgeAt(i, bulge), Status::Ok);
    ASSERT_EQ(polyline->getWidthsAt(i, start, end), Status::Ok);
    ASSERT_TRUE(isNear(KyGePoint3d{point.x, point.y, bulge}, {wanted.x, wanted.y, wanted.bulge}, 1e-6));
    if (i + 1 == polyline->numVerts()) break;
    EXPECT_NEAR(start, wanted.startWidth, 1e-6);
    EXPECT_NEAR(end, wanted.endWidth, 1e-6);
  }
}

inline KyGeVector3d directionIn(const KyGeVector3d& normal, double angle) {
  const KyGeVector3d x = normal.perpendicularVector();
  return x * std::cos(angle) + normal.crossProduct(x) * std::sin(angle);
}
