// Makes attachments of host images.

#include "common/images/image_clip.h"
#include "common/images/images.h"
#include "core/session/losses.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_image.h"
#include "platform/host/geometry/ge.h"
#include "platform/system/files.h"
#include "v7/annotation/raster.h"
#include "v7/element/host_level.h"
#include "v7/file/database.h"
#include "v7/reference/reference_path.h"

namespace {

// 0 to 100 with 50 neutral, against 0 to 255 with 128 neutral. Rounded up, since the import cuts off what is behind the
// point.
std::uint8_t byteOf(int percent) {
  // Adding 49 makes the integer division round up for values from 0 on.
  const auto dividedBy50 = [](int value) { return (value + 49) / 50; };
  // Both halves meet at 128: 50 gives 128, 51 gives 128 + 3 since 127 / 50 is rounded up, 25 gives
  // 64, 0 gives 0 and 100 gives 255. The clamp is for percentages outside that range.
  const int value = percent >= 50 ? 128 + dividedBy50((percent - 50) * 127) : dividedBy50(percent * 128);
  return static_cast<std::uint8_t>(std::clamp(value, 0, 255));
}

}  // namespace

// False, and the host is told, when there is none that the element can hold.
bool MsV7RasterRefAttachment::takeNames(const KyDbRasterImage& image) {
  const KyDbDatabase* drawing = image.isResident() ? image.database() : currentDwgDatabase();  // a moved copy
  const KyDbOpened<KyDbDictionary> dictionary(KyDbRasterImageDef::imageDictionary(drawing), OpenMode::Read);
  const KyDbOpened<KyDbRasterImageDef> definition(image.definition(), OpenMode::Read);
  // The names are taken only when dictionary, definition and entry are all there. Otherwise
  // m_fileName stays as it was, empty in a new element, and the next test records the loss.
  if (KyString name; dictionary && definition && succeeded(dictionary->nameAt(image.definition(), name))) {
    m_logicalName = name.left(23);  // a 0 byte ends the field
    m_fileName = makeRelativePath(findImageFile(*definition, *drawing), currentV7Database()->getFileName());
    m_isLoaded = definition->isLoaded();
  }
  if (m_fileName.isEmpty()) return recordLoss(MsLoss::FailedEntity, image), false;
  if (!fitFileName(m_fileName, kLongestFileName)) return recordLoss(MsLoss::LongFileName, m_fileName), false;
  // In a new element, a name proves that the definition was opened above, so it can be
  // dereferenced here.
  recordMissingImage(*definition);
  return true;
}

void MsV7RasterRefAttachment::addClip(const KyDbRasterImage& image) {
  MsPixelRing ring = image.clipPolygon().items();
  const auto fit = [&] {
    if (ring.size() <= kMostClipPoints) return;
    recordLossOnce(MsLoss::ThinnedClip, m_fileName);
    thinRing(ring, kMostClipPoints);
  };
  // Thinned before the conversion, and once more after it because of the points that it may add.
  // Losses go under m_fileName, so takeNames has to run before this method.
  fit();
  ring = toDgnBoundary(ring, image.imageSize(false).height);  // adds points where it crosses itself
  fit();
  auto clip = std::make_unique<MsV7RasterRefAttachment>(Part::Clip);
  clip->m_clipKind = ClipKind::Boundary;
  clip->m_clipPoints = std::move(ring);
  addChild(std::move(clip));
}

void MsV7RasterRefAttachment::addDisplay(const KyDbRasterImage& image) {
  if (image.fade() > 0) recordFileLoss(MsLoss::ImageFade, m_fileName);
  auto display = std::make_unique<MsV7RasterRefAttachment>(Part::Display);
  display->m_display.brightness = byteOf(image.brightness());
  display->m_display.contrast = byteOf(image.contrast());
  // The flag is set in both cases and alpha tells them apart: the image's own value when all of it
  // shows through, 255 when just the background does. With neither, the flag stays false and alpha
  // 0.
  if (const KyCmTransparency transparency = image.transparency();
      transparency.method() == TransparencyMethod::ByAlpha) {
    display->m_display.isTransparent = true;
    display->m_display.alpha = transparency.alpha();
  } else if (image.displayOption(ImageOption::Transparent)) {  // only its background
    display->m_display.isTransparent = true;
    display->m_display.alpha = 255;
  }
  addChild(std::move(display));
}

Status MsV7RasterRefAttachment::fromDwgEntity(const KyDbObject* object, bool& handled) {
  // Wherever an image is passed over, the result is Ok with this still false. Only the base class
  // call at the end gets the flag to change.
  handled = false;
  const KyDbRasterImage* image = KyDbRasterImage::cast(object);
  if (!image || !checkImageSize(*image)) return Status::Ok;
  MsV7Database* file = currentV7Database();
  if (!file) return Status::Busy;
  setLevel(findLevelOf(*image, *file));

  KyGePoint3d origin;
  KyGeVector3d u;
  KyGeVector3d v;
  image->getOrientation(origin, u, v);
  // Measured before z is dropped, and against each edge's own length, so that the size of the
  // image plays no part.
  const bool isFlat = std::abs(u.z) <= kTiny * u.length() && std::abs(v.z) <= kTiny * v.length();
  u.z = v.z = 0.0;  // as it looks from above
  m_placement.origin = convertPointDwg2Dgn(origin, GlobalOrigin::Add);
  m_placement.extentX = convertLengthDwg2Dgn(u.length());
  m_placement.extentY = convertLengthDwg2Dgn(v.length());
  m_placement.rotation = KyGeVector3d::kUnitX.angleTo(u, KyGeVector3d::kUnitZ);
  // The turn of v from the y axis less that of u from the x axis: 40 less 30 degrees is a skew of
  // 10. With 5 and 350 it is -345, which the next line turns into 15.
  m_placement.skew = KyGeVector3d::kUnitY.angleTo(v, KyGeVector3d::kUnitZ) - m_placement.rotation;
  if (m_placement.skew < 0.0) m_placement.skew += kTwoPi;
  const KyDbPixelSize size = image->imageSize(false);
  m_placement.pixelSizeX = image->scale().x * kMillimetresPerInch * size.width / m_placement.extentX;
  m_placement.pixelSizeY = image->scale().y * kMillimetresPerInch * size.height / m_placement.extentY;

  // The names come before the clip and the display, since their losses are recorded under the file
  // name. When this is false, the loss is already recorded.
  if (!takeNames(*image)) return Status::Ok;
  if (!isFlat) recordFileLoss(MsLoss::TiltedImage, m_fileName);
  // With z dropped, the edges of an upright image fall on one line or one of them vanishes, so
  // they span next to no area. The <= also catches an edge of length 0, where both sides are 0.
  if (u.crossProduct(v).length() <= kTiny * u.length() * v.length()) return Status::Ok;  // it stands upright
  if (image->isClipped() && image->displayOption(ImageOption::Clip)) {
    addClip(*image);
  } else if (image->isClipped()) {
    recordFileLoss(MsLoss::SwitchedOffClip, m_fileName);
  }
  addDisplay(*image);
  return MsV7Element::fromDwgEntity(object, handled);
}
