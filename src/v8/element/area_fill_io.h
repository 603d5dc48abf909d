// The area fill of a wrapper from an element of the file, and back.
#pragma once

#include "platform/host/runtime/status.h"

class EditElementHandle;
class ElementHandle;
class MsGrElement;
struct MsAreaFill;

void readAreaFill(const ElementHandle& handle, MsGrElement& element);  // one without a fill gets no record
// InvalidInput: the element cannot be filled. A part that the library refuses does not keep the others out.
[[nodiscard]] Status writeAreaFill(EditElementHandle& handle, const MsAreaFill& fill);
