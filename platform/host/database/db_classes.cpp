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

namespace {

struct Makers {
  KyDbObject* (*create)();
  KyDbObject* (*copy)(const KyDbObject&);
};

struct ClassList {
  std::vector<const KyRxClass*> byName;
  std::unordered_map<const KyRxClass*, Makers> makers;

  template <class... Classes>
  static ClassList of() {
    ClassList list;
    (list.add(&Classes::s_class, {[]() -> KyDbObject* { return new Classes; },
                                  [](const KyDbObject& object) -> KyDbObject* {
                                    return new Classes(static_cast<const Classes&>(object));
                                  }}),
     ...);
    std::ranges::sort(list.byName,
                      [](const KyRxClass* a, const KyRxClass* b) { return std::strcmp(a->name(), b->name()) < 0; });
    return list;
  }
  void add(const KyRxClass* described, const Makers& make) {
    byName.push_back(described);
    makers.emplace(described, make);
  }
};

const ClassList& classList() {
  static const ClassList list = ClassList::of<
      // clang-format off
    KyDbAttributeDefinition, KyDbAttribute,
    KyDbBlockReference, KyDbTable, KyDbMInsertBlock, KyDbMLeader,
    KyDbDictionary, KyDbXrecord, KyDbGroup, KyDbMlineStyle, KyDbSortentsTable,
    KyDbDimAssoc,
    KyDbRotatedDimension, KyDbAlignedDimension, KyDb3PointAngularDimension, KyDbArcDimension, KyDb2LineAngularDimension, KyDbRadialDimension, KyDbRadialDimensionLarge, KyDbDiametricDimension, KyDbOrdinateDimension,
    KyDbLine, KyDbRay, KyDbXline, KyDbPoint, KyDbCircle, KyDbArc, KyDbEllipse,
    KyDbFace, KyDbSolid, KyDbTrace,
    KyDbField,
    KyDbSpatialFilter,
    KyDbHatch,
    KyDbRasterImageDef, KyDbRasterImageDefReactor, KyDbRasterImage, KyDbWipeout,
    KyDbLayout, KyDbViewport,
    KyDbLeader, KyDbFcf,
    KyDbMline,
    KyDbOle2Frame,
    KyDbProxyEntity, KyDbShape, KyDbRegion, KyDbArcAlignedText, KyDb3dSolid, KyDbBody,
    KyDbSurface, KyDbSweptSurface, KyDbRevolvedSurface, KyDbPlaneSurface, KyDbLoftedSurface, KyDbExtrudedSurface,
    KyDbPolyFaceMesh, KyDbPolyFaceMeshVertex, KyDbPolygonMesh, KyDbPolygonMeshVertex, KyDbFaceRecord,
    KyDbDwfReference, KyDbLight, KyDbCamera,
    KyDbPolyline, KyDb2dVertex, KyDb3dPolylineVertex, KyDb2dPolyline, KyDb3dPolyline,
    KyDbSpline, KyDbHelix,
    KyDbBlockTable, KyDbLayerTable, KyDbLinetypeTable, KyDbTextStyleTable, KyDbDimStyleTable, KyDbViewTable, KyDbUCSTable, KyDbRegAppTable, KyDbViewportTable,
    KyDbLayerTableRecord, KyDbLinetypeTableRecord, KyDbTextStyleTableRecord, KyDbDimStyleTableRecord, KyDbRegAppTableRecord, KyDbUCSTableRecord, KyDbViewTableRecord, KyDbViewportTableRecord, KyDbBlockTableRecord,
    KyDbText, KyDbMText,
    KyDbDgnDefinition, KyDbDgnReference
      // clang-format on
      >();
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
