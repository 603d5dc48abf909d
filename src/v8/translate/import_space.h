// The elements of one model into one space of the drawing: which are converted at once, later or never. Then what ends
// that space: the elements that waited for others, coordinate systems, groups, the draw order, and the extents or the
// paper.
#pragma once

#include "v8/file/model.h"
#include "v8/translate/draw_order.h"

class KyDbLayout;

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
  [[nodiscard]] Status importCoordinateSystems();
  [[nodiscard]] Status importGroups();
  [[nodiscard]] Status importExtentsOrPaper();

  MsModel& m_model;
  MsDatabase& m_database;
  KyDbBlockTableRecord& m_space;
  KyDbDatabase& m_drawing;
  MsDrawOrder m_drawOrder;
};

[[nodiscard]] Status importPageSetup(KyDbLayout& layout, const MsModelSettings& sheet);  // open for write
