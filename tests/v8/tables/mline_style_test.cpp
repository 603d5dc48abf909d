
/*
 * Checks multiline styles on their way through V8 files: a style of the drawing goes out and comes
 * back, and styles made in a design are imported. Results are looked up by name in the drawing's
 * multiline dictionary and read line by line. The cases centre on limits: how many lines survive,
 * which cap angles are possible, and what a line looks like when its profile's look does not
 * count.
 */
#include "data/v8_design.h"
#include "platform/dgn/tables/multiline_style.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/host/geometry/ge.h"
#include "tests/support/line_style_translator.h"
#include "tests/support/table_records.h"
#include "tests/support/v8_round_trip.h"

namespace {

// Reads one line of a style when it is constructed, so a test can ask for a single property in one
// expression. If the index is wrong the expectation fails and the defaults remain.
struct Element {
  double offset = 0.0;
  KyCmColor color;
  KyDbObjectId linetype;
  Element(const KyDbMlineStyle& style, int index) {
    EXPECT_EQ(style.getElementAt(index, offset, color, linetype), Status::Ok);
  }
};

class MLineStyles : public V8RoundTrip {
 protected:
  // The reference points into the drawing's database, so it must not be used after that drawing is
  // gone.
  static const KyDbMlineStyle& styleOf(const Drawing& in, const KyString& name) {
    KyDbObjectId id;
    if (failed(kydbPeek<KyDbDictionary>(in.database.mlineStyleDictionaryId())->getAt(name, id))) {
      throw std::runtime_error("no multiline style " + name.toUtf8());
    }
    return *kydbPeek<KyDbMlineStyle>(id);
  }
};

TEST_F(MLineStyles, AHostStyleComesBackWithItsFirstSixteenLines) {
  const WithLineStyleTranslator translator;
  const KyDbObjectId fence = addLinetype(drawing, L"Fence", {0.5, -0.25});
  auto wall = std::make_unique<KyDbMlineStyle>();
  wall->setName(L"Wall");
  wall->setFilled(true);
  wall->setFillColor(KyCmColor::fromIndex(3));
  wall->setStartAngle(60 * kDegree);
  wall->setStartRoundCap(true);
  wall->setEndInnerArcs(true);
  wall->setEndSquareCap(true);
  wall->setShowMiters(true);
  for (int i = 0; i < 20; ++i) wall->addElement(1.0 - 0.25 * i, KyCmColor::fromIndex(i + 1), fence);
  // The dictionary takes over the style; its id also makes it the current one, which has to
  // survive the trip too.
  drawing.database.setCmlstyleID(Drawing::write<KyDbDictionary>(drawing.database.mlineStyleDictionaryId())
                                     ->setAt(L"Wall", std::move(wall))
                                     ->objectId());
  drawing.add(std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d{10, 0, 0}));

  comeBack();
  const KyDbMlineStyle& is = styleOf(*back, L"Wall");
  EXPECT_EQ(back->database.cmlstyleID(), is.objectId());
  EXPECT_TRUE(is.filled() && is.startRoundCap() && is.endInnerArcs() && is.endSquareCap() && is.showMiters());
  EXPECT_FALSE(is.startInnerArcs() || is.startSquareCap() || is.endRoundCap());
  EXPECT_EQ(is.fillColor().colorIndex(), 3);
  EXPECT_DOUBLE_EQ(is.startAngle(), 60 * kDegree);
  // Not set above, unlike the start angle, so the default has to come back.
  EXPECT_DOUBLE_EQ(is.endAngle(), 90 * kDegree);
  ASSERT_EQ(is.numElements(), 16);
  EXPECT_DOUBLE_EQ(Element(is, 1).offset, 0.75);
  EXPECT_EQ(Element(is, 1).color.colorIndex(), 2);
  EXPECT_EQ(nameOf(Element(is, 1).linetype), L"Fence");
}

TEST_F(MLineStyles, CapsAreHeldToTheHostsAnglesAndLinesWithoutALookArePlain) {
  // Pairs of the design's angle and the one expected, in degrees. Angles are first brought into a
  // half turn, then held between 15 and 165: 190 becomes 10 and then 15, and -30 becomes 150.
  const std::pair<int, int> kAngles[] = {{10, 15}, {170, 165}, {190, 15}, {-30, 150}, {90, 90}};
  V8Design design;
  for (const auto& [angle, expected] : kAngles) {
    const auto style = MultilineStyle::Create(L"S" + std::to_wstring(angle), design.file());
    style->SetOrgAngle(angle * kDegree);
    MultilineProfile profile;
    // Colour 3 and style 2 are set but must not show: the imported line is expected in colour 7
    // and Continuous.
    profile.SetColor(3);
    profile.SetLinestyle(2);
    ASSERT_TRUE(succeeded(style->InsertProfile(profile)) && succeeded(style->Add()));
  }
  design.add(design.line({0, 0, 0}, {10000, 0, 0}));
  ASSERT_EQ(import(design), Status::Ok);

  for (const auto& [angle, expected] : kAngles) {
    EXPECT_NEAR(styleOf(drawing, L"S" + std::to_wstring(angle)).startAngle() / kDegree, expected, 1e-9) << angle;
  }
  const Element line(styleOf(drawing, L"S90"), 0);
  EXPECT_EQ(line.color.colorIndex(), 7);
  EXPECT_EQ(nameOf(line.linetype), L"Continuous");
}

}  // namespace
