// The proxy cell of an exported dimension is a picture of it. Another program can change the dimension and leave the
// cell in it, so a linkage keeps what the picture was drawn from.
#pragma once

#include "platform/host/runtime/status.h"

class EditElementHandle;
class ElementHandle;

[[nodiscard]] Status noteDrawnValues(EditElementHandle& dimension);
bool isPictureOutdated(const ElementHandle& dimension);  // never without the linkage
