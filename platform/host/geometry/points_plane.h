// Whether points lie in one plane.
#pragma once

#include <vector>

#include "platform/host/entities/db_entity.h"

// Linear for points on one line (and for fewer than three different ones); the plane then holds that line and is as
// level as it can be.
Planarity pointsPlanarity(const std::vector<KyGePoint3d>& points, KyGePlane* plane = nullptr);
