// What the user's mapping setup says: the layer of a level, the linetype of a line style, colours, line weights, and
// the other way round.
#pragma once

#include <bitset>
#include <map>

#include "core/session/host_records.h"
#include "core/values/names.h"
#include "platform/host/runtime/cm.h"

class IDgnMappingSetup;

using MsNameMap = std::map<KyString, KyString>;

// The user's entries, keyed by the lower-cased names of the side that is translated. Of two for one name the first
// counts. An empty target is no entry.
MsNameMap layerEntries(const IDgnMappingSetup& setup, TransDirection direction);
MsNameMap layerEntries(TransDirection direction);  // of the current setup; none without one
// Setups that are made from a design or a drawing name each of its line styles for itself. That asks for its own
// dashes, as does no entry; only a style without any finds the linetype that the drawing has by its name.
MsNameMap importLineTypeEntries(const IDgnMappingSetup& setup, const KyString& dgnFile,
                                const MsNameRegistry& linetypeNames);
MsNameMap exportLineTypeEntries(const IDgnMappingSetup& setup);
const KyString* userTarget(const MsNameMap& userMap, const KyString& name);  // in any letter case; null for none

// What the symbol of a design is called in a drawing that has no other of that name.
bool isNamedForItself(const KyString& symbol, const KyString& target);
// The drawing has it already, and no reference brought it along.
bool isOwnName(const MsNameRegistry& names, const KyString& name);

// What the current mapping setup says; false, and nothing written, when it says nothing.
bool mapColorDgn2Dwg(std::uint32_t dgnColor, KyCmColor& color);
bool mapLineWeightDgn2Dwg(std::uint32_t dgnWeight, std::int32_t& lineWeight);
bool mapColorDwg2Dgn(const KyCmColor& color, std::uint32_t& dgnColor);
bool mapEntityColorDwg2Dgn(KyCmEntityColor color, std::uint32_t& dgnColor);
std::bitset<256> mappedDgnColors();  // that an export gives to entities
bool mapLineWeightDwg2Dgn(std::int32_t lineWeight, std::uint32_t& dgnWeight);
