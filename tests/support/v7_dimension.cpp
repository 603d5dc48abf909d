/*
 * Builds the words of a dimension element from the plain fields of the struct, in this order:
 * fixed part, sizes, look, rotation, points, blocks and texts. The finished body goes to element()
 * together with header and linkages.
 */
#include "tests/support/v7_dimension.h"

#include <cmath>

namespace v7words {

Words Dimension::words(const Header& header, const std::vector<Words>& linkages) const {
  const auto count = static_cast<std::uint16_t>(points.size());
  // Kind and number of points sit in high bytes: kind 1 gives 0x0107, and more than 255 points do
  // not fit.
  Words body = join({vax(scale),
                     {0, static_cast<std::uint16_t>(7 | kind << 8), static_cast<std::uint16_t>(count << 8),
                      static_cast<std::uint16_t>(blocks.size()), 0, label},
                     plainInteger(200),
                     plainInteger(250),
                     {textColor, textOptions, accuracy, format}});
  for (int size : sizes) body = join({body, plainInteger(size)});
  body = join({body, {look, arrows, terminators, symbols, 1, 0}});
  const std::vector<double> plain = is3D ? std::vector<double>{1, 0, 0, 0} : std::vector<double>{1, 0, 0, 1};
  for (double part : rotation.empty() ? plain : rotation) {
    // A part of 1.0 becomes 2147483647, the largest signed 32-bit integer, so parts have to lie
    // between -1 and 1.
    body = join({body, plainInteger(std::llround(part * 2147483647.0))});
  }
  for (const Point& point : points) {
    const Words position =
        join({plainInteger(std::llround(point.position.x)), plainInteger(std::llround(point.position.y)),
              plainInteger(std::llround(point.position.z))});
    // An association stands in for the coordinates and sets bit 0: the default 0x0800 becomes
    // 0x0801.
    const int flags = point.flags | (point.association.empty() ? 0 : 1);
    body = join({body,
                 point.association.empty() ? position : point.association,
                 plainInteger(point.offset),
                 {static_cast<std::uint16_t>(point.textOffset), static_cast<std::uint16_t>(flags)}});
  }
  for (const Words& block : blocks) body = join({body, block});
  return element(33, header, join({body, ansi(texts, texts.size())}), linkages);
}

}  // namespace v7words
