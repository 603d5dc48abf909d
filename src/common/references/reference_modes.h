// What the settings choose for a reference of an import: "TranslationOption", whose values stand with the options.
#pragma once

#include "core/session/host_records.h"

namespace referencemode {
constexpr std::uint32_t of(const MsDgnImportOptions& options) { return options.translationOption & kModeBits; }
}  // namespace referencemode

enum class ReferenceRoad : std::uint8_t { LeftOut, Drawing, Underlay };
// For a design file or a drawing that a model attaches; another file is one that is not the model's own.
ReferenceRoad chooseReferenceRoad(const MsDgnImportOptions& options, bool isDesign, bool isOtherFile);
