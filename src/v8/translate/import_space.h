// The elements of one model into one space of the drawing: which are converted at once, later or never, and how the new
// entities are to lie above each other. Then what ends that space: the elements that waited for others, coordinate
// systems, groups, the draw order, and the extents or the paper.
#pragma once

#include "platform/host/database/db_object.h"
#include "v8/file/model.h"

class KyDbLayout;

struct MsDrawOrderKey {       // of one new entity
  std::int32_t position = 0;  // among the references
  std::int32_t referenceOrder = 0;
  std::int32_t levelPriority = 0;
  std::int32_t elementPriority = 0;
  bool isOnTop = false;        // a reference that has no place among the elements
  std::uint64_t sequence = 0;  // the place of the element in its model
};
bool drawsAbove(const MsDrawOrderKey& a, const MsDrawOrderKey& b);

class MsSpaceImport {
 public:
  MsSpaceImport(MsModel& model, KyDbBlockTableRecord& space);  // open for write until the space has ended

  [[nodiscard]] Status importElements();
  [[nodiscard]] Status endSpace();

  // What the first does with each element, as an MsElementCallback.
  [[nodiscard]] Status convertModelElement(MsElement& element, MsWalkSource source, std::uint64_t place,
                                           MsElementFate& fate);

 private:
  [[nodiscard]] Status convertElement(MsElement& element, KyDbObjectIdArray& ids);
  MsDrawOrderKey keyOf(const MsElement& element, std::uint64_t place);
  std::int32_t positionOf(const MsElement& element);
  std::int32_t positionOfReference(const MsElement& element) const;
  [[nodiscard]] Status importCoordinateSystems();
  [[nodiscard]] Status importGroups();
  void applyDrawOrder();
  [[nodiscard]] Status importExtentsOrPaper();

  MsModel& m_model;
  MsDatabase& m_database;
  KyDbBlockTableRecord& m_space;
  KyDbDatabase& m_drawing;

  // Index for index: the new entities and their keys. Those of one element have the same.
  KyDbObjectIdArray m_ids;
  std::vector<MsDrawOrderKey> m_keys;
  std::int32_t m_ownPosition = -1;  // of the model's own elements; found with the first one
};

[[nodiscard]] Status importPageSetup(KyDbLayout& layout, const MsModelSettings& sheet);  // open for write
