/*
 * Turns overlapping view windows into at most four tiles that share out the unit square, and reads
 * view settings from drawing records. The windows and their order have to be in place before
 * computeLayout, which drops covered and surplus windows and then cuts the rest in two again and
 * again, turning the direction of the cut each time. Two regions go down together through the
 * recursion: one where the windows lie, used to sort them into halves, and one that their tiles
 * are to fill. A part with a single window ends its branch with a tile.
 */
#include "common/drawing/viewport_layout.h"

#include <algorithm>

#include "core/session/losses.h"
#include "core/session/trans_context.h"
#include "core/values/tolerance.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"

namespace {

constexpr std::size_t kMostTiles = 4;
constexpr double kCovered = 0.75;  // the share of a window above which it counts as hidden
constexpr int kMostCalls = 100;    // windows with one centre can never be told apart

using Windows = std::vector<MsViewWindow>;

// A window on a middle line belongs to the right or the lower half.
KyGePoint2d centreOf(const MsViewWindow& window) {
  // A window over the whole square has its centre moved from (0.5, 0.5) to (0.7, 0.4), clear of
  // both middle lines.
  KyGePoint2d centre{(window.minimum.x + window.maximum.x) / 2, (window.minimum.y + window.maximum.y) / 2};
  if (std::abs(centre.x - 0.5) < kTiny) centre.x += 0.2;
  if (std::abs(centre.y - 0.5) < kTiny) centre.y -= 0.1;
  return centre;
}

double extentOf(const Windows& windows, double KyGePoint2d::*axis) {
  if (windows.empty()) return 0.0;
  double low = windows.front().minimum.*axis, high = windows.front().maximum.*axis;
  for (const MsViewWindow& window : windows) {
    low = std::min(low, window.minimum.*axis);
    high = std::max(high, window.maximum.*axis);
  }
  return high - low;
}

// Sorts the windows along the axis, and tells how many lie before the first line that crosses none; 0 without a line.
std::size_t countBeforeGap(Windows& windows, double KyGePoint2d::*axis) {
  constexpr double kRounding = 0.005;  // version 7 files count in pixels
  std::ranges::stable_sort(windows, {}, [axis](const MsViewWindow& window) { return window.minimum.*axis; });
  double reach = windows.empty() ? 0.0 : windows.front().maximum.*axis;
  for (std::size_t i = 1; i < windows.size(); ++i) {
    // With windows from 0 to 0.5 and from 0.497 to 1, the second starts past 0.495, so the slight
    // overlap still counts as a gap and the result is 1.
    if (windows[i].minimum.*axis >= reach - kRounding) return i;
    // An earlier window can reach further than the latest one, so the furthest end counts.
    reach = std::max(reach, windows[i].maximum.*axis);
  }
  return 0;
}

void takeDatabaseSettings(MsViewportSettings& settings) {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return;
  settings.showsFill = drawing->fillmode();
  settings.showsLineWeights = drawing->lineWeightDisplay();
}

}  // namespace

MsViewportSettings MsViewportSettings::fromViewTableRecord(const KyDbAbstractViewTableRecord& record) {
  MsViewportSettings settings;
  settings.clipsBack = record.backClipEnabled();
  settings.clipsFront = record.frontClipEnabled();
  // Only a viewport record has these two switches; a saved view keeps the defaults. The exact
  // class test is what makes the cast valid.
  if (record.isA() == KyDbViewportTableRecord::desc()) {
    const auto& viewport = static_cast<const KyDbViewportTableRecord&>(record);
    settings.showsUcsIcon = viewport.iconEnabled();
    settings.showsGrid = viewport.gridEnabled();
  }
  takeDatabaseSettings(settings);
  settings.target = record.target();
  settings.viewDirection = record.viewDirection();
  settings.width = record.width();
  settings.height = record.height();
  settings.twist = record.viewTwist();
  settings.center = record.centerPoint();
  settings.frontClipDistance = record.frontClipDistance();
  settings.backClipDistance = record.backClipDistance();
  return settings;
}

MsViewportSettings MsViewportSettings::fromViewport(const KyDbViewport& viewport) {
  MsViewportSettings settings;
  settings.clipsBack = viewport.isBackClipOn();
  settings.clipsFront = viewport.isFrontClipOn();
  settings.showsUcsIcon = viewport.isUcsIconVisible();
  settings.showsGrid = viewport.isGridOn();
  takeDatabaseSettings(settings);
  settings.target = viewport.viewTarget();
  settings.viewDirection = viewport.viewDirection();
  settings.width = viewport.width();
  settings.height = viewport.height();
  settings.twist = viewport.twistAngle();
  settings.center = viewport.viewCenter();
  settings.frontClipDistance = viewport.frontClipDistance();
  settings.backClipDistance = viewport.backClipDistance();
  return settings;
}

void MsViewportLayout::setViewOrder(const std::vector<std::uint8_t>& order, std::size_t viewCount) {
  if (viewCount < 2) return;
  // An order of 3, 1, 2 gives view 3 position 0, the lowest, and view 2 position 2, the highest.
  for (std::size_t i = 0; i < std::min(order.size(), viewCount); ++i) m_viewOrder[order[i]] = i;
}

void MsViewportLayout::computeLayout() {
  if (m_windows.empty()) return;
  removeHiddenWindows();
  int calls = 0;
  tile(m_windows, Region(), Region(), chooseSplitDirection(m_windows), calls);
}

bool MsViewportLayout::liesBelow(const MsViewWindow& window, const MsViewWindow& other) const {
  if (m_viewOrder.empty()) return other.view < window.view;
  auto positionOf = [this](const MsViewWindow& of) {
    // The order counts views from 1, the windows from 0. A view that the order lacks gets position
    // 0, like the lowest.
    const auto found = m_viewOrder.find(static_cast<std::uint8_t>(of.view + 1));
    return found == m_viewOrder.end() ? 0 : found->second;
  };
  return positionOf(window) < positionOf(other);
}

void MsViewportLayout::removeHiddenWindows() {
  if (m_windows.size() < 2) return;
  // The test works on a copy, since erasing shifts the elements of m_windows while it runs.
  // Windows already found hidden therefore still cover others.
  auto isHidden = [this, windows = m_windows](const MsViewWindow& window) {
    const double area = rectArea(window);
    // The area is tested first because it is the divisor below. Covers are not added up: a window
    // of area 0.4 goes when a single higher one overlaps 0.32 of it, a share of 0.8, but stays
    // when two higher ones cover half each.
    return std::abs(area) < kTiny || std::ranges::any_of(windows, [&](const MsViewWindow& other) {
             return liesBelow(window, other) && computeOverlapArea(window, other) / area > kCovered;
           });
  };
  std::erase_if(m_windows, isHidden);
  if (m_windows.size() <= kMostTiles) return;
  const bool isShown = isImporting() && MsTransContext::current() == MsTransContext::root();  // not of a reference
  // Counted before the loop below shortens the list: six windows left mean two reported, and those
  // with the highest view numbers go.
  if (isShown) recordLoss(MsLoss::FurtherView, {}, static_cast<std::uint32_t>(m_windows.size() - kMostTiles));
  while (m_windows.size() > kMostTiles) m_windows.erase(std::ranges::max_element(m_windows, {}, &MsViewWindow::view));
}

// Needs at least one window, as there is no minimum of an empty range.
MsViewportLayout::Region MsViewportLayout::regionOf(const Windows& windows) {
  const auto low = [&](double KyGePoint2d::*axis) {
    return std::ranges::min(windows, {}, [axis](const MsViewWindow& one) { return one.minimum.*axis; }).minimum.*axis;
  };
  return {{low(&KyGePoint2d::x), low(&KyGePoint2d::y)},
          extentOf(windows, &KyGePoint2d::x),
          extentOf(windows, &KyGePoint2d::y)};
}

MsViewportLayout::Cut MsViewportLayout::chooseSplitDirection(const Windows& windows) {
  std::vector<KyGePoint2d> centres;
  for (const MsViewWindow& window : windows) centres.push_back(centreOf(window));
  if (centres.size() == kMostTiles) {
    // One window beside the two that follow it, with the fourth apart: their columns decide.
    auto x = [&](std::size_t i) { return centres[i % kMostTiles].x; };
    for (std::size_t i = 0; i < kMostTiles; ++i) {
      if (std::abs(2 * x(i) - x(i + 1) - x(i + 2)) < kTiny && std::abs(x(i + 3) - x(i)) > kTiny) return Cut::LeftRight;
    }
  }
  if (centres.empty()) return Cut::LeftRight;
  auto spread = [&](double KyGePoint2d::*axis) {
    double mean = 0.0, sum = 0.0;
    for (const KyGePoint2d& centre : centres) mean += centre.*axis / static_cast<double>(centres.size());
    for (const KyGePoint2d& centre : centres) sum += (centre.*axis - mean) * (centre.*axis - mean);
    return sum;
  };
  // The cut goes across the axis along which the centres scatter more. Centres at (0.25, 0.25) and
  // (0.75, 0.25) give 0.125 in x and 0 in y, hence left and right; a tie gives bottom and top.
  return spread(&KyGePoint2d::x) > spread(&KyGePoint2d::y) ? Cut::LeftRight : Cut::BottomTop;
}

void MsViewportLayout::addTile(const Region& region, std::uint8_t view) {
  m_tiles.push_back({{region.origin, {region.origin.x + region.width, region.origin.y + region.height}}, view});
}

// Parts the windows, between them where that can be done and else at the middle of their region, and shares out the
// region of the tiles after the extents of the two parts.
void MsViewportLayout::tile(Windows& windows, const Region& windowRegion, const Region& tileRegion, Cut cut,
                            int& calls) {
  // Windows whose centres coincide land in the same half at every depth. Giving up one after too
  // many calls makes the recursion end; the counter is shared by all branches.
  if (++calls > kMostCalls) {
    if (!windows.empty()) windows.pop_back();
    calls = 0;
  }
  std::size_t gap = countBeforeGap(windows, axisOf(cut));
  // The second count sorts the windows anew along the other axis. If it finds a gap the cut
  // changes with it, so the order and the index always belong to the same axis when the windows
  // are parted below.
  if (gap == 0 && (gap = countBeforeGap(windows, axisOf(otherCut(cut)))) != 0) cut = otherCut(cut);
  const bool inX = cut == Cut::LeftRight;
  double KyGePoint2d::*const axis = axisOf(cut);
  double Region::*const length = inX ? &Region::width : &Region::height;
  Region firstHalf = windowRegion;
  firstHalf.*length /= 2;
  Region secondHalf = firstHalf;
  secondHalf.origin.*axis += firstHalf.*length;
  Windows first, second;
  for (std::size_t i = 0; i < windows.size(); ++i) {
    const KyGePoint2d centre = centreOf(windows[i]);
    // Whatever is not strictly inside the first half goes to the second, so no window is lost. One
    // part can stay empty; the other then has the whole share, and the next call cuts its half
    // along the other axis.
    const bool isInFirstHalf = centre.x > firstHalf.origin.x && centre.x < firstHalf.origin.x + firstHalf.width &&
                               centre.y > firstHalf.origin.y && centre.y < firstHalf.origin.y + firstHalf.height;
    ((gap != 0 ? i < gap : isInFirstHalf) ? first : second).push_back(windows[i]);
  }
  // After a cut at a gap the parts need not fill halves, so their real bounds are what deeper
  // calls halve.
  if (gap != 0) firstHalf = regionOf(first), secondHalf = regionOf(second);

  // Worked out anew each time: the calls below may take windows away.
  auto shareOf = [&](const Windows& part) {
    const double sum = extentOf(first, axis) + extentOf(second, axis);
    // Windows from 0 to 0.3 and from 0.4 to 0.9 have extents 0.3 and 0.5, so their tiles get 0.375
    // and 0.625 of the length and the space between them disappears.
    const double share = extentOf(part, axis) / (std::abs(sum) < kTiny ? 1.0 : sum);
    return !inX && share > 1.0 ? 0.5 : share;
  };
  auto firstTile = [&] {
    Region region = tileRegion;
    region.*length *= shareOf(first);
    return region;
  };
  auto secondTile = [&] {
    const double share = shareOf(second);
    Region region = tileRegion;
    region.origin.*axis += (1.0 - share) * region.*length;
    region.*length *= share;
    return region;
  };
  const std::size_t firstCount = first.size(), secondCount = second.size();
  // Single windows get their tiles before the larger parts are cut further, which settles the
  // order of tiles().
  if (firstCount == 1) addTile(firstTile(), first.front().view);
  if (secondCount == 1) addTile(secondTile(), second.front().view);
  if (firstCount > 1) tile(first, firstHalf, firstTile(), otherCut(cut), calls);
  if (secondCount > 1) tile(second, secondHalf, secondTile(), otherCut(cut), calls);
}
