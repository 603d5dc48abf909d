// B-splines as plain values: the knots that a design file leaves out, the forms in which it can hold a host's curve,
// and the edge of a hatch along one.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "common/curves/widths.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/status.h"

class KyDbEntity;
class KyDbHatch;
class KyGeNurbCurve2d;

struct MsSplineShape {
  int degree = 3;
  bool isClosed = false;
  std::vector<KyGePoint3d> poles;  // not weighted
  std::vector<double> knots;       // all of them, over any range; none for even spacing
  std::vector<double> weights;     // of a rational curve, one for each pole

  bool hasEnoughPoles() const { return degree >= 1 && poles.size() > static_cast<std::size_t>(degree); }
  bool knotsFitPoles() const;
  bool knotsGoRound() const;  // of a closed curve: they fit when its first poles come again behind the last

  // ---- From a file to the host; these need enough poles.
  void setEvenKnots();  // from 0 to 1; a closed curve repeats its first poles for them
  // Between the ends, which are 0 and 1. Values that do not lie within are taken only when all are wanted.
  void setInnerKnots(std::span<const double> inner, bool takesAll);
  KyGePoint3d startPoint() const;  // on the curve
  KyGePoint3d endPoint() const;    // of a closed curve the very same

  // ---- From the host to a file; the curve stays the same.
  // Drops what the reader makes again: knots that the host does not use, the even knots of a periodic curve and the
  // poles that it repeats.
  void dropImpliedKnots();
  void unrollKnots();  // those that go round then fit the poles
  void clampKnots();   // of those that fit: the curve then runs from the first pole to the last
};

// In the world, of a spline or of the control vertices of a fitted polyline. WrongObjectType for other entities.
[[nodiscard]] Status readDwgSpline(const KyDbEntity& entity, MsSplineShape& shape);
MsSplineShape splineOfHatchEdge(const KyGeNurbCurve2d& edge, std::vector<KyGePoint3d> poles);  // with other poles

// A spline-fitted polyline: the one smooth curve of a drawing that has widths. It lies in a plane and knows neither
// knots nor weights. The poles are those of the drawing's world.
[[nodiscard]] Status createWideSpline(const MsSplineShape& shape, const KyGeVector3d& normal, const MsWidths& widths,
                                      std::unique_ptr<KyDbEntity>& entity);

// Poles in UORs as points of the hatch, which a 3D curve takes to its own height. None when they lie further than the
// slack (drawing units) from one plane.
[[nodiscard]] Status polesInHatch(std::span<const KyGePoint3d> poles, bool is3D, KyDbHatch& hatch,
                                  std::vector<KyGePoint2d>& points, double slack = 1e-6);
std::shared_ptr<KyGeNurbCurve2d> createSplineEdge(const MsSplineShape& shape, const std::vector<KyGePoint2d>& poles);
std::shared_ptr<KyGeNurbCurve2d> createFitEdge(int degree, const std::vector<KyGePoint2d>& through,
                                               const KyGeVector2d& startTangent, const KyGeVector2d& endTangent);
