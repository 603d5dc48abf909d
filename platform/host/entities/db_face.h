// Areas of four corners: 3D faces, and the filled solids and traces.
#pragma once

#include <array>

#include "platform/host/entities/db_entity.h"

// Corners are kept by stored index, and the order in which they are joined is left to outline().
// Index access is protected here; derived classes publish it as getVertexAt or getPointAt.
class KyDbFourCorners : public KyDbEntity {  // corners in world coordinates
  KYRX_CLASS(KyDbFourCorners, KyDbEntity)
  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override;
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  KyDbFourCorners() = default;
  KyDbFourCorners(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c, const KyGePoint3d& d)
      : m_corners{a, b, c, d} {}
  // Valid indexes are 0 to 3; on failure the caller's point is left untouched.
  Status cornerAt(int index, KyGePoint3d& point) const;  // IndexOutOfRange
  [[nodiscard]] Status setCornerAt(int index, const KyGePoint3d& point);
  // Consulted by worldDraw alone: extents, planarity and index access work on the stored order, so
  // an override changes the drawn shape and no stored data.
  virtual std::array<int, 4> outline() const { return {0, 1, 2, 3}; }  // the corners in the order they go round

 private:
  KyGePoint3d m_corners[4];
};

// Keeps the inherited outline, so its vertices must be given in the order they go round.
class KyDbFace : public KyDbFourCorners {
  KYDB_OBJECT(KyDbFace, KyDbFourCorners)
  KyDbFace() = default;
  KyDbFace(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c, const KyGePoint3d& d)
      : KyDbFourCorners(a, b, c, d) {}
  Status getVertexAt(int index, KyGePoint3d& point) const { return cornerAt(index, point); }
  [[nodiscard]] Status setVertexAt(int index, const KyGePoint3d& point) { return setCornerAt(index, point); }
};

class KyDbFilledCorners : public KyDbFourCorners {  // corners in zig-zag order: the outline is 0, 1, 3, 2
  KYRX_CLASS(KyDbFilledCorners, KyDbFourCorners)
  KYDB_PROPERTIES((KyDbNormal, normal, setNormal), (double, thickness, setThickness, 0.0))
  Status getPointAt(int index, KyGePoint3d& point) const { return cornerAt(index, point); }
  [[nodiscard]] Status setPointAt(int index, const KyGePoint3d& point) { return setCornerAt(index, point); }
  Status transformBy(const KyGeMatrix3d& matrix) override;
  void visitFields(KyDbFields& fields) override;

 protected:
  using KyDbFourCorners::KyDbFourCorners;
  // With corners (0,0), (1,0), (0,1), (1,1), the walk 0, 1, 3, 2 goes round the square; 0, 1, 2, 3
  // would cross itself like a bow tie.
  std::array<int, 4> outline() const override { return {0, 1, 3, 2}; }
};

class KyDbSolid : public KyDbFilledCorners {
  KYDB_OBJECT(KyDbSolid, KyDbFilledCorners)
  KyDbSolid() = default;
  KyDbSolid(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c, const KyGePoint3d& d)
      : KyDbFilledCorners(a, b, c, d) {}
};

class KyDbTrace : public KyDbFilledCorners {
  KYDB_OBJECT(KyDbTrace, KyDbFilledCorners)
  KyDbTrace() = default;
  KyDbTrace(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c, const KyGePoint3d& d)
      : KyDbFilledCorners(a, b, c, d) {}
};
