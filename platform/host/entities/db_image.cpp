/*
 * Keeps the picture file and pixel size of a raster image definition, and the placement, clipping
 * and outline of the images and wipeouts that refer to it. A definition resolves its file name
 * again at each read, and caches the size it finds. An image asks its definition for that size to
 * turn clip pixels into fractions of its u and v vectors. Extents and drawing both start from
 * outline(), which calls the virtual toUnitSquare(), so a wipeout differs only in that conversion.
 */
#include "platform/host/entities/db_image.h"

#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "platform/system/images.h"
#include "platform/system/paths.h"

namespace {

constexpr const wchar_t* kDictionary = L"IMAGES";
// The dots belong to the entries, because they are compared with the whole extension that
// splitPath() gives, ignoring case.
constexpr const wchar_t* kRefusedKinds[] = {L".PDF", L".COT", L".P", L".RS", L".RGB", L".TG4"};

// One switch shared by the whole program, not one per reactor.
bool areNotificationsOn = true;

}  // namespace

bool kyismIsImageModulePresent() { return isModuleLoaded(L"kyismobj21.qmx"); }

// A name without a drive counts from the drawing, as that of an external reference does.
KyString KyDbRasterImageDef::activeFileName() const {
  if (m_sourceFileName.isEmpty()) return {};
  const PathParts parts = splitPath(m_sourceFileName);
  KyString own, found;
  // The folder of the drawing comes first, then the name as it stands, and the host's search last.
  // A drawing whose file name can't be had skips the first step.
  if (parts.drive.isEmpty() && database() && succeeded(database()->getFilename(own))) {
    // For "pics\a.png" in a drawing in C:\jobs this tries C:\jobs\pics\a.png, then C:\jobs\a.png.
    for (const KyString& name : {m_sourceFileName, parts.fileName()}) {
      const KyString beside = splitPath(fullPath(own)).folderPath() + name;
      // A leading backslash marks a name that already starts at a root, so it isn't joined to the
      // drawing's folder.
      if (!m_sourceFileName.startsWith(L"\\") && fileExists(beside)) return fullPath(beside);
    }
  }
  if (fileExists(m_sourceFileName)) return m_sourceFileName;
  return succeeded(hostServices().findFile(m_sourceFileName, 2, found)) ? found : KyString();
}

Status KyDbRasterImageDef::setSourceFileName(const KyString& path) {
  m_sourceFileName = path;
  // Clearing m_isSizeSought lets size() look for a file again as long as the size is still (1, 1).
  m_isLoaded = m_isSizeSought = false;
  if (!kyismIsImageModulePresent()) return Status::Refused;
  KyString extension = splitPath(path).extension;
  for (const wchar_t* kind : kRefusedKinds)
    if (extension.equalsNoCase(kind)) return Status::Refused;
  return activeFileName().isEmpty() ? Status::FileNotFound : Status::Ok;
}

bool KyDbRasterImageDef::readSize() const {
  // Set before the attempt, so that a failure counts too and size() doesn't search the disk at
  // each call.
  m_isSizeSought = true;
  const std::optional<ImageSize> size = imageFileSize(activeFileName());
  // A zero side is refused because toUnitSquare() divides by both. On failure m_size keeps its
  // earlier value.
  if (!size || size->width == 0 || size->height == 0) return false;
  m_size = {static_cast<double>(size->width), static_cast<double>(size->height)};
  return true;
}

KyDbPixelSize KyDbRasterImageDef::size() const {
  if (m_size == KyDbPixelSize() && !m_isSizeSought) (void)readSize();  // without a file it stays as it is
  return m_size;
}

Status KyDbRasterImageDef::loadImage() {
  // Reads the file even if the size is known, so a changed picture gets its new size here.
  m_isLoaded = readSize();
  return m_isLoaded ? Status::Ok : Status::FileNotFound;
}

Status KyDbRasterImageDef::unloadImage(bool) {
  m_isLoaded = false;
  return Status::Ok;
}

void KyDbRasterImageDef::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  fields.field("sourceFileName", m_sourceFileName);
  visitProperties(fields);
  fields.field("width", m_size.width);
  fields.field("height", m_size.height);
  // Written as a negation so that a NaN is refused along with zero and negative sizes.
  if (fields.isReading() && !(m_size.width > 0.0 && m_size.height > 0.0)) fields.refuse("width");
  fields.field("isLoaded", m_isLoaded);
}

KyDbObjectId KyDbRasterImageDef::imageDictionary(const KyDbDatabase* database) {
  KyDbObjectId id;
  auto* root = database ? kydbPeek<KyDbDictionary>(database->namedObjectsId()) : nullptr;
  return root && succeeded(root->getAt(kDictionary, id)) ? id : KyDbObjectId();
}

Status KyDbRasterImageDef::createImageDictionary(KyDbDatabase* database, KyDbObjectId& dictionary) {
  if (!database) return Status::NullObject;
  // Puts a null id into the result when there is no dictionary yet, so the failures below leave it
  // null.
  dictionary = imageDictionary(database);
  if (!dictionary.isNull()) return Status::Ok;
  KyDbOpened<KyDbDictionary> root(database->namedObjectsId(), OpenMode::Write);
  if (!root) return root.status();
  KyDbOpened<KyDbDictionary> made = root->setAt(kDictionary, std::make_unique<KyDbDictionary>());
  if (made) dictionary = made->objectId();
  return made.status();
}

KyString KyDbRasterImageDef::suggestName(const KyDbDictionary* dictionary, const KyString& path) {
  constexpr std::size_t kMaxLength = 2000;  // callers have room for 2049 characters
  // The cut leaves 49 characters for the number, more than the digits of an int can take.
  KyString bare = splitPath(path).name.left(kMaxLength);
  if (bare.isEmpty()) bare = L"IMAGE";
  KyString name = bare;
  // With "tree" and "tree1" taken, tree.png gets "tree2". Without a dictionary the bare name is
  // returned unchecked.
  for (int number = 1; dictionary && dictionary->has(name); ++number) name = bare + std::to_wstring(number);
  return name;
}

void KyDbRasterImageDefReactor::setEnable(bool enable) { areNotificationsOn = enable; }
bool KyDbRasterImageDefReactor::isEnabled() { return areNotificationsOn; }

KyDbPixelSize KyDbRasterImage::imageSize(bool) const {
  auto* definition = kydbPeek<KyDbRasterImageDef>(m_definition);
  // A missing definition gives the default (1, 1), which keeps the division in toUnitSquare()
  // defined.
  return definition ? definition->size() : KyDbPixelSize();
}

Status KyDbRasterImage::setDisplayOption(ImageOption option, bool on) {
  int bit = static_cast<int>(option);
  // The options are a bit mask: from 5 (Show and Clip), turning Transparent on gives 13, and then
  // turning Clip off gives 9.
  m_options = on ? m_options | bit : m_options & ~bit;
  return Status::Ok;
}

void KyDbRasterImage::getOrientation(KyGePoint3d& origin, KyGeVector3d& u, KyGeVector3d& v) const {
  origin = m_origin;
  u = m_u;
  v = m_v;
}

Status KyDbRasterImage::setOrientation(const KyGePoint3d& origin, const KyGeVector3d& u, const KyGeVector3d& v) {
  // Parallel or zero vectors span no area and give no normal for plane(). The test comes before
  // the assignments, so a refusal changes nothing.
  if (u.crossProduct(v).length() == 0.0) return Status::Refused;
  m_origin = origin;
  m_u = u;
  m_v = v;
  return Status::Ok;
}

Status KyDbRasterImage::setClipPolygon(int kind, const KyArray<KyGePoint2d>& points) {
  // An empty array is accepted and removes the clipping; one or two points enclose nothing and are
  // refused.
  if (kind != kPolygon || (points.length() > 0 && points.length() < 3)) return Status::Refused;
  m_clipPolygon = points;
  return Status::Ok;
}

KyGePoint2d KyDbRasterImage::toUnitSquare(const KyGePoint2d& clipPoint) const {
  KyDbPixelSize size = imageSize();
  // Pixels run down from the top while v runs up from the origin, hence the subtraction. In an
  // image of 200 by 100, the pixel (50, 25) becomes (0.25, 0.75).
  return {clipPoint.x / size.width, 1.0 - clipPoint.y / size.height};
}

Status KyDbRasterImage::outline(KyArray<KyGePoint3d>& points) const {
  points.setLength(0);
  std::vector<KyGePoint2d> square{{0.0, 0.0}, {1.0, 0.0}, {1.0, 1.0}, {0.0, 1.0}};
  if (isClipped()) {
    square.clear();
    for (const KyGePoint2d& point : m_clipPolygon) square.push_back(toUnitSquare(point));
  }
  for (const KyGePoint2d& point : square) points.append(m_origin + m_u * point.x + m_v * point.y);
  return Status::Ok;
}

Status KyDbRasterImage::transformBy(const KyGeMatrix3d& matrix) {
  // Works on copies, since transformBy() changes its object in place. A matrix that flattens the
  // image is then refused with the old placement intact.
  KyGeVector3d u = m_u, v = m_v;
  KyGePoint3d origin = m_origin;
  Status status = setOrientation(origin.transformBy(matrix), u.transformBy(matrix), v.transformBy(matrix));
  return failed(status) ? Status::CannotTransform : Status::Ok;
}

Status KyDbRasterImage::getGeomExtents(KyDbExtents& extents) const {
  KyArray<KyGePoint3d> points;
  (void)outline(points);  // always answers Ok
  extents = KyDbExtents();
  for (const KyGePoint3d& point : points) extents.addPoint(point);
  return Status::Ok;
}

Status KyDbRasterImage::plane(KyGePlane& plane, Planarity& kind) const {
  plane = KyGePlane(m_origin, m_u.crossProduct(m_v));
  kind = Planarity::Planar;
  return Status::Ok;
}

bool KyDbRasterImage::worldDraw(KyGiWorldDraw* draw) const {
  KyArray<KyGePoint3d> points;
  (void)outline(points);  // always answers Ok
  // Taking the address of the first point needs a non-empty array; outline() provides it, as an
  // empty clip polygon falls back to the four corners.
  return draw->geometry().polygon(points.length(), &points[0]);
}

void KyDbRasterImage::visitFields(KyDbFields& fields) {
  BaseClass::visitFields(fields);
  visitProperties(fields);
  fields.field("origin", m_origin);
  fields.field("u", m_u);
  fields.field("v", m_v);
  fields.field("displayOptions", m_options);
  fields.list("clipPolygon", m_clipPolygon.items());
}

KyGePoint2d KyDbWipeout::toUnitSquare(const KyGePoint2d& clipPoint) const {
  // The top left corner (-0.5, -0.5) becomes (0, 1) and the bottom right (0.5, 0.5) becomes (1,
  // 0). No pixel size enters, so the definition isn't asked.
  return {clipPoint.x + 0.5, 0.5 - clipPoint.y};
}
