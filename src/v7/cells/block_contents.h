// Tells blocks with the same contents from others, so that cells that are alike share one.
#pragma once

#include "platform/host/database/db_tables.h"

// A short text that is the same for blocks that show the same, up to the rounding of coordinates.
KyString describeBlockContents(const KyDbBlockTableRecord& block);
