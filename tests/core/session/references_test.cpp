// What a conversion knows about other files: where they are, which levels and units they have, what is bound.
#include "core/session/reference_files.h"

#include <gtest/gtest.h>

#include <list>

#include "core/session/session.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/module_fixture.h"
#include "tests/support/notes.h"

namespace {

// Gives the tests a temporary folder with real files, a session, and a list of design files that
// can be opened by name. The folder is deleted in the destructor body, while the session and the
// designs still exist.
struct ReferencesTest : ModuleFixture {
  ~ReferencesTest() override { deleteFolder(folder); }
  KyString makeFile(const KyString& name) const {
    KyString path = folder + name;
    EXPECT_TRUE(createEmptyFile(path));
    return path;
  }
  FakeDesignFile& openDesign(const KyString& name) {
    // A std::list does not move its elements, so the pointer stored in openFiles and the returned
    // reference stay valid when further designs are added.
    FakeDesignFile& design = designs.emplace_back(makeFile(name));
    openFiles.files.push_back(&design);
    return design;
  }
  KyString folder = temporarySubfolder(L"references");
  std::list<FakeDesignFile> designs;  // the session looks at them until its end
  FakeOpenFiles openFiles;
  MsTransSession session;
  // A reference into session, so it has to be declared after it.
  MsTransNameMaps& maps = session.nameMaps();
};

TEST_F(ReferencesTest, AReferencedFileIsFoundBesideItsMaster) {
  KyString master = makeFile(L"site.dgn"), plan = makeFile(L"plan.dgn"), section = makeFile(L"section.v7");
  // A bare "plan" gets its extension added, a prefix up to the colon is dropped, and a path into
  // another folder falls back to the master's folder. A usable secondName finds the file even if
  // name does not. A missing file, an empty name or a prefix with nothing behind it gives an empty
  // path.
  struct {
    KyString secondName, name, found;
  } cases[] = {{L"", L"plan.dgn", plan},
               {L"", L"plan", plan},
               {L"", L"X:plan", plan},
               {L"", L"MS_RFDIR:plan", plan},
               {L"", L"MS_RFDIR:section.v7", section},
               {L"", L"D:\\elsewhere\\plan.dgn", plan},
               {L"", plan, plan},
               {L"plan.dgn", L"renamed.dgn", plan},
               {L"", L"missing.dgn", L""},
               {L"", L"", L""},
               {L"", L"MS_RFDIR:", L""}};
  for (const auto& c : cases)
    EXPECT_EQ(resolveReferenceFilePath(c.secondName, c.name, master, HostSearch::Yes).toLower(), c.found.toLower())
        << c.name.toUtf8();
  // The same fallback holds here: the foreign folder is ignored and the file beside the master is
  // found.
  EXPECT_EQ(findReferenceFile(master, L"D:\\other\\plan.dgn", L"").toLower(), plan.toLower());
}

TEST_F(ReferencesTest, ExportedFilesAreFoundAgainInAnyCaseAndTheFirstRecordStays) {
  maps.recordExportedReferenceFile(L"C:\\out\\A.dwg", L"C:\\in\\A.dgn");
  // Its design path differs from the first one only in case, so it counts as a duplicate. The
  // whole record is dropped, which is why B.dwg has no name below either.
  maps.recordExportedReferenceFile(L"C:\\out\\B.dwg", L"C:\\IN\\a.DGN");
  EXPECT_EQ(maps.lookupExportedDrawingPath(L"c:\\in\\a.dgn"), L"C:\\out\\A.dwg");
  EXPECT_EQ(maps.lookupNameForReferenceFile(L"c:\\OUT\\a.dwg"), L"C:\\in\\A.dgn");
  EXPECT_EQ(maps.lookupNameForReferenceFile(L"C:\\out\\B.dwg"), L"");
  // An unknown name gives the identity matrix, so a caller can apply the result without asking
  // first.
  EXPECT_TRUE(maps.getPlacementMatrix(L"nobody").isIdentity());
  maps.setPlacementMatrix(L"C:\\out\\A.dwg", KyGeMatrix3d::scaling(0.1));
  EXPECT_DOUBLE_EQ(maps.getPlacementMatrix(L"c:\\OUT\\a.dwg").scale(), 0.1);
}

TEST_F(ReferencesTest, UnitsOfAnAttachedModelAreReadOnceFromItsFile) {
  FakeDesignFile &house = openDesign(L"house.dgn"), &site = openDesign(L"site.dgn");
  house.addModel(L"Ground");
  house.addModel(L"Roof").settings.threeD = true;
  house.addModel(L"Broken").hasSettings = false;
  // 1 and 2 name the same file in different case. The empty model name in 1 picks the first model,
  // Ground, and ROOF in 2 matches Roof. 3 asks for a model that house.dgn lacks, 4 for a file that
  // does not exist, and 5 has no file name at all.
  site.references = {{1, {L"", L"house.dgn", L""}},
                     {2, {L"", L"HOUSE.dgn", L"ROOF"}},
                     {3, {L"", L"house.dgn", L"Cellar"}},
                     {4, {L"", L"gone.dgn", L""}},
                     {5, {L"", L"", L"", true}}};
  site.addModel(L"Site");

  MsUnitsInfo units;
  EXPECT_TRUE(maps.findReferenceUnits(1, site, units));
  EXPECT_EQ(units.modelName, L"Ground");
  EXPECT_TRUE(maps.findReferenceUnits(2, site, units));
  EXPECT_TRUE(units.is3d);
  // 6 is not among the references of site; 3 and 4 are listed but lead nowhere.
  for (std::uint64_t unknown : {3, 4, 6}) EXPECT_FALSE(maps.findReferenceUnits(unknown, site, units)) << unknown;
  // References 1, 2 and 3 all lead to house.dgn, yet it was opened once: the later answers come
  // from what was remembered.
  EXPECT_EQ(openFiles.openCount, 1);
  // Without a file name the reference is answered from site itself, whose first model is Site.
  EXPECT_TRUE(maps.findReferenceUnits(5, site, units));
  EXPECT_EQ(units.modelName, L"Site");

  MsFileRecord* record = maps.getReferenceFileLevels(house.getFileName());
  MsTransNameMaps::fillUnitsRecords(house, *record);
  // Of the three models, Broken has no settings and therefore gets no units, which leaves two.
  EXPECT_EQ(record->units.size(), 2u);
}

TEST_F(ReferencesTest, AnImportRecordsTheLevelsThatGotALayer) {
  KyDbDatabase drawing;
  FakeDesignFile file(makeFile(L"plan.dgn"));
  file.addLevel(L"Walls", 10, 1010, 3);
  file.addLevel(L"Doors", 11, 1011);
  // "walls" matches the level Walls in spite of its case. Doors has no entry here, and "gone" has
  // no level, so neither may appear among the recorded names.
  file.importLevelNames = {{L"walls", L"A-WALL"}, {L"gone", L"A-GONE"}};
  MsTransContext context(&drawing, &file, TransDirection::Import, nullptr);
  // Takes no arguments and works on the current context, so the context above has to exist first.
  maps.recordCurrentFileSymbols();
  const MsFileRecord* record = maps.getReferenceFileLevels(file.getFileName());
  ASSERT_TRUE(record);
  EXPECT_EQ(record->levelNames, (std::unordered_map<std::uint32_t, KyString>{{10, L"A-WALL"}}));
  EXPECT_EQ(record->levelLineStyles.at(10), 3u);
  // The ids are kept under the level's own name, not under the layer name A-WALL.
  EXPECT_EQ(record->levelIds.at(L"Walls"), 1010u);
  EXPECT_EQ(record->colorTable->getColor(6), (MsRgb{255, 127, 0}));
  // The file being converted is already open, so recording it must not open it again.
  EXPECT_EQ(openFiles.openCount, 0);
}

TEST_F(ReferencesTest, AnExportRecordsNumbersUnderTheDrawingsName) {
  KyDbDatabase drawing;
  drawing.setFilename(makeFile(L"plan.dwg"));
  setDirectionFlag(TransDirection::Export);
  FakeDesignFile v8, v7(L"C:\\old.dgn", DgnFormat::V7);
  v8.addLevel(L"Walls", 10);
  // On export the pairs run from drawing name to design name. a-wall leads to WALLS, which matches
  // the level Walls with code 10, so 10 is recorded under a-wall. In the same way hidden leads to
  // Dashed and to 7.
  v8.exportLevelNames = {{L"a-wall", L"WALLS"}};
  v8.lineStyles = {{L"Dashed", 7}};
  v8.exportLineStyleNames = {{L"hidden", L"Dashed"}};
  {
    // The inner block ends this context before the one for v7 begins.
    MsTransContext context(&drawing, &v8, TransDirection::Export, nullptr);
    maps.recordCurrentFileSymbols();
  }
  // The key is the drawing's path in any case, and the numbers are still there after the context
  // has ended.
  const MsSymbolNumbers* numbers = maps.findDrawingSymbolNumbers(folder + L"PLAN.DWG");
  ASSERT_TRUE(numbers);
  EXPECT_EQ(numbers->levelCodes.at(L"a-wall"), 10u);
  EXPECT_EQ(numbers->lineStyles.at(L"hidden"), 7u);

  MsTransContext context(&drawing, &v7, TransDirection::Export, nullptr);
  maps.recordCurrentFileSymbols();
  // Recording the V7 file under the same drawing name empties the existing entry in place, which
  // is why the pointer obtained earlier shows the change.
  EXPECT_TRUE(numbers->levelCodes.empty());
}

TEST_F(ReferencesTest, NumbersOfAnExportedReferenceAreReadOnceAndFoundThroughItsBlockReference) {
  FakeDesignFile& design = openDesign(L"house.dgn");
  design.addLevel(L"Walls", 10);
  design.lineStyles = {{L"Dashed", 7}};
  const KyString house = folder + L"house.dwg";
  ASSERT_EQ(KyDbDatabase().saveAs(house), Status::Ok);
  // A design that cannot be found leaves no entry, not even an empty one, so a later attempt for
  // the same drawing still works.
  collectDrawingSymbolNumbers(folder + L"gone.dgn", house);
  EXPECT_EQ(findDrawingSymbolNumbers(house), nullptr);
  collectDrawingSymbolNumbers(design.getFileName(), house);
  // The second call finds the entry already there and does not open the design again.
  collectDrawingSymbolNumbers(design.getFileName(), house);
  EXPECT_EQ(openFiles.openCount, 1);
  // Merging adds to what was read: Walls from the file stays beside Doors.
  mergeDrawingSymbolNumbers(house, {{L"Doors", 11}});

  KyDbDatabase site;
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&site, house, L"house", block), Status::Ok);
  // The opened model space is a temporary that lives only for this statement.
  const KyDbObjectId reference = KyDbOpened<KyDbBlockTableRecord>(site.modelSpaceId(), OpenMode::Write)
                                     ->append(std::make_unique<KyDbBlockReference>(KyGePoint3d(), block))
                                     ->objectId();
  // The way leads from the block reference to its block, from there to the path house.dwg, and so
  // to the numbers.
  const MsSymbolNumbers* numbers = findSymbolNumbersForXref(reference);
  ASSERT_TRUE(numbers);
  EXPECT_EQ(numbers->levelCodes, (std::unordered_map<KyString, std::uint32_t>{{L"Walls", 10}, {L"Doors", 11}}));
  EXPECT_EQ(numbers->lineStyles.at(L"Dashed"), 7u);
  // This is the id of the block and not of a block reference, so there is nothing to follow.
  EXPECT_EQ(findSymbolNumbersForXref(block), nullptr);
}

TEST_F(ReferencesTest, FeetAreReadAsInchesWhereTheDrawingCountsInInches) {
  MsUnitsInfo info;
  // A foot is 12 inches: 12 * 0.0254 = 0.3048.
  info.masterUnitRatio = 0.3048, info.subUnitRatio = 0.0254;
  info.masterUnitCode = unitsystem::kEnglish;
  MsUnitsReading reading = readUnitsInfo(info, UnitsChoice::Master);
  EXPECT_EQ(reading.lunits, 3);
  // Master units were asked for, but the scale is that of the inch.
  EXPECT_DOUBLE_EQ(reading.scale, 0.0254);
  EXPECT_FALSE(reading.isUnknownSystem);
  EXPECT_DOUBLE_EQ(readUnitsInfo(info, UnitsChoice::Sub).scale, 0.0254);
  // With this variable set to 1 the master unit keeps its own ratio.
  hostServices().setSystemVariable(L"DGNIMPORTUNITCONVERSION", 1);
  EXPECT_DOUBLE_EQ(readUnitsInfo(info, UnitsChoice::Master).scale, 0.3048);
}

TEST_F(ReferencesTest, ANameIsMappedWhenItsTargetIsNotBlank) {
  // Dotted has a target made of blanks only and Solid has no entry, so both come out as false.
  // Names are matched in any case, and the result is keyed by the lower-case name.
  EXPECT_EQ(flagMappedNames({{L"Dashed", L"HIDDEN"}, {L"Dotted", L"  "}}, {L"DASHED", L"dotted", L"Solid"}),
            (std::unordered_map<KyString, bool>{{L"dashed", true}, {L"dotted", false}, {L"solid", false}}));
}

// ---- Binding

struct BindingTest : ReferencesTest {
  KyString saveDrawing(const KyString& name) const {
    KyString path = folder + name;
    EXPECT_EQ(KyDbDatabase().saveAs(path), Status::Ok);
    return path;
  }
  // Returns the id of the attached block, never that of its block reference. Without insert the
  // block is defined but shown nowhere.
  KyDbObjectId attach(KyDbDatabase& drawing, const KyString& path, const KyString& name, bool insert) {
    KyDbObjectId id;
    EXPECT_EQ(attachXref(&drawing, path, name, id), Status::Ok);
    if (!insert) return id;
    KyDbOpened<KyDbBlockTableRecord> space(drawing.modelSpaceId(), OpenMode::Write);
    EXPECT_TRUE(space->append(std::make_unique<KyDbBlockReference>(KyGePoint3d(), id)));
    return id;
  }
  static bool isXref(KyDbObjectId id) {
    return KyDbOpened<KyDbBlockTableRecord>(id, OpenMode::Read)->isFromExternalReference();
  }
};

TEST_F(BindingTest, OnlyReferencesThatAreShownAreBound) {
  KyDbDatabase drawing;
  KyDbObjectId shown = attach(drawing, saveDrawing(L"a.dwg"), L"a", true);
  // Attached but not inserted, so binding has to pass over it.
  KyDbObjectId unused = attach(drawing, saveDrawing(L"b.dwg"), L"b", false);
  EXPECT_EQ(bindReferenceXrefs(drawing, TransDirection::Export), Status::Ok);
  EXPECT_FALSE(isXref(shown));
  EXPECT_TRUE(isXref(unused));
}

TEST_F(BindingTest, ABindThatFailsIsReported) {
  KyDbDatabase drawing;
  KyDbObjectId shown = attach(drawing, saveDrawing(L"a.dwg"), L"a", true);
  KyDbOpened<KyDbBlockTableRecord> inUse(shown, OpenMode::Read);  // can be looked at, but not changed
  EXPECT_TRUE(failed(bindReferenceXrefs(drawing, TransDirection::Import)));
  // A failed bind leaves the block an external reference.
  EXPECT_TRUE(inUse->isFromExternalReference());
}

TEST_F(BindingTest, AnImportNeverBindsTheWorkingDrawingIntoItself) {
  const KyString workingPath = saveDrawing(L"working.dwg"), ringPath = folder + L"ring.dwg";
  KyDbDatabase working, ring, converted;
  working.setFilename(workingPath);
  // Binding is passed only the converted drawing, so the working drawing has to be made known
  // through the host.
  hostServices().setWorkingDatabase(&working);
  // ring.dwg shows the working drawing, so whoever binds ring.dwg reaches it by a detour. The
  // attachment is made before saving so that the file on disk contains it.
  attach(ring, workingPath, L"working", true);
  ASSERT_EQ(ring.saveAs(ringPath), Status::Ok);
  // other.dwg is used by the working drawing too, but it does not lead back to it, so sharing it
  // is no reason to leave it out.
  const KyDbObjectId shownInBoth = attach(working, saveDrawing(L"other.dwg"), L"other", true);

  const KyDbObjectId back = attach(converted, workingPath, L"working", true);
  const KyDbObjectId around = attach(converted, ringPath, L"ring", true);
  const KyDbObjectId other = attach(converted, folder + L"other.dwg", L"other", true);
  // One note names both left-out paths, in the order in which they were attached, and the call
  // still succeeds.
  EXPECT_EQ(notesOf([&] { EXPECT_EQ(bindReferenceXrefs(converted, TransDirection::Import), Status::Ok); }),
            (std::vector<KyString>{L"References were left out: 2 (" + workingPath + L", " + ringPath + L")."}));
  EXPECT_FALSE(isXref(other));
  // Binding other.dwg in the converted drawing leaves the working drawing's own attachment alone.
  EXPECT_TRUE(isXref(shownInBoth));
  // Leaving out means removal: the block can no longer be opened and no block reference to it
  // remains.
  for (const KyDbObjectId leftOut : {back, around}) {
    EXPECT_FALSE(KyDbOpened<KyDbBlockTableRecord>(leftOut, OpenMode::Read));
    EXPECT_TRUE(converted.referencesTo(leftOut).empty());
  }
  KyDbObjectId layer;
  const KyDbOpened<KyDbLayerTable> layers(converted.symbolTableId(SymbolTable::Layer), OpenMode::Read);
  // Layers that came with an external reference are named after its block with a bar between, and
  // they have to go with it.
  EXPECT_TRUE(failed(layers->getAt(L"working|0", layer)));
}

}  // namespace
