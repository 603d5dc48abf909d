/*
 * Carries the settings of a V8 model between the library's model information and this object, and
 * fills them from a drawing's layout on export. save() fetches the model information anew and
 * overwrites only what is held here, so the sheet flag, origin and annotation scale must be set
 * before it runs. For a paper layout, the paper is measured at model scale, then turned, then
 * divided by the final scale, and each step needs the result of the one before.
 */
#include "v8/file/model_settings.h"

#include <algorithm>

#include "core/session/options.h"
#include "core/session/trans_setup.h"
#include "core/values/units.h"
#include "platform/dgn/file/model.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/geometry/ge.h"
#include "v8/file/database.h"
#include "v8/file/file_header.h"

namespace {

std::uint32_t unitCodeOf(const UnitDefinition& unit) {
  constexpr std::uint32_t kEnglish = 1, kMetric = 2;
  return unit.system == kMetric ? unitsystem::kMetric : unit.system == kEnglish ? unitsystem::kEnglish : 0;
}

double finiteOrZero(double value) { return std::isfinite(value) ? value : 0.0; }
// Zero, negative, infinite and NaN scales count as 1.0, so a quotient such as 50 / 0 still leaves
// a scale to divide by.
double usableScale(double scale) { return std::isfinite(scale) && scale > 0.0 ? scale : 1.0; }
KyGePoint3d finite(const KyGePoint3d& point) {
  return {finiteOrZero(point.x), finiteOrZero(point.y), finiteOrZero(point.z)};
}
// Cuts toward zero, so 2.7 becomes 2 and -2.7 becomes -2; what is not finite ends as 0.
KyGePoint3d whole(const KyGePoint3d& point) {
  return finite({std::trunc(point.x), std::trunc(point.y), std::trunc(point.z)});
}
// A ratio of 0.3 rounds to 0 and is raised to 1. The upper bound stays below the 2147483647 that
// the result type holds, as a cast beyond it would be undefined.
std::int32_t countOf(double ratio) { return static_cast<std::int32_t>(std::clamp(std::round(ratio), 1.0, 2e9)); }

MsSheet readSheet(const SheetDef& definition) {
  MsSheet sheet{definition.printerName,
                definition.formName,
                {finiteOrZero(definition.origin.x), finiteOrZero(definition.origin.y)},
                finiteOrZero(definition.rotation),
                finiteOrZero(definition.width),
                finiteOrZero(definition.height),
                definition.GetPaperMargins(),
                unitCodeOf(definition.units)};
  for (double& margin : sheet.margins) margin = finiteOrZero(margin);
  // Turns {a, b, c, d} into {b, c, d, a}, which puts the margins that add to the width second and
  // fourth.
  std::ranges::rotate(sheet.margins, sheet.margins.begin() + 1);  // the library hands out the last one first
  return sheet;
}

// The unit code is not written: the definition keeps the units it has.
void writeSheet(const MsSheet& sheet, SheetDef& definition) {
  definition.printerName = sheet.printerName;
  definition.formName = sheet.formName;
  definition.origin = sheet.origin;
  definition.rotation = sheet.rotation;
  definition.SetPaperMargins(sheet.margins);
  definition.width = sheet.width;
  definition.height = sheet.height;
}

std::optional<double> millimetresPerUnit(PaperUnits units) {
  if (units == PaperUnits::Pixels) return std::nullopt;
  return units == PaperUnits::Inches ? kMillimetresPerInch : 1.0;
}

// The origin stays as it is, because it is a place in the model and not a size on the paper.
void divideLengths(MsSheet& sheet, double divisor) {
  sheet.width /= divisor;
  sheet.height /= divisor;
  for (double& margin : sheet.margins) margin /= divisor;
}

// The printable area, its margins and its corner, as they lie in the model.
MsSheet measurePaper(const KyDbLayout& layout, double plotScale) {
  MsSheet sheet;
  // Paper in pixels yields a sheet of zero size at (0, 0), with unit code 0.
  if (layout.paperUnits() == PaperUnits::Pixels) return sheet;
  const auto toDgn = [plotScale](double length) { return convertLengthDwg2Dgn(length * plotScale); };
  sheet.width = toDgn(layout.paperWidth() - layout.margin1() - layout.margin3());
  sheet.height = toDgn(layout.paperHeight() - layout.margin2() - layout.margin4());
  // Margins 1 and 3 reduced the width above. Starting with margin 2 puts them fourth and second,
  // where MsSheet expects the ones that add to the width.
  sheet.margins = {toDgn(layout.margin2()), toDgn(layout.margin3()), toDgn(layout.margin4()), toDgn(layout.margin1())};
  const bool isModelTab = layout.name().equalsNoCase(modelLayoutName());
  const KyGePoint2d corner = isModelTab ? layout.database()->plimmin() : layout.limitsMin();
  sheet.origin = {convertLengthDwg2Dgn(corner.x), convertLengthDwg2Dgn(corner.y)};
  const bool inInches = layout.paperUnits() == PaperUnits::Inches;
  sheet.unitCode = inInches ? unitsystem::kEnglish : unitsystem::kMetric;
  // The layout gives millimetres even for paper in inches, so 279.4 becomes 11.
  if (inInches) divideLengths(sheet, kMillimetresPerInch);
  return sheet;
}

// A sheet turns about its origin, which is the corner of the printable area that the turn brings to the lower left.
void turnSheet(MsSheet& sheet, int quarterTurns) {
  const double x = sheet.origin.x, y = sheet.origin.y, first = sheet.margins[0], second = sheet.margins[1];
  switch (quarterTurns) {
    case 0:
      sheet.origin = {x + second, y + first};
      break;
    case 1:
      sheet.origin = {x + first + sheet.height, y + second};
      break;
    case 2:
      sheet.origin = {x + second + sheet.width, y + first + sheet.height};
      break;
    case 3:
      sheet.origin = {x + first, y + second + sheet.width};
      break;
    default:
      sheet.origin = {sheet.height - x - first, y + second};
      quarterTurns = 1;
  }
  sheet.rotation = quarterTurns * kPi / 2.0;
}

}  // namespace

// A drawing that counts in inches has 25.4 mm to the unit whatever metresPerUnit says; otherwise
// 0.001 m gives 1 mm.
MsPaperUnits paperUnitsOf(const KyDbDatabase& drawing, double metresPerUnit) {
  return {countsInInches(drawing.lunits()) ? kMillimetresPerInch : 1000.0 * metresPerUnit,
          drawing.measurement() == 0 ? kMillimetresPerInch : 1.0};
}

Status MsModelSettings::load() {
  const DgnModel* model = m_model.getDgnModel();
  if (!model) return Status::InvalidInput;
  if (KyGePoint3d low, high; model->GetRange(low, high)) setRange(low, high);

  const ModelInfo& info = model->GetModelInfo();
  const auto unitOf = [](const UnitDefinition& unit) {
    return Unit{unitCodeOf(unit), unit.numerator, unit.denominator, unit.label};
  };
  m_master = unitOf(info.masterUnit);
  m_sub = unitOf(info.subUnit);
  m_storage = unitOf(info.storageUnit);
  m_uorPerStorage = info.uorPerStorage;
  m_isSheet = info.type == DgnModelType::Sheet;
  m_is3d = info.is3d;
  m_globalOrigin = finite(info.globalOrigin);
  m_useAnnotationScale = info.useAnnotationScale;
  m_annotationScale = usableScale(info.annotationScaleFactor);
  m_lineStyleScale = finiteOrZero(info.lineStyleScale);
  m_lineStyleScaleIsAnnotationScale = info.lineStyleScaleIsAnnotationScale;
  if (!m_isSheet) return Status::Ok;
  // Everything but the paper has been loaded by now, and it stays so despite the failure.
  if (!info.sheet) return Status::MissingObject;
  m_sheet = readSheet(*info.sheet);
  return Status::Ok;
}

Status MsModelSettings::save() {
  DgnModel* model = m_model.getDgnModel();
  if (!model) return Status::InvalidInput;
  ModelInfo info = model->GetModelInfo();
  info.type = m_isSheet ? DgnModelType::Sheet : DgnModelType::Design;
  info.isoPlane = m_isoPlane.value_or(info.isoPlane);
  // The scale read by load() is not written back. Only one given to setLineStyleScaleToWrite() is,
  // and it then stands on its own instead of following the annotation scale.
  if (m_lineStyleScaleToWrite) {
    info.lineStyleScale = *m_lineStyleScaleToWrite;
    info.lineStyleScaleIsAnnotationScale = false;
  }
  info.globalOrigin = m_globalOrigin;
  info.annotationScaleFactor = m_annotationScale;
  if (m_isSheet) {
    // Nothing has reached the model yet, so a failure here leaves it unchanged.
    if (!info.sheet) return Status::MissingObject;
    info.sheet->sheetName = info.name;
    writeSheet(m_sheet, *info.sheet);
  }
  return succeeded(model->SetModelInfo(info)) && succeeded(model->SaveModelSettings()) ? Status::Ok
                                                                                       : Status::DgnLibraryFailed;
}

void MsModelSettings::setModelType(DgnModelType type) {
  DgnModel* model = m_model.getDgnModel();
  if (!model) return;
  ModelInfo info = model->GetModelInfo();
  info.type = type;
  m_isSheet = type == DgnModelType::Sheet;
  if (m_isSheet) {
    // save() fails for a sheet without a definition, hence the empty one. The size set below stays
    // in this object until save() writes it.
    if (!info.sheet) info.sheet.emplace();
    m_sheet.origin = {};
    m_sheet.rotation = 0.0;
    m_sheet.width = 2794.0;
    m_sheet.height = 2159.0;
  }
  model->SetModelInfo(info);
}

void MsModelSettings::setUnitsFromMeasurement(Measurement measurement) {
  // Units per metre as a fraction: 10000 / 254 is about 39.37 inches. The sub and storage units
  // stay as they are.
  m_master = measurement == Measurement::English ? Unit{unitsystem::kEnglish, 10000.0, 254.0, L"in"}
                                                 : Unit{unitsystem::kMetric, 1000.0, 1.0, L"mm"};
}

void MsModelSettings::initFrom(const MsModelSettings& other) {
  m_isoPlane = 1;
  m_master = other.m_master;
  m_sub = other.m_sub;
  m_storage = other.m_storage;
  m_uorPerStorage = other.m_uorPerStorage;
}

Status MsModelSettings::fromLayout(const KyDbLayout* layout) {
  const KyDbDatabase* drawing = layout ? layout->database() : nullptr;
  if (!drawing || !m_model.getDgnModel()) return Status::MissingObject;
  m_isSheet = !layout->modelType();
  if (m_isSheet) return fromPaperLayout(*layout);
  setRange(convertPointDwg2Dgn(drawing->extmin(), GlobalOrigin::Add),
           convertPointDwg2Dgn(drawing->extmax(), GlobalOrigin::Add));
  return Status::Ok;
}

Status MsModelSettings::fromPaperLayout(const KyDbLayout& layout) {
  double onPaper = 1.0, inDrawing = 1.0;
  if (Status status = layout.getCustomPrintScale(onPaper, inDrawing); failed(status)) return status;
  m_isoPlane = 0;
  // 1 on paper for 50 in the drawing gives 50; a zero on paper gives infinity and so 1.0.
  m_annotationScale = usableScale(inDrawing / onPaper);
  m_sheet = measurePaper(layout, m_annotationScale);
  turnSheet(m_sheet, layout.plotRotation());
  m_sheet.formName = layout.mediaName().isEmpty() ? L"CUSTOM" : layout.mediaName();

  // The file keeps the paper in its own size, and the scale between it and the model apart.
  const double metres = currentTransSetup() && usesMasterUnits() ? getMasterUnitRatio() : getSubUnitRatio();
  const MsPaperUnits units = paperUnitsOf(*layout.database(), metres);
  // Brings both sides of the scale to millimetres. In a drawing in metres with paper in
  // millimetres, 1 : 0.05 becomes 0.05 * 1000 / 1 = 50, and paper 200 wide, measured as 200 * 0.05
  // = 10, ends as 10 / 50 = 0.2 metres. Pixels fall back on the paper unit of the drawing.
  m_annotationScale *= units.drawing / millimetresPerUnit(layout.paperUnits()).value_or(units.paper);
  divideLengths(m_sheet, m_annotationScale);
  return Status::Ok;
}

KyString MsModelSettings::getName() const {
  const DgnModel* model = m_model.getDgnModel();
  return model ? model->GetModelInfo().name : KyString();
}

// Goes to the model at once, without save(), which later copies the name to the sheet.
void MsModelSettings::setName(const KyString& name) {
  DgnModel* model = m_model.getDgnModel();
  if (!model || name.isEmpty()) return;
  ModelInfo info = model->GetModelInfo();
  info.name = name;
  model->SetModelInfo(info);
}

MsModelBase* MsModelSettings::getDgnModel() const { return &m_model; }

bool MsModelSettings::isHidden() const {
  const DgnModel* model = m_model.getDgnModel();
  return model && model->GetModelInfo().hidden;
}

double MsModelSettings::getUorPerStorage() const {
  // A negative value means that the resolution is to be taken from the file header.
  const MsDgnFileHeader* header = m_uorPerStorage < 0.0 ? m_model.file().getFileHeader() : nullptr;
  return usableUorPerStorage(header ? header->getUorScale() : m_uorPerStorage);
}

std::int32_t MsModelSettings::getSubUnitsPerMaster() const { return countOf(getMasterUnitRatio() / getSubUnitRatio()); }

std::int32_t MsModelSettings::getUorsPerSubUnit() const {
  // A sub unit of 0.001 m, a storage unit of 1 m and 10000 UORs per storage unit give 10.
  return countOf(getSubUnitRatio() / getStorageUnitRatio() * getUorPerStorage());
}

void MsModelSettings::setRange(const KyGePoint3d& low, const KyGePoint3d& high) {
  m_rangeLow = whole(low);
  m_rangeHigh = whole(high);
}
