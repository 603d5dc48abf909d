/*
 * Checks extended data, registers applications, and carries line style modifiers through a drawing
 * as extended data. keepModifiersAsXData writes the flags and then only the values whose flags are
 * set; restoreModifiers reads them back by position. Both must therefore walk kValues and then the
 * rotation in the same order.
 */
#include "common/drawing/host_xdata.h"

#include <algorithm>
#include <limits>

#include "core/session/trans_context.h"
#include "core/values/line_style_modifiers.h"
#include "core/values/units.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_tables.h"

namespace {

// Magnitudes below the smallest normal double, about 2.2e-308, are written as zero.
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
    // A closing brace before its opening one fails here, so "}{" is refused although its count
    // ends at zero. A group without braces passes.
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

Status keepModifiersAsXData(const MsLineStyleModifiers& record, double startWidth, double endWidth,
                            KyDbObject& entity) {
  // Checked first, so an entity that keeps its data causes no registration either.
  if (!entity.extendedData(kModifierApplication).empty()) return Status::Ok;
  if (Status status = registerApplication(kModifierApplication); failed(status)) return status;
  MsLineStyleModifiers host = record;
  host.startWidth = convertLengthDgn2Dwg(startWidth);
  host.endWidth = convertLengthDgn2Dwg(endWidth);
  host.phaseDistance = convertLengthDgn2Dwg(record.phaseDistance);
  // With only scale and rotation set, the items are application, flags, scale and then the parts
  // of the rotation.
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

KyDbXData keptModifiers(const KyDbObject& entity) { return entity.extendedData(kModifierApplication); }

void restoreModifiers(const KyDbXData& kept, MsLineStyleModifiers& record) {
  // These flags belong to the entity itself: their values are read but never reach the record.
  constexpr std::uint32_t kOfEntity = MsLineStyleModifiers::kScale | MsLineStyleModifiers::kStartWidth |
                                      MsLineStyleModifiers::kEndWidth | MsLineStyleModifiers::kAbsoluteWidths;
  const auto* flags = kept.size() > 1 ? std::get_if<std::int32_t>(&kept[1].value) : nullptr;
  if (!flags) return;
  MsLineStyleModifiers host;
  host.flags = static_cast<std::uint32_t>(*flags);
  // Skips the application and the flags; the size check above makes sure that both are there.
  auto item = kept.begin() + 2;
  // Steps on even if the item is no real number, so later values keep their places. A missing or
  // unfit item leaves the value as it was.
  const auto takeNext = [&](double& value) {
    const auto* next = item != kept.end() ? std::get_if<double>(&(item++)->value) : nullptr;
    if (next) value = *next;
  };
  for (const MsLineStyleModifiers::Value& value : MsLineStyleModifiers::kValues) {
    if (!host.has(value.flag)) continue;
    // Must be read even when it is not wanted, or the next value would take its item.
    takeNext(host.*value.member);
    if (!(value.flag & kOfEntity)) record.*value.member = host.*value.member;
  }
  if (host.has(MsLineStyleModifiers::kRotation)) std::ranges::for_each(record.rotation, takeNext);
  // The drawing holds this length in its own units, so it is converted back here.
  if (host.has(MsLineStyleModifiers::kPhaseDistance)) record.phaseDistance = convertLengthDwg2Dgn(host.phaseDistance);
  // Adds to the flags that the record already has and clears none.
  record.flags |= host.flags & ~kOfEntity;
}
