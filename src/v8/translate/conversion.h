// The two sides of the running conversion, as the steps of the drivers find them.
#pragma once

#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "v8/file/database.h"

struct MsV8Conversion {
  KyDbDatabase* drawing = currentDwgDatabase();
  MsDatabase* file = currentV8Database();
  explicit operator bool() const { return drawing && file; }
};
