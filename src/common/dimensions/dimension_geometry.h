// Sizes and places that follow from what a host dimension draws. Dimensions of design files of any generation are made
// with them.
#pragma once

#include <utility>

#include "core/geometry/quaternion.h"
#include "platform/host/annotation/db_text.h"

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
// The centre of a text that is attached there with one end, as wide as the value is drawn.
KyGePoint3d computeTextCentre(const KyDbDimension& dimension, const KyGePoint3d& location,
                              const KyGeVector3d& direction, TextAttachment attachment);
// Where the line of a radius or diameter passes the height of its text; the text's own place when it does not.
KyGePoint3d findRadialTextPoint(const KyDbDimension& dimension);
// Where the value begins that a dimension along a line draws, one gap before its corner. Angles of the dimension line
// and of the extension lines. NullObjectId for a dimension that was never drawn.
[[nodiscard]] Status computeLinearTextPoint(const KyDbDimension& dimension, double rotation, double extension,
                                            KyGePoint3d& point);

enum class DimTolerance : int { None = -1, Deviations = 0, Symmetric = 1, Limits = 2 };
[[nodiscard]] Status findToleranceMode(const KyDbDimension& dimension, DimTolerance& mode);

// The measured points of the angle between two lines, on the arc of the dimension: counter-clockwise about the normal.
struct DimLineEnds {
  KyGePoint3d start;
  KyGePoint3d end;
};
std::pair<KyGePoint3d, KyGePoint3d> computeAngularExtensionPoints(DimLineEnds first, DimLineEnds second,
                                                                  const KyGePoint3d& centre,
                                                                  const KyGePoint3d& arcPoint,
                                                                  const KyGeVector3d& normal);
// Whether the two points must change places for the arc point to lie between them.
bool angularPointsNeedSwap(const KyGePoint3d& centre, const KyGePoint3d& arcPoint, const KyGePoint3d& first,
                           const KyGePoint3d& second, const KyGeVector3d& normal);

// The orientation of a 3D design element whose x axis stands at that angle in the plane of the normal.
MsQuaternion linearPlaneQuaternion(const KyGeVector3d& normal, double angle);
// The normal of an element with that orientation, turned upwards.
KyGeVector3d dimensionNormal(const MsQuaternion& orientation);
