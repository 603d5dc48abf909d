// The linetype that a line style number stands for. Every element asks, so every answer is kept for the conversion.
#include "core/geometry/drawn_width.h"
#include "core/session/trans_context.h"
#include "core/values/line_style_bridge.h"
#include "core/values/line_styles.h"
#include "core/values/standard_linetypes.h"
#include "platform/dgn/file/model.h"
#include "platform/host/database/db_database.h"
#include "v8/element/element_types.h"
#include "v8/file/database.h"
#include "v8/tables/line_style.h"

namespace {

bool isEndless(const ElementHandle& element) {
  for (const DgnLinkage& linkage : element.BeginElementLinkages()) {
    if (linkage.id == dgnlinkage::kHostLineKind) return true;  // other lines have none
  }
  return false;
}

// Lines without an end would make every dash too long, and so would points far from all that has dashes.
double drawnWidth(DgnModel& model) {
  MsDrawnWidth drawn;
  for (const ElementRefPtr& element : *model.GetGraphicElementsP()) {
    const ElementHandle handle(element, &model);
    if (!handle.IsValid() || isEndless(handle)) continue;
    const DgnDisplayHeader& header = handle.GetElementData()->display;
    const auto &low = header.rangeLow, &high = header.rangeHigh;
    if (low[0] >= high[0] && low[1] >= high[1]) continue;
    drawn.add(static_cast<double>(low[0]), static_cast<double>(high[0]));
  }
  return drawn.width();
}

// These three answer a null id where there is no such linetype and none can be made, whatever the reason.

KyDbObjectId standardLinetype(std::uint32_t number, MsDatabase& file, KyDbDatabase& drawing) {
  const KyString key = std::to_wstring(number);
  bool isUsersChoice = false;
  KyString name = file.resolveDwgLinetypeName(key, isUsersChoice);
  KyDbObjectId linetype;
  if (number == 0 || isUsersChoice) {
    return succeeded(findOrLoadLinetype(drawing, name, DgnFileKind::V8, linetype)) ? linetype : KyDbObjectId();
  }
  if (name.isEmpty()) name = linetypeOfStandardStyle(number);
  MsModelBase* current = currentDgnModel();
  const MsModel* model = current ? static_cast<MsModel*>(current) : file.getActiveModel();
  const double dashUnit = model && model->getDgnModel() ? standardDashUnit(drawnWidth(*model->getDgnModel())) : 1.0;
  return succeeded(generateStandardLinetype(dashUnit, number, name, linetype)) ? linetype : KyDbObjectId();
}

KyDbObjectId importedLinetype(const MsLineStyle& style, const MsDatabase& file) {
  KyDbObjectId linetype;
  return file.findDwgIdForElement(style.getElementId(), linetype) ? linetype : KyDbObjectId();
}

// For a number that the file uses without naming it: the translator may know it.
KyDbObjectId translatedLinetype(std::uint32_t number, const MsDatabase& file, KyDbDatabase& drawing) {
  KyString dgnName;
  if (failed(lsTransGetLSNameById(file.getFileName(), number, dgnName))) return {};
  KyString name = dgnName;
  KyDbObjectId linetype;
  for (int i = 0; succeeded(findLinetype(drawing, name, linetype)); ++i) name = KyString().format(L"$%d$", i) + dgnName;
  bool translated = false;
  const Status status = translateDefinition(drawing, dgnName, name, dgnName, linetype, translated);
  return succeeded(status) && translated ? linetype : KyDbObjectId();
}

}  // namespace

Status MsLineStyles::getDwgLinetypeId(std::uint32_t number, KyDbObjectId& linetype) const {
  MsDatabase* file = currentV8Database();
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!file || !drawing) return Status::InvalidInput;
  if (file->findDwgLinetypeForLineStyle(number, linetype)) return Status::Ok;

  linetype = {};
  const wchar_t* otherwise = L"Continuous";
  if (number == v8::kStyleByCell) {
    otherwise = L"ByBlock";
  } else if (number == v8::kStyleByLevel) {
    otherwise = L"ByLayer";
  } else if (number < kStandardLineStyles) {
    linetype = standardLinetype(number, *file, *drawing);
  } else if (const MsLineStyle* style = findByNumber(static_cast<std::int32_t>(number))) {
    linetype = importedLinetype(*style, *file);
  } else {
    linetype = translatedLinetype(number, *file, *drawing);
  }
  if (linetype.isNull()) {
    if (Status status = findLinetype(*drawing, otherwise, linetype); failed(status)) return status;
  }
  file->setLinetypeForLineStyle(number, linetype);
  return Status::Ok;
}

Status getDwgLinetypeId(std::uint32_t lineStyle, KyDbObjectId& linetype) {
  const MsDatabase* file = currentV8Database();
  const MsLineStyles* styles = file ? file->getLineStyles() : nullptr;
  return styles ? styles->getDwgLinetypeId(lineStyle, linetype) : Status::InvalidInput;
}
