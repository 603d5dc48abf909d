// What a V7 design tells of the drawing that it is made of. MsV7Database writes it.
#pragma once

#include <cstdint>
#include <span>

#include "platform/host/runtime/ky_string.h"

KyString readV7SourceDrawing(std::span<const std::uint8_t> design);  // see MsOpenFilesBase
double readV7DrawingScale(const KyString& designPath);               // likewise
double drawingScaleOf(std::span<const std::uint8_t> design);         // of one in memory
