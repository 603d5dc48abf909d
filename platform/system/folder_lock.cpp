/*
 * Takes an exclusive flock on the folder's own descriptor, trying again until it is free; closing
 * the descriptor gives it back.
 */
#include "platform/system/folder_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "platform/system/paths.h"

FolderLock::FolderLock(const KyString& folder)
    : m_descriptor(::open(toLinuxPath(folder).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  // 1500 pauses of 20,000 microseconds make 30 seconds.
  constexpr int kTries = 1500, kPause = 20'000;  // microseconds
  const auto isTaken = [&] { return ::flock(m_descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; };
  for (int i = 0; i < kTries && isTaken(); ++i) {
    if (::usleep(kPause) != 0) return;  // somebody stops the program
  }
}

FolderLock::~FolderLock() {
  if (m_descriptor >= 0) ::close(m_descriptor);
}

std::shared_ptr<FolderLock> lockFolder(const KyString& folder) {
  // Weak, so that the lock ends with its last holder and not with the program.
  static std::weak_ptr<FolderLock> held;
  std::shared_ptr<FolderLock> lock = held.lock();
  if (!lock) held = lock = std::make_shared<FolderLock>(folder);
  return lock;
}
