// What the dimensions of an exported style show.
#include "core/session/losses.h"
#include "core/values/formats.h"
#include "platform/host/annotation/db_dim_settings.h"
#include "v8/dimstyle/dim_style_export.h"

// The units themselves were chosen in the constructor; storing them here lets readSecondaryUnits
// start from the primary pair.
void MsDimStyleExport::chooseUnits() {
  m_style.primaryFormat = valueFormatOf(m_host.dimlunit());
  m_style.useStyleUnits = m_units.areOwn;
  m_style.primaryMasterUnit = m_units.master;
  m_style.primarySubUnit = m_units.sub;
}

Status MsDimStyleExport::readAngleFormat() {
  constexpr int kMinutesAndSeconds = 1, kMostPlaces = 7;
  // One row for each dimadec from 0 to 8, used for degrees with minutes and seconds in place of
  // the general conversion: 2 takes {1, 1} and 6 takes {3, 1}.
  constexpr MsDgnAngleFormat kByPlaces[] = {{1, 0}, {1, 1}, {1, 1}, {1, 1}, {1, 1}, {2, 1}, {3, 1}, {4, 1}, {0, 1}};
  auto format = convertAngleFormatDwg2Dgn({m_host.dimaunit(), m_host.dimadec()});
  if (!format) return Status::InvalidInput;
  if (m_host.dimaunit() == kMinutesAndSeconds) format = kByPlaces[m_host.dimadec()];
  m_style.angleMode = static_cast<std::uint8_t>(format->mode);
  m_style.anglePrecision = static_cast<std::uint8_t>(std::min(format->precision, kMostPlaces));
  const DimZeros zeros = DimZeros::ofAngles(m_host.dimazin());
  m_style.angleShowLeadingZero = zeros.leading;
  m_style.angleShowTrailingZeros = zeros.trailing;
  return Status::Ok;
}

Status MsDimStyleExport::readUnits() {
  const int format = m_host.dimlunit();
  const bool isOfSystem = format == dimunits::kSystem;
  // The system's format has no accuracy of its own here, so it is converted as decimal;
  // decimalFormat marks it further down.
  const auto accuracy = convertDimAccuracyDwg2Dgn({isOfSystem ? dimunits::kDecimal : format, m_host.dimdec()});
  if (!accuracy) return Status::InvalidInput;
  m_style.primaryAccuracy = *accuracy;
  m_style.toleranceAccuracy = accuracyCodeOf(format, m_host.dimtdec());
  chooseUnits();
  if (isOfSystem) m_style.decimalFormat = DimStyleRecord::kDecimalOfSystem;
  m_style.decimalComma = m_host.dimdsep() == L',';
  m_style.archUnitsFlag833 = hasFractions(format);
  m_style.hasUnstackedFractions = showsFractions(m_host) && m_host.dimfrac() != 2;
  // A dimfrac of 0 becomes 1, 1 becomes 2, and anything else 0.
  m_style.fractionFormat = m_host.dimfrac() == 0 ? 1 : m_host.dimfrac() == 1 ? 2 : 0;
  // Any other combination keeps the alignment that was restored.
  if (m_host.dimfrac() == 0 && m_host.dimtolj() >= 0 && m_host.dimtolj() <= 2) {
    m_style.fractionAlignment = static_cast<std::uint8_t>(m_host.dimtolj());
  }
  // Combines the host's factor with that of the chosen units: a dimlfac of 2 and a unit factor of
  // 1000 give 2000.
  m_style.scaleFactor = m_host.dimlfac() * m_units.factor;
  const DimZeros zeros = DimZeros::ofLengths(m_host.dimzin());
  m_style.showLeadingZero = zeros.leading;
  m_style.showTrailingZeros = zeros.trailing;
  return readAngleFormat();
}

// Needs readUnits before it, for the primary units, and has to precede readAffixes, which asks
// whether secondary units are on.
void MsDimStyleExport::readSecondaryUnits() {
  const int format = m_host.dimaltu();
  m_style.secondaryAccuracy = accuracyCodeOf(format, m_host.dimaltd());
  m_style.secondaryToleranceAccuracy = accuracyCodeOf(format, m_host.dimalttd());
  m_style.secondaryUnitsOn = m_host.dimalt();

  const DimUnitBlock units = secondaryUnitsOf(m_host, {m_style.primaryMasterUnit, m_style.primarySubUnit});
  m_style.secondaryMasterUnit = units.master;
  m_style.secondarySubUnit = units.sub;
  m_style.secondaryFormat = valueFormatOf(format);
  const DimZeros zeros = DimZeros::ofLengths(m_host.dimaltz());
  m_style.secondaryShowLeadingZero = zeros.leading;
  m_style.secondaryShowTrailingZeros = zeros.trailing;
}

// A design file holds one character on each side. A text that the restored characters spell already leaves them where
// they are, or it would grow with every trip.
void MsDimStyleExport::readAffixes() {
  // Whatever does not fit into the single character is dropped, and the loss is recorded under the
  // style's name.
  const auto characterOf = [&](const KyString& text) {
    if (!isOneCharacter(text)) recordLoss(MsLoss::CutAffix, m_name);
    return firstCharacter(text);
  };
  // With secondary units on, the character goes into the field meant for that case and the symbol
  // is left alone. Otherwise it goes into the symbol, and the plain field is cleared so that it
  // does not hold an older character.
  const auto take = [&](const KyString& text, const KyString& restored, std::uint16_t& besideSecondary,
                        std::uint16_t& plain, DimSymbol& symbol) {
    if (text == restored) return;
    if (m_style.secondaryUnitsOn) {
      besideSecondary = characterOf(text);
    } else {
      plain = 0;
      symbol.character = characterOf(text);
      // Bit 1 says that the symbol has a character. Setting it first makes the toggle below a sure
      // way to clear it, with the other bits kept: 4 becomes 5, then 4 again for an empty text.
      symbol.type |= 1;
      if (!symbol.character) symbol.type ^= 1;
    }
  };
  const DimAffixes restored = m_style.getPrimaryAffixes();
  // From "R<>mm" come the prefix "R" and the suffix "mm". Unless the restored suffix already
  // spells "mm", only its first "m" is stored.
  const DimAffixes primary = splitDimAffixes(m_host.dimpost(), L"<>");
  take(primary.prefix, restored.prefix, m_style.primaryPrefixChar, m_style.prefixChar, m_style.prefixSymbol);
  take(primary.suffix, restored.suffix, m_style.primarySuffixChar, m_style.suffixChar, m_style.suffixSymbol);
  const DimAffixes secondary = splitDimAffixes(m_host.dimapost(), L"[]");
  if (!m_style.secondaryUnitsOn && secondary.prefix.isEmpty() && secondary.suffix.isEmpty()) return;  // never imported
  m_style.secondaryPrefixChar = characterOf(secondary.prefix);
  m_style.secondarySuffixChar = characterOf(secondary.suffix);
}

void MsDimStyleExport::readTolerance() {
  const double upper = m_host.dimtp(), lower = m_host.dimtm();
  // Limits count as a tolerance even when dimtol is off.
  m_style.toleranceOn = m_host.dimlim() || m_host.dimtol();
  m_style.toleranceAsLimits = m_host.dimlim();
  m_style.toleranceTwoValues = upper != lower;  // the slightest difference shows both
  m_style.toleranceUpper = convertLengthDwg2Dgn(upper * m_units.factor);
  // Values closer than kTiny are stored as equal, so the noise between them does not reach the
  // file, although toleranceTwoValues above is still set. Both are scaled by the unit factor
  // alone, without dimlfac.
  m_style.toleranceLower = convertLengthDwg2Dgn((std::abs(upper - lower) < kTiny ? upper : lower) * m_units.factor);
  m_style.toleranceTextScale = m_host.dimtfac();
}
