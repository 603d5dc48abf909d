// One item of extended data as elements carry it.
#pragma once

#include <cstdint>
#include <variant>
#include <vector>

#include "platform/host/geometry/ge.h"
#include "platform/host/runtime/ky_string.h"

namespace xdatacode {
constexpr std::uint16_t kText = 1000, kApplication = 1001, kBrace = 1002, kLayerName = 1003, kChunk = 1004,
                        kHandle = 1005, kPoint = 1010, kReal = 1040, kShort = 1070, kLong = 1071;
}

// As the host's items, but code 1001 holds the element id of a registered application, which has no name here.
struct MsXDataValue {
  std::uint16_t code = 1070;
  std::variant<std::int16_t, std::int32_t, std::uint64_t, double, KyGePoint3d, std::vector<std::uint8_t>, KyString>
      value;
};
