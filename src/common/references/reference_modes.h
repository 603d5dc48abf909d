// What the settings choose for references: "TranslationOption" of each direction.
#pragma once

#include <cstdint>

struct MsDgnImportOptions;

namespace referencemode {  // the low bits of an import's
constexpr std::uint32_t kOwnFileOnly = 0, kUnderlays = 1, kDrawings = 2, kDrawingsWithoutSheets = 11;
constexpr std::uint32_t kInsideSelfAttachment = 16, kNone = 32;  // flags beside them
std::uint32_t of(const MsDgnImportOptions& options);
}  // namespace referencemode

namespace exportmode {  // of an export: external references are left out, become part of the design, or stay references
constexpr std::uint32_t kSkip = 0, kBind = 1, kAttach = 2;
}  // namespace exportmode

enum class ReferenceRoad : std::uint8_t { LeftOut, Drawing, Underlay };
// For a design file or a drawing that a model attaches; another file is one that is not the model's own.
ReferenceRoad chooseReferenceRoad(const MsDgnImportOptions& options, bool isDesign, bool isOtherFile);
