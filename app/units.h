// What to tell of units: lengths go over as numbers, so whoever draws in another unit than the design has to know.
// Empty where nothing changes.
#pragma once

#include "arguments.h"
#include "host.h"

std::string noteExportedUnit(const Item& seed, const KyDbDatabase& drawing, const IDgnTransSetup& settings,
                             const Arguments& arguments);
std::string noteImportedUnit(const DesignFile& file, const Item& design, const KyDbDatabase& drawing, bool masterUnits);
// Of an import over a drawing, before that is replaced.
std::string noteReplacedUnit(const std::string& replaced, const KyDbDatabase& drawing);
