// How hatches stand in a drawing file.
#include "platform/host/entities/db_hatch.h"

namespace {

// The ends go through local copies. The line is rebuilt from them in writing too, which gives the
// same line.
void visit(KyDbFields& fields, KyGeLineSeg2d& line) {
  KyGePoint2d start = line.startPoint(), end = line.endPoint();
  fields.field("start", start);
  fields.field("end", end);
  line = KyGeLineSeg2d(start, end);
}

void visit(KyDbFields& fields, KyGeCircArc2d& arc) {
  KyGePoint2d center = arc.center();
  double radius = arc.radius(), start = arc.startAng(), end = arc.endAng();
  KyGeVector2d reference = arc.refVec();
  bool isClockWise = arc.isClockWise();
  fields.field("center", center);
  fields.field("radius", radius);
  fields.field("startAngle", start);
  fields.field("endAngle", end);
  fields.field("reference", reference);
  fields.field("clockwise", isClockWise);
  // The locals start with the arc's own values, which is what writing needs; in reading they may
  // have been replaced, and the arc is made anew from all six.
  if (fields.isReading()) arc = KyGeCircArc2d(center, radius, start, end, reference, isClockWise);
}

void visit(KyDbFields& fields, KyGeEllipArc2d& arc) {
  KyGePoint2d center = arc.center();
  KyGeVector2d major = arc.majorAxis(), minor = arc.minorAxis();
  double majorRadius = arc.majorRadius(), minorRadius = arc.minorRadius(), start = arc.startAng(), end = arc.endAng();
  fields.field("center", center);
  fields.field("majorAxis", major);
  fields.field("minorAxis", minor);
  fields.field("majorRadius", majorRadius);
  fields.field("minorRadius", minorRadius);
  fields.field("startParameter", start);
  fields.field("endParameter", end);
  if (fields.isReading()) arc = KyGeEllipArc2d(center, major, minor, majorRadius, minorRadius, start, end);
}

void visit(KyDbFields& fields, KyGeNurbCurve2d& spline) {
  int degree = 0;
  bool isRational = false, isPeriodic = false;
  KyGeKnotVector knots;
  std::vector<KyGePoint2d> points, fitPoints = spline.fitPoints();
  std::vector<double> weights;
  // isRational is fetched because the call asks for it, but it is not a field; in reading, the new
  // curve gets the weights and no such flag.
  spline.getDefinitionData(degree, isRational, isPeriodic, knots, points, weights);
  std::vector<double> values = knots.knots();
  KyGeVector2d startTangent = spline.startTangent(), endTangent = spline.endTangent();
  fields.field("degree", degree);
  fields.field("periodic", isPeriodic);
  fields.list("knots", values);
  fields.list("points", points);
  fields.list("weights", weights);
  fields.list("fitPoints", fitPoints);
  fields.field("startTangent", startTangent);
  fields.field("endTangent", endTangent);
  if (!fields.isReading()) return;
  // The curve has to be replaced before its tangents and fit points are set, since the assignment
  // overwrites the whole object.
  spline = KyGeNurbCurve2d(degree, KyGeKnotVector(values), points, weights, isPeriodic);
  spline.setFitTangents(startTangent, endTangent);
  spline.keepFitPoints(fitPoints);
}

// In reading, a fresh Curve is filled, because the edge may hold no curve yet or one of another
// type. In writing, the cast needs a curve that fits the edge's type, and a copy is visited so
// that a curve shared with other edges stays untouched.
template <class Curve>
void visitAs(KyDbFields& fields, KyGeCurvePtr& curve) {
  auto copy = fields.isReading() ? std::make_shared<Curve>() : std::make_shared<Curve>(static_cast<Curve&>(*curve));
  visit(fields, *copy);
  if (fields.isReading()) curve = copy;
}

}  // namespace

void HatchEdge::visitFields(KyDbFields& fields) {
  // The type comes first, as it chooses the class of curve that is read or cast to.
  fields.field("type", type);
  switch (type) {
    case HatchEdgeType::Line:
      return visitAs<KyGeLineSeg2d>(fields, curve);
    case HatchEdgeType::CircularArc:
      return visitAs<KyGeCircArc2d>(fields, curve);
    case HatchEdgeType::EllipticalArc:
      return visitAs<KyGeEllipArc2d>(fields, curve);
    case HatchEdgeType::Spline:
      return visitAs<KyGeNurbCurve2d>(fields, curve);
  }
  // A number that is none of the four types falls through to here; the field is refused and the
  // type set back to a valid one.
  fields.refuse("type");
  type = HatchEdgeType::Line;
}

void HatchLoop::visitFields(KyDbFields& fields) {
  fields.field("type", type);
  fields.list("points", points);
  fields.list("bulges", bulges);
  fields.list("edges", edges);
  fields.list("sources", sources);
  // allEdges looks up a bulge for each point, so the lists must be equally long; four points with
  // three bulges get a fourth. An empty list stays empty, as it means straight sides throughout.
  if (fields.isReading() && !bulges.empty()) bulges.resize(points.size());
}

void HatchPatternLine::visitFields(KyDbFields& fields) {
  fields.field("angle", angle);
  fields.field("base", base);
  fields.field("offset", offset);
  fields.list("dashes", dashes);
}

void KyDbHatch::GradientColor::visitFields(KyDbFields& fields) {
  fields.field("color", color);
  fields.field("value", value);
}

void KyDbHatch::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.field("patternType", m_patternType);
  fields.field("patternName", m_patternName);
  fields.field("patternScale", m_patternScale);
  fields.field("patternSpace", m_patternSpace);
  fields.list("patternLines", m_patternLines);
  fields.field("gradientName", m_gradientName);
  fields.list("gradientColors", m_gradientColors);
  fields.list("loops", m_loops);
  fields.list("seedPoints", m_seedPoints);
}
