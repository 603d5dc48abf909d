// Coordinates as V7 elements store them: whole UORs in the body, and behind it a linkage that keeps what rounding lost.
// The linkage counts only as long as no other program has moved the element; a check word over the body tells.
#pragma once

#include <span>
#include <vector>

#include "common/curves/points.h"

class MsByteStream;

// The range of an element with these points: 2D ones reach through all heights, and no points give 0.
template <class Point>
KyDbExtents rangeOfV7Points(std::span<const Point> points);

// Both for KyGePoint2d and KyGePoint3d. The check word is the exclusive or of the body's coordinate words.
template <class Point>
[[nodiscard]] Status readV7Points(MsByteStream& stream, std::span<Point> points, std::uint16_t& check);
template <class Point>
[[nodiscard]] Status writeV7Points(MsByteStream& stream, std::span<const Point> points, std::uint16_t& check);

// Tells whether the fractions were those of these coordinates, and counted.
template <class Point>
[[nodiscard]] Status readV7Fractions(std::uint32_t size, MsByteStream& stream, std::span<Point> points,
                                     std::uint16_t check, bool& haveFractions);
template <class Point>
[[nodiscard]] Status writeV7Fractions(MsByteStream& stream, std::span<const Point> points, std::uint16_t check);

// Whether no point has fractions: other programs write more of them in one element than fit beside fractions.
template <class Point>
bool lieOnWholeUnits(std::span<const Point> points);

// How far a point can be from where it was drawn, in UORs: half the diagonal of a cube.
constexpr double roundingOfV7Points(bool haveFractions) { return haveFractions ? 0.87 / 32767 : 0.87; }
double getV7Slack(double rounding);       // the same in drawing units
double getV7PlaneSlack(double rounding);  // it takes the corners of a plane up to three times as far out of it
// Of the drawing's points of one element with that rounding.
bool findV7Plane(const std::vector<KyGePoint3d>& points, KyGeVector3d& normal, double rounding);
// Of lines that can do without a plane: in one that they leave by half a UOR, they would return elsewhere.
bool findV7PlaneOfLines(const std::vector<KyGePoint3d>& points, KyGeVector3d& normal, double rounding);
