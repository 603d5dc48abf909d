// How angles and dimension values are shown: the codes of design files against the host's units and precisions.
#pragma once

#include <cstdint>
#include <optional>

struct MsDwgAngleFormat {
  int aunits = 0;
  int auprec = 0;
  bool operator==(const MsDwgAngleFormat&) const = default;
};
struct MsDgnAngleFormat {
  int precision = 0;  // the file's code, not a number of places
  int mode = 0;
  bool operator==(const MsDgnAngleFormat&) const = default;
};

MsDwgAngleFormat convertAngleFormatDgn2Dwg(MsDgnAngleFormat format);
MsDwgAngleFormat convertV7AngleFormatDgn2Dwg(MsDgnAngleFormat format);
// Nothing for AUNITS above 4 or AUPREC above 8.
std::optional<MsDgnAngleFormat> convertAngleFormatDwg2Dgn(MsDwgAngleFormat format);
std::optional<MsDgnAngleFormat> convertV7AngleFormatDwg2Dgn(MsDwgAngleFormat format);

struct MsDimAccuracy {
  int kind = 2;  // the host's dimension units: 1 scientific, 2 decimal ... 8
  int precision = 0;
  bool operator==(const MsDimAccuracy&) const = default;
};

MsDimAccuracy convertDimAccuracyDgn2Dwg(std::uint8_t accuracy);
std::optional<std::uint8_t> convertDimAccuracyDwg2Dgn(MsDimAccuracy accuracy);
