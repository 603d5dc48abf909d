// Fonts and text styles.
#include "data/v8_design.h"
#include "platform/dgn/text/text_element.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/runtime/gi.h"
#include "tests/support/notes.h"
#include "tests/v8/text/letters.h"
#include "text/text_styles.h"
#include "v8/file/database.h"
#include "v8/text/font.h"

namespace {

// Checks that fonts and text styles keep their identity between drawings and V8 design files:
// names against font numbers, styles through export and import, and the styles that imported texts
// end up with. Most tests add styles and texts to the fixture's drawing, send it through a design
// file and compare what returns. Others build a design by hand or ask the font table directly.
// Styles are compared as one string made of typeface and flags, so that a style set by typeface
// and one set by file can be told apart.
class V8Styles : public V8Letters {
 protected:
  // The table of a file that has nothing but the font "Stranger", under the number of another.
  MsFonts& fonts() {
    // The design is needed only until it is saved. The table comes from m_file, which reads the
    // saved copy again, so the numbers tested are those of a loaded file.
    V8Design design;
    design.file().GetDgnFontMapP()->AddFont(1026, *DgnFontManager::FindSystemFont(L"Stranger"));
    design.save(path(L"fonts.dgn"));
    EXPECT_EQ(m_file.open(path(L"fonts.dgn")), Status::Ok);
    // The reference points into m_file, so it holds only as long as the fixture keeps that file
    // open.
    return *m_file.getFontHeader();
  }
  // Joins the typeface with its flags, as in "Arial bold". A style set by a font file gives an
  // empty string here, which a later test relies on as "E file: ".
  static KyString typefaceOf(const KyDbTextStyleTableRecord& style) {
    KyString typeface;
    bool bold, italic;
    // One variable takes three results, because none of them is compared.
    int unused;
    (void)style.font(typeface, bold, italic, unused, unused, unused);
    return typeface + (bold ? L" bold" : L"") + (italic ? L" italic" : L"");
  }

 private:
  MsDatabase m_file;
};

}  // namespace

TEST_F(V8Styles, FontNamesGetNumbersOnce) {
  struct Case {
    const wchar_t* name;
    std::uint32_t number;
    const wchar_t* entry;
  };
  // The order of the rows matters: the four unfamiliar files expect 611 to 614 one after another.
  // Only the last suffix is dropped, so "a.b.shx" becomes "a.b", and a name in other case must
  // find the same entry.
  const Case cases[] = {{L"romans.shx", 574, L"romans"},
                        {L"ROMANS.SHX", 574, L"romans"},
                        {L"ＭＳ 明朝", 1052, L"MS Mincho"},
                        {L"CHAR_FAST_FONT", 516, L"CHAR_FAST_FONT"},
                        {L"myfont.shx", 611, L"myfont"},
                        {L"other.shx", 612, L"other"},
                        {L"a.b.shx", 613, L"a.b"},
                        {L"dgnfont.shx", 614, L"dgnfont"},
                        {L"other", 2000, L"other.ttf"},  // a typeface is another font than the file
                        {L"Modern No. 20", 1170, L"Modern No. 20"},
                        {L"Courier New", 1290, L"Courier New"},  // its own number is taken
                        {L"dgn007", 7, L"dgn007"}};
  MsFonts& table = fonts();
  // Counted before the first name is resolved, since the loaded table need not be empty.
  const std::size_t loaded = table.entriesByName().size();
  // The second pass must find the numbers of the first instead of handing out new ones.
  for (int twice = 0; twice < 2; ++twice) {
    for (const Case& one : cases) {
      std::uint32_t number = 0;
      ASSERT_TRUE(table.resolveFontName(one.name, number));
      ASSERT_EQ(number, one.number);
      EXPECT_EQ(table.findOrCreateByNumber(number)->getName(), one.entry);
    }
  }
  // Twelve rows make eleven new entries, because both spellings of romans.shx share 574. The
  // second pass must add nothing.
  EXPECT_EQ(table.entriesByName().size(), loaded + std::size(cases) - 1);
  EXPECT_EQ(table.findOrCreateByNumber(1052)->getCharset(), 128);
  // The first pair spells out the type of the list, which the bare braces after it need. Charset
  // 238 is expected to share code page 1252 with charset 0.
  for (const auto& [charset, codePage] : {std::pair{0, 1252}, {130, 949}, {178, 1256}, {238, 1252}}) {
    EXPECT_EQ(charsetToCodePage(static_cast<std::uint16_t>(charset)), codePage) << charset;
  }
  // Despite its name, the method gives null for a number it has no font for, so callers must check
  // the result.
  EXPECT_EQ(table.findOrCreateByNumber(300), nullptr);
  std::uint32_t number;
  // With false as the last argument an unknown name is refused. Without it, "other" above got the
  // new number 2000.
  EXPECT_FALSE(table.resolveFontName(L"unheard of", number, false));
}

TEST_F(V8Styles, ComeBackAsTheyWere) {
  // Both styles are alike in all but name. A text in "Second" therefore shows whether styles are
  // told apart by name or merely by their look.
  for (const wchar_t* name : {L"First", L"Second"}) {
    addStyle(name, [](KyDbTextStyleTableRecord& style) {
      style.setFileName(L"myfont.shx"), style.setBigFontFileName(L"mybig.shx");
      (void)style.setTextSize(2.5), (void)style.setXScale(0.75), style.setObliquingAngle(-0.25);
      style.setIsVertical(true);
    });
  }
  addStyle(L"Swiss", [](auto& style) { style.setFont(L"Swis721 Blk BT", true, true, 0, 0, 0); });
  // Each file name also serves as the name of its style. ISOCPEUR.shx has a partner below that
  // uses the typeface ISOCPEUR, and the two must not be confused on the way back.
  const std::vector<const wchar_t*> files{L"symbol.shx", L"a.b.shx", L"dgnfont.shx", L"ISOCPEUR.shx"};
  for (const wchar_t* file : files) addStyle(file, [&](auto& style) { style.setFileName(file); });
  addStyle(L"Typeface",
           [](auto& style) { style.setFont(L"ISOCPEUR", false, false, 0, 0, 0), (void)style.setXScale(0.8); });
  addStyle(L"Leaning",
           [](auto& style) { style.setFont(L"Arial", false, false, 0, 0, 0), style.setObliquingAngle(0.2); });
  // Nothing stands behind this big font name. The test asks only that the style itself survives.
  addStyle(L"Big font unknown", [](auto& style) { style.setBigFontFileName(L"dgn999"); });
  // This is the only text, so the remaining styles must come back although nothing uses them.
  line(L"x", record<KyDbTextStyleTableRecord>(SymbolTable::TextStyle, L"Second")->objectId());
  const KyDbMText& text = onlyOf<KyDbMText>(comeBack());

  // Each first use asserts the result before reading from it, so that a lost style fails the test
  // instead of crashing it.
  const auto styleBack = [&](const wchar_t* name) {
    return recordOf<KyDbTextStyleTableRecord>(*back, SymbolTable::TextStyle, name);
  };
  for (const wchar_t* name : {L"First", L"Second"}) {
    const KyDbTextStyleTableRecord* style = styleBack(name);
    ASSERT_TRUE(style);
    EXPECT_EQ(style->fileName(), L"myfont.shx");
    EXPECT_EQ(style->bigFontFileName(), L"mybig.shx");
    EXPECT_NEAR(style->textSize(), 2.5, 1e-9);
    EXPECT_NEAR(style->xScale(), 0.75, 1e-9);
    EXPECT_EQ(style->obliquingAngle(), -0.25);
    EXPECT_TRUE(style->isVertical());
  }
  EXPECT_EQ(text.textStyle(), styleBack(L"Second")->objectId());
  ASSERT_TRUE(styleBack(L"Swiss"));
  EXPECT_EQ(typefaceOf(*styleBack(L"Swiss")), L"Swis721 Blk BT bold italic");
  EXPECT_TRUE(styleBack(L"Big font unknown"));
  for (const wchar_t* file : files) {
    ASSERT_TRUE(styleBack(file));
    EXPECT_EQ(styleBack(file)->fileName(), file);
  }
  EXPECT_EQ(typefaceOf(*styleBack(L"Typeface")), L"ISOCPEUR");
  EXPECT_NEAR(styleBack(L"Typeface")->xScale(), 0.8, 1e-9);
  // No size was set, so exactly zero must return and not a height picked up on the way.
  EXPECT_EQ(styleBack(L"Typeface")->textSize(), 0.0);
  // The angle of 0.2 must not turn into an italic flag, which would show here as "Arial italic".
  EXPECT_EQ(typefaceOf(*styleBack(L"Leaning")), L"Arial");
  EXPECT_EQ(styleBack(L"Leaning")->obliquingAngle(), 0.2);
  // Opens the exported file itself, because the drawing that came back has no italic flag and
  // can't show that the design had one.
  const auto inDesign = DgnTextStyle::GetByName(L"Leaning", V8Design::open(target()).file());
  EXPECT_TRUE(inDesign->GetBool(TextStyleProperty::Italic));  // there only italic letters lean
}

TEST_F(V8Styles, TextsWithoutOneShareThatOfTheirFontAndDirection) {
  V8Design design;
  // Two level texts and a vertical one: the first two must share a style, the third needs another.
  for (bool isVertical : {false, false, true}) {
    // The style is never added to the file, so the importer has only the properties of the text to
    // go by.
    const auto style = DgnTextStyle::Create(L"not in the file", design.file());
    style->SetFont(TextStyleProperty::Font, DgnFontManager::FindSystemFont(L"Arial"));
    style->SetDouble(TextStyleProperty::Width, 100), style->SetDouble(TextStyleProperty::Height, 100);
    style->SetBool(TextStyleProperty::Vertical, isVertical);
    const auto block = TextBlock::Create(*style, design.model());
    block->AppendText(L"x");
    EditElementHandle element;
    ASSERT_EQ(TextHandlerBase::CreateElement(element, *block), DgnLibraryStatus::Ok);
    design.add(element);
  }
  ASSERT_EQ(import(design), Status::Ok);
  std::vector<const KyDbTextStyleTableRecord*> styles;
  for (const KyDbEntity* text : entities()) {
    styles.push_back(kydbPeek<KyDbTextStyleTableRecord>(KyDbMText::cast(text)->textStyle()));
  }
  ASSERT_EQ(styles.size(), 3u);
  // Compares the records themselves, so two styles of equal content would fail.
  EXPECT_EQ(styles[0], styles[1]);
  EXPECT_EQ(styles[0]->name(), L"StyleArial");
  EXPECT_EQ(typefaceOf(*styles[0]), L"Arial");
  EXPECT_TRUE(styles[2]->isVertical());
  // The vertical text does not keep Arial: its style gets a font file instead.
  EXPECT_EQ(styles[2]->fileName(), L"txt.shx");
}

TEST_F(V8Styles, ExplodedRunsHaveTheStyleOfTheirLetters) {
  const auto look = [](bool isBold, bool isItalic) {
    // The flags are captured by copy, because look() has returned by the time the inner function
    // runs.
    return [=](auto& style) { style.setFont(L"Arial", isBold, isItalic, 0, 0, 0); };
  };
  addStyle(L"A leaning", look(false, true));
  // Has the same look as "C own" and is added before it. Text in "C own" must still keep its own
  // style.
  addStyle(L"B other", look(false, false));
  const KyDbObjectId own = addStyle(L"C own", look(false, false));
  paragraph(L"x", own);
  // No style is bold Arial, so the first run needs a new one, while the second finds "A leaning".
  // The wider letter spacing of the second run has no place in a single text and must be reported.
  paragraph(L"\\fArial|b1|i0;bold\\fArial|b0|i1;\\T1.5;italic", own);
  // The typeface "Some.face" and the file "Some.face.shx" differ only by the suffix, so the text
  // in "E file" must not be given this style.
  addStyle(L"D face", [](auto& style) { style.setFont(L"Some.face", false, false, 0, 0, 0); });
  paragraph(L"file", addStyle(L"E file", [](auto& style) { style.setFileName(L"Some.face.shx"); }));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  MsDgnImportOptions options;
  options.explodeTextNode = 1;
  Drawing exploded;
  // A failed assertion in here leaves only the inner function, not the test.
  const std::vector<KyString> notes = notesOf([&] { ASSERT_EQ(importFile(target(), exploded, options), Status::Ok); });
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_TRUE(notes[0].contains(L"spacing of their letters, which drawings keep in paragraphs: 1 (italic)"));
  std::vector<std::string> styles;
  for (const KyDbEntity* text : entitiesOf(exploded.database.modelSpaceId())) {
    const auto* style = kydbPeek<KyDbTextStyleTableRecord>(KyDbText::cast(text)->textStyle());
    styles.push_back((style->name() + L": " + typefaceOf(*style)).toUtf8());
  }
  // Three paragraphs give four texts, since the second one splits into its two runs.
  EXPECT_EQ(styles, (std::vector<std::string>{"C own: Arial", "StyleArial Bold: Arial bold", "A leaning: Arial italic",
                                              "E file: "}));
}

TEST_F(V8Styles, TextsAreMeasuredInTheirStyle) {
  for (bool isVertical : {false, true}) {
    const KyDbObjectId style = addStyle(isVertical ? L"Column" : L"Line", [&](auto& made) {
      made.setFileName(L"romans.shx"), made.setIsVertical(isVertical);
    });
    KyGePoint2d size;
    ASSERT_EQ(measureDwgText(size, 2.0, 0.5, L"abcd", style), Status::Ok);
    // Each letter is 2.0 * 0.5 = 1 wide, so four in a line take 4 and a column is 1 wide. The
    // column's height of 10 exceeds four letters of 2, so it includes the space between them.
    EXPECT_NEAR(size.x, isVertical ? 1.0 : 4.0, 1e-9);
    EXPECT_NEAR(size.y, isVertical ? 10.0 : 2.0, 1e-9);
  }
}

TEST_F(V8Styles, ANewFontReachesTheTextsThatCameBack) {
  const KyDbObjectId notes = addStyle(L"Notes", [](auto& style) { style.setFont(L"Arial", false, false, 0, 0, 0); });
  paragraph(L"Room {\\fCourier New|b0|i0|c0|p0;95}", notes);
  const auto& text = onlyOf<KyDbMText>(comeBack());
  // Writes to the style of the text that came back. The id in notes belongs to the drawing that
  // was exported.
  Drawing::write<KyDbTextStyleTableRecord>(text.textStyle())->setFont(L"Verdana", true, false, 0, 0, 0);
  const std::vector<Letter> letters = lettersOf(text);
  // Spaces are not counted: four letters of "Room" and two digits. Index 5 is thus the last digit,
  // whose own font must withstand the change of style.
  ASSERT_EQ(letters.size(), 6u);
  EXPECT_EQ(std::tuple(letters[0].font, letters[0].isBold), std::tuple(KyString(L"Verdana"), true));
  EXPECT_EQ(std::tuple(letters[5].font, letters[5].isBold), std::tuple(KyString(L"Courier New"), false));
}

TEST_F(V8Styles, LinesThatCameBackInABlockTakeItsColor) {
  // Several centred lines return as a block of texts, not as one paragraph.
  paragraph(L"one\\P{\\C3;two}\\Pthree")->setAttachment(TextAttachment::MiddleCenter);
  const auto& block = onlyOf<KyDbBlockReference>(comeBack());
  ASSERT_EQ(Drawing::write<KyDbEntity>(block.objectId())->setColorIndex(1), Status::Ok);
  const std::vector<Letter> letters = lettersOf(block);
  // The lines have 3, 3 and 5 letters, so index 3 is the first of "two". It keeps its colour 3,
  // while "one" follows the colour given to the block reference.
  ASSERT_EQ(letters.size(), 11u);
  EXPECT_EQ(letters[0].rgb, kydbiGetRGB(1));
  EXPECT_EQ(letters[3].rgb, kydbiGetRGB(3));
}
