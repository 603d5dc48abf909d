/*
 * Checks what becomes of the contents of a block when they are transformed or taken apart. One
 * test moves a justified text by matrices that stretch, tilt and mirror it, and lets the host
 * align it again to see whether its start stays right. The other explodes a leader whose content
 * is a block with nested parts and attributes, and compares the colour and line weight of what
 * comes out, both in the list of parts and in the callback for attributes.
 */
#include "common/blocks/cell_contents.h"

#include "core/session/trans_context.h"
#include "data/drawing.h"
#include "platform/host/annotation/db_attribute.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/fake_design_file.h"
#include "tests/support/geometry.h"
#include "tests/support/host_fixture.h"

using CellContents = HostFixture;

// The host finds the start of a justified text from its point, square to the baseline.
TEST_F(CellContents, AJustifiedTextStartsWhereItShouldWhenItsBlockSlantsIt) {
  KyGeMatrix3d uneven;
  uneven(0, 0) = 2.0;
  // The negative scale mirrors, the uneven one stretches x alone, and the turn about a slanting
  // axis lifts the text out of its plane.
  const KyGeMatrix3d mirrored = KyGeMatrix3d::rotation(0.4, KyGeVector3d{1, 1, 0}) * uneven * KyGeMatrix3d::scaling(-1);
  for (const KyGeMatrix3d& matrix : {KyGeMatrix3d::translation({1, 2, 3}), uneven, mirrored}) {
    KyDbText text({}, L"HALL", {}, 1.5, 0.6);
    text.setHorizontalMode(TextHorizontalMode::Center);
    text.setVerticalMode(TextVerticalMode::Top);
    text.setAlignmentPoint({5, 7, 0});
    // The start of a centred text follows from its alignment point, so it has to be computed
    // before it is read as the expected value.
    ASSERT_EQ(text.updateAlignment(), Status::Ok);
    const KyGePoint3d start = KyGePoint3d(text.position()).transformBy(matrix);
    ASSERT_EQ(transformEntity(text, matrix), Status::Ok);
    // Makes the host derive the start anew. Without this the test would pass even if
    // transformEntity left an alignment point that moves the text at the next update.
    ASSERT_EQ(text.updateAlignment(), Status::Ok);
    EXPECT_TRUE(isNear(text.position(), start, 1e-9)) << text.position().x << " " << text.position().y;
  }
}

TEST_F(CellContents, ALeaderComesApartWithTheLooksThatItsPartsHave) {
  Drawing drawing;
  FakeDesignFile file;
  const MsTransContext context(&drawing.database, &file, TransDirection::Export, &file.addModel(L"Plan"));
  constexpr std::uint16_t kByBlock = 0, kRed = 1, kGreen = 3, kBlue = 5;
  // Index 0 makes the line weight and linetype follow the block as well; other colours get the
  // fixed weight 50. That way a pair of colour and weight shows from where a part took its looks.
  const auto add = [&](auto entity, std::uint16_t color, KyDbObjectId block = {}) {
    (void)entity->setColorIndex(color);
    (void)entity->setLineWeight(color == kByBlock ? lineweight::kByBlock : std::int16_t{50});
    if (color == kByBlock) (void)entity->setLinetype(drawing.database.byBlockLinetypeId());
    return drawing.add(std::move(entity), block);
  };
  const auto line = [] { return std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{1, 0, 0}); };
  const auto definition = [](const wchar_t* tag, bool isConstant, bool isInvisible) {
    auto made = std::make_unique<KyDbAttributeDefinition>(KyGePoint3d(), L"text", tag, L"");
    made->setConstant(isConstant), made->setInvisible(isInvisible);
    return made;
  };
  const KyDbObjectId balloon = drawing.addBlock(L"Balloon"), inner = drawing.addBlock(L"Inner");
  add(line(), kRed, inner), add(line(), kByBlock, inner);
  add(line(), kRed, balloon), add(line(), kByBlock, balloon);
  // The nested reference is green itself, so the part of Inner that follows its block should turn
  // green and not take the leader's blue.
  add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), inner), kGreen, balloon);
  add(definition(L"SHOWN", true, false), kRed, balloon);
  add(definition(L"HIDDEN", true, true), kRed, balloon);
  const KyDbObjectId own = add(definition(L"OWN", false, false), kRed, balloon);
  const KyDbObjectId taken = add(definition(L"TAKEN", false, false), kByBlock, balloon);
  KyDbMLeader leader;
  leader.setBlockContentId(balloon);
  // Only the two definitions that are not constant get a value; the constant ones keep the text of
  // the definition.
  for (const KyDbObjectId attribute : {own, taken}) ASSERT_EQ(leader.setAttributeValue(attribute, L"7"), Status::Ok);
  (void)leader.setColorIndex(kBlue), (void)leader.setLineWeight(30);

  std::vector<std::unique_ptr<KyDbEntity>> parts;
  std::vector<std::pair<int, int>> attributes, shown;
  const auto looksOf = [](const KyDbEntity& entity) {
    return std::pair<int, int>(entity.color().colorIndex(), entity.lineWeight());
  };
  ASSERT_EQ(explodeWithAttributes(
                leader, parts,
                [&](const KyDbAttribute& attribute, KyDbObjectId) { attributes.push_back(looksOf(attribute)); }),
            Status::Ok);
  for (const auto& part : parts) shown.push_back(looksOf(*part));
  using Looks = std::vector<std::pair<int, int>>;
  // OWN keeps its red and 50, while TAKEN follows its block and so gets the leader's blue and 30.
  EXPECT_EQ(attributes, (Looks{{kRed, 50}, {kBlue, 30}}));
  // In order: the two lines of Balloon, the two of Inner, and the constant SHOWN. HIDDEN yields no
  // part, and neither OWN nor TAKEN appears here, as they went to the callback.
  EXPECT_EQ(shown, (Looks{{kRed, 50}, {kBlue, 30}, {kRed, 50}, {kGreen, 50}, {kRed, 50}}));  // the last is a text
}
