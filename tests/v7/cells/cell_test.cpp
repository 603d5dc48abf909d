/*
 * Takes cells through their word form and back: one is read from words built for it and must write
 * the same words again, another is filled by setters, written and read into a fresh cell.
 */
#include "v7/cells/cell.h"

#include <gtest/gtest.h>

#include "tests/support/v7_cells.h"
#include "tests/support/v7_words.h"

using v7words::CellPlace;
using v7words::Words;

namespace {

KyGeMatrix3d quarterTurn() { return KyGeMatrix3d::rotation(1.5707963267948966, KyGeVector3d::kUnitZ); }

}  // namespace

TEST(V7Cell, ComesBackWordForWord) {
  for (const bool is3D : {false, true}) {
    const CellPlace place{"DOOR", {1000, -7, is3D ? 5.0 : 0.0}, quarterTurn(), is3D};
    const Words words = v7words::cell({.level = 5, .color = 3}, place, {});
    MsV7Cell2D cell2D;
    MsV7Cell3D cell3D;
    MsV7Cell& cell = is3D ? static_cast<MsV7Cell&>(cell3D) : cell2D;
    readWords(words, cell);
    EXPECT_EQ(cell.getName(), L"DOOR");
    EXPECT_EQ(cell.getOrigin().y, -7);
    // The sine of a quarter turn, so a rotation read the wrong way round would give -1 here.
    EXPECT_NEAR(cell.getTransform()(1, 0), 1.0, 1e-5);
    EXPECT_EQ(writeWords(cell), words);
    EXPECT_EQ(words.size(), is3D ? 62u : 46u);
    EXPECT_EQ(cell.estimateWords(), words.size());
  }
}

TEST(V7Cell, NamesAnEmbeddedObject) {
  MsV7Cell2D cell;
  cell.setName(L"OLEOBJECT");
  cell.setOleItem(7);
  const Words words = writeWords(cell);
  MsV7Cell2D read;
  readWords(words, read);
  EXPECT_TRUE(read.isOleFrame());
  EXPECT_EQ(read.getOleItem(), 7);
  // Nine characters go in and six come back, yet the cell still counts as an OLE frame.
  EXPECT_EQ(read.getName(), L"OLEOBJ");
}
