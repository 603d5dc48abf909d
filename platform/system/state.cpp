/*
 * Keeps one SystemState for the whole process and gives the rest of the system layer access to it.
 * resetSystem() replaces the object, so a reference or Drive pointer taken before the call must
 * not be used after it. The functions that plan failures write into this state, and
 * storageCallFails() uses the plan up call by call.
 */
#include "platform/system/state.h"

#include <sys/stat.h>

#include <filesystem>

namespace {

// Never destroyed: a signal can still come while the process ends.
std::unique_ptr<SystemState>& statePointer() {
  static auto& state = *new std::unique_ptr<SystemState>(std::make_unique<SystemState>());
  return state;
}

}  // namespace

SystemState& systemState() { return *statePointer(); }
void resetSystem() { statePointer() = std::make_unique<SystemState>(); }

SystemState::Drive* SystemState::drive(wchar_t letter) {
  // '[' gives 91 - 65 = 26 and so no drive.
  wchar_t index = letter >= L'a' ? letter - L'a' : letter - L'A';
  return index >= 0 && index < 26 ? &drives[static_cast<std::size_t>(index)] : nullptr;
}

void stopWrites() { systemState().writesStopped = 1; }

void failWrites(const KyString& path, std::uint64_t afterBytes) {
  systemState().failingWrites[toLinuxPath(path)] = afterBytes;
}

void failReads(const KyString& path) { systemState().failingReads.insert(toLinuxPath(path)); }

void failStorage(StorageCall call, int times) {
  systemState().failingStorageCalls[static_cast<std::size_t>(call)] = times;
}

bool storageCallFails(StorageCall call) {
  int& left = systemState().failingStorageCalls[static_cast<std::size_t>(call)];
  // The first test keeps the count from sinking below 0.
  return left > 0 && left-- > 0;
}

std::vector<std::string> createdFiles() {
  std::vector<std::string> there;
  // A file put in place of ours has another inode number and is left out.
  for (const auto& [path, number] : systemState().createdFiles)
    if (struct stat found; ::stat(path.c_str(), &found) == 0 && found.st_ino == number) there.push_back(path);
  return there;
}
