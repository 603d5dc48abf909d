// Tags and tag sets, between words of a file and a drawing.
#include "v7/annotation/tag.h"

#include "platform/host/entities/db_block_reference.h"
#include "platform/system/system.h"
#include "tests/support/geometry.h"
#include "tests/support/v7_round_trip.h"
#include "tests/support/v7_words.h"

using v7words::integer;
using v7words::join;
using v7words::plainInteger;
using v7words::Words;

namespace {

struct TagWords {
  int target = 0;
  int set = 0;
  int type = 1;
  Words value;
  int length = 0;
  int justification = 2;
};
// At (1000, 2000) from its target, letters of 600 UORs.
Words tag(const TagWords& tag) {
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
TagWords textTag(const std::string& text, int target = 0, int set = 0) {
  return {.target = target,
          .set = set,
          .type = 1,
          .value = v7words::ansi(text, text.size() + 2 - text.size() % 2),
          .length = int(text.size()) + 1};
}
Words id(int number) { return v7words::linkage(0x7D2F, plainInteger(number)); }

class V7Tags : public V7RoundTrip {
 protected:
  static constexpr Dimension kBoth[] = {Dimension::In2D, Dimension::In3D};
};

}  // namespace

TEST_F(V7Tags, StandAtTheAnchorOfTheirTarget) {
  const v7words::Header header{.level = 1, .low = {3000, 3000, 0}, .high = {5000, 7000, 0}};
  const Words line = join({integer(10000), integer(20000), integer(90000), integer(20000)});
  V7Design design;
  design.add(v7words::element(3, header, line, {id(7)})).add(tag(textTag("12 kW", 7)));
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), 2u);
  const KyDbText* text = KyDbText::cast(entities()[1]);
  ASSERT_TRUE(text);
  EXPECT_EQ(text->textString(), L"12 kW");
  EXPECT_TRUE(isNear(text->position(), {0.011, 0.022, 0}));
  EXPECT_NEAR(text->height(), 0.0006, 1e-9);
}

TEST_F(V7Tags, ValuesOfEveryTypeAreShownAndWrittenBack) {
  const std::pair<TagWords, const wchar_t*> cases[] = {
      {textTag("abc"), L"abc"},
      {textTag("abcd"), L"abcd"},
      {{.type = 3, .value = plainInteger(-5), .length = 4}, L"-5"},
      {{.type = 4, .value = v7words::vax(2.0), .length = 8}, L"2"},
      {{.type = 4, .value = v7words::vax(2.25), .length = 8}, L"2.25"}};
  for (const auto& [words, shown] : cases) {
    Drawing fresh;
    ASSERT_EQ(import(V7Design().add(tag(words)), fresh), Status::Ok);
    const auto all = entitiesOf(fresh.database.modelSpaceId());
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(KyDbText::cast(all[0])->textString(), shown);
    MsV7Tag read;
    readWords(tag(words), read);
    EXPECT_EQ(writeWords(read), tag(words)) << KyString(shown).toUtf8();
  }
}

TEST_F(V7Tags, ListsKeepExtendedDataAndEndWhereTheyAreDamaged) {
  const KyDbXData entries{
      {1001, KyString(L"APP")},        {1000, KyString()}, {1000, KyString(L"caf\xE9")}, {1002, KyString(L"{")},
      {1010, KyGePoint3d{1, -2, 0.5}}, {1040, 0.25},       {1070, std::int16_t{-3}},     {1071, std::int32_t{70000}},
      {1002, KyString(L"}")}};
  MsV7Tag written;
  written.setEntryList(entries);
  const Words words = writeWords(written);
  MsV7Tag read;
  readWords(words, read);
  EXPECT_EQ(read.getEntryList(), entries);

  // The first item claims more than there is; then more than the list.
  for (std::uint16_t head : {0x0003, 0x00FF}) {
    MsV7Tag damaged;
    readWords(tag({.type = 5, .value = {head, 'A' | 'B' << 8}, .length = 4}), damaged);
    EXPECT_TRUE(damaged.getEntryList().empty());
  }
  MsV7Tag tooLong;
  tooLong.setEntryList(KyDbXData(10, {1000, KyString(200, L'x')}));
  EXPECT_EQ(writeWords(tooLong).size(), 77u);
}

TEST_F(V7Tags, WideValuesReadWhatTheElementHolds) {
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
  EXPECT_EQ(add(L"WIDTH", MsTagType::Text, [](auto&) {}), 2);

  MsV7TagSet read;
  readWords(writeWords(set), read);
  ASSERT_EQ(read.getDefinitions().size(), 4u);
  EXPECT_EQ(read.getSetId(), 42u);
  EXPECT_EQ(read.getDefinitions()[1].defaultDouble, 0.875);
  EXPECT_TRUE(read.getDefinitions()[1].isConstant);
  EXPECT_EQ(read.getDefinitions()[2].defaultInteger, -2);
  EXPECT_EQ(read.getDefinitions()[3].name, KyString(32, L'N'));
  EXPECT_EQ(read.getDefinitions()[3].defaultText, L"1");

  const auto definition = read.makeDwgAttributeDefinition(2);
  ASSERT_TRUE(definition);
  EXPECT_EQ(definition->textString(), L"0.875000");
  EXPECT_EQ(definition->prompt(), L"How wide");
  EXPECT_EQ(read.makeDwgAttributeDefinition(1)->prompt(), L"LABEL");
  EXPECT_EQ(read.makeDwgAttributeDefinition(5), nullptr);
}

namespace {

// The words that a drawing shows, and where each begins.
using Shown = std::vector<std::pair<std::string, KyGePoint3d>>;
void addShown(KyDbObjectId block, const KyGeMatrix3d& placement, Shown& shown) {
  const auto add = [&](const KyDbText& text) {
    if (text.visibility() == Visibility::Invisible) return;
    shown.emplace_back(text.textString().toUtf8(), KyGePoint3d(text.position()).transformBy(placement));
  };
  for (KyDbObjectId id : kydbPeek<KyDbBlockTableRecord>(block)->entityIds()) {
    const auto* definition = kydbPeek<KyDbAttributeDefinition>(id);
    if (const auto* text = kydbPeek<KyDbText>(id); text && (!definition || definition->isConstant())) add(*text);
    const auto* reference = kydbPeek<KyDbBlockReference>(id);
    if (!reference) continue;
    for (KyDbObjectId attribute : reference->attributeIds()) add(*kydbPeek<KyDbAttribute>(attribute));
    addShown(reference->block(), placement * reference->blockTransform(), shown);
  }
}
Shown shownTexts(const Drawing& drawing) {
  Shown shown;
  addShown(drawing.database.modelSpaceId(), {}, shown);
  std::sort(shown.begin(), shown.end(),
            [](const auto& a, const auto& b) { return std::tie(a.first, a.second.x) < std::tie(b.first, b.second.x); });
  return shown;
}

void expectSame(const Shown& now, const Shown& before) {
  ASSERT_EQ(now.size(), before.size());
  for (std::size_t i = 0; i < now.size(); ++i) {
    EXPECT_EQ(now[i].first, before[i].first);
    EXPECT_TRUE(isNear(now[i].second, before[i].second, 1e-3)) << now[i].first;
  }
}

}  // namespace

class V7Attributes : public V7Tags {
 protected:
  // A door with a name that every reference gives and a kind that all have in common.
  V7Attributes() {
    drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{4, 0, 0}), m_door);
    auto kind = std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{0, 3, 0}, L"oak", L"KIND", L"");
    (void)kind->setConstant(true);
    drawing.add(std::move(kind), m_door);
  }
  void addDoor(const KyString& name, const KyGePoint3d& position, double rotation, KyDbObjectId block = {}) {
    auto reference = std::make_unique<KyDbBlockReference>(position, m_door);
    (void)reference->setRotation(rotation);
    (void)reference->setScaleFactors({2, 2, 2});
    auto attribute = std::make_unique<KyDbAttribute>(KyGePoint3d(), name, L"NAME");
    const auto* definition = kydbPeek<KyDbAttributeDefinition>(m_name);
    ASSERT_EQ(attribute->setAttributeFromBlock(definition, reference->blockTransform()), Status::Ok);
    const auto added = Drawing::write<KyDbBlockReference>(drawing.add(std::move(reference), block));
    ASSERT_EQ(added->appendAttribute(attribute.get()), Status::Ok);
    (void)attribute.release()->close();
  }
  void expectSameTwice(Dimension dimension) {
    const Shown before = shownTexts(drawing);
    comeBack(dimension);
    expectSame(shownTexts(*back), before);
    const std::unique_ptr<Drawing> once = std::move(back);
    comeBack(dimension, *once);
    expectSame(shownTexts(*back), before);
  }

 private:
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
  ASSERT_EQ(reference->numAttributes(), 1);
  EXPECT_EQ(reference->openAttribute(0, OpenMode::Read)->tag(), L"NAME");
}

TEST_F(V7Tags, ADefinitionOutsideOfBlocksShowsItsTag) {
  drawing.add(std::make_unique<KyDbAttributeDefinition>(KyGePoint3d{1, 2, 0}, L"oak", L"KIND", L"Which wood"));
  comeBack(Dimension::In2D);
  expectSame(shownTexts(*back), {{"KIND", {1, 2, 0}}});
}

TEST_F(V7Attributes, OfBlocksWithinABlockStayWithTheirDoor) {
  const KyDbObjectId room = drawing.addBlock(L"ROOM");
  addDoor(L"D1", {10, 5, 0}, 0.2, room);
  addDoor(L"D2", {50, 5, 0}, 1.0, room);
  auto reference = std::make_unique<KyDbBlockReference>(KyGePoint3d{100, 100, 0}, room);
  (void)reference->setRotation(0.5);
  drawing.add(std::move(reference));
  expectSameTwice(Dimension::In2D);
}
