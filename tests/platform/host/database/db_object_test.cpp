/*
 * Tests the rules that objects in a drawing share: who may open them and how, erasing and bringing
 * back, handles, extended data, extension dictionaries, and what happens when adding fails. An
 * object is reached by its id through an opened handle, which carries a status and closes the
 * object when it goes out of scope. Much of the order in these tests follows from that, since an
 * object left open for writing refuses the next open. The fixture supplies the database and a
 * helper that adds a layer.
 */
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_polyline.h"
#include "tests/support/host_fixture.h"

namespace {

class DbObject : public HostFixture {
 protected:
  // Table and record are both closed by the time the id is returned, so the caller is free to open
  // the layer in whatever mode it needs.
  KyDbObjectId addLayer(const wchar_t* name) {
    auto layer = std::make_unique<KyDbLayerTableRecord>();
    EXPECT_EQ(layer->setName(name), Status::Ok);
    KyDbOpened<KyDbLayerTable> table(database.symbolTableId(SymbolTable::Layer), OpenMode::Write);
    return table->add(std::move(layer))->objectId();
  }

  KyDbDatabase database;
};

TEST_F(DbObject, AnyNumberOfReadersOrOneWriter) {
  const KyDbObjectId id = addLayer(L"Walls");
  {
    KyDbOpened<KyDbLayerTableRecord> reader(id, OpenMode::Read), secondReader(id, OpenMode::Read);
    EXPECT_TRUE(reader && secondReader);
    // Readers share an object, but while one of them is there a writer is turned away.
    EXPECT_EQ(KyDbOpened<KyDbObject>(id, OpenMode::Write).status(), Status::WasOpenForRead);
  }
  KyDbOpened<KyDbLayerTableRecord> writer(id, OpenMode::Write);
  ASSERT_TRUE(writer);
  KyDbOpened<KyDbObject> refused(id, OpenMode::Read);
  EXPECT_EQ(refused.status(), Status::WasOpenForWrite);
  // A refused open holds a null pointer, so the status or the handle has to be tested before use.
  EXPECT_EQ(refused.get(), nullptr);
  // The writer becomes a reader without closing in between, and others can then read beside it.
  EXPECT_EQ(writer->downgradeToRead(), Status::Ok);
  EXPECT_TRUE(KyDbOpened<KyDbObject>(id, OpenMode::Read));
  EXPECT_EQ(openObjects(), std::vector{id});

  // The object must be free before the next block, where two writers open it at once.
  writer.close();
  setOpenRulesEnforced(false);  // then the second open works and is only reported
  {
    KyDbOpened<KyDbObject> first(id, OpenMode::Write), second(id, OpenMode::Write);
    EXPECT_TRUE(first && second);
  }
  // The rules are switched back on explicitly, as the end of the block above only closes the two
  // handles.
  setOpenRulesEnforced(true);
  EXPECT_TRUE(takePrintedMessages().contains(L"KyDbLayerTableRecord"));
  EXPECT_TRUE(openObjects().empty());
}

TEST_F(DbObject, OpeningFailsWithoutTheObjectAskedFor) {
  const KyDbObjectId id = addLayer(L"Walls");
  EXPECT_EQ(KyDbOpened<KyDbObject>(KyDbObjectId(), OpenMode::Read).status(), Status::UnknownObject);
  // An id well past the last one given out stands for no object, though it is not null.
  EXPECT_EQ(KyDbOpened<KyDbObject>(KyDbObjectId::fromU64(id.asU64() + 1000), OpenMode::Read).status(),
            Status::UnknownObject);
  EXPECT_EQ(KyDbOpened<KyDbLinetypeTableRecord>(id, OpenMode::Read).status(), Status::OtherClass);

  EXPECT_EQ(KyDbOpened<KyDbObject>(id, OpenMode::Read)->erase(), Status::NotOpenForWrite);
  EXPECT_EQ(KyDbOpened<KyDbObject>(id, OpenMode::Write)->erase(), Status::Ok);
  EXPECT_EQ(KyDbOpened<KyDbObject>(id, OpenMode::Read).status(), Status::ObjectErased);
  // The third argument lets an erased object be opened, and erase(false) brings it back.
  EXPECT_EQ(KyDbOpened<KyDbObject>(id, OpenMode::Write, true)->erase(false), Status::Ok);
  EXPECT_TRUE(KyDbOpened<KyDbObject>(id, OpenMode::Read));

  KyDbObjectId elsewhere;
  {
    KyDbDatabase other(KyDbDatabase::Contents::Empty);
    auto record = std::make_unique<KyDbXrecord>();
    ASSERT_EQ(other.addObject(record.get(), elsewhere), Status::Ok);
    EXPECT_EQ(other.addObject(record.get(), elsewhere), Status::AlreadyInDatabase);
    // After a successful addObject the drawing owns the record, so the unique_ptr has to let go or
    // it would be deleted twice.
    record.release();
  }
  // The id outlives its drawing and must notice that, instead of leading to a database that is
  // gone.
  EXPECT_EQ(elsewhere.database(), nullptr);
  EXPECT_EQ(KyDbOpened<KyDbObject>(elsewhere, OpenMode::Read).status(), Status::UnknownObject);
  EXPECT_EQ(openObjects(), std::vector{elsewhere});  // it was never closed, which is told once
  EXPECT_TRUE(openObjects().empty());
}

TEST_F(DbObject, HandlesLeadBackToTheObject) {
  const KyDbObjectId id = addLayer(L"Walls");
  const KyString handle = KyDbOpened<KyDbObject>(id, OpenMode::Read)->handleText();
  KyDbObjectId found;
  EXPECT_EQ(database.getKyDbObjectId(found, false, handle), Status::Ok);
  EXPECT_EQ(found, id);
  // An empty text, a handle not in use, a trailing blank and letters that are not hexadecimal are
  // all refused.
  for (const wchar_t* wrong : {L"", L"FFFFFF", L"12 ", L"xyz"}) {
    EXPECT_EQ(database.getKyDbObjectId(found, false, wrong), Status::UnknownObject);
    // On the first round found still holds the layer from above, so a failed search has to clear
    // it.
    EXPECT_TRUE(found.isNull());
  }
}

// Data of one application: the item with code 1001 names it, and the values after it belong to it.
KyDbXData group(const wchar_t* application, double value) {
  return {{1001, KyString(application)}, {1040, value}, {1070, std::int16_t{7}}};
}

TEST_F(DbObject, ExtendedDataStandsByApplication) {
  // Extended data is accepted only for registered applications, so both names are entered first.
  // THIRD is left out on purpose.
  KyDbOpened<KyDbRegAppTable> applications(database.symbolTableId(SymbolTable::RegApp), OpenMode::Write);
  for (const wchar_t* name : {L"FIRST", L"SECOND"}) {
    auto record = std::make_unique<KyDbRegAppTableRecord>();
    (void)record->setName(name);
    ASSERT_TRUE(applications->add(std::move(record)));
  }
  applications.close();
  KyDbOpened<KyDbObject> layer(addLayer(L"Walls"), OpenMode::Write);
  EXPECT_EQ(layer->setExtendedData(group(L"THIRD", 3.0)), Status::UnknownApplication);
  EXPECT_EQ(layer->setExtendedData({{1040, 1.0}}), Status::InvalidInput);
  EXPECT_EQ(layer->setExtendedData(group(L"FIRST", 1.0)), Status::Ok);
  EXPECT_EQ(layer->setExtendedData(group(L"SECOND", 2.0)), Status::Ok);
  // The name is matched without regard to case. The new group takes the place of the old one,
  // ahead of SECOND, and brings its own spelling.
  EXPECT_EQ(layer->setExtendedData(group(L"first", 1.5)), Status::Ok);

  EXPECT_EQ(layer->extendedData(L"SECOND"), group(L"SECOND", 2.0));
  KyDbXData all = group(L"first", 1.5);
  for (const KyDbXDataItem& item : group(L"SECOND", 2.0)) all.push_back(item);
  EXPECT_EQ(layer->extendedData(), all);
  EXPECT_EQ(std::unique_ptr<KyDbObject>(layer->clone())->extendedData(), all);

  // A name without values removes the data of that application and leaves the others alone.
  EXPECT_EQ(layer->setExtendedData({{1001, KyString(L"FIRST")}}), Status::Ok);
  EXPECT_EQ(layer->extendedData(), group(L"SECOND", 2.0));

  KyDbXData several;  // of one application twice: the last one counts
  for (const KyDbXData& one : {group(L"Second", 3.0), group(L"FIRST", 4.0), group(L"SECOND", 5.0)}) {
    several.insert(several.end(), one.begin(), one.end());
  }
  EXPECT_EQ(layer->setExtendedData(several), Status::Ok);
  // The last SECOND supplies the value 5, but it stands before FIRST, although it was given after
  // it.
  all = group(L"SECOND", 5.0);
  for (const KyDbXDataItem& item : group(L"FIRST", 4.0)) all.push_back(item);
  EXPECT_EQ(layer->extendedData(), all);
}

TEST_F(DbObject, ExtensionDictionaryIsMadeWhenAskedFor) {
  KyDbOpened<KyDbObject> layer(addLayer(L"Walls"), OpenMode::Write);
  EXPECT_TRUE(layer->extensionDictionaryId().isNull());
  const KyDbObjectId id = layer->extensionDictionaryId(true);
  KyDbOpened<KyDbDictionary> dictionary(id, OpenMode::Write);
  ASSERT_TRUE(dictionary);
  EXPECT_EQ(dictionary->ownerId(), layer->objectId());
  EXPECT_EQ(layer->extensionDictionaryId(true), id);
  // A record outside a drawing gets no dictionary, even when it asks for one to be made.
  EXPECT_TRUE(KyDbLayerTableRecord().extensionDictionaryId(true).isNull());
}

// An object whose place in its drawing finds no memory, and one that a container can't enter into its lists.
TEST_F(DbObject, IsItsMakersAgainWhenItsDrawingCannotKeepIt) {
  struct Line final : KyDbLine {
    // Throws while append is under way, to imitate running out of memory at that point.
    void becameResident() override { throw std::bad_alloc(); }
  };
  {
    const KyDbOpened<KyDbBlockTableRecord> space(database.modelSpaceId(), OpenMode::Write);
    EXPECT_THROW((void)space->append(std::make_unique<Line>()), std::bad_alloc);
  }
  auto polyline = std::make_unique<KyDb3dPolyline>();
  for (double x : {1.0, 2.0}) {
    auto vertex = std::make_unique<KyDb3dPolylineVertex>(KyGePoint3d{x, 0, 0});
    ASSERT_EQ(polyline->appendVertex(vertex), Status::Ok);
  }
  // Counted after the failed append above, so the comparison concerns the polyline alone.
  const int before = database.objectCount();
  KyDbObjectId id;
  const auto enter = []() -> Status { throw std::bad_alloc(); };
  // The last argument is called while the object is being added. When it throws, the polyline and
  // its vertices have to leave the drawing again, and the caller still owns them.
  EXPECT_THROW((void)database.addObject(polyline.get(), id, database.modelSpaceId(), enter), std::bad_alloc);
  EXPECT_EQ(database.objectCount(), before);
  EXPECT_FALSE(polyline->isResident());

  const KyDbOpened<KyDbBlockTableRecord> space(database.modelSpaceId(), OpenMode::Write);
  const KyDbOpened<KyDb3dPolyline> added = space->append(std::move(polyline));
  ASSERT_TRUE(added);
  // The same polyline can now be added in the normal way. It counts as three objects: itself and
  // its two vertices.
  EXPECT_EQ(database.objectCount(), before + 3);
}

}  // namespace
