// Everything the module takes from its host, as one precompiled header.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <variant>
#include <vector>

#include "platform/host/db_entity.h"
#include "platform/host/db_object.h"
#include "platform/host/ge.h"
#include "platform/host/ge_curves.h"
#include "platform/host/gi.h"
#include "platform/host/ky_array.h"
#include "platform/host/ky_string.h"
#include "platform/host/rx.h"
#include "platform/host/status.h"
