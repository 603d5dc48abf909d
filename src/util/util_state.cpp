#include "util/util_state.h"

#include <memory>

namespace {

std::unique_ptr<UtilState>& statePointer() {
  static auto state = std::make_unique<UtilState>();
  return state;
}

}  // namespace

UtilState& utilState() { return *statePointer(); }
void resetUtilState() { statePointer() = std::make_unique<UtilState>(); }

const ZlString& UtilState::ownComputerName() {
  std::call_once(m_nameAsked, [this] { m_ownComputerName = getComputerName(); });
  return m_ownComputerName;
}

const ProcAddressGetter& UtilState::shareLibrary() {
  std::call_once(m_libraryAsked, [this] { m_shareLibrary.emplace(); });
  return *m_shareLibrary;
}
