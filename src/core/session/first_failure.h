// The first failure of steps that all run, such as setters of a new object that is thrown away when one refuses.
#pragma once

#include "platform/host/runtime/status.h"

class FirstFailure {
 public:
  void add(Status status) {
    if (!failed(m_status)) m_status = status;
  }
  [[nodiscard]] Status status() const { return m_status; }

 private:
  Status m_status = Status::Ok;
};
