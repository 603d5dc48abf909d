/*
 * Builds the objects that show a raster image in a drawing and finds the image's file again. For
 * an import the steps run in order: makeImageDefinition names the file, loadImageDefinition reads
 * it, makeImage enters the definition or reuses an earlier one, and appendImage places the image
 * and ties it to its definition. The definitions entered so far are kept by file name in the
 * conversion data of the design file. The remaining functions look up an image's file, report a
 * missing one and refuse an image without a size.
 */
#include "common/images/images.h"

#include "common/drawing/import_frame.h"
#include "core/design/database_base.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/posting.h"
#include "core/session/support_files.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

constexpr int kImageSearch = 2;

// The switch is a static one for the whole class of reactors, and the destructor turns it on
// whatever it was before. So these guards must not be nested.
class ReactorsOff {  // while the objects of an image are tied together
 public:
  ReactorsOff() { KyDbRasterImageDefReactor::setEnable(false); }
  ~ReactorsOff() { KyDbRasterImageDefReactor::setEnable(true); }
  ReactorsOff(const ReactorsOff&) = delete;
  ReactorsOff& operator=(const ReactorsOff&) = delete;
};

Status attachDefinitionReactor(KyDbRasterImage& image) {
  // Declared first and so destroyed last: the reactors stay off until the definition and the new
  // reactor are let go, on early returns too.
  const ReactorsOff reactorsOff;
  const KyDbOpened<KyDbRasterImageDef> definition(image.definition(), OpenMode::Write);
  if (!definition) return definition.status();
  auto made = std::make_unique<KyDbRasterImageDefReactor>();
  if (Status status = made->setImage(image.objectId()); failed(status)) return status;
  KyDbObjectId id;
  if (Status status = image.database()->addObject(made.get(), id); failed(status)) return status;
  // The drawing has taken the reactor by now, so the unique_ptr must give it up. Until addObject
  // succeeds, a return still deletes it.
  const KyDbOpened<KyDbRasterImageDefReactor> reactor(made.release());
  if (Status status = image.setDefinitionReactor(id); failed(status)) return status;
  return definition->addReactorId(id);
}

// An image that is placed many times, as a logo on each sheet, has one.
struct DefinitionsByFile : std::unordered_map<KyString, KyDbObjectId> {};

}  // namespace

std::unique_ptr<KyDbRasterImageDef> makeImageDefinition(const KyString& name, const KyString& nameIfMissing) {
  auto definition = std::make_unique<KyDbRasterImageDef>();
  const Status status = definition->setSourceFileName(findHostFile(name, kImageSearch));
  if (status == Status::FileNotFound) {
    (void)definition->setSourceFileName(nameIfMissing);  // loading tells whether that one is there
  } else if (failed(status)) {
    recordLoss(MsLoss::UnshownImage, name);
    return nullptr;
  }
  return definition;
}

Status loadImageDefinition(KyDbRasterImageDef& definition, const MsDatabaseBase& file, bool& isFound) {
  const Status loaded = definition.loadImage();
  // A missing file ends in Ok as well, so callers must look at isFound before they rely on a size.
  isFound = succeeded(loaded);
  if (!isFound) {
    if (loaded != Status::FileNotFound) return loaded;
    recordLoss(MsLoss::MissingImage, definition.sourceFileName());
    return Status::Ok;
  }
  // Only the low byte counts: 0x0100 gives false, and the image is unloaded again after its file
  // was read.
  const bool showsRasters = file.getOptionWord() & 0xFF;
  return showsRasters ? Status::Ok : definition.unloadImage();
}

Status makeImage(KyDbDatabase& drawing, MsDatabaseBase& file, std::unique_ptr<KyDbRasterImageDef> definition,
                 const KyString& wantedName, std::unique_ptr<KyDbRasterImage>& image) {
  KyDbObjectId dictionaryId;
  if (Status status = KyDbRasterImageDef::createImageDictionary(&drawing, dictionaryId); failed(status)) return status;
  const KyDbOpened<KyDbDictionary> dictionary(dictionaryId, OpenMode::Write);
  if (!dictionary) return dictionary.status();
  // The key is the file name as it came, taken before the name is changed below. A new entry
  // starts with a null id and gets its value only after the definition was added, so a failure
  // leaves it open for the next image. Where an id is there already, the definition passed in is
  // dropped.
  KyDbObjectId& id = file.conversionData<DefinitionsByFile>()[definition->sourceFileName()];
  if (id.isNull()) {
    const KyString name = KyDbRasterImageDef::suggestName(dictionary.get(), wantedName);
    const KyDbOpened<KyDbRasterImageDef> added = dictionary->setAt(name, std::move(definition));
    if (!added) return added.status();
    // Asked before the name changes, so that only an image that was loaded is loaded again under
    // its new name.
    const bool isLoaded = added->isLoaded();
    const KyString way = nameByTheWay(added->sourceFileName(), getDatabaseFileName(drawing), file);
    if (succeeded(added->setSourceFileName(way)) && isLoaded) (void)added->loadImage();
    id = added->objectId();
  }
  image = std::make_unique<KyDbRasterImage>();
  return image->setDefinition(id);
}

KyGeVector3d imageSide(const KyGeVector3d& direction, double extent) {
  const double length = convertLengthDgn2Dwg(extent);
  return direction * (length != 0.0 && std::isfinite(length) ? length : 1.0);
}

Status appendImage(std::unique_ptr<KyDbRasterImage> image, KyDbObjectId layer, MsDatabaseBase& file,
                   KyDbBlockTableRecord& target, KyDbObjectId& id) {
  if (Status status = image->setLayer(layer.isNull() ? file.getLayerZeroId() : layer); failed(status)) return status;
  if (Status status = image->setLinetype(file.getByLayerLinetypeId()); failed(status)) return status;
  const KyDbOpened<KyDbRasterImage> added = appendCountedEntityWithId(&target, std::move(image));
  if (!added) return added.status();
  // Set before the reactor is tied, which needs an image that is in the drawing. If tying fails,
  // the caller still learns the id.
  id = added->objectId();
  return attachDefinitionReactor(*added);
}

KyString findImageFile(const KyDbRasterImageDef& definition, const KyDbDatabase& drawing) {
  const KyString& source = definition.sourceFileName();
  // A relative source name is not tried by itself, but later against the folder of the drawing:
  // "logo.png" for C:\jobs\a.dwg is looked for as C:\jobs\logo.png, and comes back as "logo.png"
  // if it is not there.
  if (!isRelativePath(source) && fileExists(source)) return source;
  const KyString active = definition.activeFileName();
  if (fileExists(active)) return active;
  const KyString& named = active.isEmpty() ? source : active;
  KyString drawingFile;
  if (named.isEmpty() || failed(drawing.getFilename(drawingFile))) return named;
  const KyString besideDrawing = resolveRelativePath(named, drawingFile);
  return fileExists(besideDrawing) ? besideDrawing : named;
}

void recordMissingImage(const KyDbRasterImageDef& definition) {
  if (definition.activeFileName().isEmpty()) recordLoss(MsLoss::MissingImage, definition.sourceFileName());
}

bool checkImageSize(const KyDbRasterImage& image) {
  KyGePoint3d origin;
  KyGeVector3d u, v;
  image.getOrientation(origin, u, v);
  // A NaN fails the comparisons and an infinite side fails isfinite, so both are reported like a
  // side of length 0.
  if (u.length() > 0.0 && v.length() > 0.0 && std::isfinite(u.length() + v.length())) return true;
  recordLoss(MsLoss::FlatImage);
  return false;
}
