/*
 * Decides how a reference attached to a design file reaches the drawing, finds and opens its file,
 * and reports what could not be brought over. chooseReferenceRoad picks the road from the options
 * and the current context. findAttachedFile searches, and turns down a hit that is really the
 * master file. nameReferencesByTheWay makes the paths of finished reference blocks relative. The
 * report functions tell each loss once.
 */
#include "common/references/attached_files.h"

#include "common/references/reference_modes.h"
#include "common/references/sources.h"
#include "core/design/database_base.h"
#include "core/design/open_files.h"
#include "core/session/losses.h"
#include "core/session/options.h"
#include "core/session/reference_files.h"
#include "core/session/session.h"
#include "core/session/support_files.h"
#include "core/session/trans_context.h"
#include "platform/host/database/db_tables.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

ReferenceRoad chooseReferenceRoad(const MsDgnImportOptions& options, bool isDesign, bool isOtherFile) {
  // Underlays are made only in the outermost drawing. In that mode a reference met further down,
  // one in the master's own file or one that is no design becomes a drawing.
  const bool isOutermost = MsTransContext::current() == MsTransContext::root();
  switch (referencemode::of(options)) {
    case referencemode::kOwnFileOnly:
      return isOtherFile ? ReferenceRoad::LeftOut : ReferenceRoad::Drawing;
    case referencemode::kUnderlays:
      return isOutermost && isDesign && isOtherFile ? ReferenceRoad::Underlay : ReferenceRoad::Drawing;
    case referencemode::kDrawings:
    case referencemode::kDrawingsWithoutSheets:
      return ReferenceRoad::Drawing;
    default:
      return ReferenceRoad::LeftOut;
  }
}

Status openAttachedFile(const KyString& path, MsDatabaseBase*& file) {
  file = nullptr;
  if (!openFiles() || !fileExists(path)) return Status::Ok;
  const Status status = openFiles()->openForReading(path, file);
  if (failed(status)) file = nullptr;
  registerOpenedDgnFile(file);
  // Only a reached limit is passed on. A file that is missing or cannot be opened gives Ok with a
  // null pointer, so callers must test the pointer as well as the status.
  return status == Status::LimitReached ? status : Status::Ok;
}

MsUnitsInfo* findReferenceModelRecord(MsModelBase& model) {
  MsDatabaseBase& file = *model.getDatabase();
  MsFileRecord* record = getReferenceFileLevels(file.getFileName());
  const MsModelSettingsBase* settings = model.getSettings();
  if (!record || !settings) return nullptr;
  // The records must be filled before the search. The result points into the record's own list and
  // is good only while that list stays unchanged.
  MsTransNameMaps::fillUnitsRecords(file, *record);
  const auto found = std::ranges::find(record->units, settings->getName(), &MsUnitsInfo::modelName);
  return found == record->units.end() ? nullptr : &*found;
}

KyString makeDefinitionBaseName(const KyString& path) {
  const KyString name = splitPath(path).name;
  // Drops a prefix that ends in a colon: in "lib:plan" the last colon is at 3, and the rest from 4
  // on is "plan".
  return name.mid(name.findLast(L":") + 1);
}

KyString expectedReferencePath(const KyString& name, const KyString& masterPath) {
  if (!isRelativePath(name)) return name;
  const PathParts parts = splitPath(name);
  return resolveRelativePath(parts.folder + makeDefinitionBaseName(name) + parts.extension, masterPath);
}

// The extension is asked for with its dot, as splitPath leaves it there.
bool hasExtension(const KyString& path, const wchar_t* extension) {
  return splitPath(path).extension.equalsNoCase(extension);
}

bool isNamedAlike(const KyString& path, const KyString& other) {
  return splitPath(path).name.equalsNoCase(splitPath(other).name);
}

void nameReferencesByTheWay(KyDbDatabase& drawing, const KyString& drawingPath, const MsDgnImportOptions& options,
                            const MsReferenceBlocks& usersReferences) {
  KyDbDatabase* root = MsTransContext::root()->dwgDatabase();
  const KyString target = getDatabaseFileName(*root), &folder = options.drawingFolder;
  // Relative paths hold only if the drawing stays where its name says. So nothing is changed while
  // it has no file name, or when the folder in the options is another one.
  if (target.isEmpty() || !(folder.isEmpty() || isSameFile(folder, splitPath(target).folderPath()))) return;
  if (&drawing == root && options.drawingUse == MsDgnImportOptions::kIntoUsedDrawing) return;  // saved who knows where
  for (KyDbObjectId id : findReferenceBlocks(drawing)) {
    if (usersReferences.contains(id)) continue;
    const KyDbOpened<KyDbBlockTableRecord> block(id, OpenMode::Write);
    if (block) (void)block->setPathName(makeRelativePath(block->path(), drawingPath));  // the full path serves too
  }
}

bool isCopyOf(const KyString& path, const KyString& other) {
  if (isSameFile(path, other)) return true;
  // The sizes are compared first, which spares reading two whole files that cannot be equal. A
  // file that is missing or unreadable is no copy.
  FileIdentity first, second;
  if (!fileIdentity(path, first) || !fileIdentity(other, second) || first.size != second.size) return false;
  Bytes bytes, others;
  return readWholeFile(path, bytes) && readWholeFile(other, others) && bytes == others;
}

void reportOtherFile(const KyString& wanted, const KyString& found, const KyString& masterPath) {
  const KyString folder = splitPath(found).folderPath(), wantedFolder = splitPath(wanted).folderPath();
  if (found.isEmpty() || !isSameFile(folder, splitPath(masterPath).folderPath()) || isCopyOf(found, wanted)) return;
  // folderPath ends in a separator, which must go before the last folder can be read as a name.
  const auto nameOf = [](const KyString& folder) { return splitPath(folder.left(folder.length() - 1)).name; };
  // A project that was moved as a whole is not reported: D:\old\job\a.dgn is gone, and
  // E:\new\job\a.dgn was found in a folder that is also called "job".
  const bool hasMoved = !fileExists(wanted) && nameOf(folder).equalsNoCase(nameOf(wantedFolder));
  if (!hasMoved) recordLossOnce(MsLoss::OtherReferenceFile, wanted);
}

bool isMistakenForMaster(const KyString& found, const KyString& name, const KyString& masterPath) {
  const bool isFull = name.contains(L":") || name.startsWith(L"/") || name.startsWith(L"\\");
  // Full names are not judged, and neither is a file found just where the name points, so a master
  // that refers to itself keeps its reference.
  if (isFull || name.isEmpty() || isSameFile(expectedReferencePath(name, masterPath), found)) return false;
  const PathParts master = splitPath(masterPath);
  // For the master C:\jobs\plan.dgn and the name "sub\plan.dgn", a search that ends at
  // C:\jobs\plan.dgn has found the master instead. The same goes for plan.dwg beside it, if one of
  // the two was made of the other.
  return isSameFile(found, masterPath) || (isSameFile(found, master.folderPath() + master.name + L".dwg") &&
                                           (isMadeOf(found, masterPath) || isMadeOf(masterPath, found)));
}

KyString findAttachedFile(const KyString& masterPath, const KyString& fullFileSpec, const KyString& attachName) {
  const KyString found = findReferenceFile(masterPath, fullFileSpec, attachName);
  const auto liesElsewhere = [&](const KyString& name) { return isMistakenForMaster(found, name, masterPath); };
  // One misleading name of the two is enough. The empty result then reads as a file that was not
  // found.
  return liesElsewhere(fullFileSpec) || liesElsewhere(attachName) ? KyString() : found;
}

void reportMissingReference(const KyString& path) { recordLossOnce(MsLoss::MissingReference, path); }

void reportUnreadableReference(const KyString& path) { recordLossOnce(MsLoss::UnreadableReference, path); }

void reportMissingModel(const KyString& path, const KyString& modelName) {
  // Model and path are joined, so that two models missing from one file are told apart.
  recordLossOnce(MsLoss::MissingModel, modelName + path, toldName(modelName) + L" in " + toldName(path));
}

void reportSkippedReference(const KyString& path, const KyString& modelName) {
  const KyString model = modelName.isEmpty() ? KyString() : toldName(modelName) + L" in ";
  recordLossOnce(MsLoss::SkippedReference, modelName + path, model + toldName(path));
}
