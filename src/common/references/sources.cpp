#include "common/references/sources.h"

#include "common/references/attached_files.h"
#include "core/design/database_base.h"
#include "core/design/open_files.h"
#include "core/session/session.h"
#include "core/session/support_files.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/system/paths.h"

namespace {

constexpr wchar_t kEntry[] = L"DGN_SOURCE";  // of the dictionary of named objects
constexpr std::int16_t kText = 1;

KyString readSourceDesign(const KyString& path) {
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  if (failed(drawing.readDwgFile(path))) return {};
  const KyDbOpened<KyDbDictionary> named(drawing.namedObjectsId(), OpenMode::Read);
  KyDbObjectId id;
  if (!named || failed(named->getAt(kEntry, id))) return {};
  const KyDbOpened<KyDbXrecord> record(id, OpenMode::Read);
  const auto* text = record && !record->items().empty() ? std::get_if<KyString>(&record->items()[0].value) : nullptr;
  return text ? *text : KyString();
}

}  // namespace

void tellSource(MsDatabaseBase& design, KyDbDatabase& drawing) {
  const KyString source = getDatabaseFileName(drawing);
  const bool isReference = !MsTransSession::innermost()->isOutermost();
  const bool isNamedAlike = splitPath(design.getFileName()).name.equalsNoCase(splitPath(source).name);
  if (source.isEmpty() || !(isReference || isNamedAlike)) return;
  (void)design.setSourceDrawing(makeRelativePath(source, design.getFileName()));  // without it, it tells nothing
}

void tellSource(KyDbDatabase& drawing, const KyString& drawingPath, const KyString& designPath) {
  const KyDbOpened<KyDbDictionary> named(drawing.namedObjectsId(), OpenMode::Write);
  if (!named) return;
  auto record = std::make_unique<KyDbXrecord>();
  const bool isSet = succeeded(record->setItems({{kText, makeRelativePath(designPath, drawingPath)}}));
  if (isSet) (void)named->setAt(kEntry, std::move(record));  // a new drawing has no such entry
}

bool mayStandFor(const KyString& path, const KyString& source) {
  const KyString told = hasExtension(path, L".dwg") ? readSourceDesign(path) : openFiles()->readSourceDrawing(path);
  return told.isEmpty() || isSameFile(resolveRelativePath(told, path), source);
}
