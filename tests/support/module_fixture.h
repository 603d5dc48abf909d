// Base of the tests of conversions without files: the module's state is fresh before the members of the test are made.
#pragma once

#include <gtest/gtest.h>

#include "core/session/module_state.h"
#include "platform/host/runtime/services.h"

struct ModuleFixture : testing::Test {
  ModuleFixture() {
    resetModuleState();
    resetHostServices();
  }
};
