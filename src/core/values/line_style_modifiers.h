// The line-style modifiers that an element carries beside its line style: scales, widths, phase and orientation.
// Version 7 and version 8 elements share the record; on drawings it travels as extended data of one application.
#pragma once

#include <array>
#include <cstdint>

struct MsLineStyleModifiers {
  enum Flag : std::uint32_t {  // each says that its value counts
    kScale = 0x1,
    kDashScale = 0x2,
    kGapScale = 0x4,
    kStartWidth = 0x8,
    kEndWidth = 0x10,
    kPhaseDistance = 0x20,
    kPhaseFraction = 0x40,
    kRotation = 0x200,
    kAbsoluteWidths = 0x2000,  // in resolution units, and not scaled
    kModeOn = 0x40000000,
    kModeOff = 0x80000000,
  };

  std::uint32_t flags = kAbsoluteWidths;
  std::uint32_t lineStyle = 0;  // 8 and above are custom styles
  double scale = 1.0;
  double dashScale = 1.0;
  double gapScale = 1.0;
  double startWidth = 0.0;  // master units
  double endWidth = 0.0;
  double phaseDistance = 0.0;  // resolution units
  double phaseFraction = 0.0;
  std::array<double, 4> rotation{-1.0, 0.0, 0.0, 0.0};  // a quaternion, scalar first

  bool has(Flag flag) const { return flags & flag; }

  // The single values in the order in which linkages and extended data hold them, each with its flag.
  struct Value {
    Flag flag;
    double MsLineStyleModifiers::*member;
  };
  static const std::array<Value, 7> kValues;
};

inline constexpr std::array<MsLineStyleModifiers::Value, 7> MsLineStyleModifiers::kValues{{
    {kScale, &MsLineStyleModifiers::scale},
    {kDashScale, &MsLineStyleModifiers::dashScale},
    {kGapScale, &MsLineStyleModifiers::gapScale},
    {kStartWidth, &MsLineStyleModifiers::startWidth},
    {kEndWidth, &MsLineStyleModifiers::endWidth},
    {kPhaseDistance, &MsLineStyleModifiers::phaseDistance},
    {kPhaseFraction, &MsLineStyleModifiers::phaseFraction},
}};

// Between the widths of the record (master units) and resolution units, by the units of the model in conversion.
double convertWidthToMaster(double storedWidth);  // the record's width as a DGN length
double convertWidthToStorage(double dgnLength);
