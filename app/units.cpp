#include "units.h"

#include <array>

#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"

namespace {

std::uint32_t unitOf(const Item& design, bool masterUnits) {
  std::uint32_t unit = 0;
  require(DGN(DGNGetItemUnits)(design.handle(), masterUnits, unit), "units");
  return unit;
}

constexpr std::uint32_t kInches = 1, kMillimetres = 4;
constexpr std::int16_t kEngineering = 3, kArchitectural = 4;  // feet and inches, which are converted

// Those of surveys (feet, inches, yards, miles) are longer by two parts in a million, which design files don't tell.
std::uint32_t unitOf(const KyDbDatabase& drawing) {
  constexpr std::array<std::uint32_t, 4> kOfSurveys{2, 1, 10, 3};
  const auto unit = static_cast<std::uint32_t>(drawing.insunits()), survey = unit - 21;
  return survey < kOfSurveys.size() ? kOfSurveys[survey] : unit;
}

bool isConverted(const KyDbDatabase& drawing) {
  return drawing.lunits() == kEngineering || drawing.lunits() == kArchitectural;
}

}  // namespace

std::string noteExportedUnit(const Item& seed, const KyDbDatabase& drawing, const IDgnTransSetup& settings,
                             const Arguments& arguments) {
  const bool masterUnits = settings.isMasterUnits(TransDirection::Export);
  const std::uint32_t ofDesign = unitOf(seed, masterUnits), other = unitOf(seed, !masterUnits);
  const std::uint32_t ofDrawing = unitOf(drawing);
  if (isConverted(drawing) || ofDesign == ofDrawing) return {};
  if (ofDrawing == 0) {
    if (!masterUnits || other == 0) return {};  // he has chosen, or there is nothing to choose
    return "The drawing names no unit: its numbers were taken as " + unitName(ofDesign) +
           ". --sub-units takes them as " + unitName(other) + ".";
  }
  const std::string note = "The design has another size: the drawing's " + unitName(ofDrawing) + " were taken as " +
                           (ofDesign ? unitName(ofDesign) : "units of its own") + ".";
  if (other == ofDrawing) {
    if (masterUnits) return note + " --sub-units keeps the size.";
    return note + (arguments.subUnits ? " Without --sub-units" : " Without IsMasterUnits=0 in the settings") +
           " it keeps the size, but changes it in designs that attach it already.";
  }
  const bool isOurSeed = arguments.seed.empty() && settings.getSeedFileName().isEmpty();
  return note + (arguments.writeV8 && isOurSeed
                     ? " To keep it, scale the drawing before: our seeds of version 8 count in metres."
                     : " To keep it, name a --seed that counts in the drawing's unit.");
}

// Only version 8 designs can keep their numbers in a drawing that says another unit. Who takes the sub units of all
// designs means millimetres.
std::string noteImportedUnit(const DesignFile& file, const Item& design, const KyDbDatabase& drawing,
                             bool masterUnits) {
  const std::uint32_t ofDesign = unitOf(design, masterUnits);
  if (!masterUnits && unitOf(design, true) == kMillimetres && ofDesign != kMillimetres) {
    return "The drawing counts in parts of a millimetre, the design's own unit. Without --sub-units, or "
           "IsMasterUnits=0 in the settings, it counts in millimetres.";
  }
  KyDbSystemVariable conversion;
  (void)hostServices().systemVariable(L"DGNIMPORTUNITCONVERSION", conversion);  // each run sets it
  const auto* isOn = std::get_if<std::int32_t>(&conversion.value);
  if ((isOn && *isOn != 0) || DGN(DGNGetVersion)(file.handle()) != DgnVersion::V8) return {};
  const std::uint32_t ofDrawing = unitOf(drawing);
  if (isConverted(drawing) || ofDrawing == 0 || ofDesign == ofDrawing) return {};
  return "The drawing has another size: the design's " + (ofDesign ? unitName(ofDesign) : "own units") +
         " were taken as " + unitName(ofDrawing) + ". Without DGNIMPORTUNITCONVERSION=0 it keeps the size.";
}

// Conversions change the numbers of feet and inches alone: what attaches a drawing in other units fits as before.
std::string noteReplacedUnit(const std::string& replaced, const KyDbDatabase& drawing) {
  const std::string start = startOf(replaced);  // where a drawing says this
  const auto says = [&](const std::string& setting, auto value) {
    return start.find("\n  " + setting + " " + std::to_string(value) + "\n") != start.npos;
  };
  const bool wasConverted = says("lunits", kEngineering) || says("lunits", kArchitectural);
  const bool wasInInches = wasConverted || says("insunits", kInches);
  const std::uint32_t unit = isConverted(drawing) ? kInches : unitOf(drawing);
  if (!isDrawing(replaced) || !(wasConverted || isConverted(drawing)) || wasInInches == (unit == kInches)) return {};
  return "The drawing counts in " + unitName(unit) +
         " now, unlike the one that it replaces: drawings that attach it show it in another size.";
}
