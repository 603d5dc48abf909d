/*
 * Builds a drawing from a seed and a set of switches: units first, then linetypes, layers and
 * dimension styles, then a grid of spots with at most one thing picked for each, and last the draw
 * order and the sheet. The order matters, since layers pick from the linetypes and things from all
 * these lists. Each step gets a branch of the seed under its own name, so what one uses up does
 * not reach the others. Things, traits and spots share one set of names, which has and may look
 * up. A second constructor makes the smaller drawing that addReference attaches.
 */
#include "tests/support/chance/office_plan.h"

#include <algorithm>

#include "platform/host/entities/db_hatch.h"
#include "tests/support/chance/ingredients.h"
#include "tests/support/table_records.h"

namespace {

// As docs/changes.md says. What is a known fault waits here too, until it is mended.
enum class Kept { ByBoth, ByVersion7, ByVersion8 };

struct Thing {
  const char* name;
  void (*add)(Spot& spot);
  Kept kept = Kept::ByBoth;
};
// furnish picks a row by its index, so adding, removing or moving one changes what existing seeds
// draw.
constexpr Thing kThings[] = {
    {"line", addLine},
    {"circle", addCircle},
    {"arc", addArc},
    {"ellipse", addEllipse},
    {"polyline", addPolyline},
    {"vertex polyline", addVertexPolyline},
    {"spline", addSpline},
    {"construction line", addConstructionLine},
    {"point", addPoint},
    {"multiline", addMultiline},
    {"solid", addSolid},
    {"fill", addFill},
    {"pattern", addPattern},
    {"gradient", addGradient, Kept::ByVersion8},
    {"mask", addMask, Kept::ByVersion8},
    {"image", addImage},
    {"label on a fill", addLabelOnFill},
    {"text", addText},
    {"paragraph", addParagraph},
    {"linear dimension", addLinearDimension},
    {"angular dimension", addAngularDimension},
    {"radial dimension", addRadialDimension},
    {"ordinate dimension", addOrdinateDimension},
    {"leader", addLeader},
    {"text leader", addTextLeader},
    {"block leader", addBlockLeader},
    {"tolerance", addTolerance},
    {"block", addBlock},
    {"block again", addBlockAgain},
    {"array", addArray},
    {"reference", addReference},
};

// How things and the drawing are. Whoever has a use for one asks for it by its name.
struct Trait {
  const char* name;
  Kept kept = Kept::ByBoth;
};
// Only the names count here, not their order. They have to match the strings given to has and may
// letter by letter: a name that is not listed is never switched on by allSwitches.
constexpr Trait kTraits[] = {
    {"feet and inches"},
    {"sub units"},
    {"local grid"},
    {"national grid"},
    {"layer looks"},
    {"own colours"},
    {"true colours", Kept::ByVersion8},
    {"own weights"},
    {"own linetypes"},
    {"own dashes", Kept::ByVersion8},
    {"linetype scales"},
    {"linetype scales of patterns", Kept::ByVersion7},  // a fault of version 8
    {"ltscale"},
    {"layers off"},
    {"layers frozen"},
    {"parts on layer 0"},
    {"parts by block"},
    {"thickness", Kept::ByVersion8},
    {"heights"},
    {"widths"},
    {"leaning letters"},
    {"text codes"},
    {"base points"},
    {"turned"},
    {"mirrored"},
    {"scaled"},
    {"stretched"},
    {"small units"},
    {"attributes"},
    {"attributes in arrays"},
    {"clips"},
    {"islands"},
    {"dimension looks"},
    {"second units"},
    {"moved texts"},
    {"draw order"},
    {"sheet"},
    {"frozen in views"},
    {"layers frozen in references"},
    {"layer 0 in references", Kept::ByVersion8},  // a fault of version 7
    {"old design"},
    {"colours of the old design", Kept::ByVersion8},  // a fault of version 7, in multilines and dimensions
};

const std::vector<std::int16_t> kWeights{0, 13, 30, 40, 53, 70, 100};  // that designs have too

constexpr int kSpots = 12;
std::string spotName(int spot) { return "spot " + std::to_string(spot); }

// What one version alone keeps is on for that one only: "gradient" is left out when isV8 is false,
// "linetype scales of patterns" when it is true.
bool keeps(bool isV8, Kept kept) {
  return kept == Kept::ByBoth || kept == (isV8 ? Kept::ByVersion8 : Kept::ByVersion7);
}

void reorder(OfficePlan& plan, Chance chance) {
  const KyDbOpened<KyDbBlockTableRecord> space(plan.drawing.database.modelSpaceId(), OpenMode::Write);
  KyDbSortentsTable* table = nullptr;
  if (failed(space->getSortentsTable(table, OpenMode::Write, true))) return;
  const KyDbOpened<KyDbSortentsTable> order(table);
  KyDbObjectIdArray ids;
  (void)order->getFullDrawOrder(ids);
  // Brings about one in five to the front, and both groups keep their order: 1 2 3 4 5 with 3 and
  // 5 chosen becomes 3 5 1 2 4.
  std::ranges::stable_partition(ids, [&](KyDbObjectId) { return chance.happens(0.2); });
  (void)order->setRelativeDrawOrder(ids);
}

}  // namespace

Switches OfficePlan::allSwitches(bool isV8) {
  Switches all;
  for (const Thing& thing : kThings)
    if (keeps(isV8, thing.kept)) all.insert(thing.name);
  for (const Trait& trait : kTraits)
    if (keeps(isV8, trait.kept)) all.insert(trait.name);
  for (int spot = 0; spot < kSpots; ++spot) all.insert(spotName(spot));
  return all;
}

bool OfficePlan::isThing(std::string_view name) {
  return std::ranges::any_of(kThings, [&](const Thing& thing) { return thing.name == name; });
}

OfficePlan::OfficePlan(std::uint64_t seed, const Switches& switches, const KyString& folder)
    : m_switches(switches), m_folder(folder) {
  const Chance chance(seed);
  chooseUnits(chance.branch("units"));
  addTables(chance);
  addThings(chance, kSpots);
  // Not before the things are added, as it sorts what already stands in model space.
  if (has("draw order")) reorder(*this, chance.branch("order"));
  if (has("sheet")) addSheet(*this, chance.branch("sheet"));
}

OfficePlan::OfficePlan(const OfficePlan& around, const Chance& chance)
    : m_switches(around.m_switches),
      m_folder(around.m_folder),
      m_unitsPerMetre(around.m_unitsPerMetre),
      m_isInSubUnits(around.m_isInSubUnits) {
  // Without this a part could attach parts of its own, and those again.
  m_switches.erase("reference");
  // Writes the units taken over from the outer plan into this database, where chooseUnits would
  // draw new ones.
  setUnits();
  addTables(chance);
  (void)drawing.database.setLtscale(around.drawing.database.ltscale());
  // Relies on addLayers putting layer 0 first. It leaves only the list that dress picks from;
  // parts in blocks can still be put on it by their own switch.
  if (!has("layer 0 in references")) layers.erase(layers.begin());
  addThings(chance, 2);
}

void OfficePlan::save(const KyString& name) const {
  auto& database = const_cast<KyDbDatabase&>(drawing.database);
  // addReference saves a part while the outer plan is still being built, so a failure there ends
  // the outer constructor as well.
  if (failed(database.saveAs(m_folder + L"\\" + name))) throw std::runtime_error("the plan cannot be saved");
}

void OfficePlan::chooseUnits(Chance chance) {
  const int unit = chance.below(4);
  // An inch is 0.0254 metres, which makes 39.37 to the metre. Units 2 and 3 mean metres, and so do
  // 0 and 1 when their switch is off.
  if (unit == 0 && has("feet and inches")) m_unitsPerMetre = 1 / 0.0254;
  if (unit == 1 && has("sub units")) m_unitsPerMetre = 1000, m_isInSubUnits = true;
  setUnits();
  const KyGeVector3d local{chance.between(-2e5, 2e5), chance.between(-2e5, 2e5), 0};
  const KyGeVector3d national{chance.between(3.2e5, 4.8e5), chance.between(1e5, 6e6), 0};
  // Corners are in metres. When both are drawn, the national one comes last and wins.
  if (chance.happens(0.3) && has("local grid")) m_corner = local;
  if (chance.happens(0.3) && has("national grid")) m_corner = national;
}

void OfficePlan::setUnits() {
  constexpr std::int16_t kInches = 1, kMillimetres = 4, kMetres = 6, kArchitectural = 4;
  // Inches are inferred: whatever exceeds 1 without the flag for sub units counts as inches, so a
  // further unit would need a flag of its own.
  const bool isInInches = m_unitsPerMetre > 1 && !m_isInSubUnits;
  if (isInInches) (void)drawing.database.setLunits(kArchitectural);
  (void)drawing.database.setInsunits(isInInches ? kInches : m_isInSubUnits ? kMillimetres : kMetres);
}

void OfficePlan::addTables(const Chance& chance) {
  addLinetypes(chance.branch("linetypes"));
  addLayers(chance.branch("layers"));
  addDimensionStyles(*this, chance.branch("dimensions"));
}

void OfficePlan::addThings(const Chance& chance, int count) {
  const double spacing = 40;
  for (int spot = 0; spot < count; ++spot) {
    // Leaving a spot out does not disturb the others, as offset and branch depend on the index
    // alone. Attached parts ask for the same names, so without "spot 0" their first spot is empty
    // too.
    if (!has(spotName(spot))) continue;
    // Four to a row, 40 metres apart: spot 5 gets column 1 and row 1, so (40, 40) from the corner.
    const KyGeVector3d offset{spacing * (spot % 4), spacing * (spot / 4), 0};
    // Moved in metres first and scaled after, so in millimetres those 40 become 40000, and the
    // corner grows alike.
    const KyGeMatrix3d place = KyGeMatrix3d::scaling(m_unitsPerMetre) * KyGeMatrix3d::translation(m_corner + offset);
    Spot(*this, chance.branch(spotName(spot)), {}, place, 0).furnish();
  }
}

void OfficePlan::addLinetypes(Chance chance) {
  const double scale = chance.pick({0.5, 2.0, 12.7});
  if (chance.happens(0.5) && has("ltscale")) (void)drawing.database.setLtscale(scale);
  const double length = chance.between(0.3, 1.5) * m_unitsPerMetre;
  linetypes = {drawing.database.continuousLinetypeId(), addLinetype(drawing, L"DASHED", {12.7, -6.35}),
               addLinetype(drawing, L"CENTER", {31.75, -6.35, 6.35, -6.35})};
  // Takes the place of the dashed one, so the list keeps three entries and later picks land on the
  // same index. A length of 900 gives a dash of 900, a gap of 300, a dot and another gap of 300.
  if (has("own dashes")) linetypes[1] = addLinetype(drawing, L"Fence", {length, -length / 3, 0, -length / 3});
}

void OfficePlan::addLayers(Chance chance) {
  layers.push_back(drawing.database.layerZeroId());
  Drawing::write<KyDbLayerTableRecord>(layers[0])->setLineWeight(30);
  for (const wchar_t* name : {L"Walls", L"Doors", L"Furniture", L"Notes", L"Grid", L"Old"}) {
    const auto layer = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, name);
    const KyCmColor color = KyCmColor::fromIndex(static_cast<std::uint16_t>(1 + chance.below(250)));
    const std::int16_t weight = chance.pick(kWeights);
    const KyDbObjectId linetype = chance.pick(linetypes);
    // Without looks of its own a layer gets the same weight as layer 0 above.
    layer->setLineWeight(has("layer looks") ? weight : 30);
    if (has("layer looks")) {
      layer->setColor(color);
      if (has("own linetypes")) (void)layer->setLinetype(linetype);
    }
    // The draw stands left of the switch, here and below, so that it is used up either way and the
    // next layers stay the same.
    layer->setIsOff(chance.happens(0.1) && has("layers off"));
    (void)layer->setIsFrozen(chance.happens(0.1) && has("layers frozen"));
    layers.push_back(layer->objectId());
  }
}

void Spot::furnish() {
  const Thing& thing = kThings[chance.below(std::size(kThings))];
  // The thing is picked before its switch is asked, so one that is off leaves the spot empty
  // instead of making room for another.
  if (plan.has(thing.name)) thing.add(*this);
}

void Spot::dress(KyDbEntity& entity) {
  const bool isPart = depth > 0;
  // All values are drawn up front, used or not, so that a switch changes only what it governs.
  const KyDbObjectId layer = chance.pick(plan.layers), linetype = chance.pick(plan.linetypes);
  const auto color = static_cast<std::uint16_t>(1 + chance.below(250));
  const std::int16_t weight = chance.pick(kWeights);
  const double scale = chance.between(0.3, 3);
  (void)entity.setLayer(may("parts on layer 0", isPart ? 0.4 : 0.0) ? plan.drawing.database.layerZeroId() : layer);
  if (may("own colours", 0.4)) (void)entity.setColorIndex(color);
  // Comes after the indexed colour and replaces it when both happen.
  if (may("true colours", 0.1)) (void)entity.setColor(KyCmColor::fromRgb(color & 0xFF, 77, 201));
  if (may("own weights", 0.4)) (void)entity.setLineWeight(weight);
  if (may("own linetypes", 0.4)) (void)entity.setLinetype(linetype);
  const bool takesScale = !KyDbHatch::cast(&entity) || plan.has("linetype scales of patterns");
  if (may("linetype scales", 0.3) && takesScale) (void)entity.setLinetypeScale(scale);
  // A share of 0 uses up a number but never happens, so this spares model space. It has to come
  // last, to overwrite the colour, weight and linetype set above.
  if (may("parts by block", isPart ? 0.3 : 0.0)) {
    (void)entity.setColorIndex(0);
    (void)entity.setLineWeight(lineweight::kByBlock);
    (void)entity.setLinetype(plan.drawing.database.byBlockLinetypeId());
  }
}
