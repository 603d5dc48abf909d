// Text nodes, between words of a file and a drawing.
#include "v7/annotation/text_node.h"

#include "platform/host/annotation/db_field.h"
#include "platform/host/annotation/db_text.h"
#include "platform/host/entities/db_entity.h"
#include "tests/support/geometry.h"
#include "tests/support/notes.h"
#include "tests/support/shown_texts.h"
#include "tests/support/v7_round_trip.h"
#include "tests/support/v7_words.h"

using v7words::integer;
using v7words::join;
using v7words::Words;

namespace {

// A size of 6000 UORs becomes 6000 * 1000 / 6 = 1000000 in the words, the form in which
// multiplier() stores lengths and heights.
constexpr double kUnit = 1000.0 / 6.0;

// One line of a node, with places and sizes in UORs. The length is the width of one letter, so
// four letters at 6000 take 24000. A negative length gives a line that runs backwards.
struct Line {
  std::string text;
  double x = 0, y = 0;
  double height = 6000;
  double length = 6000;
  double measured = 0;  // how wide its range is; 0 leaves it empty
};

Words multiplier(double size) { return integer(std::llround(size * kUnit)); }

// Words in UORs; the orientation is none.
Words place(double x, double y, bool is3D) {
  // A 2D place has one integer for the orientation and two for the point. A 3D place has four for
  // the orientation and three for the point, so every word after it stands further back.
  if (!is3D) return join({integer(0), integer(std::llround(x)), integer(std::llround(y))});
  return join({integer(2147483647), integer(0), integer(0), integer(0), integer(std::llround(x)),
               integer(std::llround(y)), integer(0)});
}
// Builds a whole node: the element of type 7 first, then one component of type 17 for each line.
// The node takes its sizes from the first line, so the list must not be empty. Its own place is
// always the origin, which lets a test put the lines where the node does not expect them.
Words textNode(const std::vector<Line>& lines, bool is3D = false, double spacing = 4000, int justification = 0) {
  const auto sizes = [](const Line& line) { return join({multiplier(line.length), multiplier(line.height)}); };
  // The shift binds before the or: justification 7 gives 0x0703, with the 3 in the low byte and
  // the justification in the high one. The node and its lines share this word.
  const auto style = static_cast<std::uint16_t>(3 | justification << 8);
  Words node = v7words::element(7, {.level = 2, .color = 1},  // which shows nowhere
                                join({{0, static_cast<std::uint16_t>(lines.size()), 1, 0xFFFF, style},
                                      integer(std::llround(spacing)),
                                      sizes(lines[0]),
                                      place(0, 0, is3D)}));
  for (const Line& line : lines) {
    const Words body = join({{style},
                             sizes(line),
                             place(line.x, line.y, is3D),
                             {static_cast<std::uint16_t>(line.text.size())},
                             v7words::ansi(line.text, line.text.size())});
    v7words::Header header{.level = 2, .color = 4};
    // The range starts at the place of the line and is always 6000 high, whatever the height of
    // the letters. Only its width is meant to tell the importer something.
    if (line.measured > 0) header.low = {line.x, line.y, 0}, header.high = {line.x + line.measured, line.y + 6000, 0};
    node = join({node, v7words::component(v7words::element(17, header, body))});
  }
  // Word 18 holds how many words follow it, lines included: a node of 100 words gets 81. It can be
  // set only after the last line has been joined.
  node[18] = static_cast<std::uint16_t>(node.size() - 19);
  return node;
}

// Contents may come back with other codes or cut into other fragments and still look the same. The
// tests therefore break both texts into letters and compare place, underline and colour letter by
// letter.
class V7TextNodes : public V7RoundTrip {
 protected:
  // Each call adds another text at the same point of the shared drawing, which owns it from then
  // on. The reference is for reading; a test that changes the text opens it again through its id.
  const KyDbMText& paragraph(const KyString& contents) {
    auto text = std::make_unique<KyDbMText>();
    text->setContents(contents);
    text->setTextHeight(2.0);
    text->setLocation({10, 20, 0});
    return *kydbPeek<KyDbMText>(drawing.add(std::move(text)));
  }
  // Every letter that shows, with its place and its look.
  struct Letter {
    wchar_t character;
    KyGePoint3d place;
    bool isUnderlined;
    std::uint32_t rgb;
  };
  // Brings indexed, true and inherited colours to one form, so that a colour may change its kind
  // on the way as long as it looks the same.
  static std::uint32_t rgbOf(KyCmEntityColor color) {  // red in the low byte
    const std::uint32_t packed = color.packed();
    if (color.colorMethod() == ColorMethod::Index) return kydbiGetRGB(static_cast<std::uint8_t>(packed));
    if (color.colorMethod() != ColorMethod::TrueColor) return kydbiGetRGB(7);  // of the layer, which is white
    // The result has red in the high byte instead: a packed 0x030201 becomes 0x010203.
    return (packed & 0xFF) << 16 | (packed & 0xFF00) | (packed >> 16 & 0xFF);
  }
  // Shares the width of a fragment evenly among its characters: four characters over 8 units stand
  // at 0, 2, 4 and 6 along its direction. Spaces are left out of the result but still take their
  // share, so the letters after them keep their places.
  static std::vector<Letter> letters(const KyDbMText& text) {
    std::vector<Letter> found;
    text.explodeFragments([&](const KyDbMTextFragment& fragment) {
      const double width = fragment.extents.x / static_cast<double>(fragment.text.length());
      for (std::size_t i = 0; i < fragment.text.length(); ++i) {
        if (fragment.text[i] != L' ') {
          found.push_back({fragment.text[i], fragment.location + fragment.direction * (width * static_cast<double>(i)),
                           fragment.isUnderlined, rgbOf(fragment.color)});
        }
      }
      return true;
    });
    return found;
  }
  static void expectSamePicture(const KyDbMText& now, const KyDbMText& before) {
    const auto a = letters(now), b = letters(before);
    // The loop below indexes both lists with one counter, so unequal sizes must end the comparison
    // here. The assertion leaves only this helper; the calling test goes on.
    ASSERT_EQ(a.size(), b.size()) << now.contentsText().toUtf8();
    for (std::size_t i = 0; i < a.size(); ++i) {
      EXPECT_EQ(a[i].character, b[i].character);
      EXPECT_EQ(a[i].isUnderlined, b[i].isUnderlined) << i << " of " << now.contentsText().toUtf8();
      EXPECT_EQ(a[i].rgb, b[i].rgb) << i << " of " << now.contentsText().toUtf8();
      EXPECT_TRUE(isNear(a[i].place, b[i].place, 5e-4)) << i << " of " << now.contentsText().toUtf8();
    }
  }
};

}  // namespace

TEST_F(V7TextNodes, LinesBecomeOneParagraphText) {
  for (bool is3D : {false, true}) {
    Drawing fresh;
    // DE{F} has five letters of 6000 and so ends at x 30000, just where G starts on the same
    // baseline. The two must join without a space. H lies 20000 below them, which is two steps of
    // 10000 and leaves one empty line between.
    const V7Design design = V7Design(is3D).add(
        textNode({{"C:\\PLAN", 0, -6000}, {"DE{F}", 0, -16000}, {"G", 30000, -16000}, {"H", 0, -36000}}, is3D));
    ASSERT_EQ(import(design, fresh), Status::Ok);
    const auto all = entitiesOf(fresh.database.modelSpaceId());
    ASSERT_EQ(all.size(), 1u);
    const KyDbMText* text = KyDbMText::cast(all[0]);
    ASSERT_TRUE(text);
    EXPECT_EQ(text->contentsText(), L"C:\\\\PLAN\\PDE\\{F\\}G\\P\\PH");
    // The colour is that of the line components; the node itself has colour 1.
    EXPECT_EQ(text->color().colorIndex(), 4);
    // Single spacing is 5/3 of the height, here 6000 * 5 / 3 = 10000, the distance from the first
    // baseline to the second.
    EXPECT_NEAR(text->lineSpacingFactor(), 1.0, 1e-4);
    EXPECT_EQ(letters(*text)[0].place.y, -0.006);
  }
}

TEST_F(V7TextNodes, WhatNoParagraphTextCanShowBecomesTexts) {
  // Each node is paired with the number of entities expected from it. In the second one the
  // baselines are 90000 apart, nine times the single spacing of 10000 for this height.
  const std::pair<Words, std::size_t> cases[] = {
      {textNode({{"A"}, {"B", 0, -9000, 3000}}), 2},                             // sizes
      {textNode({{"A"}, {"B", 0, -90000}}, false, 60000), 2},                    // lines too far apart
      {textNode({{"A", 0, 0, 6000, -6000}, {"B", 0, -9000, 6000, -6000}}), 1}};  // backwards: can be
  for (const auto& [node, count] : cases) {
    Drawing fresh;
    ASSERT_EQ(import(V7Design().add(node), fresh), Status::Ok);
    EXPECT_EQ(entitiesOf(fresh.database.modelSpaceId()).size(), count);
  }
  MsDgnImportOptions options;
  // Asks for the lines one by one, even where a paragraph text could hold them.
  options.explodeTextNode = 1;
  ASSERT_EQ(import(V7Design().add(textNode({{"A"}, {"B", 0, -9000}})), drawing, options), Status::Ok);
  EXPECT_EQ(entities().size(), 2u);
}

TEST_F(V7TextNodes, ParagraphTextsShowTheSameWhenTheyComeBack) {
  const wchar_t* contents[] = {L"one line",
                               L"ABC\\Plonger line\\PD",
                               L"A\\P\\PB",
                               L"A\tB",
                               L"\\C1;red \\C3;green",
                               L"a \\{b\\} C:\\\\x\\P1",
                               L"\\Q15;\\T1.5;wide",
                               L"ab\\T2;wide\\T0.8;narrow",
                               L"\\LAB\\l C"};
  // Nine attachments times nine contents give 81 texts. Spacing and rotation grow with the
  // attachment, from 1.1 and 0.4 up to 2.7 and 3.6, so no attachment is tried only on level text.
  for (int attachment = 1; attachment <= 9; ++attachment) {
    for (const wchar_t* text : contents) {
      KyDbOpened<KyDbMText> added = Drawing::write<KyDbMText>(paragraph(text).objectId());
      added->setAttachment(static_cast<TextAttachment>(attachment));
      (void)added->setLineSpacingFactor(0.9 + 0.2 * attachment);
      added->setRotation(0.4 * attachment);
    }
  }
  for (Dimension dimension : {Dimension::In2D, Dimension::In3D}) {
    const auto after = comeBack(dimension);
    const auto before = entities();
    // Texts are paired by their index below, so none may be split or dropped and their order must
    // hold.
    ASSERT_EQ(after.size(), before.size());
    for (std::size_t i = 0; i < before.size(); ++i) {
      ASSERT_TRUE(KyDbMText::cast(after[i]));
      expectSamePicture(*KyDbMText::cast(after[i]), *KyDbMText::cast(before[i]));
    }
  }
}

// Letters of 50 UORs, where rounding moves each line by itself.
TEST_F(V7TextNodes, SmallTurnedLinesDoNotWanderFromTripToTrip) {
  for (int attachment = 1; attachment <= 9; ++attachment) {
    for (const wchar_t* text : {L"Abc\\PCde f\\PEg", L"\\pi2.3,l0;A\\PB\\PCd"}) {
      // One angle for each quadrant; the small addition below keeps them there and gives each
      // attachment its own rounding.
      for (double angle : {0.4, 2.0, 3.6, 5.2}) {
        KyDbOpened<KyDbMText> added = Drawing::write<KyDbMText>(paragraph(text).objectId());
        added->setTextHeight(0.005);
        added->setAttachment(static_cast<TextAttachment>(attachment));
        added->setRotation(angle + 0.01 * attachment);
      }
    }
  }
  auto last = std::make_unique<Drawing>();
  ASSERT_EQ(takeOverTheRoad(drawing, *last), Status::Ok);
  // With 50 UORs for a height of 0.005, one UOR is 0.0001. A line that crept by one UOR each trip
  // would be 0.001 off after ten, twice what expectSamePicture allows. One trip alone would not
  // show it.
  for (int trip = 2; trip <= 10; ++trip) {
    auto next = std::make_unique<Drawing>();
    ASSERT_EQ(takeOverTheRoad(*last, *next), Status::Ok);
    // The new drawing is read from the last one, which may go only when the trip is done.
    last = std::move(next);
  }
  // The comparison is with the drawing that never travelled, so small shifts of single trips add
  // up instead of hiding.
  const auto after = entitiesOf(last->database.modelSpaceId()), before = entities();
  ASSERT_EQ(after.size(), before.size());
  for (std::size_t i = 0; i < after.size(); ++i) {
    ASSERT_TRUE(KyDbMText::cast(after[i]));
    expectSamePicture(*KyDbMText::cast(after[i]), *KyDbMText::cast(before[i]));
  }
}

TEST_F(V7TextNodes, LinesStayWhereTheyWere) {
  // Here lines start somewhere other than plain ones would: after an indent or a tab, below empty
  // lines, or under a first line of another height.
  for (const wchar_t* text : {L"A\\P\\pi4,l2;B\\P\tC", L"\\pi4,l0;AB\\P\\pi0;C", L"\\H0.5x;small\\Plines",
                              L"\\H2x;large\\Plines", L"\\P\\PA", L"\\pi2.3,l0;A\\PB"}) {
    paragraph(text);
  }
  const auto after = comeBack(Dimension::In2D);
  ASSERT_EQ(after.size(), 6u);
  for (std::size_t i = 0; i < after.size(); ++i) {
    ASSERT_TRUE(KyDbMText::cast(after[i]));
    expectSamePicture(*KyDbMText::cast(after[i]), *KyDbMText::cast(entities()[i]));
  }
}

// Other programs move lines without the node, and the node without its lines.
TEST_F(V7TextNodes, LinesStandWhereTheDesignHasThemWhateverTheNodeSays) {
  struct Case {
    const char* what;
    std::vector<Line> lines;
    double spacing;
    int justification;
    std::size_t entities;
  };
  // Some cases in numbers: with narrow spacing the baselines are 10000 and 30000 apart, one step
  // and three, so one paragraph holds them although the node says 1000. Centred elsewhere, HALL
  // runs from 6000 to 30000 and AB from 12000 to 24000, both around 18000. Not centred, both start
  // at -12000 and their middles are 0 and -6000. Uneven has steps of 10000 and 15000, which no
  // single spacing gives.
  const Case cases[] = {
      {"narrow spacing", {{"A", 0, -6000}, {"B", 0, -16000}, {"C", 0, -46000}}, 1000, 0, 1},
      {"moved away", {{"A", 9000, 7000}, {"B", 12500, -3000}}, 4000, 0, 1},
      {"one line of two", {{"HALL", -12000, 2000}}, 4000, 7, 1},
      {"too large a range", {{.text = "HALL", .x = -12000, .y = 2000, .measured = 72000}}, 4000, 7, 1},
      {"the plane as range",
       {{.text = "HALL", .x = -12000, .y = 5000, .measured = 2e9},
        {.text = "AB", .x = -12000, .y = -5000, .measured = 2e9}},
       4000,
       7,
       2},
      {"centred elsewhere", {{"HALL", 6000, 5000}, {"AB", 12000, -5000}}, 4000, 7, 1},
      {"not centred", {{"HALL", -12000, 5000}, {"AB", -12000, -5000}}, 4000, 7, 2},
      {"uneven", {{"A", 0, -6000}, {"B", 0, -16000}, {"C", 0, -31000}}, 4000, 0, 3},
      {"upwards", {{"A", 0, -6000}, {"B", 0, 4000}}, 4000, 0, 2}};
  MsDgnImportOptions apart;
  apart.explodeTextNode = 1;
  for (const Case& c : cases) {
    for (bool is3D : {false, true}) {
      const V7Design design = V7Design(is3D).add(textNode(c.lines, is3D, c.spacing, c.justification));
      Drawing whole, lines;
      ASSERT_EQ(import(design, whole), Status::Ok);
      ASSERT_EQ(import(design, lines, apart), Status::Ok);
      SCOPED_TRACE(c.what);
      // The count shows whether the lines were joined; the places below must agree either way.
      EXPECT_EQ(entitiesOf(whole.database.modelSpaceId()).size(), c.entities);
      const Shown shown = shownTexts(whole), wanted = shownTexts(lines);
      ASSERT_EQ(shown.size(), wanted.size());
      for (std::size_t i = 0; i < shown.size(); ++i) {
        EXPECT_TRUE(isNear(shown[i].second, wanted[i].second, 1e-5)) << wanted[i].first;
      }
    }
  }
}

TEST_F(V7TextNodes, LinesCentredInANarrowFontStayCentred) {
  // The ranges run from -8000 to 8000 and from -4000 to 4000, both around 0. Reckoned from letters
  // of 6000, the middles would be 4000 and 2000, and the lines would not look centred. The
  // measured width has to decide.
  const Words node = textNode({{.text = "HALL", .x = -8000, .y = 5000, .measured = 16000},
                               {.text = "AB", .x = -4000, .y = -5000, .measured = 8000}},
                              false, 4000, 7);
  ASSERT_EQ(import(V7Design().add(node), drawing), Status::Ok);
  EXPECT_NEAR(onlyOf<KyDbMText>(entities()).location().x, 0.0, 1e-9);
}

TEST_F(V7TextNodes, SpacedWordsStayWhole) {
  // A change of colour or underline inside a word cuts it into pieces, and wide spacing leaves a
  // gap between them.
  for (const wchar_t* text : {L"\\T1.5;ABCDEF\\C1;GH", L"\\T1.5;ABC\\LDEF\\lGH", L"\\W2;\\T1.5;ABCDEF\\C1;GH"}) {
    paragraph(text);
  }
  const auto after = comeBack(Dimension::In2D);
  ASSERT_EQ(after.size(), 3u);
  for (std::size_t i = 0; i < after.size(); ++i) {
    // That gap must not be taken for a space when the pieces are joined again.
    EXPECT_FALSE(KyDbMText::cast(after[i])->contentsText().contains(L" ")) << i;
    expectSamePicture(*KyDbMText::cast(after[i]), *KyDbMText::cast(entities()[i]));
  }
  paragraph(L"{\\H2x;\\T1.5;AB}C");  // needs two single lines, which have no spacing
  const std::vector<KyString> notes = notesOf([&] { (void)comeBack(Dimension::In2D); });
  // The three paragraphs from above are still in the drawing and make this trip too; they must add
  // no note of their own.
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_TRUE(notes[0].contains(L"spacing of their letters"));
}

TEST_F(V7TextNodes, TextsThatLookApartComeBackOneByOne) {
  // The defaults are the look of the part without codes, so a case names only what differs.
  struct Text {
    const wchar_t* string;
    KyGePoint3d place;
    int color = 7;
    double widthFactor = 1.0;
    double slant = 0.0;
  };
  // The texts hang from y 20. A at twice the height of 2 has its baseline at 20 - 4 = 16, and B
  // follows 2 * 5 / 3 = 3.3333 lower at 12.6667. At the plain height the baselines are 18 and
  // 14.6667. In the last case B stands one letter width of 2 to the right of A.
  const std::pair<const wchar_t*, std::vector<Text>> cases[] = {
      {L"{\\H2x;\\C1;A}\\PB", {{L"A", {10, 16, 0}, 1}, {L"B", {10, 12.6666, 0}}}},
      {L"{\\W0.7;A}\\PB", {{L"A", {10, 18, 0}, 7, 0.7}, {L"B", {10, 14.6666, 0}}}},
      {L"{\\Q15;A}B", {{L"A", {10, 18, 0}, 7, 1.0, kPi / 12}, {L"B", {12, 18, 0}}}}};
  for (const auto& [contents, texts] : cases) {
    Drawing one;
    auto text = std::make_unique<KyDbMText>();
    text->setContents(contents), text->setTextHeight(2.0), text->setLocation({10, 20, 0});
    one.add(std::move(text));
    const auto after = comeBack(Dimension::In2D, one);
    ASSERT_EQ(after.size(), texts.size()) << KyString(contents).toUtf8();
    for (std::size_t i = 0; i < after.size(); ++i) {
      const KyDbText* line = KyDbText::cast(after[i]);
      ASSERT_TRUE(line) << KyString(contents).toUtf8();
      EXPECT_EQ(line->textString(), texts[i].string);
      EXPECT_EQ(line->color().colorIndex(), texts[i].color) << KyString(contents).toUtf8();
      EXPECT_TRUE(isNear(line->position(), texts[i].place, 1e-3)) << KyString(contents).toUtf8();
      EXPECT_NEAR(line->widthFactor(), texts[i].widthFactor, 1e-6);
      EXPECT_NEAR(line->oblique(), texts[i].slant, 1e-6);
    }
  }
}

TEST_F(V7TextNodes, TiltedParagraphsKeepTheirPlane) {
  // A plane that stands upright, one that leans in all directions, and the flat one seen from
  // behind.
  for (const KyGeVector3d& normal : {KyGeVector3d{1, 0, 0}, {1, -2, 3}, {0, 0, -1}}) {
    KyDbOpened<KyDbMText> text = Drawing::write<KyDbMText>(paragraph(L"AB\\PCDE").objectId());
    text->setNormal(normal);
    text->setRotation(0.6);
  }
  // Only the 3D form has room for a tilt; the single orientation integer of a 2D place can turn a
  // text but not tip it.
  const auto after = comeBack(Dimension::In3D);
  const auto before = entities();
  ASSERT_EQ(after.size(), before.size());
  for (std::size_t i = 0; i < before.size(); ++i) {
    expectSamePicture(*KyDbMText::cast(after[i]), *KyDbMText::cast(before[i]));
  }
}

TEST_F(V7TextNodes, MirroredAndSlantedOnesStaySo) {
  (void)paragraph(L"\\Q15;AB\\PCDE");
  // The first %%u starts the underline and the second ends it, so C has none. Such a line comes
  // back as a paragraph text.
  auto line = std::make_unique<KyDbText>(KyGePoint3d{1, 2, 0}, L"%%uAB%%uC");
  line->setNormal({0, 0, -1});
  drawing.add(std::move(line));
  const auto flat = comeBack(Dimension::In2D);
  ASSERT_EQ(flat.size(), 2u);
  // A cast to a reference throws when the entity is of another class, which fails the test at
  // once.
  const auto &leaning = dynamic_cast<const KyDbMText&>(*flat[0]), &mirrored = dynamic_cast<const KyDbMText&>(*flat[1]);
  EXPECT_TRUE(leaning.contentsText().contains(L"\\Q15")) << leaning.contentsText().toUtf8();
  EXPECT_TRUE(isNear(mirrored.normal(), {0, 0, -1}));
  // Seen from behind, an unturned text runs towards negative x.
  EXPECT_TRUE(isNear(mirrored.direction(), {-1, 0, 0}));

  Drawing made;
  // The same look made the other way: negative lengths in the words, with no normal to help.
  const std::vector<Line> lines{{.text = "AB", .length = -6000}, {.text = "C", .y = -10000, .length = -6000}};
  ASSERT_EQ(import(V7Design().add(textNode(lines)), made), Status::Ok);
  EXPECT_TRUE(isNear(onlyOf<KyDbMText>(entitiesOf(made.database.modelSpaceId())).direction(), {-1, 0, 0}));
}

TEST_F(V7TextNodes, OneThatIsTooLongIsSplitWithoutALoss) {
  KyString contents = L"\\C1;\\LHEAD\\l";
  // Each line has its own number and a colour that alternates between 2 and 3, so a line that is
  // lost, doubled or swapped shows in the comparison. With HEAD there are 4 + 2000 * 4 = 8004
  // letters.
  for (int i = 0; i < 2000; ++i) contents += KyString().format(L"\\P\\C%d;%04d", 2 + i % 2, i);
  const KyDbObjectId id = paragraph(contents).objectId();
  for (TextAttachment attachment : {TextAttachment::TopLeft, TextAttachment::MiddleRight}) {
    (void)Drawing::write<KyDbMText>(id)->setAttachment(attachment);
    // Read after the attachment is set, since that moves every letter.
    const auto before = letters(*kydbPeek<KyDbMText>(id));
    std::vector<Letter> after;
    const auto nodes = comeBack(Dimension::In2D);
    EXPECT_GT(nodes.size(), 1u);
    // The letters of all nodes are strung together in the order of the nodes, which must therefore
    // follow the text from top to bottom.
    for (const KyDbEntity* node : nodes) std::ranges::copy(letters(*KyDbMText::cast(node)), std::back_inserter(after));
    ASSERT_EQ(after.size(), before.size());
    for (std::size_t i = 0; i < after.size(); ++i) {
      ASSERT_EQ(after[i].character, before[i].character);
      ASSERT_EQ(after[i].rgb, before[i].rgb) << i;
      ASSERT_EQ(after[i].isUnderlined, before[i].isUnderlined) << i;
      ASSERT_TRUE(isNear(after[i].place, before[i].place, 0.1)) << i;  // lines are 3.3 apart
    }
  }
}

TEST_F(V7TextNodes, FramesAndColumnsArriveAsTheirParts) {
  Drawing::write<KyDbMText>(paragraph(L"left\\Pright").objectId())->setColumnCount(2);
  // This is the same text as above, the only one in the drawing so far.
  Drawing::write<KyDbMText>(entities()[0]->objectId())->setColumnType(1);
  Drawing::write<KyDbMText>(paragraph(L"framed").objectId())->setShowsBorders(true);
  const auto after = comeBack(Dimension::In2D);
  // Two columns give two texts, the frame gives a curve beside its text, and the parts of the
  // first paragraph come before those of the second.
  ASSERT_EQ(after.size(), 4u);
  EXPECT_EQ(KyDbText::cast(after[1])->textString(), L"right");
  EXPECT_EQ(KyDbMText::cast(after[2])->contentsText(), L"framed");
  EXPECT_TRUE(KyDbCurve::cast(after[3]));
}

TEST_F(V7TextNodes, WordsTooLargeForTheFileStayOnTheirBaseline) {
  for (int attachment = 1; attachment <= 9; ++attachment) {
    KyDbOpened<KyDbMText> text = Drawing::write<KyDbMText>(paragraph(L"{\\H2x;Big}thin").objectId());
    text->setTextHeight(800.0);
    text->setAttachment(static_cast<TextAttachment>(attachment));
  }
  const auto after = comeBack(Dimension::In2D);
  // Two heights in one line give two single texts for each of the nine attachments, Big before
  // thin.
  ASSERT_EQ(after.size(), 18u);
  for (std::size_t i = 0; i < after.size(); i += 2) {
    const auto &big = dynamic_cast<const KyDbText&>(*after[i]), &thin = dynamic_cast<const KyDbText&>(*after[i + 1]);
    // Big should be 1600 high. At 10000 UORs to the unit that is 16000000 * 1000 / 6, or about
    // 2.67 billion, more than a signed 32-bit integer holds. The largest size that fits is about
    // 1288.5, so the height must shrink.
    EXPECT_LT(big.height(), 1300.0);
    // The baseline has to come from the height that was wanted, not from the reduced one, or Big
    // would leave the line it shares with thin.
    EXPECT_NEAR(big.position().y, thin.position().y, 3e-4) << i / 2 + 1;
  }
}

TEST_F(V7TextNodes, FractionsAreWrittenInOneLine) {
  paragraph(L"a\\S1/2;b");
  std::wstring all;
  // Joined because only the reading matters here, not how many texts carry it. The spaces keep the
  // fraction apart from its neighbours.
  for (const KyDbEntity* entity : comeBack(Dimension::In2D)) all += KyDbText::cast(entity)->textString().str();
  EXPECT_EQ(all, L"a 1/2 b");
}

TEST_F(V7TextNodes, AMirroredLineThatIsUnderlinedInPartStaysMirrored) {
  // Bit 0 mirrors left and right, bit 1 up and down, so the loop covers neither, each alone and
  // both.
  for (int mirrored = 0; mirrored < 4; ++mirrored) {
    auto line = std::make_unique<KyDbText>(KyGePoint3d{1, 2, 0}, L"%%uab%%ucd");
    line->setAlignmentPoint({1, 2, 0});
    line->setHorizontalMode(TextHorizontalMode::Center);
    (void)line->mirrorInX(mirrored & 1), (void)line->mirrorInY(mirrored & 2);
    drawing.add(std::move(line));
  }
  for (Dimension dimension : {Dimension::In2D, Dimension::In3D}) {
    const auto all = comeBack(dimension);
    ASSERT_EQ(all.size(), 4u);
    for (int mirrored = 0; mirrored < 4; ++mirrored) {
      const KyDbMText& text = *KyDbMText::cast(all[static_cast<std::size_t>(mirrored)]);
      // Four letters of width 1 are centred on x 1. Unmirrored, the first starts at -1 and the
      // last at 2; with left and right swapped they start at 3 and 0. One mirroring turns the
      // normal over, and two together turn it back, hence the product.
      const double right = mirrored & 1 ? -1 : 1, up = mirrored & 2 ? -1 : 1;
      const auto shown = letters(text);
      ASSERT_EQ(shown.size(), 4u);
      EXPECT_TRUE(shown[0].isUnderlined && !shown[3].isUnderlined);
      EXPECT_TRUE(isNear(shown[0].place, {1 - 2 * right, 2, 0}, 5e-4)) << mirrored;
      EXPECT_TRUE(isNear(shown[3].place, {1 + right, 2, 0}, 5e-4)) << mirrored;
      EXPECT_TRUE(isNear(text.normal(), {0, 0, right * up}, 1e-6)) << mirrored;
    }
  }
}

TEST_F(V7TextNodes, ALineWithAFieldShowsItsValue) {
  auto line = std::make_unique<KyDbText>(KyGePoint3d{1, 2, 0}, L"####", KyDbObjectId(), 2.0, 0.5);
  (void)line->setWidthFactor(0.5);
  auto field = std::make_unique<KyDbField>(L"C:\\x %<\\KyVar Author>%");
  ASSERT_EQ(line->setField(L"TEXT", field), Status::Ok);
  const KyDbObjectId id = drawing.add(std::move(line));
  const auto all = comeBack(Dimension::In2D);
  ASSERT_EQ(all.size(), 1u);
  const auto shown = letters(*KyDbMText::cast(all[0]));
  // The text before the field shows four letters without its space, and the value adds four. The
  // placeholder alone would show four in all.
  ASSERT_EQ(shown.size(), 8u);
  // The backslash has to survive as a letter and not start a code in the paragraph text.
  EXPECT_EQ(shown[2].character, L'\\');
  EXPECT_TRUE(isNear(shown[0].place, kydbPeek<KyDbText>(id)->position(), 5e-4));
  // Letters of height 2 at a width factor of 0.5 stand 1 apart.
  EXPECT_NEAR(shown[1].place.distanceTo(shown[0].place), 1.0, 5e-4);
}

TEST_F(V7TextNodes, WordsComeBackWithTheirComponents) {
  const Words words = textNode({{"AB", 0, -6000}, {"CDE", 0, -16000}});
  MsV7TextNode2D node;
  readWords(words, node);
  // The count must take in the words of both lines, not just those of the node before them.
  EXPECT_EQ(node.getWordCount(), words.size());
}
