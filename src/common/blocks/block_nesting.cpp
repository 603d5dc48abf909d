#include "common/blocks/block_nesting.h"

#include <algorithm>
#include <utility>

#include "core/session/report.h"

namespace {
MsNestingScope* innermost = nullptr;
}

bool MsNesting::fits() const {
  if (m_isOpen) return false;
  if (!innermost || innermost->m_depth + m_levels <= kDeepest) return true;
  reportMessageOnce(KyString().format(L"Cells that nest more than %d levels deep were left out.", kDeepest));
  return false;
}

bool MsNesting::place() const {
  if (!fits()) return false;
  if (innermost) innermost->m_nesting.m_levels = std::max(innermost->m_nesting.m_levels, m_levels + 1);
  return true;
}

MsNestingScope::MsNestingScope(MsNesting& nesting)
    : m_nesting(nesting), m_outer(std::exchange(innermost, this)), m_depth(m_outer ? m_outer->m_depth + 1 : 1) {
  m_nesting.m_isOpen = true;
}

MsNestingScope::~MsNestingScope() {
  m_nesting.m_isOpen = false;
  innermost = m_outer;
}
