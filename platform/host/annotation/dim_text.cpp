/*
 * Writes a measurement as the text of a dimension. formatMeasurement scales the value, lets
 * formatPrimary and formatAlternate turn it into strings, and puts these where "<>" and "[]" stand
 * in the prefix, suffix and override. Below them formatLength and formatAngle choose a notation by
 * its unit code, and the helpers round first and split or trim afterwards. The result is meant for
 * a paragraph text, as stacked fractions and tolerances are written with its format codes.
 */
#include "platform/host/annotation/dim_text.h"

#include <charconv>

#include "platform/host/annotation/db_dimension.h"
#include "platform/host/geometry/ge.h"

namespace {

constexpr std::size_t kMaxCharacters = 1000;

// Bits of the zeros argument as fixed reads them; the two bits below them belong to feet and
// inches.
enum ZeroBits : int { kLeading = 4, kTrailing = 8 };

// For rounding: a half counts up, also when a factor, as from metres to inches, has left it a hair too small.
double raised(double value, double step) { return value + std::copysign(1e-9 * step, value); }
// The step must be above zero. 2.37 with a step of 0.25 is 9.48 steps, so 9, and gives 2.25.
double toNearest(double value, double step) { return std::round(raised(value, step) / step) * step; }

KyString fixed(double value, int places, int zeros, wchar_t separator) {
  // Enough for the largest double: a sign, 309 digits, the point and 12 decimals make 323
  // characters, so the conversion's error code needs no check.
  char buffer[400];
  places = std::clamp(places, 0, 12);
  // Without this 0.125 at two places would be an exact tie and come out as 0.12 instead of 0.13.
  value = raised(value, std::pow(10.0, -places));
  auto end = std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed, places).ptr;
  std::string digits(buffer, end);
  if (digits.find_first_not_of("-0.") == std::string::npos && digits.starts_with('-')) digits.erase(0, 1);  // "-0.00"
  if (std::size_t point = digits.find('.'); point != std::string::npos) {
    // Nothing left of the point is touched: "2.500" becomes "2.5", and "3.000" becomes "3." and
    // then loses the bare point as well.
    if (zeros & kTrailing) digits.erase(std::max(digits.find_last_not_of('0') + 1, point));
    if (digits.size() == point + 1 || digits.size() == point) digits.erase(point);
  }
  // "0.50" becomes ".50" and "-0.5" becomes "-.5", but a lone "0" stays.
  if ((zeros & kLeading) && digits.size() > 1) {
    std::size_t sign = digits.starts_with('-') ? 1 : 0;
    if (digits.compare(sign, 2, "0.") == 0) digits.erase(sign, 1);
  }
  // The separator is exchanged last, because the trimming above looks for a full stop.
  if (std::size_t point = digits.find('.'); point != std::string::npos && separator != L'.') {
    KyString text = KyString::fromUtf8(digits);
    text[point] = separator;
    return text;
  }
  return KyString::fromUtf8(digits);
}

// Whole number and a fraction over a power of 2: "3 1/2". Behind feet a whole 0 is written too: "3'-0 1/2".
KyString fractional(double value, const DimNumberFormat& format, bool isBehindFeet = false) {
  // Here places is a power of 2, so 4 means sixteenths. 3.5 is 56 parts, whole 3 and over 8, which
  // the loop reduces to 1/2. Rounding the total lets 2.99 carry over to 3.
  long long under = 1LL << std::clamp(format.places, 0, 8);
  long long parts = std::llround(raised(value * static_cast<double>(under), 1.0));
  long long whole = parts / under, over = parts % under;
  while (over != 0 && over % 2 == 0) over /= 2, under /= 2;
  KyString text;
  const bool showsWhole = whole != 0 || over == 0 || isBehindFeet;
  if (showsWhole) text += std::to_wstring(whole);
  if (over == 0) return text;
  std::wstring top = std::to_wstring(over), bottom = std::to_wstring(under);
  // Style 2 stays on the line as plain text; the others become a stack, where "#" asks for a
  // slanted bar and "/" for a level one.
  if (format.fractions == 2) return text += (showsWhole ? L" " : L"") + top + L"/" + bottom;
  return text += L"\\S" + top + (format.fractions == 1 ? L"#" : L"/") + bottom + L";";
}

// zeros & 3: 0 drops zero feet and zero inches, 1 keeps both, 2 keeps the feet, 3 the inches.
KyString feetAndInches(double value, const DimNumberFormat& format) {
  bool isArchitectural = format.units == 4;
  double step = isArchitectural ? 1.0 / static_cast<double>(1 << std::clamp(format.places, 0, 8))
                                : std::pow(10.0, -std::clamp(format.places, 0, 12));
  value = toNearest(value, step);  // first, or 11.9999 would read 12 inches
  // The small addition keeps a quotient that falls a hair short of a whole foot from losing that
  // foot, and max stops the inches from then going below zero.
  double feet = std::floor(value / 12.0 + 1e-12), inches = std::max(value - 12.0 * feet, 0.0);
  int kept = format.zeros & 3;
  bool showsFeet = feet > 0.0 || kept == 1 || kept == 2;
  // Inches also appear when there are no feet, so zero reads 0" and never comes out empty. With
  // zeros at 0, 24 inches read 2'; with 1 they read 2'-0", and 6 inches read 0'-6".
  bool showsInches = inches > 0.5 * step || kept == 1 || kept == 3 || !showsFeet;
  KyString text;
  if (showsFeet) text += fixed(feet, 0, 0, L'.') + L"'";
  if (showsFeet && showsInches) text += L'-';
  if (showsInches)
    text += (isArchitectural ? fractional(inches, format, showsFeet)
                             : fixed(inches, format.places, format.zeros, format.separator)) +
            L"\"";
  return text;
}

KyString scientific(double value, const DimNumberFormat& format) {
  char buffer[64];
  auto end = std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::scientific,
                           std::clamp(format.places, 0, 12))
                 .ptr;
  // 15 at two places reads 1.50E+01. Zero suppression has no effect in this notation.
  KyString text = KyString::fromUtf8({buffer, static_cast<std::size_t>(end - buffer)}).toUpper();
  if (format.separator != L'.') text.replace(L".", std::wstring_view(&format.separator, 1));
  return text;
}

KyString degreesMinutesSeconds(double degrees, int places, int zeros, wchar_t separator) {
  // 0 places: degrees; 1 and 2: minutes; 3 and 4: seconds; more are decimals of the seconds.
  double step = places <= 0 ? 1.0 : places <= 2 ? 1.0 / 60.0 : std::pow(10.0, -std::max(places - 4, 0)) / 3600.0;
  // Rounding the whole angle first lets minutes carry into degrees: 12.51 degrees at 2 places is
  // 750.6 minutes, so 751, written as 12 degrees 31'. The tiny addition keeps floor from dropping
  // a unit that is already complete.
  degrees = toNearest(degrees, step) + 1e-11;
  double whole = std::floor(degrees), minutes = std::floor((degrees - whole) * 60.0);
  KyString text = fixed(whole, 0, 0, L'.') + L"%%d";
  if (places > 0) text += fixed(minutes, 0, 0, L'.') + L"'";
  double seconds = std::max(((degrees - whole) * 60.0 - minutes) * 60.0, 0.0);
  if (places > 2) text += fixed(seconds, std::max(places - 4, 0), zeros, separator) + L"\"";
  return text;
}

}  // namespace

KyString formatLength(double value, const DimNumberFormat& format) {
  // The sign is set in front of the finished text, since splitting into feet, inches and fractions
  // needs a value that is not negative: -30 inches read -2'-6".
  if (value < 0.0) return L"-" + formatLength(-value, format);
  switch (format.units) {
    case 1:
      return scientific(value, format);
    case 3:
    case 4:
      return feetAndInches(value, format);
    case 5:
      return fractional(value, format);
    default:
      return fixed(value, format.places, format.zeros, format.separator);
  }
}

KyString formatAngle(double radians, int units, int places, int zeros, wchar_t separator) {
  // Angles keep their suppression in bits 1 and 2, which are moved to where fixed expects them: 3
  // becomes 12.
  zeros = (zeros & 1 ? kLeading : 0) | (zeros & 2 ? kTrailing : 0);
  double degrees = radians * 180.0 / kPi;
  switch (units) {
    case 1:
      return degreesMinutesSeconds(degrees, places, zeros, separator);
    case 2:
      return fixed(degrees / 0.9, places, zeros, separator) + L"g";
    case 3:
      return fixed(radians, places, zeros, separator) + L"r";
    default:
      return fixed(degrees, places, zeros, separator) + L"%%d";
  }
}

KyString formatPrimary(double value, bool isAngular, const KyDbDimSettings& settings) {
  auto write = [&](double number, int units, int places, int zeros) {
    // For angles the units, places and zeros passed in are ignored in favour of the angular
    // settings, so a tolerance is written like the value itself.
    if (isAngular)
      return formatAngle(number, settings.dimaunit(), settings.dimadec(), settings.dimazin(), settings.dimdsep());
    return formatLength(number, {units, places, zeros, settings.dimfrac(), settings.dimdsep()});
  };
  auto tolerance = [&](double number) {
    return write(number, settings.dimlunit(), settings.dimtdec(), settings.dimtzin());
  };
  // Halves above one another: a little smaller than the value, and without fractions, which would be halves themselves.
  auto stacked = [&](const wchar_t* upperSign, double upper, const wchar_t* lowerSign, double lower) {
    int units = settings.dimlunit() == 4 || settings.dimlunit() == 5 ? 2 : settings.dimlunit();
    // The braces confine the alignment and the reduced height to the stack, so text behind it
    // keeps its own. A factor of 0.75 is written as \H0.75x; and is relative to the current
    // height.
    KyString text = L"{\\A" + KyString(std::to_wstring(std::clamp(settings.dimtolj(), 0, 2))) + L";";
    if (settings.dimtfac() > 0.0 && settings.dimtfac() != 1.0)
      text += L"\\H" + fixed(settings.dimtfac(), 6, kTrailing, L'.') + L"x;";
    text += L"\\S" + (upperSign + write(upper, units, settings.dimtdec(), settings.dimtzin()));
    return text + L"^" + (lowerSign + write(lower, units, settings.dimtdec(), settings.dimtzin())) + L";}";
  };
  double unit = isAngular ? kDegree : 1.0;  // tolerances of angles are degrees
  double plus = settings.dimtp() * unit, minus = settings.dimtm() * unit;
  // Limits replace the value and go before dimtol: 10 with plus 0.1 and minus 0.2 shows 10.1 above
  // 9.8.
  if (settings.dimlim()) return stacked(L"", value + plus, L"", value - minus);
  KyString text = write(value, settings.dimlunit(), settings.dimdec(), settings.dimzin());
  if (!settings.dimtol()) return text;
  if (plus == minus) return text + L"\u00B1" + tolerance(std::abs(plus));
  // dimtm holds an amount to subtract, so a negative one shows with a plus sign: 0.2 and -0.1 give
  // +0.2 above +0.1.
  return text + stacked(plus < 0.0 ? L"-" : L"+", std::abs(plus), minus < 0.0 ? L"+" : L"-", std::abs(minus));
}

KyString formatAlternate(double value, const KyDbDimSettings& settings) {
  value *= settings.dimaltf();
  // Rounding works in the alternate unit, after the conversion: 2 times 25.4 is 50.8, and a step
  // of 0.5 makes it 51.
  if (double step = settings.dimaltrnd(); step > 0.0) value = toNearest(value, step);
  return formatLength(
      value, {settings.dimaltu(), settings.dimaltd(), settings.dimaltz(), settings.dimfrac(), settings.dimdsep()});
}

Status KyDbDimension::formatMeasurement(KyString& text, const KyString& dimensionText) const {
  text.clear();
  if (dimensionText == L".") return Status::Ok;  // a full stop shows nothing
  KyDbDimSettings settings = effectiveSettings();
  double value = measurement() * (isAngular() ? 1.0 : std::abs(settings.dimlfac()));
  KyString primary = formatPrimary(value, isAngular(), settings), around = settings.dimpost();
  // The usual prefix is used only while dimpost is empty; a dimpost of "mm" turns into "<>mm".
  if (around.isEmpty()) around = usualPrefix() + KyString(L"<>");
  if (!around.contains(L"<>")) around = L"<>" + around;  // a suffix alone
  around.replace(L"<>", primary);

  text = dimensionText.isEmpty() ? KyString(L"<>") : dimensionText;
  // Asked before the replacement removes the mark. An override with "[]" gets the alternate value
  // there; otherwise it follows the primary value in brackets, provided the text contains "<>". An
  // override with neither mark hides the measurement.
  bool hasOwnPlace = text.contains(L"[]");
  if (settings.dimalt() && !isAngular()) {
    KyString alternate = settings.dimapost().isEmpty() ? KyString(L"[]") : settings.dimapost();
    alternate.replace(L"[]", formatAlternate(value, settings));
    text.replace(L"[]", alternate);
    if (!hasOwnPlace && text.contains(L"<>")) around += L" [" + alternate + L"]";
  }
  text.replace(L"<>", around);
  text.replace(L"\\X", L"\\P");  // what follows stands below the line
  if (text.length() > kMaxCharacters) text = text.left(kMaxCharacters);
  return Status::Ok;
}
