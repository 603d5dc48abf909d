// What an exported dimension notes of one snap: the element, and the place on it in the element's own terms.
#pragma once

#include <optional>

#include "platform/host/annotation/db_dim_assoc.h"
#include "v8/element/dependency.h"

class KyDbEntity;
class MsDatabase;

// With translator ids and without the number of its point. Nothing when the object has no element, or lies deeper than
// in one block reference, or in an attached file. An object of a kind that the snap does not suit gets no details.
std::optional<MsAttrDepGenericEntryIDValue> makeAssociationEntry(const KyDbOsnapPointRef& reference,
                                                                 const KyGePoint3d& point, MsDatabase& file);

// Two points of a line, a ray, a construction line, or a straight edge (from 1) of a polyline.
bool getStraightPiece(const KyDbEntity* entity, int edge, KyGePoint3d& start, KyGePoint3d& end);
