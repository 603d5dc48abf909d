/*
 * Drives the posting functions with an element whose hooks log their own names, and checks what
 * reaches the model space block, which ids come back and what the design file counts. The fixture
 * opens the block for writing and hands it to the functions through target, together with the
 * design file. Its destructor then requires that no loose or open object is left behind, so each
 * test is a leak check too.
 */
#include "core/session/posting.h"

#include <gtest/gtest.h>

#include "core/session/session.h"
#include "core/session/trans_context.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/database/db_database.h"
#include "platform/host/runtime/services.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/module_fixture.h"

namespace {

std::unique_ptr<KyDbEntity> line() { return std::make_unique<KyDbLine>(KyGePoint3d{0, 0, 0}, KyGePoint3d{1, 0, 0}); }

MsDwgEntities lines(int count) {
  MsDwgEntities entities;
  while (count-- > 0) entities.push_back(line());
  return entities;
}

// Tells which hooks ran, in order, and can refuse in one of them.
struct Element : MsPostedElement {
  std::string calls;
  std::string failing;
  // Logs the hook's name, with a blank between names, and refuses only if it is the one stored in
  // failing. An empty failing matches no hook, so by default they all succeed.
  Status call(const char* name) {
    calls += calls.empty() ? name : std::string(" ") + name;
    return failing == name ? Status::InvalidIndex : Status::Ok;
  }
  // Makes lines in one of its hooks.
  const char* maker = "";
  // The names are compared as text through string_view, because comparing two char pointers would
  // compare addresses. The object is filled in before the status is decided.
  Status make(const char* hook, std::unique_ptr<KyDbObject>& object) {
    if (maker == std::string_view(hook)) object = line();
    return call(hook);
  }
  // Here the element puts its line into the block itself and hands back only the id, so the caller
  // has nothing left to append.
  Status append(const char* hook, KyDbBlockTableRecord& block, KyDbObjectIdArray& ids) {
    if (maker == std::string_view(hook)) ids.append(appendCountedEntityWithId(&block, line())->objectId());
    return call(hook);
  }
  Status toDwgEntities(MsDwgEntities& entities) override {
    if (maker == std::string_view("entities")) entities = lines(2);
    return call("entities");
  }
  Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override { return make("entity", object); }
  Status appendToDwg(KyDbBlockTableRecord& block, KyDbObjectIdArray& ids) override {
    return append("append", block, ids);
  }

  Status applyToDwgObjects(const MsOpenEntities& list) override {
    EXPECT_FALSE(list.empty());
    return call("openList");
  }
  Status finishDwgObject(KyDbObject& object) override {
    // The object must already be resident, which means this hook runs after the append and not
    // before it.
    EXPECT_TRUE(object.isResident());
    return call("open");
  }
};

struct PostingTest : ModuleFixture {
  PostingTest() {
    // The baseline is taken before the block is opened, and the destructor compares against it
    // instead of against zero.
    looseAtStart = looseObjectCount();
    block = KyDbOpened<KyDbBlockTableRecord>(drawing.modelSpaceId(), OpenMode::Write);
    // A borrowed pointer: block has to stay open for as long as target is used.
    target.block = block.get();
    target.file = &file;
  }
  ~PostingTest() override {
    EXPECT_EQ(looseObjectCount(), looseAtStart);
    // Closed by hand, since the member itself would be destroyed only after this body and the
    // block would still show up as open in the next check.
    block.close();
    EXPECT_TRUE(openObjects().empty());
  }
  int looseAtStart = 0;
  KyDbDatabase drawing;
  FakeDesignFile file;
  // Declared after drawing and file, so it is destroyed before the two objects it points to.
  MsTransContext context{&drawing, &file, TransDirection::Import, nullptr};
  KyDbOpened<KyDbBlockTableRecord> block;
  MsPostTarget target;
  Element element;
  KyDbObjectIdArray ids;
};

TEST_F(PostingTest, AnElementIsAskedUntilItMadeSomething) {
  const KyGeMatrix3d move = KyGeMatrix3d::translation({10, 0, 0});
  target.transform = &move;
  // The hooks are asked in the order list, single object, own append, and the asking ends at the
  // first one that makes something. A list is finished by openList and a single object by open,
  // while nothing follows an append of the element's own.
  struct {
    const char* maker;
    int made;
    const char* calls;
  } cases[] = {{"entities", 2, "entities openList"},
               {"entity", 1, "entities entity open"},
               {"append", 1, "entities entity append"}};
  for (const auto& c : cases) {
    element.calls.clear();
    element.maker = c.maker;
    // ids keeps growing from round to round, so only the difference is compared.
    const int before = ids.length();
    EXPECT_EQ(convertElement(element, target, ids), Status::Ok);
    EXPECT_EQ(ids.length(), before + c.made) << c.maker;
    EXPECT_EQ(element.calls, c.calls);
  }
  for (const KyDbObjectId id : ids) {  // each was moved, and moved once
    EXPECT_EQ((KyDbOpened<KyDbLine>(id, OpenMode::Read)->startPoint()), (KyGePoint3d{10, 0, 0}));
  }
  // 2 + 1 + 1 lines from the three rounds, including the one that the element appended itself.
  EXPECT_EQ(file.getPostedCount(), 4u);
}

TEST_F(PostingTest, TheTransformPlacesWhatIsPosted) {
  KyGeMatrix3d move = KyGeMatrix3d::translation({10, 0, 0});
  target.transform = &move;
  ASSERT_EQ(postConvertedEntity(&element, line(), target, ids), Status::Ok);
  MsDwgEntities entities = lines(1);
  ASSERT_EQ(postConvertedEntities(&element, entities, target, ids), Status::Ok);
  // The lines start at the origin, so moving them once gives x = 10; moving them twice would give
  // 20.
  for (KyDbObjectId id : ids)
    EXPECT_EQ((KyDbOpened<KyDbLine>(id, OpenMode::Read)->startPoint()), (KyGePoint3d{10, 0, 0}));
}

TEST_F(PostingTest, ARefusingHookKeepsTheEntityButNotItsId) {
  // This hook runs once the line is in the block. Its refusal is returned as it is and withholds
  // the id, but the line is neither removed nor uncounted.
  element.failing = "open";
  EXPECT_EQ(postConvertedEntity(&element, line(), target, ids), Status::InvalidIndex);
  EXPECT_EQ(ids.length(), 0);
  EXPECT_EQ(block->entityIds().size(), 1u);
  EXPECT_EQ(element.calls, "open");
  EXPECT_EQ(file.state.posted.size(), 1u);
}

TEST_F(PostingTest, MissingPartsAreRefusedAndNothingLeaks) {
  // A null entity means there is nothing to post and succeeds, whereas a missing element is an
  // error.
  EXPECT_EQ(postConvertedEntity(&element, nullptr, target, ids), Status::Ok);
  EXPECT_EQ(postConvertedEntity(nullptr, line(), target, ids), Status::InvalidInput);
  MsDwgEntities entities = lines(3);
  // The gap in the middle ends the list: one line has been posted and its id returned, and
  // openList is not called.
  entities[1].reset();
  EXPECT_EQ(postConvertedEntities(&element, entities, target, ids), Status::InvalidInput);
  EXPECT_EQ(ids.length(), 1);
  EXPECT_EQ(element.calls, "");
  EXPECT_EQ(appendCountedEntity(nullptr, static_cast<KyDbEntity*>(nullptr)), Status::MissingObject);
}

TEST_F(PostingTest, OnlyPlainTextsAreListedForTheHostsAlignment) {
  // Posted first, so the single entry counted later can only come from the plain text.
  ASSERT_EQ(postConvertedEntity(&element, std::make_unique<KyDbAttributeDefinition>(), target, ids), Status::Ok);
  EXPECT_EQ(file.getImportedTexts().length(), 0);
  ASSERT_EQ(postConvertedEntity(&element, std::make_unique<KyDbText>(), target, ids), Status::Ok);
  EXPECT_EQ(file.getImportedTexts().length(), 1);
}

std::uint8_t collectReports(MsReportRecord* record, void* data) {
  // The record is copied, as the callback only gets a pointer to it. data is the vector that was
  // passed to MsReportScope.
  static_cast<std::vector<MsReportRecord>*>(data)->push_back(*record);
  return 1;
}

TEST_F(PostingTest, TheLimitStopsTheNextEntityAndTellsTheHostOnce) {
  std::vector<MsReportRecord> reports;
  MsReportScope scope(collectReports, &reports);
  setImportElementLimit(10);
  // 9 plus the next line makes exactly 10, which is still within the limit and reports nothing.
  // Only the post after that is refused.
  file.setPostedCount(9);
  EXPECT_EQ(postConvertedEntity(&element, line(), target, ids), Status::Ok);
  EXPECT_FALSE(isElementLimitReached());
  EXPECT_TRUE(reports.empty());

  EXPECT_EQ(postConvertedEntity(&element, line(), target, ids), Status::LimitReached);
  // This report is there while the scope is still open; it does not wait for the scope's end.
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_EQ(reports[0].kind, MsReportRecord::Kind::ElementLimit);
  EXPECT_EQ(reports[0].text, file.getFileName());

  addElementCount(1);  // linetypes may pass the limit
  EXPECT_TRUE(isElementLimitReached());
  // Zero means no limit, so posting works again although the count is already past 10.
  setImportElementLimit(0);
  EXPECT_EQ(postConvertedEntity(&element, line(), target, ids), Status::Ok);
}

TEST_F(PostingTest, AListStopsAtTheLimit) {
  setImportElementLimit(1);
  MsDwgEntities entities = lines(3);
  // The first line uses up the limit and the second is refused. The list is emptied all the same,
  // so the caller keeps no unposted lines, and openList is skipped even for the line that stays.
  EXPECT_EQ(postConvertedEntities(&element, entities, target, ids), Status::LimitReached);
  EXPECT_TRUE(entities.empty());
  EXPECT_EQ(ids.length(), 1);  // the first one stays
  EXPECT_EQ(element.calls, "");

  // Now the limit is used up before the list starts, so not even its first line is posted.
  entities = lines(1);
  EXPECT_EQ(postConvertedEntities(&element, entities, target, ids), Status::LimitReached);
  EXPECT_TRUE(entities.empty());
  EXPECT_EQ(block->entityIds().size(), 1u);
}

}  // namespace
