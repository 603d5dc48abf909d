// The widths of an element as the drawing has them.
#pragma once

#include <optional>

#include "common/curves/widths.h"

class MsV7GrElement;

std::optional<MsWidths> getDwgWidths(const MsV7GrElement& element);  // none when it has neither
void setDgnWidths(MsV7GrElement& element, const MsWidths& widths);
