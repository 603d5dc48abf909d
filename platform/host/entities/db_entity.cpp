/*
 * Holds the properties that all entities share and gives them their defaults. A layer or linetype
 * that was never set stays a null id and is resolved against the database at each reading, so an
 * entity can be made before it is in a drawing. Setters that can refuse a value check it before
 * storing, and the old one then stays. The bool arguments have no effect here.
 */
#include "platform/host/entities/db_entity.h"

#include "platform/host/database/db_database.h"

// Starts from +Z and replaces it only if the length is usable, so zero, infinite and NaN vectors
// all keep +Z. (0, 0, 5) becomes (0, 0, 1).
KyDbNormal::KyDbNormal(const KyGeVector3d& vector) : KyDbNormal() {
  const double length = vector.length();
  if (length > 0.0 && std::isfinite(length)) static_cast<KyGeVector3d&>(*this) = vector / length;
}

// Outside a database an unset layer stays null.
KyDbObjectId KyDbEntity::layer() const { return m_layer.isNull() && database() ? database()->layerZeroId() : m_layer; }

KyString KyDbEntity::layerName() const {
  const auto* record = kydbPeek<KyDbLayerTableRecord>(layer());
  return record ? record->name() : L"0";
}

Status KyDbEntity::setLayer(KyDbObjectId id, bool, bool) {
  if (!kydbPeek<KyDbLayerTableRecord>(id)) return Status::NotALayer;
  m_layer = id;
  return Status::Ok;
}

Status KyDbEntity::setColor(const KyCmColor& color, bool) {
  m_color = color;
  return Status::Ok;
}

Status KyDbEntity::setColorIndex(std::uint16_t index, bool) { return m_color.setColorIndex(index); }

KyDbObjectId KyDbEntity::linetype() const {
  return m_linetype.isNull() && database() ? database()->byLayerLinetypeId() : m_linetype;
}

KyString KyDbEntity::linetypeName() const {
  const auto* record = kydbPeek<KyDbLinetypeTableRecord>(linetype());
  return record ? record->name() : L"ByLayer";
}

Status KyDbEntity::setLinetype(KyDbObjectId id, bool) {
  if (!kydbPeek<KyDbLinetypeTableRecord>(id)) return Status::WrongObjectType;
  m_linetype = id;
  return Status::Ok;
}

Status KyDbEntity::setLinetypeScale(double scale, bool) {
  // Written as a negation so that NaN is refused too.
  if (!(scale > 0.0)) return Status::InvalidInput;
  m_linetypeScale = scale;
  return Status::Ok;
}

Status KyDbEntity::setLineWeight(std::int16_t weight, bool) {
  // Accepts -3 to 211: the three named values, then 0 to 2.11 mm. Widths in between are not held
  // to a list.
  if (weight < lineweight::kDefault || weight > 211) return Status::InvalidInput;
  m_lineWeight = weight;
  return Status::Ok;
}

Status KyDbEntity::setTransparency(const KyCmTransparency& transparency, bool) {
  m_transparency = transparency;
  return Status::Ok;
}

Status KyDbEntity::setVisibility(Visibility visibility, bool) {
  m_visibility = visibility;
  return Status::Ok;
}

// Layer and linetype are read through their getters, so a default of the source is stored here as
// a definite id. The other values are copied as they are.
Status KyDbEntity::setPropertiesFrom(const KyDbEntity& entity, bool) {
  m_layer = entity.layer();
  m_linetype = entity.linetype();
  m_color = entity.m_color;
  m_linetypeScale = entity.m_linetypeScale;
  m_lineWeight = entity.m_lineWeight;
  m_transparency = entity.m_transparency;
  m_visibility = entity.m_visibility;
  return Status::Ok;
}

Status KyDbEntity::explode(std::vector<std::unique_ptr<KyDbObject>>&) const { return Status::NotApplicable; }

// Having no plane is an answer, not a failure: it is told by the kind, while the status is Ok.
Status KyDbEntity::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane();
  kind = Planarity::NonPlanar;
  return Status::Ok;
}

// Visits the stored ids, not the resolved ones, so an unset layer remains unset.
void KyDbEntity::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.field("layer", m_layer);
  fields.field("color", m_color);
  fields.field("linetype", m_linetype);
  fields.field("linetypeScale", m_linetypeScale);
  fields.field("lineWeight", m_lineWeight);
  fields.field("transparency", m_transparency);
  fields.field("visibility", m_visibility);
}
