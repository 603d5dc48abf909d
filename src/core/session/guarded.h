// No exception crosses the module's border, and none is lost: its text goes to the host.
#pragma once

#include <exception>

#include "platform/host/runtime/status.h"

void printException(const char* text);

template <class Body>
Status guarded(Body body, Status ofException = Status::InvalidInput) {
  try {
    return body();
  } catch (const std::exception& exception) {
    printException(exception.what());
  } catch (...) {
    printException("unknown");
  }
  return ofException;
}
