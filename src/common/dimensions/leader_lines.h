// The lines that leaders and frames add around a text, with their colour and weight. Points come out in design
// coordinates, with the global origin.
#pragma once

#include <vector>

#include "platform/host/database/db_object.h"

class KyDbEntity;
class KyDbLeader;
class KyDbMText;

bool findAttachedLeader(const KyDbEntity& entity, KyDbObjectId& leader);

// Of the dimension line of a leader, dimension or tolerance frame; by block stands for the entity's own.
[[nodiscard]] Status getEntityDgnColor(const KyDbEntity* entity, std::uint32_t& color);
[[nodiscard]] Status getEntityDgnWeight(const KyDbEntity* entity, std::uint32_t& weight);

// The line from the leader's hook to its text, and along a text that stands above it. The box is that of
// getBoundingPoints.
bool computeFrameSegment(const KyArray<KyGePoint3d>& box, double width, const KyGeVector3d& normal,
                         const KyDbLeader* leader, KyGePoint3d& start, KyGePoint3d& end);
// Appends a closed frame that keeps the leader's gap from the text.
bool computeTextFramePoints(const KyDbMText* text, const KyDbLeader* leader, std::vector<KyGePoint3d>& points);
