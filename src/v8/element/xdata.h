// Extended data as V8 elements carry it: application groups, each opened by the id of a registered application, in
// which handles are the ids of elements. On an export a wrapper holds translator ids and host handles until it is
// written.
#pragma once

#include "core/values/xdata_value.h"
#include "platform/host/runtime/status.h"

class MsDatabase;

namespace xdatacode {
constexpr std::uint16_t kText = 1000, kApplication = 1001, kBrace = 1002, kLayerName = 1003, kChunk = 1004,
                        kHandle = 1005, kPoint = 1010, kDirection = 1011, kReal = 1040, kShort = 1070, kLong = 1071;
}

// Import: the data of objects whose handles name what came behind their space. What is still not there never comes.
[[nodiscard]] Status finishWaitingXData(MsDatabase& file);

// Export: an element can name one that is written later. Its handles get their values when all elements have their ids.
void finishXDataHandles(MsDatabase& file);
