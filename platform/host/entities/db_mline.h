// Multilines: parallel lines along a run of vertices, one for each element of a multiline style.
#pragma once

#include "platform/host/entities/db_entity.h"

enum class MlineJustification : int { Top = 0, Zero = 1, Bottom = 2 };

// One list for each style element: the distance along the miter from the vertex to the element's line, then distances
// along the segment at which the line starts, stops, starts again ...
using KyDbMlineParameters = std::vector<std::vector<double>>;

// Positive offsets lie to the left of the running direction, seen with the normal upwards.
class KyDbMline : public KyDbEntity {
  KYDB_OBJECT(KyDbMline, KyDbEntity)
  KYDB_PROPERTIES((KyDbObjectId, style, setStyle), (KyDbNormal, normal, setNormal), (double, scale, setScale, 1.0),
                  (MlineJustification, justification, setJustification, MlineJustification::Top),
                  (bool, closedMline, setClosedMline, false), (bool, supressStartCaps, setSupressStartCaps, false),
                  (bool, supressEndCaps, setSupressEndCaps, false))

  Status appendSeg(const KyGePoint3d& vertex);  // in the world; a closed one does not repeat its first vertex
  int numVertices() const { return static_cast<int>(m_vertices.size()); }
  KyGePoint3d vertexAt(int index) const;
  KyGeVector3d axisAt(int index) const;   // unit vector to the next vertex, at the end of an open one from the previous
  KyGeVector3d miterAt(int index) const;  // unit vector along the joint or the cap, on the side of positive offsets
  // Until they are set: [offset / sin(angle between axis and miter), 0], with scale and justification. An index of
  // numVertices() answers vertex 0 when closed.
  Status getParametersAt(int index, KyDbMlineParameters& parameters) const;
  [[nodiscard]] Status setParametersAt(int index, const KyDbMlineParameters& parameters);

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;  // lines, joints and caps
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 private:
  struct ElementList {
    std::vector<double> distances;
    void visitFields(KyDbFields& fields);
  };
  struct Vertex {
    KyGePoint3d position;
    std::vector<ElementList> parameters;  // empty until set
    void visitFields(KyDbFields& fields);
  };
  bool has(int index) const { return index >= 0 && index < numVertices(); }
  std::vector<double> offsets() const;  // of the style's elements from the run of vertices
  void addLines(std::vector<std::unique_ptr<KyDbObject>>& parts) const;
  void addCap(bool isStart, std::vector<std::unique_ptr<KyDbObject>>& parts) const;
  KyGePoint3d elementPoint(int vertex, std::size_t element) const;  // where the element's line meets the miter

  std::vector<Vertex> m_vertices;
};
