/*
 * Turns the first signal to stop into a request: the handler notes it, sets the user break and
 * stops the writes, while the program goes on to clean up. Later, deleteNewFiles and endBySignal
 * act on the noted signal, in this order, as the second does not return after one. stopInOrder has
 * to run before the work begins.
 */
#include "stopping.h"

#include <csignal>
#include <ctime>
#include <filesystem>

#include "platform/host/runtime/services.h"
#include "platform/system/folders.h"
#include "platform/system/system.h"

namespace {

volatile std::sig_atomic_t s_signal = 0;
volatile std::time_t s_stoppedAt = 0;
volatile std::sig_atomic_t s_isReaderGone = 0;

void stop(int signal) {
  const std::time_t now = std::time(nullptr);
  if (s_signal != 0) {
    // Some tools send the first one twice; a later one is meant.
    if (now - s_stoppedAt > 1) endBySignal();
    return;
  }
  s_signal = signal;
  s_stoppedAt = now;
  hostServices().setUserBreak(1);
  stopWrites();
}

}  // namespace

void stopInOrder() {
  std::signal(SIGPIPE, [](int) { s_isReaderGone = 1; });
  std::signal(SIGXFSZ, SIG_IGN);
  (void)moduleFolder();  // makes the state that the handler writes to, which must not allocate
  struct sigaction action {};
  action.sa_handler = stop;
  // System calls that the signal interrupts are resumed where possible, instead of failing with
  // EINTR.
  action.sa_flags = SA_RESTART;
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
    struct sigaction before {};
    const bool isIgnored = ::sigaction(signal, nullptr, &before) == 0 && before.sa_handler == SIG_IGN;  // by nohup
    if (!isIgnored) ::sigaction(signal, &action, nullptr);
  }
}

bool isStopping() { return s_signal != 0; }
bool isReaderGone() { return s_isReaderGone != 0; }

void deleteNewFiles() {
  if (!isStopping()) return;
  std::error_code ignored;
  for (const std::string& file : createdFiles()) std::filesystem::remove(file, ignored);
}

void endBySignal() {
  if (s_signal == 0) return;
  // Without the default action, raise would only call the handler again.
  std::signal(s_signal, SIG_DFL);
  std::raise(s_signal);
}
