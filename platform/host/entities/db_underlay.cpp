#include "platform/host/entities/db_underlay.h"

#include "platform/host/database/db_database.h"
#include "platform/host/runtime/dgnio_interfaces.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"

namespace {

constexpr double kRounding = 1e-6;  // of the axes of a matrix that is a rotation, scale and mirror

bool isRotationAndScale(const KyGeMatrix3d& matrix) {
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  matrix.getAxes(origin, x, y, z);
  if (!(x.length() > 0.0) || !(y.length() > 0.0) || !(z.length() > 0.0)) return false;
  x = x / x.length();
  y = y / y.length();
  z = z / z.length();
  return std::abs(x.dotProduct(y)) <= kRounding && std::abs(y.dotProduct(z)) <= kRounding &&
         std::abs(z.dotProduct(x)) <= kRounding;
}

}  // namespace

KyString KyDbUnderlayDefinition::activeFileName() const {
  if (fileExists(m_sourceFileName)) return m_sourceFileName;
  KyString found;
  return succeeded(hostServices().findFile(m_sourceFileName, 1, found)) ? found : KyString();
}

Status KyDbUnderlayDefinition::load(const KyString&) {
  KyString path = activeFileName();
  if (path.isEmpty() || !isFileAccepted(path)) return Status::FileNotFound;
  m_item = std::make_shared<const KyDbUnderlayItem>(m_itemName);
  return Status::Ok;
}

KyString KyDbUnderlayDefinition::dictionaryKey(const KyRxClass* definitionClass) {
  return definitionClass == KyDbDgnDefinition::desc() ? KyString(L"DGN_UNDERLAYS") : KyString(L"UNDERLAYS");
}

// Who reads design files decides whether this is one; while nobody does, that it exists must be enough.
bool KyDbDgnDefinition::isFileAccepted(const KyString& path) const {
  IKyDbDgnIO* reader = KyDbDgnIOServices::dgnIOHost();
  if (!reader) return true;
  DgnFileHandle file = reader->loadFile(path.c_str(), path.c_str(), 1, 0);
  if (!file || file == reinterpret_cast<DgnFileHandle>(~std::uintptr_t{0})) return false;
  reader->closeFile(file);
  return true;
}

Status KyDbUnderlayReference::setPosition(const KyGePoint3d& position) {
  m_transform.setTranslationPart(position.toVector());
  return Status::Ok;
}

KyGeScale3d KyDbUnderlayReference::scaleFactors() const {
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  m_transform.getAxes(origin, x, y, z);
  return {m_transform.determinant() < 0.0 ? -x.length() : x.length(), y.length(), z.length()};
}

Status KyDbUnderlayReference::setScaleFactors(const KyGeScale3d& factors) {
  if (factors.x == 0.0 || factors.y == 0.0 || factors.z == 0.0) return Status::Refused;
  KyGePoint3d origin;
  KyGeVector3d x, y, z;
  m_transform.getAxes(origin, x, y, z);
  KyGeScale3d now = scaleFactors();
  m_transform.setAxes(origin, x * (factors.x / now.x), y * (factors.y / now.y), z * (factors.z / now.z));
  return Status::Ok;
}

KyGeVector3d KyDbUnderlayReference::normal() const {
  return KyGeVector3d{0.0, 0.0, 1.0}.transformBy(m_transform).normal();
}

Status KyDbUnderlayReference::setNormal(const KyGeVector3d& normal) {
  KyGePoint3d origin = position();
  KyGeMatrix3d turn = this->normal().rotateTo(KyDbNormal(normal), KyGeVector3d::kUnitX);
  m_transform = turn * m_transform;
  return setPosition(origin);
}

Status KyDbUnderlayReference::setTransform(const KyGeMatrix3d& matrix) {
  if (!isRotationAndScale(matrix)) return Status::InvalidInput;
  m_transform = matrix;
  return Status::Ok;
}

Status KyDbUnderlayReference::setClipBoundary(const KyArray<KyGePoint2d>& points) {
  if (points.length() == 1) return Status::Refused;
  m_clipBoundary = points;
  return Status::Ok;
}

int KyDbUnderlayReference::layerCount(const KyDbUnderlayItem*) const { return 0; }

Status KyDbUnderlayReference::transformBy(const KyGeMatrix3d& matrix) {
  return failed(setTransform(matrix * m_transform)) ? Status::CannotTransform : Status::Ok;
}

Status KyDbUnderlayReference::getGeomExtents(KyDbExtents& extents) const {
  if (m_clipBoundary.isEmpty()) return Status::NoExtents;
  std::vector<KyGePoint2d> corners = m_clipBoundary.items();
  if (corners.size() == 2)
    corners = {corners[0], {corners[1].x, corners[0].y}, corners[1], {corners[0].x, corners[1].y}};
  extents = KyDbExtents();
  for (const KyGePoint2d& corner : corners)
    extents.addPoint(KyGePoint3d{corner.x, corner.y, 0.0}.transformBy(m_transform));
  return Status::Ok;
}

void KyDbUnderlayReference::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.field("transform", m_transform);
  fields.list("clipBoundary", m_clipBoundary.items());
}
