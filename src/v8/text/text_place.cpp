/*
 * Turns a drawing's location, normal and direction into an origin and an orientation, and hands
 * them to a text block.
 */
#include "v8/text/text_place.h"

#include "core/values/units.h"
#include "platform/dgn/text/text_block.h"
#include "text/text_placement.h"

void MsTextPlace::setFromDwg(const KyGePoint3d& location, const KyGeVector3d& normal, const KyGeVector3d& direction,
                             bool is3d, bool& isBackwards) {
  origin = convertPointDwg2Dgn(location, GlobalOrigin::Add);
  if (!is3d || std::abs(origin.z) < 1e-50) origin.z = 0.0;
  // Turning round both normal and direction leaves their cross product, the up direction,
  // unchanged. The flag, which the caller must have set beforehand, is flipped to make up for the
  // reversed run.
  const bool isTurnedOver = !is3d && normal.z < 0.0;
  orientation = isTurnedOver ? alignTextOrientation(-normal, -direction) : alignTextOrientation(normal, direction);
  isBackwards = isBackwards != isTurnedOver;
}

void MsTextPlace::setOrientationFromMatrix(const rotMatrix& matrix) {
  rotMatrix transposed = matrix;
  transposed.Transpose();
  orientation.setFromRotMatrix(transposed.form);
}

void MsTextPlace::applyTo(TextBlock& block) const {
  rotMatrix matrix;
  orientation.toRotMatrix(matrix.form);
  block.SetUserOrigin(origin);
  block.SetOrientation(matrix);
}
