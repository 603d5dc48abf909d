// The kinds of dimension elements. Version 7 and version 8 files number them alike.
#pragma once

#include <cstdint>

namespace dimkind {

// One of each family, as an export writes it, and the kinds that stand alone.
constexpr std::uint8_t kLinear = 1, kAngular = 5, kRadius = 11, kDiameter = 12, kDiameterInView = 13,
                       kDiameterAlong = 14, kOrdinate = 16, kCentreMark = 19, kLabelLine = 52, kNote = 53;

constexpr bool isLinear(std::uint8_t kind) { return (kind >= 1 && kind <= 4) || kind == 15; }
constexpr bool isAngular(std::uint8_t kind) { return (kind >= 5 && kind <= 10) || kind == 50 || kind == 51; }
constexpr bool isRadial(std::uint8_t kind) { return kind == kRadius || kind == 17; }
constexpr bool isDiametric(std::uint8_t kind) { return kind == kDiameter || kind == 18; }
constexpr bool isRound(std::uint8_t kind) { return isRadial(kind) || isDiametric(kind); }
constexpr bool isDiameterLinear(std::uint8_t kind) { return kind == kDiameterInView || kind == kDiameterAlong; }
constexpr bool measuresCircle(std::uint8_t kind) { return isRound(kind) || isDiameterLinear(kind); }

}  // namespace dimkind
