// Makes host images of attachments: a definition in the drawing's image dictionary, and the image that shows it.
#include <algorithm>
#include <numbers>

#include "core/geometry/polygon_clipper.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_image.h"
#include "v7/annotation/raster.h"
#include "v7/file/database.h"

namespace {

class ReactorsOff {  // while the objects of an image are tied together
 public:
  ReactorsOff() { KyDbRasterImageDefReactor::setEnable(false); }
  ~ReactorsOff() { KyDbRasterImageDefReactor::setEnable(true); }
  ReactorsOff(const ReactorsOff&) = delete;
  ReactorsOff& operator=(const ReactorsOff&) = delete;
};

Status attachDefinitionReactor(KyDbDatabase& drawing, KyDbObjectId definitionId, KyDbObjectId imageId) {
  const ReactorsOff reactorsOff;
  KyDbOpened<KyDbRasterImageDef> definition(definitionId, OpenMode::Write);
  if (!definition) return definition.status();
  KyDbOpened<KyDbRasterImage> image(imageId, OpenMode::Write);
  if (!image) return image.status();
  auto made = std::make_unique<KyDbRasterImageDefReactor>();
  if (Status status = made->setImage(imageId); failed(status)) return status;
  KyDbObjectId id;
  if (Status status = drawing.addObject(made.get(), id); failed(status)) return status;
  const KyDbOpened<KyDbRasterImageDefReactor> reactor(made.release());
  if (Status status = image->setDefinitionReactor(id); failed(status)) return status;
  return definition->addReactorId(id);
}

// 0 to 255 with 128 neutral, against 0 to 100 with 50 neutral.
int percentOf(std::uint8_t value) {
  const int fromNeutral = value - 128;
  return 50 + fromNeutral * 50 / (fromNeutral > 0 ? 127 : 128);
}

using Ring = std::vector<KyGePoint2d>;

// The host counts pixels downwards. False for what is no polygon.
bool toHostRing(const Ring& points, double height, Ring& ring) {
  ring.clear();
  for (const KyGePoint2d& point : points) ring.push_back({point.x, height - point.y});
  if (ring.size() > 1 && ring.back().isEqualTo(ring.front())) ring.pop_back();
  return ring.size() >= 3;
}

// What the boundary leaves of the image and the masks of the boundary. Empty: nothing.
Ring visiblePart(const Ring& boundary, const std::vector<Ring>& masks, const KyDbPixelSize& size) {
  MsPolygonClipper visible(boundary);
  if (boundary.empty()) {
    visible = MsPolygonClipper({{0, size.height}, {0, 0}, {size.width, 0}, {size.width, size.height}});
  }
  MsPolygonClipper masked;
  for (const Ring& mask : masks) {
    masked = masked.isEmpty() ? MsPolygonClipper(mask) : MsPolygonClipper::unite(masked, MsPolygonClipper(mask));
  }
  if (!masked.isEmpty()) visible = MsPolygonClipper::subtract(visible, masked);
  visible.clipToBox({0, 0}, {size.width, size.height});
  // A polygon wholly beside the image comes back unclipped.
  constexpr double kTolerance = 1e-6;
  Ring points = visible.points();
  const bool isBeside = std::any_of(points.begin(), points.end(), [&](const KyGePoint2d& point) {
    return point.x < -kTolerance || point.y < -kTolerance || point.x > size.width + kTolerance ||
           point.y > size.height + kTolerance;
  });
  return isBeside || points.size() < 3 ? Ring() : points;
}

}  // namespace

Status MsV7RasterRefAttachment::addDefinition(KyDbDatabase& drawing, std::unique_ptr<KyDbRasterImageDef> definition,
                                              KyDbObjectId& id) const {
  KyDbObjectId dictionaryId;
  if (Status status = KyDbRasterImageDef::createImageDictionary(&drawing, dictionaryId); failed(status)) return status;
  KyDbOpened<KyDbDictionary> dictionary(dictionaryId, OpenMode::Write);
  if (!dictionary) return dictionary.status();
  const KyString& wanted = m_logicalName.isEmpty() ? m_fileName : m_logicalName;
  const KyString name = KyDbRasterImageDef::suggestName(dictionary.get(), wanted);
  const KyDbOpened<KyDbRasterImageDef> added = dictionary->setAt(name, std::move(definition));
  if (added) id = added->objectId();
  return added.status();
}

Status MsV7RasterRefAttachment::placeImage(KyDbRasterImage& image) const {
  // An image without a size gets one that can be seen and grabbed.
  const auto side = [](double angle, double extent) {
    const double length = convertLengthDgn2Dwg(extent);
    return KyGeVector3d{std::cos(angle), std::sin(angle), 0.0} * (length > 0.0 ? length : 1.0);
  };
  const double up = m_placement.rotation + std::numbers::pi / 2 + m_placement.skew;
  return image.setOrientation(convertPointDgn2Dwg(m_placement.origin), side(m_placement.rotation, m_placement.extentX),
                              side(up, m_placement.extentY));
}

void MsV7RasterRefAttachment::applyDisplay(KyDbRasterImage& image) const {
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7RasterRefAttachment* component = cast(getChild(i));
    if (!component || component->m_part != Part::Display) continue;
    const Display& display = component->m_display;
    // Simple properties of an image that stands in no drawing yet: nothing of this can fail.
    if (display.isTransparent) {
      for (ImageOption option : {ImageOption::Clip, ImageOption::Show, ImageOption::Transparent}) {
        (void)image.setDisplayOption(option, true);
      }
      (void)image.setTransparency(KyCmTransparency(display.alpha));
    }
    (void)image.setBrightness(percentOf(display.brightness));
    (void)image.setContrast(percentOf(display.contrast));
  }
}

Status MsV7RasterRefAttachment::applyClip(KyDbRasterImage& image) const {
  const KyDbPixelSize size = image.imageSize();
  Ring boundary;
  std::vector<Ring> masks;
  for (std::size_t i = 0; i < getChildCount(); ++i) {
    const MsV7RasterRefAttachment* component = cast(getChild(i));
    Ring ring;
    if (!component || component->m_part != Part::Clip || !toHostRing(component->m_clipPoints, size.height, ring)) {
      continue;
    }
    if (component->isMask()) {
      masks.push_back(std::move(ring));
    } else {
      boundary = std::move(ring);
    }
  }
  if (boundary.empty() && masks.empty()) return Status::Ok;
  Ring visible = visiblePart(boundary, masks, size);
  if (visible.empty()) return image.setDisplayOption(ImageOption::Show, false);
  if (!visible.back().isEqualTo(visible.front())) visible.push_back(visible.front());
  KyArray<KyGePoint2d> polygon;
  polygon.items() = std::move(visible);
  return image.setClipPolygon(KyDbRasterImage::kPolygon, polygon);
}

Status MsV7RasterRefAttachment::appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  if (m_fileName.isEmpty()) return Status::Ok;
  KyDbDatabase* drawing = currentDwgDatabase();
  MsV7Database* file = currentV7Database();
  if (!drawing || !file) return Status::MissingObject;

  auto definition = std::make_unique<KyDbRasterImageDef>();
  if (Status status = definition->setSourceFileName(findHostFile(m_fileName, 2)); failed(status)) {
    if (status != Status::FileNotFound) return Status::Ok;  // the host makes no images of this kind of file
    (void)definition->setSourceFileName(m_fileName);        // keeps the name although there is no such file
  }
  const Status loaded = definition->loadImage();
  if (failed(loaded) && loaded != Status::FileNotFound) return loaded;
  const bool showsRasters = file->getOptionWord() & 0xFF;
  if (!showsRasters) {
    if (Status status = definition->unloadImage(); failed(status)) return status;
  }
  KyDbObjectId definitionId;
  if (Status status = addDefinition(*drawing, std::move(definition), definitionId); failed(status)) return status;

  auto image = std::make_unique<KyDbRasterImage>();
  if (Status status = image->setDefinition(definitionId); failed(status)) return status;
  if (Status status = placeImage(*image); failed(status)) return status;
  applyDisplay(*image);
  // Clip points are pixels: without the file nobody knows where they lie.
  if (succeeded(loaded)) {
    if (Status status = applyClip(*image); failed(status)) return status;
  }
  KyDbObjectId layer;
  if (!file->getLayerIdForLevel(getLevel(), layer)) layer = file->getLayerZeroId();
  if (Status status = image->setLayer(layer); failed(status)) return status;
  if (Status status = image->setLinetype(file->getByLayerLinetypeId()); failed(status)) return status;

  KyDbOpened<KyDbRasterImage> added = appendCountedEntityWithId(&target, std::move(image));
  if (!added) return added.status();
  (void)added->setVisibility(m_isVisible ? Visibility::Visible : Visibility::Invisible);  // open for write: cannot fail
  const KyDbObjectId imageId = added->objectId();
  added.close();
  if (Status status = attachDefinitionReactor(*drawing, definitionId, imageId); failed(status)) return status;
  ids.append(imageId);
  return Status::Ok;
}
