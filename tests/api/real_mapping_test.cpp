// Mapping setups worked out for one file: what a conversion would make of each of its levels and line styles.
#include "api/dgnio.h"
#include "api/settings/trans_setup.h"
#include "data/v8_design.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_import.h"

namespace {

class RealMapping : public V7Import {
 protected:
  // The real setup for a design, made from one with these layer items.
  template <class Design>
  std::map<KyString, KyString> layers(const Design& design, const std::map<KyString, KyString>& wanted) {
    TransSetup settings;
    DgnOwned<IDgnMappingSetup> base = settings.createMappingSetup();
    for (const auto& [level, layer] : wanted) {
      DgnOwned<IDgnMappingItemLayer> item = settings.createMappingItemLayer();
      item->setDgnName(level);
      item->setDwgName(layer);
      base->addLayerItem(std::move(item));
    }
    design.save(path(L"a.dgn"));
    const DgnFileHandle file = DGNLoadFile(path(L"a.dgn"), KyString(), 0x80000000, 1);
    const DgnOwned<IDgnMappingSetup> setup(DGNCreateRealImportMappingSetup(base.get(), file));
    EXPECT_EQ(DGNCloseFile(file), Status::Ok);
    EXPECT_EQ(DGNCreateRealImportMappingSetup(base.get(), file), nullptr) << "the file is closed";
    std::map<KyString, KyString> found;
    if (!setup) return found;
    for (std::uint32_t i = 0; i < setup->getLayerCount(); ++i) {
      found[setup->getLayerItem(i)->getDgnName()] = setup->getLayerItem(i)->getDwgName();
    }
    for (std::uint32_t i = 0; i < setup->getLineTypeCount(); ++i) {
      lineTypes[setup->getLineTypeItem(i)->getDgnName()] = setup->getLineTypeItem(i)->getDwgName();
    }
    return found;
  }

  std::map<KyString, KyString> lineTypes;
};

}  // namespace

TEST_F(RealMapping, NamesWhatEachLevelAndLineStyleOfAV7FileBecomes) {
  V7Design design;
  for (int level : {5, 6, 7, 8}) {
    design.add(v7words::line({.level = level, .style = level == 6 ? 3 : 0}, {0, 0, 0}, {1, 0, 0}));
  }
  using Names = std::map<KyString, KyString>;
  // Levels mapped to one layer share it. One that has its name from the start is numbered.
  EXPECT_EQ(layers(design, {{L"7", L"8"}, {L"6", L"a<b"}, {L"5", L"A<B"}}),
            (Names{{L"5", L"A B"}, {L"6", L"A B"}, {L"7", L"8"}, {L"8", L"8_1"}}));
  EXPECT_EQ(lineTypes, (Names{{L"0", L"CONTINUOUS"}, {L"3", L"DGN3"}}));
}

TEST_F(RealMapping, NamesEveryLevelOfAV8FileAndAllStandardLineStyles) {
  V8Design design;
  design.addLevel(1, L"Doors");
  design.addLevel(2, L"Gates");
  design.addLevel(3, L"a:b");
  using Names = std::map<KyString, KyString>;
  EXPECT_EQ(layers(design, {{L"GATES", L"Doors"}}),
            (Names{{L"0", L"0"}, {L"Doors", L"Doors_1"}, {L"Gates", L"Doors"}, {L"a:b", L"a b"}}));
  EXPECT_EQ(lineTypes.size(), 8u);
  EXPECT_EQ(lineTypes[L"7"], L"DGN7");
}

TEST_F(RealMapping, NamesTheLevelOfEachLayerInBothVersions) {
  addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Walls");
  addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Doors");
  const TransSetup settings;
  const DgnOwned<IDgnMappingSetup> base = settings.createMappingSetup();
  DgnOwned<IDgnMappingItemLayer> item = settings.createMappingItemLayer();
  item->setDgnName(L"40");
  item->setDwgName(L"Doors");
  base->addLayerItem(std::move(item));
  EXPECT_EQ(DGNCreateRealExportMappingSetup(base.get(), &drawing.database, 0), nullptr) << "a setup for imports";
  base->setKind(MappingKind::Export);
  EXPECT_EQ(DGNCreateRealExportMappingSetup(base.get(), &drawing.database, 2), nullptr);
  for (const bool forV8 : {false, true}) {
    const DgnOwned<IDgnMappingSetup> setup(DGNCreateRealExportMappingSetup(base.get(), &drawing.database, forV8));
    ASSERT_TRUE(setup);
    std::map<KyString, KyString> levels;
    for (std::uint32_t i = 0; i < setup->getLayerCount(); ++i) {
      levels[setup->getLayerItem(i)->getDwgName()] = setup->getLayerItem(i)->getDgnName();
    }
    EXPECT_EQ(levels[L"Doors"], L"40") << forV8;
    EXPECT_EQ(levels[L"Walls"], L"Walls") << forV8;
  }
}
