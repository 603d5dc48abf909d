// What exploding and drawing do with the entities that something consists of.
#pragma once

#include "platform/host/entities/db_entity.h"

using EntityList = std::vector<std::unique_ptr<KyDbObject>>;

// Adds a moved copy. Where an entity cannot take the matrix, something that looks the same does: an ellipse for a
// circle, the parts of an insert, a polyline of points on any other curve. What has no such form is left out.
void appendMovedCopy(const KyDbEntity& entity, const KyGeMatrix3d& matrix, EntityList& parts);

// Outside its block, what is by block (or on layer "0") takes the properties of the owner, so that it looks the same.
void resolveByBlock(KyDbEntity& part, const KyDbEntity& owner);

// Draws each part as it is.
bool drawParts(const EntityList& parts, KyGiWorldDraw* draw);
Status extentsOfParts(const EntityList& parts, KyDbExtents& extents);  // NoExtents when none has any
