// The numbers by which a V8 design file tells its elements, linkages and tables apart.
#pragma once

#include <cstdint>

#include "core/values/element_numbers.h"

namespace dgntype {  // beside those that both versions have
constexpr std::uint8_t kGroupData = 5, kStoreComponent = 38, kStoreHeader = 39, kFacility = 68, kRasterFrame = 94,
                       kTableEntry = 95, kTableHeader = 96, kViewGroup = 97, kView = 98, kNamedGroup = 110;
}

namespace dgntable {  // what table entries and headers have in the place of a level
constexpr std::uint32_t kLevels = 1, kFonts = 2, kTextStyles = 3, kDimStyles = 5, kMLineStyles = 6, kLineStyleNames = 7,
                        kLineStyleDefs = 8, kRegApps = 10;
constexpr std::uint32_t kColorTable = 1, kCoordinateSystem = 3;  // of group data
}  // namespace dgntable

namespace dgnlinkage {  // beside those that both versions have
constexpr std::uint16_t kDependency = 0x56D0, kPatternName = 0x56D2, kLibraryOwn = 0x56DA, kTaggedData = 0x56E4,
                        kAttachmentPlace = 0x56EA, kDrawnValues = 0x56EC;
}

namespace v8 {
constexpr std::uint32_t kDefaultLevel = 64;
constexpr std::int32_t kStyleByLevel = 0x7FFFFFFF, kStyleByCell = 0x7FFFFFFE;
constexpr std::uint8_t kConstructionClass = 2, kHiddenClass = 5;
}  // namespace v8
