// Plain values that lie in a dictionary of a drawing, under a name of their own.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/host/database/db_dictionary.h"

namespace xrecordcode {  // the kind of each value
constexpr std::int16_t kText = 1, kPoint = 10, kNumber = 40, kInteger = 90;
}

std::vector<KyDbXrecordItem> readXrecord(KyDbObjectId dictionary, const wchar_t* name);  // empty without one
// Into a dictionary that has no such entry yet. What can't be written is missing later, and nothing else.
void addXrecord(KyDbObjectId dictionary, const wchar_t* name, const std::vector<KyDbXrecordItem>& items);
