// Tags and tag sets, between words of a file and a drawing.
#include "v7/annotation/tag.h"

#include "platform/host/entities/db_block_reference.h"
#include "platform/system/system.h"
#include "tests/support/geometry.h"
#include "tests/support/notes.h"
#include "tests/support/shown_texts.h"
#include "tests/support/v7_cells.h"
#include "tests/support/v7_round_trip.h"
#include "tests/support/v7_words.h"
#include "v7/annotation/placed_tags.h"

using v7words::integer;
using v7words::join;
using v7words::plainInteger;
using v7words::Words;

namespace {

// What the tests vary in a tag element; tag() turns it into words. A target of 0 means a tag that
// hangs on nothing.
struct TagWords {
  int target = 0;
  int set = 0;
  // 1 is a text, 3 an integer of 4 bytes, 4 a VAX double of 8 bytes and 5 a list of entries.
  int type = 1;
  Words value;
  // In bytes, for texts with the closing zero. It stands apart from the value, so a test can claim
  // more or less than there is.
  int length = 0;
  int justification = 2;
};
// At (1000, 2000) from its target, letters of 600 UORs.
Words tag(const TagWords& tag) {
  // A header of 18 words goes before this body. Word 21 of the element thus holds the flags and
  // word 36 the id of the definition, and tests below change them there. The lowest bit of the
  // flags tells that there is a target; without one it is off, although 5000 stands in the
  // target's place.
  const Words body =
      join({plainInteger(1),
            {3, static_cast<std::uint16_t>(tag.target ? 0x09 : 0x08)},
            plainInteger(tag.target ? tag.target : 5000),
            {0, 0, 0, 0x0700},
            plainInteger(1000),
            plainInteger(2000),
            plainInteger(0),
            plainInteger(tag.set),
            {1, static_cast<std::uint16_t>(tag.type), 0, 0, 0},
            {0},
            Words(12, 0),
            plainInteger(100000),
            plainInteger(100000),
            Words(8, 0),
            Words(6, 0),
            {static_cast<std::uint16_t>(3 | tag.justification << 8), 0, 0, static_cast<std::uint16_t>(tag.length), 0},
            tag.value});
  return v7words::element(37, {.level = 3}, body);
}
// The text is filled up to an even number of bytes with at least one zero: "abc" takes 3 + 2 - 1 =
// 4 bytes and "abcd" 4 + 2 - 0 = 6. The length counts one zero, so it is 4 and 5.
TagWords textTag(const std::string& text, int target = 0, int set = 0) {
  return {.target = target,
          .set = set,
          .type = 1,
          .value = v7words::ansi(text, text.size() + 2 - text.size() % 2),
          .length = int(text.size()) + 1};
}
// The linkage that gives an element the number by which tags name their target.
Words id(int number) { return v7words::linkage(0x7D2F, plainInteger(number)); }
// Adds the id to an element that is complete already, so its header has to follow: word 1 counts
// the words behind the first two, and bit 0x0800 of word 16 tells that linkages are there.
Words withId(Words element, int number) {
  element = join({element, id(number)});
  element[1] = static_cast<std::uint16_t>(element.size() - 2);
  element[16] |= 0x0800;
  return element;
}

class V7Tags : public V7RoundTrip {
 protected:
  // Tests that loop over these expect the same result from flat files and from files with depth.
  static constexpr Dimension kBoth[] = {Dimension::In2D, Dimension::In3D};
};

}  // namespace

TEST_F(V7Tags, StandAtTheAnchorOfTheirTarget) {
  using namespace v7words;
  const KyGePoint3d a{50000, 60000, 0}, b{90000, 20000, 0}, c{10000, 10000, 0};
  // The middle of this box is (4000, 6000) and its low corner (3000, 4000). The points a, b and c
  // lie outside of it, so each case shows whether the anchor came from the range or from the
  // geometry.
  const Header box{.low = {3000, 4000, 0}, .high = {5000, 8000, 0}};
  // Packs x and y in the kind of integer that the element wants and leaves z out, as the elements
  // here are flat. What is given as behind follows each point.
  const auto points = [](auto number, const std::vector<KyGePoint3d>& all, const Words& behind = {}) {
    Words words;
    for (const KyGePoint3d& p : all) words = join({words, number(int(p.x)), number(int(p.y)), behind});
    return words;
  };
  // Words 2 to 13 hold the range. They are copied from an empty element with the box, over
  // whatever range the builder put there.
  const auto withRange = [&](Words words) {
    const Words header = element(3, box, {});
    std::copy(header.begin() + 2, header.begin() + 14, words.begin() + 2);
    return words;
  };
  const Words multiline = join({vax(1.5),
                                vax(1.5),
                                {0, 0x0102, 2, 0, 0},
                                Words(15, 0),
                                Words(4, 0),
                                plainInteger(2147483647),
                                Words(6, 0),
                                points(plainInteger, {a, b}, Words(4, 0))});
  const Words poles = element(21, {}, join({{3}, points(integer, {a, b, c})}));
  // The curve and its poles are two elements, the second a component of the first. Word 19 counts
  // everything behind the first 20 words, so it can be set only when both are joined.
  Words spline = element(27, {}, join({integer(0), {0x0011, 3, 0}}), {id(7)});
  spline = join({spline, component(poles)});
  spline[19] = static_cast<std::uint16_t>(spline.size() - 20);
  Words node = element(7, box, Words(17, 0), {id(7)});
  // Word 19 of a node counts its texts, here one. Word 18 counts the words behind the first 19 and
  // is set last, when the text is in.
  node[19] = 1;
  node = join({node, component(text({}, a, 100, "x"))});
  node[18] = static_cast<std::uint16_t>(node.size() - 19);
  // The second value is the point from which the tag's offset counts: the origin of cells, the
  // first point of lines, strings, shapes and splines, the centre of arcs and ellipses, the middle
  // of the range for texts and nodes, and its low corner for element 11 and the complex ones.
  const std::pair<Words, KyGePoint3d> cases[] = {
      {cell({}, CellPlace{"C", b}, {line({}, a, b)}, {id(7)}), b},
      {withId(line({}, a, b), 7), a},
      {withId(lineString({}, {a, b, c}), 7), a},
      {withId(shape({}, {a, b, c}), 7), a},
      {node, {4000, 6000, 0}},
      {withRange(text({}, a, 100, "x", 0, {id(7)})), {4000, 6000, 0}},
      {element(11, box, join({{6}, points(integer, {a, a, a, b, b, b})}), {id(7)}), box.low},
      {withRange(complex(12, {}, {line({}, a, b), line({}, b, c)}, {id(7)})), box.low},
      {withRange(complex(14, {}, {lineString({}, {a, b, c, a})}, {id(7)})), box.low},
      {withId(ellipse({}, a, 500, 300), 7), a},
      {withId(arc({}, a, 500, 0, 90), 7), a},
      {spline, a},
      {sharedCell({}, {"ARM", b}, 0, {id(7)}), b},
      {element(36, {}, multiline, {id(7)}), a}};
  for (const auto& [target, anchor] : cases) {
    // The high byte of the first word is the element's type, which tells the cases apart when one
    // fails.
    SCOPED_TRACE(target[0] >> 8);
    Drawing fresh;
    V7Design design;
    design.add(sharedCellDef({}, {"ARM"}, {line({}, a, b)})).add(target).add(tag(textTag("12 kW", 7)));
    ASSERT_EQ(import(design, fresh), Status::Ok);
    const Shown shown = shownTexts(fresh);
    // A million UORs make one unit here, so a target at (50000, 60000) puts the text at (0.051,
    // 0.062).
    expectSame({shown.at(0)}, {{"12 kW", {anchor.x / 1e6 + 0.001, anchor.y / 1e6 + 0.002, 0}}});
  }
}

// Cells that are alike share a block, but not the values that are attached to them. Copies can have the id of another.
TEST_F(V7Tags, OnCellsStayWithTheirOwnCellAndAreProposedForNewOnes) {
  MsV7TagSet set;
  set.setName(L"DOORS");
  set.setSetId(42);
  MsV7TagDefinition name;
  name.name = L"NAME";
  name.prompt = L"Which door";
  name.defaultText = L"D?";
  set.addDefinition(name);
  for (const bool isShared : {false, true}) {
    V7Design design;
    design.add(writeWords(set)).add(v7words::sharedCellDef({}, {"DOOR"}, {v7words::line({}, {}, {0, 1e6, 0})}));
    // The cells have the numbers 2, 2, 3 and 4, and their tags name the same ones. D1 and D2 both
    // ask for number 2; D1, which stands between the two cells in the file, must go to the first.
    for (int i = 1; i <= 4; ++i) {
      const KyGePoint3d origin{1e6 * i, 0, 0}, end{1e6 * (i + 0.6), 0.8e6, 0};
      // This turn takes (0, 1) to (0.6, 0.8). The line of the shared cell therefore lands where
      // the plain cell draws its own, and one list of results serves both kinds.
      const v7words::CellPlace place{"DOOR", origin, KyGeMatrix3d::rotation(std::atan2(-0.6, 0.8), {0, 0, 1})};
      const std::vector<Words> names{id(std::max(i, 2))};
      design.add(isShared ? v7words::sharedCell({}, place, 0, names)
                          : v7words::cell({}, place, {v7words::line({}, origin, end)}, names));
      Words value = tag(textTag("D" + std::to_string(i), std::max(i, 2), 42));
      if (i == 1) value[21] |= 0x04;  // invisible
      // The fourth door gets no tag and so has no attribute at first. The third gets two of the
      // same definition, and both must stay.
      if (i != 4) design.add(value);
      if (i == 3) design.add(tag(textTag("spare", i, 42)));
    }
    Drawing made;
    ASSERT_EQ(import(design, made), Status::Ok);
    const auto valuesOf = [](const std::vector<const KyDbEntity*>& doors) {
      std::vector<std::string> values;
      for (const KyDbEntity* door : doors) values.push_back(attributesOf(door));
      return values;
    };
    const auto doors = entitiesOf(made.database.modelSpaceId());
    // Parentheses mark an attribute that is invisible.
    std::vector<std::string> values{"(NAME=D1)", "NAME=D2", "NAME=D3 NAME=spare", ""};
    EXPECT_EQ(valuesOf(doors), values);
    values.back() = "NAME=";  // the definition has a tag now, so each door has a value
    EXPECT_EQ(valuesOf(comeBack(Dimension::In2D, made)), values);
    // comeBack puts its result into back. The first result is the source of the next trip, so it
    // is moved out and kept alive until then.
    const std::unique_ptr<Drawing> once = std::move(back);
    EXPECT_EQ(valuesOf(comeBack(Dimension::In2D, *once)), values);
    const auto inBlock = entitiesOf(KyDbBlockReference::cast(doors.at(0))->block());
    ASSERT_EQ(inBlock.size(), 2u);  // the line, one definition
    const auto* definition = KyDbAttributeDefinition::cast(inBlock[1]);
    EXPECT_EQ(definition->prompt(), L"Which door");
    EXPECT_EQ(definition->textString(), L"D?");
    // The offset (0.001, 0.002) turned back into the axes of the block: x is 0.0008 - 0.0012 =
    // -0.0004 and y is 0.0006 + 0.0016 = 0.0022.
    EXPECT_TRUE(isNear(definition->position(), {0.001 * 0.8 - 0.002 * 0.6, 0.001 * 0.6 + 0.002 * 0.8, 0}, 1e-7));
  }
}

TEST(V7PlacedTags, AreTakenByTheirDistance) {
  MsV7PlacedTags<int> tags;
  int number = 0;
  // From (4, 0) the three places are 4, 6 and about 9.06 away. A tag that was taken is gone, so
  // each call gives the next nearest one.
  for (const KyGePoint3d& place : {KyGePoint3d(), KyGePoint3d{10, 0, 0}, KyGePoint3d{3, 9, 0}})
    tags.add(L"ROOM", place, ++number);
  for (const int expected : {1, 2, 3}) EXPECT_EQ(tags.takeNearest(L"ROOM", {4, 0, 0}), expected);
}

// Elements that grew stand at the end of the file, behind their tags; definitions were taken out of the set.
TEST_F(V7Tags, FindTheirTargetBehindThemAndTheirDefinitionByItsId) {
  MsV7TagSet set;
  set.setName(L"ROOMS");
  set.setSetId(42);
  for (const wchar_t* name : {L"NUMBER", L"TENANT", L"PHONE"}) {
    MsV7TagDefinition definition;
    definition.name = name;
    set.addDefinition(definition);
  }
  std::vector<std::uint8_t> bytes = toBytes(writeWords(set));
  // A zero ends each name, and the byte behind it holds the id. With 3 and 4 in place of 2 and 3,
  // an id is no longer the place of its definition in the set, so a lookup by place would give the
  // wrong name.
  for (const auto& [name, id] : {std::pair("TENANT", 3), {"PHONE", 4}})
    *(std::ranges::search(bytes, std::string_view(name)).end() + 1) = static_cast<std::uint8_t>(id);
  Words words(bytes.size() / 2);
  std::memcpy(words.data(), bytes.data(), bytes.size());
  const auto valueOf = [&](const std::string& value, int definition) {
    Words one = tag(textTag(value, 7, 42));
    // The builder writes definition 1 here; this names another one by its id.
    one[36] = static_cast<std::uint16_t>(definition);
    return one;
  };
  const Words room = v7words::cell({}, {"ROOM"}, {v7words::line({}, {}, {9000, 0, 0})}, {id(7)});
  V7Design design;
  // The deleted cell stands before the tags and the live one with the same number behind them. The
  // first two tags are thus read while their target is still to come, the third one after it.
  design.add(v7words::deleted(room)).add(words).add(valueOf("101", 1)).add(valueOf("Miller", 3)).add(room);
  ASSERT_EQ(import(design.add(valueOf("555-1", 4))), Status::Ok);
  ASSERT_EQ(entities().size(), 1u);
  EXPECT_EQ(attributesOf(entities()[0]), "PHONE=555-1 NUMBER=101 TENANT=Miller");
}

TEST_F(V7Tags, ValuesOfEveryTypeAreShownAndWrittenBack) {
  const std::pair<TagWords, const wchar_t*> cases[] = {
      {textTag("abc"), L"abc"},
      {textTag("abcd"), L"abcd"},
      {{.type = 3, .value = plainInteger(-5), .length = 4}, L"-5"},
      {{.type = 4, .value = v7words::vax(2.0), .length = 8}, L"2"},
      {{.type = 4, .value = v7words::vax(2.25), .length = 8}, L"2.25"},
      {{.type = 4, .value = v7words::vax(434.99999999999994), .length = 8}, L"435"},
      {{.type = 4, .value = v7words::vax(-3e-7), .length = 8}, L"0"}};
  for (const auto& [words, shown] : cases) {
    Drawing fresh;
    ASSERT_EQ(import(V7Design().add(tag(words)), fresh), Status::Ok);
    const auto all = entitiesOf(fresh.database.modelSpaceId());
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(KyDbText::cast(all[0])->textString(), shown);
    // What is shown is rounded, 434.99999999999994 to 435 and -3e-7 to a 0 without a sign. The tag
    // itself must keep the number as it was read, since the words written back have to equal those
    // that came in.
    MsV7Tag read;
    readWords(tag(words), read);
    EXPECT_EQ(writeWords(read), tag(words)) << KyString(shown).toUtf8();
  }
}

TEST_F(V7Tags, ListsKeepExtendedDataAndEndWhereTheyAreDamaged) {
  // One entry of every kind that is stored in its own way: strings, braces, a point, a real, and
  // integers of 16 and 32 bits, of which 70000 needs the longer. The first string is empty and
  // another has a letter beyond ASCII.
  KyDbXData entries{
      {1001, KyString(L"APP")},        {1000, KyString()}, {1000, KyString(L"caf\xE9")}, {1002, KyString(L"{")},
      {1010, KyGePoint3d{1, -2, 0.5}}, {1040, 0.25},       {1070, std::int16_t{-3}},     {1071, std::int32_t{70000}},
      {1002, KyString(L"}")}};
  // Each round compares first and then adds a string. The list thus ends in turn with the brace,
  // one empty string, two of them, three letters, and an empty string again; what the last round
  // adds is not compared.
  for (const wchar_t* last : {L"", L"", L"odd", L"", L""}) {
    MsV7Tag written;
    written.setEntryList(entries);
    const Words words = writeWords(written);
    MsV7Tag read;
    readWords(words, read);
    EXPECT_EQ(read.getEntryList(), entries);
    entries.push_back({1000, KyString(last)});
  }

  // The first item claims more than there is; then more than the list.
  for (std::uint16_t head : {0x0003, 0x00FF}) {
    MsV7Tag damaged;
    readWords(tag({.type = 5, .value = {head, 'A' | 'B' << 8}, .length = 4}), damaged);
    EXPECT_TRUE(damaged.getEntryList().empty());
  }
  // With one letter more the element would have more words than other programs read.
  constexpr std::size_t kEmpty = 77, kIdLinkage = 4, kMostWords = 768;
  for (const std::size_t letters : {156, 157}) {
    // Six strings of 200 letters and one of 156 still fit. With 157 the list is not shortened but
    // left out, and the 77 words of a tag without a value remain: 18 of the header and 59 of the
    // body.
    KyDbXData items(6, {1000, KyString(200, L'x')});
    items.push_back({1000, KyString(letters, L'x')});
    MsV7Tag longest;
    longest.setEntryList(items);
    const std::size_t words = writeWords(longest).size();
    EXPECT_EQ(words == kEmpty, letters == 157);
    // An id linkage may still be put behind the tag, so its four words must fit as well.
    EXPECT_LE(words + kIdLinkage, kMostWords);
  }
}

TEST_F(V7Tags, WideValuesReadWhatTheElementHolds) {
  // 0xFDFF tells that each letter takes two bytes, and the length counts this mark too: 4 bytes
  // are the mark and A, 2 the mark alone, and 1 and 0 less than that. 9000 is more than the
  // element holds, so reading ends behind B.
  for (auto [length, expected] : {std::pair{4, L"A"}, {2, L""}, {1, L""}, {0, L""}, {9000, L"AB"}}) {
    MsV7Tag read;
    readWords(tag({.value = {0xFDFF, 'A', 'B'}, .length = length}), read);
    EXPECT_EQ(read.getValueText(), expected) << length;
  }
}

TEST(V7TagSet, DefinitionsOfEveryTypeComeBack) {
  MsV7TagSet set;
  set.setName(L"DOORS");
  set.setSetId(42);
  const auto add = [&](const KyString& name, MsTagType type, auto change) {
    MsV7TagDefinition definition;
    definition.name = name;
    definition.type = type;
    change(definition);
    return set.addDefinition(definition).getId();
  };
  EXPECT_EQ(add(L"LABEL", MsTagType::Text, [](auto& label) { label.defaultText = L"none"; }), 1);
  EXPECT_EQ(add(L"WIDTH", MsTagType::Double,
                [](auto& width) {
                  width.prompt = L"How wide";
                  width.defaultDouble = 0.875;
                  width.isConstant = true;
                }),
            2);
  EXPECT_EQ(add(L"COUNT", MsTagType::Integer, [](auto& count) { count.defaultInteger = -2; }), 3);
  EXPECT_EQ(add(KyString(40, L'N'), MsTagType::Text, [](auto&) {}), 4);
  // The name is in the set already, so the id of the first WIDTH is given and nothing is added,
  // although the type differs. That is why four definitions are expected below.
  EXPECT_EQ(add(L"WIDTH", MsTagType::Text, [](auto&) {}), 2);

  MsV7TagSet read;
  readWords(writeWords(set), read);
  ASSERT_EQ(read.getDefinitions().size(), 4u);
  EXPECT_EQ(read.getSetId(), 42u);
  EXPECT_EQ(read.getDefinitions()[1].defaultDouble, 0.875);
  EXPECT_TRUE(read.getDefinitions()[1].isConstant);
  EXPECT_EQ(read.getDefinitions()[2].defaultInteger, -2);
  // Of 40 letters 32 are kept. The text default that was not set comes back as 1.
  EXPECT_EQ(read.getDefinitions()[3].name, KyString(32, L'N'));
  EXPECT_EQ(read.getDefinitions()[3].defaultText, L"1");

  // Definitions are asked for by id, which counts from 1, so this is WIDTH. Its double becomes a
  // text with six decimals.
  const auto definition = read.makeDwgAttributeDefinition(2);
  ASSERT_TRUE(definition);
  EXPECT_EQ(definition->textString(), L"0.875000");
  EXPECT_EQ(definition->prompt(), L"How wide");
  // Without a prompt of its own, a definition asks with its name. An id that the set lacks gives
  // no definition.
  EXPECT_EQ(read.makeDwgAttributeDefinition(1)->prompt(), L"LABEL");
  EXPECT_EQ(read.makeDwgAttributeDefinition(5), nullptr);
}

// Places doors with attributes in a drawing, sends it through a file and compares the texts that
// show before and after.
class V7Attributes : public V7Tags {
 protected:
  // A door with a name that every reference gives and a kind that all have in common.
  V7Attributes() {
    // The initializers of m_door and m_name run before this body, so the block and its first
    // definition are there already.
    drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{4, 0, 0}), m_door);
    auto kind = std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{0, 3, 0}, L"oak", L"KIND", L"");
    kind->setConstant(true);
    drawing.add(std::move(kind), m_door);
  }
  void addDoor(const KyString& name, const KyGePoint3d& position, double rotation, KyDbObjectId block = {}) {
    auto reference = std::make_unique<KyDbBlockReference>(position, m_door);
    reference->setRotation(rotation);
    reference->setScaleFactors({2, 2, 2});
    auto attribute = std::make_unique<KyDbAttribute>(KyGePoint3d(), name, L"NAME");
    const auto* definition = kydbPeek<KyDbAttributeDefinition>(m_name);
    // Rotation and scale have to be set by now, because the attribute takes its place from the
    // reference's transform at this moment.
    ASSERT_EQ(attribute->setAttributeFromBlock(definition, reference->blockTransform()), Status::Ok);
    const auto added = Drawing::write<KyDbBlockReference>(drawing.add(std::move(reference), block));
    // If this fails, the assertion leaves the function and the unique_ptr still deletes the
    // attribute. Only after success is it released, since the drawing owns it from then on.
    ASSERT_EQ(added->appendAttribute(attribute.get()), Status::Ok);
    (void)attribute.release()->close();
  }
  void expectSameTwice(Dimension dimension) {
    const Shown before = shownTexts(drawing);
    comeBack(dimension);
    expectSame(shownTexts(*back), before);
    // The next trip fills back anew, so its source is kept here. Both results are compared with
    // the first drawing, not with each other, so that small shifts cannot add up unseen.
    const std::unique_ptr<Drawing> once = std::move(back);
    comeBack(dimension, *once);
    expectSame(shownTexts(*back), before);
  }

 private:
  // Has to stay above m_name: members are set in the order of their declaration, and the
  // definition goes into this block.
  KyDbObjectId m_door = drawing.addBlock(L"DOOR");
  KyDbObjectId m_name = drawing.add(
      std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{1, 1, 0}, L"?", L"NAME", L"Which door"), m_door);
};

TEST_F(V7Attributes, ShowTheSameHoweverOftenTheyTravel) {
  addDoor(L"D1", {10, 5, 0}, 0.2);
  addDoor(L"D2", {50, 5, 0}, 1.0);
  for (Dimension dimension : kBoth) expectSameTwice(dimension);
  // They are still attributes.
  const auto all = entitiesOf(back->database.modelSpaceId());
  const auto* reference = KyDbBlockReference::cast(all.empty() ? nullptr : all[0]);
  ASSERT_TRUE(reference);
  // KIND is constant and belongs to the block, which leaves NAME as the reference's only
  // attribute.
  ASSERT_EQ(reference->numAttributes(), 1);
  EXPECT_EQ(reference->openAttribute(0, OpenMode::Read)->tag(), L"NAME");
}

// Equal cells share a block: an attribute in it would show in both.
TEST_F(V7Tags, OfACellWithinACellIsATextAtItsPlace) {
  // The two rooms differ only in their place, and just the door of the first has the number that
  // the tag asks for.
  const auto room = [](const KyGePoint3d& at, const std::vector<Words>& linkages) {
    const Words door = v7words::cell({}, {"IN", at}, {v7words::line({}, at, at + KyGeVector3d{9000, 0, 0})}, linkages);
    return v7words::cell({}, {"OUT", at}, {door});
  };
  ASSERT_EQ(
      import(
          V7Design().add(room({10000000, 0, 0}, {id(7)})).add(room({20000000, 0, 0}, {})).add(tag(textTag("D1", 7)))),
      Status::Ok);
  // (10000000 + 1000) / 1000000 = 10.001. Nothing may show at the second room.
  expectSame(shownTexts(drawing), {{"D1", {10.001, 0.002, 0}}});
}

TEST_F(V7Tags, ADefinitionOutsideOfBlocksShowsItsTag) {
  drawing.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{1, 2, 0}, L"oak", L"KIND", L"Which wood"));
  comeBack(Dimension::In2D);
  // The tag shows, not the default oak, and is still there after the trip.
  expectSame(shownTexts(*back), {{"KIND", {1, 2, 0}}});
}

TEST_F(V7Attributes, OfBlocksWithinABlockStayWithTheirDoor) {
  const KyDbObjectId room = drawing.addBlock(L"ROOM");
  addDoor(L"D1", {10, 5, 0}, 0.2, room);
  addDoor(L"D2", {50, 5, 0}, 1.0, room);
  // The doors are turned and scaled within ROOM, which is itself turned here. Their texts keep
  // their places only if both placements are applied.
  auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d{100, 100, 0}, room);
  reference->setRotation(0.5);
  drawing.add(std::move(reference));
  expectSameTwice(Dimension::In2D);
}

TEST_F(V7Tags, OfAnArrayWithinABlockShowInEachOfItsPlaces) {
  const KyDbObjectId seat = drawing.addBlock(L"SEAT"), hall = drawing.addBlock(L"HALL");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), seat);
  auto array = std::make_unique<KyDbMInsertBlock>();
  array->setBlock(seat);
  array->setRotation(kPi / 2);
  array->setRows(2), array->setRowSpacing(7);
  array->setColumns(2), array->setColumnSpacing(5);
  auto* row = new KyDbAttribute(KyGePoint3d{1, 2, 0}, L"seven", L"ROW");
  (void)Drawing::write<KyDbMInsertBlock>(drawing.add(std::move(array), hall))->appendAttribute(row);
  (void)row->close();  // the drawing's
  placeBlock(drawing, hall, KyGeMatrix3d::translation({10, 0, 0}) * KyGeMatrix3d::scaling(2));
  comeBack(Dimension::In2D);
  // The value stands at (1, 2) in HALL. The array is turned by a right angle, so a column moves it
  // by (0, 5) and a row by (-7, 0). HALL then doubles and shifts by 10: (1, 2) goes to (12, 4),
  // (1, 7) to (12, 14), (-6, 2) to (-2, 4) and (-6, 7) to (-2, 14).
  expectSame(shownTexts(*back),
             {{"seven", {-2, 4, 0}}, {"seven", {-2, 14, 0}}, {"seven", {12, 4, 0}}, {"seven", {12, 14, 0}}});
}

TEST_F(V7Attributes, OfEveryKindStayAttributes) {
  addDoor(L"D1", {10, 5, 0}, 0.2);  // its KIND is constant
  const KyDbObjectId window = drawing.addBlock(L"WINDOW");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{0, 2, 0}), window);
  addAttributeDefinition(drawing, window, L"KIND", L"?", {1, 0, 0});
  addAttributeDefinition(drawing, window, L"PRICE", L"0", {1, 2, 0}, Attribute::Invisible);
  addAttributeDefinition(drawing, window, L"NOTE", L"none", {1, 8, 0}, Attribute::MultiLine);
  placeBlock(drawing, window, KyGeMatrix3d::translation({30, 0, 0}),
             {{L"KIND", L"steel"}, {L"PRICE", L"120"}, {L"NOTE", L"opens\\Pinwards"}});
  for (Dimension dimension : kBoth) {
    expectSameTwice(dimension);
    const auto all = entitiesOf(back->database.modelSpaceId());
    ASSERT_GE(all.size(), 2u);
    // The window was placed after the door, hence index 1. The \P in its note parts two lines, and
    // each comes back as a NOTE of its own.
    EXPECT_EQ(attributesOf(all[1]), "KIND=steel (PRICE=120) NOTE=opens NOTE=inwards");
    for (const KyDbEntity* part : entitiesOf(static_cast<const KyDbBlockReference&>(*all[1]).block())) {
      const auto* definition = KyDbAttributeDefinition::cast(part);
      // Parts that are no definitions pass. Among the definitions PRICE must be the only invisible
      // one, so that new windows hide the same as the old.
      EXPECT_TRUE(!definition || definition->isInvisible() == (definition->tag() == L"PRICE"));
    }
  }
  // Stands behind the loop because it changes the drawing. With 0 all attributes come back
  // invisible and with 2 all visible, PRICE included: what showed in the drawing is what the file
  // keeps.
  for (const auto& [attmode, attributes] : {std::pair{0, "(KIND=steel) (PRICE=120) (NOTE=opens) (NOTE=inwards)"},
                                            {2, "KIND=steel PRICE=120 NOTE=opens NOTE=inwards"}}) {
    ASSERT_EQ(drawing.database.setAttmode(attmode), Status::Ok);  // it shows none, or all
    EXPECT_EQ(attributesOf(comeBack(Dimension::In2D).at(1)), attributes);
  }
}

TEST_F(V7Attributes, HiddenLeaningAndMirroredOnesStaySo) {
  const KyDbObjectId window = drawing.addBlock(L"WINDOW");
  for (const wchar_t* tag : {L"A", L"B"}) addAttributeDefinition(drawing, window, tag, L"?", {1, 0, 0});
  // Half a turn about Y takes x to -x, so from above the values appear mirrored.
  const KyGeMatrix3d fromBehind = KyGeMatrix3d::rotation(kPi, KyGeVector3d::kUnitY);
  const KyDbObjectId id = placeBlock(drawing, window, fromBehind, {{L"A", L"hidden"}, {L"B", L"leaning"}});
  const std::vector<KyDbObjectId> values = kydbPeek<KyDbBlockReference>(id)->attributeIds();
  ASSERT_EQ(values.size(), 2u);
  // Hidden as an entity and not by the flag of an attribute, yet it has to come back as an
  // invisible attribute.
  ASSERT_EQ(Drawing::write<KyDbAttribute>(values[0])->setVisibility(Visibility::Invisible), Status::Ok);
  ASSERT_EQ(Drawing::write<KyDbAttribute>(values[1])->setOblique(-0.2), Status::Ok);
  const auto& reference = onlyOf<KyDbBlockReference>(comeBack(Dimension::In2D));
  ASSERT_EQ(reference.numAttributes(), 2);
  EXPECT_TRUE(reference.openAttribute(0, OpenMode::Read)->isInvisible());
  const auto leaning = reference.openAttribute(1, OpenMode::Read);
  EXPECT_FALSE(leaning->isInvisible());
  // An angle of 2 pi - 0.2 is as good as -0.2; the remainder makes them equal.
  EXPECT_NEAR(std::remainder(leaning->oblique(), 2 * kPi), -0.2, 1e-6);
  EXPECT_NE(leaning->isMirroredInX(), leaning->isMirroredInY());  // seen from behind
}

// Many programs leave hidden ones at 0,0.
TEST_F(V7Attributes, AHiddenOneTooFarAwayComesToItsBlock) {
  const KyDbObjectId point = drawing.addBlock(L"POINT");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), point);
  addAttributeDefinition(drawing, point, L"NUMBER", L"?", {}, Attribute::Invisible);
  const KyGePoint3d place{3512345, 5212345, 0};
  const KyDbObjectId id = placeBlock(drawing, point, KyGeMatrix3d::translation(place.toVector()), {{L"NUMBER", L"7"}});
  const KyDbObjectId number = kydbPeek<KyDbBlockReference>(id)->attributeIds().at(0);
  // Only the value goes to 0,0, while its block stays more than 3.5 million units away. The value
  // must return with its text, but at the place of the block.
  ASSERT_EQ(Drawing::write<KyDbAttribute>(number)->setPosition({}), Status::Ok);
  const auto returned = onlyOf<KyDbBlockReference>(comeBack(Dimension::In2D)).openAttribute(0, OpenMode::Read);
  EXPECT_EQ(returned->textString(), L"7");
  EXPECT_TRUE(isNear(returned->position(), place, 1e-3));
}

TEST_F(V7Tags, LongNamesKeepTheEndThatTellsThemApart) {
  const KyDbObjectId door = drawing.addBlock(L"DOOR");
  std::map<KyString, KyString> values;
  for (const wchar_t* part : {L"DOOR", L"FRAME"}) {
    // The names have 39 and 40 letters and differ only behind THE_. The last 31 letters are kept;
    // the first 31 would be MANUFACTURER_ARTICLE_NUMBER_OF_ for both.
    const KyString tag = KyString(L"MANUFACTURER_ARTICLE_NUMBER_OF_THE_") + part;
    addAttributeDefinition(drawing, door, tag, L"", {1, 0, 0});
    values[tag] = part;
  }
  placeBlock(drawing, door, {}, values);
  std::vector<KyString> notes;
  std::string attributes;
  notes = notesOf([&] { attributes = attributesOf(comeBack(Dimension::In2D).at(0)); });
  EXPECT_EQ(attributes, "URER_ARTICLE_NUMBER_OF_THE_DOOR=DOOR RER_ARTICLE_NUMBER_OF_THE_FRAME=FRAME");
  // Both names go into one note, which gives their count and then the pairs of old and new names.
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_TRUE(notes[0].contains(L": 2 (MANUFACTURER_ARTICLE_NUMBER_OF_THE_DOOR is URER_ARTICLE_NUMBER_OF_THE_DOOR, "));
}

TEST_F(V7Tags, NamesInLettersThatTheFileLacksStayApart) {
  const KyDbObjectId room = drawing.addBlock(L"ROOM");
  const std::map<KyString, KyString> values{{L"\u041D\u041E\u041C\u0415\u0420", L"12"},
                                            {L"\u042D\u0422\u0410\u0416\u0418", L"3"}};
  for (const auto& [tag, value] : values) addAttributeDefinition(drawing, room, tag, L"", {1, 0, 0});
  placeBlock(drawing, room, {}, values);
  const std::string attributes = attributesOf(comeBack(Dimension::In2D).at(0));
  // Each letter that the file lacks becomes an underscore. Both names have five, so the second
  // gets a 1 behind it to stay apart.
  EXPECT_EQ(attributes, "_____=12 _____1=3");
}

// Other programs know no codes.
TEST_F(V7Tags, HoldTheSignsBehindTheirCodes) {
  const KyDbObjectId level = drawing.addBlock(L"LEVEL");
  const KyString value = L"%%p0.00 %%C110 45%%d 20%%%pa 100%%";
  addAttributeDefinition(drawing, level, L"HEIGHT", value, {});
  placeBlock(drawing, level, {}, {{L"HEIGHT", value}});
  // Page 1252 has the diameter sign and 1250 has not, so there the code %%C stays as it is. Three
  // percent signs make one, and the two at the end have no letter behind them and stay too.
  for (const auto& [page, shown] : {std::pair{1252, "\u00B10.00 \u00D8110 45\u00B0 20%pa 100%%"},
                                    {1250, "\u00B10.00 %%C110 45\u00B0 20%pa 100%%"}}) {
    setAnsiPage(page);
    const auto* reference = KyDbBlockReference::cast(comeBack(Dimension::In2D).at(0));
    EXPECT_EQ(attributesOf(reference), std::string("HEIGHT=") + shown);
    const auto* definition = KyDbAttributeDefinition::cast(entitiesOf(reference->block()).at(0));
    EXPECT_EQ(definition->textString().toUtf8(), shown);
  }
}

TEST_F(V7Tags, AnArrayShowsItsValuesAndNoDefaults) {
  auto array = std::make_unique<KyDbMInsertBlock>();
  const KyDbObjectId seat = drawing.addBlock(L"SEAT");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}), seat);
  addAttributeDefinition(drawing, seat, L"ROW", L"?", {});
  array->setBlock(seat);
  array->setColumns(3);
  array->setColumnSpacing(5);
  const KyDbObjectId id = drawing.add(std::move(array));
  // The three places come back in one reference with three empty values; the ? of the definition
  // does not show. One value attached to the array is then repeated at each place.
  EXPECT_EQ(attributesOf(comeBack(Dimension::In2D).at(0)), "ROW= ROW= ROW=");
  auto* row = new KyDbAttribute(KyGePoint3d(), L"seven", L"ROW");
  (void)Drawing::write<KyDbMInsertBlock>(id)->appendAttribute(row);
  (void)row->close();  // the drawing's
  EXPECT_EQ(attributesOf(comeBack(Dimension::In2D).at(0)), "ROW=seven ROW=seven ROW=seven");
}

TEST_F(V7Tags, OfALeadersBlockKeepTheirTurnAndColour) {
  const KyDbObjectId bubble = drawing.addBlock(L"BUBBLE");
  // The leader gives only the text 17. Turn and colour are set at the definition and must reach
  // the attribute of the reference that comes back for the leader.
  const KyDbObjectId number = addAttributeDefinition(drawing, bubble, L"NUMBER", L"?", {0, 1, 0});
  (void)Drawing::write<KyDbText>(number)->setRotation(0.5);
  (void)Drawing::write<KyDbText>(number)->setColorIndex(2);
  auto leader = std::make_unique<KyDbMLeader>();
  leader->appendLeaderLine({{0, 0, 0}, {5, 5, 0}});
  leader->setBlockContentId(bubble);
  ASSERT_EQ(leader->setAttributeValue(number, L"17"), Status::Ok);
  drawing.add(std::move(leader));
  for (Dimension dimension : kBoth) {
    const auto* reference = KyDbBlockReference::cast(comeBack(dimension).at(0));
    const auto* attribute = kydbPeek<KyDbAttribute>(reference->attributeIds().at(0));
    EXPECT_NEAR(attribute->rotation(), 0.5, 1e-5);
    EXPECT_EQ(attribute->colorIndex(), 2);
  }
}

// Each definition places the one before it twice, turned, and the innermost one holds a tag: 2^39 of them show.
TEST_F(V7Tags, InDefinitionsThatDoubleAtEveryStepEnd) {
  for (const bool isConstant : {false, true}) {
    MsV7TagSet set;
    set.setName(L"SET");
    set.setSetId(42);
    MsV7TagDefinition name;
    name.name = L"NAME";
    name.isConstant = isConstant;
    set.addDefinition(name);
    V7Design design;
    design.add(writeWords(set));
    // The tag has no target, so it stands in the innermost definition as an element of its own,
    // beside the line.
    design.add(v7words::sharedCellDef({}, {"0"}, {v7words::line({}, {}, {9, 9, 0}), tag(textTag("x", 0, 42))}));
    // Each step uses the definition made just before it, once as it is and once shifted by 900 and
    // turned by an angle that grows with i.
    for (int i = 1; i < 40; ++i) {
      const std::string inner = std::to_string(i - 1);
      const KyGeMatrix3d turn = KyGeMatrix3d::rotation(0.1 * i, KyGeVector3d::kUnitZ);
      design.add(v7words::sharedCellDef(
          {}, {std::to_string(i)},
          {v7words::sharedCell({}, {inner}), v7words::sharedCell({}, {inner, {900, 0, 0}, turn})}));
    }
    Drawing fresh;
    // 2^39 is about 550 billion, so neither import nor export can go through the tags one by one.
    // Both have to finish with Ok all the same, and the drawing has the one outer reference.
    ASSERT_EQ(import(design.add(v7words::sharedCell({}, {"39"})), fresh), Status::Ok);
    EXPECT_EQ(entitiesOf(fresh.database.modelSpaceId()).size(), 1u);
    EXPECT_EQ(DGNExport(target().c_str(), {}, &fresh.database, nullptr, false), Status::Ok);
  }
}
