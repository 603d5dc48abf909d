// The poles, knots and weights of a B-spline curve, where a file shows them as elements of their own. They carry their
// header only and draw nothing: the values come with the curve, through the DGN library.
#pragma once

#include "v8/element/graphic_element.h"

class MsBSplinePole2D final : public MsGrElement {
 public:
  MsBSplinePole2D() : MsGrElement(dgntype::kBSplinePole, false) {}
};

class MsBSplinePole3D final : public MsGrElement {
 public:
  MsBSplinePole3D() : MsGrElement(dgntype::kBSplinePole, true) {}
};

class MsBSplineKnot final : public MsElement {
 public:
  MsBSplineKnot() : MsElement(dgntype::kBSplineKnot) {}
};

class MsBSplineWeight final : public MsElement {
 public:
  MsBSplineWeight() : MsElement(dgntype::kBSplineWeight) {}
};
