// Text blocks as other programs write them, and what only the file shows of an export.
#include "core/session/module_state.h"
#include "data/v8_design.h"
#include "platform/dgn/text/text_element.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/entities/db_hatch.h"
#include "platform/host/entities/db_image.h"
#include "tests/support/geometry.h"
#include "tests/support/images.h"
#include "tests/v8/text/letters.h"

namespace {

// Checks both directions of text conversion: text blocks built by hand are imported and compared
// with the contents they become, and drawing texts are exported and inspected in the file or after
// they return. The hand-made blocks go through addBlock() into the shared design, which is then
// imported once, and the tests rely on the entities arriving in the order of adding. Several tests
// import a second time with exploding turned on, to compare the single texts with the whole. The
// remaining ones follow masks, frames and columns, which return as entities of their own.
class V8TextBlocks : public V8Letters {
 protected:
  // Letters are 20000 high and wide, the base for the spacings and indents in the tests. A failed
  // assertion leaves only this method, so callers also check the number of entities before they
  // index them.
  void addBlock(const std::function<void(TextBlock&)>& fill) {
    const auto style = DgnTextStyle::Create(L"plain", design.file());
    style->SetFont(TextStyleProperty::Font, DgnFontManager::FindSystemFont(L"romans"));
    style->SetDouble(TextStyleProperty::Width, 20000), style->SetDouble(TextStyleProperty::Height, 20000);
    const auto block = TextBlock::Create(*style, design.model());
    fill(*block);
    EditElementHandle element;
    ASSERT_EQ(TextHandlerBase::CreateElement(element, *block), DgnLibraryStatus::Ok);
    design.add(element);
  }
  // Changes a copy of the properties for coming text and puts it back. Letters already appended
  // keep their look, so call this before AppendText().
  static void change(TextBlock& block, const std::function<void(RunProperties&)>& how) {
    RunProperties run = block.GetRunPropertiesForAdd();
    how(run);
    block.SetRunPropertiesForAdd(run);
  }
  // The paragraph counterpart of change(): it sets the spacing for what is appended next.
  static void space(TextBlock& block, std::uint32_t type, double value) {
    ParagraphProperties paragraph = block.GetParagraphPropertiesForAdd();
    paragraph.SetLineSpacingType(type), paragraph.SetLineSpacingValue(value);
    block.SetParagraphPropertiesForAdd(paragraph);
  }

  // Every addBlock() appends to this design, so all blocks must be in before it is imported.
  V8Design design;
};

}  // namespace

TEST_F(V8TextBlocks, BecomeContents) {
  // Characters with a meaning in contents must be escaped: braces and backslashes get a backslash,
  // and "%<", which would open a field, is split by an empty group. In the fraction only the bare
  // # divides the halves. Italic letters of this font become a slant of 13.00.
  const std::pair<std::function<void(TextBlock&)>, const wchar_t*> cases[] = {
      {[](TextBlock& block) { block.AppendText(L"{A} \\P %<B>%"); }, L"\\{A\\} \\\\P %{}<B>%"},
      {[](TextBlock& block) { block.AppendStackedFraction(L"a/b;", L"#^", 2, 0); }, L"\\A0;\\Sa\\/b\\;#\\#\\^;"},
      {[](TextBlock& block) { change(block, [](auto& run) { run.SetIsItalic(true); }), block.AppendText(L"A"); },
       L"\\Q13.00;A"},
      {[](TextBlock& block) { block.AppendText(L"A"), block.AppendLineBreak(), block.AppendText(L"B"); }, L"A\\PB"},
      {[](TextBlock& block) {
         // With a document width, the break after "A " counts as mere wrapping and disappears. The
         // one after "B" has no space before it and stays a \P.
         block.properties.SetDocumentWidth(200000);
         block.AppendText(L"A "), block.AppendLineBreak(), block.AppendText(L"B");
         block.AppendLineBreak(), block.AppendText(L"C");
       },
       L"A B\\PC"},
      {[](TextBlock& block) {
         // A spacing of 1.0 needs no code, so the first paragraph stays bare and only the second
         // one states its 1.50.
         space(block, 3, 1.0), block.AppendText(L"A"), block.AppendParagraphBreak();
         space(block, 3, 1.5), block.AppendText(L"B");
       },
       L"A\\P\\pxsa1.50;B"},
      {[](TextBlock& block) {
         // The third paragraph keeps the spacing of 1.5 and doesn't repeat it, so only the indents
         // are written.
         space(block, 3, 1.0), block.AppendText(L"A"), block.AppendParagraphBreak();
         space(block, 3, 1.5), block.AppendText(L"B"), block.AppendParagraphBreak();
         ParagraphProperties paragraph = block.GetParagraphPropertiesForAdd();
         IndentationData indents = IndentationData::Create();
         // The left indent of 40000 at a letter height of 20000 gives l2.00. The first line counts
         // from that indent, so equal values give i0.00.
         indents.SetFirstLineIndent(40000), indents.SetParagraphIndent(40000);
         paragraph.SetIndentation(indents), block.SetParagraphPropertiesForAdd(paragraph), block.AppendText(L"C");
       },
       L"A\\P\\pxsa1.50;B\\P\\pxi0.00,l2.00;C"},
      {[](TextBlock& block) {
         block.AppendText(L"A");
         // A font size of zero must not produce a height code or split the run.
         change(block, [](auto& run) { run.SetFontSize({0, 0}); }), block.AppendText(L"B");
       },
       L"AB"}};
  for (const auto& [fill, contents] : cases) addBlock(fill);
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), std::size(cases));
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    EXPECT_EQ(KyDbMText::cast(entities()[i])->contentsText().toUtf8(), KyString(cases[i].second).toUtf8());
  }
  // Reads the letters as shown, without spaces: the escapes must resolve to the characters the
  // block was given.
  EXPECT_EQ(wordsOf(*entities()[0]), L"{A}\\P%<B>%");
  EXPECT_EQ(wordsOf(*entities()[1]), L"a/b;#^");
}

TEST_F(V8TextBlocks, LineSpacingBecomesAFactor) {
  // Type 3 holds the factor itself, but 5.0 is not accepted and falls back to 1.0. Type 2 holds a
  // distance: 1.5 * 20000 * 1.66 = 49800 gives 1.5 again. Type 0 depends on the letter height too,
  // and even a value of 0 gives a factor.
  const std::tuple<std::uint32_t, double, double> cases[] = {
      {3, 2.5, 2.5}, {3, 5.0, 1.0}, {2, 1.5 * 20000 * 1.66, 1.5}, {0, 20000, 1.2}, {0, 0, 0.8}};
  for (const auto& [type, value, factor] : cases) {
    addBlock([&](TextBlock& block) { space(block, type, value), block.AppendText(L"A"); });
  }
  ASSERT_EQ(import(design), Status::Ok);
  ASSERT_EQ(entities().size(), std::size(cases));
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    EXPECT_NEAR(KyDbMText::cast(entities()[i])->lineSpacingFactor(), std::get<2>(cases[i]), 1e-9) << i;
  }
}

TEST_F(V8TextBlocks, ExplodedTheyShowTheSame) {
  addBlock([](TextBlock& block) {
    block.SetOrientation(rotMatrix::FromAngle(-0.5));
    block.AppendText(L"one"), block.AppendParagraphBreak();
    change(block, [](RunProperties& run) {
      run.SetColor(3), run.SetIsUnderlined(true), run.SetFont(*DgnFontManager::FindSystemFont(L"Arial"));
    });
    block.AppendText(L"two");
  });
  ASSERT_EQ(import(design), Status::Ok);
  // Taken from the import as one text, as the measure for the exploded one below.
  const std::vector<Letter> whole = lettersOf(only<KyDbMText>());
  MsDgnImportOptions options;
  options.explodeTextNode = 1;
  Drawing exploded;
  ASSERT_EQ(importFile(path(L"design.dgn"), exploded, options), Status::Ok);
  const auto texts = entitiesOf(exploded.database.modelSpaceId());
  ASSERT_EQ(texts.size(), 2u);
  // If both lines had the same colour, the comparison below couldn't notice a mix-up.
  EXPECT_NE(whole[0].rgb, whole[3].rgb);
  for (std::size_t i = 0; i < 2; ++i) {
    ASSERT_TRUE(KyDbText::cast(texts[i]));
    // "one" has three letters, so whole[0] and whole[3] begin the two lines. The letters are
    // copied, because the list they come from is gone after this line.
    const Letter now = lettersOf(*texts[i]).at(0), before = whole[3 * i];
    EXPECT_TRUE(isNear(now.place, before.place) && isNear(now.along, before.along));
    EXPECT_EQ(std::tie(now.rgb, now.isUnderlined, now.font), std::tie(before.rgb, before.isUnderlined, before.font));
  }
}

// An open file keeps the definitions of its blocks.
TEST_F(V8TextBlocks, KeepTheirColourAfterAnImportThatExplodedThem) {
  const KyDbObjectId room = drawing.addBlock(L"ROOM");
  auto text = std::make_unique<KyDbMText>();
  text->setContents(L"Hall");
  (void)text->setColorIndex(1);
  drawing.add(std::move(text), room);
  drawing.add(std::make_unique<KyDbBlockReference>(KyGePoint3d(), room));
  ASSERT_EQ(exportDrawing(), Status::Ok);
  const DgnFileHandle file = DGNLoadFile(target(), {}, dgnaccess::kRead, 1);
  const DgnItemHandle item = DGNGetItem(file, 0);
  // The order matters: the exploding import goes first, so that anything it changed in the kept
  // definitions would show in the second one.
  for (const bool isExploded : {true, false}) {
    MsDgnImportOptions options;
    options.explodeTextNode = isExploded;
    // A new drawing each time, so that only the open file can carry something from one import to
    // the next.
    Drawing into;
    EXPECT_EQ(DGNConvertItemEx(item, &options, &into.database), Status::Ok);
    const auto texts = entitiesOf(recordOf<KyDbBlockTableRecord>(into, SymbolTable::Block, L"ROOM")->objectId());
    ASSERT_EQ(texts.size(), 1u);
    EXPECT_EQ(texts[0]->color().colorIndex(), 1) << isExploded;
  }
  // The item was taken from the file, so it is closed first.
  EXPECT_TRUE(succeeded(DGNCloseItem(item)) && succeeded(DGNCloseFile(file)));
}

TEST_F(V8TextBlocks, AlongAnElementTheyExplodeIntoLetters) {
  addBlock([](TextBlock& block) {
    block.SetIsAlongElement(true);
    block.SetOrientation(rotMatrix::FromAngle(0.5));
    // A slant of -1.6 is steeper than a text may have. It is cut to -1.48335, as expected below.
    change(block, [](RunProperties& run) { run.SetIsItalic(true), run.SetCustomSlantAngle(-1.6); });
    block.AppendText(L"abc");
  });
  MsDgnImportOptions options;
  options.explodeTextNode = 1;
  ASSERT_EQ(import(design, options), Status::Ok);
  ASSERT_EQ(entities().size(), 3u);
  const KyDbText &first = *KyDbText::cast(entities()[0]), &last = *KyDbText::cast(entities()[2]);
  EXPECT_EQ(last.textString(), L"c");
  EXPECT_NEAR(last.rotation(), 0.5, 1e-9);
  EXPECT_EQ(last.oblique(), -1.48335);
  // From the first to the third letter there are two steps, each as long as the letters are high.
  EXPECT_NEAR(last.position().distanceTo(first.position()), 2 * last.height(), 1e-9);
}

TEST_F(V8TextBlocks, WhatNoBlockCanPlaceIsExportedAsACell) {
  // Seven entities make six elements, since the empty paragraph leaves none. In DGN, 17 is a text,
  // 7 a text node and 2 a cell. Two lines become a node, and so does one centred line, but two
  // centred lines need the cell.
  line(L"one");
  paragraph(L"one\\Ptwo");
  (void)paragraph(L"one")->setAttachment(TextAttachment::TopCenter);
  (void)paragraph(L"one\\Ptwo")->setAttachment(TextAttachment::TopCenter);
  paragraph(L"\\S1/2;");
  // The contents hold an escaped backslash, so this is plain text that only resembles the fraction
  // above, and it gets another element type.
  paragraph(L"\\\\S1/2;");
  paragraph(L"");
  ASSERT_EQ(exportDrawing(), Status::Ok);
  std::vector<int> types;
  const V8Design written = V8Design::open(target());
  for (const ElementHandle& element : written.elements()) types.push_back(element.GetElementType());
  EXPECT_EQ(types, (std::vector{17, 7, 7, 2, 17, 7}));
}

TEST_F(V8TextBlocks, FramesAndColumnsArriveAsTheirParts) {
  paragraph(L"left\\Pright")->setColumnCount(2);
  Drawing::write<KyDbMText>(entities()[0]->objectId())->setColumnType(1);
  paragraph(L"framed")->setShowsBorders(true);
  const auto after = comeBack();
  // The columns arrive as two texts, "left" and "right". The framed paragraph adds its text and
  // then the frame as a curve.
  ASSERT_EQ(after.size(), 4u);
  EXPECT_EQ(wordsOf(*after[1]), L"right");
  EXPECT_EQ(wordsOf(*after[2]), L"framed");
  EXPECT_TRUE(KyDbCurve::cast(after[3]));
}

TEST_F(V8TextBlocks, OneMaskLiesBehindACellOfTexts) {
  // The mask returns as a wipeout, which belongs to the image module, so that must be ready before
  // the import.
  loadImageModule();
  moduleState().imageModuleAvailable = true;
  {
    // The text is held open for writing only within these braces, so it is closed again before the
    // export reads it.
    const KyDbOpened<KyDbMText> text = paragraph(L"Living\\P25 m2");
    text->setAttachment(TextAttachment::MiddleCenter);
    text->setBackgroundFill(true), text->setUseBackgroundColor(true), (void)text->setBackgroundScaleFactor(1.5);
  }
  const auto& block = onlyOf<KyDbBlockReference>(comeBack());
  const auto parts = entitiesOf(block.block());
  ASSERT_EQ(parts.size(), 3u);
  // The mask comes first among the parts, which puts it behind the texts. These must have no
  // background of their own, or each line would be masked again.
  ASSERT_TRUE(KyDbWipeout::cast(parts[0]));
  for (int i : {1, 2}) EXPECT_FALSE(KyDbMText::cast(parts[i])->backgroundFillOn());
  KyGePoint3d corner;
  KyGeVector3d x, y;
  KyDbWipeout::cast(parts[0])->getOrientation(corner, x, y);
  EXPECT_NEAR(x.length(), 14.0, 1e-6);  // six letters of 2, and 1 on each side
}

TEST_F(V8TextBlocks, AColouredMaskBehindACellOfTextsIsAHatchByItself) {
  {
    const KyDbOpened<KyDbMText> text = paragraph(L"Living\\P25 m2");
    text->setAttachment(TextAttachment::MiddleCenter);
    // The view's background isn't asked for here, so the mask has a colour of its own, which a
    // wipeout can't show.
    text->setBackgroundFill(true), text->setBackgroundFillColor(KyCmColor::fromIndex(3));
    (void)text->setBackgroundScaleFactor(1.5);
  }
  const auto parts = entitiesOf(onlyOf<KyDbBlockReference>(comeBack()).block());
  ASSERT_EQ(parts.size(), 3u);
  const auto* mask = KyDbHatch::cast(parts[0]);
  ASSERT_TRUE(mask);
  // Nothing may tie the hatch to a boundary, as the block holds only the mask and the two lines.
  EXPECT_TRUE(mask->isSolidFill() && !mask->associative());
  EXPECT_EQ(mask->color().colorIndex(), 3);
  KyDbExtents box;
  EXPECT_EQ(mask->getGeomExtents(box), Status::Ok);
  // The width is that of the wipeout: "Living" takes 6 * 2 = 12, and the factor 1.5 adds half a
  // height of 2 on both sides, 14 in all.
  EXPECT_NEAR(box.maxPoint().x - box.minPoint().x, 14.0, 1e-6);
}

TEST_F(V8TextBlocks, ItalicLettersLeanOnce) {
  // Italic type and a slant of 15 are kept apart: the first must not gain a \Q code, nor the
  // second an italic flag. Otherwise letters would lean twice.
  const std::pair<const wchar_t*, const wchar_t*> cases[] = {
      {L"\\fArial|b0|i1|c0|p0;leans", L"\\fArial|b0|i1|c0|p0;leans"},
      {L"\\fArial|b0|i0|c0|p0;\\Q15;turned", L"\\fArial|b0|i0|c0|p0;\\Q15.00;turned"}};
  for (const auto& [before, after] : cases) paragraph(before);
  const auto back = comeBack();
  ASSERT_EQ(back.size(), std::size(cases));
  for (std::size_t i = 0; i < back.size(); ++i) {
    EXPECT_EQ(KyDbMText::cast(back[i])->contentsText(), cases[i].second);
  }
}

TEST_F(V8TextBlocks, BackgroundsComeBack) {
  // Both texts get colour 1, but the second is told to use the view's background instead, and that
  // choice must survive beside a stored colour.
  for (bool isOfTheView : {false, true}) {
    const KyDbOpened<KyDbMText> text = paragraph(L"one");
    text->setBackgroundFill(true), text->setUseBackgroundColor(isOfTheView);
    text->setBackgroundFillColor(KyCmColor::fromIndex(1)), (void)text->setBackgroundScaleFactor(1.25);
  }
  const auto after = comeBack();
  ASSERT_EQ(after.size(), 2u);
  KyCmColor color;
  double scale = 0.0;
  const KyDbMText& filled = *KyDbMText::cast(after[0]);
  (void)filled.getBackgroundFillColor(color), (void)filled.getBackgroundScaleFactor(scale);
  EXPECT_TRUE(filled.backgroundFillOn() && !filled.useBackgroundColorOn());
  EXPECT_EQ(color.colorIndex(), 1);
  EXPECT_NEAR(scale, 1.25, 1e-9);
  EXPECT_TRUE(KyDbMText::cast(after[1])->useBackgroundColorOn());
}
