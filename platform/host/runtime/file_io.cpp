#include "platform/host/runtime/file_io.h"

namespace Zelqor::Mervane::PAL::FileIO {

std::uint32_t toWin32AccessMode(std::uint32_t mode) {
  return (mode & kRead ? 0x80000000u : 0) | (mode & kWrite ? 0x40000000u : 0);
}

std::uint32_t toWin32ShareMode(std::uint32_t mode) {  // the host says what it denies, the system what it allows
  return (mode & kDenyRead ? 0 : 1u) | (mode & kDenyWrite ? 0 : 2u);
}

}  // namespace Zelqor::Mervane::PAL::FileIO
