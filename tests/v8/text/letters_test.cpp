// Texts of every kind, through a V8 file and back, twice.
#include "tests/v8/text/letters.h"

#include "platform/host/annotation/text_frame.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_entity.h"
#include "platform/host/runtime/gi.h"
#include "tests/support/geometry.h"
#include "text/format_codes.h"

namespace {

// Brings colours into one form so that they can be compared. An index is looked up by its low
// byte, and a true colour has its outer bytes swapped: 0x123456 becomes 0x563412. Any other method
// gives all ones.
std::uint32_t rgbOf(KyCmEntityColor color) {
  const std::uint32_t packed = color.packed();
  if (color.colorMethod() == ColorMethod::Index) return kydbiGetRGB(static_cast<std::uint8_t>(packed));
  if (color.colorMethod() != ColorMethod::TrueColor) return ~0u;
  return (packed & 0xFF) << 16 | (packed & 0xFF00) | (packed >> 16 & 0xFF);
}

// Places letters on an even grid, one letter width apart, instead of using real glyph widths. Both
// sides of a comparison are measured this way, so equal texts give equal places.
void addLetters(const KyDbMTextFragment& piece, bool isVertical, std::vector<Letter>& letters) {
  const KyGeVector3d along = piece.direction * (piece.height * piece.widthFactor);
  const KyGeVector3d up = piece.normal.crossProduct(piece.direction) * piece.height;
  // Vertical text runs downwards by one letter height, without the tracking.
  const KyGeVector3d step = isVertical ? -up : along * piece.trackingFactor;
  // A typeface wins over a font file, and a file name is cut at its dot, so that "romans.shx"
  // compares as "romans".
  const KyString font = piece.typeface.isEmpty() ? piece.fontName.left(piece.fontName.find(L".")) : piece.typeface;
  for (std::size_t i = 0; i < piece.text.length(); ++i) {
    // A blank gives no letter but still counts as a step, so "Ab c" puts c at step 3.
    if (piece.text[i] == L' ' || piece.text[i] == L'\u00A0') continue;
    letters.push_back({piece.text[i], piece.location + step * static_cast<double>(i), along, up, piece.obliqueAngle,
                       piece.isUnderlined, piece.isOverlined, rgbOf(piece.color), font, piece.bold});
  }
}

// Describes a single line in the form that paragraphs give for their pieces, so that addLetters
// can treat both alike and a line may come back as a paragraph.
KyDbMTextFragment asFragment(const KyDbText& text, const KyGiTextStyle& style) {
  const bool isBackward = text.isMirroredInX() || style.isBackward();
  const bool isUpsideDown = text.isMirroredInY() || style.isUpsideDown();
  // Takes the format codes out of the string, so that only visible letters are counted;
  // underlining and overlining become flags for the whole line.
  const MsPlainText plain = convertDwgFormatCodes(convertLetterCodes(text.textString()));
  KyDbMTextFragment piece;
  piece.location = text.position();
  // addLetters derives up as normal times direction. Backward turns both vectors, so up stays;
  // upside down turns the normal alone, so up is reversed. With both, only the direction turns:
  // the text runs backwards and up is reversed too.
  piece.normal = KyGeVector3d(text.normal()) * (isBackward != isUpsideDown ? -1.0 : 1.0);
  piece.direction = directionInPlane(text.normal(), text.rotation()) * (isBackward ? -1.0 : 1.0);
  piece.text = plain.text;
  piece.fontName = style.fileName();
  // The call fills six values, but only typeface, bold and italic are wanted here.
  int unused;
  (void)style.font(piece.typeface, piece.bold, piece.italic, unused, unused, unused);
  piece.height = text.height();
  piece.widthFactor = text.widthFactor();
  piece.obliqueAngle = text.oblique();
  piece.color = KyCmEntityColor(text.color().color());
  piece.isUnderlined = plain.isUnderlined;
  piece.isOverlined = plain.isOverlined;
  return piece;
}

// Stops at the first difference, as one wrong letter usually means that all after it differ too.
// The trace names the text, and the index names the letter.
void expectSameLetters(const KyDbEntity& now, const std::vector<Letter>& before) {
  const std::vector<Letter> after = lettersOf(now);
  // A paragraph is shown with its format codes, which say more about a failure than its letters
  // do.
  SCOPED_TRACE(KyDbMText::cast(&now) ? KyDbMText::cast(&now)->contentsText().toUtf8() : wordsOf(now).toUtf8());
  ASSERT_EQ(after.size(), before.size());
  for (std::size_t i = 0; i < after.size(); ++i) {
    const Letter &a = after[i], &b = before[i];
    ASSERT_EQ(a.character, b.character) << i;
    // Places get ten times the tolerance of the letter vectors, since small errors in width add up
    // along a line.
    ASSERT_TRUE(isNear(a.place, b.place, 1e-4)) << i;
    ASSERT_TRUE(isNear(a.along, b.along, 1e-5)) << i;
    ASSERT_TRUE(isNear(a.up, b.up, 1e-5)) << i;
    ASSERT_NEAR(a.slant, b.slant, 1e-4) << i;
    ASSERT_EQ(std::tie(a.isUnderlined, a.isOverlined, a.rgb, a.isBold),
              std::tie(b.isUnderlined, b.isOverlined, b.rgb, b.isBold))
        << i;
    ASSERT_EQ(a.font.toUtf8(), b.font.toUtf8()) << i;
  }
}

}  // namespace

// Entities other than lines, paragraphs and block references give no letters; callers that need
// some have to check for an empty result.
std::vector<Letter> lettersOf(const KyDbEntity& entity) {
  std::vector<Letter> letters;
  KyGiTextStyle style;
  if (const KyDbText* text = KyDbText::cast(&entity)) {
    EXPECT_EQ(style.fromKyDbTextStyle(text->textStyle()), Status::Ok);
    addLetters(asFragment(*text, style), style.isVertical(), letters);
  } else if (const KyDbMText* mtext = KyDbMText::cast(&entity)) {
    EXPECT_EQ(style.fromKyDbTextStyle(mtext->textStyle()), Status::Ok);
    // The paragraph's own direction decides, and its style is asked only when the paragraph leaves
    // it open.
    const bool isVertical = mtext->flowDirection() == TextFlow::ByStyle
                                ? style.isVertical()
                                : mtext->flowDirection() == TextFlow::TopToBottom;
    // The callback has to return true to be given the next piece; the comma adds that behind the
    // call.
    mtext->explodeFragments(
        [&](const KyDbMTextFragment& piece) { return addLetters(piece, isVertical, letters), true; });
  } else if (const KyDbBlockReference* block = KyDbBlockReference::cast(&entity)) {
    // A text may come back as a block, so its parts are exploded and read in the same way, nested
    // blocks included. They live only as long as this vector, while the letters are copies.
    std::vector<std::unique_ptr<KyDbObject>> parts;
    EXPECT_EQ(block->explode(parts), Status::Ok);
    for (const auto& part : parts)
      std::ranges::copy(lettersOf(*KyDbEntity::cast(part.get())), std::back_inserter(letters));
  }
  return letters;
}

// Words run together, as lettersOf leaves out blanks: "from behind" gives "frombehind".
KyString wordsOf(const KyDbEntity& entity) {
  KyString words;
  for (const Letter& letter : lettersOf(entity)) words += letter.character;
  return words;
}

// Adds a line with a height of 2 and returns it open for writing. Callers that keep the result
// must let it go before the drawing is exported.
KyDbOpened<KyDbText> V8Letters::line(const KyString& text, KyDbObjectId style) {
  if (style.isNull()) style = record<KyDbTextStyleTableRecord>(SymbolTable::TextStyle, L"Standard")->objectId();
  return Drawing::write<KyDbText>(drawing.add(std::make_unique<KyDbText>(KyGePoint3d{10, 20, 0}, text, style, 2.0)));
}

// Same place, height and default style as line(), so both kinds of text can be compared under
// equal conditions; the contents are read as paragraph codes, not as plain letters.
KyDbOpened<KyDbMText> V8Letters::paragraph(const KyString& contents, KyDbObjectId style) {
  if (style.isNull()) style = record<KyDbTextStyleTableRecord>(SymbolTable::TextStyle, L"Standard")->objectId();
  auto text = std::make_unique<KyDbMText>();
  text->setContents(contents);
  text->setTextStyle(style);
  text->setTextHeight(2.0);
  text->setLocation({10, 20, 0});
  return Drawing::write<KyDbMText>(drawing.add(std::move(text)));
}

// The record is filled before it joins the table, so fill works on an object that is not yet in
// the database.
KyDbObjectId V8Letters::addStyle(const KyString& name, const std::function<void(KyDbTextStyleTableRecord&)>& fill) {
  auto style = std::make_unique<KyDbTextStyleTableRecord>();
  EXPECT_EQ(style->setName(name), Status::Ok);
  fill(*style);
  return Drawing::write<KyDbTextStyleTable>(drawing.database.symbolTableId(SymbolTable::TextStyle))
      ->add(std::move(style))
      ->objectId();
}

// Both trips are compared with the letters measured at the start, not with the trip before, so
// that small shifts cannot add up unseen.
void V8Letters::expectSameLettersTwice(Dimension firstWay, Dimension secondWay) {
  std::vector<std::vector<Letter>> first;
  for (const KyDbEntity* entity : entities()) {
    first.push_back(lettersOf(*entity));
    // Without this, a text that shows nothing would pass every comparison.
    ASSERT_FALSE(first.back().empty());
  }
  std::unique_ptr<Drawing> from;
  for (int trip : {1, 2}) {
    const std::vector<const KyDbEntity*> after = comeBack(trip == 1 ? firstWay : secondWay, from ? *from : drawing);
    ASSERT_EQ(after.size(), first.size());
    for (std::size_t i = 0; i < after.size(); ++i) {
      SCOPED_TRACE("trip " + std::to_string(trip) + ", entity " + std::to_string(i));
      expectSameLetters(*after[i], first[i]);
    }
    // The drawing that came back is the source of the second trip, so it has to be kept alive here
    // before comeBack makes a new one.
    from = std::move(back);
    const KyDbEntity* last = entitiesOf(from->database.modelSpaceId()).back();  // the line that asked for a 3D file
    if (KyDbLine::cast(last)) (void)Drawing::write<KyDbLine>(last->objectId())->erase();
  }
}

// The tests of this class only make texts. The comparison runs in TearDown, so a test without
// expectations still checks two full trips. The parameter chooses between flat texts in 2D files
// and tilted ones in 3D files.
class V8TextTrips : public V8Letters, public ::testing::WithParamInterface<bool> {
 protected:
  template <class Text>
  void turn(Text& text, double rotation) {
    // Set before the rotation, which is an angle in the plane that the normal defines.
    if (GetParam()) text.setNormal({1, -2, 3});
    text.setRotation(rotation);
  }
  // Runs after the test body, when the texts it held open are closed again, and before the base
  // class clears up.
  void TearDown() override {
    expectSameLettersTwice(firstWay, secondWay);
    V8Letters::TearDown();
  }
  // Tests may change both ways in their body, as they are read only in TearDown. The second takes
  // its start value from the first and so has to be declared after it.
  Dimension firstWay = GetParam() ? Dimension::In3D : Dimension::In2D;
  Dimension secondWay = firstWay;
};
INSTANTIATE_TEST_SUITE_P(FlatAndTilted, V8TextTrips, ::testing::Bool());

TEST_P(V8TextTrips, LinesOfEveryJustification) {
  for (int horizontal = 0; horizontal <= 5; ++horizontal) {
    // The other vertical modes are combined with the first three horizontal ones only: 3 times 4
    // and 3 single ones make 15 lines.
    for (int vertical = 0; vertical <= (horizontal <= 2 ? 3 : 0); ++vertical) {
      const KyDbOpened<KyDbText> text = line(L"Room 12");
      turn(*text, 0.7 * horizontal + vertical);
      text->setHorizontalMode(static_cast<TextHorizontalMode>(horizontal));
      text->setVerticalMode(static_cast<TextVerticalMode>(vertical));
      // Lies 9 units along the text's own baseline, so a justification that uses both points
      // agrees with the rotation set above.
      text->setAlignmentPoint(text->position() + directionInPlane(text->normal(), text->rotation()) * 9.0);
      (void)text->setWidthFactor(0.8);
    }
  }
}

TEST_P(V8TextTrips, LinesTurnedByNearlyHalfATurn) {
  // Small angles on both sides of half a turn. Rounding to exactly half a turn would be noticed:
  // 2e-5 on a letter 2 units wide moves its end by 4e-5, more than the 1e-5 allowed.
  for (const double more : {2e-5, 2e-4, -4e-5, -3e-4}) {
    turn(*line(L"Room 12"), kPi + more);
    turn(*paragraph(L"Room\\P12"), kPi + more);
  }
}

TEST_P(V8TextTrips, LinesSlantedAndMirrored) {
  // Bit 1 mirrors in X and bit 2 in Y, so 0 to 3 give none, each alone, and both.
  for (int mirrored = 0; mirrored < 4; ++mirrored) {
    for (double slant : {0.0, 0.3, -0.3}) {
      const KyDbOpened<KyDbText> text = line(L"%%uAb c");
      turn(*text, 2.5);
      (void)text->setOblique(slant);
      (void)text->mirrorInX(mirrored & 1);
      (void)text->mirrorInY(mirrored & 2);
      text->setColor(KyCmColor::fromIndex(3));
    }
  }
  for (bool isMirrored : {false, true}) {
    const KyDbOpened<KyDbText> text = line(L"from behind");
    // The normal points away from the viewer, with and without mirroring on top of it.
    text->setNormal({0, 0, -1}), (void)text->mirrorInX(isMirrored);
  }
  secondWay = Dimension::In3D;  // what was mirrored is seen from behind by then
}

TEST_P(V8TextTrips, LinesInStylesOfTheirOwn) {
  const KyDbObjectId leaning = addStyle(L"Leaning", [](KyDbTextStyleTableRecord& style) {
    style.setFileName(L"romans.shx"), style.setObliquingAngle(0.2), (void)style.setXScale(0.5);
    (void)style.setTextSize(3.0);
  });
  const KyDbObjectId bold = addStyle(L"Bold", [](auto& style) { style.setFont(L"Arial", true, false, 0, 0, 0); });
  const KyDbObjectId column = addStyle(L"Column", [](auto& style) { style.setIsVertical(true); });
  for (KyDbObjectId style : {leaning, bold, column}) {
    turn(*line(L"upright", style), 0.4);
    const KyDbOpened<KyDbMText> text = paragraph(L"one\\Ptwo", style);
    // Leaves the direction to the style, so that "Column" makes the paragraph vertical as well as
    // the line.
    text->setFlowDirection(TextFlow::ByStyle);
    turn(*text, 0.4);
  }
}

TEST_P(V8TextTrips, LinesInMirroredStyles) {
  // Starts at 1, as 0 would mirror nothing. Here the style is mirrored rather than the text, which
  // asFragment has to treat alike.
  for (int mirrored = 1; mirrored < 4; ++mirrored) {
    const KyDbObjectId style = addStyle(L"Mirrored" + std::to_wstring(mirrored), [=](KyDbTextStyleTableRecord& made) {
      made.setIsBackward(mirrored & 1), made.setIsUpsideDown(mirrored & 2);
    });
    // The second text is underlined except for its blank, so its marks do not span the whole line.
    for (const wchar_t* text : {L"Ab c", L"%%uAb%%u %%uc"}) turn(*line(text, style), 0.4);
  }
  secondWay = Dimension::In3D;
}

TEST_P(V8TextTrips, LettersArriveAsTyped) {
  // Backslashes and braces stand for themselves in a line. A character code takes four digits, so
  // the last text is a plus-minus sign followed by the letter 5.
  for (const wchar_t* text : {L"C:\\PLAN {1}", L"Grüße, été", L"北京 1号", L"\\U+00B15"}) turn(*line(text), 0.0);
  // In a paragraph the same signs have to be escaped. The third text ends in a character code that
  // is too short, and the fraction contains its own separators as letters.
  for (const wchar_t* text : {L"C:\\\\PLAN \\{1\\}", L"Grüße 北京", L"\\U+00B1 \\U+00", L"\\Sa\\/b\\;/\\\\c\\#;"}) {
    turn(*paragraph(text), 0.0);
  }
}

TEST_P(V8TextTrips, ParagraphsOfEveryAttachment) {
  const wchar_t* contents[] = {L"one line",
                               L"ABC\\Plonger line \\P\\PD\\P",
                               L"\\P\tA\tB \t\\P\\C1;\tC\\~D",
                               L"A\\P\tB",
                               L"\\pi-3,l3,t3,11.125;1.\tA\tB\\P\\pi1;C\\P\\pi0,l0,t;D\tE",
                               L"\\pqr;right\\P\\pqc;in the middle",
                               L"\\C1;red \\C3;green \\c1193046;true",
                               L"{\\fArial|b1|i0;bold} {\\Fromans;shape} plain",
                               L"\\LAB\\l \\OC\\o D",
                               L"a\\H2x;\\W0.5;B\\W2;\\T1.5;cd\\T1;\\Q-15;e\\Q0;f",
                               L"a\\S1/23;b \\S45#6; c",
                               L"\\pxi-3,l3,t3;A\\P\\pi1,l1;B\tC",
                               L"\\A1;\\fArial;\\Q10;x\\S+1^-2;y\\S^2;z\\A2;\\S7/8;"};
  // 13 contents in 9 attachments make 117 paragraphs. Spacing style alternates, and the factor
  // grows from 1.1 to 2.7, so that a break placed by the wrong rule lands visibly elsewhere.
  for (int attachment = 1; attachment <= 9; ++attachment) {
    for (const wchar_t* shown : contents) {
      const KyDbOpened<KyDbMText> text = paragraph(shown);
      text->setAttachment(static_cast<TextAttachment>(attachment));
      text->setLineSpacingStyle(attachment % 2 ? LineSpacing::Exactly : LineSpacing::AtLeast);
      (void)text->setLineSpacingFactor(0.9 + 0.2 * attachment);
      turn(*text, 0.6 * attachment);
    }
  }
}

TEST_P(V8TextTrips, LinesKeepTheirDistanceWhateverTheSizeOfTheFirstLetter) {
  for (const wchar_t* contents :
       {L"{\\H2x;Title}\\Pone\\P\\Ptwo", L"{\\H2x;A}b\\Pm{\\H0.5x;2}\\Pc", L"A\\P\\H0.5x;note", L"\\H0.5x;a\\Pb",
        L"\\H2x;\\Pa\\P\\Pb", L"{\\H2x;NOTE:} these words wrap onto more lines below", L"{\\H2x;A}\tb",
        L"m{\\H0.5x;2}\tand words that wrap", L"A {\\H0.5x;small words that fill more than a whole line}"}) {
    for (LineSpacing spacing : {LineSpacing::AtLeast, LineSpacing::Exactly}) {
      const KyDbOpened<KyDbMText> text = paragraph(contents);
      // The width makes the longer texts wrap, so breaks that were typed and breaks from wrapping
      // both occur beside letters of double and half size.
      text->setWidth(30.0), text->setLineSpacingStyle(spacing), (void)text->setLineSpacingFactor(0.4);
      turn(*text, 0.3);
    }
  }
}

TEST_P(V8TextTrips, TypefacesStayTypefaces) {
  for (const wchar_t* face : {L"SansSerif", L"Works Grotesque"}) {
    for (bool bold : {false, true}) {
      const auto fill = [&](auto& style) { style.setFont(face, bold, false, 0, 0, 0); };
      // The bold style needs a name of its own beside the plain one. The line takes its face from
      // the style, while the paragraph below asks for it in its contents.
      turn(*line(L"abc", addStyle(KyString(face) + (bold ? L" B" : L""), fill)), 0.0);
      turn(*paragraph(L"a\\f" + KyString(face) + (bold ? L"|b1;b" : L"|b0;b")), 0.0);
    }
  }
}

// Not one of the parameterised trips: it makes a single import with its own options and does the
// comparison itself.
TEST_F(V8Letters, ExplodedTheyKeepTheirPlaneAndTheirSide) {
  for (int mirrored = 0; mirrored < 4; ++mirrored) {
    const KyDbOpened<KyDbText> text = line(L"Ab c");
    text->setNormal({1, -2, 3}), text->setRotation(0.4), (void)text->setOblique(-0.2);
    (void)text->mirrorInX(mirrored & 1), (void)text->mirrorInY(mirrored & 2);
  }
  ASSERT_EQ(exportDrawing(), Status::Ok);
  MsDgnImportOptions options;
  options.explodeTextNode = 1;
  Drawing exploded;
  ASSERT_EQ(importFile(target(), exploded, options), Status::Ok);
  const auto after = entitiesOf(exploded.database.modelSpaceId());
  ASSERT_EQ(after.size(), 4u);
  for (std::size_t i = 0; i < after.size(); ++i) {
    // The lines must arrive as lines; lettersOf would accept a paragraph or a block just as well.
    ASSERT_TRUE(KyDbText::cast(after[i]));
    expectSameLetters(*after[i], lettersOf(*entities()[i]));
  }
}

TEST_P(V8TextTrips, ALineThatWrapsBehindATabKeepsTheBreaksAfterIt) {
  const KyDbOpened<KyDbMText> text = paragraph(L"a\t word\\Pnext\\Plast");
  // Narrow enough to break the first line behind its tab. If that break were counted as a typed
  // one, "next" and "last" would end up on wrong lines.
  text->setWidth(12.0);
  turn(*text, 0.0);
}

TEST_P(V8TextTrips, ParagraphsWrapAndAreSeenFromBehind) {
  // Seen from behind, a text needs a 3D file even in the flat run, which would otherwise use 2D.
  firstWay = secondWay = Dimension::In3D;
  for (TextAttachment attachment : {TextAttachment::TopLeft, TextAttachment::MiddleRight}) {
    const KyDbOpened<KyDbMText> text = paragraph(L"these words \\C1;do not\\C2; fit \\Pone line");
    text->setAttachment(attachment);
    text->setWidth(21.0);
    text->setNormal({0, 0, -1});
    // In the tilted run this replaces the normal set above, so it is the flat run that sees the
    // paragraphs from behind.
    turn(*text, 1.0);
  }
}

TEST_F(V8Letters, OverlinedAndLeaningLinesStaySo) {
  line(L"%%oABC%%o")->setPosition({0, 0, 0});
  {
    const auto leaning = line(L"%%uAB%%uC");  // underlined in part: a paragraph
    ASSERT_EQ(leaning->setOblique(0.25), Status::Ok);
  }
  const auto all = comeBack(Dimension::In2D);
  ASSERT_EQ(all.size(), 2u);
  const auto* overlined = KyDbMText::cast(all[0]);
  // The line may return as a line or as a paragraph, and the mark for overlining differs between
  // the two.
  EXPECT_TRUE(overlined ? overlined->contentsText().contains(L"\\O")
                        : dynamic_cast<const KyDbText&>(*all[0]).textString().contains(L"%%o"));
  int letters = 0;
  // The cast to a reference throws if the second text is not a paragraph.
  dynamic_cast<const KyDbMText&>(*all[1]).explodeFragments([&](const KyDbMTextFragment& fragment) {
    EXPECT_NEAR(fragment.obliqueAngle, 0.25, 1e-3);
    return letters += static_cast<int>(fragment.text.length()), true;
  });
  // Without the count, a paragraph that gives no pieces would pass, as the expectation inside the
  // callback would never run.
  EXPECT_EQ(letters, 3);
}
