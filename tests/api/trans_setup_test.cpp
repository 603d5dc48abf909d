/*
 * Checks that the conversion settings survive being saved to an INI file and loaded again, and
 * that the mapping setup is found by the name in the options. Most tests fill a TransSetup or
 * write a file by hand, load it and compare the fields. A mapping setup takes part only after it
 * was added to the settings, and it is used for a direction only when the options of that
 * direction name it.
 */
#include "api/settings/trans_setup.h"

#include <gtest/gtest.h>

#include "api/settings/ini_file.h"
#include "tests/support/test_folder.h"

namespace {

// The new setup isn't yet part of the settings; a test has to add it through getMappingSetups().
DgnOwned<IDgnMappingSetup> namedSetup(const TransSetup& settings, const wchar_t* name) {
  DgnOwned<IDgnMappingSetup> setup = settings.createMappingSetup();
  setup->setName(name);
  return setup;
}

TEST(TransSetup, SavesItsDefaultsInTheOrderOfTheKeys) {
  TestFolder folder;
  TransSetup setup;
  ASSERT_TRUE(setup.save(folder.path(L"s.ini")));
  IniFile file;
  ASSERT_TRUE(file.read(folder.path(L"s.ini")));
  // The sections are compared as a whole, so an extra key or section fails as well. The standard
  // mapping setup leaves no section of its own in the file.
  std::map<KyString, IniFile::Section> expected{{L"EXPORTSECTION",
                                                 {{L"ExistingXRefOperation", L"2"},
                                                  {L"ExportDgnUnderlay", L"1"},
                                                  {L"IsMasterUnits", L"1"},
                                                  {L"MappingSetupName", L""},
                                                  {L"SeedFileName", L""},
                                                  {L"TranslationOption", L"2"}}},
                                                {L"IMPORTSECTION",
                                                 {{L"ExistingXRefOperation", L"2"},
                                                  {L"ExplodeTextNode", L"0"},
                                                  {L"IsMasterUnits", L"1"},
                                                  {L"MappingSetupName", L""},
                                                  {L"TranslationOption", L"2"}}}};
  EXPECT_EQ(file.sections(), expected);
}

TEST(TransSetup, KeepsEverySavedField) {
  TestFolder folder;
  TransSetup setup;
  MsDgnImportOptions import;
  import.translationOption = 4294967295u;
  import.conversionMode = 1;
  import.explodeTextNode = 1;
  import.mappingSetupName = L"Roads";
  // The conversion mode comes back as the existing XRef operation, 1 here and 0 for the export.
  // The translation option is the largest 32-bit value, which a signed number would not hold.
  setup.setImportOptions(import);
  MsDgnExportOptions exported;
  exported.translationOption = 1;
  exported.conversionMode = 0;
  exported.mappingSetupName = L"Other";
  // This byte isn't saved, so it is 0 after loading.
  exported.optionByte = 9;
  setup.setExportOptions(exported);
  setup.setMasterUnits(TransDirection::Import, false);
  setup.setSeedFileName(L"C:\\seed.dgn");
  setup.setExportDgnUnderlay(false);
  auto roads = namedSetup(setup, L"Roads");
  ASSERT_TRUE(setup.getMappingSetups().add(roads));
  ASSERT_TRUE(setup.save(folder.path(L"s.ini")));

  TransSetup loaded;
  // These two have no key in the file. They are set before loading to show that load() leaves them
  // alone.
  loaded.setKeepHostLinearUnits(true);
  loaded.setExportSeedPath(L"kept");
  ASSERT_TRUE(loaded.load(folder.path(L"s.ini")));
  EXPECT_EQ(loaded.getImportOptions().translationOption, 4294967295u);
  EXPECT_EQ(loaded.getExistingXRefOperation(TransDirection::Import), 1u);
  EXPECT_TRUE(loaded.getExplodeTextNode());
  EXPECT_FALSE(loaded.isMasterUnits(TransDirection::Import));
  EXPECT_TRUE(loaded.isMasterUnits(TransDirection::Export));
  EXPECT_EQ(loaded.getExportOptions().translationOption, 1u);
  EXPECT_EQ(loaded.getExistingXRefOperation(TransDirection::Export), 0u);
  EXPECT_EQ(loaded.getExportOptions().optionByte, 0);
  EXPECT_EQ(loaded.getSeedFileName(), L"C:\\seed.dgn");
  EXPECT_FALSE(loaded.getExportDgnUnderlay());
  EXPECT_TRUE(loaded.keepsHostLinearUnits());
  EXPECT_EQ(loaded.getExportSeedPath(), L"kept");

  EXPECT_EQ(loaded.getImportMappingSetup()->getName(), L"Roads");
  EXPECT_EQ(loaded.getExportMappingSetup()->getKind(), MappingKind::Standard) << "no setup has that name";
  // Selecting by id replaces the name that matched nothing. An id that no setup has, as below,
  // leaves the selection as it was.
  loaded.setExportMappingSetupById(loaded.getImportMappingSetupId());
  EXPECT_EQ(loaded.getExportMappingSetup()->getName(), L"Roads");
  loaded.setExportMappingSetupById(12345);
  EXPECT_EQ(loaded.getExportMappingSetup()->getName(), L"Roads");
}

TEST(TransSetup, ReadsWhatOtherVersionsWrote) {
  TestFolder folder;
  TransSetup setup;
  // The sections INSECTION and OUTSECTION are read too, but a key in EXPORTSECTION goes before the
  // same key in OUTSECTION: its empty TranslationOption gives 0, not 5. The seed file name occurs
  // only in OUTSECTION and is taken from there.
  KyString path = folder.write("s.ini",
                               "[INSECTION]\r\nTranslationOption=1\r\nIsMasterUnits=no\r\nExistingXRefOperation=1\r\n"
                               "MappingSetupName=x\r\n[OUTSECTION]\r\nTranslationOption=5\r\nSeedFileName=s\r\n"
                               "[EXPORTSECTION]\r\nTranslationOption=\r\nExistingXRefOperation=3\r\nUnknown=1\r\n"
                               "[MappingSetup7]\r\nName=M\r\nLWCount=2147483647\r\nDGNLWeight3=1\r\n");
  ASSERT_TRUE(setup.load(path));
  EXPECT_EQ(setup.getImportOptions().translationOption, 1u);
  EXPECT_FALSE(setup.isMasterUnits(TransDirection::Import));
  // The 1 in INSECTION isn't taken over, so the default 2 stays; the mapping setup name is passed
  // over in the same way.
  EXPECT_EQ(setup.getExistingXRefOperation(TransDirection::Import), 2u);
  EXPECT_EQ(setup.getImportOptions().mappingSetupName, L"");
  EXPECT_EQ(setup.getExportOptions().translationOption, 0u) << "an empty value is a value";
  EXPECT_EQ(setup.getSeedFileName(), L"s");
  // The file says 3, which is no valid operation and is read as 0.
  EXPECT_EQ(setup.getExistingXRefOperation(TransDirection::Export), 0u);
  ASSERT_EQ(setup.getMappingSetups().getCount(), 2u);
  // The setup at 0 is the standard one. The file claims 2147483647 line weights but gives one, and
  // only that one may be made.
  EXPECT_EQ(setup.getMappingSetups().getAt(1)->getLineWeightCount(), 1u);

  EXPECT_FALSE(setup.load(L""));
  EXPECT_FALSE(setup.load(folder.path(L"missing.ini")));
  // A load that fails must not touch the settings, so the seed file name is still there.
  EXPECT_EQ(setup.getSeedFileName(), L"s");
  // An empty file is a valid one: it loads, sets the options back to their defaults and leaves
  // only the standard setup.
  EXPECT_TRUE(setup.load(folder.write("empty.ini", "")));
  EXPECT_EQ(setup.getImportOptions().translationOption, 2u);
  EXPECT_EQ(setup.getMappingSetups().getCount(), 1u);
}

TEST(TransSetup, FindsTheLevelNameOfALayer) {
  TransSetup settings;
  auto setup = namedSetup(settings, L"M");
  setup->setKind(MappingKind::Export);
  // Both items are for the same layer, so the lookup below also shows that the earlier one wins.
  for (const wchar_t* level : {L"first", L"second"}) {
    DgnOwned<IDgnMappingItemLayer> item = settings.createMappingItemLayer();
    item->setDwgName(L"Walls");
    item->setDgnName(level);
    setup->addLayerItem(std::move(item));
  }
  ASSERT_TRUE(settings.getMappingSetups().add(setup));
  EXPECT_EQ(settings.findExportLevelName(L"WALLS"), L"") << "the setup is not selected";
  MsDgnExportOptions options;
  // Setup names are matched without case, as layer names are: "m" selects the setup M.
  options.mappingSetupName = L"m";
  settings.setExportOptions(options);
  EXPECT_EQ(settings.findExportLevelName(L"WALLS"), L"first");
  // A layer without an item gives an empty name, just as when no setup is selected.
  EXPECT_EQ(settings.findExportLevelName(L"Doors"), L"");
}

}  // namespace
