// The commands that convert.
#include <cstdio>

#include "commands.h"
#include "host.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/runtime/rx.h"
#include "platform/system/paths.h"
#include "settings.h"

namespace {

std::unique_ptr<Item> findItem(const DesignFile& file, const KyString& name) {
  auto count = static_cast<std::int32_t>(DGN(DGNGetItemCount)(file.handle()));
  for (std::int32_t i = 0; i < count; ++i) {
    auto item = std::make_unique<Item>(file, i);
    if (name.isEmpty() || item->info().name.equalsNoCase(name)) return item;
  }
  throw Failure(file.path() + ": there is no model " + name.toUtf8());
}

// The one question that the module asks is whether the file for a reference may replace one that is there.
std::uint8_t printNote(MsReportRecord* record, void*) {
  constexpr std::uint8_t kGoOn = 1;
  using enum MsReportRecord::Kind;  // of the element limit the status tells
  if (record->kind == Note || record->kind == NoteOnce) std::fprintf(stderr, "%s\n", record->text.toUtf8().c_str());
  if (record->kind == Question) {
    std::fprintf(stderr, "%s exists and was kept; --overwrite makes it anew.\n", record->text.toUtf8().c_str());
    record->reply = MsReportRecord::Reply::No;
  }
  return kGoOn;
}

KyDbObjectIdArray referencesIn(const KyDbDatabase& drawing, const KyString& folder) {
  KyDbObjectIdArray blocks;
  for (KyDbObjectId id : kydbPeek<KyDbBlockTable>(drawing.symbolTableId(SymbolTable::Block))->recordIds()) {
    const auto* block = kydbPeek<KyDbBlockTableRecord>(id);
    if (block && !block->path().isEmpty() && block->path().startsWith(folder)) blocks.append(id);
  }
  return blocks;
}

// A drawing that is bound brings along the references that show in it. The others (overlays, rings) would name files
// in a folder that is about to go.
void bindReferences(KyDbDatabase& drawing, const KyString& temporaryFolder, const std::string& source) {
  require(bindXrefs(&drawing, referencesIn(drawing, {})), source);
  for (KyDbObjectId block : referencesIn(drawing, temporaryFolder)) {
    std::vector<KyDbObjectId> ids = drawing.referencesTo(block);
    ids.push_back(block);
    for (KyDbObjectId id : ids) {
      if (const KyDbOpened<KyDbObject> object(id, OpenMode::Write); object) require(object->erase(), source);
    }
  }
}

void readDrawing(const std::string& path, KyDbDatabase& drawing) {
  const Status status = drawing.readDwgFile(windowsPath(path));
  if (succeeded(status)) return;
  std::string place = takePrintedMessages().toUtf8();  // "...: line 12: ..." of a damaged one
  place = place.substr(std::min(place.find("line "), place.size()));
  throw Failure(path + ": " + describe(status) + (place.empty() ? "" : ": " + place.substr(0, place.find('\n'))));
}

}  // namespace

void importDesign(const Arguments& arguments) {
  const std::string &source = arguments.files[0], &target = arguments.files[1];
  const Settings settings(arguments, TransDirection::Import);
  const DesignFile file(source);
  requireTarget(target);
  const std::unique_ptr<Item> item = findItem(file, arguments.model);
  KyDbDatabase drawing;
  drawing.setFilename(windowsPath(target));
  // The drawings of references lie beside the target; those that are bound are not kept.
  const bool binds = arguments.references == References::Bind;
  const PathParts place = splitPath(windowsPath(target));
  MsDgnImportOptions options = settings->getImportOptions();
  options.secondString = binds ? settings.temporaryFolder() : place.drive + place.folder;
  require(DGN(DGNConvertItemEx2)(item->handle(), &options, &drawing, &printNote, nullptr), source);
  if (binds) bindReferences(drawing, options.secondString, source);
  require(drawing.saveAs(windowsPath(target)), target);
}

void exportDrawing(const Arguments& arguments) {
  const std::string &source = arguments.files[0], &target = arguments.files[1];
  const Settings settings(arguments, TransDirection::Export);
  requireFile(source);
  requireTarget(target);
  if (!arguments.seed.empty()) requireFile(arguments.seed);
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  readDrawing(source, drawing);
  require(kydbResolveCurrentXRefs(&drawing), source);
  const KyString seed = arguments.seed.empty() ? KyString() : windowsPath(arguments.seed);
  const Status status = DGN(DGNExport2)(windowsPath(target).c_str(), settings->getExportOptions(), &drawing,
                                        seed.c_str(), arguments.writeV8, &printNote, nullptr);
  if (failed(status) && !seed.isEmpty() && !describeSeedError().empty()) {
    throw Failure(arguments.seed + ": " + describeSeedError());
  }
  require(status, target);
}
