/*
 * Drives external references from end to end: small drawings are written to disk, attached to one
 * another, resolved after reading, and bound into the drawing that shows them. The fixture's
 * helpers build the shared sample drawing and look up table records by name, so the tests differ
 * mainly in what they change between saving and loading. Order matters throughout, because a
 * reference read from a file shows nothing until it is resolved, and a drawing must be on disk
 * before another can attach it. The last tests load linetypes from text files, which need no
 * second drawing.
 */
#include "platform/host/database/db_xref.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/geometry.h"
#include "tests/support/host_fixture.h"

namespace {

class DbXref : public HostFixture {
 protected:
  // The record gets its name before the table takes it over. The caller gets an id instead of a
  // pointer, because the table is open for writing just until this function returns. The status of
  // setName is dropped, so a refused name shows up later as a failed lookup.
  template <class Table, class Record>
  static KyDbObjectId add(KyDbDatabase& database, const wchar_t* name, std::unique_ptr<Record> record) {
    (void)record->setName(name);
    KyDbOpened<Table> table(database.symbolTableId(Table::kKind), OpenMode::Write);
    return table->add(std::move(record))->objectId();
  }

  // The opened block is a temporary that lives until the end of the return statement, so the id is
  // read while the block is still open.
  template <class Entity>
  static KyDbObjectId append(KyDbObjectId block, std::unique_ptr<Entity> entity) {
    return KyDbOpened<KyDbBlockTableRecord>(block, OpenMode::Write)->append(std::move(entity))->objectId();
  }

  // A drawing with a dashed line on layer "Walls" and an insert of block "Door".
  void saveSite(const wchar_t* name) {
    // Building runs from the inside out, since each object stores the id of the one before:
    // linetype, then layer, then line.
    KyDbDatabase site;
    auto dashed = std::make_unique<KyDbLinetypeTableRecord>();
    (void)dashed->setNumDashes(2);
    auto walls = std::make_unique<KyDbLayerTableRecord>();
    (void)walls->setLinetype(add<KyDbLinetypeTable>(site, L"Dashed", std::move(dashed)));
    auto line = std::make_unique<KyDbLine>(KyGePoint3d{0, 0, 0}, KyGePoint3d{10, 5, 0});
    (void)line->setLayer(add<KyDbLayerTable>(site, L"Walls", std::move(walls)));
    append(site.modelSpaceId(), std::move(line));
    const KyDbObjectId door = add<KyDbBlockTable>(site, L"Door", std::make_unique<KyDbBlockTableRecord>());
    append(door, std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 1, 0}));
    // Door holds a line from (0,0) to (1,1), so this insert covers (2,2) to (3,3). That lies
    // inside the box of the long line, and the extents of the whole site stay (0,0) to (10,5),
    // which later tests count on.
    append(site.modelSpaceId(), std::make_unique<KyDbBlockReference>(KyGePoint3d{2, 2, 0}, door));
    ASSERT_EQ(site.saveAs(path(name)), Status::Ok);
  }

  // Attaches the site to a drawing, changes a record of the site, and loads the saved drawing again.
  template <class Table, class Record, class Change>
  void loadAfterChange(KyDbDatabase& again, const wchar_t* name, Change change) {
    // A failed ASSERT leaves this helper but not the test that called it. Callers therefore check
    // the record they look up before they use it.
    saveSite(L"site.dwg");
    KyDbObjectId block;
    KyDbDatabase plan, site(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(attachXref(&plan, path(L"site.dwg"), L"site", block), Status::Ok);
    // The plan is saved before the site changes, so plan.dwg still carries the old state of the
    // site's records. What the reloaded drawing shows beyond that must come from resolving.
    ASSERT_EQ(plan.saveAs(path(L"plan.dwg")), Status::Ok);
    ASSERT_EQ(site.readDwgFile(path(L"site.dwg")), Status::Ok);
    // The change works on a second copy read from the file, not on the database that the plan has
    // loaded.
    change(*KyDbOpened<Record>(find<Table>(site, name), OpenMode::Write));
    ASSERT_EQ(site.saveAs(path(L"site.dwg")), Status::Ok);
    ASSERT_EQ(again.readDwgFile(path(L"plan.dwg")), Status::Ok);
    ASSERT_EQ(kydbResolveCurrentXRefs(&again), Status::Ok);
  }

  template <class Table>
  static KyDbObjectId find(KyDbDatabase& database, const wchar_t* name) {
    // The status of getAt is dropped, and callers judge the result by the id or by whether a
    // record opens from it.
    KyDbObjectId id;
    (void)KyDbOpened<Table>(database.symbolTableId(Table::kKind), OpenMode::Read)->getAt(name, id);
    return id;
  }
};

TEST_F(DbXref, ABoundDimensionShowsWhatOthersDrewIntoIt) {
  KyDbDatabase site;
  const KyDbObjectId dimension =
      append(site.modelSpaceId(),
             std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d(), KyGePoint3d{10, 3, 0}, KyGePoint3d{0, 20, 0}));
  // A dimension keeps its picture in a block of its own. Emptying that block and putting one line
  // into it makes the content countable: one part means the foreign line survived, while a picture
  // drawn anew would have brought its own parts.
  const KyDbObjectId drawn = kydbPeek<KyDbDimension>(dimension)->block();
  for (const KyDbObjectId part : kydbPeek<KyDbBlockTableRecord>(drawn)->entityIds())
    ASSERT_EQ(KyDbOpened<KyDbEntity>(part, OpenMode::Write)->erase(), Status::Ok);
  append(drawn, std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 1, 0}));
  ASSERT_EQ(site.saveAs(path(L"site.dwg")), Status::Ok);

  KyDbDatabase plan;
  KyDbObjectId block;
  ASSERT_EQ(attachXref(&plan, path(L"site.dwg"), L"site", block), Status::Ok);
  ASSERT_EQ(bindXrefs(&plan, KyDbObjectIdArray({block})), Status::Ok);
  // The dimension is the sole entity in the site's model space, so it comes first in the bound
  // block. An empty block would make at() throw.
  const KyDbObjectId bound = kydbPeek<KyDbBlockTableRecord>(block)->entityIds().at(0);
  // Changing the text is the hard case, since it alters what the dimension would show if it were
  // drawn again. The count of one part below demands that the line drawn by others stays even so.
  KyDbOpened<KyDbDimension>(bound, OpenMode::Write)->setTextOverride(L"changed");
  std::vector<std::unique_ptr<KyDbObject>> parts;
  ASSERT_EQ(kydbPeek<KyDbDimension>(bound)->explode(parts), Status::Ok);
  EXPECT_EQ(parts.size(), 1u);
}

TEST_F(DbXref, ShowsAnotherDrawingUntilItIsSavedAndReadAgain) {
  saveSite(L"site.dwg");
  KyDbObjectId block;
  {
    KyDbDatabase plan;
    EXPECT_EQ(attachXref(&plan, path(L"none.dwg"), L"site", block), Status::FileNotFound);
    // A path without a folder is looked up beside the drawing that attaches it, so it can't be
    // found while the plan has no file name.
    ASSERT_EQ(attachXref(&plan, L"site.dwg", L"site", block), Status::FileNotFound);  // the plan lies nowhere yet
    // Setting the name is enough to give the relative path a folder. The file plan.dwg itself is
    // not written until the end of this block.
    plan.setFilename(path(L"plan.dwg"));
    ASSERT_EQ(attachXref(&plan, L"site.dwg", L"site", block), Status::Ok);
    KyDbOpened<KyDbBlockTableRecord> record(block, OpenMode::Read);
    EXPECT_TRUE(record->isFromExternalReference() && record->xrefDatabase());
    KyDbExtents extents;
    EXPECT_EQ(record->getGeomExtents(extents), Status::Ok);
    EXPECT_TRUE(extents.maxPoint().isEqualTo({10, 5, 0}));
    // With the angle atan2(-5, 10) the line to (10,5) falls onto the X axis with length sqrt(125),
    // about 11.18.
    KyDbBlockReference turned({100, 0, 0}, block);
    turned.setRotation(std::atan2(-5, 10));  // its longest line lies along X
    EXPECT_EQ(turned.getGeomExtents(extents), Status::Ok);
    // The top edge comes from the far end of the door's line: (3,3) turns to y = (-5*3 +
    // 10*3)/sqrt(125) = 15/sqrt(125), about 1.34. Turning the block's box instead of its parts
    // would give about 4.47 up and down, so this also checks that the parts are measured one by
    // one.
    EXPECT_TRUE(isNear(extents, KyDbExtents({100, 0, 0}, {100 + std::sqrt(125), 15 / std::sqrt(125), 0})));
    // Records of an attached drawing appear in the host's tables as the reference's name, a bar
    // and their own name.
    KyDbOpened<KyDbLayerTableRecord> layer(find<KyDbLayerTable>(plan, L"site|Walls"), OpenMode::Read);
    ASSERT_TRUE(layer);
    EXPECT_TRUE(layer->isDependent() && layer->isResolved());
    ASSERT_EQ(plan.saveAs(path(L"plan.dwg")), Status::Ok);
  }
  KyDbDatabase plan(KyDbDatabase::Contents::Empty);
  ASSERT_EQ(plan.readDwgFile(path(L"plan.dwg")), Status::Ok);
  // The record stays open for reading while the references are resolved, so the change of status
  // must reach an object that is already open.
  KyDbOpened<KyDbBlockTableRecord> record(find<KyDbBlockTable>(plan, L"site"), OpenMode::Read);
  EXPECT_EQ(record->xrefStatus(), XrefStatus::Unresolved);
  EXPECT_EQ(kydbResolveCurrentXRefs(&plan), Status::Ok);
  EXPECT_EQ(record->xrefStatus(), XrefStatus::Resolved);
}

TEST_F(DbXref, LayersShowTheDashesThatTheirLinetypeHasThereNow) {
  KyDbDatabase again(KyDbDatabase::Contents::Empty);
  loadAfterChange<KyDbLinetypeTable, KyDbLinetypeTableRecord>(again, L"Dashed", [](KyDbLinetypeTableRecord& dashed) {
    ASSERT_EQ(dashed.setNumDashes(2), Status::Ok);
    // The plan was saved with the former dash length, so finding 12.7 afterwards proves that the
    // value was taken from the site as it is now.
    ASSERT_EQ(dashed.setDashLengthAt(0, 12.7), Status::Ok);
  });
  const KyDbOpened<KyDbLayerTableRecord> walls(find<KyDbLayerTable>(again, L"site|Walls"), OpenMode::Read);
  ASSERT_TRUE(walls);
  // The layer must point at the linetype record in the host's own table, not at one inside the
  // site's database.
  EXPECT_EQ(walls->linetype(), find<KyDbLinetypeTable>(again, L"site|Dashed"));
  EXPECT_EQ(kydbPeek<KyDbLinetypeTableRecord>(walls->linetype())->dashLengthAt(0), 12.7);
}

TEST_F(DbXref, ALayerThatIsRenamedThereKeepsItsDashes) {
  KyDbDatabase again(KyDbDatabase::Contents::Empty);
  loadAfterChange<KyDbLayerTable, KyDbLayerTableRecord>(
      again, L"Walls", [](KyDbLayerTableRecord& walls) { ASSERT_EQ(walls.setName(L"Facade"), Status::Ok); });
  // The saved plan knows this layer as site|Walls. After resolving it must exist under its new
  // name and still lead to the dependent linetype.
  const KyDbOpened<KyDbLayerTableRecord> facade(find<KyDbLayerTable>(again, L"site|Facade"), OpenMode::Read);
  ASSERT_TRUE(facade);
  EXPECT_EQ(facade->linetype(), find<KyDbLinetypeTable>(again, L"site|Dashed"));
}

TEST_F(DbXref, BindingBringsEverythingAlongUnderNewNames) {
  saveSite(L"site.dwg");
  KyDbDatabase plan;
  KyDbObjectId id;
  ASSERT_EQ(attachXref(&plan, path(L"site.dwg"), L"site", id), Status::Ok);
  // Taking the name with number 0 beforehand forces the bound layer on to number 1. Numbers are
  // chosen for each name by itself, so Dashed and Door below still get 0.
  add<KyDbLayerTable>(plan, L"site$0$Walls", std::make_unique<KyDbLayerTableRecord>());
  ASSERT_EQ(bindXrefs(&plan, KyDbObjectIdArray({id})), Status::Ok);

  KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
  EXPECT_EQ(block->xrefStatus(), XrefStatus::NotAnXref);
  // The two entities keep the order in which saveSite appended them: the line first, then the
  // insert of Door.
  ASSERT_EQ(block->entityIds().size(), 2u);
  KyDbOpened<KyDbLine> line(block->entityIds()[0], OpenMode::Read);
  ASSERT_TRUE(line);
  EXPECT_EQ(line->layerName(), L"site$1$Walls");  // the first number that is free
  KyDbOpened<KyDbLayerTableRecord> layer(line->layer(), OpenMode::Read);
  EXPECT_FALSE(layer->isDependent());
  EXPECT_EQ(KyDbOpened<KyDbLinetypeTableRecord>(layer->linetype(), OpenMode::Read)->name(), L"site$0$Dashed");
  KyDbOpened<KyDbBlockReference> insert(block->entityIds()[1], OpenMode::Read);
  EXPECT_EQ(insert->block(), find<KyDbBlockTable>(plan, L"site$0$Door"));
  EXPECT_EQ(KyDbOpened<KyDbBlockTableRecord>(insert->block(), OpenMode::Read)->entityIds().size(), 1u);
}

TEST_F(DbXref, MergedNamesMeetThoseOfTheDrawing) {
  saveSite(L"site.dwg");
  KyDbDatabase plan;
  const KyDbObjectId walls = add<KyDbLayerTable>(plan, L"Walls", std::make_unique<KyDbLayerTableRecord>());
  KyDbObjectId id;
  ASSERT_EQ(attachXref(&plan, path(L"site.dwg"), L"site", id), Status::Ok);
  ASSERT_EQ(bindXrefs(&plan, KyDbObjectIdArray({id}), BindNames::Merged), Status::Ok);
  KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
  // Where both drawings have a Walls layer, the host's own record wins, and the bound line is
  // moved onto it. Door has no namesake in the plan and simply comes in without a prefix.
  EXPECT_EQ(KyDbOpened<KyDbLine>(block->entityIds()[0], OpenMode::Read)->layer(), walls);
  EXPECT_FALSE(find<KyDbBlockTable>(plan, L"Door").isNull());
}

TEST_F(DbXref, DrawingsThatReferToEachOtherMakeNoRing) {
  for (const wchar_t* name : {L"a.dwg", L"b.dwg"}) saveSite(name);
  KyDbObjectId id;
  // In the second round b.dwg attaches an a.dwg that already refers to b.dwg, which closes the
  // ring on disk.
  for (auto [from, to] : {std::pair(L"a.dwg", L"b.dwg"), std::pair(L"b.dwg", L"a.dwg")}) {
    KyDbDatabase database(KyDbDatabase::Contents::Empty);
    ASSERT_EQ(database.readDwgFile(path(from)), Status::Ok);
    ASSERT_EQ(attachXref(&database, path(to), L"other", id), Status::Ok);
    // The database was read from this very path, so the attempt would make a drawing show itself.
    EXPECT_EQ(attachXref(&database, path(from), L"itself", id), Status::Refused);
    ASSERT_EQ(database.saveAs(path(from)), Status::Ok);
  }
  KyDbDatabase database(KyDbDatabase::Contents::Empty);
  ASSERT_EQ(database.readDwgFile(path(L"a.dwg")), Status::Ok);
  ASSERT_EQ(kydbResolveCurrentXRefs(&database), Status::Ok);
  KyDbDatabase* b =
      KyDbOpened<KyDbBlockTableRecord>(find<KyDbBlockTable>(database, L"other"), OpenMode::Read)->xrefDatabase();
  ASSERT_TRUE(b);
  // Following a to b works, but the reference from b back to a gets no database. That is where the
  // ring is cut, and without the cut loading would go on forever.
  EXPECT_FALSE(KyDbOpened<KyDbBlockTableRecord>(find<KyDbBlockTable>(*b, L"other"), OpenMode::Read)->xrefDatabase());
}

// Twenty levels that each show the next one twice: a million ways lead to the last.
TEST_F(DbXref, ADrawingIsReadAndBoundOnceHoweverManyShowIt) {
  constexpr int kLevels = 20;
  const auto name = [](int level) { return KyString(std::to_wstring(level)) + L".dwg"; };
  saveSite(name(kLevels).c_str());
  KyDbObjectId first, second;
  // The condition tests and then decrements, so the body sees 19 down to 0. The deepest drawing
  // must come first, because each level attaches the file of the level below it.
  for (int level = kLevels; level-- > 0;) {
    KyDbDatabase drawing;
    ASSERT_EQ(attachXref(&drawing, path(name(level + 1)), L"one", first), Status::Ok);
    ASSERT_EQ(attachXref(&drawing, path(name(level + 1)), L"two", second), Status::Ok);
    append(drawing.modelSpaceId(), std::make_unique<KyDbBlockReference>(KyGePoint3d(), first));
    // Shifting the second insert by 2^level gives each path its own place. The farthest one adds 1
    // + 2 + ... + 2^19 = 2^20 - 1 to the 10 units of the site's line, which is the extent expected
    // below.
    append(drawing.modelSpaceId(), std::make_unique<KyDbBlockReference>(KyGePoint3d{std::exp2(level), 0, 0}, second));
    ASSERT_EQ(drawing.saveAs(path(name(level))), Status::Ok);
  }
  KyDbDatabase top(KyDbDatabase::Contents::Empty);
  ASSERT_EQ(top.readDwgFile(path(name(0))), Status::Ok);
  ASSERT_EQ(kydbResolveCurrentXRefs(&top), Status::Ok);
  const KyDbObjectId one = find<KyDbBlockTable>(top, L"one"), two = find<KyDbBlockTable>(top, L"two");
  const auto shownBy = [](KyDbObjectId id) {
    return KyDbOpened<KyDbBlockTableRecord>(id, OpenMode::Read)->xrefDatabase();
  };
  // Both blocks name the same file and must share one loaded database. One for each path would
  // mean about a million at the last level.
  EXPECT_EQ(shownBy(one), shownBy(two));
  EXPECT_FALSE(lacksNestedXrefs(top));
  ASSERT_EQ(top.updateExt(), Status::Ok);
  EXPECT_TRUE(top.extmax().isEqualTo({10 + std::exp2(kLevels) - 1, 5, 0}));
  // Both references are bound in one call, and the extents must come out as they were before.
  ASSERT_EQ(bindXrefs(&top, KyDbObjectIdArray({one, two})), Status::Ok);
  ASSERT_EQ(top.updateExt(), Status::Ok);
  EXPECT_TRUE(top.extmax().isEqualTo({10 + std::exp2(kLevels) - 1, 5, 0}));
}

TEST_F(DbXref, LinetypeFilesGiveOneDefinition) {
  // The sample mixes line ends, stray spaces and lower case keys on purpose of the parser's
  // tolerance. FENCE has the dashes .25, -.1, -.1, 1 and 0, and each bracket belongs to the dash
  // before it. BAD has a pattern line that doesn't begin with A, and in CUT the bracket is never
  // closed.
  writeFile(L"x.lin",
            ";; comment\n*FENCE,Fence -0-0-\r\nA,.25,-0.1,[\"Gas\",STANDARD,s = .1,R=90,X=-.3], -.1 ,[CIRC,x.shx],1,0\n"
            "*BAD,none\nB,1\n*CUT,none\nA,1,[\"x\",2\n");
  KyDbDatabase database;
  EXPECT_EQ(database.loadLineTypeFile(L"fence", path(L"y.lin")), Status::FileNotFound);
  EXPECT_EQ(database.loadLineTypeFile(L"other", path(L"x.lin")), Status::KeyNotFound);
  for (const wchar_t* name : {L"bad", L"cut"})
    EXPECT_EQ(database.loadLineTypeFile(name, path(L"x.lin")), Status::DamagedFile) << KyString(name).toUtf8();
  EXPECT_EQ(database.loadLineTypeFile(L"fence", path(L"x.lin")), Status::Ok);
  // Names match without regard to case, and a second load reports the duplicate instead of
  // replacing the record.
  EXPECT_EQ(database.loadLineTypeFile(L"fence", path(L"x.lin")), Status::DuplicateRecordName);
  KyDbOpened<KyDbLinetypeTableRecord> record(find<KyDbLinetypeTable>(database, L"FENCE"), OpenMode::Read);
  ASSERT_EQ(record->numDashes(), 5);
  EXPECT_DOUBLE_EQ(record->dashLengthAt(2), -0.1);
  // Gaps count with their absolute value: .25 + .1 + .1 + 1 + 0 = 1.45.
  EXPECT_DOUBLE_EQ(record->patternLength(), 1.45);
  EXPECT_EQ(record->textAt(1), L"Gas");
  EXPECT_EQ(record->shapeStyleAt(1), find<KyDbTextStyleTable>(database, L"Standard"));
  EXPECT_EQ(record->shapeScaleAt(1), 0.1);
  // The file gives the angle in degrees and the record holds it in radians.
  EXPECT_DOUBLE_EQ(record->shapeRotationAt(1), kPi / 2);
  EXPECT_TRUE(record->shapeOffsetAt(1).isEqualTo({-0.3, 0}));
  // The shape at this dash names x.shx, a file the test never writes. Its style stays null, yet
  // the load above reports Ok.
  EXPECT_TRUE(record->shapeStyleAt(2).isNull());
  EXPECT_EQ(record->comments(), L"Fence -0-0-");
}

TEST_F(DbXref, LinetypeFilesHoldTheLettersOfAnyEditor) {
  writeFile(L"utf8.lin", "*Z\xC3\xA4une,none\nA,1,-1\n");
  // The byte E4 followed by a plain u is not valid UTF-8, so the reader has to fall back to a
  // single-byte code page to find the same letter.
  writeFile(L"page.lin", "*Z\xE4une,none\nA,1,-1\n");
  for (const KyString file : {L"utf8.lin", L"page.lin"}) {
    // A new database for each file keeps the second load from ending in DuplicateRecordName.
    KyDbDatabase database;
    EXPECT_EQ(database.loadLineTypeFile(L"Z\u00E4une", path(file)), Status::Ok) << file.toUtf8();
  }
}

}  // namespace
