// Which of the host's units and formats stand for the units of a design model.
#include "core/values/units.h"
#include "tests/support/module_fixture.h"

namespace {

using HostUnits = ModuleFixture;
constexpr double kFoot = 0.3048, kInch = 0.0254;

TEST_F(HostUnits, ANearScaleMatchesOnlyWhenTheHostConvertsUnits) {
  // About 0.3048006 m, so it is 0.6 micrometres longer than the foot of 0.3048 m and no exact
  // match for it.
  constexpr double kSurveyFoot = 1200.0 / 3937.0;
  int unit = 0;
  EXPECT_FALSE(findUnitByScale(kSurveyFoot, unit));
  EXPECT_DOUBLE_EQ(unitConversionToMeters(kSurveyFoot, 2), kInch);  // what stands in for an unknown unit
  hostServices().setSystemVariable(L"DGNIMPORTUNITCONVERSION", 0);
  EXPECT_FALSE(findUnitByScale(kSurveyFoot, unit));
  hostServices().setSystemVariable(L"DGNIMPORTUNITCONVERSION", 1);
  EXPECT_TRUE(findUnitByScale(kSurveyFoot, unit));
  // Once a unit is found, the scale that was passed in comes back, and not the 0.3048 of the unit
  // it matched.
  EXPECT_DOUBLE_EQ(unitConversionToMeters(kSurveyFoot, 2), kSurveyFoot);
  EXPECT_DOUBLE_EQ(unitConversionToMeters(kSurveyFoot, 4), kInch);  // feet and inches count in inches
}

TEST_F(HostUnits, OnlyInchesMakeAFormatOfFeetAndInches) {
  // The unit that is drawn in decides: the master unit if masterUnits is set, or else the sub
  // unit. A foot as master unit counts as inches if its sub unit is the inch, but not with tenths
  // of a foot. A metre over inches stays 2 or 5, as the metre is drawn in.
  const struct {
    double master, sub;
    bool masterUnits;
    int decimal, fractional;
  } cases[] = {{kFoot, kInch, true, 3, 4},      {kFoot, kFoot / 10, true, 2, 5},  {kInch, kInch, false, 3, 4},
               {kInch, kInch / 10, true, 3, 4}, {kInch, kInch / 10, false, 2, 5}, {1.0, kInch, true, 2, 5}};
  for (const auto& c : cases) {
    EXPECT_EQ(computeLunitsForUnits(c.master, c.sub, c.masterUnits, true), c.decimal) << &c - cases;
    EXPECT_EQ(computeLunitsForUnits(c.master, c.sub, c.masterUnits, false), c.fractional) << &c - cases;
  }
}

TEST_F(HostUnits, AreMetricOrOfFeetAndInches) {
  constexpr int kFeet = 2, kCentimetres = 5, kYards = 10, kDecimetres = 14, kHectometres = 16;
  for (const int unit : {kCentimetres, kDecimetres, kHectometres}) EXPECT_TRUE(isMetricInsUnits(unit)) << unit;
  for (const int unit : {kFeet, kYards}) EXPECT_FALSE(isMetricInsUnits(unit)) << unit;
}

}  // namespace
