// Sizes and places that follow from what a host dimension draws. Dimensions of design files of any version are made
// with them.
#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "common/dimensions/arrowheads.h"
#include "core/geometry/quaternion.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/annotation/text_frame.h"

class KyDbCenteredArcDimension;
class KyDbDimSettings;
class KyDbDimension;
class KyDbLinearDimension;

// The direction or its opposite: the one along which a text is not upside down.
KyGeVector3d readableInPlane(const KyGeVector3d& direction, const KyGeVector3d& normal);

void placeInPlane(KyDbDimension& dimension, const KyGeVector3d& normal, const KyGePoint3d& point);

// The point at a distance from the centre towards another one, turned about the centre.
KyGePoint3d pointOnArc(const KyGePoint3d& centre, const KyGePoint3d& towards, double radius, double turn,
                       const KyGeVector3d& axis);
struct DimLineEnds {
  KyGePoint3d start;
  KyGePoint3d end;
};
// Design files don't tell whether the line turns when the measured points move. It does where it is theirs alone, runs
// along them, and along neither axis of its plane; others keep their rotation.
std::unique_ptr<KyDbLinearDimension> makeLinearDimension(double rotation, const DimLineEnds& measured,
                                                         const KyGePoint3d& linePoint, const KyGeVector3d& normal,
                                                         DimPlace place, KyDbObjectId style);

// From the first point to the second, counter-clockwise about the axis.
enum class DimArcMeasure : bool { Length, Angle };
struct DimArc {
  KyGePoint3d centre;
  KyGePoint3d first;
  KyGePoint3d second;
  double radius = 0.0;  // of the dimension line
  KyGeVector3d axis;
};
std::unique_ptr<KyDbCenteredArcDimension> makeArcDimension(DimArcMeasure measure, const DimArc& arc,
                                                           KyDbObjectId style);
// Of a radius or diameter: 0 for a text inside the circle.
double computeLeaderLength(const KyGePoint3d& centre, const KyGePoint3d& onCircle, const KyGePoint3d& text);

// Ordinates are told apart by their leaders; the distance is measured across them.
struct DimOrdinateAxes {
  DimOrdinateAxes(const KyGeVector3d& leader, const KyGeVector3d& across, const KyGeVector3d& normal);
  bool usesX = false;
  double rotation = 0.0;  // of the host's axes, where the leaders follow neither axis of the plane
  KyGeVector3d measured;
};

// Spreads the leaders of ordinates that would lie on each other.
class DimLeaderSpread {
 public:
  DimLeaderSpread(const KyGeVector3d& measured, double textHeight);
  KyGeVector3d stepAside(std::size_t index, const KyGePoint3d& point);  // to be asked in the order of the points

 private:
  KyGeVector3d m_measured;
  double m_spacing;
  double m_lastFree = 0.0;  // the last leader that stayed in its place, along the measured axis
  std::optional<std::size_t> m_lastFreeIndex;
};

// Extension lines of design files keep an offset from what is measured, or have one length, which is a negative offset.
// The host has both, and beside a length takes its usual offset, or a smaller one that goes with small texts.
double extensionOffsetBesideLength(double textHeight);
void applyExtensionOffset(KyDbDimSettings& settings, double offset, double textHeight);  // sizes of the host

// Width and height of the value in a text of that height (of the design file).
[[nodiscard]] Status measureDimensionText(const KyDbDimension& dimension, double textHeight, KyGePoint2d& size);

// How far apart stacked dimension lines must lie so that the value has room. Text height and offset are lengths of the
// design file.
enum class DimTextDirection : unsigned char { AlongLine, Horizontal };
double computeDimensionTextSpace(const KyDbDimension& dimension, double textHeight, double textOffset,
                                 DimTextDirection direction);

// The centre of the value, when it begins at an offset from where the dimension line starts and runs along the given
// unit vector. InvalidInput when the extension lines never meet the dimension line.
[[nodiscard]] Status computeRotatedTextPosition(const KyDbLinearDimension& dimension, const KyGeVector3d& along,
                                                const KyGeVector3d& offset, KyGePoint3d& position);
// The centre of a text that is attached there with one end, as wide as the value is drawn.
KyGePoint3d textCentreFromRecord(const KyDbDimension& dimension, const KyGePoint3d& location,
                                 const KyGeVector3d& direction, TextAttachment attachment);
// Where the line of a radius or diameter passes the height of its text; the text's own place when it does not.
KyGePoint3d findRadialTextPoint(const KyDbDimension& dimension);
double drawnTextHeight(const KyDbDimension& dimension);  // the text style's own, if it has one
// From a dimension line of that direction to the centre of a text that stands above it; nothing for one in the line.
KyGeVector3d computeTextLift(const KyDbDimension& dimension, const KyGeVector3d& along);
// The same for what the dimension has drawn, which can be several lines.
KyGeVector3d computeDrawnTextLift(const KyDbDimension& dimension, const KyGeVector3d& along);
// Where the value of a dimension along a line begins, seen along the unit vector, without its lift. NullObjectId for a
// dimension that was never drawn.
[[nodiscard]] Status computeLinearTextPoint(const KyDbDimension& dimension, const KyGeVector3d& along,
                                            KyGePoint3d& point);
// Of the extension lines from the dimension line; never 0.
double obliqueOf(const KyDbLinearDimension& dimension);

enum class DimTolerance : int { None = -1, Deviations = 0, Symmetric = 1, Limits = 2 };
DimTolerance findToleranceMode(const KyDbDimSettings& settings);

// The measured points of the angle between two lines, on the arc of the dimension: counter-clockwise about the normal.
std::pair<KyGePoint3d, KyGePoint3d> computeAngularExtensionPoints(DimLineEnds first, DimLineEnds second,
                                                                  const KyGePoint3d& centre,
                                                                  const KyGePoint3d& arcPoint,
                                                                  const KyGeVector3d& normal);
// Whether the two points must change places for the arc point to lie between them.
bool angularPointsNeedSwap(const KyGePoint3d& centre, const KyGePoint3d& arcPoint, const KyGePoint3d& first,
                           const KyGePoint3d& second, const KyGeVector3d& normal);

// A cross, and the lines that go on from it past the circle. Any unit will do.
namespace centremark {
constexpr std::uint8_t kLeft = 1, kRight = 2, kUp = 4, kDown = 8, kAllSides = 15;
}
struct DimCentreMark {
  KyGePoint3d centre;
  KyGeVector3d normal;
  double size = 0.0;
  double gap = 0.0;    // between the cross and the further lines
  double reach = 0.0;  // of those, from the centre
  std::uint8_t sides = 0;
};
std::vector<DimLineEnds> computeCentreMarkLines(const DimCentreMark& mark);

// The orientation of a 3D design element whose x axis stands at that angle in the plane of the normal.
MsQuaternion linearPlaneQuaternion(const KyGeVector3d& normal, double angle);
KyGeVector3d dimensionNormal(const KyGeVector3d& axis);  // of an element with that z axis: turned upwards
// That of an element which lies in the plane of a view; the matrix leads from the design to the view.
KyGeVector3d viewPlaneNormal(const KyGeMatrix3d& viewRotation);
