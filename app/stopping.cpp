#include "stopping.h"

#include <csignal>

#include "platform/host/runtime/services.h"
#include "platform/system/system.h"

namespace {

volatile std::sig_atomic_t s_signal = 0;

void stop(int signal) {
  s_signal = signal;
  hostServices().setUserBreak(1);
  stopWrites();
}

}  // namespace

void stopInOrder() {
  struct sigaction action {};
  action.sa_handler = stop;
  action.sa_flags = SA_RESETHAND | SA_RESTART;
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
    struct sigaction before {};
    const bool isIgnored = ::sigaction(signal, nullptr, &before) == 0 && before.sa_handler == SIG_IGN;  // by nohup
    if (!isIgnored) ::sigaction(signal, &action, nullptr);
  }
}

bool isStopping() { return s_signal != 0; }

void endBySignal() {
  if (s_signal == 0) return;
  std::signal(s_signal, SIG_DFL);
  std::raise(s_signal);
}
