// Where texts stand. In design files the origin is the lower-left corner whatever the justification; a drawing keeps
// the point that the justification names.
#pragma once

#include "core/geometry/quaternion.h"
#include "text/justification.h"

// From the origin to the point of the alignment, along the text and upwards. For horizontal text the size is that of
// the whole line. Vertical text hangs from the middle of its first letter; its width is that of a letter, its height
// that of the whole column.
KyGeVector2d computeAlignmentOffset(const MsTextModes& modes, bool isVertical, double width, double height);

// From the plane of a normal, turned by an angle there, to the world.
MsQuaternion computeOrientation(const KyGeVector3d& normal, double rotation);
MsQuaternion alignTextOrientation(const KyGeVector3d& normal, const KyGeVector3d& direction);

// Paragraph texts hang on their lower edge where text nodes stand on the baseline: the point that a node of that
// justification takes in the drawing.
KyGePoint2d adjustBaselineOrigin2d(const KyGePoint2d& origin, int justification, double rotation, double height);
KyGePoint3d shiftBaselineOrigin(const KyGePoint3d& origin, int justification, const MsQuaternion& orientation,
                                double height);

// How high the point lies that a paragraph text hangs from, with baselines given.
double getParagraphHang(TextAttachment attachment, double firstLine, double lastLine, double height);

// Upside-down texts have their origin a letter's height above their baseline; a negative height leads back.
KyGePoint3d fixUpsideDownOrigin(const KyGePoint3d& origin, const MsQuaternion& orientation, double height);

// What a single line of the drawing takes; its limits lie a little within those of a design file.
inline constexpr double kLeastDwgWidthFactor = 1e-5, kMostDwgWidthFactor = 1e4;
inline double limitDwgOblique(double slant) { return std::clamp(slant, -1.48335, 1.4835); }

// The drawing's factor for a space between lines; callers keep it within the range that the drawing takes.
double getLineSpacingFactor(double spacing, double textHeight);
