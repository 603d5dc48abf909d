/*
 * Checks the standard mapping between designs and drawings for line styles, weights, colors and
 * level names. Most tests run a table of cases through a CDgnStdMappingSetupMgr: a mapping call
 * reads one side of an item and fills in the other.
 */
#include "api/settings/std_mapping.h"

#include <gtest/gtest.h>

#include "api/settings/mapping_setup.h"

namespace {

TEST(StdMapping, LineTypes) {
  CDgnStdMappingSetupMgr manager;
  // The way back starts from the linetype just found, not from the original, so "bylevel" returns
  // as BYLEVEL. A style outside the standard ones, such as 8, keeps its name both ways.
  struct {
    const wchar_t* lineStyle;
    const wchar_t* linetype;
    const wchar_t* back;
  } cases[] = {{L"0", L"CONTINUOUS", L"CONTINUOUS"},
               {L"5", L"DGN5", L"DGN5"},
               {L"8", L"8", L"8"},
               {L"bylevel", L"BYLAYER", L"BYLEVEL"},
               {L"ByCell", L"BYBLOCK", L"BYCELL"}};
  for (const auto& c : cases) {
    KyString there, back;
    EXPECT_TRUE(manager.mapLineTypeDgn2Dwg(c.lineStyle, there));
    EXPECT_TRUE(manager.mapLineTypeDwg2Dgn(there, back));
    EXPECT_EQ(there, c.linetype);
    EXPECT_EQ(back, c.back);
  }
}

TEST(StdMapping, LineWeights) {
  CDgnStdMappingSetupMgr manager;
  // Values outside the range become -1: 32 on the way in, 212 and -3 on the way out. The two ways
  // aren't exact inverses: weight 12 becomes 158, but 158 comes back as 11.
  struct {
    std::int32_t from, to;
  } import[] = {{-1, -1}, {-2, -2}, {0, 0}, {4, 53}, {12, 158}, {14, 200}, {31, 211}, {32, -1}, {99, -1}},
    exported[] = {{-1, -1}, {-2, -2}, {-3, -1}, {5, 0}, {25, 2}, {158, 11}, {211, 15}, {212, -1}};
  for (const auto& c : import) {
    CMappingItemLineWeight item(c.from, 77);
    // Starts with the drawing side marked as unset, so the check below shows that the mapping
    // clears the mark as well as replacing the value.
    item.setDwgLineWeight(0, true);
    EXPECT_TRUE(manager.mapLineWeightDgn2Dwg(item));
    EXPECT_EQ(item.getDwgLineWeight(), c.to) << c.from;
    EXPECT_FALSE(item.isDwgUnset());
  }
  for (const auto& c : exported) {
    CMappingItemLineWeight item(77, c.from);
    EXPECT_TRUE(manager.mapLineWeightDwg2Dgn(item));
    EXPECT_EQ(item.getDgnWeight(), c.to) << c.from;
  }
}

TEST(StdMapping, ColorsOfADesignFile) {
  CDgnStdMappingSetupMgr manager;
  CMappingItemColor item;
  auto mapped = [&](std::int32_t dgn) {
    item.setDgnColor(static_cast<std::uint32_t>(dgn));
    EXPECT_TRUE(manager.mapColorDgn2Dwg(item));
    return item.getDwgColor();
  };
  EXPECT_TRUE(mapped(-1).isByLayer());
  EXPECT_TRUE(mapped(-2).isByBlock());
  EXPECT_EQ(mapped(0), KyCmColor::fromIndex(7)) << "white";
  KyCmColor red = mapped(3);
  EXPECT_EQ(red.colorMethod(), ColorMethod::Index);
  // The mask leaves the three color bytes, since only these are compared with red.
  EXPECT_EQ(KyCmEntityColor::lookUpRGB(static_cast<std::uint8_t>(red.colorIndex())) & 0xFFFFFF, 0xFF0000u);

  MsRgbTable colors = MsColorTable().getColors();
  colors[9] = {1, 2, 3};  // in no palette
  MsColorTable table(colors);
  EXPECT_EQ(table.getColor(9), (MsRgb{1, 2, 3}));
}

TEST(StdMapping, ColorsOfADrawing) {
  CDgnStdMappingSetupMgr manager;
  manager.selectColorTable(nullptr, true);
  // A color needs no exact match in the table: 250, 250, 250 gives 0, the same as white.
  struct {
    KyCmColor color;
    std::uint32_t dgn;
  } cases[] = {{KyCmColor(), static_cast<std::uint32_t>(-1)},
               {KyCmColor::fromIndex(0), static_cast<std::uint32_t>(-2)},
               {KyCmColor::fromIndex(7), 0},
               {KyCmColor::fromRgb(0, 0, 255), 1},
               {KyCmColor::fromRgb(250, 250, 250), 0}};
  for (const auto& c : cases) {
    CMappingItemColor item;
    item.setDwgColor(c.color);
    EXPECT_TRUE(manager.mapColorDwg2Dgn(item));
    EXPECT_EQ(item.getDgnColor(), c.dgn);
  }
  EXPECT_EQ(manager.getExportColorTable()->getColor(255), MsRgb());
}

TEST(StdMapping, GivesLevelsUniqueLayerNames) {
  CDgnStdMappingSetupMgr manager;
  KyString longName(255, L'x');
  IDgnStdMappingSetupMgr::NameMap out, existing{{L"old", L"Wall"}, {L"long", longName}};
  // Names are compared without case, and each one given out is taken for those after it. "a" finds
  // Wall in use and gets WALL_1, so "b" has to go on to wall_2, and "c", which wants wall_1
  // itself, gets wall_1_1. "OLD" is in the existing map already and gets no entry, which leaves
  // Free to "d". For "e" the 255 letters are cut to 253, so that the name with _1 is 255 long
  // again.
  IDgnStdMappingSetupMgr::NameMap proposed{{L"a", L"WALL"}, {L"b", L"wall"},   {L"c", L"wall_1"},
                                           {L"d", L"Free"}, {L"OLD", L"Free"}, {L"e", longName}};
  ASSERT_TRUE(manager.fillLevelLayerMap(existing, proposed, out));
  IDgnStdMappingSetupMgr::NameMap expected{
      {L"a", L"WALL_1"}, {L"b", L"wall_2"}, {L"c", L"wall_1_1"}, {L"d", L"Free"}, {L"e", KyString(253, L'x') + L"_1"}};
  EXPECT_EQ(out, expected);
}

}  // namespace
