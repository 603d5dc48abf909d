/*
 * Carries start and end widths between an element and the drawing, converting the unit of length
 * each way.
 */
#include "v7/geometry/widths.h"

#include "core/values/units.h"
#include "v7/element/graphic_element.h"

std::optional<MsWidths> getDwgWidths(const MsV7GrElement& element) {
  MsWidths widths;
  const bool hasStart = element.getStartWidth(widths.start);
  const bool hasEnd = element.getEndWidth(widths.end);
  // One width is enough for a result; only an element with neither gives none.
  if (!hasStart && !hasEnd) return std::nullopt;
  return MsWidths{convertLengthDgn2Dwg(widths.start), convertLengthDgn2Dwg(widths.end)};
}

void setDgnWidths(MsV7GrElement& element, const MsWidths& widths) {
  element.setStartWidth(convertLengthDwg2Dgn(widths.start));
  element.setEndWidth(convertLengthDwg2Dgn(widths.end));
}
