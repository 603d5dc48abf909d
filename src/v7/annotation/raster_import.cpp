// Makes host images of attachments: a definition in the drawing's image dictionary, and the image that shows it.

#include "common/images/image_clip.h"
#include "common/images/images.h"
#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/geometry/ge.h"
#include "v7/annotation/raster.h"
#include "v7/file/database.h"
#include "v7/reference/reference_path.h"

namespace {

// 0 to 255 with 128 neutral, against 0 to 100 with 50 neutral.
int percentOf(std::uint8_t value) {
  // The halves are scaled apart, since 127 steps lie above neutral and 128 below. So 0 gives 0, 64
  // gives 25, 128 gives 50 and 255 gives 100, with fractions cut off.
  const int fromNeutral = value - 128;
  return fromNeutral > 0 ? 50 + fromNeutral * 50 / 127 : value * 50 / 128;
}

}  // namespace

Status MsV7RasterHeader::appendToDwg(KyDbBlockTableRecord&, KyDbObjectIdArray&) {
  recordLoss(MsLoss::EmbeddedImage);  // drawings only show image files
  return Status::Ok;
}

Status MsV7RasterRefAttachment::placeImage(KyDbRasterImage& image) const {
  const auto side = [](double angle, double extent) {
    return imageSide({std::cos(angle), std::sin(angle), 0.0}, extent);
  };
  // The second side is turned a quarter circle from the first and then by the skew. With rotation
  // and skew both 0 the sides point along x and y; a skew other than 0 makes the image a
  // parallelogram.
  const double up = m_placement.rotation + kPi / 2 + m_placement.skew;
  return image.setOrientation(convertPointDgn2Dwg(m_placement.origin), side(m_placement.rotation, m_placement.extentX),
                              side(up, m_placement.extentY));
}

// The look is kept in child components of this attachment. Children of other kinds are passed
// over, and of several Display components the last one decides brightness and contrast.
void MsV7RasterRefAttachment::applyDisplay(KyDbRasterImage& image) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7RasterRefAttachment* component = cast(getChild(i));
    if (!component || component->m_part != Part::Display) continue;
    const Display& display = component->m_display;
    // Simple properties of an image that stands in no drawing yet: nothing of this can fail.
    if (display.isTransparent) {
      for (ImageOption option : {ImageOption::Clip, ImageOption::Show, ImageOption::Transparent}) {
        image.setDisplayOption(option, true);
      }
      image.setTransparency(KyCmTransparency(display.alpha));
    }
    image.setBrightness(percentOf(display.brightness));
    image.setContrast(percentOf(display.contrast));
  }
}

// Collects the Clip components: each mask is added to the list, while a later boundary replaces an
// earlier one. Outlines of fewer than three points enclose nothing and are left out.
MsImageClip MsV7RasterRefAttachment::getClip() const {
  MsImageClip clip;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7RasterRefAttachment* component = cast(getChild(i));
    if (!component || component->m_part != Part::Clip || component->m_clipPoints.size() < 3) continue;
    (component->isMask() ? clip.masks.emplace_back() : clip.boundary) = component->m_clipPoints;
  }
  return clip;
}

// Makes the definition, loads it, hands it over to the new image and then dresses that image while
// this method still owns it. The image enters the block last, so an error on the way leaves no
// half finished image there. An attachment without a file name makes nothing and is no error.
Status MsV7RasterRefAttachment::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (m_fileName.isEmpty()) return Status::Ok;
  KyDbDatabase* drawing = currentDwgDatabase();
  MsV7Database* file = currentV7Database();
  if (!drawing || !file) return Status::MissingObject;

  KyString path;
  // A path that cannot be resolved is no failure: the name goes on as the file has it.
  if (!resolveV7ReferencePath(file->getFileName(), m_fileName, path)) path = m_fileName;
  std::unique_ptr<KyDbRasterImageDef> definition = makeImageDefinition(path, path);
  if (!definition) return Status::Ok;
  bool isFound = false;
  if (Status status = loadImageDefinition(*definition, *file, isFound); failed(status)) return status;
  std::unique_ptr<KyDbRasterImage> image;
  const KyString& name = m_logicalName.isEmpty() ? m_fileName : m_logicalName;
  if (Status status = makeImage(*drawing, *file, std::move(definition), name, image); failed(status)) return status;

  if (Status status = placeImage(*image); failed(status)) return status;
  applyDisplay(*image);
  // The clip is applied just when loading has set isFound; otherwise it is handed over to be
  // recorded, and the image stays whole.
  if (isFound) {
    if (Status status = applyImageClip(getClip(), *image); failed(status)) return status;
  } else {
    recordUnmeasuredClip(getClip(), *image);
  }
  image->setVisibility(m_isVisible ? Visibility::Visible : Visibility::Invisible);  // in no drawing: cannot fail
  KyDbObjectId layer, id;
  // A level without a layer leaves the id null rather than stopping the import.
  if (!file->getLayerIdForLevel(getLevel(), layer)) layer = {};
  if (Status status = appendImage(std::move(image), layer, *file, target, id); failed(status)) return status;
  ids.append(id);
  return Status::Ok;
}
