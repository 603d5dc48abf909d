// What covers what in a V7 file: its own elements are drawn at one go, each reference lies below or above all of them,
// and so do the images together. An export gives each its best place and tells what this changes.
#pragma once

#include <optional>
#include <vector>

#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

class KyDbEntity;
class MsV7Database;
class MsV7Element;

class MsV7ExportOrder {
 public:
  // Each entity with its element, in the order of drawing.
  void add(const KyDbEntity& entity, const MsV7Element& element, MsV7Database& file);

 private:
  struct Attachment {
    KyDbExtents box;
    bool hasFill;
    KyString name;  // as it is told
  };
  void addAttachment(const KyDbEntity& entity, const MsV7Element& element, std::uint32_t number, MsV7Database& file);
  void tellCovered(const KyDbEntity& entity, bool hidesOthers);
  bool liesOnFill(const KyDbEntity& image);

  bool m_hasOwn = false;
  bool m_areImagesBelow = false;
  std::vector<KyDbObjectId> m_fills;
  std::vector<KyDbExtents> m_fillBoxes;  // of as many of them as an image has asked for
  std::optional<bool> m_isLastAbove;     // the reference whose number and place all further ones share
  std::vector<Attachment> m_above;       // of the elements that are there so far, and of all that follow
};
