// What nearly every source reads: the standard library and the host's own ground. Compiled once for each target, so
// keep out of it what changes often; a source still includes what it uses.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <variant>
#include <vector>

#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/geometry/ge.h"
