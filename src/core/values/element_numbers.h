// The numbers by which design files of both versions tell their elements and linkages apart: types are decimal, ids of
// linkages hexadecimal. What only one version has stands with its elements.
#pragma once

#include <cstdint>

namespace dgntype {
constexpr std::uint8_t kCell = 2, kLine = 3, kLineString = 4, kShape = 6, kTextNode = 7, kFileHeader = 9, kCurve = 11,
                       kComplexChain = 12, kComplexShape = 14, kEllipse = 15, kArc = 16, kText = 17, kSurface = 18,
                       kSolid = 19, kBSplinePole = 21, kPointString = 22, kCone = 23, kBSplineSurface = 24,
                       kBSplineKnot = 26, kBSplineCurve = 27, kBSplineWeight = 28, kDimension = 33, kSharedCellDef = 34,
                       kSharedCell = 35, kMLine = 36, kTag = 37, kApplication = 66, kRasterReference = 90,
                       kReference = 100;
}  // namespace dgntype

namespace dgnlinkage {
constexpr std::uint16_t kFeatureRecord = 0x0020, kFill = 0x0041, kSharedCellClip = 0x56DC, kHostLineKind = 0x56E9,
                        kDatabase = 0x5E62, kLineStyleModifiers = 0x79F9, kPattern = 0x7D28;
constexpr bool isDatabase(std::uint32_t id) {  // each kind of database has its own
  for (const std::uint32_t known : {0x1971, 0x3948, 0x3A77, 0x4F58, 0x5800, 0x5E62, 0x6091, 0x71FB})
    if (id == known) return true;
  return false;
}
}  // namespace dgnlinkage

// What the components of a shared cell take from the instance.
namespace celloverride {
constexpr std::uint16_t kLevel = 0x1, kSymbology = 0x2, kColor = 0x8, kWeight = 0x10, kLineStyle = 0x20;
}
