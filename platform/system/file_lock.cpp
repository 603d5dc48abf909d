#include "platform/system/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "platform/system/paths.h"

FileLock::FileLock(const KyString& path) : m_descriptor(::open(toLinuxPath(path).c_str(), O_RDONLY | O_CLOEXEC)) {
  constexpr int kPause = 20'000;  // microseconds
  const auto isTaken = [&] { return ::flock(m_descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; };
  while (isTaken()) {
    if (::usleep(kPause) != 0) return;  // somebody stops the program
  }
}

FileLock::~FileLock() {
  if (m_descriptor >= 0) ::close(m_descriptor);
}

std::shared_ptr<FileLock> lockFolder(const KyString& folder) {
  static std::weak_ptr<FileLock> held;
  std::shared_ptr<FileLock> lock = held.lock();
  if (!lock) held = lock = std::make_shared<FileLock>(folder);
  return lock;
}
