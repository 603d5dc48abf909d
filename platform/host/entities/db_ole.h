// Frames with embedded objects of other programs.
#pragma once

#include "platform/host/entities/db_entity.h"

class COleClientItem;

struct KyDbOleRectangle {
  KyGePoint3d upperLeft;
  KyGePoint3d upperRight;
  KyGePoint3d lowerLeft;
  KyGePoint3d lowerRight;
};

class KyDbOle2Frame : public KyDbEntity {
  KYDB_OBJECT(KyDbOle2Frame, KyDbEntity)
  KYDB_PROPERTIES((KyString, userType, setUserType))  // up to 200 characters
  const KyDbOleRectangle& position() const { return m_position; }
  Status setPosition(const KyDbOleRectangle& position);
  const KyGePoint3d& location() const { return m_position.upperLeft; }
  const COleClientItem* getOleClientItem() const { return m_item.get(); }  // null for an empty frame
  [[nodiscard]] Status setOleClientItem(const COleClientItem& item);       // copied; the frame must be in a drawing

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;  // its outline
  void visitFields(KyDbFields& fields) override;

 private:
  KyDbOleRectangle m_position;
  std::shared_ptr<const COleClientItem> m_item;  // never changed in place
};
