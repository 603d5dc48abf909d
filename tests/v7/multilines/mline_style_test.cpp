/*
 * Follows the multiline settings of a design into the Standard style of a drawing, and the other
 * way round. One builder writes the settings element with a chosen number of lines, and the tests
 * either import it with a whole design or turn it into an element and write it again. Angles are
 * in degrees here, and offsets in units of resolution.
 */
#include "v7/multilines/mline_style.h"

#include <numbers>

#include "platform/host/database/db_dictionary.h"
#include "tests/support/v7_conversion.h"
#include "tests/support/v7_export.h"
#include "v7/multilines/mline_style.h"

namespace {

using v7words::Words;

// Settings of the file with three lines; the other slots hold what no one asked for.
Words settings(int lineCount) {
  Words body = v7words::join({{0, 0x00B8, 0x0400, 0, 0}, v7words::vax(0), v7words::vax(120)});
  for (int i = 0; i < 16; ++i) {
    // The looks are the same in all sixteen slots, so only the flags tell the lines apart: 0x4
    // makes the colour of the second count, 0x1 the line style of the third.
    const std::uint16_t flags = i == 1 ? 0x4 : i == 2 ? 0x1 : 0;
    body = v7words::join({body, v7words::plainInteger(1000 - 1000 * i), {0x0505, flags}});
  }
  // The cap at the start, the cap at the end and the joints: 0x20 gives the square start and the
  // miters, 0x10 the round end.
  body = v7words::join({body, {0, 0x20, 0, 0x10, 0, 0x20}, Words(6, 0)});
  body.push_back(static_cast<std::uint16_t>(lineCount | 6 << 8));
  body.push_back(0x02);
  body.resize(186, 0);
  return v7words::plainElement(66, 22, body);
}

class V7MLineStyle : public V7Export {};
class V7MLineSettings : public V7Conversion {};

}  // namespace

TEST_F(V7MLineStyle, BecomesTheStandardStyle) {
  ASSERT_EQ(import(V7Design().add(settings(3))), Status::Ok);
  KyDbObjectId id;
  ASSERT_EQ(kydbPeek<KyDbDictionary>(drawing.database.mlineStyleDictionaryId())->getAt(L"Standard", id), Status::Ok);
  const auto& style = *kydbPeek<KyDbMlineStyle>(id);
  EXPECT_EQ(style.name(), L"Standard");
  // The angle is written as 0 but arrives as 15 degrees, the smallest that a cap gets; 120 stays
  // as it is.
  EXPECT_NEAR(style.startAngle(), std::numbers::pi / 12, 1e-9);
  EXPECT_NEAR(style.endAngle(), std::numbers::pi * 2 / 3, 1e-9);
  EXPECT_TRUE(style.startSquareCap() && style.endRoundCap() && style.showMiters() && style.filled());
  ASSERT_EQ(style.numElements(), 3);
  double offset;
  KyCmColor colors[3];
  KyDbObjectId linetypes[3];
  for (int i = 0; i < 3; ++i) ASSERT_EQ(style.getElementAt(i, offset, colors[i], linetypes[i]), Status::Ok);
  // The loop leaves the offset of the last line here: -1000 units, at a million to the drawing
  // unit.
  EXPECT_NEAR(offset, -0.001, 1e-12);
  EXPECT_EQ(colors[0].colorIndex(), 7);
  EXPECT_NE(colors[1].colorIndex(), 7);
  EXPECT_EQ(kydbPeek<KyDbLinetypeTableRecord>(linetypes[1])->name(), L"Continuous");
  EXPECT_EQ(kydbPeek<KyDbLinetypeTableRecord>(linetypes[2])->name(), L"DGN5");
}

TEST_F(V7MLineStyle, LinesByLayerHaveNoColorOfTheirOwn) {
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const std::vector<MsV7MLineProfile>& lines = design->getMLineStyleElement()->getLook().profiles;
  ASSERT_EQ(lines.size(), 2u);
  for (const MsV7MLineProfile& line : lines) EXPECT_FALSE(line.symbology.has(MsV7MLineSymbology::kColor));
}

TEST_F(V7MLineSettings, ComeBackWordForWord) {
  // With sixteen lines no slot is spare, so each one has to come back.
  std::unique_ptr<MsV7Element> element = elementOf(settings(16));
  ASSERT_TRUE(element);
  const Words written = writeWords(*element), expected = settings(16);
  // The first 14 words are left out of the comparison, but they do count in the size that the
  // estimate must meet exactly.
  EXPECT_EQ(Words(written.begin() + 14, written.end()), Words(expected.begin() + 14, expected.end()));
  EXPECT_EQ(element->estimateWords(), written.size());
}
