// The host linetypes of the line styles 0 to 7, which every V7 file has.
#pragma once

#include <cstdint>

#include "platform/host/database/db_object.h"

class MsV7LineStyleConverter {
 public:
  // Found or made in the drawing of the current conversion, once for each style. Styles above 7 count as 0, a solid
  // line.
  [[nodiscard]] static Status getLinetypeId(std::uint32_t lineStyle, KyDbObjectId& linetype);
};
