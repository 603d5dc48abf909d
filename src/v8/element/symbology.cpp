// The graphic base on the side of the drawing: layer, colour, linetype, weight and visibility, in both directions.
#include "common/drawing/host_xdata.h"
#include "core/session/losses.h"
#include "core/values/colors.h"
#include "core/values/standard_linetypes.h"
#include "core/values/tolerance.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_polyline.h"
#include "v8/element/graphic_element.h"
#include "v8/file/database.h"
#include "v8/tables/level.h"
#include "v8/tables/line_style.h"

namespace {

// A layer can lead to an element that is no level. Type and table are both checked before the
// cast, and anything else gives null.
const MsLevel* findLevelOfLayer(KyDbObjectId layer, const MsDatabase& file) {
  std::uint64_t id = 0;
  const MsElement* entry = file.findElementIdForDwgId(layer, id) ? file.findElement(id) : nullptr;
  const bool isLevel = entry && entry->getType() == dgntype::kTableEntry && entry->getLevelId() == dgntable::kLevels;
  return isLevel ? static_cast<const MsLevel*>(entry) : nullptr;
}

const MsLevel* findLevel(std::uint32_t levelId, const MsDatabase& file) {
  const MsLevels* levels = file.getLevelHeader();
  return levels ? levels->findById(levelId) : nullptr;
}

// A level can have made other objects beside its layer.
KyDbObjectId findLayerOfLevel(std::uint32_t levelId, MsDatabase& file) {
  KyDbObjectId layer;
  // The known answer comes first. Otherwise the first object of the level that opens as a layer is
  // taken and remembered, so the search runs once for each level. Layer zero is the last resort
  // and is not remembered, so a layer made later can still be found.
  if (file.findDwgLayerIdForLevel(levelId, layer)) return layer;
  KyDbObjectIdArray made;
  if (const MsLevel* level = findLevel(levelId, file);
      level && file.findDwgIdsForElement(level->getElementId(), made)) {
    for (KyDbObjectId candidate : made) {
      if (!KyDbOpened<KyDbLayerTableRecord>(candidate, OpenMode::Read)) continue;
      file.setDwgLayerIdForLevel(levelId, candidate);
      return candidate;
    }
  }
  return file.getLayerZeroId();
}

Status setLayer(KyDbEntity& entity, std::uint32_t levelId, bool isConstruction, MsDatabase& file) {
  const KyDbObjectId layer = findLayerOfLevel(levelId, file);
  KyDbObjectId twin;
  // A construction element goes to the twin of the layer if there is one, else to the layer
  // itself.
  return entity.setLayer(isConstruction && file.getConstructionLayer(layer, twin) ? twin : layer);
}

// Then it tells the dashes of the linetype, and a scale means those.
bool isStandardStyleDefined(std::uint32_t style, const MsDatabase& file) {
  const MsLineStyles* styles = file.getLineStyles();
  return styles && styles->findByName(linetypeOfStandardStyle(style));
}

// Modifiers count for named styles only. Every element has a record, and most hold no value: on all that is solid, by
// level or by cell they would say nothing.
Status applyModifiers(const MsGrElement& element, KyDbEntity& entity, MsDatabase& file) {
  const MsLineStyleModifiers* record = element.getModifiers();
  if (!record) return Status::Ok;
  const std::int32_t own = element.getLineStyle();
  // Compares with the linetype that the entity has now, so applyLineStyle must have set it before.
  const bool hasPattern =
      own != v8::kStyleByLevel && own != v8::kStyleByCell && entity.linetype() != file.getContinuousLinetypeId();
  // Without a pattern, a record goes on only if it has a flag other than the one for absolute
  // widths.
  if (!hasPattern && !(record->flags & ~MsLineStyleModifiers::kAbsoluteWidths)) return Status::Ok;
  const MsLevels* levels = file.getLevelHeader();
  // A style by level is replaced by that of the level, because the rules below differ for standard
  // and named styles.
  const std::int32_t style = levels ? levels->resolveLineStyle(own, element.getLevelId()) : own;
  double startWidth = 0.0, endWidth = 0.0;
  element.getStartWidth(startWidth);
  element.getEndWidth(endWidth);
  // The cast makes a negative style a very large number, so it is not mistaken for a standard one.
  if (static_cast<std::uint32_t>(style) < kStandardLineStyles) {
    if (style != 0 && std::max(startWidth, endWidth) > kTiny) recordLoss(MsLoss::DashWidth);
    // The sign is dropped before comparing: a scale of -1 counts as unscaled, one of 0.5 or -0.5
    // is set as 0.5.
    const bool isScaled = record->has(MsLineStyleModifiers::kScale) && std::abs(std::abs(record->scale) - 1) > kTiny;
    if (style == 0 || !isScaled) return Status::Ok;
    if (isStandardStyleDefined(static_cast<std::uint32_t>(style), file))
      return entity.setLinetypeScale(std::abs(record->scale));
    // The loss is only recorded; the entity is still converted.
    return recordLoss(MsLoss::DashScale), Status::Ok;
  }
  // A scale of almost zero is not passed on as a linetype scale.
  if (record->has(MsLineStyleModifiers::kScale) && std::abs(record->scale) > kTiny) {
    if (Status status = entity.setLinetypeScale(std::abs(record->scale)); failed(status)) return status;
  }
  // What the entity itself cannot express is kept beside it, where fromDwgEntity looks for it
  // through keptModifiers.
  return keepModifiersAsXData(*record, startWidth, endWidth, entity);
}

Status applyLineStyle(const MsGrElement& element, KyDbEntity& entity, MsDatabase& file) {
  if (KyDbPolyline* polyline = KyDbPolyline::cast(&entity)) polyline->setPlinegen(true);  // cannot fail
  KyDbObjectId linetype;
  // Overridden symbology in a shared cell comes from its instance, which is what by block means in
  // a drawing. The line style of the element is then not looked at.
  if (element.getSharedCellOverrides() & (celloverride::kSymbology | celloverride::kLineStyle)) {
    linetype = file.getByBlockLinetypeId();
  } else if (Status status = getDwgLinetypeId(static_cast<std::uint32_t>(element.getLineStyle()), linetype);
             failed(status)) {
    return status;
  }
  // A style without a linetype is drawn solid. The modifiers come last because they depend on the
  // linetype just set.
  const Status status = entity.setLinetype(linetype.isNull() ? file.getContinuousLinetypeId() : linetype);
  return failed(status) ? status : applyModifiers(element, entity, file);
}

}  // namespace

// ---- Export

Status MsGrElement::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = false;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  if (!entity) return Status::Ok;
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  if (Status status = convertColorDwg2Dgn(entity->color(), m_color, entity); failed(status)) return status;
  if (Status status = convertLineWeightDwg2Dgn(entity->lineWeight(), m_weight); failed(status)) return status;

  const MsLevel* level = findLevelOfLayer(entity->layer(), *file);
  // A layer that no level stands for puts the element on the default level.
  setLevelId(level ? level->getLevelId() : v8::kDefaultLevel);
  std::uint32_t style = 0;
  m_lineStyle = file->findLineStyleForDwgLinetype(entity->linetype(), style) ? static_cast<std::int32_t>(style) : 0;
  if (style >= kStandardLineStyles && m_lineStyle != v8::kStyleByCell) {
    if (const KyDbXData kept = keptModifiers(*entity); !kept.empty()) restoreModifiers(kept, modifiers());
  }
  // Comes after the kept modifiers, so that the present scale of the entity replaces one they
  // brought along. A scale of 1 sets no flag.
  if (std::abs(entity->linetypeScale() - 1.0) > kTiny) {
    modifiers().scale = entity->linetypeScale();
    modifiers().flags |= MsLineStyleModifiers::kScale;
  }
  setInvisible(entity->visibility() == Visibility::Invisible);
  // Nothing above sets handled to true; that is left to the base.
  return MsElement::fromDwgEntity(object, handled);
}

void MsGrElement::inheritLevelFromOwner(const KyDbEntity& entity, const KyDbEntity& owner) {
  MsDatabase* file = currentV8Database();
  // Only an entity on layer zero takes the level of its owner, as layer zero in a block means the
  // layer of the insert. If no level belongs to the layer of the owner, the level stays as it was.
  if (!file || entity.layer() != file->getLayerZeroId()) return;
  if (const MsLevel* level = findLevelOfLayer(owner.layer(), *file)) setLevelId(level->getLevelId());
}

// ---- Import

Status setEntityLayerForLevel(KyDbEntity& entity, std::uint32_t levelId, bool isConstruction) {
  MsDatabase* file = currentV8Database();
  // Without a current file the entity keeps its layer, and that is no failure.
  return file ? setLayer(entity, levelId, isConstruction, *file) : Status::Ok;
}

Status MsGrElement::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  KyDbEntity* entity = KyDbEntity::cast(object.get());
  // Colour is not set at this step but in finishDwgObject.
  return entity ? applySymbology(*entity) : Status::Ok;
}

bool MsGrElement::isUnseen() const { return isInvisible() || getElementClass() == v8::kHiddenClass; }

Status MsGrElement::applySymbology(KyDbEntity& entity) const {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::InvalidInput;
  // Visibility is only ever taken away here: an element that can be seen leaves the entity as it
  // is.
  if (isUnseen()) {
    if (Status status = entity.setVisibility(Visibility::Invisible); failed(status)) return status;
  }
  // Layer zero lets the entity follow the layer of the block reference, which is the meaning of an
  // overridden level. The construction class has no effect then.
  const Status onLayer = m_overrides & celloverride::kLevel
                             ? entity.setLayer(file->getLayerZeroId())
                             : setLayer(entity, m_levelId, getElementClass() == v8::kConstructionClass, *file);
  if (failed(onLayer)) return onLayer;
  if (Status status = applyLineStyle(*this, entity, *file); failed(status)) return status;
  // The general symbology flag covers the weight as well as the weight's own flag does. Linetype
  // and colour follow the same scheme.
  const bool weightByBlock = m_overrides & (celloverride::kSymbology | celloverride::kWeight);
  const int weight = weightByBlock ? lineweight::kByBlock : convertLineWeightDgn2Dwg(m_weight);
  return entity.setLineWeight(static_cast<std::int16_t>(weight));
}

Status MsGrElement::applyColorToEntity(KyDbObject& object) const {
  KyDbEntity* entity = KyDbEntity::cast(&object);
  if (!entity) return Status::Ok;
  // Colour index 0 is by block in a drawing.
  if (m_overrides & (celloverride::kSymbology | celloverride::kColor)) return entity->setColorIndex(0);
  KyCmColor color;
  if (Status status = convertColorDgn2Dwg(m_color, color); failed(status)) return status;
  return entity->setColor(color);
}

Status MsGrElement::finishDwgObject(KyDbObject& object) {
  if (Status status = applyColorToEntity(object); failed(status)) return status;
  return MsElement::finishDwgObject(object);
}

Status MsGrElement::applyToDwgObjects(const MsOpenEntities& entities) {
  for (KyDbEntity* entity : entities) {
    // The qualified name calls this very version even if a derived class overrides it, so the
    // entities get colour and base properties but no finishing for a special type.
    if (Status status = MsGrElement::finishDwgObject(*entity); failed(status)) return status;
  }
  return Status::Ok;
}

Status MsGrElement::postDwgEntity(std::unique_ptr<KyDbEntity> entity, KyDbBlockTableRecord& target,
                                  KyDbObjectIdArray& ids) {
  if (!entity) return Status::Ok;
  // The symbology has to be on the entity before it is moved away into the block; afterwards this
  // method no longer owns it.
  if (Status status = applySymbology(*entity); failed(status)) return status;
  return postConvertedEntity(this, std::move(entity), {.block = &target, .file = currentV8Database()}, ids);
}
