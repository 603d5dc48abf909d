// What fills the area of a closed element (a colour, a gradient, a pattern), and the steps by which a host hatch is
// made of it. Lengths are in UORs and angles in radians, those of the hatch lines too.
#pragma once

#include <array>
#include <vector>

#include "common/fills/hatch_loop.h"
#include "core/geometry/quaternion.h"
#include "core/values/hatch_patterns.h"

class KyDbHatch;
class MsElement;

struct MsGradientKey {
  double position = 1.0;
  std::uint8_t red = 0, green = 0, blue = 0;
};

struct MsGradient {
  enum Mode : std::uint16_t { kLinear = 1, kCurved = 2, kCylinder = 3, kSpherical = 4, kHemispherical = 5 };
  enum Flag : std::uint16_t { kInverted = 0x1, kOutlined = 0x2 };

  double angle = 0.0;
  double tint = 1.0;
  double shift = 0.0;
  std::uint16_t mode = kLinear;
  std::uint16_t flags = 0;
  std::vector<MsGradientKey> keys;

  void setInverted(bool inverted) { flags = inverted ? flags | kInverted : flags & ~kInverted; }
  // Mode and inversion as the host names them. A mode without a name gives null, an unknown name changes nothing.
  const wchar_t* hostName() const;
  void setFromHostName(const KyString& name);
};

struct MsAreaFill {
  enum PatternFlag : std::uint32_t {  // each says that its value counts
    kSpacing1 = 0x1,
    kAngle1 = 0x2,
    kSpacing2 = 0x4,
    kAngle2 = 0x8,
    kScale = 0x10,
    kCell = 0x20,
    kTolerance = 0x40,
    kStyle = 0x80,
    kWeight = 0x100,
    kColor = 0x200,
    kRotation = 0x800,
    kOrigin = 0x1000,
    kHoleStyle = 0x2000,
    kHatchLines = 0x4000,
    kMultiline = 0x8000,
    kHatchOrigin = 0x10000,
    kPixelSize = 0x20000,
    kIslandStyle = 0x40000,
  };

  bool isSolid = false;
  std::uint32_t fillColor = 0;
  bool hasGradient = false;
  MsGradient gradient;
  std::vector<KyGePoint3d> seedPoints;  // of an associative region

  bool hasPattern = false;
  bool hasSecondDirection = false;
  bool hasHatchDefinition = false;  // by name and hatch lines
  bool isCellPattern = false;
  std::uint32_t patternFlags = 0;
  MsQuaternion rotation{1.0, 0.0, 0.0, 0.0};
  KyGePoint3d origin;
  double spacing1 = 1.0;  // of a cell pattern: between rows
  double angle1 = 0.0;
  double spacing2 = 1.0;  // between columns
  double angle2 = 0.0;
  double scale = 1.0;
  double pixelSize = 0.0;
  KyString patternName;
  std::uint32_t color = 0xFFFFFFFF;
  std::uint32_t weight = 0xFFFFFFFF;
  std::int32_t style = -1;
  std::uint16_t holeStyle = 0;
  std::uint16_t islandStyle = 0;
  std::array<std::int32_t, 2> multilineIndices{};  // the lines of a multiline between which the pattern lies
  std::vector<MsHatchPatternLine> hatchLines;
  std::uint64_t cellElementId = 0;  // the file's id of the shared cell definition

  bool hasPatternFlag(std::uint32_t mask) const { return patternFlags & mask; }
  bool hasGradientFlag2() const { return gradient.flags & MsGradient::kOutlined; }
  bool goesBelowOutline() const { return isSolid || (hasGradient && hasGradientFlag2()); }
  bool isMask() const;  // in the colour of the background, to hide what lies below it
};

struct MsFillPlace {           // in the drawing
  KyDbObjectIdArray boundary;  // entities that the hatch follows; without any it takes the element's outline
  KyGePoint3d origin;          // what the pattern's own origin counts from
  KyGeVector3d normal{0.0, 0.0, 1.0};
  double elevation = 0.0;
};

bool isOpenCurve(const MsElement& element);  // part of an outline at best
bool isClosedCurve(const MsElement& element);

enum class MsFillPass : std::uint8_t { Solid, Pattern };

// The steps of MsElement::createFillHatches, for classes that make the loops themselves.
// Plane, visibility, colour and linetype; for a pattern also weight and origin.
[[nodiscard]] Status setHatchProperties(KyDbHatch& hatch, const MsAreaFill& fill, const MsElement& element,
                                        const MsFillPlace& place, MsFillPass pass);
[[nodiscard]] Status setHatchSolidOrGradient(KyDbHatch& hatch, const MsAreaFill& fill);
// When the origin of the hatch is set. NothingMade: the fill gives no pattern, and the hatch is of no use.
[[nodiscard]] Status setHatchPattern(KyDbHatch& hatch, const MsAreaFill& fill);
[[nodiscard]] Status evaluateHatch(KyDbHatch& hatch);  // one that is only incomplete counts as evaluated
