// The caps, joints and lines of a multiline, as styles and elements keep them, and their way from and to the DGN
// library.
#pragma once

#include <cstdint>

struct MultilineProfile;
struct MultilineSymbology;

struct MsMLineSymbology {
  bool usesLineStyle = false;
  bool usesWeight = false;
  bool usesColor = false;
  bool innerArc = false;
  bool outerArc = false;  // a round cap
  bool line = false;      // a square cap; of the joints: they are shown
  bool usesClass = false;
  std::uint8_t elementClass = 1;
  std::uint32_t lineStyle = 0;
  std::uint32_t weight = 0;
  std::uint32_t color = 0;
  std::uint32_t level = 0;

  bool hasShapeOf(const MsMLineSymbology& cap) const {
    return innerArc == cap.innerArc && outerArc == cap.outerArc && line == cap.line;
  }
};

struct MsMLineProfile {  // one of the parallel lines
  double offset = 0.0;   // UORs from the work line
  MsMLineSymbology symbology;
};

MsMLineSymbology readMLineSymbology(const MultilineSymbology* symbology);  // null: the defaults
MsMLineProfile readMLineProfile(const MultilineProfile& profile);
void writeMLineSymbology(MultilineSymbology& symbology, const MsMLineSymbology& record);
void writeMLineProfile(MultilineProfile& profile, const MsMLineProfile& record);
