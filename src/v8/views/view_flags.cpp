/*
 * Packs the switches of a view into three words, unpacks them again, and hands the grid, icon,
 * clip, fill and line weight switches on to viewport settings. Packing and unpacking share the
 * shift and the masks below, so a change to one of these must suit both directions.
 */
#include "v8/views/view_flags.h"

#include "common/drawing/viewport_layout.h"

namespace {

// The first two words are one row of bits, in which the flags behind the six-bit value stand one place further up.
constexpr int kValueShift = 23;
constexpr std::uint64_t kValueMask = 0x3F;
constexpr std::uint64_t kLowFlags = (1ull << kValueShift) - 1;
// Flags 28 to 52. Flag 49 stands in bit 50 of the row, which is bit 18 of the second word.
constexpr std::uint64_t kHighFlags = (1ull << 53) - (1ull << 28);

}  // namespace

MsViewFlags MsViewFlags::with(std::initializer_list<std::size_t> set) {
  MsViewFlags made;
  for (std::size_t flag : set) made.flags.set(flag);
  return made;
}

MsPackedViewFlags packViewFlags(const MsViewFlags& flags) {
  const std::uint64_t all = flags.flags.to_ullong();
  const std::uint64_t row =
      (all & kLowFlags) | (flags.sixBitValue & kValueMask) << kValueShift | (all & kHighFlags) << 1;
  return {static_cast<std::uint32_t>(row), static_cast<std::uint32_t>(row >> 32), flags.thirdWord};
}

MsViewFlags unpackViewFlags(const MsPackedViewFlags& words) {
  const std::uint64_t row = words[0] | std::uint64_t{words[1]} << 32;
  // Bits 54 to 63 of the row are dropped here, so packing again gives zeros in their place.
  return {(row & kLowFlags) | (row >> 1 & kHighFlags), static_cast<std::uint32_t>(row >> kValueShift & kValueMask),
          words[2]};
}

void setFlagsFromViewFlags(MsViewportSettings& settings, const MsViewFlags& flags) {
  settings.showsGrid = flags[MsViewFlags::kGrid];
  settings.showsUcsIcon = flags[MsViewFlags::kAcsTriad];
  settings.clipsFront = !flags[MsViewFlags::kNoFrontClip];
  settings.clipsBack = !flags[MsViewFlags::kNoBackClip];
  settings.showsFill = flags[MsViewFlags::kFill];
  settings.showsLineWeights = flags[MsViewFlags::kLineWeights];
}
