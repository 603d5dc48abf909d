// How the entities of an import lie above each other: references where their design has them, images, levels and
// elements by their priorities, all else in the order of the model.
#pragma once

#include "platform/host/database/db_object.h"

class KyDbBlockTableRecord;
class MsElement;
class MsModel;

struct MsDrawOrderKey {       // of one new entity
  std::int32_t position = 0;  // among the references
  std::int32_t referenceOrder = 0;
  std::int32_t levelPriority = 0;
  std::int32_t elementPriority = 0;
  bool isOnTop = false;        // a reference that has no place among the elements
  std::uint64_t sequence = 0;  // the place of the element in its model
};
bool drawsAbove(const MsDrawOrderKey& a, const MsDrawOrderKey& b);

class MsDrawOrder {
 public:
  explicit MsDrawOrder(MsModel& model) : m_model(model) {}

  void expect(std::size_t count);  // saves the lists from growing
  // The entities that the element became, the lowest first. Its place is that of the walk, see MsElementCallback.
  void add(const MsElement& element, std::uint64_t place, const KyDbObjectIdArray& ids);
  void applyDrawOrder(KyDbBlockTableRecord& block);

 private:
  MsDrawOrderKey keyOf(const MsElement& element, std::uint64_t place);
  std::int32_t positionOf(const MsElement& element);
  std::int32_t positionOfReference(const MsElement& element) const;

  MsModel& m_model;
  // Index for index: the new entities and their keys. Those of one element have the same.
  KyDbObjectIdArray m_ids;
  std::vector<MsDrawOrderKey> m_keys;
  std::int32_t m_ownPosition = -1;  // of the model's own elements; found with the first one
};
