// The layers that a viewport freezes, as levels of the file and back.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/host/database/db_object.h"

class KyDbViewport;
class MsDatabase;
class MsLevel;

// Translator ids. The host is told of layers of external references, which have no level here.
std::vector<std::uint64_t> findFrozenLevels(const KyDbViewport& viewport, const MsDatabase& file);

// What a viewport freezes that hides these levels of the file: those that share a layer hide it only together.
KyDbObjectIdArray findLayersToFreeze(const MsDatabase& file, const std::function<bool(const MsLevel&)>& isHidden);
