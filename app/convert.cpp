// The commands that convert.
#include <algorithm>
#include <filesystem>

#include "commands.h"
#include "host.h"
#include "notes.h"
#include "platform/host/database/db_layout.h"
#include "platform/host/database/db_tables.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/runtime/rx.h"
#include "platform/system/clock.h"
#include "platform/system/file_lock.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"
#include "settings.h"
#include "sources.h"
#include "units.h"

namespace {

std::unique_ptr<Item> findItem(const DesignFile& file, const KyString& name) {
  auto count = static_cast<std::int32_t>(DGN(DGNGetItemCount)(file.handle()));
  for (std::int32_t i = 0; i < count; ++i) {
    auto item = std::make_unique<Item>(file, i);
    if (name.isEmpty() || item->info().name.equalsNoCase(name)) return item;
  }
  throw Failure(file.path() + ": there is no model " + name.toUtf8());
}

KyDbObjectIdArray referencesIn(const KyDbDatabase& drawing) {
  KyDbObjectIdArray blocks;
  for (KyDbObjectId id : kydbPeek<KyDbBlockTable>(drawing.symbolTableId(SymbolTable::Block))->recordIds()) {
    const auto* block = kydbPeek<KyDbBlockTableRecord>(id);
    if (block && !block->path().isEmpty()) blocks.append(id);
  }
  return blocks;
}

// A drawing that is bound brings along the references that show in it. The others don't show here (overlays), or would
// name files in a folder that is about to go (rings).
void bindReferences(KyDbDatabase& drawing, const KyString& temporaryFolder, const std::string& source, Notes& notes) {
  const KyDbObjectIdArray own = referencesIn(drawing);
  require(bindXrefs(&drawing, own), source);
  if (lacksNestedXrefs(drawing)) notes.add("Drawings that refer to each other were left out at deeper levels.");
  for (KyDbObjectId block : referencesIn(drawing)) {
    const auto* record = kydbPeek<KyDbBlockTableRecord>(block);
    const bool cameAlong = record->isOverlay() && std::ranges::count(own, block) == 0;
    if (!cameAlong && !record->path().startsWith(temporaryFolder)) continue;
    std::vector<KyDbObjectId> ids = drawing.referencesTo(block);
    ids.push_back(block);
    for (KyDbObjectId id : ids) {
      if (const KyDbOpened<KyDbObject> object(id, OpenMode::Write); object) require(object->erase(), source);
    }
  }
}

// The one that gives the new design its units, unless that goes on with the design that it replaces.
std::string seedFor(const Arguments& arguments, const IDgnTransSetup& settings) {
  if (!arguments.seed.empty()) return arguments.seed;
  // A path in a missing folder has no Linux name, but the user is to read which one it is.
  if (const KyString& chosen = settings.getSeedFileName(); !chosen.isEmpty()) {
    const std::string path = toLinuxPath(chosen);
    return path.empty() ? chosen.toUtf8() : path;
  }
  return toLinuxPath(moduleFolder()) + (arguments.writeV8 ? "/seed2d.dgn" : "/v7/seed2d.dgn");
}

bool isDesign(const std::string& path) { return DGN(DGNIsDgnFile)(windowsPath(path)); }

// A shell turns "dgnio export *.dwg" into a drawing and the next one as its target. No design is to end with
// .dwg, and no drawing with .dgn.
void requireFittingName(const std::string& target, const char* extension, bool (*isOfThatKind)(const std::string&)) {
  const KyString ending = KyString::fromUtf8(std::filesystem::path(target).extension().string());
  if (ending.equalsNoCase(KyString::fromUtf8(extension))) return;
  std::error_code missing;
  const bool isEmpty = std::filesystem::file_size(target, missing) == 0 || missing;
  const bool saysOtherKind = ending.equalsNoCase(L".dwg") || ending.equalsNoCase(L".dgn");
  if (!saysOtherKind && (isEmpty || isOfThatKind(target))) return;
  const std::string loss = isEmpty ? "" : "this file is there and would be lost; ";
  refuseTarget(target, loss + "name a target that ends with " + extension);
}

// Ours are text. One of another program can't be made again, so not even --overwrite replaces it.
void requireNoForeignDrawing(const std::string& target) {
  std::error_code missing;
  if (std::filesystem::is_regular_file(target, missing) && !isText(target))
    refuseTarget(target, "this drawing of another program would be lost; name another target");
}

std::vector<std::string> modelsOf(const DesignFile& file) {
  std::vector<std::string> names;
  const auto count = static_cast<std::int32_t>(DGN(DGNGetItemCount)(file.handle()));
  for (std::int32_t i = 0; i < count; ++i) names.push_back(Item(file, i).info().name.toUtf8());
  return names;
}

std::string listed(const std::vector<std::string>& names) {
  std::string list;
  for (const std::string& name : names) {
    const std::string quote = name.find_first_of(" ,") == std::string::npos ? "" : "\"";
    list += (list.empty() ? "" : ", ") + quote + name + quote;
  }
  return list;
}

[[noreturn]] void refuseToReplace(const std::string& target, const std::string& loss) {
  refuseTarget(target, loss + "; name another target, or say --overwrite");
}

// Whether a version 8 design lies there, damaged or not, so that the new one is of version 8 too. Refuses to replace
// what a drawing can't hold or nobody can read. One of another program gives way to version 7, as that program can't
// read our version 8.
bool replacesVersion8(const std::string& target, bool overwrite) {
  if (!isVersion8(target)) return false;
  std::string loss;
  bool isForeign = false;
  try {
    const std::vector<std::string> models = modelsOf(DesignFile(target));
    if (models.size() > 1)
      loss = "this design has " + std::to_string(models.size()) + " models (" + listed(models) +
             ") and the new one would have one";
  } catch (const Failure&) {
    isForeign = static_cast<DgnError>(getLastError()) == DgnError::UnsupportedForm;
    loss = "this version 8 design is damaged or of another program, and would be lost";
  }
  if (!loss.empty() && !overwrite) refuseToReplace(target, loss);
  return !isForeign;
}

// The drawing that an import makes of a design lacks them.
void requireNoSolids(const std::string& target) {
  std::uint32_t findings = 0;
  (void)DGN(DGNScanDgn)(windowsPath(target), nullptr, KyString(), 0, findings);  // what cannot be read has none
  if (findings & dgnscan::kSolids)
    refuseToReplace(target, "this design has solids or surfaces, which the new one would lack");
}

// A design of version 7 holds one model, so that the drawing made of it has no sheets.
void requireNoSheets(const std::string& target) {
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  if (!isDrawing(target)) return;
  if (failed(drawing.readDwgFile(windowsPath(target)))) return (void)takePrintedMessages();  // it is damaged: no loss
  for (KyDbObjectId id : kydbPeek<KyDbBlockTable>(drawing.symbolTableId(SymbolTable::Block))->recordIds()) {
    const auto* block = kydbPeek<KyDbBlockTableRecord>(id);
    if (!block || !block->isLayout() || id == drawing.modelSpaceId()) continue;
    for (KyDbObjectId entity : block->entityIds())
      if (const auto* drawn = kydbPeek<KyDbEntity>(entity); drawn && !KyDbViewport::cast(drawn))
        refuseToReplace(target, "this drawing has sheets, which one of a version 7 design would lack");
  }
}

void readDrawing(const std::string& path, KyDbDatabase& drawing) {
  const Status status = drawing.readDwgFile(windowsPath(path));
  if (succeeded(status)) return;
  std::string place = takePrintedMessages().toUtf8();  // "...: line 12: ..." of a damaged one
  if (status == Status::NotADrawing && !isText(path)) {
    throw Failure(path +
                  (isDesign(path) ? ": it is a design, which dgnio import turns into a drawing (status "
                                  : ": it is a file of another program, which cannot be read (status ") +
                  std::to_string(statusNumber(status)) + ")");
  }
  place = place.substr(std::min(place.rfind("line "), place.size()));
  throw Failure(path + ": " + describe(status) + (place.empty() ? "" : ": " + place.substr(0, place.find('\n'))));
}

// The design is closed again before the drawing is saved, as both can be large.
void convertDesign(const Arguments& arguments, const IDgnTransSetup& settings, KyDbDatabase& drawing, Notes& notes) {
  const std::string &source = arguments.files[0], &target = arguments.files[1];
  const DesignFile file(source);
  requireTarget(target);
  requireNoSource(target, source);
  requireNoReference(target, file);
  requireFittingName(target, ".dwg", isDrawing);
  requireNoForeignDrawing(target);
  if (!arguments.overwrite && !isVersion8(source)) requireNoSheets(target);
  const std::unique_ptr<Item> item = findItem(file, arguments.model);
  drawing.setFilename(windowsPath(target));
  // The drawings of references lie beside the target; those that are bound are not kept.
  const bool binds = arguments.references == References::Bind;
  MsDgnImportOptions options = settings.getImportOptions();
  options.drawingFolder = binds ? LoadedModule::current().runFolder() : splitPath(windowsPath(target)).folderPath();
  requireRoomFor(options.drawingFolder);
  const Status status = DGN(DGNConvertItemEx2)(item->handle(), &options, &drawing, &Notes::take, &notes);
  require(status, status == Status::WriteFailed ? target : source);
  if (binds) bindReferences(drawing, options.drawingFolder, source, notes);
  std::vector<std::string> others = modelsOf(file);
  if (others.size() > 1 && arguments.model.isEmpty()) {
    others.erase(others.begin());
    notes.addFirst("The design has further models: " + std::to_string(others.size()) + " (" + listed(others) +
                   "). --model takes one of them.");
  }
  const std::string unitNote = noteImportedUnit(file, *item, drawing, settings.isMasterUnits(TransDirection::Import));
  if (!unitNote.empty()) notes.addFirst(unitNote);
}

std::string whyExportFailed(const Arguments& arguments, Status status) {
  const std::string seedError = arguments.seed.empty() ? "" : describeSeedError();
  if (!seedError.empty()) return arguments.seed + ": " + seedError;
  const std::string printed = takePrintedMessages().toUtf8();  // ends with the entity that could not be converted
  if (const std::string entity = printed.substr(printed.rfind('\n') + 1); !entity.empty())
    return arguments.files[0] + ": " + entity + " (status " + std::to_string(statusNumber(status)) + ")";
  // Version 8 says of a full disk only that the file cannot be written; the system has said why.
  const bool isRefused = status == Status::FileNotFound && !whyWriteFailed().empty();
  return arguments.files[1] + ": " + describe(isRefused ? Status::WriteFailed : status);
}

}  // namespace

void importDesign(const Arguments& arguments) {
  const std::string& target = arguments.files[1];
  const Settings settings(arguments, TransDirection::Import);
  KyDbDatabase drawing;
  Notes notes(arguments.files[0]);
  convertDesign(arguments, *settings, drawing, notes);
  if (const std::string unitNote = noteReplacedUnit(target, drawing); !unitNote.empty()) notes.addFirst(unitNote);
  const FileLock turn(windowsPath(arguments.files[0]));  // a site that attaches it can be saving the same drawing
  require(drawing.saveAs(windowsPath(target)), target);
}

void exportDrawing(const Arguments& given) {
  Arguments arguments = given;
  const std::string &source = arguments.files[0], &target = arguments.files[1];
  const Settings settings(arguments, TransDirection::Export);
  requireFile(source);
  requireTarget(target);
  requireNoSource(target, source);
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  readDrawing(source, drawing);
  require(kydbResolveCurrentXRefs(&drawing), source);
  requireNoReference(target, drawing);
  requireFittingName(target, ".dgn", isDesign);
  const bool wasVersion8 = replacesVersion8(target, arguments.overwrite);
  if (!wasVersion8 && !arguments.overwrite) requireNoSolids(target);
  if (!arguments.saysVersion) arguments.writeV8 = wasVersion8;
  const std::string seed = seedFor(arguments, *settings);
  requireFile(seed);
  requireNoSource(target, seed);
  std::string unitNote = noteExportedUnit(Item(DesignFile(seed), 0), drawing, *settings, arguments);
  Notes notes(source);
  std::error_code ignored;
  const bool isNew = std::filesystem::symlink_status(target, ignored).type() == std::filesystem::file_type::not_found;
  const KyString chosenSeed = arguments.seed.empty() ? KyString() : windowsPath(seed);
  const Status status = DGN(DGNExport2)(windowsPath(target).c_str(), settings->getExportOptions(), &drawing,
                                        chosenSeed.c_str(), arguments.writeV8, &Notes::take, &notes);
  if (failed(status)) {
    const Failure failure(whyExportFailed(arguments, status));
    // Version 7 leaves a part, which a host can use. Scripts would take it for all.
    if (isNew && !arguments.writeV8) std::filesystem::remove(target, ignored);
    throw failure;
  }
  // Without a seed the design can go on with the unit of the one that it replaces.
  if (!unitNote.empty()) unitNote = noteExportedUnit(Item(DesignFile(target), 0), drawing, *settings, arguments);
  if (!unitNote.empty()) notes.addFirst(unitNote);
}
