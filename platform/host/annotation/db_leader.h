// Leaders with their annotation, and tolerance frames.
#pragma once

#include "platform/host/annotation/db_dim_settings.h"

class KyDbLeader : public KyDbEntity, public KyDbDimSettings {
  KYDB_OBJECT(KyDbLeader, KyDbEntity)
  KYDB_PROPERTIES((bool, isSpline, setSpline, false), (bool, hasArrowhead, setArrowhead, true),
                  (KyGeVector3d, annotationOffset, setAnnotationOffset))
  KyDbObjectId style() const { return m_style; }
  Status setStyle(KyDbObjectId id) { return m_style = id, Status::Ok; }
  const KyGeVector3d& normal() const { return m_plane.normal(); }
  Status setPlane(const KyGePlane& plane) { return m_plane = plane, Status::Ok; }

  int numVertices() const { return static_cast<int>(m_vertices.size()); }
  bool appendVertex(const KyGePoint3d& point);            // false for a repeated point
  bool setVertexAt(int index, const KyGePoint3d& point);  // false out of range
  KyGePoint3d vertexAt(int index) const;                  // the origin out of range
  KyGePoint3d lastVertex() const { return vertexAt(numVertices() - 1); }
  bool hasHookLine() const;  // a short line towards the annotation

  KyDbObjectId annotation() const { return m_annotation; }
  Status attachAnnotation(KyDbObjectId id);  // the leader becomes its reactor; null detaches

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  KyDbDatabase* settingsDatabase() const override { return database(); }

 private:
  std::vector<KyGePoint3d> m_vertices;
  KyGePlane m_plane;
  KyDbObjectId m_annotation;
};

// A tolerance frame: rows of boxes. Text: "%%v" ends a box, a line break a row, "{\Fgdt;x}" is a symbol.
class KyDbFcf : public KyDbEntity, public KyDbDimSettings {
  KYDB_OBJECT(KyDbFcf, KyDbEntity)
  KYDB_PROPERTIES((KyString, text, setText), (KyGePoint3d, location, setLocation))  // location: left, middle of row 1
  KyDbFcf() = default;
  KyDbFcf(const KyString& text, const KyGePoint3d& location, const KyGeVector3d& normal, const KyGeVector3d& direction);
  KyDbObjectId style() const { return m_style; }
  Status setStyle(KyDbObjectId id) { return m_style = id, Status::Ok; }
  const KyGeVector3d& normal() const { return m_normal; }
  const KyGeVector3d& direction() const { return m_direction; }
  [[nodiscard]] Status setOrientation(const KyGeVector3d& normal, const KyGeVector3d& direction);
  Status getBoundingPoints(KyArray<KyGePoint3d>& points) const;  // in the order of KyDbMText

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  KyDbDatabase* settingsDatabase() const override { return database(); }

 private:
  KyGeVector3d m_normal{0.0, 0.0, 1.0};
  KyGeVector3d m_direction{1.0, 0.0, 0.0};
};
