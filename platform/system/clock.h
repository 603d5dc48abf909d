// Time, tick count and the thread's last error.
#pragma once

#include <cstdint>

std::int64_t secondsSince1970();
std::uint64_t fileTimeNow();  // 100 nanoseconds since 1601, the same clock
std::uint32_t tickCount();    // milliseconds, monotonic, wraps at 2^32

void setClock(std::int64_t secondsSince1970);  // the clock stands still from then on
void setTickCount(std::uint32_t milliseconds);

void setLastError(std::uint32_t code);  // negative codes as two's complement
std::uint32_t getLastError();
