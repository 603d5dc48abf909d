// Raster images of a drawing, for the attachments of design files: a definition in the image dictionary, the image that
// shows it, and the reactor that ties the two. Their clips are in image_clip.h.
#pragma once

#include <memory>

#include "platform/host/entities/db_image.h"

class KyDbBlockTableRecord;
class KyDbDatabase;
class MsDatabaseBase;

// Null for a kind of file that the host makes no images of, which is reported. The name is kept although there is no
// such file; the second one is taken then.
std::unique_ptr<KyDbRasterImageDef> makeImageDefinition(const KyString& name, const KyString& nameIfMissing);

// Reads the size of the image, and leaves it loaded when the design file is to show its rasters. A missing file is no
// failure.
[[nodiscard]] Status loadImageDefinition(KyDbRasterImageDef& definition, const MsDatabaseBase& file, bool& isFound);

// Enters the definition into the image dictionary, under a free name near the wanted one, unless the design gave the
// drawing one of that image file before. -> a new image of it
[[nodiscard]] Status makeImage(KyDbDatabase& drawing, MsDatabaseBase& file,
                               std::unique_ptr<KyDbRasterImageDef> definition, const KyString& wantedName,
                               std::unique_ptr<KyDbRasterImage>& image);

// From a direction of length 1 and an extent in UORs. A negative one mirrors the image; without one it gets a size
// that can be seen and grabbed.
KyGeVector3d imageSide(const KyGeVector3d& direction, double extent);

// Appends it under the element limit, on that layer ("0" for a null id), and ties it to its definition.
[[nodiscard]] Status appendImage(std::unique_ptr<KyDbRasterImage> image, KyDbObjectId layer, MsDatabaseBase& file,
                                 KyDbBlockTableRecord& target, KyDbObjectId& id);

// Where the definition's image lies; the name that it holds when there is no such file.
KyString findImageFile(const KyDbRasterImageDef& definition, const KyDbDatabase& drawing);
void recordMissingImage(const KyDbRasterImageDef& definition);  // unless its file is there

// Whether it has a width and a height. One that has not cannot be attached, which is reported.
bool checkImageSize(const KyDbRasterImage& image);
