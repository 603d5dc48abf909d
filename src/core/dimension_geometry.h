// Sizes and places that follow from what a host dimension draws. Dimensions of design files of any generation are made
// with them.
#pragma once

#include "platform/host/ge.h"
#include "platform/host/status.h"

class KyDbDimension;
class KyDbRotatedDimension;

// The x axis of the plane of a normal, and the angle of a direction from it, counter-clockwise.
double angleInPlane(const KyGeVector3d& direction, const KyGeVector3d& normal);

// Width and height of the value in a text of that height (of the design file).
[[nodiscard]] Status measureDimensionText(const KyDbDimension& dimension, double textHeight, KyGePoint2d& size);

// How far apart stacked dimension lines must lie so that the value has room. Text height and offset are lengths of the
// design file.
enum class DimTextDirection : unsigned char { AlongLine, Horizontal };
double computeDimensionTextSpace(const KyDbDimension& dimension, double textHeight, double textOffset,
                                 DimTextDirection direction);

// The centre of the value, when it begins at an offset from where the dimension line starts and runs along the given
// unit vector. InvalidInput when the extension lines never meet the dimension line.
[[nodiscard]] Status computeRotatedTextPosition(const KyDbRotatedDimension& dimension, const KyGeVector3d& along,
                                                const KyGeVector3d& offset, KyGePoint3d& position);
