// Views: what one shows, its window, the groups of eight, and the named ones.
#pragma once

#include <map>
#include <optional>

#include "platform/dgn/base/record_table.h"
#include "platform/dgn/views/coordinate_systems.h"

class DgnFile;
class DgnModel;

struct ViewGeomInfo {
  static constexpr std::uint32_t kOpen = 0x80;  // in the first word
  std::array<std::uint32_t, 3> flags{};
  KyGePoint3d origin;
  KyGeVector3d delta;
  rotMatrix rotation;  // its rows are the axes of the view
  double clipDistance = 0.0;
  double further = 0.0;
  double cameraDistance = 0.0;
  KyGePoint3d cameraPosition;
  DGN_FIELDS(flags, origin, delta, rotation, clipDistance, further, cameraDistance, cameraPosition)
};

struct ViewInfo {
  static ViewInfo Create() { return {}; }
  DGN_PROPERTY(ViewGeomInfo, GetGeomInfo, SetGeomInfo, geometry)
  DGN_PROPERTY(std::int32_t, GetViewNumber, SetViewNumber, number)
  DGN_PROPERTY(DgnModelId, GetRootModelId, SetRootModelId, modelId)
  DGN_PROPERTY(DgnRgb, GetBackgroundColor, SetBackgroundColor, background)
  DGN_PROPERTY(std::optional<IAuxCoordSys>, GetAuxCoordinateSystem, SetAuxCoordinateSystem, coordinateSystem)
  DgnModel* GetRootModelP() const;

  // Of a level of the view's model or of one of its attachments: what the view stores, else the level's own flag. The
  // answer stays as it is for a level that neither knows.
  DgnLibraryStatus GetLevelDisplay(bool& displayed, DgnModelRef& model, DgnLevelId level) const;
  DgnLibraryStatus GetEffectiveLevelDisplay(bool& displayed, DgnModelRef& attachment, DgnLevelId level) const {
    return GetLevelDisplay(displayed, attachment, level);
  }
  void SetLevelDisplay(DgnModelRef& model, DgnLevelId level, bool displayed);

  DgnFile* file = nullptr;
  std::map<DgnElementId, std::map<DgnLevelId, bool>> levels;  // by attachment, 0 for the model itself
  DGN_FIELDS(geometry, number, modelId, background, coordinateSystem, file, levels)
};

struct ViewPortInfo {
  using Rectangle = std::array<std::int32_t, 4>;  // origin x, y and corner x, y in 1/100000, y downwards
  static ViewPortInfo Create(const Rectangle& relative, const Rectangle& global, std::int32_t screen, bool flag) {
    return {relative, global, screen, flag};
  }
  KyGePoint2d GetRelativeOrigin() const { return {relative[0] / 100000.0, relative[1] / 100000.0}; }
  KyGePoint2d GetRelativeCorner() const { return {relative[2] / 100000.0, relative[3] / 100000.0}; }
  std::int32_t GetScreenNumber() const { return screen; }

  Rectangle relative{0, 0, 100000, 100000};
  Rectangle global{0, 0, 100000, 100000};
  std::int32_t screen = 0;
  bool flag = false;
  DGN_FIELDS(relative, global, screen, flag)
};

struct ViewGroup {
  static constexpr std::size_t kViews = 8;
  using ZOrder = std::array<std::uint8_t, kViews>;  // view number + 1; 0: none

  // Eight closed views of the model. It is in the file's collection, and has its id, once its changes are saved.
  [[nodiscard]] static DgnLibraryStatus Create(std::shared_ptr<ViewGroup>& out, DgnModelRef* model,
                                               const KyString& name);
  [[nodiscard]] DgnLibraryStatus SaveChanges();
  DgnElementId GetElementId() const { return id; }

  // A number beyond the last view counts as the last.
  const ViewInfo& GetViewInfo(std::size_t number) const { return views[std::min(number, kViews - 1)]; }
  ViewInfo& GetViewInfoR(std::size_t number) { return views[std::min(number, kViews - 1)]; }
  void SetViewInfo(const ViewInfo& view, std::size_t number);  // it keeps the group's model and its number
  const ViewPortInfo& GetViewPortInfo(std::size_t number) const { return windows[std::min(number, kViews - 1)]; }
  void SetViewPortInfo(const ViewPortInfo& window, std::size_t number) {
    windows[std::min(number, kViews - 1)] = window;
  }

  DgnElementId id = 0;
  KyString name;
  DgnFile* file = nullptr;
  DgnModelId modelId = 0;
  DGN_PROPERTY(KyString, GetDescription, SetDescription, description)
  DGN_PROPERTY(DgnLevelId, GetActiveLevel, SetActiveLevel, activeLevel, 64)
  DGN_PROPERTY(std::int32_t, GetActiveStyle, SetActiveStyle, activeStyle)
  DGN_PROPERTY(std::uint32_t, GetActiveWeight, SetActiveWeight, activeWeight)
  DGN_PROPERTY(std::uint32_t, GetActiveColor, SetActiveColor, activeColor)
  DGN_PROPERTY(ZOrder, GetZOrder, SetZOrder, zOrder)
  std::array<ViewInfo, kViews> views;
  std::array<ViewPortInfo, kViews> windows;
  DGN_FIELDS(id, name, file, modelId, description, activeLevel, activeStyle, activeWeight, activeColor, zOrder, views,
             windows)
};

struct NamedView {
  static std::shared_ptr<NamedView> Create(DgnFile& file, const KyString& name);  // null for an empty name
  [[nodiscard]] DgnLibraryStatus WriteToFile();                                   // over one of its name
  DgnElementId GetElementId() const { return id; }

  DgnElementId id = 0;
  KyString name;
  DgnFile* file = nullptr;
  DGN_PROPERTY(KyString, GetDescription, SetDescription, description)
  DGN_PROPERTY(ViewInfo, GetViewInfo, SetViewInfo, view)
  DGN_FIELDS(id, name, file, description, view)
};

// size, at, find by id or name, remove. What is changed in them goes with the file.
class ViewGroupCollection : public DgnRecordTable<ViewGroup> {};
class NamedViewCollection : public DgnRecordTable<NamedView> {};
