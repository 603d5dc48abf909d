// The numbers by which a V8 design file tells its elements, linkages and tables apart.
#pragma once

#include <cstdint>

#include "core/design/model_walk.h"

namespace dgntype {  // beside those that the walk over a model knows
constexpr std::uint32_t kLine = 3, kLineString = 4, kGroupData = 5, kShape = 6, kTextNode = 7, kFileHeader = 9,
                        kCurve = 11, kComplexChain = 12, kComplexShape = 14, kEllipse = 15, kArc = 16, kText = 17,
                        kBSplinePole = 21, kPointString = 22, kBSplineKnot = 26, kBSplineCurve = 27,
                        kBSplineWeight = 28, kDimension = 33, kSharedCellDef = 34, kSharedCell = 35, kMLine = 36,
                        kTag = 37, kStoreComponent = 38, kStoreHeader = 39, kApplication = 66, kFacility = 68,
                        kRasterFrame = 94, kTableEntry = 95, kTableHeader = 96, kViewGroup = 97, kView = 98;
}

namespace dgntable {  // what table entries and headers have in the place of a level
constexpr std::uint32_t kLevels = 1, kFonts = 2, kTextStyles = 3, kDimStyles = 5, kMLineStyles = 6, kLineStyleNames = 7,
                        kLineStyleDefs = 8, kRegApps = 10;
constexpr std::uint32_t kColorTable = 1, kCoordinateSystem = 3;  // of group data
}  // namespace dgntable

namespace dgnlinkage {
constexpr std::uint16_t kDatabaseLink = 32, kFill = 65, kDependency = 22224, kPatternName = 22226, kLibraryOwn = 22234,
                        kSharedCellClip = 22236, kTaggedData = 22244, kHostLineKind = 22249, kAttachmentPlace = 22250,
                        kDatabase = 24162, kLineStyleModifiers = 31225, kPattern = 32040;
}

namespace v8 {
constexpr std::uint32_t kDefaultLevel = 64;
constexpr std::uint32_t kColorByLevel = 0xFFFFFFFF, kColorByCell = 0xFFFFFFFE;
constexpr std::int32_t kStyleByLevel = 0x7FFFFFFF, kStyleByCell = 0x7FFFFFFE;
constexpr std::uint8_t kConstructionClass = 2, kHiddenClass = 5;

// What the components of a shared cell take from the instance that is being converted.
namespace inherited {
constexpr std::uint16_t kLevel = 0x1, kSymbology = 0x2, kColor = 0x8, kWeight = 0x10, kLineStyle = 0x20;
}
}  // namespace v8
