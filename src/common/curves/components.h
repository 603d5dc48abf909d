// What complex chains and shapes are made of when they stand for a host polyline: arcs, line strings and lines.
#pragma once

#include <optional>

#include "common/curves/arcs.h"
#include "common/curves/widths.h"

class KyDbEntity;

struct MsComponent {
  enum class Kind : std::uint8_t { Line, LineString, Arc, Spline };  // splines come from hatch edges only

  Kind kind = Kind::Line;
  std::vector<KyGePoint3d> points;  // UORs: the ends, the vertices or the poles
  MsArcGeometry arc;
  std::optional<MsWidths> widths;
};

// A polyline of any kind or a straight spline, as plain values of the drawing.
struct MsPolylineOutline {
  struct Vertex {
    KyGePoint3d point;  // in the world
    double bulge = 0.0;
    MsWidths widths;  // of the segment that starts here, like the bulge
  };

  [[nodiscard]] Status read(const KyDbEntity& polyline);  // WrongObjectType for other entities

  std::vector<Vertex> vertices;
  KyGeVector3d normal{0.0, 0.0, 1.0};
  double thickness = 0.0;
  double evenWidth = 0.0;
  bool isLightweight = false;
  bool isClosed = false;
  bool hasWidths = false;
  bool hasPlinegen = false;
  bool isOnlyLines = false;  // every straight segment is a component of its own
};

struct MsComponentRules {
  bool is3D = false;
  bool isShape = false;          // closed even when the polyline is not, and without segments of no length
  std::size_t vertexLimit = 0;   // of a line string
  double flattestBulge = kTiny;  // a segment with a smaller one is straight
};
std::vector<MsComponent> cutIntoComponents(const MsPolylineOutline& outline, const MsComponentRules& rules);
