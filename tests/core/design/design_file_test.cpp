// What every open design file shares: colour tables, units, the model tree, small helpers on files and their names.
#include <gtest/gtest.h>

#include "core/session/model_tree.h"
#include "core/session/session.h"
#include "core/session/trans_context.h"
#include "core/values/text_helpers.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/module_fixture.h"

namespace {

TEST(ColorTable, HoldsTheDefaultColors) {
  // Index 300 is above the last byte-sized index and must still give a definite colour.
  struct {
    std::uint32_t index;
    MsRgb color;
  } cases[] = {{0, {255, 255, 255}},  {6, {255, 127, 0}},       {15, {0, 240, 240}}, {22, {240, 122, 0}},
               {16, {240, 240, 240}}, {239, {0, 30, 30}},       {253, {30, 0, 30}},  {254, {192, 192, 192}},
               {255, {0, 0, 0}},      {300, {60 + 165, 225, 0}}};
  MsColorTable table;
  for (const auto& c : cases) EXPECT_EQ(table.getColor(c.index), c.color) << c.index;
}

TEST(ColorTable, FindsTheNearestEntryAndOfEquallyNearOnesTheFirst) {
  MsColorTable table;
  EXPECT_EQ(table.findColor({255, 255, 255}), 0);
  // White is 5 away in each channel, the grey of entry 16 is 10 away, so white wins.
  EXPECT_EQ(table.findColor({250, 250, 250}), 0);
  // Black is entry 255 exactly, but that one is passed over and another entry is given.
  EXPECT_EQ(table.findColor({}), 241);  // the background is none to draw in
  MsRgbTable two{};
  // The other entries stay black. 15 is 5 away from both entries 3 and 9, and the lower index
  // wins.
  two[3] = {10, 0, 0}, two[9] = {20, 0, 0};
  EXPECT_EQ(MsColorTable(two).findColor({15, 0, 0}), 3);
  EXPECT_EQ(MsColorTable(MsColorTable::Palette::Dwg).getColor(7), (MsRgb{255, 255, 255}));
  EXPECT_EQ(MsColorTable(MsColorTable::Palette::Dwg).getColor(255), MsRgb());
}

TEST(ModelSettings, UnitsThatNoFileCanMeanScaleNothing) {
  // The ratio is the second argument divided by the first: 254 / 10000.
  EXPECT_DOUBLE_EQ(unitRatio(10000, 254), 0.0254);
  for (double bad : {0.0, -1.0, std::nan(""), HUGE_VAL}) {
    EXPECT_EQ(unitRatio(bad, 1), 1.0);
    EXPECT_EQ(unitRatio(1, bad), 1.0);
    EXPECT_EQ(usableUorPerStorage(bad), 10000.0);
  }
  // Both values are usable alone, but their quotient overflows to infinity, so the result is
  // checked as well as the input.
  EXPECT_EQ(unitRatio(1e-300, 1e300), 1.0);
}

// Two files, so that references cross from one to the other. Members are initialised in the order
// they are declared, so the files must stand before the models that are added to them.
struct ModelTreeTest : ModuleFixture {
  FakeDesignFile site{L"C:\\plans\\site.dgn"}, house{L"C:\\plans\\house.dgn"};
  FakeModel& root = site.addModel(L"Site");
  FakeModel& ground = house.addModel(L"Ground");
  FakeModel& first = house.addModel(L"First");
  MsModelTree tree;
};

TEST_F(ModelTreeTest, ReferencesHangBelowTheirParentInOrder) {
  // A parent that is not in the tree yet takes no child, and the failed call leaves no node
  // behind.
  EXPECT_EQ(tree.registerReference(&root, &ground, 5, L"Ground", L"g"), MsModelTree::kNone);
  EXPECT_EQ(tree.getCount(), 0);
  ASSERT_EQ(tree.addRoot(&root), 0);
  EXPECT_EQ(tree.getNode(0)->parent, MsModelTree::kNone);
  EXPECT_EQ(tree.registerReference(&root, &ground, 5, L"Ground", L"g"), 1);
  EXPECT_EQ(tree.registerReference(&root, &first, 5, L"First", L"f"), 2);
  // The root links to its first child, and further children hang on that one as siblings in the
  // order of registration.
  EXPECT_EQ(tree.getNode(0)->firstChild, 1);
  EXPECT_EQ(tree.getNode(1)->nextSibling, 2);
  EXPECT_EQ(tree.getNode(2)->logicalName, L"f");
  EXPECT_EQ(first.getRefTreeIndex(), 2);
}

TEST_F(ModelTreeTest, ADepthOfZeroAllowsItsOwnReferencesOnly) {
  tree.addRoot(&root);
  tree.registerReference(&root, &ground, 0, L"Ground", L"");
  // Still allowed at depth 0: ground was attached by the root, and this is ground's own reference.
  // The next level down is refused.
  std::int32_t below = tree.registerReference(&ground, &first, 0, L"First", L"");
  EXPECT_FALSE(tree.isBeyondNestDepth(below));
  FakeModel& second = house.addModel(L"Second");
  std::int32_t tooDeep = tree.registerReference(&first, &second, 0, L"Second", L"s");
  EXPECT_TRUE(tree.isBeyondNestDepth(tooDeep));
  // The model beyond the depth is given no place in the tree, so it keeps -1.
  EXPECT_EQ(second.getRefTreeIndex(), -1);
  // An index that no node has counts as beyond the depth too.
  EXPECT_TRUE(tree.isBeyondNestDepth(99));
}

TEST_F(ModelTreeTest, AModelAttachedToItselfKeepsBothPlaces) {
  MsTransContext context(nullptr, &site, TransDirection::Import, nullptr);
  tree.addRoot(&root);
  EXPECT_EQ(tree.registerReference(&root, &root, 5, L"Site", L"self"), 1);
  // The second registration goes to a field of its own, so the model's place as root is not
  // overwritten.
  EXPECT_EQ(root.getRefTreeIndex(), 0);
  EXPECT_EQ(root.getSelfRefTreeIndex(), 1);
}

TEST_F(ModelTreeTest, FindsAModelByFileAndNameInAnyCase) {
  tree.addRoot(&root);
  // Registered in capitals although the model is called "Ground", so a comparison that minds case
  // would miss it. The model first shares the file but was never registered.
  tree.registerReference(&root, &ground, 5, L"GROUND", L"");
  EXPECT_EQ(tree.find(&ground), 1);
  EXPECT_EQ(tree.find(&first), MsModelTree::kNone);
}

TEST(TextHelpers, TrimBlanksAtTheAskedSides) {
  // A tab is not a blank here, and a text of blanks alone becomes empty.
  struct {
    const wchar_t* text;
    TrimSide side;
    const wchar_t* trimmed;
  } cases[] = {{L"  a b  ", TrimSide::Both, L"a b"},       {L"  a b  ", TrimSide::Leading, L"a b  "},
               {L"  a b  ", TrimSide::Trailing, L"  a b"}, {L"   ", TrimSide::Leading, L""},
               {L"\ta", TrimSide::Both, L"\ta"},           {L"", TrimSide::Both, L""}};
  for (const auto& c : cases) {
    KyString text = c.text;
    bool changed = trimBlanks(text, c.side);
    // The return value tells whether the text was altered, so a text with nothing to trim must
    // give false.
    EXPECT_EQ(changed, !(text == c.text));
    EXPECT_EQ(text, c.trimmed);
  }
}

TEST(TextHelpers, StripOnlyTheRealPrefixOfABoundReference) {
  struct {
    const wchar_t* name;
    const wchar_t* stripped;
  } cases[] = {
      {L"Plan$0$Walls", L"Walls"},    {L"$0$Walls", L"Walls"},          {L"A$x$B", L"A$x$B"}, {L"Walls$", L"Walls$"},
      {L"Plan$Walls", L"Plan$Walls"}, {L"Plan$$Walls", L"Plan$$Walls"}, {L"$", L"$"},         {L"", L""}};
  for (const auto& c : cases) EXPECT_EQ(stripBoundXrefPrefix(c.name), c.stripped);
}

TEST(TextHelpers, FindAModelByNameWhereTheFileHasNames) {
  FakeDesignFile v8, v7(L"C:\\old.dgn", DgnFormat::V7), empty;
  FakeModel& first = v8.addModel(L"Plan");
  FakeModel& second = v8.addModel(L"Section");
  FakeModel& only = v7.addModel(L"Default");
  EXPECT_EQ(findModelByName(&v8, L"SECTION"), &second);
  // An empty name asks for the first model, while an unknown one finds nothing. A V7 file gives
  // its one model whatever the name.
  EXPECT_EQ(findModelByName(&v8, L""), &first);
  EXPECT_EQ(findModelByName(&v8, L"Roof"), nullptr);
  EXPECT_EQ(findModelByName(&v7, L"Roof"), &only);
  EXPECT_EQ(findModelByName(&empty, L""), nullptr);
  EXPECT_EQ(findModelByName(nullptr, L""), nullptr);
}

TEST(DatabaseHolder, GivesBackExactlyWhatItTook) {
  FakeDesignFile first, second;
  first.addRef();  // handed over below
  {
    MsDatabaseHolder holder;
    // Takes over the use added above without adding another, so the count stays at 1.
    holder.reset(&first);
    holder.assignPointer(&first);
    // Assigning a holder to itself must not let the count fall to zero on the way, which
    // lostLastUse would record.
    holder.assign(holder);
    EXPECT_FALSE(first.lostLastUse);
    holder.assign(MsDatabaseHolder(&second));
    EXPECT_EQ(first.uses, 0u);
    // The temporary holder has given up its own use by now, so the one left belongs to holder.
    EXPECT_EQ(second.uses, 1u);
  }
  EXPECT_EQ(second.uses, 0u);
}

}  // namespace
