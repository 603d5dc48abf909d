// Searches on a curve that is given by growing parameters (smooth and nearly straight between them), points and
// derivatives.
#pragma once

#include <algorithm>
#include <vector>

#include "platform/host/geometry/ge.h"

// Where isBelow turns from true to false between low and high.
template <class IsBelow>
double turningPoint(double low, double high, IsBelow isBelow) {
  for (int halving = 0; halving < 64; ++halving) {
    const double middle = 0.5 * (low + high);
    if (middle <= low || middle >= high) break;
    (isBelow(middle) ? low : high) = middle;
  }
  return high;
}

// The parameter of the point nearest to the given one, and its distance.
template <class PointAt, class DerivativeAt>
double nearestParameter(const std::vector<double>& steps, const KyGePoint3d& point, PointAt pointAt,
                        DerivativeAt derivativeAt, double& distance) {
  double best = steps.front();
  distance = pointAt(best).distanceTo(point);
  auto isAhead = [&](double t) { return (point - pointAt(t)).dotProduct(derivativeAt(t)) > 0.0; };
  for (std::size_t i = 0; i + 1 < steps.size(); ++i) {
    double low = steps[i], high = steps[i + 1];
    const double inside = (high - low) * 1e-9;  // at the ends themselves the derivative may vanish or jump
    if (!isAhead(low + inside)) {
      high = low;
    } else if (!isAhead(high - inside)) {
      high = turningPoint(low, high, isAhead);
    }
    if (const double reach = pointAt(high).distanceTo(point); reach < distance) distance = reach, best = high;
  }
  return best;
}

// The length from one parameter to another within one step.
template <class DerivativeAt>
double stepLength(double from, double to, DerivativeAt derivativeAt) {
  constexpr double kNodes[] = {0.0, 0.5384693101056831, 0.9061798459386640};  // five-point Gauss rule
  constexpr double kWeights[] = {0.5688888888888889, 0.4786286704993665, 0.2369268850561891};
  const double half = 0.5 * (to - from), middle = 0.5 * (from + to);
  double sum = kWeights[0] * derivativeAt(middle).length();
  for (int i = 1; i < 3; ++i)
    sum += kWeights[i] *
           (derivativeAt(middle - half * kNodes[i]).length() + derivativeAt(middle + half * kNodes[i]).length());
  return sum * half;
}
