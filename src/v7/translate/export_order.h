// What covers what in a V7 file: its own elements are drawn at one go, each reference lies below or above all of them,
// and so do the images together. An export gives each its best place and tells what this changes.
#pragma once

#include <vector>

#include "platform/host/database/db_object.h"
#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

class KyDbEntity;
class MsV7Database;
class MsV7Element;
class MsV7UpdateSequence;

class MsV7ExportOrder {
 public:
  // Each entity with its element, in the order of drawing.
  void add(const KyDbEntity& entity, const MsV7Element& element, MsV7Database& file);
  void finish(MsV7UpdateSequence& sequence);

 private:
  struct Attachment {
    std::uint32_t number;  // in the update sequence; images share one, and so do references from the 255th on
    KyDbExtents box;
    bool hasFill;
    KyString name;         // as it is told
    bool liesOnSomething;  // and belongs above it
    bool belongsBelow;     // it was there first, or something is drawn on it
  };
  struct Ground {  // elements that are there so far
    std::vector<KyDbObjectId> elements;
    std::vector<KyDbExtents> boxes{};  // of as many of them as an attachment has asked for
    bool reachesInto(const KyDbExtents& box);
  };
  void addAttachment(const KyDbEntity& entity, const MsV7Element& element, std::uint32_t number, MsV7Database& file);
  void findDrawnOn(const KyDbEntity& entity, bool hidesOthers);

  Ground m_fills, m_others;
  bool m_areImagesFirst = false;
  std::vector<Attachment> m_attachments;
  std::vector<std::size_t> m_bare;  // those of them on which something may still be drawn
};
