// What is made of a reference tells of which file, by the way there, which stays right when the project moves. Drawings
// of one name in several folders all want a design of that name, and only so each finds its own again.
#pragma once

#include "platform/host/runtime/ky_string.h"

class KyDbDatabase;
class MsDatabaseBase;

// Of a design that an export has made. One that the user has named otherwise than its drawing tells nothing: no
// reference to that drawing would look for it.
void tellSource(MsDatabaseBase& design, KyDbDatabase& drawing);
// Of the drawing that a reference became, before it is saved there.
void tellSource(KyDbDatabase& drawing, const KyString& drawingPath, const KyString& designPath);

// Whether the design or drawing at that path stands for the source: it says so, or says nothing.
bool mayStandFor(const KyString& path, const KyString& source);
