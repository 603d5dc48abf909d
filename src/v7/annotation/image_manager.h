// Raster images that a V7 design file names through a settings file of their own: an INI file lists them with their
// display attributes, and a ".hgr" file beside each image places it.
#pragma once

#include <unordered_map>
#include <vector>

#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;

struct MsImageManagerRecord {
  KyString name;               // as listed
  KyString path;               // of the image file; as listed when there is no such file
  std::uint8_t contrast = 50;  // 0 to 255
  std::uint8_t brightness = 50;
  bool visible = true;
  bool transparent = false;
  KyGePoint3d origin;  // of the lower left corner, in sub units like the pixel sizes
  double pixelSizeX = 0.0061;
  double pixelSizeY = 0.0061;
  double width = 0.0;  // pixels
  double height = 0.0;
  double rotation = 0.0;  // degrees
  double affinity = 0.0;
};

struct MsImageManagerList {
  std::unordered_map<KyString, MsImageManagerRecord> records;  // by the name as listed, in lower case
  std::vector<KyString> keys;                                  // in the order of the list, where a name may come twice
};

// Without a settings file or images in it the list stays empty; that is no failure.
[[nodiscard]] Status loadImageManagerFile(const KyString& settingsFile, const KyString& designFile,
                                          MsImageManagerList& images);

// The names of the images that it lists, each once.
std::vector<KyString> listRasterFiles(const KyString& settingsFile, const KyString& designFile);

// The file as named, or as found below or in the folder of the design file; empty when there is none.
KyString resolveImagePath(const KyString& designFile, const KyString& name);

// Makes host images of all that the settings file lists. One that fails does not stop the others.
[[nodiscard]] Status importRasterImages(const KyString& settingsFile, KyDbBlockTableRecord& target,
                                        KyDbObjectIdArray& ids);
