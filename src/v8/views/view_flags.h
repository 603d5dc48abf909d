// The switches of a view. Those without a name here are carried along.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <initializer_list>

struct MsViewportSettings;

struct MsViewFlags {
  enum Flag : std::uint8_t {
    kLineWeights = 3,
    kOpen = 7,
    kGrid = 9,
    kConstructions = 12,
    kFill = 16,
    kAcsTriad = 18,
    kCamera = 22,
    kClipFrames = 29,
    kTagsHidden = 43,
    kNoFrontClip = 49,
    kNoBackClip = 50,
  };

  static MsViewFlags with(std::initializer_list<std::size_t> set);
  bool operator[](Flag flag) const { return flags[flag]; }
  void set(Flag flag, bool isSet) { flags[flag] = isSet; }
  bool operator==(const MsViewFlags&) const = default;

  std::bitset<53> flags;  // there are no flags 23 to 27: the six-bit value stands in their place
  std::uint32_t sixBitValue = 0;
  std::uint32_t thirdWord = 0;
};

using MsPackedViewFlags = std::array<std::uint32_t, 3>;
MsPackedViewFlags packViewFlags(const MsViewFlags& flags);
MsViewFlags unpackViewFlags(const MsPackedViewFlags& words);

void setFlagsFromViewFlags(MsViewportSettings& settings, const MsViewFlags& flags);
