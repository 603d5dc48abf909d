// The units of a drawing and how it shows lengths and angles, from and to the settings of a design file.
#pragma once

#include "core/values/formats.h"
#include "platform/host/runtime/status.h"

class KyDbDatabase;
class MsModelSettingsBase;

// LUNITS and INSUNITS. The model's unit becomes the drawing's, and the scale of the current context; or the numbers
// stay as they are, and count as the millimetres or inches that the drawing measures in.
enum class DrawingUnit : bool { OfModel, OfDrawing };
[[nodiscard]] Status importLinearUnits(const MsModelSettingsBase& settings, DrawingUnit unit, KyDbDatabase& drawing);

// The code of a readout: 0 whole units; 129, 130, 132 ... 160 one to six decimals; 1, 2, 4 ... 32 halves to
// sixty-fourths. What is finer becomes the finest.
[[nodiscard]] Status importReadout(std::uint32_t linearCode, MsDwgAngleFormat angles, KyDbDatabase& drawing);
// Fractions of an inch become decimals in a design that counts in another unit.
std::uint32_t linearReadoutOf(const KyDbDatabase& drawing, const MsModelSettingsBase* design);
double linetypeScaleOfModel(const KyDbDatabase& drawing);  // where dashes follow the annotation scale, with that
