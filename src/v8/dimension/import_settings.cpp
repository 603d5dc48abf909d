// What a host dimension or leader says by itself, and what it leaves to its style.
#include "core/values/colors.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/database/db_tables.h"
#include "v8/dimension/dimension_import.h"
#include "v8/text/mtext_contents.h"

namespace {

template <class Value>
bool isSame(const Value& one, const Value& other) {
  return one == other;
}
bool isSame(double one, double other) {  // lengths went through the units of the design
  return std::abs(one - other) <= 1e-9 * std::max({1.0, std::abs(one), std::abs(other)});
}

// Two heads of one kind need none of their own where the style says so by its common one.
void takeArrowheadsOfStyle(KyDbDimSettings& said, const KyDbDimSettings& ofStyle) {
  const KyDbObjectId first = ofStyle.dimsah() ? ofStyle.dimblk1() : ofStyle.dimblk();
  const KyDbObjectId second = ofStyle.dimsah() ? ofStyle.dimblk2() : ofStyle.dimblk();
  if (!said.dimsah() || said.dimblk1() != first || said.dimblk2() != second) return;
  said.setDimsah(ofStyle.dimsah());
  said.setDimblk1(ofStyle.dimblk1());
  said.setDimblk2(ofStyle.dimblk2());
}

// Its own ones count only where it says so itself, whatever becomes of the style.
void keepOwnArrowheads(KyDbDimSettings& settings, const KyDbDimSettings& said) {
  using enum KyDbDimSettings::Setting;
  if (!said.dimsah() || (!settings.isSet(dimblk1) && !settings.isSet(dimblk2))) return;
  settings.setDimsah(true);
  settings.setDimblk1(said.dimblk1());
  settings.setDimblk2(said.dimblk2());
}

// As the host reads it: nothing is the usual text, and one without a place for the value stands behind it.
KyString textAround(const KyString& text, const KyString& usual) {
  if (text.isEmpty()) return usual;
  return text.contains(L"<>") ? text : L"<>" + text;
}

// Letters that begin as those of the value need no codes, and go on looking like these.
KyString withoutUsualLooks(KyString text, const KyDbDimSettings& settings) {
  if (text.isEmpty()) return text;
  const auto cut = [&](const KyString& code) {
    if (!code.isEmpty() && text.startsWith(code.view())) text.erase(0, text.find(L";") + 1);
  };
  if (const auto* style = kydbPeek<KyDbTextStyleTableRecord>(settings.dimtxsty()))
    cut(MsMTextContents::codeOfFont(*style));
  for (const KyCmColor& color : {KyCmColor::fromIndex(0), settings.dimclrt()}) cut(MsMTextContents::codeOf(color));
  return text;
}

template <class Entity>
void clearSettings(Entity& entity) {
  const KyDbObjectId style = entity.style();
  static_cast<KyDbDimSettings&>(entity) = KyDbDimSettings();
  entity.setStyle(style);
}

void setWhatDiffers(KyDbDimSettings& settings, const KyDbDimSettings& said) {
#define TAKE_OTHER(Type, name, setter, ...) \
  if (!isSame(said.name(), settings.name())) settings.setter(said.name());
  KYDB_DIM_SETTINGS(TAKE_OTHER, TAKE_OTHER)
#undef TAKE_OTHER
}

}  // namespace

void MsDimensionImport::followStyle(KyDbLeader& leader) {
  const KyDbDimSettings said = leader.effectiveSettings();
  clearSettings(leader);
  setWhatDiffers(leader, said);
}

// The entity gets the colour that most of the parts have which the style leaves to it, and the odd one says its own.
// Where the style leaves it none, nothing tells its colour: it goes by its layer.
void MsDimensionImport::takeColorsOfStyle(KyDbDimension& dimension, KyDbDimSettings& said,
                                          const KyDbDimSettings& ofStyle) const {
  KyCmColor line;
  if (failed(convertColorDgn2Dwg(m_element.getColor(), line))) return;
  if (said.dimclre().isByBlock()) said.setDimclre(line);
  if (said.dimclrt().isByBlock()) said.setDimclrt(line);
  const bool leavesAll =
      ofStyle.dimclrd().isByBlock() && ofStyle.dimclre().isByBlock() && ofStyle.dimclrt().isByBlock();
  if (leavesAll && said.dimclre() == said.dimclrt() && said.dimclrt() != line) said.setDimclrd(line);  // the odd one
  const KyCmColor color = said.dimclrd().isByBlock()      ? line
                          : ofStyle.dimclrt().isByBlock() ? said.dimclrt()
                          : ofStyle.dimclre().isByBlock() ? said.dimclre()
                                                          : KyCmColor();
  (void)dimension.setColor(color);  // takes any
  if (ofStyle.dimclre().isByBlock() && said.dimclre() == color) said.setDimclre(ofStyle.dimclre());
  if (ofStyle.dimclrt().isByBlock() && said.dimclrt() == color) said.setDimclrt(ofStyle.dimclrt());
}

// Some of what the design says has the same meaning in the words of the style.
void MsDimensionImport::followStyle(KyDbDimension& dimension) const {
  KyDbDimSettings said = dimension.effectiveSettings();
  clearSettings(dimension);
  const KyDbDimSettings ofStyle = dimension.effectiveSettings();
  takeArrowheadsOfStyle(said, ofStyle);

  const std::uint8_t kind = m_record.kind;
  const KyString usual = dimkind::isRadial(kind) ? L"R<>" : dimkind::isDiametric(kind) ? L"%%c<>" : L"<>";
  if (textAround(said.dimpost(), usual) == textAround(ofStyle.dimpost(), usual)) said.setDimpost(ofStyle.dimpost());
  if (said.dimapost() == L"[]" && ofStyle.dimapost().isEmpty()) said.setDimapost({});

  // By block is what looks like the entity, as long as that has looks of its own.
  if (!hasPartInColorOfBlock(dimension)) takeColorsOfStyle(dimension, said, ofStyle);
  if (ofStyle.dimlwe() == lineweight::kByBlock && said.dimlwe() == dimension.lineWeight())
    said.setDimlwe(lineweight::kByBlock);
  if (goesByEntity(ofStyle.dimltex1()) && said.dimltex1() == dimension.linetype()) said.setDimltex1(ofStyle.dimltex1());
  if (goesByEntity(ofStyle.dimltex2()) && said.dimltex2() == dimension.linetype()) said.setDimltex2(ofStyle.dimltex2());
  setWhatDiffers(dimension, said);
  keepOwnArrowheads(dimension, said);
  dimension.setTextOverride(withoutUsualLooks(dimension.textOverride(), said));
}
