// Counts what a conversion could not take along, and tells the host of it in one note.
#pragma once

#include <array>
#include <cstdint>

#include "platform/host/runtime/ky_string.h"

class MsLeftOut {
 public:
  enum class Reason : std::uint8_t { Failed, NoCounterpart, OutsideDesignPlane, Count };
  void add(Reason reason, std::uint32_t count = 1) { m_counts[static_cast<std::size_t>(reason)] += count; }

  // Of the model or layout of that name. Nothing is told while nothing was left out.
  void reportElements(const KyString& model) const { report(L"element", L"elements", model); }
  void reportEntities(const KyString& layout) const { report(L"entity", L"entities", layout); }

 private:
  void report(const KyString& one, const KyString& many, const KyString& place) const;
  std::array<std::uint32_t, static_cast<std::size_t>(Reason::Count)> m_counts{};
};
