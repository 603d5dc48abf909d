// Points that are tied to other elements of the same file: vertices of dimensions and multilines, origins of shared
// cells. The record takes the place of the coordinates.
#pragma once

#include <array>
#include <cstdint>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/status.h"

class MsByteStream;

struct MsV7AssocPoint {
  enum class Kind : std::uint8_t {
    Linear = 1,  // a fraction of a segment
    Intersection = 2,
    Arc = 3,
    MultiLine = 4,
    BSpline = 5,
    Projection = 6,  // like Linear, also before the segment
    Origin = 7,
    SegmentIntersection = 8
  };
  enum class KeyPoint : std::uint8_t { AtAngle = 0, Centre = 1, Start = 2, End = 3 };

  Kind kind = Kind::Linear;
  std::uint32_t elementId = 0;
  std::uint32_t secondElementId = 0;  // of the two kinds of intersections
  std::uint8_t selector = 0;          // which intersection
  std::uint16_t vertex = 0;           // where the segment begins
  std::uint8_t secondVertex = 0;      // the same on the second element
  double fraction = 0.0;              // of the segment, or the parameter of a B-spline
  double angle = 0.0;                 // radians
  KeyPoint keyPoint = KeyPoint::AtAngle;
  double distance = 0.0;  // UORs along a multiline's segment
  bool isAtJoint = false;
  bool isAtMidpoint = false;
  std::uint8_t line = 0;  // of a multiline

  bool hasSecondElement() const { return kind == Kind::Intersection || kind == Kind::SegmentIntersection; }
};

// The record takes 12 bytes, whatever its kind.
[[nodiscard]] Status readV7AssocPoint(MsV7AssocPoint& point, MsByteStream& stream);
[[nodiscard]] Status writeV7AssocPoint(const MsV7AssocPoint& point, MsByteStream& stream);

// The place in the current file, in UORs; false when an element is missing or another than the point needs. The normal
// is that of the element that holds the point; in place of it, its orientation: a 2D matrix by rows, or a quaternion.
bool resolveV7AssocPoint(const MsV7AssocPoint& point, const KyGeVector3d& normal, KyGePoint3d& place);
bool resolveV7AssocPoint(const MsV7AssocPoint& point, const std::array<double, 4>& orientation, KyGePoint3d& place);

// The two ends of the segment that a linear point or a projection lies on.
bool getAssocSegmentEnds(const MsV7AssocPoint& point, const std::array<double, 4>& orientation, KyGePoint3d& start,
                         KyGePoint3d& end);
