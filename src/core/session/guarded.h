// No exception crosses the module's border, and none is lost: its text goes to the host.
#pragma once

#include <exception>
#include <new>

#include "platform/host/runtime/status.h"

void printException(const char* text);

template <class Body>
Status guarded(Body body, Status ofException = Status::InvalidInput) {
  try {
    return body();
  } catch (const std::bad_alloc&) {  // a text would need memory too
    return Status::OutOfMemory;
  } catch (const std::exception& exception) {
    printException(exception.what());
  } catch (...) {
    printException("unknown");
  }
  return ofException;
}

// For destructors, which often run because something has failed: what they can't take back stays as it is.
template <class Body>
void cleanUp(Body body) noexcept {
  try {
    body();
  } catch (...) {  // with nobody to take it
  }
}
