/*
 * Keeps the boundary by which a block reference is clipped, and attaches such filters to
 * references. A filter's definition is stored and handed back as given, except that the normal
 * goes through KyDbNormal, and visitFields carries it to and from a file. The manager works on the
 * reference's own list of filters, which holds at most one per exact class after an add.
 */
#include "platform/host/database/db_filter.h"

Status KyDbSpatialFilter::setDefinition(const KyArray<KyGePoint2d>& points, const KyGeVector3d& normal,
                                        double elevation, double frontDistance, double backDistance, bool enabled) {
  if (points.length() < 2) return Status::Refused;
  m_points = points.items();
  m_normal = KyDbNormal(normal);
  m_elevation = elevation;
  m_frontDistance = frontDistance;
  m_backDistance = backDistance;
  m_enabled = enabled;
  return Status::Ok;
}

Status KyDbSpatialFilter::getDefinition(KyArray<KyGePoint2d>& points, KyGeVector3d& normal, double& elevation,
                                        double& frontDistance, double& backDistance, bool& enabled) const {
  points.items() = m_points;
  normal = m_normal;
  elevation = m_elevation;
  frontDistance = m_frontDistance;
  backDistance = m_backDistance;
  enabled = m_enabled;
  return Status::Ok;
}

void KyDbSpatialFilter::getClipSpaceToWCSMatrix(KyGeMatrix3d& matrix) const { matrix.setToPlaneToWorld(m_normal); }

void KyDbSpatialFilter::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.list("points", m_points);
  fields.field("normal", m_normal);
  fields.field("elevation", m_elevation);
  fields.field("frontDistance", m_frontDistance);
  fields.field("backDistance", m_backDistance);
  fields.field("enabled", m_enabled);
  fields.field("inverseBlockTransform", m_inverseBlockTransform);
}

Status KyDbIndexFilterManager::addFilter(KyDbBlockReference* reference, KyDbFilter* filter) {
  if (!reference || !filter) return Status::NullObject;
  // Taken once, at this moment: moving the reference later does not change the stored inverse.
  if (auto* spatial = KyDbSpatialFilter::cast(filter))
    spatial->m_inverseBlockTransform = reference->blockTransform().inverse();
  // Compares exact classes, so a filter of another class stays, even a base or derived one.
  reference->m_filters.removeIf<KyDbFilter>([&](const KyDbFilter& old) { return old.isA() == filter->isA(); });
  std::unique_ptr<KyDbObject> part(filter);
  Status status = reference->m_filters.append(*reference, part);
  (void)part.release();  // after a failure it is still the caller's
  return status;
}

Status KyDbIndexFilterManager::getFilter(const KyDbBlockReference* reference, const KyRxClass* filterClass,
                                         OpenMode mode, KyDbFilter*& filter) {
  filter = nullptr;
  if (!reference) return Status::NullObject;
  for (int i = 0; i < reference->m_filters.length(); ++i) {
    KyDbObject* found = reference->m_filters.at(i);
    // Unlike addFilter this accepts derived classes: asking for KyDbFilter finds the first filter
    // of whatever kind.
    if (!found || !found->isA()->isDerivedFrom(filterClass)) continue;
    // A filter in a drawing is opened in the given mode and may fail to open; one outside is
    // handed out directly, and mode plays no part.
    if (found->isResident()) return kydbOpenObject(filter, found->objectId(), mode);
    filter = static_cast<KyDbFilter*>(found);
    return Status::Ok;
  }
  return Status::KeyNotFound;
}
