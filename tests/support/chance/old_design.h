// What lies where an export writes: a design of a partner, of another program or of another place, by chance. Nothing
// that it says may change what the drawing shows.
#pragma once

#include "platform/host/runtime/ky_string.h"
#include "tests/support/chance/chance.h"

void saveOldDesign(bool isV8, const Chance& chance, bool hasColors, const KyString& path);
