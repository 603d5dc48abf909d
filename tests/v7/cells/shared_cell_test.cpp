/*
 * Tests shared cells, which name a definition and place it: their round trip through words, the
 * range they take from the definition, the clips they accept and the splitting of a cell that has
 * grown too large. An instance gets its name before setDefinition is handed the file, and its
 * origin and transform before computeRange.
 */
#include "v7/cells/shared_cell.h"

#include <gtest/gtest.h>

#include "tests/support/v7_cells.h"
#include "tests/support/v7_words.h"
#include "v7/cells/cell.h"
#include "v7/file/database.h"

using v7words::CellPlace;
using v7words::Words;

namespace {

const std::vector<KyGePoint2d> kTriangle{{0, 0}, {100, 0}, {0, 100}, {0, 0}};

}  // namespace

TEST(V7SharedCell, KeepsPlaceAndNameThroughTheFile) {
  for (const bool is3D : {false, true}) {
    MsV7SharedCell written(is3D);
    written.setDefinitionName(L"A NAME OF TWENTY CHA");
    written.setStoredOrigin({100.25, -3, 0});
    // Entry (1, 0) of the product is 2 * sin(0.5), about 0.959, so comparing it covers both the
    // scale and the turn.
    written.setTransform(KyGeMatrix3d::scaling(2.0) * KyGeMatrix3d::rotation(0.5, KyGeVector3d::kUnitZ));
    Words words = writeWords(written);
    EXPECT_EQ(words.size(), 97u);  // 90 and the fractions of the origin
    MsV7SharedCell read(is3D);
    readWords(words, read);
    // Of the twenty characters the first fifteen come back.
    EXPECT_EQ(read.getDefinitionName(), L"A NAME OF TWENT");
    EXPECT_NEAR(read.getTransform()(1, 0), written.getTransform()(1, 0), 1e-12);
    KyGePoint3d origin;
    ASSERT_TRUE(read.getOrigin(origin));
    EXPECT_NEAR(origin.x, 100.25, 2e-5);
    EXPECT_EQ(writeWords(read), words);

    words[74] = 77;  // moved by a program that leaves the fractions alone
    MsV7SharedCell moved(is3D);
    readWords(words, moved);
    // Exactly 77 and not 77.25: the fraction was saved with 100 and no longer counts once the
    // whole part differs.
    EXPECT_EQ(moved.getStoredOrigin().x, 77);
  }
}

TEST(V7SharedCell, RangeIsThatOfThePlacedDefinition) {
  MsV7Database file;
  auto definition = std::make_unique<MsV7SharedCellDef>(true);
  definition->setDefinitionName(L"BOX");
  auto part = std::make_unique<MsV7SharedCell>(true);
  part->setRange({0, 0, 0}, {10, 20, 0});
  definition->addChild(std::move(part));
  definition->computeRange();
  MsV7SharedCellDef::addToFile(file, std::move(definition));

  MsV7SharedCell instance(true);
  instance.setDefinitionName(L"BOX");
  instance.setDefinition(&file);
  instance.setStoredOrigin({100, 100, 0});
  instance.setTransform(KyGeMatrix3d::rotation(1.5707963267948966, KyGeVector3d::kUnitZ));
  instance.computeRange();
  // The quarter turn takes the corner (10, 20) to (-20, 10) and the origin adds 100 to both, so x
  // runs from 80 to 100 and y from 100 to 110.
  EXPECT_NEAR(instance.getRangeLow().x, 80, 1e-9);
  EXPECT_NEAR(instance.getRangeHigh().y, 110, 1e-9);
}

TEST(V7SharedCell, ClipsCountOnlyWithAllTheirPoints) {
  const struct {
    std::vector<KyGePoint2d> points;
    int storedCount;
    std::size_t read;
  } cases[] = {
      {kTriangle, 4, 4},
      {kTriangle, 5, 0},      // would go on into what follows the linkage
      {kTriangle, 65535, 0},  // a hostile one
      {{{0, 0}}, 1, 0},       // one point clips nothing
  };
  for (const auto& one : cases) {
    const Words words = v7words::sharedCell({}, {"DOOR"}, 0, {v7words::clip(one.points, one.storedCount)});
    MsV7SharedCell cell(false);
    readWords(words, cell);
    EXPECT_EQ(cell.getClip() ? cell.getClip()->points.size() : 0, one.read) << one.storedCount;
    if (!one.read) continue;
    MsV7SharedCell again(false);
    readWords(writeWords(cell), again);
    ASSERT_TRUE(again.getClip());
    EXPECT_EQ(again.getClip()->points[1].x, 100);
  }
}

TEST(V7SharedCell, TooManyComponentsMoveIntoDefinitions) {
  MsV7Database file;
  MsV7Elements replacements, before;
  MsV7Cell2D small;
  // The small cell must add nothing to the lists, since the counts below would include whatever
  // this call left there.
  EXPECT_EQ(small.splitIfOversized(file, replacements, before), MsV7Split::Kept);
  MsV7Cell2D cell;
  cell.setLevel(9);
  for (int i = 0; i < 700; ++i) cell.addChild(std::make_unique<MsV7SharedCell>(false));  // 110 words each
  ASSERT_EQ(cell.splitIfOversized(file, replacements, before), MsV7Split::PrecededAndReplaced);
  // The first two definitions share the 700 components, about 77000 words together, and the third
  // holds just two children, so each stays below the limit.
  ASSERT_EQ(before.size(), 3u);
  EXPECT_EQ(before[0]->getChildCount() + before[1]->getChildCount(), 700u);
  EXPECT_EQ(before[2]->getChildCount(), 2u);
  for (const auto& definition : before) EXPECT_LT(definition->estimateWords(), v7::kElementWordLimit);
  ASSERT_EQ(replacements.size(), 1u);
  EXPECT_EQ(replacements[0]->getLevel(), 9);
  const auto& instance = static_cast<const MsV7SharedCell&>(*replacements[0]);
  EXPECT_EQ(instance.getDefinitionName(), L"CMP003");
  // The instance points at the very definition in the list, not at a copy of it.
  EXPECT_EQ(instance.findDefinition(), before[2].get());
}
