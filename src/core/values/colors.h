// Colours, line weights and line styles of elements and entities. A mapping setup of the user goes before the built-in
// conversion. A version 7 element must carry concrete values: by layer and by block are resolved on its export.
#pragma once

#include <cstdint>
#include <optional>

#include "core/design/color_table.h"
#include "platform/host/database/db_object.h"
#include "platform/host/runtime/cm.h"
#include "platform/host/runtime/status.h"

class KyDbEntity;

// DGN colours (0 to 255 in the colour table, above it colour books) and weights (0 to 31) share these values.
inline constexpr std::uint32_t kDgnByLevel = 0xFFFFFFFFu;  // -1
inline constexpr std::uint32_t kDgnByCell = 0xFFFFFFFEu;   // -2
inline constexpr std::uint32_t kDgnDefaultWeight = 0xFFFFFFFDu;

// What lies on layer "0" of a block shows on the layer of the reference to it.
KyDbObjectId layerShownOn(const KyDbEntity& entity, KyDbObjectId layerZero);

[[nodiscard]] Status convertColorDgn2Dwg(std::uint32_t dgnColor, KyCmColor& color);
[[nodiscard]] Status convertColorDgn2DwgIndex(std::uint32_t dgnColor, std::uint16_t& index);
[[nodiscard]] Status convertColorDwg2Dgn(const KyCmColor& color, std::uint32_t& dgnColor,
                                         const KyDbEntity* entity = nullptr);
[[nodiscard]] Status convertEntityColorDwg2Dgn(KyCmEntityColor color, std::uint32_t& dgnColor,
                                               const KyDbEntity* entity = nullptr);

// What a host colour asks of a colour table; none by layer and by block.
std::optional<MsNumberedColor> numberedColorOf(KyCmEntityColor color);
[[nodiscard]] Status colorTableToDwgColor(const MsColorTableBase* table, std::uint32_t index, KyCmColor& color);
[[nodiscard]] Status colorTableToAci(const MsColorTableBase* table, std::uint32_t index, std::uint16_t& aci);

void setDwgTrueColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue, KyCmColor& color);
void getDwgColorRgb(const KyCmColor& color, std::uint8_t& red, std::uint8_t& green, std::uint8_t& blue);
bool isByBlockEntityColor(KyCmEntityColor color);
bool isByLayerEntityColor(KyCmEntityColor color);

// Drawings count line weights in hundredths of a millimetre; -1 by layer, -2 by block, -3 default.
std::int32_t convertLineWeightDgn2Dwg(std::uint32_t dgnWeight);
[[nodiscard]] Status convertLineWeightDwg2Dgn(std::int32_t lineWeight, std::uint32_t& dgnWeight,
                                              const KyDbEntity* entity = nullptr);

[[nodiscard]] Status convertLineStyleDwg2DgnV7(KyDbObjectId linetype, std::uint32_t& lineStyle,
                                               const KyDbEntity* entity = nullptr);
