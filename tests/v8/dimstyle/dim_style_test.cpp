/*
 * Checks what becomes of dimension styles on the way between a host drawing and a V8 design, in
 * both directions. Tests that start in the drawing add a style named Plan, send it out and in
 * again with comeBack and compare the style in the returned drawing with the first. Tests that
 * start in the design set numbered properties on a style of that file, import it into the drawing,
 * may edit it there, and read the properties again from the exported file. The fixture's helpers
 * share the one drawing, the one design and the name Plan, so properties have to be set before
 * importStyle and host edits made before exportStyle.
 */
#include "v8/dimstyle/dim_style.h"

#include "data/v8_design.h"
#include "platform/dgn/tables/dimension_style.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/entities/db_block_reference.h"
#include "tests/support/geometry.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/notes.h"
#include "tests/support/sub_unit_import.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"
#include "v8/file/database.h"

namespace {

using HostStyle = KyDbDimStyleTableRecord;

// Rounds to eight decimals, so 0.35 and 0.350000000001 count as equal after a change of units. A
// double picks this overload because a plain function beats an equally good template; other types
// go to the template below and are compared as they are.
double comparable(double value) { return std::round(value * 1e8) / 1e8; }
auto comparable(const auto& value) { return value; }

// Takes pointers to the getters of the style. The fold runs them from left to right, so the place
// in a failure message counts the arguments from zero: in the first test below, variable 5 is
// dimtxt.
void expectSame(const HostStyle& is, const HostStyle& was, auto... variables) {
  int place = 0;
  const auto compare = [&](auto variable) {
    EXPECT_EQ(comparable((is.*variable)()), comparable((was.*variable)())) << "variable " << place;
    ++place;
  };
  (compare(variables), ...);
}

class DimStyles : public V8RoundTrip {
 protected:
  // Gives back an opened record. The tests let it go out of scope before they export, hence the
  // inner blocks around their settings.
  KyDbOpened<HostStyle> addHostStyle() { return addRecord<HostStyle>(drawing, SymbolTable::DimStyle, L"Plan"); }
  // Throws where a test would use ASSERT, since that macro needs a function that returns void. The
  // reference points into the drawing passed in, so look the style up again after another trip.
  static const HostStyle& hostStyle(const Drawing& in) {
    const auto* style = recordOf<HostStyle>(in, SymbolTable::DimStyle, L"Plan");
    if (!style) throw std::runtime_error("the drawing lacks the style");
    return *style;
  }

  // A style with the usual templates, a text of 0.25 metres and nothing else set.
  std::shared_ptr<DimensionStyle> addDgnStyle() {
    MsDimStyle usual;
    usual.setName(L"Plan");
    usual.makeNoteSettings().noteTerminator = terminator::kArrow;
    // The style is written first and then fetched by its id, so callers get the file's own style.
    // Properties they set on it reach the file only with the Replace in importStyle.
    EXPECT_EQ(usual.writeToDgn(design.file(), MsDatabase()), Status::Ok);
    return DimensionStyle::GetByID(usual.getDgnElementId(), design.file());
  }
  // Stores the properties set so far, gives the model a line to hold and imports the whole design
  // into the fixture's drawing. What is returned lives in that drawing, which is also the one that
  // exportStyle sends out.
  const HostStyle& importStyle(const DimensionStyle& style) {
    EXPECT_TRUE(succeeded(style.Replace()));
    design.add(design.line({0, 0, 0}, {10000, 0, 0}));
    EXPECT_EQ(import(design), Status::Ok);
    return hostStyle(drawing);
  }
  DimensionStyle exportStyle() {
    addLine();
    EXPECT_EQ(exportDrawing(), Status::Ok);
    // Reads the written file anew instead of trusting what is in memory. The style is returned as
    // a copy because the opened file goes away with this function.
    const V8Design written = V8Design::open(target());
    for (const auto& style : DimStyleCollection(written.file())) {
      if (style->GetName() == L"Plan") return *style;
    }
    throw std::runtime_error("the file lacks the style");
  }
  // One arrow size across: a ring, and a tick under a name that a design must change.
  void addArrowheads() {
    const KyDbObjectId ring = drawing.addBlock(L"Ring"), tick = drawing.addBlock(L"Tick & Co");
    drawing.add(std::make_unique<KyDbCircle>(KyGePoint3d(), KyGeVector3d::kUnitZ, 0.5), ring);
    drawing.add(std::make_unique<KyDbLine>(KyGePoint3d{-0.5, -0.5, 0}, KyGePoint3d{0.5, 0.5, 0}), tick);
    const auto style = addHostStyle();
    // With dimsah on, the host takes the two ends from dimblk1 and dimblk2; with it off, dimblk
    // would rule both.
    style->setDimsah(true), style->setDimblk1(ring), style->setDimblk2(tick);
    // A colour of the style's own, so a test can see that it is not written into the arrowhead's
    // block.
    style->setDimclrd(KyCmColor::fromIndex(8));
    // A failed ASSERT leaves only this helper; the calling test goes on.
    ASSERT_EQ(style->setDimldrblk(L"_SMALL"), Status::Ok);
    addLine();
  }
  // Joins the extents of the block's entities and returns width and height as a point. The ring of
  // radius 0.5 reaches from -0.5 to 0.5 and so gives {1, 1, 0}. An entity that reports no extents
  // is left out.
  static KyGePoint3d sizeOf(KyDbObjectId block) {
    KyDbExtents all, one;
    for (const KyDbEntity* entity : entitiesOf(block)) {
      if (succeeded(entity->getGeomExtents(one))) all.addExtents(one);
    }
    return KyGePoint3d() + (all.maxPoint() - all.minPoint());
  }
  // Gives the drawing some content beside its styles. The length of ten units matters to the test
  // of feet and inches.
  void addLine() { drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0})); }

  // The source for the tests that start from a design. Exports go to target() instead.
  V8Design design;
};

// The second trip starts from the result of the first but is still compared with the original, so
// an error that grows or flips with each pass shows up.
TEST_F(DimStyles, AHostStyleComesBackWithItsVariablesTwice) {
  const WithLineStyleTranslator translator;
  const KyDbObjectId fence = addLinetype(drawing, L"Fence", {0.5, -0.25});
  {
    const auto style = addHostStyle();
    drawing.database.setDimstyle(style->objectId());
    style->setDimclrd(KyCmColor::fromIndex(1)), style->setDimclre(KyCmColor::fromIndex(2));
    style->setDimclrt(KyCmColor::fromIndex(3)), style->setDimlwd(70), style->setDimltype(fence);
    // The sign of dimgap carries meaning: a negative gap draws a frame around the text. The same
    // goes for dimcen below, where a negative size asks for centre lines and not only a mark.
    style->setDimtxt(0.35), style->setDimgap(-0.1), style->setDimexe(0.2), style->setDimexo(0.05);
    style->setDimdli(0.7), style->setDimasz(0.3), style->setDimcen(-0.09), style->setDimscale(50.0);
    style->setDimtad(2), style->setDimjust(2), style->setDimtmove(1), style->setDimtix(true), style->setDimtofl(true);
    style->setDimtih(true), style->setDimtoh(true), style->setDimse1(true), style->setDimse2(true);
    style->setDimlfac(2.0), style->setDimdec(3), style->setDimdsep(L','), style->setDimzin(7);
    style->setDimaunit(2), style->setDimadec(2), style->setDimazin(2);
    style->setDimalt(true), style->setDimaltf(39.37), style->setDimaltd(1), style->setDimaltz(8);
    // In dimpost, <> stands for the value and \X sends what follows below the dimension line; in
    // dimapost, [] stands for the second value.
    style->setDimpost(L"A<>B\\X"), style->setDimapost(L"([])");
    style->setDimtol(true), style->setDimtp(0.1), style->setDimtm(0.0), style->setDimtfac(0.7);
  }
  addLine();
  const HostStyle& was = hostStyle(drawing);
  for (int trip = 0; trip < 2; ++trip) {
    // The returned drawing serves as the next source, which is why the style is looked up again
    // after this call.
    comeBack(Dimension::In2D, trip == 0 ? drawing : *back);
    const HostStyle& is = hostStyle(*back);
    EXPECT_EQ(back->database.dimstyle(), is.objectId());
    SCOPED_TRACE(trip);
    using S = HostStyle;
    // Some of these, such as dimlwe, dimlunit and dimlim, are not set above: defaults have to come
    // back too.
    expectSame(is, was, &S::dimclrd, &S::dimclre, &S::dimclrt, &S::dimlwd, &S::dimlwe, &S::dimtxt, &S::dimgap,
               &S::dimexe, &S::dimexo, &S::dimdli, &S::dimasz, &S::dimcen, &S::dimscale, &S::dimlfac, &S::dimaltf,
               &S::dimtp, &S::dimtm, &S::dimtfac, &S::dimtad, &S::dimjust, &S::dimtmove, &S::dimtix, &S::dimtofl,
               &S::dimtih, &S::dimtoh, &S::dimse1, &S::dimse2, &S::dimlunit, &S::dimdec, &S::dimdsep, &S::dimzin,
               &S::dimaunit, &S::dimadec, &S::dimazin, &S::dimalt, &S::dimaltu, &S::dimaltd, &S::dimaltz, &S::dimpost,
               &S::dimapost, &S::dimtol, &S::dimlim);
    // Compared by name, because the ids of two drawings have nothing in common.
    EXPECT_EQ(nameOf(is.dimltype()), L"Fence");
    // Null stands for the host's filled arrow, so no block may appear in its place.
    EXPECT_TRUE(is.dimblk1().isNull() && is.dimblk2().isNull() && is.dimldrblk().isNull());
  }
}

TEST_F(DimStyles, SettingsThatExcludeEachOtherComeBackTwiceToo) {
  // Equal tolerances, unequal ones, limits, and angles in degrees, minutes and seconds. They need
  // a style each, as the host shows either a tolerance or limits and has one angular unit per
  // style.
  const std::vector<std::function<void(HostStyle&)>> changes{
      [](HostStyle& style) { style.setDimtol(true), style.setDimtp(0.1), style.setDimtm(0.1); },
      [](HostStyle& style) { style.setDimtol(true), style.setDimtp(0.1), style.setDimtm(0.05); },
      [](HostStyle& style) { style.setDimlim(true), style.setDimtp(0.2), style.setDimtm(0.1); },
      [](HostStyle& style) { style.setDimaunit(1), style.setDimadec(5); }};
  const auto nameOfCase = [](std::size_t i) { return KyString(L"Case " + std::to_wstring(i)); };
  for (std::size_t i = 0; i < changes.size(); ++i) {
    changes[i](*addRecord<HostStyle>(drawing, SymbolTable::DimStyle, nameOfCase(i)));
  }
  addLine();
  for (int trip = 0; trip < 2; ++trip) {
    comeBack(Dimension::In2D, trip == 0 ? drawing : *back);
    for (std::size_t i = 0; i < changes.size(); ++i) {
      SCOPED_TRACE(i);
      const auto* is = recordOf<HostStyle>(*back, SymbolTable::DimStyle, nameOfCase(i));
      const auto* was = recordOf<HostStyle>(drawing, SymbolTable::DimStyle, nameOfCase(i));
      // Ends the test before a missing style is dereferenced below.
      ASSERT_TRUE(is);
      using S = HostStyle;
      expectSame(*is, *was, &S::dimtol, &S::dimlim, &S::dimtp, &S::dimaunit, &S::dimadec);
      EXPECT_DOUBLE_EQ(is->dimtm(), was->dimtm());
      // Compares without rounding: if 0.1 and 0.1 came back apart in the last digit, the host
      // would show two tolerances where there was one.
      EXPECT_EQ(is->dimtp() == is->dimtm(), was->dimtp() == was->dimtm());  // the host shows the two as one
    }
  }
}

TEST_F(DimStyles, TheTextStyleComesBackWithTheHeightOfItsLetters) {
  // The height of the text style against the 0.5 of dimtxt: none fixed, the same, and a different
  // one. A fixed height overrides dimtxt in the host, so the three may need different treatment on
  // the way.
  const struct {
    const wchar_t* name;
    double height;
    const wchar_t* returned;
  } cases[] = {{L"Free", 0.0, L"Free"}, {L"Same", 0.5, L"Same"}, {L"Other", 0.7, L"Other"}};
  for (const auto& each : cases) {
    const auto text = addRecord<KyDbTextStyleTableRecord>(drawing, SymbolTable::TextStyle, each.name);
    text->setFont(L"Arial", true, false, 0, 0, 0);
    (void)text->setTextSize(each.height), (void)text->setXScale(0.8);
    const auto style = addRecord<HostStyle>(drawing, SymbolTable::DimStyle, each.name);
    style->setDimtxsty(text->objectId()), style->setDimtxt(0.5);
  }
  addLine();
  comeBack();
  for (const auto& each : cases) {
    EXPECT_EQ(nameOf(recordOf<HostStyle>(*back, SymbolTable::DimStyle, each.name)->dimtxsty()), each.returned);
  }
}

TEST_F(DimStyles, ADesignsStyleWithoutAFontOfItsOwnHasArial) {
  const KyDbObjectId text = importStyle(*addDgnStyle()).dimtxsty();
  // The id is opened below, so a null one has to end the test here.
  ASSERT_FALSE(text.isNull());
  KyString typeface;
  bool bold, italic;
  int unused;
  ASSERT_EQ(kydbPeek<KyDbTextStyleTableRecord>(text)->font(typeface, bold, italic, unused, unused, unused), Status::Ok);
  EXPECT_EQ(typeface, L"Arial");
}

// The drawing has a Standard from the start, as the lookup without any adding shows, so an import
// meets a style of that name. The height of 7.0 tells which of the two stayed.
TEST_F(DimStyles, TheDrawingsStyleTakesThePlaceOfTheSeedsOfThatName) {
  const auto standard = [](const Drawing& in) { return recordOf<HostStyle>(in, SymbolTable::DimStyle, L"Standard"); };
  Drawing::write<HostStyle>(standard(drawing)->objectId())->setDimtxt(7.0);
  addLine();
  comeBack();
  EXPECT_DOUBLE_EQ(standard(*back)->dimtxt(), 7.0);
}

TEST_F(DimStyles, FeetAndInchesShowTheSameLengthInAModelInMetres) {
  (void)drawing.database.setLunits(4);
  {
    const auto style = addHostStyle();
    style->setDimlunit(4), style->setDimalt(true), style->setDimaltf(25.4);
  }
  addLine();  // of ten inches
  const double length = onlyOf<KyDbLine>(comeBack()).endPoint().x;
  const HostStyle& is = hostStyle(*back);
  EXPECT_EQ(is.dimlunit(), 4);
  // The line may change its length with the unit, but length times dimlfac has to remain ten
  // inches: a line of 0.254 metres needs a factor of about 39.37.
  EXPECT_NEAR(length * is.dimlfac(), 10.0, 1e-6);
  // The second value is reckoned from the first, which is still ten, so its factor must not take
  // up the change of units as well.
  EXPECT_NEAR(is.dimaltf(), 25.4, 1e-9);
}

TEST_F(DimStyles, ArrowheadsOfAHostStyleKeepTheirShape) {
  addArrowheads();
  for (int trip = 0; trip < 2; ++trip) {
    comeBack(Dimension::In2D, trip == 0 ? drawing : *back);
    const HostStyle& is = hostStyle(*back);
    // Only the ring is checked by name, since the tick's name cannot pass through a design
    // unchanged.
    EXPECT_EQ(nameOf(is.dimblk1()), L"Ring");
    EXPECT_EQ(nameOf(is.dimldrblk()), L"_SMALL");
    for (const KyDbObjectId arrow : {is.dimblk1(), is.dimblk2()}) {
      // One entity goes in and one must come out, on the second trip too; a block wrapped or added
      // to on the way would fail here.
      ASSERT_EQ(entitiesOf(arrow).size(), 1u);
      EXPECT_TRUE(isNear(sizeOf(arrow), {1, 1, 0})) << nameOf(arrow).toUtf8();
    }
  }
}

TEST_F(DimStyles, ArrowheadsKeepTheirSizeInADrawingOfOtherUnits) {
  addArrowheads();
  ASSERT_EQ(exportDrawing(), Status::Ok);
  Drawing inMillimetres;
  ASSERT_EQ(importInSubUnits(target(), inMillimetres.database), Status::Ok);
  const HostStyle& is = hostStyle(inMillimetres);
  for (const KyDbObjectId arrow : {is.dimblk1(), is.dimblk2()}) {
    // Arrowhead blocks are drawn for an arrow size of one and scaled by dimasz, so the change of
    // units belongs to dimasz. Scaling the block too would count it twice.
    EXPECT_TRUE(isNear(sizeOf(arrow), {1, 1, 0}));
    // By block, the arrow takes the colour of the dimension it is part of. The colour 8 from
    // addArrowheads must therefore stay in dimclrd.
    EXPECT_TRUE(entitiesOf(arrow).front()->color().isByBlock());  // other styles have it too
  }
  EXPECT_TRUE(isNear(sizeOf(is.dimldrblk()), {0.25, 0.25, 0}));
}

TEST_F(DimStyles, AFilledLeaderArrowStaysBesideOtherArrowheads) {
  // Sets the dimensions' arrowheads and leaves dimldrblk null, which means a filled arrow for
  // leaders. The oblique stroke must not spread to it.
  ASSERT_EQ(addHostStyle()->setDimblk(L"_OBLIQUE"), Status::Ok);
  addLine();
  comeBack();
  EXPECT_EQ(nameOf(hostStyle(*back).dimblk2()), L"_OBLIQUE");
  EXPECT_TRUE(hostStyle(*back).dimldrblk().isNull());
}

TEST_F(DimStyles, AStyleWithoutATextStyleIsLetteredInTheStandardOne) {
  addHostStyle();
  addLine();
  comeBack();
  EXPECT_EQ(::nameOf(hostStyle(*back).dimtxsty()), L"Standard");
}

TEST_F(DimStyles, AStyleWithoutArrowsAndWithSignsAroundItsValueComesBack) {
  {
    const auto style = addHostStyle();
    ASSERT_EQ(style->setDimblk(L"_NONE"), Status::Ok);
    style->setDimldrblk(drawing.addBlock(L"Site$0$_NONE"));  // as that of a reference is called once it is bound
    style->setDimpost(L"%%c<>\\U+00B2");
  }
  addLine();
  comeBack();
  EXPECT_EQ(nameOf(hostStyle(*back).dimblk1()), L"_NONE");
  EXPECT_EQ(nameOf(hostStyle(*back).dimldrblk()), L"_NONE");
  // The codes come back as the characters they stand for: %%c as U+2205 and \U+00B2 as the raised
  // two.
  EXPECT_EQ(hostStyle(*back).dimpost(), L"\u2205<>\u00B2");
}

TEST_F(DimStyles, FeetInAModelInMetresPassThroughADrawingWithTheirTolerance) {
  const auto was = addDgnStyle();
  was->SetBooleanProp(true, 1054), was->SetUnitsProp(DimUnit::foot().toDgn(), DimUnit::inch().toDgn(), 1048);
  was->SetIntegerProp(static_cast<int>(DimValueFormat::MasterLabelDashSubLabel), 1066);
  // At 10000 to the metre, 254 is 0.0254 metres, one inch. It shows as 1.0 in dimtp, which counts
  // in the unit displayed, and has to be 254 again after the export.
  was->SetBooleanProp(true, 903), was->SetDoubleProp(254.0, 909);
  EXPECT_NEAR(importStyle(*was).dimtp(), 1.0, 1e-9);  // an inch
  const DimensionStyle is = exportStyle();
  EXPECT_NEAR(is.GetDoubleProp(304), 1.0, 1e-9);
  EXPECT_NEAR(is.GetDoubleProp(909), 254.0, 1e-6);
}

TEST_F(DimStyles, AnArrowheadThatWasChangedInTheDrawingHoldsOverTheRestoredOne) {
  const auto was = addDgnStyle();
  // The arguments are value, kind of template and number; the getter takes the kind first. The dot
  // of 713 can be seen in the drawing as an arrowhead, while 615 stands for what merely has to
  // survive the stay there.
  was->SetTemplateFlagProp(terminator::kDot, 1, 713), was->SetTemplateFlagProp(5, 3, 615);
  // A null dimblk1 is a real choice, the filled arrow, and must win over the dot that was
  // imported. Property 615 was not touched and has to return as it was.
  Drawing::write<HostStyle>(importStyle(*was).objectId())->setDimblk1(KyDbObjectId());
  const DimensionStyle is = exportStyle();
  EXPECT_EQ(is.GetTemplateFlagProp(1, 713), terminator::kArrow);
  EXPECT_EQ(is.GetTemplateFlagProp(3, 615), 5);
}

TEST_F(DimStyles, WhatWasChangedOrClearedInTheDrawingDoesNotReturn) {
  design.addDefinition(L"Tick", {design.line({0, 0, 0}, {2000, 1000, 0})});
  const auto was = addDgnStyle();
  was->SetIntegerProp(2, 704), was->SetStringProp(L"Tick", 701);
  was->SetCharProp(L'R', 606), was->SetCharProp(L'm', 607), was->SetIntegerProp(2, 716);
  const KyDbObjectId id = importStyle(*was).objectId();
  // The new name begins with that of the old cell, so a comparison of beginnings alone would take
  // the one for the other.
  const KyDbObjectId large = drawing.addBlock(L"TickLarge");
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{-1, 1, 0}), large);
  {
    const auto style = Drawing::write<HostStyle>(id);
    EXPECT_EQ(style->dimpost(), L"R<>m");
    EXPECT_TRUE(style->dimtix());
    // Clears the affixes and dimtix that the import brought, and gives the first end an arrowhead
    // of its own. None of the old design values may come back over these edits.
    style->setDimpost(L""), style->setDimtix(false), style->setDimsah(true), style->setDimblk1(large);
  }
  const DimensionStyle is = exportStyle();
  for (DimStyleProp number : {606, 607, 612, 617, 716}) EXPECT_EQ(is.GetIntegerProp(number), 0) << number;
  EXPECT_EQ(is.GetTemplateFlagProp(1, 713), terminator::kStroke);
  EXPECT_EQ(is.GetStringProp(730), L"TickLarge");
}

TEST_F(DimStyles, AStyleThatTheDrawingMustRenameKeepsItsTemplates) {
  MsDimStyle style;
  // The host allows no slash in a style's name, so the import has to choose another. The templates
  // must still be found under it.
  style.setName(L"1/4 scale");
  // The array counts from zero and the kinds from one, so templates[2] is read below as kind 3.
  style.templates[2].suffixSign = 5;
  ASSERT_EQ(style.writeToDgn(design.file(), MsDatabase()), Status::Ok);
  importStyle(*addDgnStyle());
  exportStyle();
  const V8Design written = V8Design::open(target());
  // Searches all styles by value, as the name may differ. Plan is never given the 5, so it cannot
  // stand in for the renamed style.
  EXPECT_TRUE(std::ranges::any_of(DimStyleCollection(written.file()),
                                  [](const auto& one) { return one->GetTemplateFlagProp(3, 615) == 5; }));
}

TEST_F(DimStyles, WhatIsNoNumberStaysOutOfTheDrawing) {
  const auto style = addDgnStyle();
  for (DimStyleProp number : {809, 304, 302}) style->SetDoubleProp(std::nan(""), number);
  const HostStyle& host = importStyle(*style);
  // Finite values take the place of NaN; 0.25 is the text height that addDgnStyle has anyway.
  EXPECT_EQ(std::tuple(host.dimtxt(), host.dimlfac(), host.dimcen()), std::tuple(0.25, 1.0, 0.0));
}

TEST_F(DimStyles, AOneSidedToleranceAndAffixesBesideASecondValueGoToTheirProperties) {
  {
    const auto style = addHostStyle();
    style->setDimtol(true), style->setDimtp(0.1), style->setDimalt(true), style->setDimpost(L"Ab<>Cd");
    style->setDimtxt(0.0);
  }
  const DimensionStyle style = exportStyle();
  EXPECT_TRUE(style.GetBooleanProp(904));
  // A plus tolerance of 0.1 at 10000 to the unit. dimtm was left alone, and the other side stays
  // exactly zero.
  EXPECT_DOUBLE_EQ(style.GetDoubleProp(909), 1000.0);
  EXPECT_EQ(style.GetDoubleProp(901), 0.0);
  // The property holds a single character, so of Ab and Cd only A and C remain.
  EXPECT_EQ(style.GetCharProp(622), L'A');
  EXPECT_EQ(style.GetCharProp(623), L'C');
  EXPECT_EQ(style.GetCharProp(612), 0);
  EXPECT_EQ(style.GetDoubleProp(711), 0.5);  // nothing is relative to a text without height
  EXPECT_EQ(style.GetDoubleProp(735), 1.0);
}

TEST_F(DimStyles, WhatIsCutFromItsAffixesIsTold) {
  addHostStyle()->setDimpost(L"%%c<> mm");
  addLine();
  EXPECT_EQ(
      notesOf([&] { EXPECT_EQ(exportDrawing(), Status::Ok); }),
      std::vector<KyString>{
          L"New dimensions will lack the prefix or suffix of their style: 1 (Plan). Those that are there keep it."});
}

TEST_F(DimStyles, TerminatorsSymbolsAndTemplatesOfADesignPassThroughADrawing) {
  design.addDefinition(L"Tick", {design.line({0, 0, 0}, {2000, 1000, 0})});
  const auto was = addDgnStyle();
  was->SetTemplateFlagProp(terminator::kDot, 1, 728);
  was->SetTemplateFlagProp(5, 3, 615);
  was->SetTemplateFlagProp(2, 12, 836);
  was->SetTemplateFlagProp(1, 12, 315);
  was->SetIntegerProp(terminator::kClosed, 729);
  was->SetIntegerProp(2, 709), was->SetStringProp(L"Tick", 706);
  was->SetIntegerProp(1, 733), was->SetCharProp(L'/', 731), was->SetFontProp(7, 732);
  was->SetIntegerProp(terminator::kStroke, 736);
  was->SetCharProp(L'~', 606), was->SetCharProp(L'm', 607), was->SetCharProp(0x2300, 608), was->SetIntegerProp(9, 603);
  const HostStyle& host = importStyle(*was);
  // Terminators that the host knows arrive as its own blocks: kClosed as _CLOSED and kStroke as
  // _OBLIQUE.
  EXPECT_EQ(nameOf(host.dimblk1()), L"_CLOSED");
  EXPECT_EQ(nameOf(host.dimldrblk()), L"_OBLIQUE");
  EXPECT_EQ(host.dimpost(), L"~<>m");

  const DimensionStyle is = exportStyle();
  // Reads the numbers both as integer and as string, whatever their type, because only the
  // agreement of the two sides counts.
  for (DimStyleProp number = 601; number <= 737; ++number) {
    EXPECT_EQ(is.GetIntegerProp(number), was->GetIntegerProp(number)) << number;
    EXPECT_EQ(is.GetStringProp(number), was->GetStringProp(number)) << number;
  }
  // Kinds run from one up to and including the count.
  for (std::uint32_t kind = 1; kind <= kDimTemplateCount; ++kind) {
    for (DimStyleProp number : {204, 210, 213, 315, 316, 610, 615, 710, 712, 713, 728, 801, 836}) {
      EXPECT_EQ(is.GetTemplateFlagProp(kind, number), was->GetTemplateFlagProp(kind, number)) << kind << ", " << number;
    }
  }
  // Fixed values beside the comparison above, which would also pass if both styles had lost them.
  for (DimStyleProp number : {713, 204, 210}) EXPECT_EQ(is.GetTemplateFlagProp(1, number), 1) << number;
}

TEST_F(DimStyles, ATerminatorCellIsScaledToTheTerminatorsSize) {
  design.addDefinition(L"Tick", {design.line({0, 0, 0}, {2000, 1000, 0})});
  const auto style = addDgnStyle();
  style->SetIntegerProp(2, 704), style->SetStringProp(L"Tick", 701);
  const HostStyle& host = importStyle(*style);

  ASSERT_FALSE(host.dimblk1().isNull());
  EXPECT_EQ(host.dimblk2(), host.dimblk1());
  const auto parts = entitiesOf(host.dimblk1());
  // The cell's own line comes first, then one added to x = -1 that joins the arrowhead to the
  // dimension line. The checks below rely on this order.
  ASSERT_EQ(parts.size(), 2u);
  KyDbExtents extents;
  ASSERT_EQ(parts[0]->getGeomExtents(extents), Status::Ok);
  // The block is measured in arrow sizes, so its extents are multiplied by dimasz to get metres.
  // The cell of 2000 by 1000 keeps its shape of two to one.
  EXPECT_NEAR(extents.maxPoint().x * host.dimasz(), 0.25, 1e-9);  // one text height wide, half of it high
  EXPECT_NEAR(extents.maxPoint().y * host.dimasz(), 0.125, 1e-9);
  EXPECT_EQ(KyDbLine::cast(parts[1])->endPoint().x, -1.0);

  const DimensionStyle is = exportStyle();
  // The cell returns under its own name and with sizes relative to the text height, 1.0 wide and
  // 0.5 high, not as a copy of the host's block.
  EXPECT_EQ(is.GetStringProp(701), L"Tick");
  EXPECT_NEAR(is.GetDoubleProp(735), 1.0, 1e-6);
  EXPECT_NEAR(is.GetDoubleProp(711), 0.5, 1e-6);
}

TEST_F(DimStyles, TheValueIsShownInTheUnitThatTheStyleAsksFor) {
  const auto style = addDgnStyle();
  style->SetIntegerProp(static_cast<int>(DimValueFormat::Sub), 1066);
  style->SetAccuracyProp(4, 1001);
  style->SetIntegerProp(1, 831);
  style->SetDoubleProp(-0.25, 206);
  const HostStyle& host = importStyle(*style);
  // Metres in the drawing and millimetres on show need a factor of 1000. Imported in millimetres
  // at the end of the test, the same style needs none.
  EXPECT_DOUBLE_EQ(host.dimlfac(), 1000.0);
  // With dimlunit 5, fractions, dimdec is a power of two: 3 means eighths.
  EXPECT_EQ(std::tuple(host.dimlunit(), host.dimdec(), host.dimfrac()), std::tuple(5, 3, 0));
  EXPECT_TRUE(host.dimfxlenOn());
  // Lengths relative to the text become absolute: 0.25 times the text height of 0.25 is 0.0625,
  // and the minus sign set above is gone. In the same way 0.625 is two and a half text heights.
  EXPECT_DOUBLE_EQ(host.dimfxlen(), 0.0625);
  EXPECT_DOUBLE_EQ(host.dimdli(), 0.625);

  Drawing inMillimetres;
  ASSERT_EQ(importInSubUnits(path(L"design.dgn"), inMillimetres.database), Status::Ok);
  EXPECT_DOUBLE_EQ(hostStyle(inMillimetres).dimlfac(), 1.0);
}

TEST_F(DimStyles, AnIncompleteRestoreRecordGivesCharactersButNoFlags) {
  const auto was = addDgnStyle();
  was->SetIntegerProp(1, 733), was->SetCharProp(L'/', 731);
  was->SetTemplateFlagProp(terminator::kDot, 2, 713);
  importStyle(*was);
  KyDbObjectId id;
  ASSERT_EQ(kydbPeek<KyDbDictionary>(drawing.database.namedObjectsId())->getAt(L"MS_DIMSTYLE", id), Status::Ok);
  // The id is input and output at once: it opens the dictionary before getAt overwrites it with
  // the style's record.
  ASSERT_EQ(kydbPeek<KyDbDictionary>(id)->getAt(L"Plan", id), Status::Ok);
  std::vector<KyDbXrecordItem> items = kydbPeek<KyDbXrecord>(id)->items();
  // Fixes the length of the record. Whoever adds an item to it has to change this number.
  ASSERT_EQ(items.size(), 57u);
  // One item short, the record no longer counts for flags: 733 falls to 0 and the dot to an arrow.
  // The character of 731 is still taken from it.
  items.pop_back();
  (void)Drawing::write<KyDbXrecord>(id)->setItems(items);

  const DimensionStyle is = exportStyle();
  EXPECT_EQ(is.GetCharProp(731), L'/');
  EXPECT_EQ(is.GetIntegerProp(733), 0);
  EXPECT_EQ(is.GetTemplateFlagProp(2, 713), terminator::kArrow);
}

TEST_F(DimStyles, TheDrawingsLeaderDefaultsGoIntoEveryStyle) {
  auto defaults = std::make_unique<KyDbXrecord>();
  (void)defaults->setItems({{62, std::int16_t{3}}, {65, std::int16_t{1}}, {72, std::int16_t{1}}});
  // The record belongs to the drawing and not to a style, and Plan sets nothing itself, so the
  // values below show that the export carried the defaults into it.
  Drawing::write<KyDbDictionary>(drawing.database.namedObjectsId())->setAt(L"PexoDim", std::move(defaults));
  addHostStyle();
  const DimensionStyle style = exportStyle();
  for (const auto& [number, value] : {std::pair{409, 4}, {408, 1}, {405, 1}, {402, 2}, {401, 8}}) {
    EXPECT_EQ(style.GetIntegerProp(number), value) << number;
  }
}

// Stays within the design: properties are read into a record, written as a second style and read
// again. There is no Replace, because readFromDgn takes the style as it is in memory.
TEST_F(DimStyles, PropertiesKeepWhatTheRecordHasRoomFor) {
  const struct {
    DimStyleProp number;
    std::int32_t given, kept;
  } kCases[] = {{101, 300, 44}, {110, 2, 0},  {401, 29, 13}, {704, 6, 2},  {835, 0, 0},  {839, 5, 1},
                {1026, 0, 0},   {1066, 7, 0}, {1068, 5, 5},  {1070, 0, 0}, {1071, 3, 3}, {1072, 3, 1}};
  const auto was = addDgnStyle();
  for (const auto& each : kCases) was->SetIntegerProp(each.given, each.number);
  // Cut off and not rounded: 2.9 has to read 2.0.
  was->SetDoubleProp(2.9, 1021);
  // No value is expected for this one; reading and writing only have to succeed in spite of it.
  was->SetDoubleProp(std::nan(""), 1013);
  // The last two numbers give the length in metres as a fraction: 3048 over 10000 is a foot, 254
  // over 10000 an inch.
  was->SetUnitsProp({1, 1, 10000, 3048, L"ft"}, {1, 1, 10000, 254, L"in"}, 1053);

  const MsDatabase file;
  MsDimStyle record;
  ASSERT_EQ(record.readFromDgn(*was, file), Status::Ok);
  EXPECT_EQ(record.secondarySubUnit.code, unitsystem::kEnglish);
  // Under a name of its own, the record is stored beside Plan.
  record.setName(L"Copy");
  ASSERT_EQ(record.writeToDgn(design.file(), file), Status::Ok);
  const auto is = DimensionStyle::GetByID(record.getDgnElementId(), design.file());
  for (const auto& each : kCases) EXPECT_EQ(is->GetIntegerProp(each.number), each.kept) << each.number;
  EXPECT_EQ(is->GetDoubleProp(1021), 2.0);
  EXPECT_EQ(is->GetStringProp(1051), L"in");
}

}  // namespace
