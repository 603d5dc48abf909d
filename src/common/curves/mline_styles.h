// The ends and joints of a multiline style, between plain values and the host's style.
#pragma once

class KyDbMlineStyle;

struct MsMLineCap {
  double angle = 0.0;  // radians, between the cap and the line
  bool innerArcs = false;
  bool round = false;
  bool square = false;
};

struct MsMLineOutline {
  MsMLineCap start;
  MsMLineCap end;
  bool showsJoints = false;
};

// The host draws caps at 15 to 165 degrees: angles are taken by half turns and then held in that range.
void setDwgMLineOutline(KyDbMlineStyle& style, const MsMLineOutline& outline);
MsMLineOutline getDwgMLineOutline(const KyDbMlineStyle& style);
