#include "util/shares.h"

#include <optional>
#include <ranges>

#include "platform/host/runtime/rx.h"
#include "platform/system/paths.h"
#include "util/path_text.h"
#include "util/util_state.h"

namespace {

// Error numbers of the system.
constexpr std::uint32_t kAccessDenied = 5, kBadDevice = 1200, kConnectionUnavailable = 1201, kNoNetOrBadPath = 1203,
                        kNoNetwork = 1222, kNotConnected = 2250;

// A UNC name keeps the two backslashes that make it one.
ZlString withoutLastBackslash(const ZlString& path) { return path.trimmedRight(L"\\"); }
ZlString asFolder(const ZlString& path) { return withoutLastBackslash(path) + L"\\"; }

// The same place under another name of one of its folders; nothing when the path does not lead through that folder.
std::optional<ZlString> renameFolder(const ZlString& path, const ZlString& folder, const ZlString& otherName) {
  const ZlString whole = asFolder(path), start = asFolder(folder);
  if (!whole.startsWith(start, LetterCase::Ignore)) return std::nullopt;
  return normalizePath(asFolder(otherName), whole.mid(start.length()));
}

PathResult deliver(const ZlString& path, ZlString& result) {
  result = path;
  return PathResult::Ok;
}

bool namesThisComputer(const ZlString& uncPath) {
  return uncPath.startsWith(kUncPrefix + getComputerName() + L"\\", LetterCase::Ignore);
}

PathResult throughLocalShare(const ZlString& uncPath, ZlString& drivePath) {
  LocalDriveShareIterator shares;
  for (ZlString name, folder; shares.next(name, folder);)
    if (const auto found = renameFolder(uncPath, name, folder)) return deliver(*found, drivePath);
  return PathResult::NetworkFailure;
}

PathResult throughNetworkDrive(const ZlString& uncPath, ZlString& drivePath) {
  std::vector<ZlString> roots;
  listLogicalDrives(roots);
  for (const ZlString& root : std::views::reverse(roots)) {
    if (!isRemoteDrive(root)) continue;
    ZlString name;
    if (const PathResult result = getUniversalName(root, name); result != PathResult::Ok) return result;
    if (const auto found = renameFolder(uncPath, name, root)) return deliver(*found, drivePath);
  }
  return PathResult::NetworkFailure;
}

}  // namespace

ZlString getComputerName() { return computerName(); }

void listLogicalDrives(std::vector<ZlString>& roots) {
  const std::vector<KyString> known = driveRoots();
  roots.assign(known.begin(), known.end());
}

bool isRemoteDrive(const ZlString& path) {
  return path.length() >= 2 && path[1] == L':' && driveType(path.left(2).text()) == DriveType::Network;
}

ZlString makeFullPath(const ZlString& path) {
  const ZlString full = fullPath(path.text());
  return !full.isEmpty() && full.fitsBuffer() ? full : path;
}

bool isLocalPath(const ZlString& path) {
  const ZlString full = isDrivePath(path) ? path : makeFullPath(normalizePath(path));
  if (isDrivePath(full)) return !isRemoteDrive(full);
  return !isUncPath(full) || namesThisComputer(full);
}

PathResult toUncPath(const ZlString& path, ZlString& uncPath) {
  const ZlString full = makeFullPath(normalizePath(path));
  uncPath.makeEmpty();
  if (!isUsablePath(full)) return PathResult::BadPath;
  if (isUncPath(full)) return deliver(full, uncPath);
  if (!isDrivePath(full)) return PathResult::BadPath;

  const DriveType type = driveType(getPathRoot(full).text());
  if (type == DriveType::Missing) return PathResult::NoSuchDrive;
  if (type == DriveType::Network) return getUniversalName(full, uncPath);
  LocalDriveShareIterator shares;
  for (ZlString name, folder; shares.next(name, folder);)
    if (const auto found = renameFolder(full, folder, name)) return deliver(*found, uncPath);
  return PathResult::NotShared;
}

PathResult toLocalPath(const ZlString& path, ZlString& drivePath) {
  const ZlString normal = normalizePath(path);
  drivePath.makeEmpty();
  if (!isUsablePath(normal)) return PathResult::BadPath;
  if (isDrivePath(normal)) return deliver(normalizePath(asFolder(normal)), drivePath);
  if (!isUncPath(normal)) return PathResult::BadPath;
  return namesThisComputer(asFolder(normal)) ? throughLocalShare(normal, drivePath)
                                             : throughNetworkDrive(normal, drivePath);
}

PathResult getUniversalName(const ZlString& pathOnNetworkDrive, ZlString& uncPath) {
  KyString name;
  const std::uint32_t error = universalName(pathOnNetworkDrive.text(), name);
  uncPath.makeEmpty();
  switch (error) {
    case 0:
      return deliver(name, uncPath);
    case kBadDevice:
      return PathResult::BadPath;
    case kConnectionUnavailable:
    case kNoNetOrBadPath:
    case kNoNetwork:
    case kNotConnected:
      return PathResult::NoNetwork;
    default:
      return PathResult::NetworkFailure;
  }
}

PathResult getShareLocalPath(const ZlString& shareRoot, ZlString& folder) {
  const ZlString share = getFileNamePart(shareRoot);  // a dot in it begins no extension
  folder.makeEmpty();
  if (share.isEmpty() || share.length() > kLongestPlainPath) return PathResult::BadPath;
  const ProcAddressGetter& library = utilState().shareLibrary();
  const auto getInfo = library.getShareGetInfo();
  const auto freeBuffer = library.getBufferFree();
  if (!getInfo || !freeBuffer) return PathResult::NoShareFunction;

  constexpr std::uint32_t kLevelWithFolder = 2;
  NetShareInfo* buffer = nullptr;
  if (const std::uint32_t error = getInfo(nullptr, share.c_str(), kLevelWithFolder, &buffer))
    return error == kAccessDenied ? PathResult::AccessDenied : PathResult::NetworkFailure;
  const std::unique_ptr<NetShareInfo, decltype(freeBuffer)> info(buffer, freeBuffer);
  return deliver(ZlString(info->folder).trimmed(L"\\"), folder);
}

bool LocalDriveShareIterator::next(ZlString& uncName, ZlString& folder) {
  while (m_next < m_shares.size()) {
    const LocalShare& share = m_shares[m_next++];
    uncName = withoutLastBackslash(share.name);
    folder = ZlString(share.folder).trimmed(L"\\");
    if (uncName.isEmpty()) continue;
    if (folder.isEmpty() && getShareLocalPath(uncName, folder) != PathResult::Ok) continue;
    if (!folder.isEmpty()) return true;
  }
  return false;
}

ProcAddressGetter::ProcAddressGetter()
    : m_library(moduleHandle(L"netapi32.dll")),
      m_shareGetInfo(reinterpret_cast<decltype(&netShareGetInfo)>(exportedSymbol(m_library, "NetShareGetInfo"))) {}

decltype(&netApiBufferFree) ProcAddressGetter::getBufferFree() const {
  return reinterpret_cast<decltype(&netApiBufferFree)>(exportedSymbol(m_library, "NetApiBufferFree"));
}
