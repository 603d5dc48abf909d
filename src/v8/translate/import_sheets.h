// The sheet models that show the imported model become layouts, and with the first model those that show none.
#pragma once

#include "platform/host/runtime/status.h"

class KyDbDatabase;
class MsModel;

// A new drawing has two layouts that nobody uses yet. The second one goes; the first one serves the first sheet.
[[nodiscard]] Status deleteSpareLayout(KyDbDatabase& drawing);
[[nodiscard]] Status importSheets(MsModel& model, KyDbDatabase& drawing);
