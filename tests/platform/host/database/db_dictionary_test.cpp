/*
 * Exercises the named containers of a drawing and what is kept in them: dictionaries, xrecords,
 * groups, multiline styles and layouts. The tests share a fixture that gives each of them a fresh
 * database, and they reach objects through handles that close at the end of their scope. The
 * layout test also depends on a current drawing, which has to be set before the manager is used.
 * Conversion between drawing units is checked last, without a database.
 */
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "tests/support/host_fixture.h"

namespace {

// The database is a member, so it is built after the host fixture is ready and is gone before the
// fixture is taken down.
class DbDictionary : public HostFixture {
 protected:
  KyDbDatabase database;
};

TEST_F(DbDictionary, KeepsNamesAndTheirOrder) {
  KyDbOpened<KyDbDictionary> dictionary(database.namedObjectsId(), OpenMode::Write);
  // A new drawing may already have entries here, so the new ones are counted from this index.
  const int before = dictionary->numEntries();
  const KyDbObjectId zebra = dictionary->setAt(L"Zebra", std::make_unique<KyDbXrecord>())->objectId();
  const KyDbObjectId ant = dictionary->setAt(L"ant", std::make_unique<KyDbXrecord>())->objectId();
  EXPECT_EQ(dictionary->setAt(L"ZEBRA", std::make_unique<KyDbXrecord>()).status(), Status::DuplicateKey);
  // Entries stand in the order in which they were added: Zebra comes first although ant precedes
  // it in the alphabet.
  EXPECT_EQ(dictionary->entries()[static_cast<std::size_t>(before)].id, zebra);

  KyString name;
  EXPECT_EQ(dictionary->setName(L"ant", L"zebra"), Status::DuplicateKey);
  // Only the case changes, so the entry does not collide with itself.
  EXPECT_EQ(dictionary->setName(L"ant", L"Ant"), Status::Ok);
  EXPECT_EQ(dictionary->nameAt(ant, name), Status::Ok);
  EXPECT_EQ(name, L"Ant");
  EXPECT_EQ(dictionary->remove(L"zebra"), Status::Ok);
  EXPECT_EQ(dictionary->nameAt(zebra, name), Status::KeyNotFound);
  // A removed name is free again, even for an object of another class.
  EXPECT_TRUE(dictionary->setAt(L"Zebra", std::make_unique<KyDbGroup>()));
  KyDbXrecord* wrongClass = nullptr;
  EXPECT_EQ(dictionary->getAt(L"Zebra", wrongClass, OpenMode::Read), Status::OtherClass);
}

TEST_F(DbDictionary, XrecordTakesValuesThatFitTheirCodes) {
  KyDbXrecord record;
  EXPECT_EQ(record.setItems({{1, KyString(L"text")}, {70, std::int16_t{1}}, {90, 2}, {280, std::int8_t{3}}}),
            Status::Ok);
  // Code 70 takes a 16-bit integer and a plain int is refused. The record then still has its four
  // earlier items.
  EXPECT_EQ(record.setItems({{70, 1}}), Status::InvalidInput);
  EXPECT_EQ(record.items().size(), 4u);
}

TEST_F(DbDictionary, GroupKnowsItsNameAndMembers) {
  KyDbOpened<KyDbDictionary> groups(database.groupDictionaryId(), OpenMode::Write);
  auto group = groups->setAt(L"Stairs", std::make_unique<KyDbGroup>());
  EXPECT_EQ(group->name(), L"Stairs");
  EXPECT_EQ(group->appendMember(database.layerZeroId()), Status::Ok);
  EXPECT_EQ(group->appendMember(database.layerZeroId()), Status::AlreadyInGroup);
}

TEST_F(DbDictionary, MultilineElementsGoFromTheLargestOffsetDown) {
  KyDbMlineStyle style;
  for (double offset : {0.0, 2.0, -1.0, 2.0, 1.0})
    ASSERT_EQ(style.addElement(offset, KyCmColor(), database.byLayerLinetypeId()), Status::Ok);
  // A refused element must leave nothing behind, as the list below has just the five offsets from
  // the loop.
  EXPECT_EQ(style.addElement(0.0, KyCmColor(), KyDbObjectId()), Status::InvalidInput);
  std::vector<double> offsets;
  for (int i = 0; i < style.numElements(); ++i) {
    KyCmColor color;
    KyDbObjectId linetype;
    // emplace_back adds a zero and returns a reference to it, which getElementAt then fills.
    ASSERT_EQ(style.getElementAt(i, offsets.emplace_back(), color, linetype), Status::Ok);
  }
  EXPECT_EQ(offsets, (std::vector{2.0, 2.0, 1.0, 0.0, -1.0}));
}

TEST_F(DbDictionary, LayoutManagerKeepsLayoutsAndBlocksTogether) {
  KyDbLayoutManager& manager = *hostServices().layoutManager();
  auto hasBlock = [&](const wchar_t* name) {
    return KyDbOpened<KyDbBlockTable>(database.symbolTableId(SymbolTable::Block), OpenMode::Read)->has(name);
  };
  // Makes this database the one the manager works on, until the matching clear call.
  kydbDoSetupForLayouts(&database);
  EXPECT_EQ(manager.deleteLayout(L"Model"), Status::Refused);
  EXPECT_EQ(manager.deleteLayout(L"Layout2"), Status::Ok);
  // Deleting a layout also takes away the block that held its contents.
  EXPECT_FALSE(hasBlock(L"*Paper_Space0"));
  EXPECT_EQ(manager.deleteLayout(L"Layout2"), Status::KeyNotFound);
  EXPECT_EQ(manager.renameLayout(L"Layout1", L"Ground floor"), Status::Ok);
  KyDbObjectId layout, block;
  EXPECT_EQ(manager.createLayout(L"GROUND FLOOR", layout, block), Status::DuplicateKey);
  EXPECT_EQ(manager.createLayout(L"First floor", layout, block), Status::Ok);
  EXPECT_TRUE(hasBlock(L"*Paper_Space0"));  // the first free name again
  kydbClearSetupForLayouts(&database);
  EXPECT_EQ(manager.renameLayout(L"First floor", L"Attic"), Status::InvalidInput);  // no drawing to work on

  KyDbOpened<KyDbLayout> sheet(layout, OpenMode::Write);
  EXPECT_EQ(sheet->blockRecord(), block);
  // A new layout has no viewport. The two calls below give it its first one, so the next viewport
  // appended to the block gets number 2.
  EXPECT_TRUE(sheet->getViewportArray().isEmpty());
  EXPECT_EQ(sheet->initialize(), Status::Ok);
  EXPECT_EQ(kydbEndPlotInitialize(sheet.get()), Status::Ok);
  ASSERT_EQ(sheet->getViewportArray().length(), 1);
  KyDbOpened<KyDbBlockTableRecord> paper(block, OpenMode::Write);
  auto window = paper->append(std::make_unique<KyDbViewport>());
  EXPECT_EQ(window->number(), 2);
}

TEST_F(DbDictionary, UnitsConvertWithinTheKnownCodes) {
  double factor = 0.0;
  EXPECT_EQ(kydbGetUnitsConversion(1, 6, factor), Status::Ok);
  EXPECT_DOUBLE_EQ(factor, 0.0254);
  EXPECT_EQ(kydbGetUnitsConversion(5, 4, factor), Status::Ok);
  // The factor turns a length in the first unit into the second, so 5 to 4 gives 10 and not 0.1.
  EXPECT_DOUBLE_EQ(factor, 10.0);
  EXPECT_EQ(kydbGetUnitsConversion(0, 6, factor), Status::UnknownUnits);
  EXPECT_EQ(kydbGetUnitsConversion(6, 21, factor), Status::UnknownUnits);
}

}  // namespace
