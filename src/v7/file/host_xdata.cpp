/*
 * Copies the tag data of a V7 element onto a host object as extended data. Each list of items is
 * cut at its 1001 items into one group per application, and a group is set only if its braces
 * match and the drawing's application table holds or accepts its name. Accepted names are
 * remembered in the V7 database, so that later elements skip the table.
 */
#include "v7/file/host_xdata.h"

#include "core/session/trans_context.h"
#include "core/values/names.h"
#include "platform/host/database/db_database.h"
#include "v7/file/database.h"
#include "v7/file/graphic_element.h"

namespace {

// What the host makes itself for annotative objects; copied from another drawing it would only mislead.
constexpr const wchar_t* kAnnotationData = L"PexoAnnotative";

bool isPlainItem(std::int16_t code) {
  return code == 1000 || code == 1003 || code == 1004 || (code >= 1010 && code <= 1013) ||
         (code >= 1040 && code <= 1042) || code == 1070 || code == 1071;
}

// Takes the items of one application from the position on, which moves to the next application. Empty when the braces
// do not match.
KyDbXData takeGroup(const KyString& application, const KyDbXData& items, std::size_t& position) {
  // The 1001 item is there from the start, so an application without further items still gives a
  // group of size 1, and an empty result can only mean mismatched braces.
  KyDbXData group{{1001, application}};
  int depth = 0;
  bool valid = true;
  for (; position < items.size() && items[position].code != 1001; ++position) {
    const KyDbXDataItem& item = items[position];
    if (item.code == 1002) {
      const auto* brace = std::get_if<KyString>(&item.value);
      const bool opens = brace && *brace == L"{";
      depth += opens ? 1 : -1;
      // The depth must not fall below zero on the way: } followed by { ends at 0 and is refused
      // all the same. The loop runs on after a mismatch, so that the position still reaches the
      // next application.
      valid &= depth >= 0 && (opens || (brace && *brace == L"}"));
    } else if (!isPlainItem(item.code)) {
      continue;
    }
    group.push_back(item);
  }
  return valid && depth == 0 ? group : KyDbXData();
}

}  // namespace

Status registerApplication(const KyString& name, MsV7Database& file) {
  if (file.hasRegAppName(name)) return Status::Ok;
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!drawing) return Status::NullObject;
  KyDbOpened<KyDbRegAppTable> table(drawing->symbolTableId(SymbolTable::RegApp), OpenMode::Write);
  if (!table) return table.status();
  if (!table->has(name)) {
    auto record = std::make_unique<KyDbRegAppTableRecord>();
    if (failed(record->setName(name))) return Status::UnusableName;
    if (!table->add(std::move(record))) return Status::UnusableName;
  }
  file.addRegAppName(name);
  return Status::Ok;
}

Status MsV7GrElement::setDwgProperties(KyDbObject& object) {
  MsV7Database* file = currentV7Database();
  std::uint32_t id = 0;
  if (!file || getLinkage7D2F(id) == MsV7IdState::None) return Status::Ok;
  for (const KyDbXData& items : file->collectTagXDataItems(id)) {
    if (items.empty() || items.front().code != 1001) return Status::Ok;
    for (std::size_t position = 0; position < items.size();) {
      // The first item is a 1001 and takeGroup stops only at another or at the end, so this is an
      // application's name. It has to be stepped over, or takeGroup would stop on it at once.
      const auto* stored = std::get_if<KyString>(&items[position++].value);
      KyString application = stored ? *stored : KyString();
      cleanBlockName(application);
      const KyDbXData group = takeGroup(application, items, position);
      if (group.empty() || application.isEmpty() || application.equalsNoCase(kAnnotationData)) continue;
      const Status known = registerApplication(application, *file);
      // A refused name costs only its own group; other failures end the whole call.
      if (known == Status::UnusableName) continue;
      if (failed(known)) return known;
      if (Status status = object.setExtendedData(group); failed(status)) return status;
    }
  }
  return Status::Ok;
}
