// Ids, names and the translation state of a V8 file; no file on disk is needed for them.
#include "core/values/names.h"
#include "tests/v8/file/file_fixture.h"
#include "v8/file/link_tree.h"
#include "v8/file/table.h"

namespace {

// Tests the bookkeeping that an MsDatabase does during a translation: which ids elements get,
// which objects belong to them, which names are taken, and how this state is saved and dropped. A
// context sets the direction and starts the state; wrappers are then registered and looked up
// through the file. The tests call the file directly on an empty MsDatabase, so the expected
// numbers start from a known point, and most depend on the order of the calls before them. Tables
// and link trees are checked alone at the end. The constant is the largest signed 64-bit number,
// where the ids of imports begin.
constexpr std::uint64_t kTopId = 0x7FFFFFFFFFFFFFFF;
KyDbObjectId object(std::uint64_t number) { return KyDbObjectId::fromU64(number); }

class V8State : public V8FileFixture {
 protected:
  MsDatabase file;
};

TEST_F(V8State, ImportsCountIdsDownAndExportsUpPastThoseThatWrappersBring) {
  // Declared before the contexts, so that they outlive them: the registry answers with pointers to
  // these objects.
  Wrapper imported, brought, exported;
  {
    const MsTransContext context(nullptr, &file, TransDirection::Import, nullptr);
    file.registerElement(imported);
  }
  const MsTransContext context(nullptr, &file, TransDirection::Export, nullptr);
  brought.setElementId(500);
  // Brings its own id 500, which is kept, and the next export id continues at 501. The imported id
  // at the top of the range does not count here; otherwise there would be no higher number left.
  file.registerElement(brought);
  file.registerElement(exported);
  EXPECT_EQ(imported.getElementId(), kTopId);
  EXPECT_EQ(exported.getElementId(), 501u);
  EXPECT_EQ(file.findElement(kTopId), &imported);  // the end of a conversion leaves the registry alone
  EXPECT_EQ(file.nextElementId(TransDirection::Import), kTopId - 1);
}

TEST_F(V8State, ComponentsAreKnownByTypeOwnerRankAndDgnId) {
  const MsTransContext context(nullptr, &file, TransDirection::Export, nullptr);
  Wrapper cell(dgntype::kCell, 1001), header(dgntype::kTableHeader, 2000);
  for (std::uint64_t dgnId : {1002, 1003, 1004}) cell.addChild(std::make_unique<Wrapper>(dgntype::kArc, dgnId));
  // Gives ids to the children too. Their DGN ids can be resolved from now on, but findElement()
  // does not answer for a child until the cell is marked as converted.
  file.registerWrapperTree(cell);
  const std::uint64_t second = file.findDependencyTarget(1003);
  EXPECT_EQ(second, cell.getChild(1)->getElementId());
  EXPECT_EQ(file.findElement(second), nullptr);

  file.registerElement(cell);
  file.registerElement(header);
  std::uint64_t owner = 0;
  std::uint32_t type = 0, count = 0, rank = 0;
  ASSERT_TRUE(file.findElementType(second, type) && file.findTableEntryRank(second, owner, count, rank));
  // The rank counts from 1: the arc with DGN id 1003 is child 1 by index and entry 2 of 3.
  EXPECT_EQ(std::tuple(type, owner, count, rank), std::tuple(dgntype::kArc, cell.getElementId(), 3u, 2u));
  EXPECT_FALSE(file.findLinkedId(cell.getElementId(), owner));
  // A table header is no target for dependencies even though it has been registered.
  EXPECT_EQ(file.findDependencyTarget(2000), 0u);

  // Marks the whole tree through its root, just as unregistering the root below removes the
  // children with it.
  file.markConverted(cell);
  EXPECT_TRUE(file.isConverted(second));
  EXPECT_EQ(file.findElement(second), cell.getChild(1));
  file.unregisterElement(cell);
  EXPECT_EQ(file.findElement(second), nullptr);
}

TEST_F(V8State, AnElementWithSeveralObjectsAnswersTheLowestFirst) {
  // Given out of order and with 30 twice, the objects are kept once each in ascending order, so
  // the first is 30 whatever came first.
  for (std::uint64_t number : {90, 30, 60, 30}) file.setDwgIdForElement(7, object(number));
  KyDbObjectId first;
  KyDbObjectIdArray all;
  std::uint64_t element = 0;
  ASSERT_TRUE(file.findDwgIdForElement(7, first) && file.findDwgIdsForElement(7, all));
  EXPECT_EQ(first, object(30));
  EXPECT_EQ(std::vector(all.begin(), all.end()), (std::vector{object(30), object(60), object(90)}));
  EXPECT_FALSE(file.findDwgIdForElement(8, first));
  EXPECT_FALSE(file.findElementIdForDwgId(object(30), element));  // the other direction is recorded apart

  KyDbObjectIdArray single;
  single.append(object(99));
  // Replaces the whole list, while the singular setter above adds to it.
  file.setDwgIdsForElement(7, single);
  ASSERT_TRUE(file.findDwgIdsForElement(7, all));
  EXPECT_EQ(std::vector(all.begin(), all.end()), std::vector{object(99)});
}

TEST_F(V8State, ASnapshotCopiesTheStateAndTakesThePendingElements) {
  auto* waiting = new Wrapper;
  file.registerElement(*waiting);
  // Noted now because the wrapper will be deleted by the reset and must not be asked for its id
  // afterwards.
  const std::uint64_t id = waiting->getElementId();
  // Ownership passes to the file here, which is why nothing in this test deletes the wrapper.
  file.addPendingElement(*waiting, MsDatabase::Ownership::Taken);
  file.conversionData<int>() = 5;
  EXPECT_EQ(file.legalizeBlockName(L"Door", NameSide::Host), L"Door");

  // The pending elements move into the snapshot, since two owners would delete them twice. Names
  // and conversion data are copied, so Door is still taken in the file.
  auto snapshot = file.snapshotTransState();
  EXPECT_EQ(file.getPendingElementCount(), 0u);
  EXPECT_EQ(file.legalizeBlockName(L"Door", NameSide::Host), L"Door$1");
  file.conversionData<int>() = 6;

  file.restoreTransState(std::move(snapshot));
  EXPECT_EQ(file.getPendingElementAt(0), waiting);
  // Door$1 was also handed out after the snapshot. Restoring forgets that, or the answer would now
  // be Door$2.
  EXPECT_EQ(file.legalizeBlockName(L"Door", NameSide::Host), L"Door$1");
  EXPECT_EQ(file.conversionData<int>(), 5);

  file.resetTransState();
  EXPECT_EQ(file.findElement(id), nullptr);  // it was deleted
  EXPECT_EQ(file.legalizeBlockName(L"Door", NameSide::Host), L"Door");
}

TEST_F(V8State, ANestedImportOfTheSameFileStartsAfreshAndLeavesNothing) {
  const MsTransContext outer(nullptr, &file, TransDirection::Import, nullptr);
  file.markLevelFailed(1);
  {
    // The inner context sets the state of the outer one aside: level 1 counts as convertible
    // inside. At its end the outer state returns, with the failure of level 1 and without that of
    // level 2.
    const MsTransContext inner(nullptr, &file, TransDirection::Import, nullptr);
    EXPECT_TRUE(file.isLevelConvertible(1));
    file.markLevelFailed(2);
  }
  EXPECT_FALSE(file.isLevelConvertible(1));
  EXPECT_TRUE(file.isLevelConvertible(2));
}

TEST_F(V8State, NamesFollowTheRulesOfTheirKindAndSide) {
  constexpr NameSide kHost = NameSide::Host, kDgn = NameSide::Dgn;
  const struct {  // in this order: each name stays taken
    // A pointer to the member to call, so that one table covers all kinds of names. Kinds may
    // share a register: FENCE as a multiline style gets a number because the line style Fence is
    // taken, while a block may be called A B although a layer is.
    KyString (MsDatabase::*legalize)(const KyString&, NameSide);
    NameSide side;
    KyString name, expected;
  } cases[] = {
      {&MsDatabase::legalizeLayerName, kHost, L"A:B", L"A B"},
      {&MsDatabase::legalizeLayerName, kHost, L"A;B", L"A B1"},
      {&MsDatabase::legalizeLayerName, kHost, L"x.y", L"x.y"},
      {&MsDatabase::legalizeLayerName, kDgn, L"x.y", L"x y"},
      {&MsDatabase::legalizeBlockName, kHost, L"A B", L"A B"},
      {&MsDatabase::legalizeBlockName, kDgn, L" a&b ", L"a b"},
      {&MsDatabase::legalizeBlockName, kDgn, L"Window 1,2", L"Window 1 2"},
      {&MsDatabase::legalizeBlockName, kDgn, L"Window 1=2", L"Window 1 2$1"},
      {&MsDatabase::legalizeGroupName, kHost, L"Plan (1)", L"Plan  1"},
      {&MsDatabase::legalizeLineStyleName, kDgn, L"Fence", L"Fence"},
      {&MsDatabase::legalizeMLineStyleName, kDgn, L"FENCE", L"FENCE1"},
      {&MsDatabase::legalizeLineStyleName, kDgn, KyString(70, L'x'), KyString(62, L'x')},
      {&MsDatabase::legalizeTagName, kDgn, L"", L""},
      {&MsDatabase::legalizeTagName, kHost, L"", L"1"},
      {&MsDatabase::legalizeTagName, kHost, L"a/b", L"a/b"},
      {&MsDatabase::legalizeExportName, kHost, L"Main", L"Main"},
      {&MsDatabase::legalizeExportName, kHost, L"MAIN", L"MAIN1"},
      {&MsDatabase::legalizeViewName, kDgn, L"a/b", L"a/b"},
      {&MsDatabase::legalizeUcsName, kHost, L"a/b", L"a b"},
  };
  // Characters that are not allowed become spaces and can make two names equal: A:B and A;B both
  // give A B, so the second becomes A B1. Blocks put a dollar sign before the number.
  for (const auto& c : cases) EXPECT_EQ((file.*c.legalize)(c.name, c.side), c.expected);
  EXPECT_EQ(file.nextAnonymousName(), L"Anonym0");
  EXPECT_EQ(file.nextAnonymousName(), L"Anonym1");
  // Views have a counter of their own, which the two names before did not advance.
  EXPECT_EQ(file.nextAnonymousViewName(), L"Anonym0");
  EXPECT_EQ(limitLineStyleDescription(KyString(60, L'x'), kHost).length(), 47u);
  EXPECT_EQ(limitGroupDescription(KyString(2000, L'x'), kDgn).length(), 2000u);
}

TEST_F(V8State, TheNamesOfADrawingAreTakenButForThoseThatEveryDrawingHas) {
  drawing.addBlock(L"Door");
  ASSERT_EQ(file.collectDwgSymbolNames(drawing.database), Status::Ok);
  EXPECT_EQ(file.legalizeBlockName(L"DOOR", NameSide::Host), L"DOOR$1");
  // Names from the drawing are taken on the host side only; the DGN side still gives DOOR out as
  // it is.
  EXPECT_EQ(file.legalizeBlockName(L"DOOR", NameSide::Dgn), L"DOOR");
  EXPECT_EQ(file.legalizeLineStyleName(L"Continuous", NameSide::Host), L"Continuous1");
  // The layer 0 and the style Standard may be reused under their own names, whereas Continuous
  // above counts as taken.
  EXPECT_EQ(file.legalizeLayerName(L"0", NameSide::Host), L"0");
  EXPECT_EQ(file.legalizeDimStyleName(L"STANDARD", NameSide::Host), L"STANDARD");
  EXPECT_FALSE(file.hasDwgTextStyleName(L"Standard"));

  // The percent sign has to pass through the numbering as plain text. Comparison ignores case, so
  // 100%S1 blocks 100%s1 and the next free name is 100%s2.
  for (const wchar_t* name : {L"100%s", L"100%S1"}) file.setDwgTextStyleIdForName(name, object(1));
  EXPECT_EQ(file.makeUniqueTextStyleName(L"100%s"), L"100%s2");
  EXPECT_EQ(file.makeUniqueTextStyleName(L"100%s"), L"100%s2");  // only asked, not taken
  EXPECT_EQ(file.makeUniqueTextStyleName(L""), L"Anonym1");
}

TEST_F(V8State, ALinetypeIsNamedByTheMappingElseByItsStyle) {
  file.applyNameMapping({{L"Fence", L"DASHED"}, {L"3", L"DGN3"}}, {{L"fence", L"DASHED"}, {L"3", L""}});
  bool isUsers = false;
  // Fence stands in both lists, and the answer counts as the user's.
  EXPECT_EQ(file.resolveDwgLinetypeName(L"FENCE", isUsers), L"DASHED");
  EXPECT_TRUE(isUsers);
  EXPECT_EQ(file.resolveDwgLinetypeName(L"3", isUsers), L"DGN3");
  // The flag is written on each call, so the true from FENCE does not linger.
  EXPECT_FALSE(isUsers);
  // A style that neither list knows gives its own name, with the forbidden character replaced.
  EXPECT_EQ(file.resolveDwgLinetypeName(L"a<b", isUsers), L"a b");
}

TEST(V8Table, RefusesATakenIdBeforeATakenNameAndKeepsNothingOfARefusedEntry) {
  struct Entry : MsTableEntry {
    // Id and name are set before the entry reaches the table, which checks both when it is added.
    Entry(std::uint64_t id, const KyString& name) : MsTableEntry(dgntype::kTableEntry) {
      setElementId(id);
      setName(name);
    }
  } first(1, L"a"), sameId(1, L"b"), sameName(2, L"a"), otherCase(2, L"A");
  MsTable table;
  EXPECT_EQ(table.add(first), MsTable::Added::Yes);
  // Both the id and the name are taken here, and the id is reported.
  EXPECT_EQ(table.add(first), MsTable::Added::IdTaken);
  EXPECT_EQ(table.add(sameId), MsTable::Added::IdTaken);
  EXPECT_EQ(table.add(sameName), MsTable::Added::NameTaken);
  // The refused entry before had the same id 2, so a refusal must not reserve it. Names differ by
  // case in this table, unlike those that the file legalizes.
  EXPECT_EQ(table.add(otherCase), MsTable::Added::Yes);
  EXPECT_EQ(table.findEntry(KyString(L"b")), nullptr);
  EXPECT_EQ(table.findEntry(2), &otherCase);
}

TEST(V8LinkTrees, AnElementHasOneTreeUnderOneFolder) {
  MsLinkTreeCache cache;
  // The first call makes the tree with its folder, and the URL becomes the second node. The later
  // call for 9 must return this tree, or there would be one node instead of two.
  cache.findOrCreate(9).addNode({MsLinkTreeNode::kUrl, L"https://example.org"});
  cache.findOrCreate(4);
  const auto& nodes = cache.findOrCreate(9).getNodes();
  ASSERT_EQ(nodes.size(), 2u);
  EXPECT_EQ(nodes[0].kind, L"LinkFolder");
  // In order of creation, not sorted by id.
  EXPECT_EQ(cache.getElementIds(), (std::vector<std::uint64_t>{9, 4}));
  EXPECT_EQ(cache.find(5), nullptr);
}

}  // namespace
