/*
 * Reads the image list that goes with a V7 design file from an INI section and turns it into host
 * raster images. loadImageManagerFile gathers one record per lower-case name in three passes: the
 * list creates the records, the attributes are looked up in them, and a georeference file, where
 * there is one, places the image. The keys keep the order of the list, while the map holds the
 * data. listRasterFiles gives back just the names; importRasterImages scales each record to UORs,
 * builds an attachment with a display component from it and lets that append itself to the target
 * block.
 */
#include "v7/annotation/image_manager.h"

#include <algorithm>

#include "core/session/support_files.h"
#include "core/values/names.h"
#include "platform/host/geometry/ge.h"
#include "platform/system/code_pages.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/profile.h"
#include "v7/annotation/raster.h"
#include "v7/file/database.h"

namespace {

using Fields = std::vector<KyString>;

// Every piece ends with a comma; what follows the last one is no piece.
Fields splitTerminated(const KyString& line) {
  // Empty pieces are kept, so that an index stands for the same column on each line: "7,,1," gives
  // "7", "" and "1".
  Fields fields;
  std::size_t start = 0;
  for (std::size_t end; (end = line.find(L",", start)) != KyString::npos; start = end + 1) {
    fields.push_back(line.mid(start, end - start));
  }
  return fields;
}

// A column that is not there counts as 0. Callers that want to keep a default instead look at the
// number of fields first.
int integerAt(const Fields& fields, std::size_t index) {
  return index < fields.size() ? leadingInteger(fields[index]) : 0;
}

// Calls back for each line of a list: below its title and a heading, up to the next "=".
template <class Visit>
void forEachLineOf(const std::vector<KyString>& section, const wchar_t* title, Visit visit) {
  auto line = std::find_if(section.begin(), section.end(), [&](const KyString& at) { return at.equalsNoCase(title); });
  if (line == section.end()) return;
  // The first step goes from the title to the heading, and the condition then moves on before each
  // visit. So the heading itself is not visited, and a section that ends at the title or the
  // heading visits nothing. A listed name with "=" in it ends the list as well.
  for (++line; line != section.end() && ++line != section.end() && !line->contains(L"=");)
    visit(splitTerminated(*line));
}

bool isUnsupportedImage(const KyString& name) { return name.right(4).equalsNoCase(L".hmr"); }

void parseImageList(const std::vector<KyString>& section, const KyString& designFile, MsImageManagerList& images) {
  forEachLineOf(section, L"Images=", [&](const Fields& fields) {
    if (fields.size() < 2 || fields[1].isEmpty() || isUnsupportedImage(fields[1])) return;
    MsImageManagerRecord record;
    record.name = fields[1];
    record.path = resolveImagePath(designFile, fields[1]);
    if (record.path.isEmpty()) record.path = fields[1];
    // Only bit 0 counts. Without a third column the image stays visible, while a missing fourth
    // one makes it not transparent.
    if (fields.size() > 2) record.visible = integerAt(fields, 2) & 1;
    record.transparent = integerAt(fields, 3) & 1;
    // A name listed twice adds a second key, but its later line replaces the record.
    images.keys.push_back(toLowerCase(fields[1]));
    images.records[images.keys.back()] = record;
  });
}

void parseImageAttributes(const std::vector<KyString>& section, MsImageManagerList& images) {
  forEachLineOf(section, L"ImageAttributs=", [&](const Fields& fields) {
    // The name is in the first column here, but in the second of the image list. Lines for names
    // that the list passed over, such as ".hmr" images, find no record and are skipped.
    const auto found = fields.empty() ? images.records.end() : images.records.find(toLowerCase(fields[0]));
    if (found == images.records.end()) return;
    const auto byteAt = [&](std::size_t index) {
      // A percentage is clamped, then scaled with the fraction cut off: 50 gives 12750 / 100 =
      // 127, and 130 counts as 100 and gives 255.
      return static_cast<std::uint8_t>(std::clamp(integerAt(fields, index), 0, 100) * 255 / 100);
    };
    if (fields.size() > 1) found->second.contrast = byteAt(1);
    if (fields.size() > 2) found->second.brightness = byteAt(2);
  });
}

void readGeoreferences(MsImageManagerRecord& record) {
  const std::size_t dot = record.path.findLast(L".");
  if (dot == KyString::npos || !fileExists(record.path)) return;
  const KyString path = record.path.left(dot) + L".hgr";
  if (!fileExists(path)) return;
  const std::pair<const wchar_t*, double*> keys[] = {{L"Origin_Lower_Left_X", &record.origin.x},
                                                     {L"Origin_Lower_Left_Y", &record.origin.y},
                                                     {L"Pixel_Size_X", &record.pixelSizeX},
                                                     {L"Pixel_Size_Y", &record.pixelSizeY},
                                                     {L"Image_Width", &record.width},
                                                     {L"Image_Height", &record.height},
                                                     {L"Rotation", &record.rotation},
                                                     {L"Affinity", &record.affinity}};
  // The defaults of the record stand only when one of the returns above was taken. From here on
  // all eight values are overwritten.
  for (const auto& [key, value] : keys) {
    *value = leadingNumber(profileString(path, L"GeoRefSetting", key));
  }
}

// Georeferences count in a unit that goes with the design's sub unit.
double georeferenceUnits(const KyString& subUnit) {
  constexpr std::pair<const wchar_t*, double> kSpecial[] = {{L"th", 3280.83333333},   {L"dm", 10.0}, {L"yd", 1.0},
                                                            {L"mi", 0.0006213711922}, {L"ui", 1.0},  {L"dc", 1.0}};
  MsV7Unit unit;
  // A label has to pass the lookup before the table is tried, so one that lookupV7Unit does not
  // know gives 1.0. A match in the table takes the place of the unit's own ratio.
  if (!lookupV7Unit(subUnit, unit)) return 1.0;
  for (const auto& [label, factor] : kSpecial) {
    if (subUnit.equalsNoCase(label)) return factor;
  }
  return unit.numerator / unit.denominator;
}

std::unique_ptr<MsV7RasterRefAttachment> makeAttachment(const MsImageManagerRecord& record, double uorsPerUnit) {
  auto attachment = std::make_unique<MsV7RasterRefAttachment>();
  attachment->setFileName(record.path);
  attachment->setVisible(record.visible);
  // With 1000 UORs per unit, 2000 pixels of size 0.5 make an extent of 2000 * 0.5 * 1000 = 1000000
  // UORs. The pixel sizes themselves go in unscaled. Without a georeference file width and height
  // are still 0, and the extents with them.
  attachment->setPlacement({.origin = KyGePoint3d() + record.origin.toVector() * uorsPerUnit,
                            .extentX = record.width * record.pixelSizeX * uorsPerUnit,
                            .extentY = record.height * record.pixelSizeY * uorsPerUnit,
                            .rotation = record.rotation * kDegree,
                            .skew = record.affinity * kDegree,
                            .pixelSizeX = record.pixelSizeX,
                            .pixelSizeY = record.pixelSizeY});
  auto display = std::make_unique<MsV7RasterRefAttachment>(MsV7RasterRefAttachment::Part::Display);
  // Transparent is the background of a bitonal image here, not the image itself.
  display->setDisplay({.isTransparent = record.transparent,
                       .alpha = 255,
                       .brightness = record.brightness,
                       .contrast = record.contrast});
  attachment->addChild(std::move(display));
  return attachment;
}

}  // namespace

// With a design in C:\job\, the name ".\scans\a.tif" is tried as C:\job\scans\a.tif and then as
// C:\job\a.tif. A name with a drive that does not exist as it stands goes straight to the last
// step, so a list made on another machine still finds images that lie beside the design.
KyString resolveImagePath(const KyString& designFile, const KyString& name) {
  if (!isRelativePath(name) && fileExists(name)) return name;
  const PathParts parts = splitPath(name);
  const KyString folder = splitPath(designFile).folderPath();
  const KyString bareName = parts.fileName();
  if (parts.drive.isEmpty() && !parts.folder.isEmpty()) {
    const KyString below = parts.folder.startsWith(L".\\") ? parts.folder.mid(2) : parts.folder;
    if (const KyString path = folder + below + bareName; fileExists(path)) return path;
  }
  const KyString path = folder + bareName;
  return fileExists(path) ? path : KyString();
}

Status loadImageManagerFile(const KyString& settingsFile, const KyString& designFile, MsImageManagerList& images) {
  const KyString path = resolveImagePath(designFile, findHostFile(settingsFile, 2));
  if (path.isEmpty()) return Status::Ok;
  const std::vector<KyString> section = profileSection(path, L"ImageManager");
  // The list has to come first: the attributes are matched against its records, and the
  // georeferences need the paths that it resolved.
  parseImageList(section, designFile, images);
  parseImageAttributes(section, images);
  for (auto& [key, record] : images.records) readGeoreferences(record);
  return Status::Ok;
}

std::vector<KyString> listRasterFiles(const KyString& settingsFile, const KyString& designFile) {
  MsImageManagerList images;
  std::vector<KyString> names;
  if (failed(loadImageManagerFile(settingsFile, designFile, images))) return names;
  for (const KyString& key : images.keys) {
    // Taking the record out makes the second key of a name listed twice find nothing. The name
    // stands where it first came, spelled as on its last line.
    if (const auto record = images.records.extract(key)) names.push_back(record.mapped().name);
  }
  return names;
}

Status importRasterImages(const KyString& settingsFile, KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) {
  MsV7Database* file = currentV7Database();
  if (!file) return Status::MissingObject;
  MsImageManagerList images;
  if (Status status = loadImageManagerFile(settingsFile, file->getFileName(), images); failed(status)) return status;
  // An empty list ends here, before a missing header could turn it into a failure.
  if (images.keys.empty()) return Status::Ok;
  const MsV7DgnFileHeader* header = file->getFileHeader();
  if (!header) return Status::MissingObject;
  // With 1000 UORs per sub unit and a unit factor of 10, one georeference unit is 10000 UORs.
  const double uorsPerUnit =
      header->getUorPerSubUnit() * georeferenceUnits(file->getActiveModel()->getSettings()->getSubUnitLabel());
  for (const KyString& key : images.keys) {
    // Collected apart, so that the ids of an image that fails midway do not reach the caller. A
    // name listed twice has two keys and is made twice.
    KyDbObjectIdArray made;
    // An image that cannot be made leaves a gap and no more.
    if (failed(makeAttachment(images.records[key], uorsPerUnit)->appendToDwg(target, made))) continue;
    for (KyDbObjectId id : made) ids.append(id);
  }
  return Status::Ok;
}
