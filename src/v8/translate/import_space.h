// The elements of one model into one space of the drawing, and what ends that space: the elements that waited for
// others, coordinate systems, groups, the draw order, and the extents or the paper.
#pragma once

#include "v8/translate/model_walk.h"

class KyDbLayout;
class MsDatabase;
class MsModel;
class MsModelSettings;

class MsSpaceImport final : private MsModelWalk {
 public:
  MsSpaceImport(MsModel& model, KyDbBlockTableRecord& space);  // open for write until the space has ended

  [[nodiscard]] Status importElements();
  [[nodiscard]] Status endSpace();

 private:
  Status convertElement(MsWalkedElement& element, KyDbObjectIdArray& ids) override;
  [[nodiscard]] Status importCoordinateSystems();
  [[nodiscard]] Status importGroups();
  void applyDrawOrder();
  [[nodiscard]] Status importExtentsOrPaper();

  MsModel& m_model;
  MsDatabase& m_database;
  KyDbBlockTableRecord& m_space;
  KyDbDatabase& m_drawing;
};

bool drawsAbove(const MsDrawOrderKey& a, const MsDrawOrderKey& b);
[[nodiscard]] Status importPageSetup(KyDbLayout& layout, const MsModelSettings& sheet);  // open for write
