// The places that know all classes of V7 elements. MsV7Element has the factories for elements, MsV7ExtendedTcb the one
// for control blocks.
#pragma once

#include <cstdint>
#include <memory>

#include "core/values/element_kinds.h"

class KyDbEntity;
class KyDbObject;
class MsV7HatchBase;

namespace v7 {
bool is(std::uint8_t type, MsElementTrait trait);
bool takes(const KyDbEntity& entity);  // whether there is an element, or a cell, for its class
}  // namespace v7

// The type of element that a host entity becomes; 0: it is not exported.
std::uint8_t elementTypeForEntity(const KyDbObject& object, bool is3D);
void recordLostV7Entity(const KyDbEntity& entity);  // one that gave no element

std::unique_ptr<MsV7HatchBase> createFillLinkage(std::uint16_t linkageId);  // null for linkages that fill nothing
