/*
 * Takes an exclusive flock on a file or folder and keeps it until the object goes. The constructor
 * tries again and again instead of blocking, so that it can report a long wait and a signal can
 * end it. lockFolder hands one lock to all who ask while it is held.
 */
#include "platform/system/file_lock.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "platform/system/paths.h"

namespace {

// Nobody else can even read a file that is locked on a Windows share.
bool keepsReadersOut(int descriptor) {
  struct stat entry {};
  struct statfs disk {};
  if (::fstat(descriptor, &entry) != 0 || !S_ISREG(entry.st_mode) || ::fstatfs(descriptor, &disk) != 0) return false;
  const auto kind = static_cast<std::uint32_t>(disk.f_type);
  return kind == CIFS_SUPER_MAGIC || kind == SMB2_SUPER_MAGIC || kind == SMB_SUPER_MAGIC;
}

}  // namespace

FileLock::FileLock(const KyString& path) : m_descriptor(::open(toLinuxPath(path).c_str(), O_RDONLY | O_CLOEXEC)) {
  if (keepsReadersOut(m_descriptor)) return;
  constexpr int kPause = 20'000, kPausesUntold = 250;  // microseconds; five seconds
  // Only a lock held elsewhere counts as taken; any other failure, such as a path that couldn't be
  // opened, ends the wait without a lock.
  const auto isTaken = [&] { return ::flock(m_descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; };
  for (int pauses = 0; isTaken(); ++pauses) {
    // Equality, so that the message appears once.
    if (pauses == kPausesUntold)
      std::fprintf(stderr, "Waiting for another program that works with %s\n", toLinuxPath(path).c_str());
    if (::usleep(kPause) != 0) return;  // somebody stops the program
  }
}

FileLock::~FileLock() {
  if (m_descriptor >= 0) ::close(m_descriptor);
}

std::shared_ptr<FileLock> lockFolder(const KyString& folder) {
  // Weak, so that the lock is released with its last user.
  static std::weak_ptr<FileLock> held;
  std::shared_ptr<FileLock> lock = held.lock();
  if (!lock) held = lock = std::make_shared<FileLock>(folder);
  return lock;
}
