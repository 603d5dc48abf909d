/*
 * Reads pattern files into lists of lines and writes single patterns as files, reusing a file that
 * already holds the same lines. A write turns the pattern into text, which together with the
 * wanted name is the key to the names already given; only an unknown key leads to the folder,
 * where numbered names are tried in turn. The text is rounded relative to the size of each line,
 * so that patterns which differ by noise share a key.
 */
#include "core/values/hatch_patterns.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>

#include "core/session/name_maps.h"
#include "core/session/support_files.h"
#include "core/values/tolerance.h"
#include "platform/system/code_pages.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

constexpr double kSameNumber = 1e-5;
constexpr std::size_t kLongestName = 200;

// An empty line still counts as taken; only the end of the text gives false.
bool takeLine(std::string_view& text, std::string_view& line) {
  if (text.empty()) return false;
  const std::size_t end = text.find('\n');
  line = text.substr(0, end);
  text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  if (line.ends_with('\r')) line.remove_suffix(1);
  line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
  return true;
}

// False at the end of the line. What is no number counts as 0.
bool parsePatNumber(std::string_view& line, double& number) {
  // A plus sign is skipped with the blanks because from_chars doesn't accept one.
  line.remove_prefix(std::min(line.find_first_not_of(" ,+"), line.size()));
  if (line.empty()) return false;
  number = 0.0;
  std::from_chars(line.data(), line.data() + line.size(), number);
  // Goes on to the next comma, so what trails a number is dropped: "1.5 x, 2" gives 1.5 and 2.
  line.remove_prefix(std::min(line.find(','), line.size()));
  return true;
}

MsHatchPatternLine parseLine(std::string_view text) {
  MsHatchPatternLine line;
  for (double* number : {&line.angle, &line.baseX, &line.baseY, &line.offsetX, &line.offsetY}) {
    // At the end of a short line the number isn't touched and keeps its 0.
    parsePatNumber(text, *number);
  }
  for (double dash; parsePatNumber(text, dash);) line.dashes.push_back(dash);
  return line;
}

// What the lengths of a line are measured by; its base can lie anywhere.
double sizeOf(const MsHatchPatternLine& line) {
  double size = std::hypot(line.offsetX, line.offsetY);
  for (const double dash : line.dashes) size = std::max(size, std::abs(dash));
  // A size of zero or infinity would give no usable step for rounding.
  return size > 0.0 && std::isfinite(size) ? size : 1.0;
}

KyString textOf(const std::vector<MsHatchPatternLine>& lines) {
  KyString text;
  for (const MsHatchPatternLine& line : lines) {
    // Twelve digits, so that the last line of a large area still lies where it did. A base is worked out from places
    // far away, and equal patterns are to stay equal.
    const double step = 1e-12 * sizeOf(line), baseStep = 1e5 * step, turns = std::floor(line.angle / 360.0);
    // Brings the angle into one turn: -90 and 270 give the same text, and so the same key.
    text += formatPatNumber(line.angle - 360.0 * turns, false);
    // With a size of 0.125 the base gets up to 8 decimals, offsets and dashes up to 13.
    for (const double base : {line.baseX, line.baseY}) text += formatPatNumber(base, true, baseStep);
    for (const double offset : {line.offsetX, line.offsetY}) text += formatPatNumber(offset, true, step);
    for (const double dash : line.dashes) text += formatPatNumber(dash, true, step);
    text += L"\r\n";
  }
  return text;
}

KyString keyOf(const KyString& base, const KyString& lines) { return base + L"\r\n" + lines; }

bool holdsOnly(const MsHatchPatterns& patterns, const MsHatchPattern& pattern) {
  return patterns.size() == 1 && std::equal(patterns[0].lines.begin(), patterns[0].lines.end(), pattern.lines.begin(),
                                            pattern.lines.end(), isSamePatternLine);
}

}  // namespace

void loadPatFile(MsHatchPatterns& patterns) {
  KyString folder, name;
  Bytes bytes;
  if (!patterns.empty() || failed(findPatFile(folder, name)) || !readWholeFile(folder + name, bytes)) return;
  parsePatFile(bytes, patterns);
}

void parsePatFile(std::span<const std::uint8_t> bytes, MsHatchPatterns& patterns) {
  const std::string decoded = editedTextToWide(bytes).toUtf8();
  std::string_view text = decoded, line;
  bool inPattern = false;
  while (takeLine(text, line)) {
    if (line.starts_with('*')) {
      // The name ends at the first comma or blank: "*BRICK, red" gives BRICK.
      patterns.push_back(
          {KyString::fromUtf8(line.substr(1, std::min(line.find_first_of(", ", 1), line.size()) - 1)), {}});
      inPattern = true;
    } else if (inPattern && line.find_first_of("0123456789-.") == 0) {  // not a comment
      patterns.back().lines.push_back(parseLine(line));
    }
  }
}

// Renames the pattern to the file that holds it. The key is made from the wanted name, before that
// changes. A failure isn't remembered, so a later call tries again.
Status MsPatternFiles::write(MsHatchPattern& pattern) {
  // The hatch finds its pattern by the name of the file, which a drawing or design file must not lead elsewhere.
  const KyString base = safeFileName(pattern.name.left(kLongestName)), lines = textOf(pattern.lines);
  const KyString key = keyOf(base, lines);
  if (const auto known = m_names.find(key); known != m_names.end()) {
    pattern.name = known->second;
    return Status::Ok;
  }
  pattern.name = base;
  if (Status status = findOrCreate(pattern, base, lines); failed(status)) return status;
  m_names.insert_or_assign(key, pattern.name);
  return Status::Ok;
}

// Needs pattern.name to equal base on entry, since number 0 adds nothing to it. BRICK, BRICK1,
// BRICK2 and so on are tried until a file can't be read, which counts as a free name, or holds the
// same pattern.
Status MsPatternFiles::findOrCreate(MsHatchPattern& pattern, const KyString& base, const KyString& lines) {
  KyString folder, hostFile;
  if (Status status = findPatFile(folder, hostFile); failed(status)) return status;
  if (!m_files || m_files->folder() != folder) m_files.emplace(folder);
  // A reference, so that the count outlasts the call and the next pattern of this name starts
  // behind the files already looked at.
  for (int& number = m_nextNumbers[base];; ++number) {
    if (number > 0) pattern.name = base + std::to_wstring(number);
    const KyString file = pattern.name + L".pat";
    Bytes bytes;
    if (!m_files->read(file, bytes)) {
      const std::string text = (L"*" + pattern.name + L"\r\n" + lines).toAnsi();
      // When this fails the number stays, and the next call tries the same file name.
      if (!m_files->write(file, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}))
        return Status::FileNotFound;
      ++number;
      return Status::Ok;
    }
    MsHatchPatterns found;
    parsePatFile(bytes, found);
    if (holdsOnly(found, pattern)) return ++number, Status::Ok;
    // The count moves past this file, so its pattern is noted here; otherwise a later one with
    // these lines would get a second file.
    if (found.size() == 1) m_names.try_emplace(keyOf(base, textOf(found[0].lines)), pattern.name);
  }
}

Status writePatFile(MsHatchPattern& pattern) {
  MsTransNameMaps* maps = activeNameMaps();
  // Without active maps, what is remembered lasts for this one call.
  return maps ? maps->patternFiles().write(pattern) : MsPatternFiles().write(pattern);
}

KyString formatPatNumber(double value, bool leadingComma, double step) {
  // A step of 1e-12 gives 12 decimals, one of 0.01 gives 2.
  int decimals = step > 0 ? static_cast<int>(std::clamp(-std::floor(std::log10(step)), 0.0, 320.0)) : 0;
  if (const double nearest = std::round(value); std::abs(value - nearest) < std::min(kTiny, 1e5 * step)) {
    value = nearest + 0.0;  // no "-0"
    decimals = 0;
  }
  // Holds the longest result: a sign, 309 digits of the largest double, a point and 320 decimals.
  char digits[700];
  const char* end = std::to_chars(std::begin(digits), std::end(digits), value, std::chars_format::fixed, decimals).ptr;
  // Without decimals the zeros belong to the number: 100 must not become 1.
  if (decimals > 0) {
    while (end[-1] == '0') --end;
    if (end[-1] == '.') --end;
  }
  const KyString text = std::wstring(static_cast<const char*>(digits), end);
  return leadingComma ? L"," + text : text;
}

bool isSamePatternLine(const MsHatchPatternLine& a, const MsHatchPatternLine& b) {
  // Small patterns are compared more finely: a size of 0.01 allows 1e-7, sizes from 1 up allow
  // 1e-5.
  const double slack = kSameNumber * std::min({sizeOf(a), sizeOf(b), 1.0});
  const auto same = [slack](double x, double y) { return std::abs(x - y) <= slack; };
  const double turns = std::abs(a.angle - b.angle) / 360.0;
  // Whole turns drop out, so 0 and 360 degrees are the same; the slack of 1e-5 turns is 0.0036
  // degrees.
  return turns - std::trunc(turns) <= kSameNumber && same(a.baseX, b.baseX) && same(a.baseY, b.baseY) &&
         same(a.offsetX, b.offsetX) && same(a.offsetY, b.offsetY) &&
         std::equal(a.dashes.begin(), a.dashes.end(), b.dashes.begin(), b.dashes.end(), same);
}
