// Everything the system layer remembers between calls.
#pragma once

#include <array>
#include <csignal>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>

#include "platform/system/folders.h"
#include "platform/system/network.h"
#include "platform/system/paths.h"
#include "platform/system/system.h"

struct SystemState {
  struct Drive {
    std::string folder;  // empty: no such drive
    KyString universalName;
    std::uint32_t universalNameError = 0;
  };
  struct Share {
    KyString computer;
    KyString name;
    std::string folder;
    ShareListing listing;
  };

  struct FolderNames {
    std::optional<std::int64_t> changed;  // nanoseconds since 1970; without it the folder is to be read again
    // Of names that differ only in letter case the first in byte order.
    std::unordered_map<KyString, std::string, KyStringNoCaseHash, KyStringNoCaseEqual> entries;
  };

  SystemState() { drives['Z' - 'A'].folder = "/"; }

  std::array<Drive, 26> drives;
  std::vector<Share> shares;
  std::optional<KyString> computerName;
  std::array<std::optional<KyString>, 3> folders;  // by SystemFolder
  std::optional<std::int64_t> clock;               // seconds since 1970
  std::optional<std::uint32_t> ticks;
  ReachabilityProbe probe;
  std::map<std::string, std::uint64_t> failingWrites;  // by Linux path
  std::set<std::string> failingReads;                  // likewise
  volatile std::sig_atomic_t writesStopped = 0;
  int writeError = 0;  // of the last write that the system refused
  bool missesAnsiPage = false;
  std::array<int, 6> failingStorageCalls{};                  // by StorageCall
  std::map<std::string, std::uint64_t> createdFiles;         // number on the disk, by Linux path
  std::unordered_map<std::string, FolderNames> folderNames;  // by Linux path

  Drive* drive(wchar_t letter);  // null for what is no letter
};

SystemState& systemState();

bool storageCallFails(StorageCall call);  // counts a planned failure down
