// A dimension style of a design file becomes one of the drawing. The host's settings take any value, so that their
// setters cannot fail; only an arrowhead that is set by name can.
#include <cmath>

#include "core/session/trans_context.h"
#include "core/values/formats.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_tables.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/dimstyle/dim_values.h"
#include "v8/dimstyle/terminator_blocks.h"
#include "v8/file/database.h"
#include "v8/file/file_header.h"
#include "v8/tables/line_style.h"
#include "v8/text/text_style.h"

namespace {

constexpr double kTinyRatio = 1e-10;
constexpr std::uint32_t kDefaultFont = 1025;

bool differ(double a, double b) { return std::abs(a - b) > kTiny; }

// Degrees, minutes and seconds count their places in a way of their own.
MsDwgAngleFormat angleFormatOf(const DimStyleRecord& style) {
  constexpr int kMinutesAndSeconds = 1;
  constexpr int kPlaces[] = {8, 3, 5, 6, 7, 8, 8, 8, 8, 8};
  if (style.angleMode != kMinutesAndSeconds) return convertAngleFormatDgn2Dwg({style.anglePrecision, style.angleMode});
  return {kMinutesAndSeconds, style.anglePrecision < std::size(kPlaces) ? kPlaces[style.anglePrecision] : 3};
}

class StyleImport {
 public:
  StyleImport(const DimStyleRecord& style, KyDbDimSettings& host, MsDatabase& file, const MsModelSettings& model)
      : m_style(style), m_host(host), m_file(file), m_model(model) {}

  Status applyDimensionLine() const;
  Status applyExtensionLines() const;
  Status applyText() const;
  void applyScale() const;
  Status applyUnits() const;
  void applyAffixes() const;
  void applyTolerance() const;
  Status applyArrowheads(const MsTerminatorBlocks& blocks) const;

 private:
  double sizeOf(double relative) const { return std::abs(convertLengthDgn2Dwg(relative * m_style.textHeight)); }
  DimZeros zeros() const { return {m_style.showLeadingZero, m_style.showTrailingZeros}; }
  DimZeros secondaryZeros() const { return {m_style.secondaryShowLeadingZero, m_style.secondaryShowTrailingZeros}; }
  bool needsOwnTextStyle(const MsTextStyle* entry) const;
  Status applyTextStyle() const;
  double primaryUnit() const;
  double unitFactor() const;  // from a length of the drawing to the value that the host shows
  void applyNumberFormat(const MsDimAccuracy& accuracy) const;
  DimArrowhead findArrowhead(std::uint8_t terminator, const MsTerminatorBlocks& blocks) const;

  const DimStyleRecord& m_style;
  KyDbDimSettings& m_host;
  MsDatabase& m_file;
  const MsModelSettings& m_model;
};

Status StyleImport::applyDimensionLine() const {
  if (m_style.dimLineColorOverride) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(m_style.dimLineColor, color); failed(status)) return status;
    m_host.setDimclrd(color);
  }
  if (m_style.dimLineStyleOverride) {
    KyDbObjectId linetype;
    if (Status status = getDwgLinetypeId(m_style.dimLineStyle, linetype); failed(status)) return status;
    m_host.setDimltype(linetype);
  }
  if (m_style.dimLineWeightOverride) m_host.setDimlwd(convertLineWeightDgn2Dwg(m_style.dimLineWeight));
  m_host.setDimsd1(false);
  m_host.setDimsd2(false);
  const bool hasOffset = std::abs(m_style.stackOffset) >= kTiny;
  m_host.setDimdli(hasOffset ? std::abs(convertLengthDgn2Dwg(m_style.stackOffset)) : sizeOf(2.5));
  return m_host.setDimdle(0.0);
}

Status StyleImport::applyExtensionLines() const {
  if (m_style.extensionLineColorOverride) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(m_style.extensionLineColor, color); failed(status)) return status;
    m_host.setDimclre(color);
  }
  if (m_style.extensionLineStyleOverride) {
    KyDbObjectId linetype;
    if (Status status = getDwgLinetypeId(m_style.extensionLineStyle, linetype); failed(status)) return status;
    m_host.setDimltex1(linetype);
    m_host.setDimltex2(linetype);
  }
  if (m_style.extensionLineWeightOverride) m_host.setDimlwe(convertLineWeightDgn2Dwg(m_style.extensionLineWeight));
  m_host.setDimse1(!m_style.extensionLinesOn);
  m_host.setDimse2(!m_style.extensionLinesOn);
  m_host.setDimtofl(m_style.joinWhenTextOutside);
  m_host.setDimexe(sizeOf(m_style.extensionExtend));
  m_host.setDimexo(sizeOf(m_style.extensionOffset));
  if (m_style.extensionOffset < 0.0) {
    m_host.setDimfxlenOn(true);
    m_host.setDimfxlen(sizeOf(m_style.extensionOffset));
  }
  return Status::Ok;
}

// A host text style with a fixed height would overrule that of the dimension.
bool StyleImport::needsOwnTextStyle(const MsTextStyle* entry) const {
  const double height = entry ? entry->getHeight() : 0.0;
  const bool isScaledByModel = m_model.getUseAnnotationScale() && m_style.extras && !m_style.extras->useScale &&
                               differ(std::abs(m_model.getAnnotationScale()), 1.0);
  return m_style.textStyleNumber == 0 || (m_style.textHeightOverride && differ(m_style.textHeight, height)) ||
         (m_style.textWidthOverride && differ(m_style.textWidth, entry ? entry->getWidth() : 0.0)) ||
         (isScaledByModel && differ(height, 0.0));
}

Status StyleImport::applyTextStyle() const {
  const MsTextStyles* textStyles = m_file.getTextStyleHeader();
  const MsTextStyle* entry = textStyles ? textStyles->findByStyleNumber(m_style.textStyleNumber) : nullptr;
  std::uint32_t font = entry ? entry->getFontNumber() : 0;
  if (m_style.textStyleNumber == 0) font = m_style.textFont ? m_style.textFont : kDefaultFont;
  bool needsOwn = true;
  if (!m_style.textFontOverride && m_style.textFont == 0) {
    font = kDefaultFont;
  } else if (m_style.textFontOverride && m_style.textFont != font) {
    font = m_style.textFont;
  } else {
    needsOwn = needsOwnTextStyle(entry);
  }

  KyDbObjectId textStyle;
  if (needsOwn) {
    if (Status status = dimensionTextStyleForFont(font, textStyle); failed(status)) return status;
  } else if (entry) {
    m_file.findDwgIdForElement(entry->getElementId(), textStyle);
  }
  return textStyle.isNull() ? Status::Ok : m_host.setDimtxsty(textStyle);
}

Status StyleImport::applyText() const {
  if (Status status = applyTextStyle(); failed(status)) return status;
  if (m_style.textColorOverride) {
    KyCmColor color;
    if (Status status = convertColorDgn2Dwg(m_style.textColor, color); failed(status)) return status;
    m_host.setDimclrt(color);
  }
  m_host.setDimtxt(sizeOf(1.0));
  m_host.setDimgap(m_style.textBoxed ? -sizeOf(m_style.textMargin) : sizeOf(m_style.textMargin));
  m_host.setDimtih(m_style.textHorizontal);
  m_host.setDimtoh(m_style.textHorizontal);
  const DimNoteSettings* notes = m_style.findNoteSettings();
  const std::uint8_t aboveCode = notes ? notes->textAboveCode : 0;
  if (m_style.textInline) {
    m_host.setDimtad(0);
  } else if (m_style.extras && aboveCode <= 2) {
    m_host.setDimtad(aboveCode == 0 ? 1 : 2);
  }
  applyJustification(m_host, static_cast<DimJustification>(m_style.textJustification));
  if (m_style.textMoveSet) m_host.setDimtmove(m_style.textMoveLeader ? 1 : 2);
  if (m_style.textInside == DimStyleRecord::kTextForcedInside) m_host.setDimtix(true);
  return Status::Ok;
}

void StyleImport::applyScale() const {
  if (!m_style.extras) return;
  const double ofModel = m_model.getUseAnnotationScale() ? m_model.getAnnotationScale() : 1.0;
  m_host.setDimscale(std::abs(m_style.extras->useScale ? m_style.extras->scale : ofModel));
}

double StyleImport::primaryUnit() const {
  const bool showsSub = showsSubUnitsOnly(m_style.primaryFormat);
  if (m_style.useStyleUnits) return (showsSub ? m_style.primarySubUnit : m_style.primaryMasterUnit).ratio();
  return showsSub ? m_model.getSubUnitRatio() : m_model.getMasterUnitRatio();
}

double StyleImport::unitFactor() const {
  return factorBetween(drawingUnit(m_model), countedUnit(primaryUnit(), m_host.dimlunit()));
}

void StyleImport::applyNumberFormat(const MsDimAccuracy& accuracy) const {
  m_host.setDimlunit(accuracy.kind);
  m_host.setDimdec(accuracy.precision);
  m_host.setDimtdec(accuracy.precision);
  m_host.setDimzin(zeros().forLengths());
  if (accuracy.kind == dimunits::kDecimal) {
    if (!m_style.decimalComma && m_style.decimalFormat == DimStyleRecord::kDecimalOfSystem) {
      m_host.setDimlunit(dimunits::kSystem);
    } else {
      m_host.setDimdsep(m_style.decimalComma ? L',' : L'.');
    }
  } else if (accuracy.kind == dimunits::kFractional) {
    const bool isStacked = m_style.fractionFormat & 1;
    m_host.setDimfrac(isStacked ? 0 : m_style.fractionFormat != 0 || m_style.archUnitsFlag830 ? 1 : 2);
    if (isStacked && m_style.toleranceJust <= 2) m_host.setDimtolj(m_style.toleranceJust);
  }
  if (m_style.angleFormatOn) {
    const MsDwgAngleFormat angles = angleFormatOf(m_style);
    m_host.setDimaunit(angles.aunits);
    m_host.setDimadec(angles.auprec);
  }
  m_host.setDimazin(DimZeros{m_style.angleShowLeadingZero, m_style.angleShowTrailingZeros}.forAngles());
}

Status StyleImport::applyUnits() const {
  if (std::abs(m_model.getMasterUnitNumerator()) < kTinyRatio || std::abs(m_model.getSubUnitNumerator()) < kTinyRatio) {
    return Status::InvalidInput;
  }
  applyNumberFormat(accuracyIn(primaryUnit(), m_style.primaryAccuracy));
  m_host.setDimlfac(std::max(std::abs(unitFactor() * m_style.scaleFactor), kTinyRatio));

  // The host takes the alternate value from the primary one, which has the scale factor in it already.
  const DimUnit& unit =
      showsSubUnitsOnly(m_style.secondaryFormat) ? m_style.secondarySubUnit : m_style.secondaryMasterUnit;
  const MsDimAccuracy secondary = accuracyIn(unit.ratio(), m_style.secondaryAccuracy);
  m_host.setDimaltu(secondary.kind);
  m_host.setDimaltd(secondary.precision);
  m_host.setDimalttd(secondary.precision);
  const double counted = countedUnit(primaryUnit(), m_host.dimlunit());
  m_host.setDimaltf(std::max(factorBetween(counted, countedUnit(unit.ratio(), secondary.kind)), kTiny));
  if (m_style.secondaryUnitsOn) {
    m_host.setDimalt(true);
    m_host.setDimaltrnd(0.0);
    m_host.setDimaltz(secondaryZeros().forTolerances());
  }
  return Status::Ok;
}

void StyleImport::applyAffixes() const {
  const auto around = [](const DimAffixes& affixes, const wchar_t* mark) {
    return affixes.prefix.isEmpty() && affixes.suffix.isEmpty() ? KyString() : affixes.prefix + mark + affixes.suffix;
  };
  const KyString primary = around(m_style.getPrimaryAffixes(), L"<>");
  m_host.setDimpost(m_style.secondaryUnitsOn ? primary + L"\\X" : primary);  // that one goes below the line
  if (m_style.secondaryUnitsOn) m_host.setDimapost(around(m_style.getSecondaryAffixes(), L"[]"));
}

void StyleImport::applyTolerance() const {
  if (!m_style.toleranceOn) return;
  const double upper = convertLengthDgn2Dwg(m_style.toleranceUpper) * unitFactor();
  const double lower = convertLengthDgn2Dwg(m_style.toleranceLower) * unitFactor();
  if (std::abs(m_style.toleranceUpper) >= kTiny || std::abs(m_style.toleranceLower) >= kTiny) {
    m_host.setDimtp(upper);
    if (m_style.toleranceAsLimits) {
      m_host.setDimlim(true);
      m_host.setDimtm(lower);
    } else {
      // The host shows one value behind a plus-minus sign when both are equal.
      const bool areTwo = m_style.toleranceTwoValues || differ(m_style.toleranceUpper, m_style.toleranceLower);
      m_host.setDimtol(true);
      m_host.setDimtm(areTwo ? lower + 1e-9 : upper);
    }
  }
  m_host.setDimtfac(m_style.toleranceTextScale);
  m_host.setDimtolj(1);
  m_host.setDimtzin(zeros().forTolerances());
  if (m_style.secondaryUnitsOn) m_host.setDimalttz(secondaryZeros().forTolerances());
}

DimArrowhead StyleImport::findArrowhead(std::uint8_t terminator, const MsTerminatorBlocks& blocks) const {
  const DimSymbol* symbol = m_style.findTerminator(terminator);
  if (!symbol || !symbol->isCell()) return {.name = arrowheadName(terminator, m_style.arrowheadType)};
  const auto found = blocks.find(symbol->cellName);
  return found == blocks.end() ? DimArrowhead{.name = findArrowheadName(symbol->cellName)}
                               : DimArrowhead{.block = found->second};
}

Status StyleImport::applyArrowheads(const MsTerminatorBlocks& blocks) const {
  m_host.setDimasz(sizeOf(3.0 * m_style.terminatorHeight));
  m_host.setDimcen(convertLengthDgn2Dwg(m_style.centerSize));
  m_host.setDimsah(true);
  const DimStyleTemplate linear = m_style.getTemplate(0);
  const DimNoteSettings* notes = m_style.findNoteSettings();
  const bool hasOwn = notes && notes->noteTerminator != dimterminator::kNoteCell;
  for (const auto& [end, terminator] : {std::pair{DimArrowEnd::First, linear.leftTerminator},
                                        {DimArrowEnd::Second, linear.rightTerminator},
                                        {DimArrowEnd::Leader, hasOwn ? notes->noteTerminator : terminator::kArrow}}) {
    if (Status status = setArrowhead(m_host, end, findArrowhead(terminator, blocks)); failed(status)) return status;
  }
  return Status::Ok;
}

}  // namespace

Status MsDimStyle::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  if (std::abs(textHeight) < kTiny) {
    const MsDgnFileHeader* header = file->getFileHeader();
    textHeight = header && header->getUorScale() > kTiny ? header->getUorScale() : kDefaultTextHeight;
  }
  auto style = std::make_unique<KyDbDimStyleTableRecord>();
  if (Status status = style->setName(file->legalizeDimStyleName(getName(), NameSide::Host)); failed(status)) {
    return status;
  }
  object = std::move(style);
  return Status::Ok;
}

Status MsDimStyle::applyToDwgObject(KyDbObjectId blockTable, KyDbObject& object) {
  auto* host = KyDbDimStyleTableRecord::cast(&object);
  MsDatabase* file = currentV8Database();
  MsModel* model = file ? file->getActiveModel() : nullptr;
  const MsModelSettings* settings = model ? model->getSettings() : nullptr;
  if (!host || !settings) return Status::MissingObject;

  MsTerminatorBlocks blocks;
  if (Status status = buildTerminatorBlocks(blockTable, *this, blocks); failed(status)) return status;
  if (!getName().isEmpty()) {
    if (Status status = writeRestoreRecord(host->name()); failed(status)) return status;
  }
  const StyleImport import(*this, *host, *file, *settings);
  if (Status status = import.applyDimensionLine(); failed(status)) return status;
  if (Status status = import.applyExtensionLines(); failed(status)) return status;
  if (Status status = import.applyText(); failed(status)) return status;
  import.applyScale();
  if (Status status = import.applyUnits(); failed(status)) return status;
  import.applyAffixes();
  import.applyTolerance();
  return import.applyArrowheads(blocks);
}
