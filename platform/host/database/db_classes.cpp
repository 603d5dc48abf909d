// The list of all classes that a drawing can hold: what stands here can be saved and loaded.
#include <algorithm>
#include <cstring>
#include <unordered_map>

#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_dim_assoc.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_field.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/database/db_filter.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/entities/db_face.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/entities/db_mline.h"
#include "platform/host/entities/db_ole.h"
#include "platform/host/entities/db_parts.h"
#include "platform/host/entities/db_polyline.h"
#include "platform/host/entities/db_spline.h"
#include "platform/host/entities/db_underlay.h"

// clang-format off
#define KYDB_CLASSES(X)                                                                                       \
  X(KyDbAttributeDefinition) X(KyDbAttribute)                                                                 \
  X(KyDbBlockReference) X(KyDbTable) X(KyDbMInsertBlock) X(KyDbMLeader)                                       \
  X(KyDbDictionary) X(KyDbXrecord) X(KyDbGroup) X(KyDbMlineStyle) X(KyDbSortentsTable)                        \
  X(KyDbDimAssoc)                                                                                             \
  X(KyDbRotatedDimension) X(KyDbAlignedDimension) X(KyDb3PointAngularDimension) X(KyDbArcDimension)           \
  X(KyDb2LineAngularDimension) X(KyDbRadialDimension) X(KyDbRadialDimensionLarge) X(KyDbDiametricDimension)   \
  X(KyDbOrdinateDimension)                                                                                    \
  X(KyDbLine) X(KyDbRay) X(KyDbXline) X(KyDbPoint) X(KyDbCircle) X(KyDbArc) X(KyDbEllipse)                    \
  X(KyDbFace) X(KyDbSolid) X(KyDbTrace)                                                                       \
  X(KyDbField)                                                                                                \
  X(KyDbSpatialFilter)                                                                                        \
  X(KyDbHatch)                                                                                                \
  X(KyDbRasterImageDef) X(KyDbRasterImageDefReactor) X(KyDbRasterImage) X(KyDbWipeout)                        \
  X(KyDbLayout) X(KyDbViewport)                                                                               \
  X(KyDbLeader) X(KyDbFcf)                                                                                    \
  X(KyDbMline)                                                                                                \
  X(KyDbOle2Frame)                                                                                            \
  X(KyDbProxyEntity) X(KyDbShape) X(KyDbRegion) X(KyDbArcAlignedText) X(KyDb3dSolid) X(KyDbBody)              \
  X(KyDbSurface) X(KyDbSweptSurface) X(KyDbRevolvedSurface) X(KyDbPlaneSurface) X(KyDbLoftedSurface)          \
  X(KyDbExtrudedSurface)                                                                                      \
  X(KyDbPolyFaceMesh) X(KyDbPolyFaceMeshVertex) X(KyDbPolygonMesh) X(KyDbPolygonMeshVertex) X(KyDbFaceRecord) \
  X(KyDbDwfReference) X(KyDbLight) X(KyDbCamera)                                                              \
  X(KyDbPolyline) X(KyDb2dVertex) X(KyDb3dPolylineVertex) X(KyDb2dPolyline) X(KyDb3dPolyline)                 \
  X(KyDbSpline) X(KyDbHelix)                                                                                  \
  X(KyDbBlockTable) X(KyDbLayerTable) X(KyDbLinetypeTable) X(KyDbTextStyleTable) X(KyDbDimStyleTable)         \
  X(KyDbViewTable) X(KyDbUCSTable) X(KyDbRegAppTable) X(KyDbViewportTable)                                    \
  X(KyDbLayerTableRecord) X(KyDbLinetypeTableRecord) X(KyDbTextStyleTableRecord) X(KyDbDimStyleTableRecord)   \
  X(KyDbRegAppTableRecord) X(KyDbUCSTableRecord) X(KyDbViewTableRecord) X(KyDbViewportTableRecord)            \
  X(KyDbBlockTableRecord)                                                                                     \
  X(KyDbText) X(KyDbMText)                                                                                    \
  X(KyDbDgnDefinition) X(KyDbDgnReference)
// clang-format on

#define KYDB_IS_A(Class) \
  const KyRxClass* Class::isA() const { return &s_class; }
KYDB_CLASSES(KYDB_IS_A)
#undef KYDB_IS_A

namespace {

struct Makers {
  KyDbObject* (*create)();
  KyDbObject* (*copy)(const KyDbObject&);
};

struct ClassList {
  std::vector<const KyRxClass*> byName;
  std::unordered_map<const KyRxClass*, Makers> makers;

  ClassList() {
#define KYDB_ADD(Class) add<Class>();
    KYDB_CLASSES(KYDB_ADD)
#undef KYDB_ADD
    std::ranges::sort(byName,
                      [](const KyRxClass* a, const KyRxClass* b) { return std::strcmp(a->name(), b->name()) < 0; });
  }
  template <class Class>
  void add() {
    byName.push_back(&Class::s_class);
    makers[&Class::s_class] = {
        []() -> KyDbObject* { return new Class; },
        [](const KyDbObject& object) -> KyDbObject* { return new Class(static_cast<const Class&>(object)); }};
  }
};

const ClassList& classList() {
  static const ClassList list;
  return list;
}

}  // namespace

KyRxObjectBase* KyRxClass::create() const {
  const auto at = classList().makers.find(this);
  return at == classList().makers.end() ? nullptr : at->second.create();
}

std::unique_ptr<KyDbObject> KyDbObject::copy() const {
  const auto at = classList().makers.find(isA());
  return std::unique_ptr<KyDbObject>(at == classList().makers.end() ? nullptr : at->second.copy(*this));
}

const std::vector<const KyRxClass*>& kydbClasses() { return classList().byName; }

const KyRxClass* kydbFindClass(std::string_view name) {
  const auto& classes = kydbClasses();
  auto at = std::ranges::lower_bound(classes, name, {}, [](const KyRxClass* c) { return std::string_view(c->name()); });
  return at != classes.end() && (*at)->name() == name ? *at : nullptr;
}
