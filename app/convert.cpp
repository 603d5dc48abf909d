// The commands that convert.
#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "commands.h"
#include "host.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/runtime/rx.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/paths.h"
#include "settings.h"
#include "sources.h"
#include "stopping.h"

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
  if (isStopping()) return kGoOn;
  using enum MsReportRecord::Kind;  // of the element limit the status tells
  if (record->kind == Note || record->kind == NoteOnce) printToUser(record->text + L"\n");
  if (record->kind == Question) {
    printToUser(record->text + L" exists and was kept; --overwrite makes it anew.\n");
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
  if (lacksNestedXrefs(drawing)) {
    std::fputs("Drawings that refer to each other were left out at deeper levels.\n", stderr);
  }
  std::vector<std::string> lost;
  for (KyDbObjectId block : referencesIn(drawing, temporaryFolder)) {
    const auto* record = kydbPeek<KyDbBlockTableRecord>(block);
    if (record->isOverlay()) lost.push_back(record->name().toUtf8());  // the others only close a ring
    std::vector<KyDbObjectId> ids = drawing.referencesTo(block);
    ids.push_back(block);
    for (KyDbObjectId id : ids) {
      if (const KyDbOpened<KyDbObject> object(id, OpenMode::Write); object) require(object->erase(), source);
    }
  }
  if (lost.empty()) return;
  constexpr std::size_t kNamesTold = 5;
  std::string names = lost[0];
  for (std::size_t i = 1; i < std::min(lost.size(), kNamesTold); ++i) names += ", " + lost[i];
  std::fprintf(stderr, "References of references were left out: %zu (%s%s).\n", lost.size(), names.c_str(),
               lost.size() > kNamesTold ? ", ..." : "");
}

// The one that gives the new design its units.
std::string seedFor(const Arguments& arguments, const IDgnTransSetup& settings) {
  if (!arguments.seed.empty()) return arguments.seed;
  // A path in a missing folder has no Linux name, but the user is to read which one it is.
  if (const KyString& chosen = settings.getSeedFileName(); !chosen.isEmpty()) {
    const std::string path = toLinuxPath(chosen);
    return path.empty() ? chosen.toUtf8() : path;
  }
  return toLinuxPath(moduleFolder()) + (arguments.writeV8 ? "/seed2d.dgn" : "/v7/seed2d.dgn");
}

std::uint32_t unitOf(const Item& design, bool masterUnits) {
  std::uint32_t unit = 0;
  require(DGN(DGNGetItemUnits)(design.handle(), masterUnits, unit), "units");
  return unit;
}

// Where lengths go over as numbers, whoever draws in another unit than the design has to know. Empty: it is the same.
std::string noteOtherUnit(std::uint32_t ofDesign, const KyDbDatabase& drawing) {
  constexpr std::int16_t kEngineering = 3, kArchitectural = 4;  // feet and inches, which are converted
  if (drawing.insunits() == 0 || drawing.lunits() == kEngineering || drawing.lunits() == kArchitectural) return {};
  const auto ofDrawing = static_cast<std::uint32_t>(drawing.insunits());
  if (ofDesign == ofDrawing) return {};
  return "The drawing counts in " + unitName(ofDrawing) + ", the design in " +
         (ofDesign ? unitName(ofDesign) : "a unit of its own") + "; the numbers are the same.";
}

std::string noteExportedUnit(const Item& seed, const KyDbDatabase& drawing, const IDgnTransSetup& settings,
                             const Arguments& arguments) {
  const bool masterUnits = settings.isMasterUnits(TransDirection::Export);
  const std::string note = noteOtherUnit(unitOf(seed, masterUnits), drawing);
  if (note.empty()) return note;
  const auto ofDrawing = static_cast<std::uint32_t>(drawing.insunits());
  if (unitOf(seed, !masterUnits) == ofDrawing) {
    const char* wayOut = masterUnits          ? " --sub-units takes them as "
                         : arguments.subUnits ? " Without --sub-units they are taken as "
                                              : " Without IsMasterUnits=0 in the settings they are taken as ";
    return note + wayOut + unitName(ofDrawing) + ".\n";
  }
  const bool isOurSeed = arguments.seed.empty() && settings.getSeedFileName().isEmpty();
  return note + (arguments.writeV8 && isOurSeed
                     ? " To keep its size, scale the drawing before: our seeds of version 8 count in metres.\n"
                     : " To keep its size, name a --seed that counts in the drawing's unit.\n");
}

// Only version 8 designs can keep their numbers in a drawing that says another unit.
std::string noteImportedUnit(const DesignFile& file, const Item& design, const KyDbDatabase& drawing,
                             bool masterUnits) {
  KyDbSystemVariable conversion;
  (void)hostServices().systemVariable(L"DGNIMPORTUNITCONVERSION", conversion);  // each run sets it
  const auto* isOn = std::get_if<std::int32_t>(&conversion.value);
  if ((isOn && *isOn != 0) || DGN(DGNGetVersion)(file.handle()) != DgnVersion::V8) return {};
  const std::string note = noteOtherUnit(unitOf(design, masterUnits), drawing);
  return note.empty() ? note : note + " To keep its size, leave out DGNIMPORTUNITCONVERSION=0.\n";
}

bool isDesign(const std::string& path) { return DGN(DGNIsDgnFile)(windowsPath(path)); }

// A shell turns "dgnio export *.dwg" into a drawing and the next one as its target.
void requireNoOtherFile(const std::string& target, const char* extension, bool (*isOfThatKind)(const std::string&)) {
  std::error_code missing;
  const bool isEmpty = std::filesystem::file_size(target, missing) == 0 || missing;
  const KyString ending = KyString::fromUtf8(std::filesystem::path(target).extension().string());
  if (isEmpty || ending.equalsNoCase(KyString::fromUtf8(extension)) || isOfThatKind(target)) return;
  throw Failure(target + ": this file is there and would be lost; name a target that ends with " + extension +
                " (status " + std::to_string(statusNumber(Status::WriteFailed)) + ")");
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

// The design is closed again before the drawing is saved, as both can be large. -> what to tell of the units.
std::string convertDesign(const Arguments& arguments, const IDgnTransSetup& settings, KyDbDatabase& drawing) {
  const std::string &source = arguments.files[0], &target = arguments.files[1];
  const DesignFile file(source);
  requireTarget(target);
  requireNoSource(target, source);
  requireNoReference(target, file);
  requireNoOtherFile(target, ".dwg", isDrawing);
  const std::unique_ptr<Item> item = findItem(file, arguments.model);
  drawing.setFilename(windowsPath(target));
  // The drawings of references lie beside the target; those that are bound are not kept.
  const bool binds = arguments.references == References::Bind;
  const PathParts place = splitPath(windowsPath(target));
  MsDgnImportOptions options = settings.getImportOptions();
  options.secondString = binds ? LoadedModule::current().runFolder() : place.drive + place.folder;
  requireRoomFor(options.secondString);
  const Status status = DGN(DGNConvertItemEx2)(item->handle(), &options, &drawing, &printNote, nullptr);
  require(status, status == Status::WriteFailed ? target : source);
  if (binds) bindReferences(drawing, options.secondString, source);
  return noteImportedUnit(file, *item, drawing, settings.isMasterUnits(TransDirection::Import));
}

}  // namespace

void importDesign(const Arguments& arguments) {
  const std::string& target = arguments.files[1];
  const Settings settings(arguments, TransDirection::Import);
  KyDbDatabase drawing;
  const std::string unitNote = convertDesign(arguments, *settings, drawing);
  require(drawing.saveAs(windowsPath(target)), target);
  std::fputs(unitNote.c_str(), stderr);
}

void exportDrawing(const Arguments& arguments) {
  const std::string &source = arguments.files[0], &target = arguments.files[1];
  const Settings settings(arguments, TransDirection::Export);
  requireFile(source);
  requireTarget(target);
  requireNoSource(target, source);
  const std::string seed = seedFor(arguments, *settings);
  requireFile(seed);
  requireNoSource(target, seed);
  KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
  readDrawing(source, drawing);
  require(kydbResolveCurrentXRefs(&drawing), source);
  requireNoReference(target, drawing);
  requireNoOtherFile(target, ".dgn", isDesign);
  const std::string unitNote = noteExportedUnit(Item(DesignFile(seed), 0), drawing, *settings, arguments);
  const KyString chosenSeed = arguments.seed.empty() ? KyString() : windowsPath(arguments.seed);
  const Status status = DGN(DGNExport2)(windowsPath(target).c_str(), settings->getExportOptions(), &drawing,
                                        chosenSeed.c_str(), arguments.writeV8, &printNote, nullptr);
  if (failed(status) && !chosenSeed.isEmpty() && !describeSeedError().empty()) {
    throw Failure(seed + ": " + describeSeedError());
  }
  if (failed(status)) {
    const std::string printed = takePrintedMessages().toUtf8();  // ends with the entity that could not be converted
    if (const std::string entity = printed.substr(printed.rfind('\n') + 1); !entity.empty())
      throw Failure(source + ": " + entity + " (status " + std::to_string(statusNumber(status)) + ")");
  }
  // Version 8 says of a full disk only that the file cannot be written; the system has said why.
  const bool isRefused = status == Status::FileNotFound && !whyWriteFailed().empty();
  require(isRefused ? Status::WriteFailed : status, target);
  std::fputs(unitNote.c_str(), stderr);
}
