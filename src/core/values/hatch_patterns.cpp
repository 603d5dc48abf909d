#include "core/values/hatch_patterns.h"

#include <charconv>
#include <cmath>
#include <string_view>

#include "core/session/support_files.h"
#include "core/values/tolerance.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

constexpr double kSameNumber = 1e-5;
constexpr std::size_t kLongestName = 200;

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
  line.remove_prefix(std::min(line.find_first_not_of(" ,+"), line.size()));
  if (line.empty()) return false;
  number = 0.0;
  std::from_chars(line.data(), line.data() + line.size(), number);
  line.remove_prefix(std::min(line.find(','), line.size()));
  return true;
}

MsHatchPatternLine parseLine(std::string_view text) {
  MsHatchPatternLine line;
  for (double* number : {&line.angle, &line.baseX, &line.baseY, &line.offsetX, &line.offsetY}) {
    parsePatNumber(text, *number);
  }
  for (double dash; parsePatNumber(text, dash);) line.dashes.push_back(dash);
  return line;
}

KyString fileText(const MsHatchPattern& pattern) {
  KyString text = L"*" + pattern.name + L"\r\n";
  for (const MsHatchPatternLine& line : pattern.lines) {
    text += formatPatNumber(line.angle, false);
    for (const double number : {line.baseX, line.baseY, line.offsetX, line.offsetY}) text += formatPatNumber(number);
    for (const double dash : line.dashes) text += formatPatNumber(dash);
    text += L"\r\n";
  }
  return text;
}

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
  std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size()), line;
  bool inPattern = false;
  while (takeLine(text, line)) {
    if (line.starts_with('*')) {
      patterns.push_back(
          {KyString::fromAnsi(line.substr(1, std::min(line.find_first_of(", ", 1), line.size()) - 1)), {}});
      inPattern = true;
    } else if (inPattern && line.find_first_of("0123456789-.") == 0) {  // not a comment
      patterns.back().lines.push_back(parseLine(line));
    }
  }
}

Status writePatFile(MsHatchPattern& pattern) {
  KyString folder, hostFile;
  if (Status status = findPatFile(folder, hostFile); failed(status)) return status;
  // The hatch finds its pattern by the name of the file, which a drawing or design file must not lead elsewhere.
  const KyString base = safeFileName(pattern.name.left(kLongestName));
  pattern.name = base;
  for (int number = 1;; ++number) {
    const KyString path = folder + pattern.name + L".pat";
    Bytes bytes;
    if (!readWholeFile(path, bytes)) {
      const std::string text = fileText(pattern).toAnsi();
      const bool written = writeWholeFile(path, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
      return written ? Status::Ok : Status::FileNotFound;
    }
    MsHatchPatterns known;
    parsePatFile(bytes, known);
    if (holdsOnly(known, pattern)) return Status::Ok;
    KyString suffix;
    suffix.format(L"%d", number);
    pattern.name = base + suffix;
  }
}

KyString formatPatNumber(double value, bool leadingComma) {
  const double nearest = std::round(value);
  KyString text;
  if (std::abs(value - nearest) < kTiny) {
    text.format(L"%.0f", nearest + 0.0);  // no "-0"
  } else {
    text.format(L"%f", value);
    text = text.left(text.view().find_last_not_of(L'0') + 1);
    if (text.endsWith(L".")) text = text.left(text.length() - 1);
  }
  return leadingComma ? L"," + text : text;
}

bool isSamePatternLine(const MsHatchPatternLine& a, const MsHatchPatternLine& b) {
  const auto same = [](double x, double y) { return std::abs(x - y) <= kSameNumber; };
  const double turns = std::abs(a.angle - b.angle) / 360.0;
  return turns - std::trunc(turns) <= kSameNumber && same(a.baseX, b.baseX) && same(a.baseY, b.baseY) &&
         same(a.offsetX, b.offsetX) && same(a.offsetY, b.offsetY) &&
         std::equal(a.dashes.begin(), a.dashes.end(), b.dashes.begin(), b.dashes.end(), same);
}
