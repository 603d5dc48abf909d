// The one tolerance of the conversions. Values of a file pass through rounding and other units on their way, so that a
// length, a factor or an angle below it counts as none, and two that differ by less count as the same. It serves design
// units (UORs), drawing units and radians alike; a room that needs another has a constant of its own and says why.
#pragma once

inline constexpr double kTiny = 1e-7;
