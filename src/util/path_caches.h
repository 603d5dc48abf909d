// Answers that are slow to get and seldom change. These caches are the only objects of the module with a lock.
#pragma once

#include <mutex>
#include <unordered_map>

#include "platform/system/clock.h"
#include "util/zl_string.h"

// Remembers an answer for each text until it is older than the time-out.
template <class Value>
class TimedCache {
 public:
  // Removes what is too old. It runs whenever a new answer leaves more than kLimit entries; young ones always stay.
  void purge() {
    const std::lock_guard lock(m_mutex);
    const std::uint32_t now = tickCount();
    std::erase_if(m_entries, [&](const auto& entry) { return !isValid(entry.second, now); });
  }

  std::size_t size() const {
    const std::lock_guard lock(m_mutex);
    return m_entries.size();
  }

 protected:
  explicit TimedCache(std::uint32_t timeOutMilliseconds) : m_timeOut(timeOutMilliseconds) {}

  // The lock is held while the question is out, so that nobody asks it a second time.
  template <class Ask>
  Value lookUp(const ZlString& key, Ask ask) {
    const std::lock_guard lock(m_mutex);
    const std::uint32_t now = tickCount();
    const auto known = m_entries.find(key.text());
    if (known != m_entries.end() && isValid(known->second, now)) return known->second.value;
    const Value value = ask(key);
    m_entries[key.text()] = {now, value};
    if (m_entries.size() > kLimit) purge();
    return value;
  }

 private:
  static constexpr std::size_t kLimit = 50;

  struct Entry {
    std::uint32_t timeStamp;
    Value value;
  };
  // The difference is right also when the tick count has wrapped.
  bool isValid(const Entry& entry, std::uint32_t now) const { return now - entry.timeStamp <= m_timeOut; }

  const std::uint32_t m_timeOut;
  mutable std::recursive_mutex m_mutex;
  std::unordered_map<KyString, Entry> m_entries;
};

// Asks the network, unless it is this computer. One that cannot be asked for lack of rights counts as reachable.
bool isComputerReachable(const ZlString& name);

class NetComputerCache : public TimedCache<bool> {
 public:
  NetComputerCache() : TimedCache(10'000) {}
  bool isReachable(const ZlString& uncPath);
};

class LongPathCache : public TimedCache<ZlString> {
 public:
  LongPathCache() : TimedCache(60'000) {}
  void getLongPath(ZlString& path);  // spelled as on the disk; as it was when there is no such file
};
