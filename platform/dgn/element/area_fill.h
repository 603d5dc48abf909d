// Solid fills, gradients and patterns of closed elements. All three can stand side by side; nothing is drawn.
#pragma once

#include "platform/dgn/element/handler.h"

// Nothing here checks or sorts the keys: the fill functions store and return the gradient as
// given.
struct GradientSymb {
  struct Key {
    DgnRgb color;
    double position = 0.0;
    DGN_FIELDS(color, position)
  };
  double angle = 0.0;
  double tint = 0.0;
  double shift = 0.0;
  std::uint16_t mode = 0;   // 1 linear, 2 curved, 3 cylinder, 4 spherical, 5 hemispherical
  std::uint16_t flags = 0;  // bit 0: inverted
  std::vector<Key> keys;
  DGN_FIELDS(angle, tint, shift, mode, flags, keys)
};

struct DgnHatchDefLine {
  double angle = 0.0;
  KyGePoint2d through;
  KyGeVector2d offset;
  std::vector<double> dashes;
  DGN_FIELDS(angle, through, offset, dashes)
};

// A field counts only when its bit is set in modifiers, and assigning a field does not set the
// bit. Whoever fills this in must do both, and readers should ask has() first. With modifiers 0x5,
// has(kSpace1) and has(kSpace2) are true, but has(kAngle1) is false, since 0x5 & 0x2 is 0.
struct PatternParams {
  enum Modifier : std::uint32_t {  // each says that its value counts
    kSpace1 = 0x1,
    kAngle1 = 0x2,
    kSpace2 = 0x4,
    kAngle2 = 0x8,
    kScale = 0x10,
    kCell = 0x20,
    kTolerance = 0x40,
    kLineStyle = 0x80,
    kWeight = 0x100,
    kColor = 0x200,
    kRotation = 0x800,
    kOrigin = 0x1000,
    kHoleStyle = 0x2000,
    kDefinitionLines = 0x4000,
    kMultiline = 0x8000,
    kHatchOrigin = 0x10000,
    kPixelSize = 0x20000,
    kIslandStyle = 0x40000,
  };
  std::uint32_t modifiers = 0;
  double space1 = 0.0;
  double angle1 = 0.0;
  double space2 = 0.0;
  double angle2 = 0.0;
  // Starts at 1, unlike the other numbers, so that an unset scale is neutral.
  double scale = 1.0;
  DgnElementId cellId = 0;
  double tolerance = 0.0;
  std::int32_t lineStyle = 0;
  std::uint32_t weight = 0;
  std::uint32_t color = 0;
  rotMatrix rotation;
  KyGePoint3d origin;
  std::uint16_t holeStyle = 0;
  std::int32_t minLine = 0;  // of a multiline
  std::int32_t maxLine = 0;
  KyGePoint3d hatchOrigin;
  double pixelSize = 0.0;
  std::uint16_t islandStyle = 0;
  std::vector<DgnHatchDefLine> lines;

  bool has(Modifier modifier) const { return modifiers & modifier; }
  DGN_FIELDS(modifiers, space1, angle1, space2, angle2, scale, cellId, tolerance, lineStyle, weight, color, rotation,
             origin, holeStyle, minLine, maxLine, hatchOrigin, pixelSize, islandStyle, lines)
};

// False: the element has none.
struct IAreaFillPropertiesQuery : IHandlerInterface {
  // On false the output argument is left unchanged, here and in the two getters below.
  static bool GetSolidFill(const ElementHandle& handle, std::uint32_t& color);
  static bool GetGradientFill(const ElementHandle& handle, GradientSymb& gradient);
  static bool GetPattern(const ElementHandle& handle, PatternParams& pattern);
};

// Deriving from the query lets a handler that can edit fills also read them. Each Add replaces the
// earlier fill of its own kind and leaves the other two kinds alone. It returns false, with
// nothing stored, when the element's handler does not offer this interface.
struct IAreaFillPropertiesEdit : IAreaFillPropertiesQuery {
  static bool AddSolidFill(EditElementHandle& handle, std::uint32_t color);
  static bool AddGradientFill(EditElementHandle& handle, const GradientSymb& gradient);
  static bool AddPattern(EditElementHandle& handle, const PatternParams& pattern);
};
