/*
 * Gives wall time, a millisecond counter and an error code kept per thread. Time and counter come
 * from systemState() when a value was set there and from the system's clocks otherwise.
 */
#include "platform/system/clock.h"

#include <chrono>

#include "platform/system/state.h"

namespace {

constexpr std::uint64_t kTicksPerSecond = 10'000'000;
constexpr std::int64_t kSecondsFrom1601To1970 = 11'644'473'600;

thread_local std::uint32_t lastError = 0;

std::int64_t nanosecondsSince1970() {
  if (systemState().clock) return *systemState().clock * 1'000'000'000;
  auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::nanoseconds>(now).count();
}

}  // namespace

std::int64_t secondsSince1970() { return nanosecondsSince1970() / 1'000'000'000; }

std::uint64_t fileTimeNow() {
  // A clock set to 0 gives 116444736000000000 here.
  return static_cast<std::uint64_t>(nanosecondsSince1970() / 100) + kSecondsFrom1601To1970 * kTicksPerSecond;
}

std::uint32_t tickCount() {
  if (systemState().ticks) return *systemState().ticks;
  auto now = std::chrono::steady_clock::now().time_since_epoch();
  // The cast keeps the low 32 bits, so take the difference of two counts as unsigned.
  return static_cast<std::uint32_t>(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

void setClock(std::int64_t seconds) { systemState().clock = seconds; }
void setTickCount(std::uint32_t milliseconds) { systemState().ticks = milliseconds; }

void setLastError(std::uint32_t code) { lastError = code; }
std::uint32_t getLastError() { return lastError; }
