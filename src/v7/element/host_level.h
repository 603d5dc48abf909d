// Which level an exported entity goes to.
#pragma once

#include "core/values/colors.h"

class MsV7Database;

// That of its layer; layer "0" inside a block is the layer of the reference to it. Level 1 for a layer without one.
std::uint8_t findLevelOf(const KyDbEntity& entity, MsV7Database& file);
