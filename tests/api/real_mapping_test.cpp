// Mapping setups worked out for one file: what a conversion would make of each of its levels and line styles.
#include "api/dgnio.h"
#include "data/v8_design.h"
#include "platform/dgn/tables/levels.h"
#include "platform/host/entities/db_entity.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/mapping_setups.h"
#include "tests/support/table_records.h"
#include "tests/support/v7_import.h"

namespace {

// Shares the steps of the tests. layers() returns the level names and leaves the line style names
// in lineTypes as a side effect, so a test can read lineTypes only after it has called layers().
class RealMapping : public V7Import {
 protected:
  // The real setup for a design, made from one with these layer items.
  template <class Design>
  std::map<KyString, KyString> layers(const Design& design, const MappedNames& wanted) {
    const DgnOwned<IDgnMappingSetup> base = makeMappingSetup(wanted);
    design.save(path(L"a.dgn"));
    const DgnFileHandle file = DGNLoadFile(path(L"a.dgn"), KyString(), 0x80000000, 1);
    // The setup is made while the file is open but read after DGNCloseFile, so it has to hold its
    // names without the file.
    const DgnOwned<IDgnMappingSetup> setup(DGNCreateRealImportMappingSetup(base.get(), file));
    EXPECT_EQ(DGNCloseFile(file), Status::Ok);
    EXPECT_EQ(DGNCreateRealImportMappingSetup(base.get(), file), nullptr) << "the file is closed";
    std::map<KyString, KyString> found;
    // The empty map makes the caller's comparison fail, where going on would read through a null
    // pointer.
    if (!setup) return found;
    for (std::uint32_t i = 0; i < setup->getLayerCount(); ++i) {
      found[setup->getLayerItem(i)->getDgnName()] = setup->getLayerItem(i)->getDwgName();
    }
    for (std::uint32_t i = 0; i < setup->getLineTypeCount(); ++i) {
      lineTypes[setup->getLineTypeItem(i)->getDgnName()] = setup->getLineTypeItem(i)->getDwgName();
    }
    return found;
  }

  // ASSERT_EQ returns from the function it stands in, so this one must be void, and a failure here
  // doesn't end the calling test.
  static void addLine(Drawing& to, KyDbObjectId linetype) {
    const KyDbObjectId line = to.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{50, 0, 0}));
    ASSERT_EQ(Drawing::write<KyDbLine>(line)->setLinetype(linetype), Status::Ok);
  }
  // Each dash is multiplied by the linetype scale of its entity, so two drawings compare equal
  // when their lines look alike: a dash of 0.5 at scale 2 and one of 1 at scale 1 both give 1.
  static std::vector<std::vector<double>> dashesIn(const Drawing& in) {  // of each entity
    std::vector<std::vector<double>> dashes;
    for (const KyDbEntity* entity : entitiesOf(in.database.modelSpaceId())) {
      dashes.push_back(dashesOf(entity->linetype()));
      for (double& dash : dashes.back()) dash *= entity->linetypeScale();
    }
    return dashes;
  }

  std::map<KyString, KyString> lineTypes;
};

}  // namespace

TEST_F(RealMapping, NamesWhatEachLevelAndLineStyleOfAV7FileBecomes) {
  V7Design design;
  for (int level : {5, 6, 7, 8}) {
    // Only level 6 gets style 3, so the file uses just the styles 0 and 3. The names asked for
    // below differ in case only for levels 5 and 6, and "<" becomes a space, so both end on "A B".
    // Level 7 takes the name 8, which leaves 8_1 for level 8.
    design.add(v7words::line({.level = level, .style = level == 6 ? 3 : 0}, {0, 0, 0}, {1, 0, 0}));
  }
  using Names = std::map<KyString, KyString>;
  // Levels mapped to one layer share it. One that has its name from the start is numbered.
  EXPECT_EQ(layers(design, {{L"7", L"8"}, {L"6", L"a<b"}, {L"5", L"A<B"}}),
            (Names{{L"5", L"A B"}, {L"6", L"A B"}, {L"7", L"8"}, {L"8", L"8_1"}}));
  // Filled by the call of layers() above. Styles that no line uses are missing here, unlike in a
  // V8 file.
  EXPECT_EQ(lineTypes, (Names{{L"0", L"CONTINUOUS"}, {L"3", L"DGN3"}}));
}

// No element is added: a V8 file lists its levels itself, so they are named without being used.
TEST_F(RealMapping, NamesEveryLevelOfAV8FileAndAllStandardLineStyles) {
  V8Design design;
  design.addLevel(1, L"Doors");
  design.addLevel(2, L"Gates");
  design.addLevel(3, L"a:b");
  using Names = std::map<KyString, KyString>;
  // The wanted name GATES finds the level Gates whatever its case. Gates then holds the layer name
  // Doors, and the level that was called Doors has to move on to Doors_1.
  EXPECT_EQ(layers(design, {{L"GATES", L"Doors"}}),
            (Names{{L"0", L"0"}, {L"Doors", L"Doors_1"}, {L"Gates", L"Doors"}, {L"a:b", L"a b"}}));
  // The size is checked first because operator[] on the next line would add a missing "7" and
  // change it.
  EXPECT_EQ(lineTypes.size(), 8u);
  EXPECT_EQ(lineTypes[L"7"], L"DGN7");
}

TEST_F(RealMapping, NamesTheLevelOfEachLayerInBothVersions) {
  addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Walls");
  addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, L"Doors");
  // The pair reads from design to drawing even for an export: the layer Doors is to become level
  // 40.
  const DgnOwned<IDgnMappingSetup> base = makeMappingSetup({{L"40", L"Doors"}});
  EXPECT_EQ(DGNCreateRealExportMappingSetup(base.get(), &drawing.database, 0), nullptr) << "a setup for imports";
  // The base setup has to be of the export kind before a real export setup can be made from it;
  // the same call gave nullptr just above.
  base->setKind(MappingKind::Export);
  // The last argument chooses the version, and only 0 and 1 are used for one below; 2 is refused
  // although the base is now of the right kind.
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

TEST_F(RealMapping, NamesTheLevelsThatAnExportMakes) {
  // The layer Old walls asks for the level name Walls, which another layer already has, so it ends
  // as Walls1. In the same way "A=B" turns into "A B", finds it taken and becomes "A B1", although
  // it was added first.
  const MappedNames wanted{{L"Walls", L"Old walls"}};
  for (const wchar_t* name : {L"A=B", L"A B", L"Old walls", L"Walls"}) {
    const auto layer = addRecord<KyDbLayerTableRecord>(drawing, SymbolTable::Layer, name);
    // The description carries the layer's own name into the design, which lets the test tell below
    // which layer a renamed level came from.
    layer->setDescription(name);
    layer->setIsOff(name == KyString(L"Old walls"));
  }
  // Makes a new setup for each call, since one is handed over for the export and another serves as
  // the base of the real setup.
  const auto makeSetup = [&] {
    DgnOwned<IDgnMappingSetup> setup = makeMappingSetup(wanted);
    setup->setKind(MappingKind::Export);
    return setup;
  };
  useMappingSetup(makeSetup());
  MsDgnExportOptions options;
  options.mappingSetupName = L"Office";
  ASSERT_EQ(DGNExport(target().c_str(), options, &drawing.database, nullptr, 1), Status::Ok);
  const V8Design written = V8Design::open(target());
  std::map<KyString, KyString> made, listed;
  for (const LevelDefinition* level : written.file().GetLevelCacheR().GetLevels())
    made[level->GetDescription()] = level->name;
  EXPECT_EQ(made,
            (std::map<KyString, KyString>{
                {L"", L"0"}, {L"A=B", L"A B1"}, {L"A B", L"A B"}, {L"Old walls", L"Walls1"}, {L"Walls", L"Walls"}}));

  const DgnOwned<IDgnMappingSetup> setup(DGNCreateRealExportMappingSetup(makeSetup().get(), &drawing.database, 1));
  ASSERT_TRUE(setup);
  for (std::uint32_t i = 0; i < setup->getLayerCount(); ++i) {
    const KyString& layer = setup->getLayerItem(i)->getDwgName();
    // Level 0 has no description in the written file and so sits under the empty key in made.
    // Layer 0 gets the same key here to make the two maps comparable.
    listed[layer == L"0" ? KyString() : layer] = setup->getLayerItem(i)->getDgnName();
  }
  // The names listed in advance must be those that the export really wrote.
  EXPECT_EQ(listed, made);
}

// What is said of each linetype of the drawing and of each line style of the design is what happens anyway.
TEST_F(RealMapping, OfTheFileThatIsConvertedLeavesAllDashes) {
  const WithLineStyleTranslator translator;
  addLine(drawing, addLinetype(drawing, L"Fence", {0.5, -0.25}));
  addLine(drawing, addLinetype(drawing, L"DGN4", {2, -1, 0, -1}));
  for (const bool isV8 : {false, true}) {
    std::vector<std::vector<double>> dashes[2];
    // The first round, without setups, gives the dashes to compare with; the second repeats it
    // with real setups. The bool is also the index into dashes.
    for (const bool hasSetups : {false, true}) {
      MsDgnExportOptions exportOptions;
      if (hasSetups) {
        const DgnOwned<IDgnMappingSetup> base = makeMappingSetup({});
        base->setKind(MappingKind::Export);
        useMappingSetup(
            DgnOwned<IDgnMappingSetup>(DGNCreateRealExportMappingSetup(base.get(), &drawing.database, isV8)));
        exportOptions.mappingSetupName = L"Office";
      }
      ASSERT_EQ(DGNExport(target().c_str(), exportOptions, &drawing.database, nullptr, isV8), Status::Ok);
      MsDgnImportOptions importOptions;
      if (hasSetups) {
        // The import setup is worked out from the design that was just exported, so it can't be
        // made before this point, and it needs the file open.
        const DgnFileHandle file = DGNLoadFile(target(), KyString(), dgnaccess::kRead, 1);
        useMappingSetup(DgnOwned<IDgnMappingSetup>(DGNCreateRealImportMappingSetup(makeMappingSetup({}).get(), file)));
        importOptions.mappingSetupName = L"Office";
        ASSERT_EQ(DGNCloseFile(file), Status::Ok);
      }
      Drawing into;
      ASSERT_EQ(importFile(target(), into, importOptions), Status::Ok);
      dashes[hasSetups] = dashesIn(into);
    }
    EXPECT_EQ(dashes[1], dashes[0]) << isV8;
    // Keeps the comparison above from passing on two empty results: the second line has the
    // linetype DGN4 with its four dashes.
    EXPECT_EQ(dashes[0].at(1).size(), 4u) << isV8;
  }
}

TEST_F(RealMapping, ALineStyleNamedForItselfIsTheUsersOwnWhereTheDesignHasNoDashes) {
  const WithLineStyleTranslator translator;
  addLine(drawing, addLinetype(drawing, L"Fence", {0.5, -0.25}));
  useMappingSetup({}, {{L"Fence", L"Fence"}});
  MsDgnImportOptions options;
  options.mappingSetupName = L"Office";
  for (const bool isV8 : {false, true}) {
    ASSERT_EQ(DGNExport(target().c_str(), {}, &drawing.database, nullptr, isV8), Status::Ok);
    Drawing into;
    // The receiving drawing has its own Fence before the import. The V8 design brings the dashes
    // along, so 0.5 is expected; the V7 design has none for that name, so the 7 of the existing
    // linetype stays.
    addLinetype(into, L"Fence", {7, -7});
    ASSERT_EQ(importFile(target(), into, options), Status::Ok);
    EXPECT_EQ(dashesIn(into).at(0).at(0), isV8 ? 0.5 : 7);
  }
}
