// Texts of one line, between words of a file and a drawing.
#include "v7/annotation/text.h"

#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/geometry/ge.h"
#include "platform/system/system.h"
#include "tests/support/geometry.h"
#include "tests/support/notes.h"
#include "tests/support/v7_round_trip.h"
#include "tests/support/v7_words.h"
#include "v7/fills/hatch_loops.h"

using v7words::integer;
using v7words::join;
using v7words::Words;

namespace {

// Tests put texts into the fixture's drawing, let textsBack carry them through a design file in 2D
// or 3D, and compare the result with entities() index by index, so the order of the texts has to
// survive too. The drawing keeps what earlier rounds added; a test that adds within a loop sees
// the older texts again.
class V7Texts : public V7RoundTrip {
 protected:
  static constexpr Dimension kBoth[] = {Dimension::In2D, Dimension::In3D};

  // A failure of the test when something else comes back.
  std::vector<const KyDbText*> textsBack(Dimension dimension) {
    std::vector<const KyDbText*> texts;
    for (const KyDbEntity* entity : comeBack(dimension)) {
      if (const KyDbText* text = KyDbText::cast(entity)) texts.push_back(text);
      // Something that is not a text is left out of the result and fails the test without stopping
      // it, so later indices would shift. That is why the size is asserted before the loops that
      // go by index.
      EXPECT_TRUE(KyDbText::cast(entity));
    }
    return texts;
  }
};

// Sizes as the file stores them, 1000 of which make 6 UORs: a height of 1000000 is 6000 UORs,
// which the import shows as 0.006. Length and height are equal by default, for a width factor of
// 1.
struct Stored {
  int justification = 2;
  int length = 1000000;  // 6000 UORs
  int height = 1000000;
  double degrees = 0.0;
};
Words body2D(const Stored& text, const std::string& letters) {
  // The shift binds before the bar, so the font number 3 fills the low byte and the justification
  // the high one: 7 gives 0x0703. Angles go in as 360000 per degree, 30 degrees being 10800000.
  // With no letters the count is the last word, which WideLettersReadWhatTheElementHolds
  // overwrites.
  return join({{static_cast<std::uint16_t>(3 | text.justification << 8)},
               integer(text.length),
               integer(text.height),
               integer(std::llround(text.degrees * 360000)),
               integer(10000),
               integer(20000),
               {static_cast<std::uint16_t>(letters.size())},
               v7words::ansi(letters, letters.size())});
}

// Where the first letter starts, the end of the line, and the top of the first letter.
std::vector<KyGePoint3d> frameOf(const KyDbText& text) {
  // The rotation counts within the plane of the text, so the direction is built there and then
  // turned into space by the matrix of the normal.
  KyGeVector3d along = KyGeVector3d{std::cos(text.rotation()), std::sin(text.rotation()), 0.0}.transformBy(
      KyGeMatrix3d::planeToWorld(text.normal()));
  // Up has to be derived before the next line reverses the direction, or a text mirrored in X
  // would be turned upside down as well.
  KyGeVector3d up = text.normal().crossProduct(along) * (text.isMirroredInY() ? -1.0 : 1.0);
  if (text.isMirroredInX()) along = -along;
  // Three points settle place, direction, size and mirroring, whichever flags and angle express
  // them. A text mirrored in both X and Y has the same frame as an unmirrored one turned by 180
  // degrees about its position, and the two count as equal.
  return {text.position(), text.position() + along * text.actualWidth(), text.position() + up * text.height()};
}

::testing::AssertionResult standWhereTheyStood(const KyDbText& now, const KyDbText& before, double tolerance = 3e-4) {
  // The drawings exported here have a unit of 0.0001, so the default tolerance allows three of
  // them. The first point that is too far off ends the comparison and supplies the message.
  const auto a = frameOf(now), b = frameOf(before);
  for (std::size_t i = 0; i < a.size(); ++i) {
    if (auto result = isNear(a[i], b[i], tolerance); !result) return result;
  }
  return ::testing::AssertionSuccess();
}

}  // namespace

TEST_F(V7Texts, StandInTheDrawingWhereTheDesignHasThem) {
  // The justification varies while the expected position stays the same, because the stored origin
  // is where the letters begin. The last two rows also change the length and the angle.
  const Stored cases[] = {{2}, {7}, {12}, {20}, {14, 500000}, {13, 1000000, 1000000, 30.0}};
  for (const Stored& stored : cases) {
    Drawing fresh;
    ASSERT_EQ(import(V7Design().add(v7words::element(17, {.level = 5, .color = 3}, body2D(stored, "ABCD"))), fresh),
              Status::Ok);
    const auto all = entitiesOf(fresh.database.modelSpaceId());
    ASSERT_EQ(all.size(), 1u);
    const KyDbText& text = *KyDbText::cast(all[0]);
    EXPECT_EQ(text.textString(), L"ABCD");
    EXPECT_NEAR(text.height(), 0.006, 1e-9);
    // The height is 1000000 in every case, so the width factor is the length divided by that:
    // 500000 gives 0.5.
    EXPECT_NEAR(text.widthFactor(), stored.length / 1e6, 1e-9);
    EXPECT_NEAR(text.rotation(), stored.degrees * kPi / 180, 1e-9);
    EXPECT_TRUE(isNear(text.position(), {0.01, 0.02, 0})) << stored.justification;
    const auto* style = kydbPeek<KyDbTextStyleTableRecord>(text.textStyle());
    ASSERT_TRUE(style);
    // The style is named after the font number, the 3 that body2D puts into the low byte of the
    // first word.
    EXPECT_EQ(style->name(), L"dgn003");
  }
}

TEST_F(V7Texts, ComeBackWithEveryAlignmentAndMirror) {
  for (Dimension dimension : kBoth) {
    for (int horizontal = 0; horizontal < 6; ++horizontal) {
      // Only the first three horizontal modes go with all four vertical ones; the others are tried
      // with vertical mode 0 alone. That makes 3 x 4 + 3 = 15 alignments, or 120 texts with the
      // eight mirrors. The 3D round adds another 120 to those of the 2D round.
      for (int vertical = 0; vertical < (horizontal < 3 ? 4 : 1); ++vertical) {
        for (int mirrors = 0; mirrors < 8; ++mirrors) {
          auto text = std::make_unique<KyDbText>(KyGePoint3d{3, 4, 0}, L"ABCD", KyDbObjectId(), 2.5, 0.1 + horizontal);
          text->setAlignmentPoint({7, -8, 0});
          (void)text->setWidthFactor(0.8);
          text->setHorizontalMode(static_cast<TextHorizontalMode>(horizontal));
          text->setVerticalMode(static_cast<TextVerticalMode>(vertical));
          (void)text->mirrorInX(mirrors & 1);
          (void)text->mirrorInY(mirrors & 2);
          // The bits are independent: 1 for X, 2 for Y, 4 for a text seen from behind. A 2D body
          // has no room for a normal, so what comes back may need other flags and is compared by
          // its frame.
          if (mirrors & 4) text->setNormal({0, 0, -1});
          drawing.add(std::move(text));
        }
      }
    }
    const auto after = textsBack(dimension);
    const auto before = entities();
    ASSERT_EQ(after.size(), before.size());
    for (std::size_t i = 0; i < before.size(); ++i) {
      const KyDbText& text = *KyDbText::cast(before[i]);
      EXPECT_TRUE(standWhereTheyStood(*after[i], text))
          << (dimension == Dimension::In2D ? "2D " : "3D ") << int(text.horizontalMode()) << int(text.verticalMode())
          << text.isMirroredInX() << text.isMirroredInY() << text.normal().z;
    }
  }
}

TEST_F(V7Texts, TakeTheLooksOfTheirStyle) {
  for (int look : {0, 1, 2}) {
    auto record = std::make_unique<KyDbTextStyleTableRecord>();
    (void)record->setName(L"look" + std::to_wstring(look));
    // Just one flag is set in each style: look 0 is backward, 1 upside down, 2 underlined. The
    // indices in the checks below rely on this order.
    record->setIsBackward(look == 0), record->setIsUpsideDown(look == 1), record->setIsUnderlined(look == 2);
    const KyDbObjectId style =
        Drawing::write<KyDbTextStyleTable>(drawing.database.symbolTableId(SymbolTable::TextStyle))
            ->add(std::move(record))
            ->objectId();
    drawing.add(std::make_unique<KyDbText>(KyGePoint3d{3, 4, 0}, L"ABCD", style));
  }
  for (Dimension dimension : kBoth) {
    const auto texts = textsBack(dimension);
    ASSERT_EQ(texts.size(), 3u);
    for (std::size_t i = 0; i < texts.size(); ++i) {
      EXPECT_EQ(texts[i]->isMirroredInX(), i == 0);
      EXPECT_EQ(texts[i]->isMirroredInY(), i == 1);
      // The underline becomes a pair of codes in the string itself, while the other two looks come
      // back as mirror flags of the text.
      EXPECT_EQ(texts[i]->textString(), i == 2 ? L"%%uABCD%%u" : L"ABCD");
    }
  }
}

TEST_F(V7Texts, TiltedTextsKeepTheirPlane) {
  // Tried in 3D only, since a 2D body stores one angle and no plane.
  for (const KyGeVector3d& normal : {KyGeVector3d{1, 0, 0}, {0, -1, 0}, {1, 2, 3}, {-1, 1, -0.5}, {0, 0, -1}}) {
    auto text = std::make_unique<KyDbText>(KyGePoint3d{1, 2, 3}, L"tilted", KyDbObjectId(), 1.5, 0.7);
    text->setNormal(normal);
    text->setAlignmentPoint({1, 2, 3});
    text->setHorizontalMode(TextHorizontalMode::Right);
    text->setVerticalMode(TextVerticalMode::Top);
    drawing.add(std::move(text));
  }
  const auto after = textsBack(Dimension::In3D);
  const auto before = entities();
  ASSERT_EQ(after.size(), before.size());
  for (std::size_t i = 0; i < before.size(); ++i) {
    EXPECT_TRUE(standWhereTheyStood(*after[i], *KyDbText::cast(before[i]))) << i;
  }
}

TEST_F(V7Texts, VerticalTextHangsWhereItHung) {
  KyDbObjectId style;
  {
    // The inner block ends the write access to the style table before the texts and the export
    // need it.
    KyDbOpened<KyDbTextStyleTable> table(drawing.database.symbolTableId(SymbolTable::TextStyle), OpenMode::Write);
    auto record = std::make_unique<KyDbTextStyleTableRecord>();
    (void)record->setName(L"down");
    record->setIsVertical(true);
    style = table->add(std::move(record))->objectId();
  }
  for (auto mode : {TextHorizontalMode::Left, TextHorizontalMode::Center, TextHorizontalMode::Right}) {
    auto text = std::make_unique<KyDbText>(KyGePoint3d{5, 6, 0}, L"ABC", style, 2.0, 0.3);
    text->setAlignmentPoint({5, 6, 0});
    text->setHorizontalMode(mode);
    (void)text->setWidthFactor(0.5);
    drawing.add(std::move(text));
  }
  for (Dimension dimension : kBoth) {
    const auto after = textsBack(dimension);
    const auto before = entities();
    ASSERT_EQ(after.size(), before.size());
    for (std::size_t i = 0; i < before.size(); ++i) {
      const KyDbText& text = *after[i];
      EXPECT_TRUE(standWhereTheyStood(text, *KyDbText::cast(before[i]))) << i;
      EXPECT_TRUE(kydbPeek<KyDbTextStyleTableRecord>(text.textStyle())->isVertical());
    }
  }
}

TEST_F(V7Texts, LettersArriveAsTheyWereTyped) {
  // Each pair is the text as typed and as it comes back. Underline codes stay only if they enclose
  // something; %%c and %%D become ~ and ^. Three per cent signs are one sign, so 20%%%pa does not
  // turn into a plus-minus sign. In %%1765 the code takes three digits, 176 for the degree sign,
  // and leaves the 5.
  const std::pair<const wchar_t*, const wchar_t*> cases[] = {{L"C:\\PLAN {1}", L"C:\\PLAN {1}"},
                                                             {L"caf\xE9 \xC0 50%", L"caf\xE9 \xC0 50%"},
                                                             {L"%%uroom%%u", L"%%uroom%%u"},
                                                             {L"%%c20 %%D 2%%%", L"~20 ^ 2%"},
                                                             {L"20%%%pa 12%%%d", L"20%pa 12%d"},
                                                             {L"%%u%%Uplain", L"plain"},
                                                             {L"\x2205 \xB0", L"~ ^"},
                                                             {L"\\U+2205 \\U+2300", L"~ ~"},
                                                             {L"18 m\\U+00B2 %%1765", L"18 m\xB2 ^5"},
                                                             {L"%<12>%", L"12"}};
  for (auto [typed, shown] : cases) drawing.add(std::make_unique<KyDbText>(KyGePoint3d(), typed));
  const auto texts = textsBack(Dimension::In2D);
  ASSERT_EQ(texts.size(), std::size(cases));
  for (std::size_t i = 0; i < texts.size(); ++i) EXPECT_EQ(texts[i]->textString(), cases[i].second);
}

// In whole units, of which a drawing that travels again and again must not lose one each time.
TEST_F(V7Texts, StandOnTheNearestUnit) {
  // With a unit of 0.0001, 1.00009 is 10000.9 units and has to become 10001, that is 1.0001.
  // Cutting off the fraction would give 1.0000. The negative value checks the same on the other
  // side of zero.
  drawing.add(std::make_unique<KyDbText>(KyGePoint3d{1.00009, -2.00009, 0}, L"7"));
  EXPECT_TRUE(isNear(textsBack(Dimension::In2D).back()->position(), {1.0001, -2.0001, 0}, 1e-9));
}

// Who searches for texts of a height finds them again.
TEST_F(V7Texts, HeightsOfWholeUnitsStayExact) {
  for (const double height : {1.0, 0.35, 2.0, 250.0}) {
    auto text = std::make_unique<KyDbText>(KyGePoint3d(), L"7");
    (void)text->setHeight(height);
    drawing.add(std::move(text));
    // Texts of earlier rounds are still in the drawing, so the one just added is the last to come
    // back.
    EXPECT_DOUBLE_EQ(textsBack(Dimension::In2D).back()->height(), height);
  }
}

TEST_F(V7Texts, LettersThatTheCodePageLacksAreTold) {
  // The 5 is written as \x35, because a plain 5 after \xB1 would be read as another digit of that
  // escape.
  drawing.add(std::make_unique<KyDbText>(KyGePoint3d(), L"caf\xE9 \xB1\x35"));
  EXPECT_TRUE(notesOf([&] { (void)textsBack(Dimension::In2D); }).empty());
  drawing.add(std::make_unique<KyDbText>(KyGePoint3d(), L"\x41A\x443\x445\x43D\x44F"));
  const std::vector<KyString> notes =
      notesOf([&] { EXPECT_EQ(textsBack(Dimension::In2D)[1]->textString(), L"?????"); });
  ASSERT_EQ(notes.size(), 1u);
  // The number counts texts, not letters: five letters were lost, but in one text, whose original
  // spelling follows in brackets.
  EXPECT_TRUE(notes[0].contains(L": 1 (\x41A\x443\x445\x43D\x44F)"));
}

// The letter that stands for the sign elsewhere is none of this page, which has the sign.
TEST_F(V7Texts, PlusAndMinusStayApartFromALetter) {
  setAnsiPage(1250);
  drawing.add(std::make_unique<KyDbText>(KyGePoint3d(), L"%%p5 \xB1\x35 \xC8"));
  // Both spellings of the sign come back as the sign itself, while \xC8 falls back to a plain E.
  // That loss is the single note.
  const std::vector<KyString> notes =
      notesOf([&] { EXPECT_EQ(textsBack(Dimension::In2D)[0]->textString(), L"\xB1\x35 \xB1\x35 E"); });
  EXPECT_EQ(notes.size(), 1u);
}

TEST_F(V7Texts, StayAlignedWhereLettersBecomeLonger) {
  // One letter becomes two, so the line grows from 6 to 7 letters and has to start further left
  // for its end to stay at 100.
  auto text = std::make_unique<KyDbText>(KyGePoint3d(), L"\x2264 5 cm");
  text->setAlignmentPoint({100, 0, 0});
  text->setHorizontalMode(TextHorizontalMode::Right);
  drawing.add(std::move(text));
  for (const Dimension dimension : kBoth) {
    // The vector is gone after this line, but it holds only pointers, so the text itself can still
    // be used.
    const KyDbText& back = *textsBack(dimension).at(0);
    EXPECT_EQ(back.textString(), L"<= 5 cm");
    EXPECT_TRUE(isNear(back.alignmentPoint(), {100, 0, 0}, 3e-4));
  }
}

TEST_F(V7Texts, DoubleByteLettersCountAsTheyAreStored) {
  setAnsiPage(936);
  std::wstring longText;
  // 300 letters of two bytes each need 600 bytes, and an element takes at most 255. As no letter
  // may be cut in half, 127 of them fit: the parts have 127, 127 and 46 letters and are three of
  // the five texts expected below.
  for (int i = 0; i < 300; ++i) longText += static_cast<wchar_t>(0x4E00 + i % 2);
  for (const std::wstring& string :
       {std::wstring(L"\x4E2D\x6587 plan"), longText, std::wstring(L"cr\xE8me \xB1\x35")}) {
    auto text = std::make_unique<KyDbText>(KyGePoint3d(), string);
    text->setAlignmentPoint({100, 0, 0});
    text->setHorizontalMode(TextHorizontalMode::Right);
    drawing.add(std::move(text));
  }
  const auto texts = textsBack(Dimension::In2D);
  ASSERT_EQ(texts.size(), 5u);
  EXPECT_EQ(texts[4]->textString(), L"cr\xE8me \xB1\x35");
  EXPECT_EQ(texts[0]->textString(), L"\x4E2D\x6587 plan");
  // Widths go by letters, not bytes: seven letters, each one wide, put the start at 100 - 7 = 93,
  // though the string takes nine bytes.
  EXPECT_TRUE(isNear(texts[0]->position(), {93, 0, 0}, 3e-4));
  std::wstring joined;
  for (std::size_t i = 1; i <= 3; ++i) {
    // The whole line of 300 letters ends at 100 and so starts at -200; each further part begins
    // 127 letters later.
    EXPECT_TRUE(isNear(texts[i]->position(), {-200.0 + 127.0 * static_cast<double>(i - 1), 0, 0}, 3e-4));
    joined += texts[i]->textString().str();
  }
  EXPECT_EQ(joined, longText);
}

TEST_F(V7Texts, WideLettersReadWhatTheElementHolds) {
  const Words letters{0xFDFF, 'A', 0x4E2D};
  // The count is in bytes and includes the marker 0xFDFF: 6 covers the marker and two letters, 4
  // leaves one letter, 2 or less none. With 255 the reader has to stop at the end of the element.
  for (auto [count, expected] :
       {std::pair{6, L"A\x4E2D"}, {4, L"A"}, {2, L""}, {1, L""}, {0, L""}, {255, L"A\x4E2D"}}) {
    Words body = body2D({}, "");
    body.back() = static_cast<std::uint16_t>(count);
    MsV7Text2D text;
    readWords(v7words::element(17, {}, join({body, letters})), text);
    EXPECT_EQ(text.getText(), expected) << count;
  }
}

TEST_F(V7Texts, AttributesSurviveAndDamagedOnesStopShort) {
  const auto read = [](const Words& linkage) {
    MsV7Text2D text;
    readWords(v7words::element(17, {}, body2D({}, "AB"), {linkage}), text);
    return text.getAttributes();
  };
  const auto degrees = [](int angle) { return v7words::plainInteger(angle * 360000); };
  // Slants are kept within 85 degrees either way, so 87 becomes 85; 90 counts as no slant at all.
  for (auto [stored, expected] : {std::pair{90, 0}, {87, 85}, {-87, -85}, {30, 30}}) {
    EXPECT_NEAR(read(v7words::linkage(0x80D4, join({{0x08}, degrees(stored), {0}}))).slant, expected * kPi / 180, 1e-9);
  }
  const Words all = v7words::linkage(0x80D4, join({{0xFFFF},
                                                   v7words::plainInteger(500),
                                                   degrees(15),
                                                   v7words::plainInteger(33333),
                                                   v7words::plainInteger(0),
                                                   {0}}));
  MsV7Text2D text;
  const Words whole = v7words::element(17, {.properties = 0x6600}, body2D({}, "AB"), {all});
  readWords(whole, text);
  // The stored 500 is 500 x 6 / 1000 = 3 UORs, by the same factor as lengths and heights.
  EXPECT_NEAR(text.getAttributes().characterSpacing, 3, 1e-9);
  EXPECT_EQ(writeWords(text), whole);
  // Flags promise more than there is.
  const MsV7TextAttributes cut = read(v7words::linkage(0x80D4, {0x0D}));
  // The linkage ends right after its flags, so the reader has to leave the values at 0 instead of
  // reading on.
  EXPECT_EQ(cut.characterSpacing, 0);
  EXPECT_EQ(cut.slant, 0);
}

TEST_F(V7Texts, LongTextsAreSplitWithoutALoss) {
  drawing.add(std::make_unique<KyDbText>(KyGePoint3d(), KyString(600, L'x')));
  const auto texts = textsBack(Dimension::In3D);
  ASSERT_EQ(texts.size(), 3u);
  for (std::size_t i = 0; i < 3; ++i) {
    // An element holds 255 letters at most, so 600 become 255, 255 and 90. With letters one wide,
    // each part starts 255 after the one before.
    EXPECT_EQ(texts[i]->textString().length(), i < 2 ? 255u : 90u);
    EXPECT_TRUE(isNear(texts[i]->position(), {255.0 * static_cast<double>(i), 0, 0}, 3e-4));
  }
}

TEST_F(V7Texts, SizesBeyondTheDrawingsLimitsAreBroughtWithinThem) {
  V7Design design;
  // The first has no length and leaves no entity behind, so only two arrive. The others have
  // factors of 2000000000 / 100 = 20000000 and 1 / 2000000000, which are brought to the limits
  // 10000 and 0.00001.
  for (const Stored& stored : {Stored{2, 0, 1000}, {2, 2000000000, 100}, {2, 1, 2000000000}}) {
    design.add(v7words::element(17, {}, body2D(stored, "A")));
  }
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), 2u);
  EXPECT_EQ(KyDbText::cast(entities()[0])->widthFactor(), 10000);
  EXPECT_EQ(KyDbText::cast(entities()[1])->widthFactor(), 1e-5);
}

TEST_F(V7Texts, TooLargeForTheFileTheyShrinkAroundTheirPointAndAreTold) {
  auto text = std::make_unique<KyDbText>(KyGePoint3d(), L"HALL", KyDbObjectId(), 5000.0);
  (void)text->setWidthFactor(0.5);
  text->setHorizontalMode(TextHorizontalMode::Right);
  text->setVerticalMode(TextVerticalMode::Top);
  text->setAlignmentPoint({30000, 10, 0});
  drawing.add(std::move(text));
  for (Dimension dimension : kBoth) {
    std::vector<const KyDbText*> back;
    const std::vector<KyString> notes = notesOf([&] { back = textsBack(dimension); });
    ASSERT_EQ(notes.size(), 1u);
    EXPECT_TRUE(notes[0].contains(L"became smaller: 1 (HALL)"));
    ASSERT_EQ(back.size(), 1u);
    // The stored height is a 32-bit integer, so 2147483647 x 6 / 1000 = 12884901.9 UORs is the
    // most; at 0.0001 each that is 1288.49. The width shrinks in step, which keeps the factor at
    // 0.5.
    EXPECT_NEAR(back[0]->height(), 1288.49, 1e-3);
    EXPECT_NEAR(back[0]->widthFactor(), 0.5, 1e-6);
    EXPECT_TRUE(isNear(back[0]->alignmentPoint(), {30000, 10, 0}, 1e-3));
  }
}

TEST_F(V7Texts, OutlinesFollowTheLettersInSpace) {
  MsV7Text3D text;
  text.setText(L"ABCD");
  text.setPlace([] {
    MsV7TextPlace place(true);
    place.setFromDwg({}, {0, 0, 1}, 0.25 * kPi);
    return place;
  }());
  text.setTextSize(100, 200);
  KyDbHatch hatch;
  MsV7HatchLoops loops;
  ASSERT_EQ(text.collectHatchLoops(loops, hatch), Status::Ok);
  // One rectangle surrounds the whole line, not one each letter. It is turned by 45 degrees, so
  // its sides are measured from end to end and not along an axis.
  ASSERT_EQ(loops.size(), 1u);
  std::vector<double> lengths;
  for (const KyGeCurvePtr& side : loops.begin()->curves()) {
    lengths.push_back(side->startPoint().distanceTo(side->endPoint()));
  }
  ASSERT_EQ(lengths.size(), 4u);
  EXPECT_NEAR(lengths[0] / lengths[1], 2.0, 1e-9);
}
