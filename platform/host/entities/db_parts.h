// Entities that hold other objects: vertices of polylines, and entities that are only known by what they explode into.
#pragma once

#include "platform/host/entities/db_entity.h"

// The objects that an entity holds, in order. They are reached the same way whether they are resident or not, and
// whoever has them open.
class KyDbPartList {
 public:
  int length() const { return static_cast<int>(m_parts.size()); }
  KyDbObjectId idAt(int index) const { return m_parts[static_cast<std::size_t>(index)].id; }
  KyDbObject* looseAt(int index) const { return m_parts[static_cast<std::size_t>(index)].object.get(); }
  KyDbObject* at(int index) const { return m_parts[static_cast<std::size_t>(index)].get(); }  // null for an erased one
  // Taken over on Ok. With a resident owner the part is resident then, and open for write until it is closed.
  Status append(KyDbObject& owner, std::unique_ptr<KyDbObject>& part);
  template <class T>
  Status append(KyDbObject& owner, std::unique_ptr<T>& part) {
    std::unique_ptr<KyDbObject> object = std::move(part);
    const Status status = append(owner, object);
    part.reset(static_cast<T*>(object.release()));  // still the caller's after a failure
    return status;
  }
  template <class T>
  Status appendAndClose(KyDbObject& owner, std::unique_ptr<T>& part) {
    T* object = part.get();
    if (Status status = append(owner, part); failed(status)) return status;
    return object->close();
  }

  // Calls action(part) for each that is not erased, until an answer is not Ok.
  template <class T, class Action>
  Status forEach(Action action) const {
    for (const KyDbPart& part : m_parts)
      if (auto* object = static_cast<T*>(part.get()))
        if (Status status = action(*object); failed(status)) return status;
    return Status::Ok;
  }
  // Erases those that isUnwanted(part) names.
  template <class T, class IsUnwanted>
  void removeIf(IsUnwanted isUnwanted) {
    std::erase_if(m_parts, [&](KyDbPart& part) {
      auto* object = static_cast<T*>(part.get());
      if (!object || !isUnwanted(*object)) return false;
      if (KyDbOpened<KyDbObject> opened(part.id, OpenMode::Write); opened) (void)opened->erase();
      return true;
    });
  }

  void visitFields(const char* name, KyDbFields& fields) { fields.list(name, m_parts); }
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
