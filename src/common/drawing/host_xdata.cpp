#include "common/drawing/host_xdata.h"

#include <limits>

#include "core/session/trans_context.h"
#include "core/values/line_style_modifiers.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"

namespace {

const KyString kModifierApplication = L"PEXO_DGNLS";

KyDbXDataItem realItem(double value) {
  return {xdatacode::kReal, std::abs(value) < std::numeric_limits<double>::min() ? 0.0 : value};
}

}  // namespace

bool isPlainXDataCode(int code) {
  using namespace xdatacode;
  return code == kText || code == kLayerName || code == kChunk || (code >= kPoint && code <= kPoint + 3) ||
         (code >= kReal && code <= kReal + 2) || code == kShort || code == kLong;
}

bool hasMatchingBraces(const KyDbXData& group) {
  int depth = 0;
  for (const KyDbXDataItem& item : group) {
    if (item.code != xdatacode::kBrace) continue;
    const auto* brace = std::get_if<KyString>(&item.value);
    if (!brace || (*brace != L"{" && *brace != L"}")) return false;
    depth += *brace == L"{" ? 1 : -1;
    if (depth < 0) return false;
  }
  return depth == 0;
}

Status registerApplication(const KyString& name) {
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::NullObject;
  KyDbOpened<KyDbRegAppTable> table(drawing->symbolTableId(SymbolTable::RegApp), OpenMode::Write);
  if (!table) return table.status();
  if (table->has(name)) return Status::Ok;
  auto record = std::make_unique<KyDbRegAppTableRecord>();
  return succeeded(record->setName(name)) && table->add(std::move(record)) ? Status::Ok : Status::UnusableName;
}

bool saysOnlyScaleAndWidths(const KyDbXData& group) {
  constexpr std::uint32_t kOfEntity = MsLineStyleModifiers::kScale | MsLineStyleModifiers::kStartWidth |
                                      MsLineStyleModifiers::kEndWidth | MsLineStyleModifiers::kAbsoluteWidths;
  const auto* application = group.empty() ? nullptr : std::get_if<KyString>(&group.front().value);
  const auto* flags = group.size() > 1 ? std::get_if<std::int32_t>(&group[1].value) : nullptr;
  return application && *application == kModifierApplication && flags &&
         !(static_cast<std::uint32_t>(*flags) & ~kOfEntity);
}

Status keepModifiersAsXData(const MsLineStyleModifiers& record, double startWidth, double endWidth,
                            KyDbObject& entity) {
  if (!entity.extendedData(kModifierApplication).empty()) return Status::Ok;
  if (Status status = registerApplication(kModifierApplication); failed(status)) return status;
  MsLineStyleModifiers host = record;
  host.startWidth = convertLengthDgn2Dwg(startWidth);
  host.endWidth = convertLengthDgn2Dwg(endWidth);
  host.phaseDistance = convertLengthDgn2Dwg(record.phaseDistance);
  KyDbXData data{{xdatacode::kApplication, kModifierApplication},
                 {xdatacode::kLong, static_cast<std::int32_t>(host.flags)}};
  for (const MsLineStyleModifiers::Value& value : MsLineStyleModifiers::kValues) {
    if (host.has(value.flag)) data.push_back(realItem(host.*value.member));
  }
  if (host.has(MsLineStyleModifiers::kRotation)) {
    for (double part : host.rotation) data.push_back(realItem(part));
  }
  return entity.setExtendedData(data);
}
