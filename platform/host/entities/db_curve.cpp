// What all curves share: lengths, nearest points and strokes, worked out from stroke parameters and derivatives.
#include "platform/host/entities/db_entity.h"
#include "platform/host/geometry/curve_search.h"

// A curve without a start passes its own status on, and the point is left alone.
Status KyDbCurve::getStartPoint(KyGePoint3d& point) const {
  double parameter = 0.0;
  if (Status status = startParam(parameter); failed(status)) return status;
  return getPointAtParam(parameter, point);
}

Status KyDbCurve::getEndPoint(KyGePoint3d& point) const {
  double parameter = 0.0;
  if (Status status = endParam(parameter); failed(status)) return status;
  return getPointAtParam(parameter, point);
}

// An empty list means that the curve has no bounds; the searches below then answer NotApplicable.
std::vector<double> KyDbCurve::strokeParameters() const {
  double start = 0.0, end = 0.0;
  if (failed(startParam(start)) || failed(endParam(end))) return {};
  return {start, end};
}

void KyDbCurve::strokePoints(std::vector<KyGePoint3d>& points) const {
  for (double parameter : strokeParameters())
    if (KyGePoint3d point; succeeded(getPointAtParam(parameter, point))) points.push_back(point);
}

// Finds the nearest parameter first and only then asks whether the point is near enough. The
// result is written on success alone.
Status KyDbCurve::getParamAtPoint(const KyGePoint3d& point, double& parameter) const {
  const std::vector<double> steps = strokeParameters();
  if (steps.empty()) return Status::NotApplicable;
  double distance = 0.0;
  const double nearest = nearestParameter(
      steps, point,
      [&](double t) {
        KyGePoint3d at;
        (void)getPointAtParam(t, at);  // the steps lie on the curve
        return at;
      },
      [&](double t) { return derivativeAt(t); }, distance);
  if (!isOnCurve(point, distance)) return Status::PointNotOnCurve;
  parameter = nearest;
  return Status::Ok;
}

// The tolerance grows with the distance from the origin, as the rounding of coordinates does: a
// millionth near it, about 0.001 at a million units.
bool KyDbCurve::isOnCurve(const KyGePoint3d& point, double distance) {
  return distance <= 1e-6 + 1e-9 * point.toVector().length();
}

Status KyDbCurve::distanceAtParam(double parameter, double& distance) const {
  const std::vector<double> steps = strokeParameters();
  if (steps.empty()) return Status::NotApplicable;
  // Lets a parameter overshoot an end by rounding. The sum below then gives 0 before the start and
  // the full length past the end.
  const double slack = 1e-9 * (steps.back() - steps.front());
  if (parameter < steps.front() - slack || parameter > steps.back() + slack) return Status::IndexOutOfRange;
  distance = 0.0;
  // Whole steps are added up and the last one is cut at the parameter: with steps 0, 1, 2 and
  // parameter 1.5 it adds 0 to 1 and 1 to 1.5.
  for (std::size_t i = 0; i + 1 < steps.size() && steps[i] < parameter; ++i)
    distance += stepLength(steps[i], std::min(parameter, steps[i + 1]), [&](double t) { return derivativeAt(t); });
  return Status::Ok;
}

// Takes whole steps off the distance, then searches inside the step where the rest ends. With
// steps of length 3 and 4, a distance of 5 leaves 2 to find in the second.
Status KyDbCurve::paramAtDistance(double distance, double& parameter) const {
  const std::vector<double> steps = strokeParameters();
  if (steps.empty()) return Status::NotApplicable;
  auto derivative = [&](double t) { return derivativeAt(t); };
  double left = distance;
  for (std::size_t i = 0; i + 1 < steps.size(); ++i) {
    const double length = stepLength(steps[i], steps[i + 1], derivative);
    if (left > length) {
      left -= length;
      continue;
    }
    parameter =
        turningPoint(steps[i], steps[i + 1], [&](double t) { return stepLength(steps[i], t, derivative) < left; });
    // A negative distance never exceeds a step's length, so it ends up in the first step and is
    // reported here.
    return distance < 0.0 ? Status::IndexOutOfRange : Status::Ok;
  }
  // Reached when the steps are used up. A remainder within rounding still counts as the end;
  // beyond that the parameter is the end all the same, but the status says out of range.
  parameter = steps.back();
  return left <= 1e-9 * (1.0 + distance) ? Status::Ok : Status::IndexOutOfRange;
}

Status KyDbCurve::pointAtDistance(double distance, KyGePoint3d& point) const {
  double parameter = 0.0;
  if (Status status = paramAtDistance(distance, parameter); failed(status)) return status;
  return getPointAtParam(parameter, point);
}
