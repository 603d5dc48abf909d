/*
 * Turns the drawing behind an external reference into a design of its own and tells the caller
 * what to attach. exportXrefToReferenceFile first asks findExportedReference whether that design
 * is known or still being written further up. If not, it reads the drawing, and exportDrawing
 * chooses a file and either keeps what is there or writes it in a nested session. The result is
 * recorded in the name maps, from where a second call of findExportedReference fills in the
 * answer.
 */
#include "common/references/xref_export.h"

#include <cmath>
#include <unordered_map>
#include <utility>

#include "common/drawing/symbol_tables.h"
#include "common/references/attached_files.h"
#include "common/references/file_choice.h"
#include "common/references/missing_designs.h"
#include "common/references/reference_modes.h"
#include "core/design/open_files.h"
#include "core/session/drivers.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/reference_files.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "core/values/name_rules.h"
#include "core/values/symbol_mapping.h"
#include "core/values/text_helpers.h"
#include "core/values/units.h"
#include "platform/host/database/db_xref.h"
#include "platform/host/entities/db_block_reference.h"
#include "platform/host/runtime/services.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

KyString findDrawing(const KyString& stored) {
  // Empty for a drawing that has no file yet. Both checks below compare with this path and are
  // skipped then.
  const KyString own = getDatabaseFileName(*currentDwgDatabase());
  const KyString found = resolveReferenceFilePath(stored, stored, own, HostSearch::Yes);
  if (!own.isEmpty() && isMistakenForMaster(found, stored, own)) return {};
  if (!own.isEmpty()) reportOtherFile(expectedReferencePath(stored, own), found, own);
  return found;
}

void describe(MsDatabaseBase& file, int lunits, MsExportedReference& exported) {
  MsModelBase* model = findModelByName(&file, {});
  const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
  // Leaves the fields as they are, so callers fill in usable values first.
  if (!settings) return;
  exported.modelName = file.isV7() ? KyString() : model->getName();
  exported.units = computeExportedUnits(*settings, lunits);
  exported.isFlat = !settings->is3D();
}

// Drawings that refer to each other: the file of this one is still in the making further up.
bool findRunningExport(const KyString& drawingPath, MsExportedReference& exported) {
  // Goes from the innermost context outwards. When A shows B and B shows A, the export of B finds
  // A here and attaches its coming file, instead of exporting A again without end.
  for (const MsTransContext* context = MsTransContext::current(); context; context = context->previous()) {
    KyDbDatabase* drawing = context->dwgDatabase();
    if (!drawing || !context->dgnDatabase() || !isSameFile(getDatabaseFileName(*drawing), drawingPath)) continue;
    const KyString known = lookupNameForReferenceFile(drawingPath);
    if (!known.isEmpty() && !known.equalsNoCase(context->dgnDatabase()->getFileName())) continue;  // a layout's file
    exported.path = context->dgnDatabase()->getFileName();
    describe(*context->dgnDatabase(), drawing->lunits(), exported);
    return true;
  }
  return false;
}

// Both drivers make the file only when it is complete.
Status writeDesign(KyDbDatabase& drawing, const KyString& path, const MsDgnExportOptions& options,
                   const KyString& drawingPath) {
  const MsReferenceLossesScope losses(drawingPath);
  const bool isNew = !fileExists(path);
  // A new file is judged by the folder that it goes to, an existing one by itself. exportDrawing
  // turns this status into WriteFailed.
  if (isReadOnlyLocation(isNew ? getReferenceOutputFolder() : path)) return Status::FileNotFound;
  if (Status status = kydbResolveCurrentXRefs(&drawing); failed(status)) return status;
  MsTransSession session(MsTransSession::Kind::Export);
  const Status status = exportToDgn(session, &drawing, path, options, KyString());
  if (failed(status)) return status;
  // A V7 export that fails keeps what it has written so far, and so the files that this attaches.
  if (isNew && getExportFormat() == DgnFormat::V8) MsTransSession::outermost()->addTemporaryFile(path);
  return Status::Ok;
}

// What an attachment of version 7 can hold, besides the extension.
KyString fitName(const KyString& name, const KyString& number) {
  constexpr std::size_t kLongest = 61;
  // Name and number share the 61 letters: a number of two letters leaves 59 for the name, so the
  // number is never cut off.
  return getExportFormat() == DgnFormat::V7 ? toCodePageLetters(name, kLongest - number.length()) : name;
}

// A design that is kept was not seen in the making: its levels are taken to bear the names that the layers would get
// now.
void guessLevelNames(const KyDbDatabase& drawing, MsSymbolNumbers& numbers) {
  // Holds copies of names and codes, because the loop at the end writes to the very map that they
  // come from. Keys are compared without regard to case.
  std::unordered_map<KyString, std::pair<KyString, std::uint32_t>, KyStringNoCaseHash, KyStringNoCaseEqual> levels;
  for (const auto& [level, code] : numbers.levelCodes) levels.try_emplace(level, level, code);
  // try_emplace keeps what is there, so a level's real name wins over an equal name that an import
  // would give to another level.
  for (const auto& [level, code] : numbers.levelCodes) {  // as imports name them
    levels.try_emplace(nameInDrawing(level), level, code);
  }
  // The pointer leads into levels, which must not change while the mapping is built.
  const auto find = [&levels](const KyString& layer) {
    const auto found = levels.find(layer);
    return found == levels.end() ? nullptr : &found->second.first;
  };
  const MsToldLossesScope told;  // when it was made
  const MsNameMap userMap = layerEntries(TransDirection::Export);
  MsNameRegistry names;
  std::vector<MsLevelOfLayer> guesses;
  (void)buildExportLayerMapping(drawing, userMap, names, guesses, {.find = find, .namesOfDefault = {}});
  for (const MsLevelOfLayer& guess : guesses) {
    // Three names are tried: the guessed level, then the user's target for the layer, or without
    // one the layer's own name. If the design has a level WALLS with code 5, a layer Walls whose
    // guess is walls gets the name WALLS and code 5.
    auto found = levels.find(guess.level);
    const KyString* target = userTarget(userMap, guess.layer);
    // In version 7 layers that hide can share a level with those that show.
    if (found == levels.end()) found = levels.find(target ? *target : guess.layer);
    if (found == levels.end()) continue;  // it stays on
    numbers.levelNames[guess.layer] = found->second.first;
    numbers.levelCodes[guess.layer] = found->second.second;
  }
}

Status exportDrawing(KyDbDatabase& drawing, const KyString& drawingPath, const MsDgnExportOptions& options,
                     MsTransNameMaps& maps) {
  const KyString name = splitPath(longPath(drawingPath)).name;
  // Gives the candidate for each number i, already short enough for the format.
  const auto nameOf = [&](int i) {
    const KyString number = furtherNumber(i);
    return getReferenceOutputFolder() + fitName(name, number) + number;
  };
  const MsReferenceWish wish{.source = sourceOfExport(drawing, *currentDgnDatabase()),
                             .existingFileOperation = static_cast<std::uint32_t>(options.conversionMode)};
  const auto [path, use] = chooseReferenceFile(wish, nameOf);
  // Compared without a number, so only a name that the format itself cannot hold is noted here,
  // not one that merely got a number.
  if (fitName(name, {}) != name) recordChangedName(MsLoss::ChangedName, name, splitPath(path).name);
  // Nothing is recorded for a file that is left out, so the caller's second lookup fails and
  // handled stays false.
  if (use == MsReferenceUse::LeaveOut) return Status::Ok;
  // Reserved before the design is written, as writing it can export further references that choose
  // files too.
  maps.reserveFile(path);
  if (use == MsReferenceUse::Keep) {
    // No export runs for a kept file, so the numbers of its levels are collected from it and then
    // matched to the layers.
    maps.collectDrawingSymbolNumbers(path, drawingPath);
    if (MsSymbolNumbers* numbers = maps.findDrawingSymbolNumbers(drawingPath)) guessLevelNames(drawing, *numbers);
    if (getExportFormat() == DgnFormat::V7) {
      const MsReferenceLossesScope losses(drawingPath);
      // The scale that a kept design was drawn at is likewise read from the file.
      maps.setPlacementMatrix(drawingPath, KyGeMatrix3d::scaling(openFiles()->readDrawingScale(path)));
      recordHiddenReferences(drawing, Overlays::Hidden);  // which was told when it was made, maybe long ago
    }
  } else if (Status status = writeDesign(drawing, path, options, drawingPath); failed(status)) {
    // LimitReached goes up without a report from here. Other failures name the file that could not
    // be written.
    if (status != Status::LimitReached) reportUnwritten(path, L"the design of this reference");
    // FileNotFound would sound as if the drawing were missing, while here it is the target that
    // cannot be written.
    return status == Status::FileNotFound ? Status::WriteFailed : status;
  }
  // Recorded for kept and written files alike, so further references to the same drawing find it
  // without another export.
  maps.recordExportedReferenceFile(drawingPath, path);
  // A value other than 0 also tells findExportedReference that the file belongs to a reference and
  // not to the drawing at hand.
  if (MsFileRecord* record = maps.getReferenceFileLevels(path)) record->drawingLunits = drawing.lunits();
  return Status::Ok;
}

// The attachment makes up for it, but whoever opens the design alone sees that size.
void recordOtherSize(const KyDbDatabase& drawing, const MsExportedReference& exported) {
  constexpr double kRounding = 1e-5;
  double unit = 0.0;
  const bool isKnown = succeeded(kydbGetUnitsConversion(drawing.insunits(), insunits::kMetres, unit));
  // A drawing in millimetres has 0.001, and against an exported unit of 1 m the ratio is far off,
  // so it is noted. The two kinds of foot differ by about 0.000002 and pass as equal. Drawings in
  // feet and inches are exported in inches whatever their insertion unit says, so they are not
  // compared.
  if (isKnown && !countsInInches(drawing.lunits()) && std::abs(unit / exported.units.unit - 1.0) > kRounding)
    recordLossOnce(MsLoss::OtherSize, splitPath(exported.path).name + L".dgn");
}

}  // namespace

// A block or layer that cannot be opened does not hide the reference, and neither does a layer
// that is merely off.
bool showsReference(const KyDbBlockReference& reference) {
  const KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Read);
  const KyDbOpened<KyDbLayerTableRecord> layer(reference.layer(), OpenMode::Read);
  return reference.visibility() == Visibility::Visible && !(block && block->isUnloaded()) &&
         !(layer && layer->isFrozen());
}

void recordHiddenReferences(const KyDbDatabase& drawing, Overlays overlays, const KyDbObjectIdArray& frozenLayers) {
  const auto record = [&](const KyDbBlockTableRecord& block) {
    const auto showsInModel = [&](KyDbObjectId id) {  // or in a block
      const KyDbOpened<KyDbBlockReference> reference(id, OpenMode::Read);
      // Layers that only the caller knows to be frozen hide a reference just like those frozen in
      // the drawing.
      if (!reference || !showsReference(*reference) || std::ranges::count(frozenLayers, reference->layer()) != 0)
        return false;
      const KyDbOpened<KyDbBlockTableRecord> owner(reference->ownerId(), OpenMode::Read);
      // References that lie directly on a paper layout do not count.
      return owner && (owner->objectId() == drawing.modelSpaceId() || !owner->isLayout());
    };
    // Overlays count only if the caller says that they are shown.
    const bool isExternal =
        block.isFromExternalReference() || (overlays == Overlays::Shown && block.isFromOverlayReference());
    // One reference that shows is enough to note the block.
    if (isExternal && std::ranges::any_of(drawing.referencesTo(block.objectId()), showsInModel))
      recordLossOnce(MsLoss::HiddenNestedReference, block.name());
    return Status::Ok;
  };
  (void)forEachRecord<KyDbBlockTable, KyDbBlockTableRecord>(drawing, record);  // only a note hangs on it
}

// False means that the drawing still has to be exported. True can also mean a design that cannot
// be read: it has been reported, keeps its path and goes with the values set at the start.
bool findExportedReference(const KyString& drawingPath, MsExportedReference& exported) {
  exported = {.drawingPath = drawingPath, .path = {}, .modelName = modelLayoutName(), .units = unitsOfMaster()};
  // Asked before the recorded names, since a design in the making may not be there to open yet.
  if (findRunningExport(drawingPath, exported)) return true;
  exported.path = lookupNameForReferenceFile(drawingPath);
  if (exported.path.isEmpty()) return false;
  MsDatabaseBase* file = nullptr;
  const MsFileRecord* record = getReferenceFileLevels(exported.path);
  if (!record || failed(openAttachedFile(exported.path, file)) || !file) {
    return reportUnreadableReference(exported.path), true;
  }
  const bool isReference = record->drawingLunits != 0;  // else it is the model space of the drawing at hand
  describe(*file, isReference ? record->drawingLunits : MsTransContext::root()->dwgDatabase()->lunits(), exported);
  return true;
}

Status exportXrefToReferenceFile(const KyDbBlockReference& reference, const MsDgnExportOptions& options, bool& handled,
                                 MsExportedReference& exported) {
  // Ok with handled still false means that the reference is left out. Each branch that gives the
  // caller something to attach sets it.
  handled = false;
  const KyDbOpened<KyDbBlockTableRecord> block(reference.block(), OpenMode::Read);
  if (!block) return block.status();
  MsTransNameMaps* maps = activeNameMaps();
  if (!maps || !currentDwgDatabase()) return Status::Busy;
  // A reference that is flattened to nothing, or whose matrix holds NaN, cannot be placed.
  const bool hasSize = std::isnormal(reference.blockTransform().determinant());
  if (options.translationOption != exportmode::kAttach || !hasSize) {
    return reportSkippedReference(block->path()), Status::Ok;
  }

  const KyString drawingPath = findDrawing(block->path());
  if (drawingPath.isEmpty()) {
    // The block may stand for a design that was missing at import and tell its name, model and
    // units. Otherwise the stored path is attached with the master's units.
    const auto [name, model, units] =
        findMissingDesign(*block).value_or(MsMissingDesign{block->path(), modelLayoutName(), unitsOfMaster()});
    const KyString path = expectedReferencePath(name, getDatabaseFileName(*currentDwgDatabase()));
    if (!fileExists(path)) reportMissingReference(path);  // a design may have come since
    exported = {.drawingPath = {}, .path = path, .modelName = model, .units = units};
    handled = true;
    return Status::Ok;
  }
  if (!findExportedReference(drawingPath, exported)) {
    KyDbDatabase drawing(KyDbDatabase::Contents::Empty);
    if (failed(drawing.readDwgFile(drawingPath))) {  // maybe still on its way here: it is attached itself
      reportUnreadableReference(drawingPath);
      // The drawing's path moves over to path and leaves drawingPath empty, so the drawing itself
      // is attached and no design is taken to have been made of it.
      exported.path = std::exchange(exported.drawingPath, {});
      handled = true;
      return Status::Ok;
    }
    // Set only while this drawing is exported, and cleared before the status is looked at, so a
    // failure does not leave it behind.
    setCurrentContextName(block->name());
    const Status status = exportDrawing(drawing, drawingPath, options, *maps);
    setCurrentContextName({});
    // Also the way out for a file that was left out: the status is Ok, but the lookup finds
    // nothing.
    if (failed(status) || !findExportedReference(drawingPath, exported)) return status;
  }
  handled = true;
  // Compares with the drawing that the host has loaded for the block. If there is none, no
  // difference in size is noted.
  if (const KyDbDatabase* shown = block->xrefDatabase()) recordOtherSize(*shown, exported);
  return Status::Ok;
}
