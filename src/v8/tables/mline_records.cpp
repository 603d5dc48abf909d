/*
 * Copies the look of a multiline's caps, joints and lines between the DGN library's objects and
 * plain records. A line profile is passed on as the symbology it derives from, so caps and lines
 * share one pair of functions and a profile adds just its offset. The functions keep no state and
 * do not check the values they carry.
 */
#include "v8/tables/mline_records.h"

#include "platform/dgn/tables/multiline_style.h"

MsMLineSymbology readMLineSymbology(const MultilineSymbology* symbology) {
  if (!symbology) return {};
  return {.usesLineStyle = symbology->UsesLinestyle(),
          .usesWeight = symbology->UsesWeight(),
          .usesColor = symbology->UsesColor(),
          .innerArc = symbology->UseCapInnerArc(),
          .outerArc = symbology->UseCapOuterArc(),
          .line = symbology->UseCapLine(),
          .usesClass = symbology->UsesClass(),
          .elementClass = static_cast<std::uint8_t>(symbology->GetClass()),
          .lineStyle = static_cast<std::uint32_t>(symbology->GetLinestyle()),
          .weight = symbology->GetWeight(),
          .color = symbology->GetColor(),
          .level = symbology->GetLevel()};
}

MsMLineProfile readMLineProfile(const MultilineProfile& profile) {
  return {profile.GetDistance(), readMLineSymbology(&profile)};
}

void writeMLineSymbology(MultilineSymbology& symbology, const MsMLineSymbology& record) {
  symbology.SetUseLinestyle(record.usesLineStyle);
  symbology.SetUseWeight(record.usesWeight);
  symbology.SetUseColor(record.usesColor);
  symbology.SetCapInnerArc(record.innerArc);
  symbology.SetCapOuterArc(record.outerArc);
  symbology.SetCapLine(record.line);
  symbology.SetUseClass(record.usesClass);
  symbology.SetClass(record.elementClass);
  // The record holds the number unsigned, so a stored 4294967293 goes back to the library as -3.
  symbology.SetLinestyle(static_cast<std::int32_t>(record.lineStyle));
  symbology.SetWeight(record.weight);
  symbology.SetColor(record.color);
  symbology.SetLevel(record.level);
  // The record has no field for this, so the flag is set whatever the symbology was read from.
  symbology.SetCapColorFromSegment(true);
}

void writeMLineProfile(MultilineProfile& profile, const MsMLineProfile& record) {
  profile.SetDistance(record.offset);
  writeMLineSymbology(profile, record.symbology);
}
