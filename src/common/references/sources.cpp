#include "common/references/sources.h"

#include "common/references/attached_files.h"
#include "common/references/reference_units.h"
#include "core/design/database_base.h"
#include "core/design/open_files.h"
#include "core/session/options.h"
#include "core/session/session.h"
#include "core/session/support_files.h"
#include "core/values/text_helpers.h"
#include "platform/host/database/db_database.h"
#include "platform/host/database/db_dictionary.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

constexpr wchar_t kEntry[] = L"DGN_SOURCE";  // of the dictionary of named objects
constexpr std::int16_t kText = 1;
constexpr wchar_t kBehindPath[] = L"|";  // which no path has

// The unit counts in whole nanometres, which no locale spells otherwise.
KyString describeForm(const MsReferenceSource& source) {
  return KyString(std::to_wstring(std::llround(source.unit * 1e9))) + kBehindPath + source.model;
}

KyString describe(const MsReferenceSource& source, const KyString& madeFile) {
  return makeRelativePath(source.path, madeFile) + kBehindPath + describeForm(source);
}

KyString readFromDrawing(const KyString& path) {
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

MsReferenceSource sourceOfExport(KyDbDatabase& drawing, MsDatabaseBase& design) {
  MsReferenceSource source{.path = getDatabaseFileName(drawing)};
  MsModelBase* model = findModelByName(&design, {});
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  if (settings) source.unit = computeExportedUnits(*settings, drawing.lunits()).unit;
  return source;
}

void tellSource(MsDatabaseBase& design, KyDbDatabase& drawing) {
  const MsReferenceSource source = sourceOfExport(drawing, design);
  const bool isReference = !MsTransSession::innermost()->isOutermost();
  const bool isNamedAlike = splitPath(design.getFileName()).name.equalsNoCase(splitPath(source.path).name);
  const bool isTold = !source.path.isEmpty() && (isReference || isNamedAlike);
  (void)design.setSourceDrawing(isTold ? describe(source, design.getFileName()) : KyString());  // or it tells nothing
}

void tellSource(KyDbDatabase& drawing, const KyString& drawingPath, const MsReferenceSource& source) {
  const KyDbOpened<KyDbDictionary> named(drawing.namedObjectsId(), OpenMode::Write);
  if (!named) return;
  auto record = std::make_unique<KyDbXrecord>();
  const bool isSet = succeeded(record->setItems({{kText, describe(source, drawingPath)}}));
  if (isSet) (void)named->setAt(kEntry, std::move(record));  // a new drawing has no such entry
}

ToldSource askForSource(const KyString& path, const MsReferenceSource& source) {
  if (!fileExists(path)) return ToldSource::Nothing;
  const KyString told = hasExtension(path, L".dwg") ? readFromDrawing(path) : openFiles()->readSourceDrawing(path);
  const std::size_t end = told.find(kBehindPath);
  if (end == KyString::npos) return ToldSource::Nothing;
  const bool isThis =
      told.mid(end + 1) == describeForm(source) && isSameFile(expectedReferencePath(told.left(end), path), source.path);
  return isThis ? ToldSource::This : ToldSource::Another;
}
