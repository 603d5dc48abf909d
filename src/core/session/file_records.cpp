// The records of design files and exported drawings: levels, units, line styles by name and number.
#include "core/design/database_base.h"
#include "core/design/open_files.h"
#include "core/session/name_maps.h"
#include "core/session/options.h"
#include "core/session/reference_files.h"
#include "core/session/session.h"
#include "core/session/trans_context.h"
#include "core/values/names.h"
#include "platform/host/database/db_database.h"
#include "platform/host/entities/db_block_reference.h"

namespace {

template <class Record>
Record* findRecord(const FileMap<std::unique_ptr<Record>>& records, const KyString& path) {
  const std::unique_ptr<Record>* found = records.find(path);
  return found ? found->get() : nullptr;
}

// The reference is to the record itself, not to the map's slot, so it stays good when further
// paths are added.
template <class Record>
Record& findOrAddRecord(FileMap<std::unique_ptr<Record>>& records, const KyString& path) {
  std::unique_ptr<Record>& record = records[path];
  if (!record) record = std::make_unique<Record>();
  return *record;
}

// Stays open until the conversion ends: what is asked once is often asked again.
MsDatabaseBase* openForConversion(const KyString& dgnPath) {
  MsDatabaseBase* file = nullptr;
  // Success adds a use to the file. Registering the file, instead of closing it here, is what
  // keeps it open, so callers don't give that use back.
  if (!openFiles() || failed(openFiles()->openForReading(dgnPath, file))) return nullptr;
  registerOpenedDgnFile(file);
  return file;
}

using LevelsByName = std::unordered_map<KyString, const MsLevelbase*, KyStringNoCaseHash, KyStringNoCaseEqual>;

// Ignores case, and of several levels with the same name the first stands. The map only points to
// the file's levels and must not outlive them.
LevelsByName levelsByName(const MsDatabaseBase& file) {
  LevelsByName levels;
  for (std::uint32_t i = 0; i < file.getLevelCount(); ++i)
    if (const MsLevelbase* level = file.getLevel(i)) levels.try_emplace(level->getLevelName(), level);
  return levels;
}

MsUnitsInfo describeUnits(MsModelBase& model, const MsModelSettingsBase& settings, bool headerOption) {
  return {.uorPerStorage = settings.getUorPerStorage(),
          .storageUnitRatio = settings.getStorageUnitRatio(),
          .subUnitRatio = settings.getSubUnitRatio(),
          .masterUnitRatio = settings.getMasterUnitRatio(),
          .masterUnitCode = settings.getMasterUnitCode(),
          .globalOrigin = settings.getGlobalOrigin(),
          .isSheet = model.isSheet(),
          .headerOption = headerOption,
          .is3d = settings.is3D(),
          .modelName = settings.getName()};
}

}  // namespace

void MsTransNameMaps::fillUnitsRecords(MsDatabaseBase& file, MsFileRecord& record) {
  // Filled once only: a second filling would double the entries. The drawing and mirror paths
  // aren't set here, so starting over would lose them.
  if (!record.units.empty()) return;
  MsModelsBase& models = file.getModels();
  for (std::uint32_t i = 0; i < models.getCount(HiddenModels::Included); ++i) {
    MsModelBase* model = models.getAt(HiddenModels::Included, i);
    const MsModelSettingsBase* settings = model ? model->getSettings() : nullptr;
    if (settings) record.units.push_back(describeUnits(*model, *settings, file.getHeaderOption()));
  }
}

MsFileRecord* MsTransNameMaps::getReferenceFileLevels(const KyString& dgnPath) {
  // The design is opened only when it has no record yet. If opening fails no record is made, so a
  // later call tries again.
  if (MsFileRecord* record = findRecord(m_fileRecords, dgnPath)) return record;
  MsDatabaseBase* file = openForConversion(dgnPath);
  if (!file) return nullptr;
  MsFileRecord& record = findOrAddRecord(m_fileRecords, dgnPath);
  fillUnitsRecords(*file, record);
  return &record;
}

void MsTransNameMaps::forgetDrawingsIn(const KyString& folder) {
  for (const KyString& drawing : m_referenceDrawings) {
    // Records are kept by design path, so each drawing is first traced back to its source. Only
    // the paths are cleared; the units of the model stay usable.
    MsFileRecord* record = findRecord(m_fileRecords, lookupDrawingSourcePath(drawing));
    if (!record) continue;
    for (MsUnitsInfo& model : record->units) {
      for (KyString* path : {&model.drawingPath, &model.mirrorPath})
        if (path->startsWith(folder)) path->clear();
    }
  }
}

MsFileRecord* MsTransNameMaps::getAttachedFileLevels(std::uint64_t referenceId, MsDatabaseBase& file) {
  std::optional<MsReferenceNames> reference = file.findReference(referenceId);
  if (!reference) return nullptr;
  KyString path = findReferenceFile(file.getFileName(), reference->fullFileSpec, reference->attachName);
  // The search for the file goes first; the design's own path steps in only when nothing was found
  // and the reference is marked as pointing into the same file.
  if (path.isEmpty() && reference->isSameDgnFile) path = file.getFileName();
  return path.isEmpty() ? nullptr : getReferenceFileLevels(path);
}

bool MsTransNameMaps::findReferenceUnits(std::uint64_t referenceId, MsDatabaseBase& file, MsUnitsInfo& units) {
  const MsFileRecord* record = getAttachedFileLevels(referenceId, file);
  if (!record) return false;
  // The reference is there: without it the call above would have returned null.
  KyString modelName = file.findReference(referenceId)->modelName;
  for (const MsUnitsInfo& info : record->units) {
    // A reference without a model name takes the first model recorded. When no model matches, the
    // caller's units are left untouched.
    if (!modelName.isEmpty() && !info.modelName.equalsNoCase(modelName)) continue;
    units = info;
    return true;
  }
  return false;
}

// Names already recorded for other codes stay, and those for the same code are replaced. The
// design file itself isn't opened.
void MsTransNameMaps::mergeReferenceFileLevelNames(const KyString& dgnPath,
                                                   const std::unordered_map<std::uint32_t, KyString>& levelNames) {
  MsFileRecord& record = findOrAddRecord(m_fileRecords, dgnPath);
  for (const auto& [code, name] : levelNames) record.levelNames[code] = name;
}

void MsTransNameMaps::recordCurrentFileSymbols() {
  MsDatabaseBase* file = currentDgnDatabase();
  KyDbDatabase* drawing = currentDwgDatabase();
  if (!file || !drawing) return;
  // On import the design is the source and gives the record its key; on export it is the result,
  // and the drawing's file name is the key.
  if (getDirectionFlag() == TransDirection::Import) {
    recordImportedFile(*file);
  } else {
    recordExportedDrawing(*file, getDatabaseFileName(*drawing));
  }
}

void MsTransNameMaps::recordImportedFile(MsDatabaseBase& file) {
  MsFileRecord& record = findOrAddRecord(m_fileRecords, file.getFileName());
  // The record takes a clone of its own, and only the first time; later calls keep the table it
  // has.
  if (const MsColorTableBase* colors = record.colorTable ? nullptr : file.getColorTable())
    record.colorTable = colors->clone();
  fillUnitsRecords(file, record);
  // A V7 file ends with its colours and units recorded, but no level names.
  if (file.isV7()) return;

  record.levelNameMap = file.getLevelNameMap(TransDirection::Import);
  LevelsByName levels = levelsByName(file);
  // With "Walls" mapped to "A-WALL" and a level "WALLS" of code 5 in the file, levelNames[5]
  // becomes "A-WALL". A mapped name without a level in the file is passed over.
  for (const auto& [levelName, layerName] : record.levelNameMap) {
    auto level = levels.find(levelName);
    if (level == levels.end()) continue;
    record.levelNames[level->second->getLevelCode()] = layerName;
    record.levelLineStyles[level->second->getLevelCode()] = level->second->getLineStyle();
    record.levelIds[level->second->getLevelName()] = level->second->getLevelId();
  }
}

void MsTransNameMaps::recordExportedDrawing(MsDatabaseBase& file, const KyString& drawing) {
  // Emptied in place, not removed, so pointers handed out earlier stay valid. This comes before
  // the V7 test so that old numbers don't survive there either.
  if (MsSymbolNumbers* known = findDrawingSymbolNumbers(drawing)) *known = {};
  if (file.isV7()) return;  // its layers are recorded by the layer export

  MsSymbolNumbers& record = findOrAddRecord(m_symbolNumbers, drawing);
  record.levelNames = file.getLevelNameMap(TransDirection::Export);
  LevelsByName levels = levelsByName(file);
  // The map runs from layer to level here, so codes are found by layer name: "A-WALL" mapped to a
  // level of code 5 gives levelCodes["A-WALL"] = 5.
  for (const auto& [layerName, levelName] : record.levelNames)
    if (auto level = levels.find(levelName); level != levels.end())
      record.levelCodes[layerName] = level->second->getLevelCode();
  std::unordered_map<KyString, std::uint32_t> numbers;
  for (const MsLineStyleNumber& style : file.getLineStyleNumbers()) numbers.try_emplace(style.name, style.number);
  // Joins two lists by the line style's name: linetype "DASHED" mapped to "Dash", which has number
  // 3, gives lineStyles["DASHED"] = 3. Styles without a number are left out.
  for (const auto& [linetype, lineStyle] : file.getNameMapCopy(TransDirection::Export))
    if (auto number = numbers.find(lineStyle); number != numbers.end()) record.lineStyles[linetype] = number->second;
}

void MsTransNameMaps::collectDrawingSymbolNumbers(const KyString& dgnPath, const KyString& drawing) {
  // A record that exists stands, even an empty one, so what an export has noted isn't mixed with
  // names read from the file.
  if (findDrawingSymbolNumbers(drawing)) return;
  MsDatabaseBase* file = openForConversion(dgnPath);
  if (!file) return;
  MsSymbolNumbers& record = findOrAddRecord(m_symbolNumbers, drawing);
  // No name map is applied here: level names themselves serve as layer names. The further layers
  // come after them and win where a name occurs twice.
  for (std::uint32_t i = 0; i < file->getLevelCount(); ++i)
    if (const MsLevelbase* level = file->getLevel(i)) record.levelCodes[level->getLevelName()] = level->getLevelCode();
  for (const auto& [layer, level] : file->getFurtherLayers()) record.levelCodes[layer] = level;
  for (const MsLineStyleNumber& style : file->getLineStyleNumbers()) record.lineStyles[style.name] = style.number;
}

void MsTransNameMaps::mergeDrawingSymbolNumbers(const KyString& drawing,
                                                const std::unordered_map<KyString, std::uint32_t>& levelCodes) {
  MsSymbolNumbers& record = findOrAddRecord(m_symbolNumbers, drawing);
  for (const auto& [name, code] : levelCodes) record.levelCodes[name] = code;
}

MsSymbolNumbers* MsTransNameMaps::findDrawingSymbolNumbers(const KyString& drawing) {
  return findRecord(m_symbolNumbers, drawing);
}

MsSymbolNumbers* MsTransNameMaps::findSymbolNumbersForXref(KyDbObjectId blockReference) {
  KyDbOpened<KyDbBlockReference> reference(blockReference, OpenMode::Read);
  if (!reference) return nullptr;
  KyDbOpened<KyDbBlockTableRecord> block(reference->block(), OpenMode::Read);
  KyString path;
  if (!block || failed(block->pathName(path))) return nullptr;
  // The path stored in the block may be relative, so it is resolved with the drawing that holds
  // the block as its master. The result must match the name under which that drawing's numbers
  // were recorded, or null comes back.
  KyString master = block->database() ? getDatabaseFileName(*block->database()) : KyString();
  return findDrawingSymbolNumbers(resolveReferenceFilePath(KyString(), path, master, HostSearch::Yes));
}
