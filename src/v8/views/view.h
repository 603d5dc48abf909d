// A view of a V8 file: one of a view group, or a named one. Named views become the view records of a drawing and come
// from them.
#pragma once

#include "common/drawing/viewport_layout.h"
#include "platform/dgn/views/views.h"
#include "v8/tables/entry_table.h"
#include "v8/views/view_flags.h"

class KyDbAbstractViewTableRecord;
class KyDbViewTableRecord;

// The volume that a view of a drawing shows, in UORs.
ViewGeomInfo makeViewGeometry(const MsViewportSettings& view, const MsViewFlags& flags);
IAuxCoordSys makeAuxCoordSystem(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis);
// Switches on the clips that the view has, unless the front lies behind the back, as in files that tell no distances.
void clipView(const MsViewportSettings& view, KyDbAbstractViewTableRecord& record);

class MsView final : public MsTableEntry {
 public:
  MsView() : MsTableEntry(dgntype::kView, 1) {}

  void readFromViewGroup(const ViewGroup& group, std::uint8_t number);
  void readFromNamedView(const NamedView& view);
  [[nodiscard]] Status writeToNamedView(DgnFile& file) const;

  MsViewFlags getViewFlags() const { return unpackViewFlags(geometry().flags); }
  bool isOpen() const { return getViewFlags()[MsViewFlags::kOpen]; }
  std::uint8_t getViewNumber() const { return m_number; }
  std::int32_t getModelIndex() const { return static_cast<std::int32_t>(m_info.GetRootModelId()); }
  // Of a level of the view's model (attachment 0) or of an attachment, by its DGN id. Nothing for an unknown level.
  std::optional<bool> getLevelDisplay(std::uint64_t attachment, std::uint32_t levelId) const;

  // ---- The window, in fractions of its screen, y downwards.
  std::int32_t getScreenNumber() const { return m_window.GetScreenNumber(); }
  KyGePoint2d getRelativeOrigin() const { return m_window.GetRelativeOrigin(); }
  KyGePoint2d getRelativeCorner() const { return m_window.GetRelativeCorner(); }

  // ---- The volume, in UORs.
  KyGePoint3d getOrigin() const override { return geometry().origin; }
  KyGeVector3d getDelta() const { return geometry().delta; }
  KyGePoint3d getCameraPosition() const;  // (0, 0, 0) without a camera
  double getCameraDistance() const;       // from there to the target, 0 without a camera
  KyGeMatrix3d getRotation() const;       // from the world to the screen; the identity for what is no rotation
  KyGeVector3d getViewDirection() const;
  double getTwist() const;  // 0 to 2 pi

  // ---- The coordinate system. False without one; the axes must also be those of one.
  bool getAcsOrigin(KyGePoint3d& origin) const;  // UORs
  bool getAcsAxes(KyGeVector3d& xAxis, KyGeVector3d& yAxis) const;

  // All of it in drawing units, counted from that target. Without a usable coordinate system the axes have no length.
  MsViewportSettings toSettings(const KyGePoint3d& target) const;

  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& record) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& record) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* record, bool& handled) override;

 private:
  const ViewGeomInfo& geometry() const { return m_info.GetGeomInfo(); }
  void keepKnownView(MsDatabase& file);

  // The direction with its length and the twist, as the drawing had them.
  [[nodiscard]] Status keepSight(const KyDbViewTableRecord& record, const MsDatabase& file, bool& isKept);
  void restoreSight(KyDbViewTableRecord& record, const MsDatabase& file) const;

  ViewInfo m_info;  // levels are asked of it when needed, so that reading a view opens no attached file
  ViewPortInfo m_window;
  std::uint8_t m_number = 0;
};

class MsViews final : public MsEntryTable<MsView> {
 public:
  // -> the table's view of that name: when there is one already, the new one is destroyed.
  MsView* add(std::unique_ptr<MsView> view);
};

class MsViewHeader final : public MsTableHeader {
 public:
  MsViewHeader() : MsTableHeader(dgntype::kTableHeader) {}
  [[nodiscard]] Status setContext(MsDatabase& file) override { return m_views.bind(&file, this), Status::Ok; }
  MsViews& getTable() { return m_views; }

  void readNamedViews(DgnFile& file);
  [[nodiscard]] Status writeNamedViews(DgnFile& file) const;  // the first failure of any

 private:
  MsViews m_views;
};
