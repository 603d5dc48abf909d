/*
 * Carries coordinate systems between design elements and the UCS records of a drawing, and reads
 * and writes their axes. One array holds the axes for 2D and 3D with a different layout for each,
 * so the getters and fromDwgEntity have to agree on it. The origin is not in that array but in the
 * range of the element, which is a single point.
 */
#include "v7/element/acs.h"

#include "common/drawing/ucs.h"
#include "core/session/losses.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"
#include "v7/geometry/design_cube.h"

// In 2D the third number already belongs to the Y axis, so it must not be taken for a Z part.
KyGeVector3d MsV7Acs::getXAxis() const { return {m_axes[0], m_axes[1], m_is3D ? m_axes[2] : 0.0}; }

// A 2D system turned by 90 degrees is stored as 0, 1, -1, 0: X is (0, 1) and Y is (-1, 0).
KyGeVector3d MsV7Acs::getYAxis() const {
  return m_is3D ? KyGeVector3d(m_axes[3], m_axes[4], m_axes[5]) : KyGeVector3d(m_axes[2], m_axes[3], 0.0);
}

// All nine numbers are in the file for 2D as well; at 8 bytes each they fill the 36 words of
// bodyWords.
void MsV7Acs::readBody(MsV7FieldReader& reader) {
  for (double& value : m_axes) reader.vax(value);
}
void MsV7Acs::writeBody(MsV7FieldWriter& writer) {
  for (double value : m_axes) writer.vax(value);
}

Status MsV7Acs::registerWith(MsV7Database& database) { return database.registerElement(*this); }

Status MsV7Acs::fromDwgEntity(const KyDbObject* object, bool& handled) {
  if (Status status = MsV7Element::fromDwgEntity(object, handled); failed(status) || !handled) return status;
  // Cleared so that each early return below says the record was not taken; it is set again only
  // when the axes are stored.
  handled = false;
  if (!object || object->isA() != KyDbUCSTableRecord::desc()) return Status::Ok;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;
  const auto& record = static_cast<const KyDbUCSTableRecord&>(*object);
  setName(file->makeUcsName(record.name(), MsV7Database::NameSide::V7));
  const KyGePoint3d origin = convertPointDwg2Dgn(record.origin(), GlobalOrigin::Add);
  setRange(origin, origin);
  if (!isInsideDesignPlane(origin, m_is3D)) {
    recordLoss(MsLoss::FarUcs, record.name());
    return Status::Ok;
  }
  // Z is computed from the other two, and a 2D design can only hold a system whose Z is along its
  // own.
  const KyGeVector3d x = record.xAxis().normal(), y = record.yAxis().normal(), z = x.crossProduct(y).normal();
  if (!m_is3D && !z.isParallelTo(KyGeVector3d::kUnitZ)) {
    recordLoss(MsLoss::TiltedUcs, record.name());
    return Status::Ok;
  }
  if (m_is3D) {
    m_axes = {x.x, x.y, x.z, y.x, y.y, y.z, z.x, z.y, z.z};
  } else {
    // The five numbers not listed become zero.
    m_axes = {x.x, x.y, y.x, y.y};
  }
  handled = true;
  return Status::Ok;
}

Status MsV7Acs::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::InvalidInput;
  const KyGeVector3d x = getXAxis(), y = getYAxis();
  // Ok without an object: the caller gets no record and no error.
  if (!areUcsAxes(x, y)) return Status::Ok;  // damaged: left out
  auto record = std::make_unique<KyDbUCSTableRecord>();
  const KyString& name = getName().isEmpty() ? kAnonymousUcsName : getName();
  if (Status status = record->setName(file->makeUcsName(name, MsV7Database::NameSide::Host)); failed(status)) {
    return status;
  }
  record->setOrigin(convertPointDgn2Dwg(getOrigin()));
  record->setXAxis(x);
  record->setYAxis(y);
  object = std::move(record);
  return Status::Ok;
}
