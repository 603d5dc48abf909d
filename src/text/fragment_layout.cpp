/*
 * Joins the two halves of each stacked fraction into one fragment such as "1/2" and closes up the
 * line around it. Both layouts turn the locations into the axes of the text, work there with plain
 * x and y, drop the denominators and turn the locations back. The caller asks needsFragmentLayout
 * first, since the layouts take for granted that fragments exist and that each numerator has its
 * denominator right behind it.
 */
#include "text/fragment_layout.h"

#include "text/text_styles.h"

namespace {

using Alignment = MsTextStackTable::Alignment;

// Carries points into the frame of the text: x along the line, y upwards.
KyGeMatrix3d textFrame(const KyDbMTextFragment& fragment) {
  // The origin is zero and the axes are taken as perpendicular unit vectors, so the transpose is
  // the inverse: it takes locations into the text's axes, and the matrix itself takes them back.
  KyGeMatrix3d frame;
  return frame.setAxes({}, fragment.direction, fragment.normal.crossProduct(fragment.direction), fragment.normal);
}

void moveAll(MsTextFragments& fragments, const KyGeMatrix3d& matrix) {
  for (KyDbMTextFragment& fragment : fragments) fragment.location.transformBy(matrix);
}

double widthOf(const KyDbMTextFragment& fragment) { return measureDwgFragment(fragment, false).x; }

// What stands together: a numerator with its denominator, or any other fragment alone.
struct Unit {
  // Both point into the fragment vector, so units must not be used once removeDenominators has
  // erased from it. For a single fragment they are equal.
  KyDbMTextFragment* first;
  const KyDbMTextFragment* last;
  double start() const { return std::min(first->location.x, last->location.x); }
  double bottom() const { return last->location.y; }
  double top() const { return first->location.y + first->height; }
  double width() const { return std::max(widthOf(*first), widthOf(*last)); }
  bool isFraction() const { return first != last; }
};

bool isOnSameLine(const Unit& unit, const Unit& before, Alignment alignment) {
  // A millionth of the text height absorbs the rounding errors from turning the points.
  const double tolerance = 1e-6 * before.first->height;
  if (!unit.isFraction() && !before.isFraction()) alignment = Alignment::Bottom;  // letters stand on their line
  switch (alignment) {
    case Alignment::Bottom:
      return std::abs(unit.bottom() - before.bottom()) < tolerance;
    case Alignment::Top:
      return std::abs(unit.top() - before.top()) < tolerance;
    default:  // beside each other
      // Further right, and with overlapping heights; a unit that lies wholly above or below starts
      // a new line.
      return unit.start() > before.start() + tolerance && unit.bottom() < before.top() && before.bottom() < unit.top();
  }
}

std::vector<Unit> unitsOf(MsTextFragments& fragments) {
  std::vector<Unit> units;
  for (std::size_t i = 0; i < fragments.size(); ++i) {
    // Reads one past a numerator without checking, which needsFragmentLayout makes possible by
    // refusing a numerator at the end.
    const std::size_t last = fragments[i].isStackTop ? i + 1 : i;
    units.push_back({&fragments[i], &fragments[last]});
    i = last;
  }
  return units;
}

// Whether each stands on the line of the one before.
std::vector<bool> groupFragmentColumns(const std::vector<Unit>& units, Alignment alignment) {
  std::vector<bool> continuesLine(units.size());
  for (std::size_t i = 1; i < units.size(); ++i) continuesLine[i] = isOnSameLine(units[i], units[i - 1], alignment);
  return continuesLine;
}

void placeStackedFraction(const Unit& unit, Alignment alignment) {
  KyDbMTextFragment& joined = *unit.first;
  if (unit.last->text.isEmpty()) return;  // half of one stays where it is, without a stroke
  // The numerator's fragment is the one that survives, so a denominator standing alone has to move
  // into it.
  if (joined.text.isEmpty()) {
    joined.text = unit.last->text;
    joined.location = unit.last->location;
    return;
  }
  joined.text = joined.text + L"/" + unit.last->text;
  // The enum's number sets the height: with baselines at 6 and 2, a value of 0 gives 2, 1 gives 4
  // and 2 gives 6.
  const double lift = 0.5 * static_cast<int>(alignment) * (joined.location.y - unit.bottom());
  joined.location = {unit.start(), unit.bottom() + lift, joined.location.z};
}

void removeDenominators(MsTextFragments& fragments) {
  std::erase_if(fragments, [](const KyDbMTextFragment& fragment) { return fragment.isStackBottom; });
}

}  // namespace

bool needsFragmentLayout(const MsTextFragments& fragments, const MsTextStackTable& stacks) {
  if (stacks.hasKind(MsTextStackTable::Kind::NoBar)) return false;
  bool hasFractions = false;
  for (std::size_t i = 0; i < fragments.size(); ++i) {
    const bool followsTop = i > 0 && fragments[i - 1].isStackTop;
    // Refuses a denominator without a numerator before it as well as a numerator without a
    // denominator behind it.
    if (fragments[i].isStackBottom != followsTop) return false;
    hasFractions |= followsTop;
  }
  // With no fragments hasFractions is false, so back() isn't reached on an empty vector.
  return hasFractions && !fragments.back().isStackTop;
}

void layoutFragmentsHorizontal(MsTextFragments& fragments) {
  // The first fragment's frame serves for all, so they are taken to share direction and normal.
  const KyGeMatrix3d frame = textFrame(fragments.front());
  moveAll(fragments, frame.transpose());
  for (std::size_t i = 0; i + 1 < fragments.size(); ++i) {
    if (fragments[i].isStackTop) placeStackedFraction({&fragments[i], &fragments[i + 1]}, Alignment::Top);
  }
  removeDenominators(fragments);
  moveAll(fragments, frame);
}

void layoutFragmentsVertical(MsTextFragments& fragments, Alignment alignment) {
  const KyGeMatrix3d frame = textFrame(fragments.front());
  moveAll(fragments, frame.transpose());
  const std::vector<Unit> units = unitsOf(fragments);
  // Settled for all units before any is moved, because joining and shifting change the very
  // locations that are compared.
  const std::vector<bool> continuesLine = groupFragmentColumns(units, alignment);
  double gained = 0.0;  // by the fractions so far on the line
  for (std::size_t i = 0; i < units.size(); ++i) {
    const Unit& unit = units[i];
    KyDbMTextFragment& fragment = *unit.first;
    // Has to be measured before the join. If the wider half is 1 wide and "1/2" is 2.5, what
    // follows moves by 1.5.
    const double width = unit.width();
    if (unit.isFraction()) placeStackedFraction(unit, alignment);
    if (!continuesLine[i]) gained = 0.0;
    // The blank keeps "1" and "1/2" from running together as "11/2". Testing continuesLine first
    // also protects units[i - 1], as it is false for the first unit.
    if (continuesLine[i] && (unit.isFraction() || units[i - 1].isFraction())) fragment.text = L" " + fragment.text;
    fragment.location.x += gained;
    // Measured with the blank included, so that its width moves the rest of the line too.
    gained += widthOf(fragment) - width;
  }
  removeDenominators(fragments);
  moveAll(fragments, frame);
}
