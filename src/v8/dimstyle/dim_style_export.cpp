// A dimension style of the drawing becomes one of the design file: first what an import has left for it in the drawing,
// then the host's settings over that.
#include <cmath>

#include "core/session/trans_context.h"
#include "core/values/colors.h"
#include "core/values/formats.h"
#include "core/values/tolerance.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "v8/dimstyle/dim_style.h"
#include "v8/dimstyle/dim_values.h"
#include "v8/file/database.h"
#include "v8/text/text_style.h"

namespace {

constexpr std::size_t kRadiusTemplate = 10, kDiameterTemplate = 11, kUntouchedTemplate = 7;  // indexes

struct ArrowNames {  // of the host's blocks; empty for the filled arrow
  KyString first;
  KyString second;
  KyString leader;
};

Status readBlockName(KyDbObjectId id, KyString& name) {
  if (id.isNull()) return Status::Ok;
  const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Read);
  return block ? block->getName(name) : block.status();
}

Status readLine(const KyCmColor& color, KyDbObjectId linetype, std::int16_t weight, std::uint32_t& dgnColor,
                std::int32_t& lineStyle, std::uint32_t& dgnWeight) {
  if (Status status = convertColorDwg2Dgn(color, dgnColor); failed(status)) return status;
  lineStyle = v8::kStyleByCell;
  if (!linetype.isNull()) {
    if (Status status = MsDimStyle::lineStyleForLinetype(linetype, lineStyle); failed(status)) return status;
  }
  return convertLineWeightDwg2Dgn(weight, dgnWeight);
}

class StyleExport {
 public:
  StyleExport(DimStyleRecord& style, const KyDbDimSettings& host, const MsDatabase& file, const MsModelSettings& model)
      : m_style(style),
        m_notes(style.makeNoteSettings()),
        m_host(host),
        m_file(file),
        m_units(model, host.dimlunit()) {}

  Status readText();
  Status readLines();
  void readScale();
  Status readUnits();
  Status readSecondaryUnits();
  void readAffixes();
  void readTolerance();
  Status readTerminators();
  void readNoteDefaults();

 private:
  bool hasTextHeight() const { return std::abs(m_style.textHeight) >= kTiny; }
  double relative(double length) const { return convertLengthDwg2Dgn(length) / m_style.textHeight; }
  Status readTextStyle(double& widthFactor);
  void readTextPlace();
  void chooseUnits();
  Status readAngleFormat();
  bool isImportedAs(std::uint8_t terminator, std::uint8_t form, const KyString& block) const;
  bool keepRestoredTerminators(const ArrowNames& names);
  void useBlocksAsCells(const ArrowNames& names);
  void readLeaderArrow(const KyString& name, bool isRestored);
  void refreshTemplates();

  DimStyleRecord& m_style;
  DimNoteSettings& m_notes;
  const KyDbDimSettings& m_host;
  const MsDatabase& m_file;
  const DimExportUnits m_units;
};

Status StyleExport::readTextStyle(double& widthFactor) {
  if (m_host.dimtxsty().isNull()) return Status::Ok;
  const MsTextStyles* textStyles = m_file.getTextStyleHeader();
  if (!textStyles) return Status::MissingObject;
  std::uint64_t entryId = 0;
  if (!m_file.findElementIdForDwgId(m_host.dimtxsty(), entryId)) return Status::InvalidInput;
  if (const MsTextStyle* entry = textStyles->findByEntryId(entryId)) {
    m_style.textStyleNumber = entry->getStyleNumber();
    m_style.textFont = entry->getFontNumber();
  }
  const KyDbOpened<KyDbTextStyleTableRecord> textStyle(m_host.dimtxsty(), OpenMode::Read);
  if (textStyle) widthFactor = textStyle->xScale();
  return textStyle.status();
}

Status StyleExport::readText() {
  double widthFactor = 1.0;
  if (Status status = readTextStyle(widthFactor); failed(status)) return status;
  if (Status status = convertColorDwg2Dgn(m_host.dimclrt(), m_style.textColor); failed(status)) return status;
  m_style.textWeight = kDgnByCell;
  m_style.textHeight = convertLengthDwg2Dgn(m_host.dimtxt());
  m_style.textWidth = m_style.textHeight * widthFactor;
  m_style.textColorOverride = m_style.textWeightOverride = true;
  m_style.textHeightOverride = m_style.textWidthOverride = true;
  if (hasTextHeight()) readTextPlace();
  return Status::Ok;
}

void StyleExport::readTextPlace() {
  m_style.textBoxed = m_host.dimgap() < 0.0;
  m_style.textMargin = relative(std::abs(m_host.dimgap()));
  m_style.textHorizontal = m_host.dimtih() && m_host.dimtoh();
  m_style.textInline = m_host.dimtad() == 0;
  m_notes.textAboveCode = m_host.dimtad() == 2;  // on the side away from what is measured
  m_style.textJustification = static_cast<std::uint8_t>(justificationOf(m_host));
  m_style.textMoveSet = m_host.dimtmove() == 1 || m_host.dimtmove() == 2;
  m_style.textMoveLeader = m_style.textMoveFlag105 = m_host.dimtmove() == 1;
}

Status StyleExport::readLines() {
  DimStyleRecord& s = m_style;
  s.dimLineColorOverride = s.dimLineStyleOverride = s.dimLineWeightOverride = true;
  s.extensionLineColorOverride = s.extensionLineStyleOverride = s.extensionLineWeightOverride = true;
  s.stackOffset = convertLengthDwg2Dgn(m_host.dimdli());
  s.extensionLinesOn = !m_host.dimse1() && !m_host.dimse2();
  s.joinWhenTextOutside = m_host.dimtofl();
  if (hasTextHeight()) {
    s.extensionExtend = relative(m_host.dimexe());
    s.extensionOffset = m_host.dimfxlenOn() ? -relative(m_host.dimfxlen()) : relative(m_host.dimexo());
  }
  const Status status =
      readLine(m_host.dimclrd(), m_host.dimltype(), m_host.dimlwd(), s.dimLineColor, s.dimLineStyle, s.dimLineWeight);
  if (failed(status)) return status;
  return readLine(m_host.dimclre(), m_host.dimltex1(), m_host.dimlwe(), s.extensionLineColor, s.extensionLineStyle,
                  s.extensionLineWeight);
}

void StyleExport::readScale() {
  if (std::abs(m_host.dimscale()) >= kTiny) {
    m_style.extras->useScale = m_notes.scaleFromHost = true;
    m_style.extras->scale = m_host.dimscale();
  }
  if (m_host.dimtix()) m_style.textInside = DimStyleRecord::kTextForcedInside;
  if (m_host.dimtofl()) {
    m_style.templates[kRadiusTemplate].flag710 = 1;
    m_style.templates[kDiameterTemplate].flag710 = 2;
  }
}

void StyleExport::chooseUnits() {
  if (dimunits::isFeetAndInches(m_host.dimlunit())) m_style.primaryFormat = DimValueFormat::MasterLabelDashSubLabel;
  m_style.useStyleUnits = m_units.areOwn;
  m_style.primaryMasterUnit = m_units.master;
  m_style.primarySubUnit = m_units.sub;
}

Status StyleExport::readAngleFormat() {
  constexpr int kMinutesAndSeconds = 1, kMostPlaces = 7;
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

Status StyleExport::readUnits() {
  const int format = m_host.dimlunit();
  const bool isOfSystem = format == dimunits::kSystem;
  const auto accuracy = convertDimAccuracyDwg2Dgn({isOfSystem ? dimunits::kDecimal : format, m_host.dimdec()});
  if (!accuracy) return Status::InvalidInput;
  m_style.primaryAccuracy = *accuracy;
  chooseUnits();
  if (isOfSystem) m_style.decimalFormat = DimStyleRecord::kDecimalOfSystem;
  m_style.decimalComma = m_host.dimdsep() == L',';
  m_style.archUnitsFlag830 = format == dimunits::kArchitectural || format == dimunits::kFractional;
  m_style.archUnitsFlag833 = m_style.archUnitsFlag830;
  m_style.fractionFormat = m_host.dimfrac() == 0 ? 1 : m_host.dimfrac() == 1 ? 2 : 0;
  if (m_host.dimfrac() == 0 && m_host.dimtolj() >= 0 && m_host.dimtolj() <= 2) {
    m_style.toleranceJust = static_cast<std::uint8_t>(m_host.dimtolj());
  }
  m_style.scaleFactor = m_host.dimlfac() * m_units.factor;
  const DimZeros zeros = DimZeros::ofLengths(m_host.dimzin());
  m_style.showLeadingZero = zeros.leading;
  m_style.showTrailingZeros = zeros.trailing;
  return readAngleFormat();
}

Status StyleExport::readSecondaryUnits() {
  const int format = m_host.dimaltu();
  const auto accuracy = convertDimAccuracyDwg2Dgn({format, m_host.dimaltd()});
  if (!accuracy) return Status::InvalidInput;
  m_style.secondaryAccuracy = *accuracy;
  m_style.secondaryUnitsOn = m_host.dimalt();

  const bool countsInches = dimunits::isFeetAndInches(m_host.dimlunit());
  DimUnit unit = (countsInches ? m_style.primarySubUnit : m_style.primaryMasterUnit).dividedBy(m_host.dimaltf());
  if (dimunits::isFeetAndInches(format) || format == dimunits::kSystem) {
    m_style.secondaryFormat = DimValueFormat::MasterLabel;
    unit.label = L"\"";
  }
  m_style.secondaryMasterUnit = m_style.secondarySubUnit = unit;
  const DimZeros zeros = DimZeros::ofLengths(m_host.dimaltz());
  m_style.secondaryShowLeadingZero = zeros.leading;
  m_style.secondaryShowTrailingZeros = zeros.trailing;
  return Status::Ok;
}

// A design file holds one character on each side. A text that the restored characters spell already leaves them where
// they are, or it would grow with every trip.
void StyleExport::readAffixes() {
  const auto take = [&](const KyString& text, const KyString& restored, std::uint16_t& besideSecondary,
                        DimSymbol& symbol) {
    if (text.isEmpty() || text == restored) return;
    if (m_style.secondaryUnitsOn) {
      besideSecondary = firstCharacter(text);
    } else {
      symbol.character = firstCharacter(text);
      symbol.type |= 1;
    }
  };
  const DimAffixes restored = m_style.getPrimaryAffixes();
  const DimAffixes primary = splitDimAffixes(m_host.dimpost(), L"<>");
  take(primary.prefix, restored.prefix, m_style.primaryPrefixChar, m_style.prefixSymbol);
  take(primary.suffix, restored.suffix, m_style.primarySuffixChar, m_style.suffixSymbol);
  const DimAffixes secondary = splitDimAffixes(m_host.dimapost(), L"[]");
  if (!secondary.prefix.isEmpty()) m_style.secondaryPrefixChar = firstCharacter(secondary.prefix);
  if (!secondary.suffix.isEmpty()) m_style.secondarySuffixChar = firstCharacter(secondary.suffix);
}

void StyleExport::readTolerance() {
  const bool hasUpper = std::abs(m_host.dimtp()) >= kTiny;
  const bool hasLower = std::abs(m_host.dimtm()) >= kTiny;
  m_style.toleranceOn = m_host.dimlim() || m_host.dimtol();
  m_style.toleranceAsLimits = m_host.dimlim();
  m_style.toleranceTwoValues = hasUpper || hasLower;
  m_style.toleranceUpper = convertLengthDwg2Dgn(m_host.dimtp() * m_units.factor);
  m_style.toleranceLower = hasLower ? convertLengthDwg2Dgn(m_host.dimtm() * m_units.factor) : 0.0;
  m_style.toleranceTextScale = m_host.dimtfac();
}

// Whether an import gives this block for the terminator. That of a cell has the cell's name with a number behind it.
bool StyleExport::isImportedAs(std::uint8_t terminator, std::uint8_t form, const KyString& block) const {
  const DimSymbol* symbol = m_style.findTerminator(terminator);
  if (symbol && symbol->isCell()) return block.left(symbol->cellName.length()).equalsNoCase(symbol->cellName);
  return block.equalsNoCase(KyString(arrowheadName(terminator, form)));
}

// False when the drawing shows other arrowheads than those of the import.
bool StyleExport::keepRestoredTerminators(const ArrowNames& names) {
  if (!m_style.restoreRecordLoaded) return false;
  const DimStyleTemplate linear = m_style.getTemplate(0);
  for (std::uint8_t form : {terminator::kFilled, terminator::kOpen, terminator::kClosed}) {
    if (isImportedAs(linear.leftTerminator, form, names.first) &&
        isImportedAs(linear.rightTerminator, form, names.second)) {
      m_style.arrowheadType = form;
      return true;
    }
  }
  return false;
}

void StyleExport::useBlocksAsCells(const ArrowNames& names) {
  const auto use = [](DimSymbol& symbol, const KyString& block) {
    symbol.type = dimterminator::kKindCell;
    symbol.cellName = block;
  };
  if (!names.first.isEmpty()) use(m_style.stroke, names.first);
  if (!names.second.isEmpty()) use(m_style.origin, names.second);
  m_style.arrow.type = 0;
  if (!names.first.isEmpty() && !names.second.isEmpty()) use(m_style.arrow, names.second);

  for (std::size_t index = 0; index < kDimTemplateCount; ++index) {
    DimStyleTemplate flags = m_style.getTemplate(index);
    if (flags.usesLayoutB || index == kUntouchedTemplate) continue;
    flags.leftTerminator = names.first.isEmpty() ? terminator::kArrow : terminator::kStroke;
    flags.rightTerminator = names.second.isEmpty() ? terminator::kArrow : terminator::kOrigin;
    m_style.templates[index] = flags;
    m_style.templateWords[index] = packDimTemplate(flags);
  }
}

void StyleExport::readLeaderArrow(const KyString& name, bool isRestored) {
  m_notes.noteTerminator = terminator::kArrow;
  if (name.isEmpty()) return;
  for (std::uint8_t known = terminator::kNone; isRestored && known <= terminator::kDot; ++known) {
    m_notes.noteTerminator = known;
    if (isImportedAs(known, m_style.arrowheadType, name)) return;
  }
  m_notes.noteTerminator = dimterminator::kNoteCell;
  m_notes.noteTerminatorMode = dimterminator::kKindCell;
  m_style.noteTerminatorCellName = name;
}

void StyleExport::refreshTemplates() {
  for (DimStyleTemplate& flags : m_style.templates) {
    if (&flags == &m_style.templates[kUntouchedTemplate]) continue;
    flags.flag316 = flags.flag801 = 0;
    flags.leftExtensionLine = !m_host.dimse1();
    flags.rightExtensionLine = !m_host.dimse2();
    if (flags.usesLayoutB) {
      flags.centerMark = std::abs(m_host.dimcen()) >= kTiny;
    } else {
      flags.flag710 = flags.flag712 = flags.flag213 = 0;
    }
  }
}

Status StyleExport::readTerminators() {
  if (hasTextHeight()) {
    m_style.terminatorWidth = relative(m_host.dimasz());
    m_style.terminatorHeight = m_style.terminatorWidth / 3.0;
  }
  m_style.terminatorFlag741 = true;
  m_style.centerSize = std::abs(m_host.dimcen()) >= kTiny ? convertLengthDwg2Dgn(m_host.dimcen()) : 0.0;

  ArrowNames names;
  const bool areSeparate = m_host.dimsah();
  for (const auto& [block, name] : {std::pair{areSeparate ? m_host.dimblk1() : m_host.dimblk(), &names.first},
                                    {areSeparate ? m_host.dimblk2() : m_host.dimblk(), &names.second},
                                    {m_host.dimldrblk(), &names.leader}}) {
    if (Status status = readBlockName(block, *name); failed(status)) return status;
  }
  const bool isRestored = keepRestoredTerminators(names);
  if (!isRestored) useBlocksAsCells(names);
  readLeaderArrow(names.leader, isRestored);
  if (!m_style.restoreRecordLoaded) refreshTemplates();
  return Status::Ok;
}

// What the host keeps about leaders for the whole drawing, as numbers under group codes.
void StyleExport::readNoteDefaults() {
  const KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return;
  const KyDbOpened<KyDbDictionary> named(drawing->namedObjectsId(), OpenMode::Read);
  KyDbObjectId id;
  if (!named || failed(named->getAt(L"PexoDim", id))) return;
  const KyDbOpened<KyDbXrecord> record(id, OpenMode::Read);
  if (!record) return;  // another kind of object has that name

  const auto valueOf = [&](std::int16_t code) {
    int value = 0;
    for (const KyDbXrecordItem& item : record->items()) {
      if (const auto* number = std::get_if<std::int16_t>(&item.value); number && item.code == code) value = *number;
    }
    return value;
  };
  constexpr std::uint8_t kUnderlined = 8;
  m_notes.value409 = valueOf(64) == 1 ? kUnderlined : static_cast<std::uint8_t>(valueOf(62) + 1);
  m_notes.value408 = valueOf(64) == 1 ? kUnderlined : static_cast<std::uint8_t>(valueOf(63) + 1);
  m_notes.flag405 = valueOf(65) == 1;
  if (valueOf(69) != 1) m_style.placement402 |= 2;
  if (valueOf(72) == 1) m_style.placement401 |= 8;
}

}  // namespace

Status MsDimStyle::lineStyleForLinetype(KyDbObjectId linetype, std::int32_t& lineStyle) {
  lineStyle = 0;
  const MsDatabase* file = currentV8Database();
  if (!file) return Status::MissingObject;
  const auto number = file->getLineStyleForLinetype(linetype);
  if (number) lineStyle = static_cast<std::int32_t>(*number);
  return number ? Status::Ok : Status::InvalidInput;
}

Status MsDimStyle::fromDwgEntity(const KyDbObject* object, bool& handled) {
  handled = true;
  const auto* host = KyDbDimStyleTableRecord::cast(object);
  MsDatabase* file = currentV8Database();
  MsModel* model = file ? file->getActiveModel() : nullptr;
  const MsModelSettings* settings = model ? model->getSettings() : nullptr;
  if (!host || !settings) return Status::MissingObject;
  setName(file->legalizeDimStyleName(host->name(), NameSide::Dgn));
  extras.reset();
  if (Status status = readRestoreRecord(host->name()); failed(status)) return status;

  StyleExport style(*this, *host, *file, *settings);
  if (Status status = style.readText(); failed(status)) return status;
  if (Status status = style.readLines(); failed(status)) return status;
  style.readScale();
  if (Status status = style.readUnits(); failed(status)) return status;
  if (Status status = style.readSecondaryUnits(); failed(status)) return status;
  style.readAffixes();
  style.readTolerance();
  if (Status status = style.readTerminators(); failed(status)) return status;
  style.readNoteDefaults();
  return Status::Ok;
}
