// Associations: the points of a dimension or leader that follow points of other objects.
#pragma once

#include <array>

#include "platform/host/database/db_object.h"

enum class SnapType : int {
  None = 0,
  End = 1,
  Middle = 2,
  Center = 3,
  Node = 4,
  Quadrant = 5,
  Intersection = 6,
  Insertion = 7,
  Perpendicular = 8,
  Tangent = 9,
  Nearest = 10,
  ApparentIntersection = 11,
  Start = 13
};

// From the outermost block reference to the entity; edges of a polyline count from 1, 0 is the whole entity.
struct KyDbObjectPath {
  std::vector<KyDbObjectId> ids;
  int edge = 0;
  void visitFields(KyDbFields& fields);
};

class KyDbOsnapPointRef {
 public:
  KyDbOsnapPointRef() = default;
  explicit KyDbOsnapPointRef(const KyGePoint3d& point) : m_point(point) {}
  KYDB_PROPERTIES((KyGePoint3d, point, setPoint), (SnapType, snapType, setSnapType, SnapType::None),
                  (double, nearPointParam, setNearPointParam, 0.0))
  const KyDbObjectPath& mainPath() const { return m_mainPath; }
  void setMainPath(KyDbObjectPath path) { m_mainPath = std::move(path); }
  const KyDbObjectPath& intersectionPath() const { return m_intersectionPath; }
  void setIntersectionPath(KyDbObjectPath path) { m_intersectionPath = std::move(path); }
  // The place of the referenced point now. NotApplicable for snap types that nothing follows.
  Status findPoint(KyGePoint3d& point) const;
  void visitFields(KyDbFields& fields);

 private:
  KyDbObjectPath m_mainPath;
  KyDbObjectPath m_intersectionPath;
};

// References by index: 0 the first point, 1 the second, 2 the centre or the second line. Radial, diametric and ordinate
// dimensions use 1, leaders 0.
class KyDbDimAssoc : public KyDbObject {
  KYDB_OBJECT(KyDbDimAssoc, KyDbObject)
  KYDB_PROPERTIES((KyDbObjectId, dimObjId, setDimObjId))
  static constexpr int kMaxPointRefs = 4;
  [[nodiscard]] Status setPointRef(int index, std::unique_ptr<KyDbOsnapPointRef>& reference);  // taken over on Ok
  const KyDbOsnapPointRef* pointRef(int index) const;  // null where there is none
  void visitFields(KyDbFields& fields) override;

 private:
  std::array<std::shared_ptr<const KyDbOsnapPointRef>, kMaxPointRefs> m_references;
};

Status kydbGetDimAssocId(KyDbObjectId dimension, KyDbObjectId& association);  // KeyNotFound when there is none
// On Ok the drawing owns the association, which is still open; close it.
Status kydbPostDimAssoc(KyDbObjectId dimension, KyDbDimAssoc* association, KyDbObjectId& id, bool isActive = true);
Status kydbUpdateDimension(KyDbObjectId dimension);  // moves its points to the referenced places
