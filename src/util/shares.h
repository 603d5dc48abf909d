// Drives and shares: a file on a shared disk has a drive path and a UNC path, and these functions lead from one to the
// other. They leave their result empty when they fail.
#pragma once

#include <vector>

#include "platform/system/network.h"
#include "util/zl_string.h"

enum class PathResult : std::uint8_t {
  Ok = 0,
  BadPath = 1,  // empty, of bad syntax, or not of the expected form
  NoSuchDrive = 2,
  NotShared = 3,
  NoNetwork = 5,
  NetworkFailure = 6,
  NoShareFunction = 7,
  AccessDenied = 8,
};

ZlString getComputerName();  // empty when it cannot be had
void listLogicalDrives(std::vector<ZlString>& roots);
bool isRemoteDrive(const ZlString& path);
bool isLocalPath(const ZlString& path);  // whether the file lies on this computer

ZlString makeFullPath(const ZlString& path);  // as it was when the system cannot tell
[[nodiscard]] PathResult toUncPath(const ZlString& path, ZlString& uncPath);
[[nodiscard]] PathResult toLocalPath(const ZlString& path, ZlString& drivePath);
[[nodiscard]] PathResult getUniversalName(const ZlString& pathOnNetworkDrive, ZlString& uncPath);
[[nodiscard]] PathResult getShareLocalPath(const ZlString& shareRoot, ZlString& folder);

// The disk shares of this computer whose folders can be told.
class LocalDriveShareIterator {
 public:
  bool next(ZlString& uncName, ZlString& folder);  // "\\COMPUTER\share" and "D:\folder", without a last backslash

 private:
  std::vector<LocalShare> m_shares = localShares();
  std::size_t m_next = 0;
};

// The system's library for shares, which a computer may lack. It stays loaded as long as the process runs.
class ProcAddressGetter {
 public:
  ProcAddressGetter();

  // Null when the library or the function is missing.
  decltype(&netShareGetInfo) getShareGetInfo() const { return m_shareGetInfo; }
  decltype(&netApiBufferFree) getBufferFree() const;

 private:
  void* m_library;
  decltype(&netShareGetInfo) m_shareGetInfo;
};
