// One element on its way into the drawing: which of its conversions is asked, and how the result is posted.
#pragma once

#include "core/session/posting.h"

class MsDatabase;
class MsElement;

bool isPassedOver(const MsElement& element, const MsDatabase& file);  // deleted, or its level has no layer

// The target is open for write; the ids of what was posted into it go behind those that the array holds.
[[nodiscard]] Status convertElementDgn2Dwg(MsElement* element, KyDbBlockTableRecord* target, MsDatabase* file,
                                           KyDbObjectIdArray& ids);
