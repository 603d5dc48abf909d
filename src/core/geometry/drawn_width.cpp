/*
 * Measures the range along x that the elements cover, leaving out those far from the bulk. One
 * pass takes the full width, a range trimmed at both ends then stands for the bulk, and a second
 * pass takes the elements near it.
 */
#include "core/geometry/drawn_width.h"

#include <algorithm>
#include <limits>

// One element and one in twenty left out at either end.
MsDrawnWidth::Range MsDrawnWidth::withoutEnds() const {
  std::vector<Range> elements = m_elements;
  const auto strays = static_cast<std::ptrdiff_t>(1 + elements.size() / 20);
  const auto first = elements.begin() + strays, last = elements.end() - 1 - strays;
  std::ranges::nth_element(elements, first, {}, &Range::low);
  // Read now, because the next call reorders the elements that first points into.
  const double low = first->low;
  std::ranges::nth_element(elements, last, {}, &Range::high);
  return {low, last->high};
}

double MsDrawnWidth::width() const {
  constexpr double kFar = 10.0;  // times the width of the others
  constexpr double kEverywhere = std::numeric_limits<double>::infinity();
  std::size_t count = 0;
  const auto widthWithin = [&](const Range& limits) {
    Range all{kEverywhere, -kEverywhere};
    count = 0;
    for (const Range& element : m_elements) {
      if (element.low < limits.low || element.high > limits.high) continue;
      all = {std::min(all.low, element.low), std::max(all.high, element.high)};
      ++count;
    }
    return count ? all.high - all.low : 0.0;
  };
  const double all = widthWithin({-kEverywhere, kEverywhere});
  if (m_elements.size() < 3) return all;
  const Range most = withoutEnds();
  // With the bulk at 100000 to 100100 and a text at 0, far is 1000 and all is 100100, so the text
  // is dropped and 100 remains.
  const double far = kFar * (most.high - most.low);
  if (far <= 0.0 || all <= 2.0 * far) return all;
  const double near = widthWithin({most.low - far, most.high + far});
  return 2 * count > m_elements.size() ? near : all;
}
