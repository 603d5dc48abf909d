// No exception crosses the module's border: an exported function that can meet one answers InvalidInput instead.
#pragma once

#include "platform/host/runtime/status.h"

template <class Body>
Status guarded(Body body) {
  try {
    return body();
  } catch (...) {
    return Status::InvalidInput;
  }
}
