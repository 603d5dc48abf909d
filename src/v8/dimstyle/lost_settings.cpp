/*
 * Finds the host's dimension settings that a design file cannot hold and records them by name as
 * losses. Two tables pair a name with a test: kSettings for what styles and single dimensions
 * share, kArrangements for what a single dimension adds. The overload for a dimension goes through
 * the first table by way of the one for settings, then through its own. Several tests compare a
 * setting with the value that it would have after a way through the design and back.
 */
#include "v8/dimstyle/lost_settings.h"

#include "common/dimensions/dimension_geometry.h"
#include "core/session/losses.h"
#include "core/values/tolerance.h"
#include "platform/host/annotation/db_dimension.h"
#include "platform/host/database/db_tables.h"
#include "v8/dimstyle/dim_values.h"

using namespace dimunits;

namespace {

using Settings = KyDbDimSettings;
const Settings kDefaults;  // an import leaves them where a design tells nothing

// For settings of neither class, such as those of a style, both casts give null and the answer is
// no.
bool isAngle(const Settings& s) {  // which shows one value, whatever its settings say
  return dynamic_cast<const KyDb3PointAngularDimension*>(&s) || dynamic_cast<const KyDb2LineAngularDimension*>(&s);
}

bool hasTolerance(const Settings& s) { return s.dimtol() || s.dimlim(); }
bool hasStackedTolerance(const Settings& s) {
  return hasTolerance(s) && findToleranceMode(s) != DimTolerance::Symmetric;
}

// A design tells of leading and trailing zeros, for a tolerance those of its value, and not which feet and inches stay.
bool showOtherZeros(int format, int zeros, int returned) {
  constexpr int kLeadingAndTrailing = 12, kAll = 15;
  // The exclusive or keeps the bits that differ, the mask those that matter. Zeros of 3 that
  // return as 0 are no loss in a decimal format, as 3 & 12 is 0, but they are one in feet and
  // inches, as 3 & 15 is 3.
  return (zeros ^ returned) & (isFeetAndInches(format) ? kAll : kLeadingAndTrailing);
}
bool hasOtherTolerances(const Settings& s, int format, int ofValue, int ofTolerance) {
  return hasTolerance(s) && showOtherZeros(format, ofTolerance, DimZeros::ofLengths(ofValue).forTolerances());
}

// A design tells degrees alone, or with minutes and seconds.
bool endsAtMinutes(const Settings& s) {
  constexpr int kMinutesAndSeconds = 1;
  // With 0 the angle ends at degrees and from 3 on it reaches seconds, so neither counts as lost.
  return s.dimaunit() == kMinutesAndSeconds && (s.dimadec() == 1 || s.dimadec() == 2);
}

// Places of a fraction count powers of two: 6 stands for 1/64, 7 for 1/128. Decimal places are not
// tested.
bool hasTooFinePlaces(int format, int places) { return hasFractions(format) && places > 6; }

struct LostSetting {
  const wchar_t* name;
  // A plain function pointer, so a lambda in the table must not capture anything.
  bool (*isLost)(const Settings& settings);
};
constexpr LostSetting kSettings[] = {
    {L"DIMSD1", [](const Settings& s) { return s.dimsd1(); }},
    {L"DIMSD2", [](const Settings& s) { return s.dimsd2(); }},
    {L"DIMDLE", [](const Settings& s) { return std::abs(s.dimdle()) > kTiny; }},
    {L"DIMLTEX2", [](const Settings& s) { return s.dimltex1() != s.dimltex2(); }},
    {L"DIMEXO",
     [](const Settings& s) {
       // With extension lines of fixed length the offset is compared with the one derived from the
       // text height, and a different one is lost. Without a fixed length the offset is no loss.
       return s.dimfxlenOn() && std::abs(s.dimexo() - extensionOffsetBesideLength(s.dimtxt())) > kTiny;
     }},
    {L"DIMTIH", [](const Settings& s) { return s.dimtih() != s.dimtoh(); }},
    {L"DIMTAD", [](const Settings& s) { return s.dimtad() > 2; }},
    {L"DIMJUST", [](const Settings& s) { return s.dimjust() > 2; }},
    {L"DIMATFIT", [](const Settings& s) { return s.fitOption() != kDefaults.fitOption(); }},
    {L"DIMDEC", [](const Settings& s) { return hasTooFinePlaces(s.dimlunit(), s.dimdec()); }},
    {L"DIMZIN",
     [](const Settings& s) {
       return showOtherZeros(s.dimlunit(), s.dimzin(), DimZeros::ofLengths(s.dimzin()).forLengths());
     }},
    {L"DIMADEC", endsAtMinutes},
    {L"the place of the alternate value",
     [](const Settings& s) { return s.dimalt() && !s.dimpost().contains(L"\\X") && !isAngle(s); }},
    {L"DIMALTU", [](const Settings& s) { return s.dimalt() && s.dimaltu() == kSystem; }},
    {L"DIMALTRND", [](const Settings& s) { return s.dimalt() && std::abs(s.dimaltrnd()) > kTiny; }},
    {L"DIMALTZ",
     [](const Settings& s) {
       return s.dimalt() && showOtherZeros(s.dimaltu(), s.dimaltz(), DimZeros::ofLengths(s.dimaltz()).forTolerances());
     }},
    {L"DIMTOLJ", [](const Settings& s) { return hasStackedTolerance(s) && s.dimtolj() != 1; }},
    {L"DIMTZIN", [](const Settings& s) { return hasOtherTolerances(s, s.dimlunit(), s.dimzin(), s.dimtzin()); }},
    {L"DIMALTTZ",
     [](const Settings& s) { return s.dimalt() && hasOtherTolerances(s, s.dimaltu(), s.dimaltz(), s.dimalttz()); }},
};

// Only a finer tolerance is taken for a dimension's own, see placesOf.
bool hasCoarserTolerance(const KyDbDimension& dimension) {
  // A value with 4 places and a tolerance with 2 is reported, unless the style has the same 4 and
  // 2. A style that cannot be opened counts as different, so the loss is reported then too.
  const auto* style = kydbPeek<KyDbDimStyleTableRecord>(dimension.style());
  const bool isOfStyle = style && style->dimdec() == dimension.dimdec() && style->dimtdec() == dimension.dimtdec();
  return hasTolerance(dimension) && dimension.dimtdec() < dimension.dimdec() && !isOfStyle;
}

struct LostArrangement {
  const wchar_t* name;
  bool (*isLost)(const KyDbDimension& dimension);
};
constexpr LostArrangement kArrangements[] = {
    {L"a turned text", [](const KyDbDimension& d) { return std::abs(d.textRotation()) > kTiny; }},
    {L"a single turned arrow", [](const KyDbDimension& d) { return d.arrowFlip1() != d.arrowFlip2(); }},
    {L"turned arrows beside DIMTIX",
     [](const KyDbDimension& d) { return d.arrowFlip1() && d.arrowFlip2() && d.dimtix(); }},
    {L"the jog of a radius", [](const KyDbDimension& d) { return KyDbRadialDimensionLarge::cast(&d) != nullptr; }},
    {L"an arc sign in front of its text",  // a design has it above or not at all
     [](const KyDbDimension& d) {
       const auto* arc = KyDbArcDimension::cast(&d);
       return arc && arc->arcSymbol() == 0;
     }},
    {L"a moved text of an ordinate",
     [](const KyDbDimension& d) { return KyDbOrdinateDimension::cast(&d) && d.hasOwnTextPosition(); }},
    {L"DIMTDEC", hasCoarserTolerance},
};

// The name is all that is passed on: the record tells which setting was lost, not in which style
// or dimension.
void recordLost(const KyString& name) { recordLossOnce(MsLoss::DimensionSetting, name, name); }

}  // namespace

void recordLostSettings(const KyDbDimSettings& style) {
  for (const LostSetting& setting : kSettings) {
    if (setting.isLost(style)) recordLost(setting.name);
  }
}

void recordLostSettings(const KyDbDimension& dimension) {
  // The cast picks the overload for settings; without it this function would call itself without
  // end. Being a cast to a reference it makes no copy, so isAngle still sees the real class of the
  // dimension.
  recordLostSettings(static_cast<const KyDbDimSettings&>(dimension));
  for (const LostArrangement& arrangement : kArrangements) {
    if (arrangement.isLost(dimension)) recordLost(arrangement.name);
  }
}
