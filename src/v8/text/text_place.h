// Where a text stands in the design and which way it runs.
#pragma once

#include "core/geometry/quaternion.h"

class TextBlock;
struct rotMatrix;

struct MsTextPlace {
  KyGePoint3d origin;  // UORs
  MsQuaternion orientation{1.0, 0.0, 0.0, 0.0};

  KyGeVector3d along() const { return orientation.rotateVector(KyGeVector3d::kUnitX); }
  KyGeVector3d up() const { return orientation.rotateVector(KyGeVector3d::kUnitY); }
  KyGeVector3d normal() const { return orientation.rotateVector(KyGeVector3d::kUnitZ); }

  // A 2D design has no plane that is seen from behind: a text in one is turned over, and runs the other way.
  void setFromDwg(const KyGePoint3d& location, const KyGeVector3d& normal, const KyGeVector3d& direction, bool is3d,
                  bool& isBackwards);
  void setOrientationFromMatrix(const rotMatrix& matrix);
  void applyTo(TextBlock& block) const;
};
