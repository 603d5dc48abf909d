/*
 * Checks how a set of windows, which may overlap or leave gaps, becomes tiles that fill the unit
 * square. The helper tiles() feeds a layout in the order it needs: all windows, then the view
 * order, then computeLayout(), and only then the tiles are read. The table compares whole lists,
 * so the sequence of the tiles is checked along with their edges.
 */
#include "common/drawing/viewport_layout.h"

#include "tests/support/geometry.h"

namespace {

struct Window {
  int view;
  double left, bottom, right, top;
};

std::ostream& operator<<(std::ostream& out, const Window& w) {
  return out << w.view << " (" << w.left << ", " << w.bottom << ", " << w.right << ", " << w.top << ")";
}
bool operator==(const Window& a, const Window& b) {
  // Edges come from divisions such as 1 / 3, so they are compared with a tolerance; the view
  // number must match exactly.
  auto same = [](double x, double y) { return std::abs(x - y) < 1e-9; };
  return a.view == b.view && same(a.left, b.left) && same(a.bottom, b.bottom) && same(a.right, b.right) &&
         same(a.top, b.top);
}

std::vector<Window> tiles(const std::vector<Window>& windows, const std::vector<std::uint8_t>& order = {}) {
  MsViewportLayout layout;
  for (const Window& w : windows) {
    // The view number is narrowed to eight bits, so a case must keep it between 0 and 255.
    layout.addWindow({{{w.left, w.bottom}, {w.right, w.top}}, static_cast<std::uint8_t>(w.view)});
  }
  layout.setViewOrder(order, windows.size());
  layout.computeLayout();
  std::vector<Window> made;
  for (const MsViewWindow& t : layout.tiles()) {
    made.push_back({t.view, t.minimum.x, t.minimum.y, t.maximum.x, t.maximum.y});
  }
  return made;
}

}  // namespace

TEST(ViewportLayout, TilesFollowTheWindows) {
  // Sizes are shares of a sum. Widths 0.3 and 0.6 with a gap between them give 1/3 and 2/3.
  // Heights 0.499 and 0.502, the tallest of the lower row, add up to 1.001, hence 0.502 / 1.001. A
  // window that is partly covered counts with its full width, so 0.75 and 1 give 0.75 / 1.75. At
  // most four tiles remain: of five views the highest number goes, wherever it stands in the list.
  const struct {
    const char* what;
    std::vector<Window> windows, expected;
    std::vector<std::uint8_t> order;
  } cases[] = {
      {"no window", {}, {}, {}},
      {"one window fills all", {{5, 0.2, 0.3, 0.4, 0.5}}, {{5, 0, 0, 1, 1}}, {}},
      {"side by side, by their widths",
       {{0, 0, 0, 0.3, 1}, {1, 0.4, 0, 1, 1}},
       {{0, 0, 0, 1 / 3.0, 1}, {1, 1 / 3.0, 0, 1, 1}},
       {}},
      {"one above the other", {{0, 0, 0.5, 1, 1}, {1, 0, 0, 1, 0.5}}, {{1, 0, 0, 1, 0.5}, {0, 0, 0.5, 1, 1}}, {}},
      {"four quarters",
       {{0, 0, 0.5, 0.5, 1}, {1, 0.5, 0.5, 1, 1}, {2, 0, 0, 0.5, 0.5}, {3, 0.5, 0, 1, 0.5}},
       {{2, 0, 0, 0.5, 0.5}, {3, 0.5, 0, 1, 0.5}, {0, 0, 0.5, 0.5, 1}, {1, 0.5, 0.5, 1, 1}},
       {}},
      {"of five the last view is dropped",
       {{7, 0, 0, 1, 1}, {0, 0, 0.5, 0.5, 1}, {1, 0.5, 0.5, 1, 1}, {2, 0, 0, 0.5, 0.5}, {3, 0.5, 0, 1, 0.5}},
       {{2, 0, 0, 0.5, 0.5}, {3, 0.5, 0, 1, 0.5}, {0, 0, 0.5, 0.5, 1}, {1, 0.5, 0.5, 1, 1}},
       {}},
      {"a large one beside three",
       {{0, 0, 0, 0.5, 1}, {1, 0.5, 2 / 3.0, 1, 1}, {2, 0.5, 1 / 3.0, 1, 2 / 3.0}, {3, 0.5, 0, 1, 1 / 3.0}},
       {{0, 0, 0, 0.5, 1}, {3, 0.5, 0, 1, 1 / 3.0}, {2, 0.5, 1 / 3.0, 1, 2 / 3.0}, {1, 0.5, 2 / 3.0, 1, 1}},
       {}},
      {"one above three, with the rounding of pixels",
       {{0, 0, 0.501, 1, 1}, {1, 0, 0, 0.35, 0.502}, {2, 0.35, 0, 0.6, 0.5}, {3, 0.6, 0, 1, 0.5}},
       {{0, 0, 0.502 / 1.001, 1, 1},
        {1, 0, 0, 0.35, 0.502 / 1.001},
        {2, 0.35, 0, 0.6, 0.502 / 1.001},
        {3, 0.6, 0, 1, 0.502 / 1.001}},
       {}},
      {"five side by side",
       {{0, 0, 0, 0.2, 1}, {1, 0.2, 0, 0.4, 1}, {2, 0.4, 0, 0.6, 1}, {3, 0.6, 0, 0.8, 1}, {4, 0.8, 0, 1, 1}},
       {{0, 0, 0, 0.25, 1}, {1, 0.25, 0, 0.5, 1}, {2, 0.5, 0, 0.75, 1}, {3, 0.75, 0, 1, 1}},
       {}},
      {"a window without width", {{0, 0.5, 0, 0.5, 1}, {1, 0, 0, 0.5, 1}}, {{1, 0, 0, 1, 1}}, {}},
      {"the higher number lies below", {{0, 0, 0, 1, 1}, {1, 0, 0, 1, 1}}, {{0, 0, 0, 1, 1}}, {}},
      {"unless an order says otherwise", {{0, 0, 0, 1, 1}, {1, 0, 0, 1, 1}}, {{1, 0, 0, 1, 1}}, {1, 2}},
      {"covered by three quarters it still shows",
       {{0, 0, 0, 0.75, 1}, {1, 0, 0, 1, 1}},
       {{0, 0, 0, 0.75 / 1.75, 1}, {1, 0.75 / 1.75, 0, 1, 1}},
       {}},
      {"one centre: the later one gives way",
       {{0, 0, 0, 0.2, 0.2}, {1, 0.05, 0.05, 0.15, 0.15}},
       {{0, 0, 0, 1, 1}},
       {1, 2}},
  };
  for (const auto& c : cases) EXPECT_EQ(tiles(c.windows, c.order), c.expected) << c.what;
}
