// The host's file modes and the operating system's numbers for them.
#pragma once

#include <cstdint>

namespace Zelqor::Mervane::PAL::FileIO {

enum AccessMode : std::uint32_t { kRead = 1, kWrite = 2 };  // bits
enum ShareMode : std::uint32_t { kDenyNone = 0, kDenyWrite = 1, kDenyRead = 2, kDenyBoth = 3 };

std::uint32_t toWin32AccessMode(std::uint32_t mode);
std::uint32_t toWin32ShareMode(std::uint32_t mode);

}  // namespace Zelqor::Mervane::PAL::FileIO
