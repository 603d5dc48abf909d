// Kind, points, height and rotation of the element, by the class of the host dimension. Points stay those of the world.

#include "platform/host/annotation/text_frame.h"
#include "platform/host/geometry/ge.h"
#include "v8/dimension/dimension_export.h"

namespace {

// Turns a host dimension into the kind, points, height and rotation of the record, along with the
// style fields that depend on its geometry. buildGeometry sets a plane, picks a branch by class
// and hands over to one of the from methods, which store their points through addPoint. Linear,
// round and ordinate kinds express text offsets in the axes of dimRotation, so the rotation must
// be final before toTextOffset is called. Angular classes are first brought to one form, DimArms,
// whose flag tells that the two sides changed places.
constexpr std::uint8_t kDiameterSymbol = 1, kRadiusSymbol = 2;

// A text that was put somewhere has its place told by an offset.
DimJustification textJustification(const KyDbDimension& dimension) {
  return dimension.hasOwnTextPosition() ? DimJustification::Free : justificationOf(dimension);
}

// An arm along a line begins where the line ends, or on the arc when that is nearer.
KyGePoint3d startOfArm(const DimLineEnds& line, const KyGePoint3d& centre, const KyGePoint3d& onArc) {
  constexpr double kLeast = 1e-4;  // of the radius: at the centre itself an arm has no direction
  const KyGeVector3d arm = onArc - centre;
  if (arm.isZeroLength()) return onArc;
  // The farther end of the line along the arm, as a share of the radius. With a radius of 10 and
  // ends 4 and 7 from the centre, reach is 70 and the share 70 / 100, so the arm starts at 7. An
  // end at 12 is held to the arc, and a line wholly behind the centre gives the least share.
  const double reach = std::max((line.start - centre).dotProduct(arm), (line.end - centre).dotProduct(arm));
  return centre + arm * std::clamp(reach / arm.dotProduct(arm), kLeast, 1.0);
}

// Nothing for parallel lines.
std::optional<DimArms> findArmsAlongLines(const KyDb2LineAngularDimension& dimension, const KyGeVector3d& normal) {
  DimLineEnds first{dimension.firstLineStart(), dimension.firstLineEnd()};
  DimLineEnds second{dimension.secondLineStart(), dimension.secondLineEnd()};
  const KyGeVector3d along = first.end - first.start, other = second.end - second.start;
  KyGePoint3d centre;
  if (!KyGeLine3d(first.start, along).intersectWith(KyGeLine3d(second.start, other), centre)) return std::nullopt;
  const auto [from, to] = computeAngularExtensionPoints(first, second, centre, dimension.arcPoint(), normal);
  const KyGeVector3d arm = from - centre;
  // The length of each cross product grows with the angle between the arm and a line, so the
  // smaller one tells which line the first point lies on. The lines are swapped to match, and the
  // flag lets fromAngular swap the hidden extension lines too.
  const bool areExchanged = arm.crossProduct(along.normal()).length() > arm.crossProduct(other.normal()).length();
  if (areExchanged) std::swap(first, second);
  return DimArms{{centre, startOfArm(first, centre, from), startOfArm(second, centre, to),
                  centre.distanceTo(dimension.arcPoint()), normal},
                 areExchanged};
}

}  // namespace

bool MsDimensionExport::buildGeometry(const KyDbDimension& dimension) {
  // Angular and round kinds keep this rotation; the linear and ordinate branches replace it with
  // their own.
  setPlane(dimension.normal());
  if (const auto* rotated = KyDbRotatedDimension::cast(&dimension)) {
    fromLinear(*rotated, directionInPlane(rotated->normal(), rotated->rotation()));
  } else if (const auto* aligned = KyDbAlignedDimension::cast(&dimension)) {
    const KyGeVector3d measured = aligned->secondExtensionPoint() - aligned->firstExtensionPoint();
    // Also empty for two parallel lines, in which case the remaining classes are tried.
    fromLinear(*aligned, directionInPlane(aligned->normal(), angleInPlane(measured, aligned->normal())));
  } else if (const auto arms = findArms(dimension)) {
    fromAngular(dimension, *arms);
  } else if (const auto* diametric = KyDbDiametricDimension::cast(&dimension)) {
    fromDiametric(*diametric);
  } else if (const auto* radial = KyDbRadialDimension::cast(&dimension)) {
    fromRadial(*radial, radial->center(), radial->chordPoint());
    if (radial->dimtofl()) m_style.terminators.outer = terminator::kArrow;
  } else if (const auto* jogged = KyDbRadialDimensionLarge::cast(&dimension)) {
    fromRadial(*jogged, jogged->center(), jogged->chordPoint());
  } else if (const auto* ordinate = KyDbOrdinateDimension::cast(&dimension)) {
    fromOrdinate(*ordinate);
  }
  return !m_record.points.empty();
}

// The reference points into the vector and may dangle after the next addPoint, so callers finish
// with one point before adding another. A height of almost nothing becomes exactly zero before the
// conversion; in 2D z is cleared afterwards, because the global origin may have put one in.
DimPoint& MsDimensionExport::addPoint(const KyGePoint3d& point) {
  KyGePoint3d converted =
      convertPointDwg2Dgn({point.x, point.y, std::abs(point.z) < kTiny ? 0.0 : point.z}, GlobalOrigin::Add);
  if (!m_element.is3d()) converted.z = 0.0;
  return m_record.points.emplace_back(converted);
}

KyGeVector3d MsDimensionExport::planeNormal(const KyGeVector3d& normal) const {
  return m_element.is3d() ? normal : KyGeVector3d::kUnitZ;
}

void MsDimensionExport::setPlane(const KyGeVector3d& normal, double angle) {
  m_record.dimRotation = linearPlaneQuaternion(planeNormal(normal), angle).toMatrix();
  if (m_element.is3d()) m_style.alignment = DimElementStyle::kInOwnPlane;
}

// An offset is a direction with a length, so it is turned and scaled but never shifted by the
// global origin. The part along the normal is dropped.
KyGePoint2d MsDimensionExport::toTextOffset(KyGeVector3d offset) const {
  offset.transformBy(m_record.dimRotation.inverse());
  return {convertLengthDwg2Dgn(offset.x), convertLengthDwg2Dgn(offset.y)};
}

void MsDimensionExport::fromLinear(const KyDbLinearDimension& dimension, const KyGeVector3d& along) {
  const KyGeVector3d normal = planeNormal(dimension.normal());
  const KyGeVector3d across = normal.crossProduct(along);
  KyGeVector3d extension = KyGeVector3d(along).rotateBy(obliqueOf(dimension), dimension.normal());
  // The product vanishes when the extension is square to the line and also when it runs along it,
  // as with an oblique angle of 0. Both cases take the plain perpendicular, which keeps the
  // division below away from zero. At 60 degrees it is about 0.87 * 0.5, so the slant stays.
  const bool isSlanted = std::abs(extension.dotProduct(across) * extension.dotProduct(along)) >= kTiny;
  if (!isSlanted) extension = across;
  const KyGePoint3d& first = dimension.firstExtensionPoint();
  // Measured along the extension line, not square to the dimension line: a distance of 3 at 60
  // degrees gives about 3.46.
  double height = (dimension.dimensionLinePoint() - first).dotProduct(across) / extension.dotProduct(across);
  // A line on the other side turns the extension axis round, so that the height is not negative:
  // -3 becomes 3 along the opposite axis.
  if (height <= -kTiny) extension = -extension, height = -height;

  m_record.kind = dimkind::kLinear;
  m_record.height = convertLengthDwg2Dgn(height);
  m_style.alignment = DimElementStyle::kInOwnPlane;
  // Turning the extension round can leave the axes left-handed, as with X, -Y and normal Z. In 3D
  // the first axis is reversed to make up for it; in 2D it stays along the measured direction.
  const bool isLeftHanded = along.crossProduct(extension).dotProduct(normal) < 0.0;
  m_record.dimRotation.setAxes({}, m_element.is3d() && isLeftHanded ? -along : along, extension, normal);
  m_style.hasFirstExtension = !dimension.dimse1();
  m_style.hasSecondExtension = !dimension.dimse2();
  addPoint(first).isWitnessHidden = dimension.dimse1();
  DimPoint& second = addPoint(dimension.secondExtensionPoint());
  second.isWitnessHidden = dimension.dimse2();
  second.justification = textJustification(dimension);
  // Counted from where the first extension line meets the dimension line, with the height still in
  // drawing units. If no text point can be computed the offset stays zero.
  if (KyGePoint3d text; succeeded(computeLinearTextPoint(dimension, m_record.axisX(), text))) {
    second.textOffset = toTextOffset(text - (first + extension * height));
  }
}

// The element measures counter-clockwise, and places its text along the arc and across it.
void MsDimensionExport::fromAngular(const KyDbDimension& dimension, const DimArms& arc) {
  m_record.kind = dimkind::kAngular;
  m_style.measuresAngle = !KyDbArcDimension::cast(&dimension);
  // The height runs from the first arm's start out to the arc: radius 10 with a start 7 from the
  // centre gives 3. A missing radius or arm gives 0.
  const bool hasArms = arc.radius > kTiny && !arc.first.isEqualTo(arc.centre);
  m_record.height = hasArms ? convertLengthDwg2Dgn(arc.radius - arc.first.distanceTo(arc.centre)) : 0.0;
  addPoint(arc.centre);
  addPoint(arc.first).isWitnessHidden = arc.areExchanged ? dimension.dimse2() : dimension.dimse1();
  DimPoint& second = addPoint(arc.second);
  second.isWitnessHidden = arc.areExchanged ? dimension.dimse1() : dimension.dimse2();
  second.justification = textJustification(dimension);
  const KyGeVector3d toText = dimension.textPosition() - arc.centre;
  // Polar, so toTextOffset does not serve here: with radius 10, a text 0.5 radians past the first
  // arm and 12 from the centre gets 5 along the arc and 2 outside it.
  second.textOffset = {convertLengthDwg2Dgn((arc.first - arc.centre).angleTo(toText, arc.axis) * arc.radius),
                       convertLengthDwg2Dgn(toText.length() - arc.radius)};
}

std::optional<DimArms> MsDimensionExport::findArms(const KyDbDimension& dimension) const {
  const KyGeVector3d normal = planeNormal(dimension.normal());
  if (const auto* twoLines = KyDb2LineAngularDimension::cast(&dimension)) return findArmsAlongLines(*twoLines, normal);
  const auto* arc = KyDbCenteredArcDimension::cast(&dimension);
  if (!arc) return std::nullopt;
  DimArms arms{{arc->center(), arc->firstExtensionPoint(), arc->secondExtensionPoint(),
                arc->arcPoint().distanceTo(arc->center()), normal}};
  // Puts the arms in the order in which the element measures, and records the exchange for the
  // hidden flags.
  arms.areExchanged = angularPointsNeedSwap(arms.centre, arc->arcPoint(), arms.first, arms.second, normal);
  if (arms.areExchanged) std::swap(arms.first, arms.second);
  return arms;
}

// The third point lies on the measured line, and the text at an offset from it.
void MsDimensionExport::addRoundPoints(const KyDbDimension& dimension, const KyGePoint3d& centre,
                                       const KyGePoint3d& onCircle, const KyGePoint3d& textPoint) {
  // The offset belongs to the centre's entry although it is counted from the third point. It is
  // set before the next addPoint, which may move the entry.
  DimPoint& first = addPoint(centre);
  first.justification = DimJustification::Free;
  first.textOffset = toTextOffset(dimension.textPosition() - textPoint);
  addPoint(onCircle);
  addPoint(textPoint);
}

void MsDimensionExport::fromRadial(const KyDbDimension& dimension, const KyGePoint3d& centre,
                                   const KyGePoint3d& onCircle) {
  m_record.kind = dimkind::kRadius;
  m_style.prefixSign = kRadiusSymbol;
  addRoundPoints(dimension, centre, onCircle, findRadialTextPoint(dimension));
}

void MsDimensionExport::fromDiametric(const KyDbDiametricDimension& dimension) {
  m_record.kind = dimkind::kDiameter;
  m_style.prefixSign = kDiameterSymbol;
  const KyGePoint3d centre = *dimension.measuredCenter();
  const KyGePoint3d text = findRadialTextPoint(dimension);
  // A text nearer to the centre than the chord point counts as inside. The third point is then the
  // far chord point, so that the measured line spans the circle.
  const bool isTextInside = text.distanceTo(centre) < dimension.chordPoint().distanceTo(centre);
  addRoundPoints(dimension, centre, dimension.chordPoint(), isTextInside ? dimension.farChordPoint() : text);
  // Of a diameter this field tells how the line runs through the circle.
  constexpr std::uint8_t kLineInside = 2, kTextInside = 3;
  // An inside text gives 3 whether or not dimtofl is set; an outside one gives 2 with dimtofl and
  // otherwise leaves the field alone.
  if (isTextInside || dimension.dimtofl()) m_style.terminators.outer = isTextInside ? kTextInside : kLineInside;
}

// The x axis runs along the leader.
void MsDimensionExport::fromOrdinate(const KyDbOrdinateDimension& dimension) {
  const KyGeVector3d normal = planeNormal(dimension.normal());
  const KyGeVector3d leader = dimension.leaderEnd() - dimension.definingPoint();
  // An ordinate that measures x has its leader along y, hence the quarter turn.
  const double turn = dimension.useXAxis() ? kPi / 2 : 0.0;
  KyGeVector3d along = directionInPlane(dimension.normal(), dimension.axisRotation() + turn);
  // The leader may run either way along its axis; the x axis is made to point with it.
  if (leader.dotProduct(along) < 0.0) along = -along;
  setPlane(normal, angleInPlane(along, normal));
  if (!m_element.is3d()) {
    const DimOrdinateAxes axes(m_record.axisX(), m_record.axisY(), normal);
    // Has to happen before the offsets below, which are turned by this rotation.
    m_record.dimRotation.setAxes({}, m_record.axisX(), axes.measured, normal);
  }
  m_record.kind = dimkind::kOrdinate;
  // writeTo passes this flag on as kIsOrdinate.
  m_style.options().elementFlag = true;
  DimPoint& origin = addPoint(dimension.origin());
  origin.isWitnessHidden = true;
  origin.textOffset = toTextOffset(leader);
  DimPoint& measured = addPoint(dimension.definingPoint());
  measured.textOffset = toTextOffset(leader);
}
