// A plan lives for a year: its layers come, get other names, hide and go, and each month it is exported over its last
// design. Others attach that and hide levels, which they know by number: none may ever become another layer's.
#include <map>

#include "data/v8_design.h"
#include "platform/dgn/tables/levels.h"
#include "platform/host/database/db_tables.h"
#include "tests/support/chance/chance.h"
#include "tests/support/conversion_fixture.h"
#include "tests/support/table_records.h"
#include "v7/file/database.h"

namespace {

// Runs for each pair of file version and seed. The list of names is kept in step with the layers
// of the plan, and layers are looked up by name, because the drawing and its object ids may be
// replaced by an import.
class LivingPlan : public ConversionFixture, public testing::WithParamInterface<std::tuple<bool, std::uint64_t>> {
 protected:
  void addLayer(const KyString& name) {
    const KyDbObjectId layer = addRecord<KyDbLayerTableRecord>(*plan, SymbolTable::Layer, name)->objectId();
    const KyDbObjectId line = plan->add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 2, 0}));
    ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLayer(layer), Status::Ok);
    layers.push_back(name);
  }
  KyDbOpened<KyDbLayerTableRecord> layer(const KyString& name) {
    return Drawing::write<KyDbLayerTableRecord>(
        recordOf<KyDbLayerTableRecord>(*plan, SymbolTable::Layer, name)->objectId());
  }
  void purge(std::size_t index) {
    const KyDbObjectId gone = layer(layers[index])->objectId();
    for (const KyDbEntity* entity : entitiesOf(plan->database.modelSpaceId())) {
      // What lies on the layer is erased before the layer itself. It is searched for anew, as ids
      // noted earlier would not survive an import.
      if (entity->layer() != gone) continue;
      ASSERT_EQ(Drawing::write<KyDbEntity>(entity->objectId())->erase(), Status::Ok);
    }
    ASSERT_EQ(Drawing::write<KyDbLayerTableRecord>(gone)->erase(), Status::Ok);
    layers.erase(layers.begin() + static_cast<std::ptrdiff_t>(index));
  }
  void work(Chance& chance) {
    // Needs at least one layer. The purge below stops at three, so that holds. Half of the purges
    // take the newest layer, whose number is the likeliest to be given out again.
    const auto any = [&] { return static_cast<std::size_t>(chance.below(static_cast<int>(layers.size()))); };
    while (layers.size() > 3 && chance.happens(0.5)) purge(chance.happens(0.5) ? layers.size() - 1 : any());
    while (chance.happens(0.7)) addLayer(L"Layer " + std::to_wstring(++m_names));
    if (chance.happens(0.5)) {
      KyString& name = layers[any()];
      const KyString other = L"Renamed " + std::to_wstring(++m_names);
      // A changed name counts as another layer: the test below ties each number to one name for
      // good, so the renamed layer has to get a new number.
      ASSERT_EQ(layer(name)->setName(other), Status::Ok);
      name = other;
    }
    const auto record = layer(layers[any()]);
    record->setIsOff(!record->isOff());
  }
  // By their numbers, those of layers that the drawing has.
  std::map<std::uint32_t, KyString> levels(bool isV8) const {
    std::map<std::uint32_t, KyString> found;
    const auto add = [&](std::uint32_t number, const KyString& name) {
      // Levels whose names the plan does not list, such as those of purged layers, are left out.
      if (std::ranges::count(layers, name)) found[number] = name;
    };
    if (isV8) {
      const V8Design design = V8Design::open(target());
      for (const LevelDefinition* level : design.file().GetLevelCacheR().GetLevels()) add(level->id, level->name);
    } else {
      MsV7Database design;
      EXPECT_EQ(design.readFile(target()), Status::Ok);
      for (std::uint32_t number = 1; number <= 63; ++number)
        if (const auto* entry = design.findLevelEntry(number)) add(number, entry->name);
    }
    return found;
  }

  std::unique_ptr<Drawing> plan = std::make_unique<Drawing>();
  std::vector<KyString> layers;

 private:
  // Counts on through every change of drawing, so no made-up name ever returns and a name stands
  // for one layer only.
  int m_names = 0;
};

}  // namespace

TEST_P(LivingPlan, GivesNoLevelToAnotherLayer) {
  const auto [isV8, seed] = GetParam();
  Chance chance(seed);
  std::map<std::uint32_t, KyString> known;
  for (const wchar_t* name : {L"Walls", L"Doors", L"Furniture", L"Notes"}) addLayer(name);
  for (int month = 1; month <= 12; ++month) {
    // Writes over the same file each month, so the export can find the numbers it gave before.
    ASSERT_EQ(DGNExport(target().c_str(), {}, &plan->database, nullptr, isV8), Status::Ok);
    const std::map<std::uint32_t, KyString> now = levels(isV8);
    // Layers that are switched off must have their level too.
    EXPECT_EQ(now.size(), layers.size());
    // The first name seen under a number stays in known even after its layer is purged. If 5 was
    // "Doors" once, "Layer 1" on 5 fails in any later month.
    for (const auto& [number, name] : now)
      EXPECT_EQ(known.try_emplace(number, name).first->second, name) << "level " << number << " in month " << month;
    if (chance.happens(0.3)) {  // somebody goes on with the design
      plan = std::make_unique<Drawing>();
      ASSERT_EQ(importFile(target(), *plan), Status::Ok);
    }
    work(chance);
  }
}

// The range leaves out its end, so the seeds are 1, 2 and 3, and with both versions there are six
// runs.
INSTANTIATE_TEST_SUITE_P(Versions, LivingPlan, testing::Combine(testing::Bool(), testing::Range<std::uint64_t>(1, 4)));
