/*
 * Moves the solid colour, gradient and pattern of an element between the library's fill interfaces
 * and MsAreaFill, and translates gradient modes to the host's names and back. Reading and writing
 * treat the three parts independently, so one may be absent while the others are taken. Pattern
 * values go both ways through forEachPatternValue, where the flags decide which of them count;
 * rotation and hatch lines have steps of their own.
 */
#include "v8/element/area_fill.h"

#include "core/design/color_table.h"
#include "core/session/losses.h"
#include "core/session/module_state.h"
#include "platform/dgn/element/area_fill.h"
#include "v8/element/area_fill_io.h"
#include "v8/element/graphic_element.h"

namespace {

constexpr std::size_t kMostHatchLines = 400;

// By mode, from 1: as it is, and inverted.
constexpr const wchar_t* kGradientNames[][2] = {{L"LINEAR", L"LINEAR"},
                                                {L"CURVED", L"INVCURVED"},
                                                {L"CYLINDER", L"INVCYLINDER"},
                                                {L"SPHERICAL", L"INVSPHERICAL"},
                                                {L"HEMISPHERICAL", L"INVHEMISPHERICAL"}};

// The values that fill and library hold alike, each with the flag that says it counts.
template <class Fill, class Params, class Pair>
void forEachPatternValue(Fill& fill, Params& params, Pair pair) {
  // One list serves reading and writing, so a value added here goes both ways. kMultiline stands
  // twice because one flag covers both line indices.
  pair(MsAreaFill::kSpacing1, fill.spacing1, params.space1);
  pair(MsAreaFill::kAngle1, fill.angle1, params.angle1);
  pair(MsAreaFill::kSpacing2, fill.spacing2, params.space2);
  pair(MsAreaFill::kAngle2, fill.angle2, params.angle2);
  pair(MsAreaFill::kScale, fill.scale, params.scale);
  pair(MsAreaFill::kCell, fill.cellElementId, params.cellId);
  pair(MsAreaFill::kStyle, fill.style, params.lineStyle);
  pair(MsAreaFill::kWeight, fill.weight, params.weight);
  pair(MsAreaFill::kColor, fill.color, params.color);
  pair(MsAreaFill::kOrigin, fill.origin, params.origin);
  pair(MsAreaFill::kHoleStyle, fill.holeStyle, params.holeStyle);
  pair(MsAreaFill::kMultiline, fill.multilineIndices[0], params.minLine);
  pair(MsAreaFill::kMultiline, fill.multilineIndices[1], params.maxLine);
  pair(MsAreaFill::kPixelSize, fill.pixelSize, params.pixelSize);
  pair(MsAreaFill::kIslandStyle, fill.islandStyle, params.islandStyle);
}

void readPattern(const PatternParams& params, MsAreaFill& fill) {
  fill.hasPattern = true;
  fill.patternFlags = params.modifiers;
  // A value whose flag is clear keeps what the fill already holds, whatever the library left in
  // params.
  forEachPatternValue(fill, params, [&](std::uint32_t flag, auto& own, const auto& stored) {
    if (params.modifiers & flag) own = stored;
  });
  fill.hasSecondDirection = fill.hasPatternFlag(MsAreaFill::kSpacing2);
  fill.isCellPattern = fill.hasPatternFlag(MsAreaFill::kCell);
  // hasPatternFlag is true for any bit of its mask, so a cell alone or hatch lines alone is enough
  // here.
  fill.hasHatchDefinition = fill.hasPatternFlag(MsAreaFill::kCell | MsAreaFill::kHatchLines);
  if (fill.hasPatternFlag(MsAreaFill::kRotation)) {
    // Transpose works in place and params is const, hence the copy.
    rotMatrix rotation = params.rotation;
    rotation.Transpose();
    fill.rotation.setFromRotMatrix(rotation.form);
  }
  if (!fill.hasPatternFlag(MsAreaFill::kHatchLines)) return;
  const std::size_t taken = std::min(params.lines.size(), kMostHatchLines);
  // Of 450 lines, 400 are kept and 50 recorded as lost; with 400 or fewer the count passed on is
  // 0.
  recordLoss(MsLoss::HatchLines, {}, static_cast<std::uint32_t>(params.lines.size() - taken));
  for (const DgnHatchDefLine& line : std::span(params.lines).first(taken)) {
    fill.hatchLines.push_back({line.angle, line.through.x, line.through.y, line.offset.x, line.offset.y, line.dashes});
  }
}

PatternParams toPatternParams(const MsAreaFill& fill) {
  constexpr std::uint32_t kOnlyRead =
      MsAreaFill::kCell | MsAreaFill::kTolerance | MsAreaFill::kMultiline | MsAreaFill::kHatchOrigin;
  PatternParams params;
  // 2 * 0x40000 - 1 is 0x7FFFF, which keeps the bits up to kIslandStyle and drops higher ones. The
  // flags of kOnlyRead are cleared as well, so 0x21 (spacing and cell) becomes 0x1, and the loop
  // below then leaves cellId alone.
  params.modifiers = fill.patternFlags & ~kOnlyRead & (2 * MsAreaFill::kIslandStyle - 1);
  forEachPatternValue(fill, params, [&](std::uint32_t flag, const auto& own, auto& stored) {
    if (params.modifiers & flag) stored = own;
  });
  if (fill.hasPatternFlag(MsAreaFill::kRotation)) fill.rotation.toRotMatrix(params.rotation.form);
  if (!fill.hasPatternFlag(MsAreaFill::kHatchLines)) return params;
  for (const MsHatchPatternLine& line : fill.hatchLines) {
    params.lines.push_back({line.angle, {line.baseX, line.baseY}, {line.offsetX, line.offsetY}, line.dashes});
  }
  return params;
}

MsGradient fromGradientSymb(const GradientSymb& stored) {
  MsGradient gradient{stored.angle, stored.tint, stored.shift, stored.mode, stored.flags, {}};
  for (const auto& [color, position] : stored.keys)
    gradient.keys.push_back({position, color.red, color.green, color.blue});
  return gradient;
}

GradientSymb toGradientSymb(const MsGradient& gradient) {
  GradientSymb stored{gradient.angle, gradient.tint, gradient.shift, gradient.mode, gradient.flags, {}};
  for (const MsGradientKey& key : gradient.keys) stored.keys.push_back({{key.red, key.green, key.blue}, key.position});
  return stored;
}

}  // namespace

const wchar_t* MsGradient::hostName() const {
  // kInverted is 0x1, so the masked flags are the column, 0 or 1, and kOutlined plays no part.
  // Mode 3 with flags 0x3 gives row 2, column 1: INVCYLINDER. The range check has to come first,
  // as it keeps the index inside the table.
  return mode >= kLinear && mode <= kHemispherical ? kGradientNames[mode - kLinear][flags & kInverted] : nullptr;
}

void MsGradient::setFromHostName(const KyString& name) {
  for (std::uint16_t candidate = kLinear; candidate <= kHemispherical; ++candidate) {
    const auto [plain, inverted] = kGradientNames[candidate - kLinear];
    if (name != plain && name != inverted) continue;
    mode = candidate;
    // LINEAR stands in both columns and equals the plain name, so it reads as not inverted;
    // INVCURVED gives mode 2 with the flag set. kOutlined is left as it was.
    setInverted(name != plain);
  }
}

bool MsAreaFill::isMask() const { return isSolid && fillColor == kBackgroundColor && isImageModuleAvailable(); }

void readAreaFill(const ElementHandle& handle, MsGrElement& element) {
  const auto* query = handlerAs<IAreaFillPropertiesQuery>(handle);
  if (!query) return;
  // The record is asked for inside each branch, so it comes into being with the first part that is
  // found, and later parts add to it.
  if (std::uint32_t color = 0; query->GetSolidFill(handle, color)) {
    MsAreaFill& fill = element.getOrCreateAreaFill();
    fill.isSolid = true;
    fill.fillColor = color;
  }
  if (GradientSymb gradient; query->GetGradientFill(handle, gradient)) {
    MsAreaFill& fill = element.getOrCreateAreaFill();
    fill.hasGradient = true;
    fill.gradient = fromGradientSymb(gradient);
  }
  if (PatternParams params; query->GetPattern(handle, params)) readPattern(params, element.getOrCreateAreaFill());
}

Status writeAreaFill(EditElementHandle& handle, const MsAreaFill& fill) {
  const auto* edit = handlerAs<IAreaFillPropertiesEdit>(handle);
  if (!edit) return Status::InvalidInput;
  bool isTaken = true;
  // What was added before or after a refusal stays in the element, though the result is then
  // LinkageRefused.
  if (fill.isSolid) isTaken &= edit->AddSolidFill(handle, fill.fillColor);
  if (fill.hasGradient) isTaken &= edit->AddGradientFill(handle, toGradientSymb(fill.gradient));
  if (fill.hasPattern) isTaken &= edit->AddPattern(handle, toPatternParams(fill));
  return isTaken ? Status::Ok : Status::LinkageRefused;
}
