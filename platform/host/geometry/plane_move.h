// What a matrix does to the plane of a flat entity.
#pragma once

#include "platform/host/geometry/ge.h"

struct PlaneMove {
  KyGeVector3d normal;  // of the moved plane, such that what ran counter-clockwise still does: a mirror turns it over
  double scale = 0.0;   // of lengths in the plane; 0 when the plane is flattened
  bool keepsShape = false;      // circles stay circles
  double thicknessScale = 0.0;  // of a thickness along the old normal, now measured along the new one

  PlaneMove(const KyGeVector3d& oldNormal, const KyGeMatrix3d& matrix) {
    const KyGeMatrix3d frame = KyGeMatrix3d::planeToWorld(oldNormal);
    KyGePoint3d origin;
    KyGeVector3d x, y, z;
    frame.getAxes(origin, x, y, z);
    x.transformBy(matrix);
    y.transformBy(matrix);
    z.transformBy(matrix);
    const double sizeX = x.length(), sizeY = y.length();
    if (!(sizeX > 0.0) || !(sizeY > 0.0)) return;
    const KyGeVector3d across = (x / sizeX).crossProduct(y / sizeY);
    if (across.isZeroLength()) return;
    normal = across.normal();
    scale = sizeX;
    // Rotations in design files are rounded to 31 bits, and products of them drift a little further.
    constexpr double kRounding = 1e-6;
    keepsShape = std::abs(sizeY / sizeX - 1.0) <= kRounding && std::abs(x.dotProduct(y)) <= kRounding * sizeX * sizeY;
    thicknessScale = z.dotProduct(normal);
  }
};

// The same for an entity that keeps its points as coordinates in its plane. The normal goes where the matrix takes it,
// so that flat drawings stay flat drawings seen from above; a mirror then shows in the coordinates.
struct FlatMove {
  PlaneMove plane;
  bool isMirrored;
  KyGeVector3d normal;
  double elevation = 0.0;
  KyGeMatrix2d matrix;  // from the old plane's coordinates to those of the new one

  FlatMove(const KyGeVector3d& oldNormal, double oldElevation, const KyGeMatrix3d& world)
      : plane(oldNormal, world),
        isMirrored(plane.thicknessScale < 0.0),
        normal(isMirrored ? -plane.normal : plane.normal) {
    const KyGeMatrix3d flat = KyGeMatrix3d::worldToPlane(normal) * world * KyGeMatrix3d::planeToWorld(oldNormal);
    for (int row = 0; row < 2; ++row) {
      matrix(row, 0) = flat(row, 0);
      matrix(row, 1) = flat(row, 1);
      matrix(row, 2) = flat(row, 2) * oldElevation + flat(row, 3);
    }
    elevation = flat(2, 2) * oldElevation + flat(2, 3);
  }
  bool isPossible(bool withArcs) const { return plane.scale > 0.0 && (plane.keepsShape || !withArcs); }
};
