/*
 * Fills closed rings with the lines of a hatch pattern, and fetches such patterns from text files.
 * For each family of parallel lines, fillWithLines works out which numbered lines can meet the
 * rings, cuts them at the ring edges, keeps the stretches that isFilled accepts and lays the
 * dashes over those. loadHatchPattern looks first among the patterns that the host's services
 * remember, and parses the file if the pattern is not there or its file has changed. The two
 * halves share the HatchPatternLine type and no state.
 */
#include "platform/host/files/hatch_pattern.h"

#include <algorithm>
#include <charconv>
#include <string_view>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/services.h"
#include "platform/system/code_pages.h"
#include "platform/system/files.h"

namespace {

constexpr std::size_t kMostLines = 1000000;
constexpr double kCountable = 1e15;  // lines and dashes further from their base have no certain place

struct Crossing {
  double at;
  std::size_t loop;
};

// The parts of one straight line that are filled, as pairs of distances along it.
class FilledParts {
 public:
  explicit FilledParts(std::size_t loops) : m_isInside(loops) {}

  // Walks along the line; a crossing switches its loop between inside and outside, and around
  // counts the loops about the stretch that follows. With an outer loop crossed at 0 and 10 and an
  // inner one at 3 and 6, the counts are 1, 2, 1, 0; a rule that fills odd counts gives 0 to 3 and
  // 6 to 10.
  void find(std::vector<Crossing>& crossings, bool (*isFilled)(int), std::vector<std::pair<double, double>>& parts) {
    std::sort(crossings.begin(), crossings.end(), [](const Crossing& a, const Crossing& b) { return a.at < b.at; });
    // One object serves all lines of a fill, so the state of the line before must go.
    std::fill(m_isInside.begin(), m_isInside.end(), false);
    int around = 0;
    for (std::size_t i = 0; i < crossings.size(); ++i) {
      const std::size_t loop = crossings[i].loop;
      around += m_isInside[loop] ? -1 : 1;
      m_isInside[loop] = !m_isInside[loop];
      if (i + 1 == crossings.size() || !isFilled(around) || !(crossings[i].at < crossings[i + 1].at)) continue;
      // Stretches that meet are joined, or a dash across the seam would be cut in two.
      if (!parts.empty() && parts.back().second == crossings[i].at)
        parts.back().second = crossings[i + 1].at;
      else
        parts.emplace_back(crossings[i].at, crossings[i + 1].at);
    }
  }

 private:
  std::vector<char> m_isInside;
};

// Lays the dashes over a part; they begin anew at the origin of the line.
template <class Add>
void dashPart(const std::vector<double>& dashes, double period, double origin, double from, double to, Add add) {
  // No dashes, or nothing but dots, make a period of 0: the part is drawn unbroken, and the
  // divisions below are avoided.
  if (!(period > 0.0)) return add(from, to);
  if (!(std::abs(from - origin) / period < kCountable)) origin = from;
  // Starts with the period that holds the beginning of the part. For dashes 3 and -1 from origin 0
  // and a part from 5 to 10, the rounds start at 4 and 8 and give 5 to 7 and 8 to 10.
  const double first = std::floor((from - origin) / period);
  const int rounds = static_cast<int>(std::floor((to - origin) / period) - first);
  for (int round = 0; round <= rounds; ++round) {
    double at = origin + period * (first + round);
    for (double dash : dashes) {
      const double start = std::max(at, from), end = std::min(at + std::abs(dash), to);
      // A dot counts if it lies within the part, ends included; a gap merely moves the place on.
      if (dash == 0.0 ? end >= start : dash > 0.0 && end > start) add(start, end);  // dots have no length
      at += std::abs(dash);
    }
  }
}

// The numbers of the lines that can meet the rings; that through the base has number 0.
struct LineNumbers {
  double first = 0.0, last = 0.0;

  // Measures along the normal of the lines. With base 0, spacing 2 and rings from 1 to 9, the
  // numbers run from 1 to 4. Taking min and max lets the spacing be negative.
  LineNumbers(const HatchPatternLine& family, const KyGeVector2d& across, double low, double high) {
    const double spacing = family.offset.dotProduct(across), base = family.base.toVector().dotProduct(across);
    // Without spacing the lines all coincide, and number 0 alone remains.
    if (spacing == 0.0) return;
    first = std::ceil(std::min((low - base) / spacing, (high - base) / spacing));
    last = std::floor(std::max((low - base) / spacing, (high - base) / spacing));
  }
  // Below 2^53 a double holds whole numbers exactly, so the loop over the lines really moves on
  // when it adds 1.0.
  bool canBeCounted() const { return std::max(std::abs(first), std::abs(last)) < kCountable; }
};

}  // namespace

bool fillWithLines(const std::vector<HatchPatternLine>& pattern, const std::vector<std::vector<HatchRing>>& loops,
                   bool (*isFilled)(int loopsAround), std::vector<HatchLine>& lines) {
  lines.clear();
  FilledParts filled(loops.size());
  for (HatchPatternLine family : pattern) {
    const KyGeVector2d along{std::cos(family.angle), std::sin(family.angle)}, across{-along.y, along.x};
    double low = 1e300, high = -1e300;
    for (const auto& loop : loops)
      for (const HatchRing& ring : loop)
        for (const KyGePoint2d& point : ring) {
          low = std::min(low, point.toVector().dotProduct(across));
          high = std::max(high, point.toVector().dotProduct(across));
        }
    // No ring has a point, so there is nothing to fill, which is no failure.
    if (low > high) return true;
    LineNumbers numbers(family, across, low, high);
    if (!numbers.canBeCounted()) {
      // Moves the base to the lowest edge of the rings so that the numbers start near 0. The
      // family is a copy, and the caller's pattern stays as it is.
      family.base = KyGePoint2d() + across * low;
      numbers = LineNumbers(family, across, low, high);
    }
    // Written as a negation so that a NaN is refused as well.
    if (!(numbers.last - numbers.first < static_cast<double>(kMostLines))) return false;
    double period = 0.0;
    for (double dash : family.dashes) period += std::abs(dash);

    for (double number = numbers.first; number <= numbers.last; number += 1.0) {
      const KyGePoint2d origin = family.base + family.offset * number;
      const double height = origin.toVector().dotProduct(across);
      std::vector<Crossing> crossings;
      for (std::size_t loop = 0; loop < loops.size(); ++loop)
        for (const HatchRing& ring : loops[loop])
          for (std::size_t i = 0; i < ring.size(); ++i) {
            const KyGePoint2d &a = ring[i], &b = ring[(i + 1) % ring.size()];
            const double ha = a.toVector().dotProduct(across), hb = b.toVector().dotProduct(across);
            // A point on the line counts as below it. With heights 0, 5, 9 and the line at 5, the
            // first edge is skipped and the second crosses, so a line through a corner is counted
            // once. Edges along the line drop out too, which keeps the division from meeting a
            // zero.
            if ((ha <= height) == (hb <= height)) continue;
            crossings.push_back({(a + (b - a) * ((height - ha) / (hb - ha))).toVector().dotProduct(along), loop});
          }
      std::vector<std::pair<double, double>> parts;
      filled.find(crossings, isFilled, parts);
      // Dashes are counted from the line's own origin, not from the ring, so they keep their place
      // across separate parts.
      const double start = origin.toVector().dotProduct(along);
      for (const auto& [from, to] : parts) {
        // Checked before dashPart, whose loop runs over an int and adds lines without a limit of
        // its own.
        if (period > 0.0 && !((to - from) / period <= static_cast<double>(kMostLines))) return false;
        dashPart(family.dashes, period, start, from, to, [&](double a, double b) {
          lines.push_back({KyGePoint2d() + along * a + across * height, KyGePoint2d() + along * b + across * height});
        });
        if (lines.size() > kMostLines) return false;
      }
    }
  }
  return true;
}

namespace {

// False means the end of the text; a blank line still gives true with an empty view. A last line
// without a line break is returned too.
bool nextLine(std::string_view& text, std::string_view& line) {
  if (text.empty()) return false;
  const std::size_t end = text.find('\n');
  line = text.substr(0, end);
  text = end == std::string_view::npos ? std::string_view() : text.substr(end + 1);
  while (!line.empty() && (line.back() == '\r' || line.back() == ' ')) line.remove_suffix(1);
  while (!line.empty() && (line.front() == ' ' || line.front() == '\t')) line.remove_prefix(1);
  return true;
}

// from_chars takes neither leading blanks nor a plus sign, so they are removed first. "45, +2,,1"
// gives 45, 2, 0, 1.
std::vector<double> numbersOf(std::string_view line) {
  std::vector<double> numbers;
  while (!line.empty()) {
    const std::size_t comma = line.find(',');
    std::string_view item = line.substr(0, comma);
    while (!item.empty() && (item.front() == ' ' || item.front() == '\t' || item.front() == '+')) item.remove_prefix(1);
    double number = 0.0;
    std::from_chars(item.data(), item.data() + item.size(), number);  // what is no number counts as 0
    numbers.push_back(number);
    line = comma == std::string_view::npos ? std::string_view() : line.substr(comma + 1);
  }
  return numbers;
}

Status readHatchPattern(const Bytes& bytes, HatchPatternType type, const KyString& name,
                        std::vector<HatchPatternLine>& lines) {
  const std::string decoded = editedTextToWide(bytes).toUtf8();
  std::string_view text = decoded, line;
  bool isWanted = false, isFound = false;
  std::vector<HatchPatternLine> found;
  while (nextLine(text, line)) {
    if (line.empty() || line.front() == ';') continue;
    if (line.front() == '*') {
      // The next title ends the wanted pattern.
      if (isFound) break;
      // A custom pattern's file holds nothing else, and its name may have blanks that a title can't.
      const std::string_view title = line.substr(1, line.find_first_of(", ", 1) - 1);
      // The title ends at the first comma or blank: "*ABC, some text" is compared as ABC, whatever
      // the case. For a custom pattern the first title will do.
      isWanted = isFound = type == HatchPatternType::Custom || KyString::fromUtf8(title).equalsNoCase(name);
      continue;
    }
    if (!isWanted) continue;
    std::vector<double> numbers = numbersOf(line);
    // Fills a short row with zeros, so the five fixed places exist and the dashes may be empty.
    numbers.resize(std::max<std::size_t>(numbers.size(), 5));
    found.push_back({numbers[0] * kDegree,
                     {numbers[1], numbers[2]},
                     {numbers[3], numbers[4]},
                     {numbers.begin() + 5, numbers.end()}});
  }
  if (!isFound) return Status::KeyNotFound;
  lines = std::move(found);
  return Status::Ok;
}

}  // namespace

Status loadHatchPattern(HatchPatternType type, const KyString& name, bool isMetric,
                        std::vector<HatchPatternLine>& lines) {
  const KyDbHostApplicationServices* services = kydbHostApplicationServices();
  if (!services) return Status::FileNotFound;
  const KyString file =
      type == HatchPatternType::Custom ? name + L".pat" : services->programName() + (isMetric ? L"iso.pat" : L".pat");
  auto& patterns = services->knownHatchPatterns().patterns;
  // The file name is part of the key, so a pattern of the same name in the metric file and in the
  // other one makes two entries.
  const KyString key = file + L"*" + name;
  FileIdentity identity;
  if (const auto known = patterns.find(key); known != patterns.end()) {
    // A remembered pattern counts as long as its file is still the same one; otherwise it is
    // dropped and looked for anew.
    if (fileIdentity(known->second.path, identity) && identity == known->second.file) {
      lines = known->second.lines;
      return Status::Ok;
    }
    patterns.erase(known);
  }
  KyString path;
  Bytes bytes;
  // The identity is taken before the bytes, so a file rewritten in between no longer matches at
  // the next call and is read again.
  if (failed(services->findFile(file, 1, path)) || !fileIdentity(path, identity) || !readWholeFile(path, bytes))
    return Status::FileNotFound;
  // Failures are not remembered; the next call tries the file again.
  if (Status status = readHatchPattern(bytes, type, name, lines); failed(status)) return status;
  patterns.insert_or_assign(key, KnownHatchPatterns::Pattern{path, identity, lines});
  return Status::Ok;
}
