// Clip boundaries of block references.
#pragma once

#include "platform/host/entities/db_block_reference.h"

class KyDbFilter : public KyDbObject {
  KYRX_CLASS(KyDbFilter, KyDbObject)
};

class KyDbSpatialFilter : public KyDbFilter {
  KYDB_OBJECT(KyDbSpatialFilter, KyDbFilter)
  static constexpr double kNoDistance = 1e300;  // nothing is clipped in front or behind
  KYDB_PROPERTIES((bool, isInverted, setInverted, false))

  // Points in clip space; two are the corners of a rectangle. To be called after the filter was added.
  [[nodiscard]] Status setDefinition(const KyArray<KyGePoint2d>& points, const KyGeVector3d& normal, double elevation,
                                     double frontDistance, double backDistance, bool enabled);
  Status getDefinition(KyArray<KyGePoint2d>& points, KyGeVector3d& normal, double& elevation, double& frontDistance,
                       double& backDistance, bool& enabled) const;
  void getClipSpaceToWCSMatrix(KyGeMatrix3d& matrix) const;  // the plane of the normal, elevation left out
  // The inverse of the reference's block transform at the moment of adding.
  void getOriginalInverseBlockXform(KyGeMatrix3d& matrix) const { matrix = m_inverseBlockTransform; }
  void visitFields(KyDbFields& fields) override;

 private:
  friend class KyDbIndexFilterManager;
  std::vector<KyGePoint2d> m_points;
  KyGeVector3d m_normal{0.0, 0.0, 1.0};
  double m_elevation = 0.0;
  double m_frontDistance = kNoDistance;
  double m_backDistance = kNoDistance;
  bool m_enabled = true;
  KyGeMatrix3d m_inverseBlockTransform;
};

class KyDbIndexFilterManager {
 public:
  // The reference is open for write, or in no drawing. On Ok the filter belongs to it; in a drawing it stays open.
  // A second filter of the same class takes the place of the first.
  static Status addFilter(KyDbBlockReference* reference, KyDbFilter* filter);
  static Status getFilter(const KyDbBlockReference* reference, const KyRxClass* filterClass, OpenMode mode,
                          KyDbFilter*& filter);  // KeyNotFound when there is none; close the filter
};
