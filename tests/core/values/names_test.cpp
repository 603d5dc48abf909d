/*
 * Checks that symbols get names that are unique, allowed and short enough when they pass between
 * design and drawing. A registry remembers the names given out and the sources they came from, and
 * each call of makeUniqueName reads and extends it, so the order of the names in a table matters.
 * The layer and linetype mappings are checked as whole maps from source name to result.
 */
#include "core/values/names.h"

#include <gtest/gtest.h>

#include "core/values/name_rules.h"
#include "core/values/symbol_mapping.h"
#include "data/drawing.h"
#include "tests/support/table_records.h"

namespace {

TEST(Names, EverySymbolGetsANameOfItsOwn) {
  const std::wstring limit20 = L"ABCDEFGHIJKLMNOPQRST";
  const MsNameRules plain{.maxLength = 255}, trimmed{.trim = true}, allowsEmpty{.allowEmpty = true};
  const MsNameRules underscores{.numberFormat = L"_%d"}, short20{.maxLength = 20}, short6{.maxLength = 6};
  const MsNameRules radix{
      .useAllowedSet = true, .allowedChars = L"ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789$._", .replacement = L"_"};
  // The rules for blocks put a $ before the number. Without it, a second PUMP would become PUMP1
  // and look like another symbol.
  const MsNameRules mapped{.charMap = makeCharMap(L"<>/")}, ofBlocks = numberedApart(hostNameRules());
  // Results depend on the names before them. X1 is taken when the second X comes, so that gets X2.
  // A name of 300 letters is cut to 254, one below the limit. At the limit of 20, the second name
  // only loses its last letter; later ones also lose letters at the front to make room for a
  // number.
  const struct {
    const char* what;
    const MsNameRules& rules;
    std::vector<KyString> names, results;
  } cases[] = {
      {"case does not tell names apart",
       plain,
       {L"Level A", L"LEVEL A", L"level a"},
       {L"Level A", L"LEVEL A1", L"level a2"}},
      {"taken numbers are passed over", plain, {L"X", L"X1", L"X", L"X"}, {L"X", L"X1", L"X2", L"X3"}},
      {"PUMP1 and 11 are other symbols",
       ofBlocks,
       {L"1", L"1", L"1", L"11", L"PUMP", L"PUMP", L"PUMP1", L"1$1"},
       {L"1", L"1$1", L"1$2", L"11", L"PUMP", L"PUMP$1", L"PUMP1", L"1$11"}},
      {"other numbering", underscores, {L"X", L"X"}, {L"X", L"X_1"}},
      {"too long", plain, {KyString(300, L'n')}, {KyString(254, L'n')}},
      {"blanks", trimmed, {L"  A  ", L"   ", L" "}, {L"A", L"1", L"2"}},
      {"empty", allowsEmpty, {L"", L"", L""}, {L"", L"1", L"2"}},
      {"empty after another 1", plain, {L"1", L"", L""}, {L"1", L"2", L"3"}},
      {"allowed set", radix, {L"AB-C", L"Ab"}, {L"AB_C", L"A_"}},
      {"character map", mapped, {L"a<b>/c"}, {L"a b  c"}},
      {"exactly the limit",
       short20,
       {limit20, limit20, limit20, limit20},
       {limit20, L"ABCDEFGHIJKLMNOPQRS", L"BCDEFGHIJKLMNOPQRS1", L"BCDEFGHIJKLMNOPQRS2"}},
      {"shortened", short6, {L"abcde", L"abcde", L"abcde"}, {L"abcde", L"bcde1", L"bcde2"}},
  };
  for (const auto& c : cases) {
    MsNameRegistry registry;
    for (std::size_t i = 0; i < c.names.size(); ++i) {
      EXPECT_EQ(makeUniqueName(c.names[i], c.rules, registry), c.results[i]) << c.what << " " << i;
      // The source is remembered in lower case, also when the name given out differs from it.
      EXPECT_TRUE(registry.sourceNames.contains(c.names[i].toLower()));
    }
  }
}

TEST(Names, NoNameIsGivenOutTwiceHoweverShortTheLimit) {
  for (const std::uint32_t limit : {1u, 2u, 3u, 6u}) {
    const MsNameRules rules{.maxLength = limit};
    MsNameRegistry registry;
    for (int i = 0; i < 3000; ++i) {
      const std::size_t before = registry.usedNames.size();
      const KyString name = makeUniqueName(i % 2 ? L"abcdef" : L"abc", rules, registry);
      // A name given out before would not make the registry grow.
      ASSERT_GT(registry.usedNames.size(), before);
      // Limits of 1 to 3 have too few names for 3000 calls, so there uniqueness goes before
      // length.
      if (limit == 6) {
        ASSERT_LE(name.length(), limit);
      }
    }
  }
}

TEST(Names, CleanersTakeCharactersOutAndKeepForeignLetters) {
  KyString layer = L"a<b>c\u0416*", application = L"x,y\u4E2D`";
  cleanLayerName(layer);
  cleanBlockName(application);
  EXPECT_EQ(layer, L"abc\u0416");
  EXPECT_EQ(application, L"xy\u4E2D");
  EXPECT_EQ(trimName(L"  a b "), L"a b");
  // The first seven characters end in a blank, which is cut off as well.
  EXPECT_EQ(toCodePageLetters(L"A101 - Ground floor", 7), L"A101 -");
}

TEST(Names, LayerZeroIsNeverNumbered) {
  MsNameRegistry names;
  names.usedNames[L"0"] = 1;  // every drawing has it
  const MsNameMap layers = buildImportLayerMapping({L"0", L"1"}, {}, names);
  // The name counts as used, and any other level would get a number here.
  EXPECT_EQ(layers.at(L"0"), L"0");
}

// The user map is keyed by lower case names. A layer that the user picks is shared without a
// number, as A-WALL is; a level without an entry steps aside for an existing layer, so Door
// becomes Door_1. An entry that only repeats the level's own name, in other case or with the slash
// replaced, is numbered too, unless another level is sent to the same layer.
TEST(Names, LevelsGoOnLayersThatTheUserNames) {
  const struct {
    std::vector<KyString> levels;
    MsNameMap userMap, layers;
  } cases[] = {
      {{L"Wall", L"Door"}, {{L"wall", L"A-WALL"}}, {{L"Wall", L"A-WALL"}, {L"Door", L"Door_1"}}},
      // As a setup that was made from a design names each level, too.
      {{L"A-Wall", L"Wall"},
       {{L"a-wall", L"A-Wall"}, {L"wall", L"A-Wall"}},
       {{L"A-Wall", L"A-Wall"}, {L"Wall", L"A-Wall"}}},
      {{L"Door"}, {{L"door", L"DOOR"}}, {{L"Door", L"DOOR_1"}}},
      {{L"Wall"}, {{L"wall", L"arch|Wall"}}, {{L"Wall", L"arch Wall"}}},
      {{L"Heating/Gas"}, {{L"heating/gas", L"Heating Gas"}}, {{L"Heating/Gas", L"Heating Gas_1"}}},
  };
  for (const auto& c : cases) {
    MsNameRegistry names;
    for (const KyString name : {L"A-Wall", L"Door", L"arch|Wall", L"Heating Gas"}) names.reserve(name);
    EXPECT_EQ(buildImportLayerMapping(c.levels, c.userMap, names), c.layers);
  }
}

TEST(Names, LinetypesOfABoundReferenceLoseItsName) {
  Drawing drawing;
  (void)addLinetype(drawing, L"part$0$WALL", {1, -1});
  // The key keeps the full name, as the linetype is still found by it.
  EXPECT_EQ(buildExportLineTypeMapping(drawing.database, {}).at(L"part$0$WALL"), L"WALL");
}

}  // namespace
