/*
 * Builds the words of a dimension element with the test helper, reads them into MsV7Dimension and
 * checks what it made of them. The first test also writes the element again and compares word for
 * word. The others feed it blocks to step over, too few words, and a linkage with fractions of the
 * coordinates.
 */
#include "v7/annotation/dimension.h"

#include <gtest/gtest.h>

#include "core/values/byte_stream.h"
#include "tests/support/v7_dimension.h"
#include "tests/support/v7_words.h"

using v7words::Dimension;
using v7words::join;
using v7words::Words;

TEST(V7Dimension, ComesBackWordForWord) {
  Dimension written{.kind = 17, .points = {{{5, -6, 7}, -100, 0x09D2, 2}, {{1, 2, 3}, 4}}, .scale = 2.5};
  written.rotation = {0.6, -0.8, 0.8, 0.6};
  written.label = 0x4D4D;
  written.textColor = 0x0503;
  written.textOptions = 0x006F;
  written.accuracy = 0x8204;
  written.format = 0xE1E3;
  written.sizes = {-1, 2, 3, 4, 5, 6, 7, 8, -9};
  written.look = 0xFFFF;
  written.arrows = 0x31ED;
  written.terminators = 0xFFFF;
  written.symbols = 0x7CCF;
  // The low byte of a block's first word counts its words, that one included, and the high byte
  // tells the kind. 0x0110 stands before 16 words: 8 here, 6 for the next three numbers and 2 at
  // the end.
  Words tolerance = join({{0x0110, 0}, v7words::plainInteger(10), {0, 0}, v7words::plainInteger(-11)});
  tolerance = join({tolerance, v7words::plainInteger(12), v7words::plainInteger(13), v7words::plainInteger(14)});
  tolerance = join({tolerance, {0x0203, 0x0504}});
  const Words terminators = join({{0x020A, 0x000A}, v7words::radix50("ARROW "), {0x4103, 0}, {0, 0}, {0, 0}});
  written.blocks = {tolerance,
                    terminators,
                    {0x0302, 0x0141},
                    {0x0402, 0x0042},
                    {0x0702, 0x0143},
                    join({{0x0504, 0}, v7words::radix50("CELL01")}),
                    join({{0x0604, 0}, v7words::radix50("CELL02")}),
                    {0x0804, 0, 0x4241, 0x4443},
                    {0x0B04, 0, 0x0005, 0xABCD}};
  const Words words = written.words({.level = 5, .color = 3, .weight = 2});
  MsV7Dimension dimension(false);
  readWords(words, dimension);
  EXPECT_EQ(writeWords(dimension), words);
  EXPECT_EQ(dimension.blocks().terminators->items[0].cell, L"ARROW");
  EXPECT_EQ(dimension.blocks().tolerance->lower, -11);
}

TEST(V7Dimension, UnknownAndRepeatedBlocksAreSteppedOver) {
  // Kind 9 is stepped over by its count of 5. Of the two blocks of kind 3 the first one counts, so
  // the prefix is 0x41 and not 0x42.
  Dimension written{.points = {{{1, 2, 3}}}, .blocks = {{0x0905, 1, 2, 3, 4}, {0x0302, 0x0041}, {0x0302, 0x0042}}};
  written.texts = std::string("one\0two\0", 8);
  written.points[0].textOffset = 4;
  MsV7Dimension dimension(false);
  readWords(written.words(), dimension);
  EXPECT_EQ(dimension.blocks().prefix->character, 0x41);
  EXPECT_EQ(dimension.getText(0, MsV7Dimension::Units::Primary), L"two");

  written.blocks = {{0x03FF, 0x0041}};  // tells more words than there are
  const std::vector<std::uint8_t> bytes = toBytes(written.words());
  MsByteStream stream(MsByteStream::Read, bytes);
  EXPECT_EQ(MsV7Dimension(false).read(stream), Status::EndOfStream);
}

TEST(V7Dimension, FractionsOfADimensionThatWasMovedDoNotCount) {
  const Dimension plain{.points = {{{100, 0, 0}}, {{200, 0, 0}}}};
  // Signed parts of 32768, three for each point: 0x2000 is 8192 / 32768 = 0.25 for the first x,
  // 0xE000 is -0.25 for the second y.
  const Words fractions{0x2000, 0, 0, 0, 0xE000, 0};
  for (bool isMoved : {false, true}) {
    // Exclusive or of the coordinates and fractions. Where it does not fit, the fractions are
    // dropped and the whole coordinates stand.
    std::uint16_t check = 100 ^ 200 ^ 0x2000 ^ 0xE000;
    if (isMoved) ++check;
    MsV7Dimension dimension(false);
    readWords(plain.words({}, {v7words::linkage(0x51A9, join({{6, check}, fractions}))}), dimension);
    EXPECT_NEAR(dimension.points()[0].position.x, isMoved ? 100 : 100.25, 1e-4);
    EXPECT_NEAR(dimension.points()[1].position.y, isMoved ? 0 : -0.25, 1e-4);
  }
}
