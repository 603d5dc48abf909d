// Every setting that dimensions have goes through a V8 file, twice: given to a style, to a dimension under a plain
// style, and to a dimension whose style says otherwise. What counts is what the host draws anew from it.
#include "tests/support/line_style_translator.h"
#include "tests/support/notes.h"
#include "tests/v8/dimension/dimension_fixture.h"

namespace {

using Settings = KyDbDimSettings;
using Change = std::function<void(Settings&)>;

// Rotation 0 measures along x alone, so this one reads 40 although its points also lie 5 apart in
// y.
std::unique_ptr<KyDbDimension> along() {
  return std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d{0, 0, 0}, KyGePoint3d{40, 5, 0},
                                                KyGePoint3d{12, 20, 0});
}
// The text goes to x = 70, well past the extension lines at 0 and 40, and 10 above the dimension
// line at y = 20.
std::unique_ptr<KyDbDimension> moved() {
  auto dimension = along();
  dimension->setTextPosition({70, 30, 0});
  return dimension;
}
// A span of 4 in place of 40 leaves little room between the extension lines, which is where
// setDimtofl matters.
std::unique_ptr<KyDbDimension> tight() {
  return std::make_unique<KyDbRotatedDimension>(0.0, KyGePoint3d{0, 0, 0}, KyGePoint3d{4, 5, 0}, KyGePoint3d{2, 20, 0});
}
// The legs run from (1, 1) by (20, 3) and by (0, 10), which makes about 81.469 degrees. As that is
// no whole number, a change of places or of angular unit shows in the text.
std::unique_ptr<KyDbDimension> angle() {
  return std::make_unique<KyDb3PointAngularDimension>(KyGePoint3d{1, 1, 0}, KyGePoint3d{21, 4, 0},
                                                      KyGePoint3d{1, 11, 0}, KyGePoint3d{41, 41, 0});
}
// From the centre to the point on the curve it is 12 across and 16 up, so the radius is 20.
std::unique_ptr<KyDbDimension> radius() {
  return std::make_unique<KyDbRadialDimension>(KyGePoint3d{1, 1, 0}, KyGePoint3d{13, 17, 0}, 10);
}
std::unique_ptr<KyDbDimension> ordinate() {
  return std::make_unique<KyDbOrdinateDimension>(true, KyGePoint3d{10, 15, 0}, KyGePoint3d{35, 40, 0});
}

void none(Settings&) {}
// The \X sends what follows it below the dimension line, and the second value with it. With
// setDimalt alone the export tells of a lost place, as the last row of the next test expects.
void alternate(Settings& s) { s.setDimalt(true), s.setDimpost(L"<>\\X"); }
// The two deviations differ on purpose of the picture: they stand as two lines of text, where
// equal ones make a single plus-minus value. For a measured 40 they mean +0.13 and -0.26.
void tolerance(Settings& s) { s.setDimtol(true), s.setDimtp(0.13), s.setDimtm(0.26); }
// Limits replace the measured value by its two bounds, here 40.13 and 39.74 for 40.
void limits(Settings& s) { s.setDimlim(true), s.setDimtp(0.13), s.setDimtm(0.26); }
// The factor turns the measured 40 into 24.5, which is two feet and half an inch, so there is a
// fraction for setDimfrac to arrange. Four places stand for sixteenths here.
void architectural(Settings& s) { s.setDimlunit(4), s.setDimdec(4), s.setDimlfac(0.6125), s.setDimzin(3); }
void fractional(Settings& s) { s.setDimlunit(5), s.setDimdec(4), s.setDimlfac(0.6125); }
// With degrees, minutes and seconds as the unit, four places reach down to the seconds.
void minutes(Settings& s) { s.setDimaunit(1), s.setDimadec(4); }
void places(Settings& s) { s.setDimadec(3); }
// A value of 3 keeps zero inches and drops zero feet. Rows in feet and inches need it, because
// setDimlunit(4) without it brings a note about DIMZIN.
void inches(Settings& s) { s.setDimzin(3); }

struct Case {
  // Goes into the trace of a failure and is not looked up, so two rows may share it.
  const char* what;
  // A function and not a finished dimension, because a row needs three of them at the start and
  // another after each trip.
  std::unique_ptr<KyDbDimension> (*make)();
  // Goes to the style in all three variants, also where the value itself is given to the
  // dimension.
  Change beside;  // what makes the setting show
  Change value;
  Change other;  // of the style that the dimension goes against
};

// The type comes from the setter alone, since std::type_identity_t keeps the second argument out
// of the deduction. That lets a row write 2 for a setter that takes a double.
template <class Value>
Change to(Status (Settings::*set)(const Value&), const std::type_identity_t<Value>& value) {
  // Captured by copy, because the value may be a temporary that is gone before the row is used.
  // The status of the setter is dropped.
  return [=](Settings& settings) { (settings.*set)(value); };
}

}  // namespace

// The name is put together from the arguments as they are spelled, such as "setDimexe 2 of along".
// It is one string literal, so the pointer in the row stays valid.
#define KEEPS(make, beside, setting, value, other) \
  Case { #setting " " #value " of " #make, make, beside, to(&Settings::setting, value), to(&Settings::setting, other) }

TEST_P(V8Dimensions, EverySettingHoldsWhateverTheStyleSays) {
  const WithLineStyleTranslator translator;
  // A size of 0 leaves the height to the dimension, while 4 fixes it in the text style and so
  // overrules setDimtxt. The size also decides the flag after the font name, so the two styles
  // differ in font, height and width.
  const auto addText = [&](const wchar_t* name, double size, double width) {
    const auto text = addRecord<KyDbTextStyleTableRecord>(*source, SymbolTable::TextStyle, name);
    text->setFont(L"Arial", size > 0.0, false, 0, 0, 0);
    (void)text->setTextSize(size), (void)text->setXScale(width);
    return text->objectId();
  };
  const KyDbObjectId wide = addText(L"Wide", 0, 1.2), fixed = addText(L"Fixed", 4, 0.8);
  const KyDbObjectId dashes = addLinetype(*source, L"Long", {3, -1}), dots = addLinetype(*source, L"Short", {1, -1});
  const KyCmColor red = KyCmColor::fromIndex(1), grey = KyCmColor::fromIndex(8);
  // Both extension lines get the same linetype, as a row of KEEPS could set just one of them.
  const auto lines = [](KyDbObjectId id) { return [=](Settings& s) { s.setDimltex1(id), s.setDimltex2(id); }; };
  const auto level = [](bool is) { return [=](Settings& s) { s.setDimtih(is), s.setDimtoh(is); }; };
  // Zero switches the fixed length off and does not ask for lines of no length: ofLength(0)
  // against ofLength(2) tests that a dimension can have whole lines under a style that shortens
  // them.
  const auto ofLength = [](double length) {
    return [=](Settings& s) { s.setDimfxlenOn(length > 0), s.setDimfxlen(length); };
  };
  // Value and other have to differ, or the third variant would pass without the dimension's own
  // value. Where a setting shows only together with others, those stand in the second place:
  // setDimtfac, for one, needs limits, since it scales the text of tolerances and limits. The
  // first row changes nothing and tells whether a plain dimension survives at all.
  const Case cases[] = {
      {"nothing", along, none, none, none},
      KEEPS(along, none, setDimclrd, red, grey),
      KEEPS(ordinate, none, setDimclrd, red, grey),
      KEEPS(along, none, setDimclre, red, grey),
      KEEPS(ordinate, none, setDimclre, red, grey),
      KEEPS(along, none, setDimclrt, red, grey),
      KEEPS(along, none, setDimclrt, KyCmColor::fromIndex(0), grey),
      KEEPS(along, limits, setDimtfac, 0.6, 1.0),
      KEEPS(along, none, setDimlwd, 30, 50),
      KEEPS(along, none, setDimlwe, 30, 50),
      KEEPS(along, none, setDimltype, dashes, dots),
      {"extension linetype", along, none, lines(dashes), lines(dots)},
      {"extension linetype", ordinate, none, lines(dashes), lines(dots)},
      KEEPS(along, none, setDimse1, true, false),
      KEEPS(along, none, setDimse2, true, false),
      KEEPS(along, none, setDimse1, false, true),
      KEEPS(angle, none, setDimse1, true, false),
      KEEPS(angle, none, setDimse2, true, false),
      KEEPS(angle, none, setDimse2, false, true),
      KEEPS(tight, none, setDimtofl, true, false),
      KEEPS(tight, none, setDimtofl, false, true),
      KEEPS(along, none, setDimtix, true, false),
      KEEPS(along, none, setDimtix, false, true),
      KEEPS(along, none, setDimexe, 2, 3),
      KEEPS(along, none, setDimexo, 1.5, 3),
      {"fixed extension lines", along, none, ofLength(4), ofLength(2)},
      {"whole extension lines", along, none, ofLength(0), ofLength(2)},
      KEEPS(along, none, setDimtxt, 3, 4),
      KEEPS(along, none, setDimtxsty, wide, fixed),
      KEEPS(along, none, setDimtxsty, fixed, wide),
      KEEPS(along, to(&Settings::setDimscale, 2), setDimtxsty, fixed, wide),
      KEEPS(along, to(&Settings::setDimtad, 1), setDimgap, 1.1, 2.2),
      KEEPS(along, none, setDimgap, -1.1, 2.2),
      KEEPS(along, none, setDimgap, 1.1, -2.2),
      KEEPS(along, none, setDimtad, 0, 1),
      KEEPS(along, none, setDimtad, 1, 2),
      KEEPS(along, none, setDimtad, 2, 0),
      KEEPS(along, none, setDimjust, 0, 1),
      KEEPS(along, none, setDimjust, 1, 2),
      KEEPS(along, none, setDimjust, 2, 0),
      KEEPS(along, none, setDimtmove, 0, 1),
      KEEPS(along, none, setDimtmove, 1, 2),
      KEEPS(along, none, setDimtmove, 2, 0),
      {"level text", angle, none, level(true), level(false)},
      {"turned text", angle, none, level(false), level(true)},
      KEEPS(along, none, setDimscale, 2, 3),
      KEEPS(along, none, setDimlfac, 2, 3),
      KEEPS(along, none, setDimlunit, 1, 2),
      KEEPS(along, inches, setDimlunit, 2, 4),
      KEEPS(along, inches, setDimlunit, 3, 2),
      KEEPS(along, inches, setDimlunit, 4, 5),
      KEEPS(along, inches, setDimlunit, 5, 3),
      KEEPS(along, inches, setDimlunit, 6, 3),
      KEEPS(along, none, setDimdec, 4, 1),
      KEEPS(along, architectural, setDimfrac, 0, 1),
      KEEPS(along, architectural, setDimfrac, 1, 2),
      KEEPS(along, architectural, setDimfrac, 2, 0),
      KEEPS(along, fractional, setDimfrac, 2, 0),
      KEEPS(along, none, setDimdsep, L',', L'.'),
      KEEPS(along, none, setDimdsep, L'.', L','),
      KEEPS(along, none, setDimzin, 8, 4),
      KEEPS(along, to(&Settings::setDimlfac, 0.01), setDimzin, 4, 0),
      KEEPS(angle, places, setDimaunit, 0, 1),
      KEEPS(angle, minutes, setDimaunit, 1, 0),
      KEEPS(angle, places, setDimaunit, 3, 0),
      KEEPS(angle, none, setDimadec, 2, 1),
      KEEPS(angle, minutes, setDimadec, 6, 3),
      KEEPS(angle, places, setDimazin, 2, 0),
      KEEPS(angle, places, setDimazin, 0, 2),
      KEEPS(along, none, setDimpost, L"~<>m", L"<>k"),
      KEEPS(along, alternate, setDimapost, L"~[]i", L"[]k"),
      {"a second value", along, none, alternate, none},
      {"no second value", along, none, [](Settings& s) { s.setDimalt(false), s.setDimpost(L"<>m"); }, alternate},
      KEEPS(along, alternate, setDimaltu, 1, 2),
      KEEPS(along, alternate, setDimaltu, 5, 2),
      KEEPS(along, alternate, setDimaltd, 3, 1),
      KEEPS(along, alternate, setDimaltf, 3.28084, 0.5),
      KEEPS(along, alternate, setDimaltz, 8, 0),
      KEEPS(along, alternate, setDimaltz, 0, 8),
      {"a tolerance", along, none, tolerance, none},
      KEEPS(along, tolerance, setDimtol, false, true),
      KEEPS(along, tolerance, setDimlim, true, false),
      KEEPS(along, tolerance, setDimtp, 0.5, 1.5),
      KEEPS(along, tolerance, setDimtm, 0.13, 1.5),
      KEEPS(along, tolerance, setDimtdec, 3, 1),
      {"a symmetric tolerance beside a second value", along, alternate,
       [](Settings& s) { tolerance(s), s.setDimtm(0.13); }, none},
      {"a moved text of two heights", moved, none, tolerance, none},
      {"a moved text of two lines", moved, none, alternate, none},
      {"a moved text with a fraction", moved, inches, [](Settings& s) { fractional(s), s.setDimfrac(0); }, none},
      KEEPS(along, tolerance, setDimtfac, 0.5, 0.7),
      KEEPS(along, none, setDimasz, 1.5, 4),
      KEEPS(radius, none, setDimcen, 0, 1),
      KEEPS(radius, none, setDimcen, -1.3, 0),
  };

  // The order is that of the texts in kHow, which are picked by the number of the enumerator.
  enum class Given { ToTheStyle, ToTheDimension, AgainstTheStyle };
  struct Made {
    std::string what;
    // Refers into the table of cases, which therefore has to outlive this list.
    const Case& of;
    // The style is null unless it carries the value itself; the loop below goes by that to decide
    // whether to make a dimension anew.
    KyDbObjectId id, style;
  };
  std::vector<Made> all;
  for (const Case& each : cases) {
    for (const Given given : {Given::ToTheStyle, Given::ToTheDimension, Given::AgainstTheStyle}) {
      // The list grows by one for each style, so its size gives names without duplicates: S0 to S2
      // for the first case, S3 to S5 for the second.
      const auto style = addRecord<KyDbDimStyleTableRecord>(*source, SymbolTable::DimStyle,
                                                            L"S" + KyString(std::to_wstring(all.size())))
                             ->objectId();
      {
        // The inner braces end the write access to the style before a dimension takes it.
        const auto settings = Drawing::write<KyDbDimStyleTableRecord>(style);
        each.beside(*settings);
        // A style gets the value, its opposite or, for a dimension with a value of its own,
        // neither.
        if (given != Given::ToTheDimension) (given == Given::ToTheStyle ? each.value : each.other)(*settings);
      }
      auto dimension = each.make();
      dimension->setStyle(style);
      // The same change works on a dimension and on a style record, as both are Settings. In the
      // first variant the dimension is left without a value of its own and has to show that of its
      // style.
      if (given != Given::ToTheStyle) each.value(*dimension);
      (void)dimension->transformBy(plane());
      static constexpr const char* kHow[] = {" in a style", " of its own", " against its style"};
      all.push_back({std::string(each.what) + kHow[static_cast<int>(given)], each, source->add(std::move(dimension)),
                     given == Given::ToTheStyle ? style : KyDbObjectId()});
    }
  }

  // Keeps the first drawing alive during the second trip. The ids in the list belong to it, and
  // both rounds compare with it, so that small losses cannot add up unseen.
  std::unique_ptr<Drawing> original;
  for (int round = 1; round <= 2; ++round) {
    std::vector<const KyDbEntity*> made;
    // A note that begins this way says that a setting was lost, and no row of the table may cause
    // one. The trip runs inside the call, which fills the list of entities as it goes.
    for (const KyString& note : notesOf([&] { made = trip(); }))
      EXPECT_FALSE(note.startsWith(L"Dimensions")) << note.toUtf8();
    // What follows pairs the two lists by index, so with a different count it would compare
    // strangers.
    ASSERT_EQ(made.size(), all.size());
    // What is made anew goes into a block of its own. Among the other dimensions it would take
    // part in the second trip and upset the count above.
    const KyDbObjectId block = back->addBlock(L"New");
    for (std::size_t i = 0; i < all.size(); ++i) {
      SCOPED_TRACE(all[i].what + ", trip " + std::to_string(round));
      const auto& before = *kydbPeek<KyDbDimension>(all[i].id);
      const auto& after = *KyDbDimension::cast(made[i]);
      EXPECT_EQ(value(after), value(before));
      EXPECT_TRUE(showSame(before, after, Drawn::Anew));
      // These three are compared as values too, because two different placements of a text can
      // give the same picture.
      EXPECT_EQ(after.dimtix(), before.dimtix());
      EXPECT_EQ(after.dimtad(), before.dimtad());
      EXPECT_EQ(after.dimtmove(), before.dimtmove());
      // Under the other two variants the style does not hold the value, so a new dimension would
      // rightly look different.
      if (all[i].style.isNull()) continue;
      // It has no settings of its own, so what it shows must come from the style that was read
      // back. This tells a style that arrived whole from one whose dimensions merely carry the
      // values as overrides.
      auto fresh = all[i].of.make();
      // The style is found by its name, as its id belongs to the first drawing.
      fresh->setStyle(
          recordOf<KyDbDimStyleTableRecord>(*back, SymbolTable::DimStyle, ::nameOf(all[i].style))->objectId());
      (void)fresh->transformBy(plane());
      const auto& inStyle = *kydbPeek<KyDbDimension>(back->add(std::move(fresh), block));
      EXPECT_EQ(value(inStyle), value(before)) << "when made anew";
      EXPECT_TRUE(showSame(before, inStyle, Drawn::Anew)) << "when made anew";
    }
    // The first drawing has to be moved away before the one read back takes its place, or the
    // assignment would destroy what the ids refer to.
    if (round == 1) original = std::move(source), source = std::move(back);
  }
}
#undef KEEPS

// The list of them is the one that the export walks; each shows only under its own condition.
TEST_P(V8Dimensions, SettingsThatADesignLacksAreToldByName) {
  // Each call makes a trip of its own. The brackets belong to the search, so that a name does not
  // match as a part of a longer one.
  const auto hasNote = [&](const KyString& name) {
    const std::vector<KyString> notes = notesOf([&] { trip(); });
    return std::ranges::any_of(notes, [&](const KyString& note) {
      return note.startsWith(L"Dimensions will change when they are edited") && note.contains(L"(" + name + L")");
    });
  };
  struct Lost {
    const wchar_t* name;
    std::unique_ptr<KyDbDimension> (*make)();
    Change change;
  };
  // Several rows are close to ones that pass above and lack one thing: setDimtih without
  // setDimtoh, setDimlunit(4) without inches, two places of minutes in place of four, a second
  // value without its \X.
  for (const Lost& each : {
           Lost{L"DIMSD1", along, to(&Settings::setDimsd1, true)},
           Lost{L"DIMDLE", along, to(&Settings::setDimdle, 1.5)},
           Lost{L"DIMTIH", angle, to(&Settings::setDimtih, true)},
           Lost{L"DIMTAD", along, to(&Settings::setDimtad, 3)},
           Lost{L"DIMJUST", along, to(&Settings::setDimjust, 4)},
           Lost{L"DIMATFIT", along, to(&Settings::setFitOption, 1)},
           Lost{L"DIMZIN", along, to(&Settings::setDimlunit, 4)},
           Lost{L"DIMADEC", angle, [](Settings& s) { s.setDimaunit(1), s.setDimadec(2); }},
           Lost{L"DIMALTRND", along, [](Settings& s) { alternate(s), s.setDimaltrnd(5); }},
           Lost{L"DIMTZIN", along, [](Settings& s) { tolerance(s), architectural(s), s.setDimtdec(4); }},
           Lost{L"the place of the alternate value", along, to(&Settings::setDimalt, true)},
       }) {
    for (bool isOfStyle : {false, true}) {
      // The dimension of the row before would otherwise go through the file as well, and its note
      // could be taken for this one.
      startOver();
      auto dimension = each.make();
      const auto style = addRecord<KyDbDimStyleTableRecord>(*source, SymbolTable::DimStyle, L"Own")->objectId();
      dimension->setStyle(style);
      if (isOfStyle) {
        each.change(*Drawing::write<KyDbDimStyleTableRecord>(style));
      } else {
        each.change(*dimension);
      }
      source->add(std::move(dimension));
      EXPECT_TRUE(hasNote(each.name)) << KyString(each.name).toUtf8() << isOfStyle;
    }
  }
  // Here the loss lies in how a single dimension is arranged and not in a setting of its style, so
  // there is no variant for the style and each is made just once.
  struct Arranged {
    const wchar_t* name;
    std::unique_ptr<KyDbDimension> dimension;
  };
  // The move has to be spelled out: the result of a comma expression is not moved from by itself,
  // and a unique_ptr cannot be copied.
  const auto arranged = [](auto dimension, const auto& change) { return change(*dimension), std::move(dimension); };
  Arranged all[] = {
      {L"a single turned arrow", arranged(along(), [](auto& d) { d.setArrowFlip1(true); })},
      {L"turned arrows beside DIMTIX",
       arranged(along(), [](auto& d) { d.setArrowFlip1(true), d.setArrowFlip2(true), d.setDimtix(true); })},
      {L"a moved text of an ordinate", arranged(ordinate(),
                                                [](auto& d) {
                                                  // The leader ends at (35, 40), so this takes the
                                                  // text away from where it would stand by itself.
                                                  d.setTextPosition({31, 47, 0});
                                                })},
      {L"an arc sign in front of its text",
       std::make_unique<KyDbArcDimension>(KyGePoint3d{0, 0, 0}, KyGePoint3d{20, 0, 0}, KyGePoint3d{-12, 16, 0},
                                          KyGePoint3d{0, 30, 0})},
      {L"the jog of a radius",
       std::make_unique<KyDbRadialDimensionLarge>(KyGePoint3d{0, 0, 0}, KyGePoint3d{60, 80, 0}, KyGePoint3d{40, 50, 0},
                                                  KyGePoint3d{50, 65, 0})},
  };
  for (Arranged& each : all) {
    startOver();
    source->add(std::move(each.dimension));
    EXPECT_TRUE(hasNote(each.name)) << KyString(each.name).toUtf8();
  }
}
