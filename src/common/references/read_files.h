// The files that a conversion reads. What it makes for references takes none of their names, whatever may be replaced.
#pragma once

#include "platform/host/runtime/ky_string.h"

class KyDbDatabase;
class MsDatabaseBase;

// Once for each outermost conversion, before anything is written.
void reserveAttachedFiles(MsDatabaseBase& design);  // with those of the designs that it shows
void reserveUnderlaySources(const KyDbDatabase& drawing, const KyString& target);  // with what they attach
