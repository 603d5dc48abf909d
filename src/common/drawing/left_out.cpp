/*
 * Turns the counts into one sentence, such as "3 elements of 'Plan' were left out: 2 could not be
 * converted, 1 outside the design plane."
 */
#include "common/drawing/left_out.h"

#include <numeric>
#include <string>
#include <utility>

#include "core/session/report.h"

void MsLeftOut::report(const KyString& one, const KyString& many, const KyString& place) const {
  // Indexed by Reason, so the order must follow that of the enumerators.
  constexpr const wchar_t* kReasons[] = {L" could not be converted", L" of a kind that design files lack",
                                         L" outside the design plane"};
  const std::uint32_t total = std::accumulate(m_counts.begin(), m_counts.end(), 0u);
  if (total == 0) return;
  KyString note = KyString(std::to_wstring(total)) + L" " + (total == 1 ? one : many);
  if (!place.isEmpty()) note += L" of '" + place + L"'";
  note += total == 1 ? L" was left out" : L" were left out";
  // The first reason takes the colon and leaves a comma for those after it.
  const wchar_t* separator = L": ";
  for (std::size_t i = 0; i < m_counts.size(); ++i) {
    if (m_counts[i] != 0)
      note += std::exchange(separator, L", ") + KyString(std::to_wstring(m_counts[i])) + kReasons[i];
  }
  reportMessage(note + L".");
}
