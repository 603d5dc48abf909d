// This computer's name, drives and shares, and whether other computers answer. Nothing here asks a network: drives and
// shares are those of setDrive and setShare.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/host/runtime/ky_string.h"

KyString computerName();
void setComputerName(const KyString& name);

enum class DriveType : std::uint32_t { Missing = 1, Local = 3, Network = 4 };
std::vector<KyString> driveRoots();  // "C:\" and so on, in letter order
DriveType driveType(const KyString& root);

// 0 and the name for a path on a network drive, 2250 for other paths; a test can plan another code for a drive.
std::uint32_t universalName(const KyString& path, KyString& name);
void setUniversalNameError(wchar_t drive, std::uint32_t code);

struct LocalShare {
  KyString name;    // "\\COMPUTER\share"
  KyString folder;  // Windows text; empty: only NetShareGetInfo knows it
};
std::vector<LocalShare> localShares();  // in the order they were set

// What the companion module "netapi32.dll" exports as "NetShareGetInfo" and "NetApiBufferFree".
struct NetShareInfo {
  wchar_t* folder;
};
// 0, 5 for access denied, or another number; the buffer goes back through netApiBufferFree.
std::uint32_t netShareGetInfo(const wchar_t* computer, const wchar_t* share, std::uint32_t level, NetShareInfo** info);
std::uint32_t netApiBufferFree(void* buffer);

// Asked in place of the network when set: computer name -> result code of the echo, 0 for an answer.
using ReachabilityProbe = std::function<std::uint32_t(const KyString&)>;
void setProbe(ReachabilityProbe probe);
const ReachabilityProbe& probe();

std::uint32_t windowsSocketError(int linuxError);   // errno -> 10004 ...; 0 for one without a number
std::uint32_t windowsLookupError(int lookupError);  // of getaddrinfo
