/*
 * Reads lines from prepared words, writes them out again and compares the words, for the 2D and
 * the 3D element. Coordinates are whole numbers that may be followed by fractions, and the tests
 * settle when those fractions count.
 */
#include "v7/geometry/line.h"

#include <gtest/gtest.h>

#include "tests/support/v7_words.h"

using v7words::Fractions;

TEST(V7Line, ComesBackWordForWordWithAndWithoutFractions) {
  const v7words::Header header{.level = 5, .color = 3, .weight = 2};
  for (Fractions fractions : {Fractions::None, Fractions::Written}) {
    const v7words::Words in2D = v7words::line(header, {0, 0, 0}, {1000000, -7, 0}, fractions);
    MsV7Line2D line2D;
    readWords(in2D, line2D);
    EXPECT_EQ(line2D.end().y, -7);
    EXPECT_EQ(writeWords(line2D), in2D);
    const v7words::Words in3D = v7words::line(header, {100.25, -3, 0}, {1.125, 2, 3}, fractions, true);
    MsV7Line3D line3D;
    readWords(in3D, line3D);
    EXPECT_EQ(writeWords(line3D), in3D);
    // Without fractions 100.25 comes back as 100, which is off by just the 0.25 allowed.
    EXPECT_NEAR(line3D.start().x, 100.25, fractions == Fractions::Written ? 2e-5 : 0.25);
  }
}

TEST(V7Line, FractionsOfALineThatWasMovedDoNotCount) {
  v7words::Words words = v7words::line({}, {0.25, 0, 0}, {9.5, 0, 0}, Fractions::Written);
  MsV7Line2D kept;
  readWords(words, kept);
  EXPECT_NEAR(kept.start().x, 0.25, 2e-5);
  // This changes the whole part of the start and leaves its fraction stale. Both ends then fall
  // back to whole numbers, so 9.5 is read as 10.
  words[19] = 77;
  MsV7Line2D moved;
  readWords(words, moved);
  EXPECT_EQ(moved.start().x, 77);
  EXPECT_EQ(moved.end().x, 10);
}

TEST(V7Line, SizeIsKnownBeforeItIsWritten) {
  MsV7Line2D line2D;
  MsV7Line3D line3D;
  EXPECT_EQ(line2D.estimateWords(), 34u);
  EXPECT_EQ(line3D.estimateWords(), 40u);
  EXPECT_EQ(writeWords(line2D).size(), 34u);
  EXPECT_EQ(writeWords(line3D).size(), 40u);
  line2D.setStartPoint({5, 5});
  line2D.computeRange();
  EXPECT_EQ(line2D.getRangeHigh().x, 5);
  // A flat line has no height, so its range goes down to the smallest 32-bit integer.
  EXPECT_EQ(line2D.getRangeLow().z, -2147483648.0);
}
