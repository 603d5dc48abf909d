// How deeply blocks and cells nest. A damaged or hostile file can hold thousands that each place the next, and whatever
// looks into them takes a call for each level.
#pragma once

inline constexpr int kDeepestNesting = 100;
