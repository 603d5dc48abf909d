// The blocks of dimension arrows: one unit long, the tip at the origin, pointing along +X.
#pragma once

#include "platform/host/database/db_object.h"

// A block of this name, made when it is one of the known arrows and missing. KeyNotFound for any other name.
Status kydbArrowBlock(KyDbDatabase& database, const KyString& name, KyDbObjectId& block);
