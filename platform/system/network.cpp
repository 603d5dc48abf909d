/*
 * Answers questions about names, drives and shares in the Windows manner, out of systemState(),
 * which the set functions change; only the computer's name falls back to the system. A share
 * counts as local when its computer equals computerName(), whatever the case. What netShareGetInfo
 * allocates must come back through netApiBufferFree. The two error functions look up Linux numbers
 * in tables of Windows ones.
 */
#include "platform/system/network.h"

#include <netdb.h>
#include <unistd.h>

#include <cerrno>

#include "platform/host/runtime/rx.h"
#include "platform/system/state.h"

namespace {

constexpr std::uint32_t kNotConnected = 2250;
constexpr std::uint32_t kNoSuchShare = 2310;
constexpr std::size_t kLongestComputerName = 260;

struct ErrorNumber {
  int linuxError;
  std::uint32_t windowsError;
};

template <std::size_t N>
std::uint32_t findNumber(const ErrorNumber (&table)[N], int linuxError) {
  for (const ErrorNumber& row : table)
    if (row.linuxError == linuxError) return row.windowsError;
  return 0;
}

}  // namespace

KyString computerName() {
  // A name that was set is returned as it is; only the system's name is put in capitals.
  if (systemState().computerName) return *systemState().computerName;
  // One byte more than gethostname may fill, so that a name cut at the limit still ends in a zero.
  char name[kLongestComputerName + 1] = {};
  if (gethostname(name, kLongestComputerName) != 0) return KyString();
  return KyString::fromUtf8(name).toUpper();
}

void setComputerName(const KyString& name) { systemState().computerName = name; }

std::vector<KyString> driveRoots() {
  std::vector<KyString> roots;
  for (wchar_t letter = L'A'; letter <= L'Z'; ++letter)
    if (!systemState().drive(letter)->folder.empty()) roots.push_back(KyString(1, letter) + L":\\");
  return roots;
}

DriveType driveType(const KyString& root) {
  const SystemState::Drive* drive = root.isEmpty() ? nullptr : systemState().drive(root[0]);
  // A letter counts as a drive only when a folder stands behind it.
  if (!drive || drive->folder.empty()) return DriveType::Missing;
  return drive->universalName.isEmpty() ? DriveType::Local : DriveType::Network;
}

std::uint32_t universalName(const KyString& path, KyString& name) {
  bool hasDrive = path.length() >= 2 && path[1] == L':';
  const SystemState::Drive* drive = hasDrive ? systemState().drive(path[0]) : nullptr;
  // A planned code comes first, also for a drive without a network name. On any code but 0, name
  // stays as it was.
  if (drive && drive->universalNameError != 0) return drive->universalNameError;
  if (!drive || drive->universalName.isEmpty()) return kNotConnected;
  // Drops the letter and the colon: with "\\SERVER\share" behind X:, "X:\plans\a" becomes
  // "\\SERVER\share\plans\a".
  name = drive->universalName + path.mid(2);
  return 0;
}

void setUniversalNameError(wchar_t letter, std::uint32_t code) {
  if (SystemState::Drive* drive = systemState().drive(letter)) drive->universalNameError = code;
}

std::vector<LocalShare> localShares() {
  std::vector<LocalShare> shares;
  KyString computer = computerName();
  for (const SystemState::Share& share : systemState().shares) {
    if (!share.computer.equalsNoCase(computer)) continue;
    // The empty folder tells the caller to ask netShareGetInfo, which gives it whatever the
    // listing says.
    KyString folder = share.listing == ShareListing::WithFolder ? toWindowsPath(share.folder) : KyString();
    shares.push_back({L"\\\\" + share.computer + L"\\" + share.name, folder});
  }
  return shares;
}

// The computer and the level are not looked at: the answer is about this computer's shares, with
// the folder as its only field. Without a match, info is not written.
std::uint32_t netShareGetInfo(const wchar_t*, const wchar_t* name, std::uint32_t, NetShareInfo** info) {
  KyString computer = computerName();
  for (const SystemState::Share& share : systemState().shares) {
    if (!share.computer.equalsNoCase(computer) || !share.name.equalsNoCase(name)) continue;
    *info = new NetShareInfo{kyutNewBuffer(toWindowsPath(share.folder))};
    return 0;
  }
  return kNoSuchShare;
}

std::uint32_t netApiBufferFree(void* buffer) {
  // The text has its own buffer, which deleting the struct would not release. Null passes through
  // both steps without effect.
  if (auto* info = static_cast<NetShareInfo*>(buffer)) kyutDelBuffer(info->folder);
  delete static_cast<NetShareInfo*>(buffer);
  return 0;
}

void setProbe(ReachabilityProbe probe) { systemState().probe = std::move(probe); }
const ReachabilityProbe& probe() { return systemState().probe; }

// EACCES and EPERM share 10013, so the way back from a Windows number is not unique.
std::uint32_t windowsSocketError(int linuxError) {
  static constexpr ErrorNumber kTable[] = {
      {EINTR, 10004},           {EACCES, 10013},      {EPERM, 10013},        {EFAULT, 10014},        {EINVAL, 10022},
      {EAGAIN, 10035},          {EINPROGRESS, 10036}, {ENOTSOCK, 10038},     {EDESTADDRREQ, 10039},  {EMSGSIZE, 10040},
      {ESOCKTNOSUPPORT, 10044}, {EOPNOTSUPP, 10045},  {EAFNOSUPPORT, 10047}, {EADDRNOTAVAIL, 10049}, {ENETDOWN, 10050},
      {ENETUNREACH, 10051},     {ENETRESET, 10052},   {ECONNABORTED, 10053}, {ECONNRESET, 10054},    {ENOBUFS, 10055},
      {ENOTCONN, 10057},        {ESHUTDOWN, 10058},   {ETIMEDOUT, 10060},    {EHOSTUNREACH, 10065}};
  return findNumber(kTable, linuxError);
}

// The EAI codes are a numbering of their own, apart from errno, and so need their own table. Lack
// of memory gives the general system code 8, not a socket number.
std::uint32_t windowsLookupError(int lookupError) {
  static constexpr ErrorNumber kTable[] = {{EAI_NONAME, 11001},   {EAI_AGAIN, 11002},  {EAI_FAIL, 11003},
                                           {EAI_NODATA, 11004},   {EAI_MEMORY, 8},     {EAI_SERVICE, 10109},
                                           {EAI_SOCKTYPE, 10044}, {EAI_FAMILY, 10047}, {EAI_BADFLAGS, 10022}};
  return findNumber(kTable, lookupError);
}
