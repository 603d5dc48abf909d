/*
 * Keeps the chain of definitions that are being filled, with each scope innermost from its
 * constructor to its destructor, so scopes must end in reverse order.
 */
#include "common/blocks/block_nesting.h"

#include <algorithm>
#include <utility>

#include "core/session/losses.h"
#include "core/session/module_state.h"
#include "core/values/nesting.h"

bool MsNesting::fits() const {
  if (m_isOpen) return false;
  const MsNestingScope* innermost = moduleState().innermostNesting;
  if (!innermost || innermost->m_depth + m_levels <= kDeepestNesting) return true;
  recordLoss(MsLoss::DeepCell);
  return false;
}

bool MsNesting::place() const {
  if (!fits()) return false;
  MsNestingScope* innermost = moduleState().innermostNesting;
  // Placing a definition of 2 levels makes the one around it at least 3 levels deep; a deeper one
  // placed earlier keeps its count.
  if (innermost) innermost->m_nesting.m_levels = std::max(innermost->m_nesting.m_levels, m_levels + 1);
  return true;
}

MsNestingScope::MsNestingScope(MsNesting& nesting)
    : m_nesting(nesting),
      m_outer(std::exchange(moduleState().innermostNesting, this)),
      m_depth(m_outer ? m_outer->m_depth + 1 : 1) {
  m_nesting.m_isOpen = true;
}

MsNestingScope::~MsNestingScope() {
  m_nesting.m_isOpen = false;
  moduleState().innermostNesting = m_outer;
}
