// From the windows of a design's open views, which may overlap, to the tiles of a drawing's model space, which cover
// its area without gaps. The area is the unit square, y upwards.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "core/geometry/geometry.h"
#include "platform/host/runtime/ky_string.h"

class KyDbAbstractViewTableRecord;
class KyDbViewport;

struct MsViewWindow : MsCornerRect {  // also a tile
  std::uint8_t view = 0;              // its number, from 0
};

// What else a viewport or a saved view of a drawing has, between the two sides.
struct MsViewportSettings {
  bool showsGrid = false;
  bool showsUcsIcon = true;
  bool clipsFront = false;
  bool clipsBack = false;
  bool showsFill = true;
  bool showsLineWeights = false;
  double twist = 0.0;
  double width = 1.0;
  double height = 1.0;
  KyGePoint2d center;
  double frontClipDistance = 0.0;  // from the target towards the camera, both
  double backClipDistance = 0.0;
  KyGeVector3d viewDirection;
  KyGePoint3d target;
  KyGePoint3d acsOrigin;
  KyGeVector3d acsXAxis;
  KyGeVector3d acsYAxis;

  static MsViewportSettings fromViewTableRecord(const KyDbAbstractViewTableRecord& record);
  static MsViewportSettings fromViewport(const KyDbViewport& viewport);
};

class MsViewportLayout {
 public:
  void addWindow(const MsViewWindow& window) { m_windows.push_back(window); }
  void setViewSettings(std::uint8_t view, const MsViewportSettings& settings) { m_settings[view] = settings; }
  const MsViewportSettings& getViewSettings(std::uint8_t view) { return m_settings[view]; }
  // The views from the lowest to the highest on the screen, counted from 1. Without an order a lower number lies
  // higher.
  void setViewOrder(const std::vector<std::uint8_t>& order, std::size_t viewCount);

  void computeLayout();  // at most four tiles; hidden views get none, and the host is told of others without one
  const std::vector<MsViewWindow>& tiles() const { return m_tiles; }

 private:
  struct Region {
    KyGePoint2d origin;
    double width = 1.0;
    double height = 1.0;
  };
  enum class Cut : std::uint8_t { LeftRight, BottomTop };
  static double KyGePoint2d::*axisOf(Cut cut) { return cut == Cut::LeftRight ? &KyGePoint2d::x : &KyGePoint2d::y; }
  static Cut otherCut(Cut cut) { return cut == Cut::LeftRight ? Cut::BottomTop : Cut::LeftRight; }
  using Windows = std::vector<MsViewWindow>;

  void removeHiddenWindows();
  bool liesBelow(const MsViewWindow& window, const MsViewWindow& other) const;
  static Region regionOf(const Windows& windows);
  static Cut chooseSplitDirection(const Windows& windows);
  void tile(Windows& windows, const Region& windowRegion, const Region& tileRegion, Cut cut, int& calls);
  void addTile(const Region& region, std::uint8_t view);

  std::unordered_map<std::uint8_t, MsViewportSettings> m_settings;
  Windows m_windows;
  Windows m_tiles;
  std::unordered_map<std::uint8_t, std::size_t> m_viewOrder;
};
