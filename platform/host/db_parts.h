// Entities that hold other objects: vertices of polylines, and entities that are only known by what they explode into.
#pragma once

#include "platform/host/db_entity.h"

// The objects that an entity holds. They are reached the same way whether they are resident or not.
class KyDbPartList {
 public:
  int length() const { return static_cast<int>(m_parts.size()); }
  KyDbObjectId idAt(int index) const { return m_parts[static_cast<std::size_t>(index)].id; }
  KyDbObject* looseAt(int index) const { return m_parts[static_cast<std::size_t>(index)].object.get(); }
  // Taken over on Ok. With a resident owner the part becomes resident, and stays open for write until it is closed.
  Status append(KyDbObject& owner, std::unique_ptr<KyDbObject> part);
  Status insertAt(KyDbObject& owner, int index, std::unique_ptr<KyDbObject> part);

  // Calls action(part) in order, erased ones left out, until an answer is not Ok. Resident parts are open meanwhile.
  template <class T, class Action>
  Status forEach(OpenMode mode, Action action) const {
    for (const KyDbPart& part : m_parts) {
      if (part.object) {
        if (Status status = action(static_cast<T&>(*part.object)); failed(status)) return status;
        continue;
      }
      KyDbOpened<T> opened(part.id, mode);
      if (opened.status() == Status::ObjectErased) continue;
      if (!opened) return opened.status();
      if (Status status = action(*opened); failed(status)) return status;
    }
    return Status::Ok;
  }

  void visitFields(const char* name, KyDbFields& fields);  // the ids: parts are objects of their own in a file
  void visitParts(const std::function<void(KyDbPart&)>& visit) {
    for (KyDbPart& part : m_parts) visit(part);
  }

 private:
  std::vector<KyDbPart> m_parts;
};

// An entity whose own data nobody reads: a list of entities that it draws and explodes into.
class KyDbStoredEntity : public KyDbEntity {
  KYRX_CLASS(KyDbStoredEntity, KyDbEntity)
  Status appendPart(std::unique_ptr<KyDbEntity>& part);  // taken over on Ok
  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;
  void visitParts(const std::function<void(KyDbPart&)>& visit) override { m_parts.visitParts(visit); }

 private:
  KyDbPartList m_parts;
};

#define KYDB_STORED_ENTITY(Class, Base) \
  class Class : public Base {           \
    KYDB_OBJECT(Class, Base)            \
  };

KYDB_STORED_ENTITY(KyDbRegion, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbArcAlignedText, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDb3dSolid, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbBody, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbSurface, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbSweptSurface, KyDbSurface)
KYDB_STORED_ENTITY(KyDbRevolvedSurface, KyDbSurface)
KYDB_STORED_ENTITY(KyDbPlaneSurface, KyDbSurface)
KYDB_STORED_ENTITY(KyDbLoftedSurface, KyDbSurface)
KYDB_STORED_ENTITY(KyDbExtrudedSurface, KyDbSurface)
KYDB_STORED_ENTITY(KyDbPolyFaceMesh, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbPolyFaceMeshVertex, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbPolygonMesh, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbPolygonMeshVertex, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbFaceRecord, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbDwfReference, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbLight, KyDbStoredEntity)
KYDB_STORED_ENTITY(KyDbCamera, KyDbStoredEntity)

class KyDbProxyEntity : public KyDbStoredEntity {
  KYDB_OBJECT(KyDbProxyEntity, KyDbStoredEntity)
  bool isAProxy() const override { return true; }
};

class KyDbShape : public KyDbStoredEntity {
  KYDB_OBJECT(KyDbShape, KyDbStoredEntity)
  KYDB_ONLY_PROPERTIES((KyDbNormal, normal, setNormal), (double, thickness, setThickness, 0.0))
};
