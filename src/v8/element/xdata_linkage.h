// The linkage that holds the extended data of an element: a total, then one record for each item.
#pragma once

#include <string>

#include "v8/element/xdata.h"

class EditElementHandle;
class MsByteStream;

[[nodiscard]] Status readTaggedData(MsByteStream& body, std::vector<MsXDataValue>& items);  // appends
// Items that name what has no id in the file yet wait for finishXDataHandles.
void appendXDataLinkage(EditElementHandle& handle, const std::vector<MsXDataValue>& items);

std::string markedWideText(const KyString& text);  // the marker, then UTF-16
