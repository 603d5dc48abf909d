/*
 * Covers the symbol tables of a drawing and the block records that hold its entities. Records are
 * added through the fixture's helpers, then looked up by name, renamed, erased and walked in
 * order. The block tests follow entities from appending to drawing extents, draw order and the
 * references that show a block. A block must not be open when the append helper is called, since
 * the helper opens it for writing itself.
 */
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/host_fixture.h"

namespace {

class DbTables : public HostFixture {
 protected:
  // The table class names its own kind, so the type argument alone selects the table to open.
  template <class Table>
  KyDbOpened<Table> open() {
    return KyDbOpened<Table>(database.symbolTableId(Table::kKind), OpenMode::Write);
  }

  // The result of add is passed on as it is, so a test can look either at the record or at the
  // reason for a refusal.
  template <class Record, class Table>
  KyDbOpened<Record> add(KyDbOpened<Table>& table, const wchar_t* name) {
    auto record = std::make_unique<Record>();
    (void)record->setName(name);
    return table->add(std::move(record));
  }

  // The table needs a variable here, because add takes it by reference. It is closed again on
  // return, which lets the next call open it.
  KyDbObjectId addBlock(const wchar_t* name) {
    auto blocks = open<KyDbBlockTable>();
    return add<KyDbBlockTableRecord>(blocks, name)->objectId();
  }

  // The handles are temporaries, so block and entity are both closed once the id has been read.
  template <class Entity>
  KyDbObjectId append(KyDbObjectId block, Entity entity) {
    return KyDbOpened<KyDbBlockTableRecord>(block, OpenMode::Write)
        ->append(std::make_unique<Entity>(std::move(entity)))
        ->objectId();
  }

  KyDbDatabase database;
};

TEST_F(DbTables, NewDrawingHoldsItsStandardContents) {
  const std::vector<std::pair<SymbolTable, std::vector<const wchar_t*>>> expected = {
      {SymbolTable::Block, {L"*Model_Space", L"*Paper_Space", L"*Paper_Space0"}},
      {SymbolTable::Layer, {L"0"}},
      {SymbolTable::Linetype, {L"ByLayer", L"ByBlock", L"Continuous"}},
      {SymbolTable::TextStyle, {L"Standard"}},
      {SymbolTable::DimStyle, {L"Standard"}},
      {SymbolTable::Viewport, {L"*Active"}},
      {SymbolTable::View, {}}};
  for (const auto& [kind, names] : expected) {
    KyDbOpened<KyDbSymbolTable> table(database.symbolTableId(kind), OpenMode::Read);
    ASSERT_TRUE(table);
    std::vector<KyString> found;
    for (auto at = table->newIterator(); !at->done(); at->step()) {
      KyDbSymbolTableRecord* record = nullptr;
      // The record arrives through a plain pointer, which closes nothing by itself. That is why
      // each round ends with a call to close.
      ASSERT_EQ(at->record(record, OpenMode::Read), Status::Ok);
      found.push_back(record->name());
      const auto* block = KyDbBlockTableRecord::cast(record);
      // The cast gives null for records of other tables, so only blocks have to be layouts.
      EXPECT_TRUE(!block || block->isLayout());
      (void)record->close();
    }
    EXPECT_EQ(found, std::vector<KyString>(names.begin(), names.end()));
  }
  EXPECT_EQ(database.clayer(), database.layerZeroId());
  EXPECT_EQ(database.lunits(), 2);
  EXPECT_EQ(database.setLunits(6), Status::InvalidInput);
}

TEST_F(DbTables, NamesAreUniqueWithoutRegardToCase) {
  auto layers = open<KyDbLayerTable>();
  const KyDbObjectId walls = add<KyDbLayerTableRecord>(layers, L"Wände")->objectId();
  // Ä and ä count as the same letter, so the comparison goes beyond plain ASCII.
  EXPECT_EQ(add<KyDbLayerTableRecord>(layers, L"WÄNDE").status(), Status::DuplicateRecordName);
  const KyDbObjectId doors = add<KyDbLayerTableRecord>(layers, L"Doors")->objectId();
  // A record of another class does not belong in this table and is refused, though its name is
  // free.
  EXPECT_EQ(add<KyDbLinetypeTableRecord>(layers, L"Dashed").status(), Status::InvalidInput);

  KyDbOpened<KyDbLayerTableRecord> record(doors, OpenMode::Write);
  EXPECT_EQ(record->setName(L""), Status::InvalidInput);
  EXPECT_EQ(record->setName(L"wände"), Status::DuplicateRecordName);
  EXPECT_EQ(record->setName(L"Gates"), Status::Ok);
  record.close();
  KyDbObjectId found;
  // The table has been open all along and still knows the new name at once; the old one no longer
  // leads anywhere.
  EXPECT_EQ(layers->getAt(L"doors", found), Status::KeyNotFound);
  EXPECT_EQ(layers->getAt(L"GATES", found), Status::Ok);
  EXPECT_EQ(found, doors);

  (void)KyDbOpened<KyDbObject>(walls, OpenMode::Write)->erase();
  // An erased record gives up its name, so a new layer can take it.
  EXPECT_FALSE(layers->has(L"Wände"));
  const KyDbObjectId newWalls = add<KyDbLayerTableRecord>(layers, L"Wände")->objectId();
  EXPECT_GT(newWalls, doors);
  // The old layer cannot come back while another one has its name, as two layers would then share
  // it.
  EXPECT_EQ(KyDbOpened<KyDbObject>(walls, OpenMode::Write, true)->erase(false), Status::DuplicateRecordName);

  std::vector<KyDbObjectId> backwards;
  // Walking from the end gives the newest first and passes over the erased layer.
  for (auto at = layers->newIterator(WalkFrom::End); !at->done(); at->step()) backwards.push_back(at->recordId());
  EXPECT_EQ(backwards, (std::vector{newWalls, doors, database.layerZeroId()}));
}

TEST_F(DbTables, ViewportTableTakesManyTilesOfOneName) {
  auto tiles = open<KyDbViewportTable>();
  KyDbObjectId first;
  ASSERT_EQ(tiles->getAt(L"*Active", first), Status::Ok);
  const KyDbObjectId second = add<KyDbViewportTableRecord>(tiles, L"*Active")->objectId();
  (void)KyDbOpened<KyDbObject>(first, OpenMode::Write)->erase();
  KyDbObjectId found;
  // Tiles may share a name. With the first one erased, the search has to go on to the second.
  EXPECT_EQ(tiles->getAt(L"*ACTIVE", found), Status::Ok);
  EXPECT_EQ(found, second);
}

TEST_F(DbTables, LayersRefuseWhatWouldBreakThem) {
  KyDbOpened<KyDbLayerTableRecord> zero(database.layerZeroId(), OpenMode::Write);
  EXPECT_EQ(zero->setIsFrozen(true), Status::Refused);  // it is the current one
  EXPECT_EQ(zero->setLinetype(KyDbObjectId()), Status::InvalidInput);
  // The refused null id leaves the old linetype in place.
  EXPECT_EQ(zero->linetype(), database.continuousLinetypeId());
}

TEST_F(DbTables, EntitiesStandInTheOrderOfAppending) {
  const KyDbObjectId model = database.modelSpaceId();
  KyDbObjectId id;
  auto line = std::make_unique<KyDbLine>();
  // Both refusals leave the line with its maker: it belongs to no drawing, and the unique_ptr
  // still deletes it.
  EXPECT_EQ(KyDbOpened<KyDbBlockTableRecord>(model, OpenMode::Read)->appendKyDbEntity(id, line.get()),
            Status::NotOpenForWrite);
  EXPECT_EQ(KyDbBlockTableRecord().appendKyDbEntity(id, line.get()), Status::NotInDatabase);
  EXPECT_FALSE(line->isResident());

  std::vector<KyDbObjectId> ids;
  // Each line goes up from (x, 0) to (x, 5).
  for (double x : {1.0, 2.0, 3.0, 4.0}) ids.push_back(append(model, KyDbLine({x, 0.0, 0.0}, {x, 5.0, 0.0})));
  (void)KyDbOpened<KyDbObject>(ids[3], OpenMode::Write)->erase();
  KyDbOpened<KyDbBlockTableRecord> block(model, OpenMode::Write);
  std::vector<KyDbObjectId> walked;
  for (auto at = block->newIterator(); !at->done(); at->step()) walked.push_back(at->entityId());
  EXPECT_EQ(walked, std::vector(ids.begin(), ids.begin() + 3));

  ASSERT_EQ(database.updateExt(), Status::Ok);  // works while the block is open for write
  // The erased line at x = 4 no longer counts, so the corner is (3, 5) and not (4, 5).
  EXPECT_EQ(database.extmax(), (KyGePoint3d{3.0, 5.0, 0.0}));
  for (KyDbObjectId each : walked) (void)KyDbOpened<KyDbObject>(each, OpenMode::Write)->erase();
  ASSERT_EQ(database.updateExt(), Status::Ok);
  // With nothing left to measure, the corner goes back to the default point and does not keep its
  // last value.
  EXPECT_EQ(database.extmax(), KyGePoint3d());
}

TEST_F(DbTables, DrawOrderNamesOnlyWhatMoves) {
  const KyDbObjectId model = database.modelSpaceId();
  std::vector<KyDbObjectId> ids;
  for (int i = 0; i < 5; ++i) ids.push_back(append(model, KyDbLine()));
  KyDbOpened<KyDbBlockTableRecord> block(model, OpenMode::Write);
  KyDbSortentsTable* table = nullptr;
  EXPECT_EQ(block->getSortentsTable(table, OpenMode::Read), Status::KeyNotFound);
  // The last argument allows the table to be made; without it the call above found none.
  ASSERT_EQ(block->getSortentsTable(table, OpenMode::Write, true), Status::Ok);
  // Hands the plain pointer to a handle, which closes the table at the end of the test.
  KyDbOpened<KyDbSortentsTable> order(table);
  // Only the places of the named entities are dealt out again. 0, 2 and 4 stood first, third and
  // fifth, and 4, 0, 2 now fill those places: 4 1 0 3 2. Entity 1 is then erased and the later
  // line comes last, which gives 4 0 3 2 and the new one.
  EXPECT_EQ(order->setRelativeDrawOrder(KyDbObjectIdArray({ids[4], ids[0], ids[2]})), Status::Ok);
  const KyDbObjectId later = block->append(std::make_unique<KyDbLine>())->objectId();
  (void)KyDbOpened<KyDbObject>(ids[1], OpenMode::Write)->erase();
  KyDbObjectIdArray full;
  EXPECT_EQ(order->getFullDrawOrder(full), Status::Ok);
  EXPECT_EQ(full.items(), (std::vector{ids[4], ids[0], ids[3], ids[2], later}));
}

TEST_F(DbTables, BlocksKnowWhoShowsThem) {
  const KyDbObjectId inner = addBlock(L"inner"), outer = addBlock(L"outer");
  KyDbObjectIdArray found;
  EXPECT_EQ(KyDbOpened<KyDbBlockTableRecord>(inner, OpenMode::Read)->getBlockReferenceIds(found),
            Status::NotReferenced);
  // Model space shows inner twice: directly through gone, and by way of outer, which top inserts
  // and which contains nested.
  const KyDbObjectId nested = append(outer, KyDbBlockReference(KyGePoint3d(), inner));
  const KyDbObjectId top = append(database.modelSpaceId(), KyDbBlockReference(KyGePoint3d(), outer));
  const KyDbObjectId gone = append(database.modelSpaceId(), KyDbBlockReference(KyGePoint3d(), inner));
  KyDbOpened<KyDbBlockTableRecord> block(inner, OpenMode::Read);
  EXPECT_EQ(block->getBlockReferenceIds(found), Status::Ok);
  // By default only references that insert the block itself are listed, so top is missing.
  EXPECT_EQ(found.items(), (std::vector{nested, gone}));
  (void)KyDbOpened<KyDbObject>(gone, OpenMode::Write)->erase();
  EXPECT_EQ(block->getBlockReferenceIds(found, false), Status::Ok);
  // With false the indirect ones count too: top shows outer and thereby inner. The erased
  // reference has dropped out, and the array was filled afresh.
  EXPECT_EQ(found.items(), (std::vector{nested, top}));
}

}  // namespace
