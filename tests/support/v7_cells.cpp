/*
 * Puts together the 16-bit words of cells, shared cells and clip polygons for designs made in
 * memory. Each cell function builds a body field by field and lets element() wrap it with the
 * header; cells and shared definitions then get their components appended. The fields are found by
 * position alone, so the order of the joins and the zero padding have to stay as they are.
 */
#include "tests/support/v7_cells.h"

#include <cstring>

namespace v7words {

namespace {

Words ieee(double value) {
  Words words(4);
  std::memcpy(words.data(), &value, sizeof value);
  return words;
}

void addComponents(Words& words, const std::vector<Words>& components) {
  for (const Words& part : components) words = join({words, component(part)});
  // Counts the words after the first 19, components and linkages included, so it comes last. An
  // element of 60 words with 40 words of components stores 81.
  words[18] = static_cast<std::uint16_t>(words.size() - 19);
}

// The body that definitions and references have in common; they differ in the first word, which is
// 0 for a definition and the flags for a reference.
Words sharedBody(const CellPlace& place, int firstWord) {
  Words body{static_cast<std::uint16_t>(firstWord), 0, 0, 1, 1, 0, 0, 0};
  body.resize(body.size() + 12, 0);  // the range
  const int axes = place.is3D ? 3 : 2;
  for (int row = 0; row < axes; ++row) {
    for (int column = 0; column < axes; ++column) body = join({body, vax(place.transform(row, column))});
  }
  // The origin thus starts at word 56 in two dimensions as in three, although a flat matrix has
  // four entries instead of nine.
  body.resize(56, 0);
  for (const double value : {place.origin.x, place.origin.y, place.origin.z}) {
    body = join({body, plainInteger(std::llround(value))});
  }
  return join({body, {0, 0}, ansi(place.name, 16)});
}

}  // namespace

Words cell(const Header& header, const CellPlace& place, const std::vector<Words>& components,
           const std::vector<Words>& linkages) {
  Words name = radix50(place.name);
  // Exactly two words at three characters each: a longer name loses the rest, a shorter one is
  // filled with zeros.
  name.resize(2);
  Words body = join({{0}, name, {1, 1, 0, 0, 0}});
  const int axes = place.is3D ? 3 : 2;
  body.resize(body.size() + 4 * static_cast<std::size_t>(axes), 0);  // the range
  for (int row = 0; row < axes; ++row) {
    for (int column = 0; column < axes; ++column) {
      // Entries are stored as scaled integers, cut off rather than rounded: 1 becomes 214748 and
      // 0.5 becomes 107374.
      body = join({body, integer(static_cast<std::int64_t>(place.transform(row, column) * 214748.0))});
    }
  }
  body = join({body, integer(std::llround(place.origin.x)), integer(std::llround(place.origin.y))});
  if (place.is3D) body = join({body, integer(std::llround(place.origin.z))});
  Words words = element(2, header, body, linkages);
  addComponents(words, components);
  return words;
}

Words sharedCellDef(const Header& header, const CellPlace& place, const std::vector<Words>& components) {
  Words words = element(34, header, sharedBody(place, 0));
  addComponents(words, components);
  return words;
}

Words sharedCell(const Header& header, const CellPlace& place, int flags, const std::vector<Words>& linkages) {
  return element(35, header, sharedBody(place, flags), linkages);
}

Words clip(const std::vector<KyGePoint2d>& points, int count) {
  Words data;
  for (const double entry : {1.0, 0.0, 0.0, 0.0, 1.0, 0.0, 0.0, 0.0, 1.0, 0.0, 0.0, 0.0, 1e300, 1e300}) {
    data = join({data, ieee(entry)});
  }
  // A negative count stands for the number of points. Any other is stored as given, even where it
  // disagrees with the points that follow.
  const auto stored = static_cast<std::uint16_t>(count < 0 ? static_cast<int>(points.size()) : count);
  data = join({data, {0, 0, stored, 0}});
  for (const KyGePoint2d& point : points) data = join({data, ieee(point.x), ieee(point.y)});
  return linkage(0x56DC, join({data, {0, 0}}));
}

}  // namespace v7words
