/*
 * Hands made-up elements to convertModelElement and checks what becomes of them: whether they are
 * converted, marked in the file, set aside as pending, or not looked at because the walk stops.
 * The fake file counts the calls that reach it and answers questions about levels and draw order,
 * while the fake walk replaces the conversion by one that just hands out ids. The counters, ids
 * and draw order keys add up from call to call within a test, and each test starts with a fixture
 * of its own.
 */
#include "v8/translate/model_walk.h"

#include <gtest/gtest.h>

#include "core/session/trans_context.h"
#include "platform/host/database/db_database.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/module_fixture.h"
#include "v8/element/element_types.h"

namespace {

// With these defaults an element is converted at once and then released. A test changes just the
// fields that it is about.
struct Element : MsWalkedElement {
  std::uint32_t type = 3;
  std::uint64_t id = 1;
  bool flag31 = false, resolvable = true;
  std::uint32_t level = 1;

  std::uint32_t getType() const override { return type; }
  std::uint64_t getElementId() const override { return id; }
  bool getHeaderFlag31() const override { return flag31; }
  bool isGraphic() const override { return type != dgntype::kNamedGroup && type != dgntype::kReference; }
  std::uint32_t getLevelId() const override { return level; }
  std::uint32_t getDisplayPriority() const override { return 50; }
  std::uint32_t getAttachmentOrdinal() const override { return 9; }
  bool dependenciesResolvable() override { return resolvable; }
};

// The one level that the fake file refuses to convert.
constexpr std::uint32_t kLostLevel = 13;

struct File : MsWalkedFile {
  bool cellLibrary = false;
  int converted = 0, pending = 0;
  std::unique_ptr<MsModelDrawOrder> order;

  bool isCellLibrary() const override { return cellLibrary; }
  bool isLevelConvertible(std::uint32_t level) const override { return level != kLostLevel; }
  // Level 1 gives 100, which can't be mistaken for the element's own priority of 50 when the parts
  // of a key are checked.
  std::uint32_t getLevelAttribute(std::uint32_t level) override { return level * 100; }
  const MsModelDrawOrder* findApplicationElement() const override { return order.get(); }
  void markConverted(MsWalkedElement&) override { ++converted; }
  void addPendingElement(MsWalkedElement&, Ownership) override { ++pending; }
};

struct Walk : MsModelWalk {
  using MsModelWalk::MsModelWalk;
  int objectsPerElement = 1, calls = 0;
  Status convertElement(MsWalkedElement&, KyDbObjectIdArray& ids) override {
    ++calls;
    // The ids of different calls don't meet as long as a call makes at most ten objects: the first
    // starts at 1010, the second at 1020.
    for (int i = 0; i < objectsPerElement; ++i) ids.append(KyDbObjectId::fromU64(1000 + calls * 10 + i));
    return Status::Ok;
  }
};

// Members are built in the order of their declaration, so the design must stay ahead of the
// context and the file ahead of the walk, which refer to them.
struct ModelWalkTest : ModuleFixture {
  FakeDesignFile design;
  MsTransContext context{nullptr, &design, TransDirection::Import, nullptr};
  File file;
  Walk walk{file};
  MsModelWalk::Fate fate{};
  using Source = MsModelWalk::Source;
  using Fate = MsModelWalk::Fate;
};

// A cell is converted even on the lost level, where a line is just marked. A reference is
// converted when it comes from a list but not from the walk, and a named group is kept for later.
TEST_F(ModelWalkTest, DecidesWhatIsConvertedNowLaterOrNever) {
  struct {
    std::uint32_t type, level;
    bool flag31, resolvable;
    Source source;
    bool converts, isMarked;
    Fate fate;
  } cases[] = {{3, 1, false, true, Source::Walk, true, false, Fate::Release},
               {3, 1, true, true, Source::Walk, false, true, Fate::Release},
               {3, kLostLevel, false, true, Source::Walk, false, true, Fate::Release},
               {dgntype::kCell, kLostLevel, false, true, Source::Walk, true, false, Fate::Release},
               {3, 1, false, false, Source::Walk, true, false, Fate::Pending},
               {dgntype::kReference, 1, false, true, Source::Walk, false, false, Fate::Release},
               {dgntype::kReference, 1, false, true, Source::List, true, false, Fate::Release},
               {dgntype::kNamedGroup, 1, false, true, Source::Walk, false, false, Fate::Keep}};
  for (const auto& c : cases) {
    Element element;
    element.type = c.type, element.level = c.level, element.flag31 = c.flag31, element.resolvable = c.resolvable;
    // The rows share one walk and one file, so these counts start anew for each. The count of
    // pending elements is left to add up.
    walk.calls = file.converted = 0;
    EXPECT_EQ(walk.convertModelElement(element, c.source, 0, fate), Status::Ok);
    // The flag compares as 0 or 1, so an element that is converted twice fails as well.
    EXPECT_EQ(walk.calls, c.converts) << c.type;
    EXPECT_EQ(file.converted, c.isMarked) << c.type;
    EXPECT_EQ(fate, c.fate) << c.type;
  }
  // Of the eight rows just the one with unresolvable dependencies may end up here.
  EXPECT_EQ(file.pending, 1);
}

TEST_F(ModelWalkTest, EveryObjectGetsAKeyWithThePlaceOfItsElement) {
  Element first, second;
  second.id = 2;
  ASSERT_EQ(walk.convertModelElement(first, Source::Walk, 7, fate), Status::Ok);
  walk.objectsPerElement = 3;
  ASSERT_EQ(walk.convertModelElement(second, Source::Walk, 3, fate), Status::Ok);
  // One object of the first element and three of the second make four keys. They stay in the order
  // of the calls, so the sequences read 7, 3, 3, 3 and aren't sorted.
  ASSERT_EQ(walk.drawOrderKeys().size(), 4u);
  EXPECT_EQ(walk.ids().length(), 4);
  for (std::size_t i = 0; i < 4; ++i) EXPECT_EQ(walk.drawOrderKeys()[i].sequence, i == 0 ? 7u : 3u);
  EXPECT_EQ(walk.drawOrderKeys()[0].levelPriority, 100u);
  EXPECT_EQ(walk.drawOrderKeys()[0].elementPriority, 50u);
}

TEST_F(ModelWalkTest, TheModelsDrawOrderPlacesReferencesAroundItsOwnElements) {
  // The 0 in the list holds the place of the model's own elements. So the line gets position 1,
  // the reference with id 80 gets 2, and the raster, whose id 1 isn't listed, gets -1.
  file.order = std::make_unique<MsModelDrawOrder>(MsModelDrawOrder{true, {70, 0, 80}});
  Element own, raster, above;
  raster.type = dgntype::kRasterReference;
  above.type = dgntype::kReference, above.id = 80;
  for (Element* element : {&own, &raster, &above})
    ASSERT_EQ(walk.convertModelElement(*element, Source::List, 0, fate), Status::Ok);
  EXPECT_EQ(walk.drawOrderKeys()[0].position, 1);
  EXPECT_EQ(walk.drawOrderKeys()[1].position, -1);
  EXPECT_EQ(walk.drawOrderKeys()[2].position, 2);
  EXPECT_EQ(walk.drawOrderKeys()[2].referenceOrder, 9u);
}

TEST_F(ModelWalkTest, StopsAtTheElementLimitBeforeConverting) {
  // The design's value of 6 is already past the limit of 5 when the element arrives, so the walk
  // must stop before it reaches convertElement.
  setImportElementLimit(5);
  design.setUserValue(6);
  Element element;
  EXPECT_EQ(walk.convertModelElement(element, Source::Walk, 0, fate), Status::LimitReached);
  EXPECT_EQ(walk.calls, 0);
}

TEST_F(ModelWalkTest, StopsWhenTheUserAsksTo) {
  Element element;
  hostServices().setUserBreak(1);
  // A break by the user gives the same status as the limit, so callers can't tell the two apart by
  // it.
  EXPECT_EQ(walk.convertModelElement(element, Source::Walk, 0, fate), Status::LimitReached);
  EXPECT_EQ(walk.calls, 0);
}

}  // namespace
