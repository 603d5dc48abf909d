// A dimension style of the drawing becomes one of the design file: first what an import has left for it in the drawing,
// then the host's settings over that.
#include "v8/dimstyle/dim_style_export.h"

#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "v8/dimstyle/lost_settings.h"
#include "v8/file/database.h"
#include "v8/text/text_style.h"

namespace {

constexpr std::size_t kRadiusTemplate = 10, kDiameterTemplate = 11;  // indexes

// Without a linetype the line style is by cell. A linetype for which the current file has no
// number fails the whole line, before its weight is converted.
Status readLine(const KyCmColor& color, KyDbObjectId linetype, std::int16_t weight, std::uint32_t& dgnColor,
                std::int32_t& lineStyle, std::uint32_t& dgnWeight) {
  if (Status status = convertColorDwg2Dgn(color, dgnColor); failed(status)) return status;
  lineStyle = v8::kStyleByCell;
  if (!linetype.isNull()) {
    if (Status status = MsDimStyle::lineStyleForLinetype(linetype, lineStyle); failed(status)) return status;
  }
  return convertLineWeightDwg2Dgn(weight, dgnWeight);
}

}  // namespace

// Keeps references to the style, its name, the host settings and the file, so all of them have to
// outlive this object. The units are settled here once, from the model and dimlunit, and every
// later group that converts a measured value uses the same ones.
MsDimStyleExport::MsDimStyleExport(MsDimStyle& style, const KyDbDimSettings& host, MsDatabase& file,
                                   const MsModelSettings& model)
    : m_style(style),
      m_name(style.getName()),
      m_notes(style.makeNoteSettings()),
      m_host(host),
      m_file(file),
      m_units(model, host.dimlunit()),
      m_hasModelScale(model.getUseAnnotationScale()) {}

// Of the letters that the dimensions show: a text style can have its own, which no scale changes.
Status MsDimStyleExport::readTextStyle(double& height, double& widthFactor) {
  const KyDbObjectId id = textStyleOf(m_host);
  if (id.isNull()) return Status::Ok;
  const MsTextStyles* textStyles = m_file.getTextStyleHeader();
  if (!textStyles) return Status::MissingObject;
  std::uint64_t entryId = 0;
  if (!m_file.findElementIdForDwgId(id, entryId)) return Status::InvalidInput;
  if (const MsTextStyle* entry = textStyles->findByEntryId(entryId)) {
    m_style.textStyleNumber = entry->getStyleNumber();
    m_style.textFont = entry->getFontNumber();
  }
  if (m_host.dimtxsty().isNull()) return Status::Ok;  // which gives it the font alone
  const KyDbOpened<KyDbTextStyleTableRecord> textStyle(id, OpenMode::Read);
  if (textStyle) widthFactor = textStyle->xScale();
  // The style's scale applies to its text height, so a text style's own height is divided by it
  // beforehand: 5 with a dimscale of 2 becomes 2.5, and the scale brings it back to 5. A dimscale
  // near zero counts as 1 here, as there would be nothing to divide by.
  const double scale = std::abs(m_host.dimscale()) >= kTiny ? std::abs(m_host.dimscale()) : 1.0;
  if (textStyle && textStyle->textSize() >= kTiny) height = textStyle->textSize() / scale;
  return textStyle.status();
}

// Has to run before the other groups that store lengths, since relative() divides by the text
// height set here. The height and width factor start from dimtxt and 1 and change only where
// readTextStyle finds a text style that overrides them.
Status MsDimStyleExport::readText() {
  double height = m_host.dimtxt(), widthFactor = 1.0;
  if (Status status = readTextStyle(height, widthFactor); failed(status)) return status;
  if (Status status = convertColorDwg2Dgn(m_host.dimclrt(), m_style.textColor); failed(status)) return status;
  m_style.textWeight = kDgnByCell;
  m_style.textHeight = convertLengthDwg2Dgn(height);
  m_style.textWidth = m_style.textHeight * widthFactor;
  m_style.textColorOverride = m_style.textWeightOverride = true;
  m_style.textHeightOverride = m_style.textWidthOverride = true;
  // A height near zero would make the relative margin meaningless, so the whole placement then
  // stays as it was restored.
  if (hasTextHeight()) readTextPlace();
  return Status::Ok;
}

void MsDimStyleExport::readTextPlace() {
  // The sign of dimgap asks for the box and its size is the margin: -0.09 with a text height of
  // 0.18 gives boxed text and a margin of 0.5.
  m_style.textBoxed = m_host.dimgap() < 0.0;
  m_style.textMargin = relative(std::abs(m_host.dimgap()));
  m_style.textHorizontal = m_host.dimtih() && m_host.dimtoh();
  m_style.textInline = m_host.dimtad() == 0;
  m_notes.textAboveCode = m_host.dimtad() == 2;  // on the side away from what is measured
  m_style.textJustification = static_cast<std::uint8_t>(justificationOf(m_host));
  m_style.isTextMoved = m_host.dimtmove() == 1 || m_host.dimtmove() == 2;
  // A dimtmove of 1 moves the text with a leader and 2 moves it without one, so both count as
  // moved but only 1 sets these two.
  m_style.movedTextLeader = m_style.movedTextElbow = m_host.dimtmove() == 1;
}

Status MsDimStyleExport::readLines() {
  DimStyleRecord& s = m_style;
  s.dimLineColorOverride = s.dimLineStyleOverride = s.dimLineWeightOverride = true;
  s.extensionLineColorOverride = s.extensionLineStyleOverride = s.extensionLineWeightOverride = true;
  s.stackOffset = convertLengthDwg2Dgn(m_host.dimdli());
  // One hidden extension line is enough to turn this off; readExtensionFlags later sets the two
  // sides separately in the templates.
  s.extensionLinesOn = !m_host.dimse1() && !m_host.dimse2();
  s.joinWhenTextOutside = m_host.dimtofl();
  if (hasTextHeight()) {
    s.extensionExtend = relative(m_host.dimexe());
    // One field holds two meanings, told apart by sign: a fixed length of 0.36 with a text height
    // of 0.18 is stored as -2, while an ordinary offset keeps the sign of dimexo.
    s.extensionOffset = m_host.dimfxlenOn() ? -relative(m_host.dimfxlen()) : relative(m_host.dimexo());
  }
  const Status status =
      readLine(m_host.dimclrd(), m_host.dimltype(), m_host.dimlwd(), s.dimLineColor, s.dimLineStyle, s.dimLineWeight);
  if (failed(status)) return status;
  // The record has one line style for both extension lines, and the linetype of the first one
  // decides it.
  return readLine(m_host.dimclre(), m_host.dimltex1(), m_host.dimlwe(), s.extensionLineColor, s.extensionLineStyle,
                  s.extensionLineWeight);
}

void MsDimStyleExport::readScale() {
  if (std::abs(m_host.dimscale()) >= kTiny) {
    m_style.extras->useScale = true;
    m_style.extras->scale = m_host.dimscale();
  } else if (m_hasModelScale) {  // which would count for a style without one
    m_style.extras->useScale = true;
    m_style.extras->scale = 1.0;
  }
  // The orientation is replaced only where it contradicts dimtix. A restored value other than
  // kTextInside therefore survives when dimtix is off, instead of falling back to kUsual.
  const bool wasForced = m_style.arrowOrientation == arrowplace::kTextInside;
  if (m_host.dimtix() != wasForced)
    m_style.arrowOrientation = m_host.dimtix() ? arrowplace::kTextInside : arrowplace::kUsual;
  if (m_host.dimtofl()) {
    m_style.templates[kRadiusTemplate].outerTerminator = 1;
    m_style.templates[kDiameterTemplate].outerTerminator = 2;
  }
}

// What the host keeps about leaders for the whole drawing, as numbers under group codes.
void MsDimStyleExport::readNoteDefaults() {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return;
  const KyDbOpened<KyDbDictionary> named(drawing->namedObjectsId(), OpenMode::Read);
  KyDbObjectId id;
  if (!named || failed(named->getAt(L"PexoDim", id))) return;
  const KyDbOpened<KyDbXrecord> record(id, OpenMode::Read);
  if (!record) return;  // another kind of object has that name

  // Only 16-bit integers are considered, and the last item wins when a code occurs twice.
  const auto valueOf = [&](std::int16_t code) {
    int value = 0;
    for (const KyDbXrecordItem& item : record->items()) {
      if (const auto* number = std::get_if<std::int16_t>(&item.value); number && item.code == code) value = *number;
    }
    return value;
  };
  constexpr std::uint8_t kUnderlined = 8;
  // A 1 under code 64 overrides both 62 and 63. Otherwise the stored number is shifted by one: 2
  // under 62 gives 3, and a missing item gives 1.
  m_notes.value409 = valueOf(64) == 1 ? kUnderlined : static_cast<std::uint8_t>(valueOf(62) + 1);
  m_notes.value408 = valueOf(64) == 1 ? kUnderlined : static_cast<std::uint8_t>(valueOf(63) + 1);
  m_notes.flag405 = valueOf(65) == 1;
  // These only add bits to what was restored. A missing 69 sets its bit, while a missing 72 does
  // not.
  if (valueOf(69) != 1) m_style.placement402 |= 2;
  if (valueOf(72) == 1) m_style.noteFrame |= 8;
}

Status MsDimStyle::lineStyleForLinetype(KyDbObjectId linetype, std::int32_t& lineStyle) {
  lineStyle = 0;
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  const auto number = file->getLineStyleForLinetype(linetype);
  if (number) lineStyle = static_cast<std::int32_t>(*number);
  return number ? Status::Ok : Status::InvalidInput;
}

// The restored record comes first and the host's settings are written over it, so what the host
// cannot express survives. The order of the groups matters: the text height is the divisor for
// relative lengths, readUnits sets the units that readSecondaryUnits starts from, and that one
// sets the flag which decides where readAffixes stores its characters. A failure leaves the style
// partly filled.
Status MsDimStyle::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = true;
  const auto* host = KyDbDimStyleTableRecord::cast(object);
  MsDatabase* file = currentV8Database();
  MsModel* model = file ? file->getActiveModel() : nullptr;
  const MsModelSettings* settings = model ? model->getSettings() : nullptr;
  if (!host || !settings) return Status::MissingObject;
  setName(file->legalizeDimStyleName(host->name(), NameSide::Dgn));
  extras.reset();
  // The record is looked up by the host's own name, not by the legalized one that the style has
  // just been given.
  if (Status status = readRestoreRecord(host->name()); failed(status)) return status;

  MsDimStyleExport style(*this, *host, *file, *settings);
  if (Status status = style.readText(); failed(status)) return status;
  if (Status status = style.readLines(); failed(status)) return status;
  style.readScale();
  if (Status status = style.readUnits(); failed(status)) return status;
  style.readSecondaryUnits();
  style.readAffixes();
  style.readTolerance();
  if (Status status = style.readTerminators(); failed(status)) return status;
  style.readNoteDefaults();
  recordLostSettings(*host);
  return Status::Ok;
}
