// Design files that exist in memory only, for tests of what works with any version of file.
//
//   FakeDesignFile file(L"C:\\plans\\site.dgn", DgnFormat::V8);
//   FakeModel& model = file.addModel(L"Ground floor");
//   model.settings.subNumerator = 1000;
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "core/design/database_base.h"
#include "core/design/open_files.h"

// Settings of a model as plain fields, which a test may change at any time; most getters just hand
// them out, while labels and the whole-number ratios are fixed.
struct FakeSettings : MsModelSettingsBase {
  KyString name = L"Model";
  MsModelBase* model = nullptr;
  bool threeD = false;
  bool sheet = false;
  std::uint32_t unitCode = unitsystem::kMetric;  // metres and millimetres, 1000 UORs each
  double masterNumerator = 1.0, masterDenominator = 1.0;
  double subNumerator = 1000.0, subDenominator = 1.0;
  double storageNumerator = 1.0, storageDenominator = 1.0;
  // Agrees with the ratios below: 1000 sub units per master unit times 1000 UORs per sub unit make
  // 1000000, with the metre as storage unit. A test that changes one of the fields has to adapt
  // the others itself.
  double uorPerStorage = 1000000.0;
  KyGePoint3d origin, low, high;

  KyString getName() const override { return name; }
  MsModelBase* getDgnModel() const override { return model; }
  bool is3D() const override { return threeD; }
  bool isSheet() const override { return sheet; }
  // Master, sub and storage unit share one code, so changing `unitCode` changes all three.
  std::uint32_t getMasterUnitCode() const override { return unitCode; }
  std::uint32_t getSubUnitCode() const override { return unitCode; }
  std::uint32_t getStorageUnitCode() const override { return unitCode; }
  KyString getMasterUnitLabel() const override { return L"m"; }
  KyString getSubUnitLabel() const override { return L"mm"; }
  double getMasterUnitNumerator() const override { return masterNumerator; }
  double getMasterUnitDenominator() const override { return masterDenominator; }
  double getSubUnitNumerator() const override { return subNumerator; }
  double getSubUnitDenominator() const override { return subDenominator; }
  double getStorageUnitNumerator() const override { return storageNumerator; }
  double getStorageUnitDenominator() const override { return storageDenominator; }
  // Goes through the shared helper instead of returning the field, so a test that sets an odd
  // value gets what the helper makes of it.
  double getUorPerStorage() const override { return usableUorPerStorage(uorPerStorage); }
  // Constant, like the UORs per sub unit: neither follows the numerators and denominators above.
  std::int32_t getSubUnitsPerMaster() const override { return 1000; }
  std::int32_t getUorsPerSubUnit() const override { return 1000; }
  KyGePoint3d getGlobalOrigin() const override { return origin; }
  void setGlobalOrigin(const KyGePoint3d& point) override { origin = point; }
  void getRange(KyGePoint3d& lowPoint, KyGePoint3d& highPoint) const override { lowPoint = low, highPoint = high; }
  void setRange(const KyGePoint3d& lowPoint, const KyGePoint3d& highPoint) override {
    low = lowPoint, high = highPoint;
  }
};

// A model that belongs to a `FakeDesignFile`. `file` points back to the owner and is set by
// `addModel`; a model made by hand has none.
struct FakeModel : MsModelBase {
  MsDatabaseBase* file = nullptr;
  FakeSettings settings;
  // When false, `getSettings` returns null, for code that has to cope with a model without
  // settings. Name and sheet flag still come from the field `settings`.
  bool hasSettings = true;
  std::uint32_t uses = 0;
  // -1 stands for no place in the tree; `reset` goes back to it for both indices.
  std::int32_t treeIndex = -1, selfTreeIndex = -1;

  MsDatabaseBase* getDatabase() const override { return file; }
  MsModelSettingsBase* getSettings() override { return hasSettings ? &settings : nullptr; }
  KyString getName() override { return settings.name; }
  bool isSheet() override { return settings.sheet; }
  std::int32_t getRefTreeIndex() const override { return treeIndex; }
  void setRefTreeIndex(std::int32_t index) override { treeIndex = index; }
  std::int32_t getSelfRefTreeIndex() const override { return selfTreeIndex; }
  void setSelfRefTreeIndex(std::int32_t index) override { selfTreeIndex = index; }
  void reset() override { treeIndex = selfTreeIndex = -1; }
};

// A level with fixed answers, filled by `FakeDesignFile::addLevel`. Code and id are separate
// numbers, and nothing here checks that they are unique.
struct FakeLevel : MsLevelbase {
  MsDatabaseBase* file = nullptr;
  KyString name;
  std::uint32_t code = 0, id = 0, lineStyle = 0;

  MsDatabaseBase* getDatabase() const override { return file; }
  const KyString& getLevelName() const override { return name; }
  std::uint32_t getLevelCode() const override { return code; }
  std::uint32_t getLevelId() const override { return id; }
  std::uint32_t getLineStyle() const override { return lineStyle; }
};

// A design file and, through private inheritance, its own collection of models: `getModels`
// returns the file itself. It keeps what the code under test stores, so that tests can look at it
// afterwards, and answers from fields that tests fill beforehand. Models and levels belong to the
// file and live as long as it does.
class FakeDesignFile : public MsDatabaseBase, MsModelsBase {
 public:
  // What a conversion changes and may have to undo. Reset, snapshot and restore treat the struct
  // as a whole, so a field added here is covered by all three, while a field added to the class
  // outside it is covered by none.
  struct TransState {
    std::uint64_t elementCount = 0;
    MsModelBase* activeModel = nullptr;
    std::vector<std::pair<MsPostedElement*, KyDbObjectId>> posted;
    KyDbObjectIdArray importedTexts;
  };

  explicit FakeDesignFile(KyString fileName = L"C:\\test\\model.dgn", DgnFormat format = DgnFormat::V8)
      : m_fileName(std::move(fileName)), m_format(format) {}

  // The model is allocated on its own, so the returned reference and the pointer in its settings
  // stay valid while the list grows. The new model doesn't become the active one.
  FakeModel& addModel(const KyString& name) {
    models.push_back(std::make_unique<FakeModel>());
    FakeModel& model = *models.back();
    model.file = this;
    model.settings.name = name;
    model.settings.model = &model;
    return model;
  }
  // Levels are found by the order of adding, not by code: the first one has index 0.
  void addLevel(const KyString& name, std::uint32_t code, std::uint32_t id = 0, std::uint32_t lineStyle = 0) {
    levels.push_back(std::make_unique<FakeLevel>());
    FakeLevel& level = *levels.back();
    level.file = this, level.name = name, level.code = code, level.id = id, level.lineStyle = lineStyle;
  }

  // Tests look into all of these.
  TransState state;
  std::vector<std::unique_ptr<FakeModel>> models;
  std::vector<std::unique_ptr<FakeLevel>> levels;
  // Starts at 0, so a test that calls `close` or `release` without an opening before it has to
  // raise the count itself.
  std::uint32_t uses = 0;
  int closeCount = 0;
  bool lostLastUse = false;  // a real file may be gone then
  MsDgnImportOptions settingsRecord;
  MsDgnExportOptions transOptions;
  std::uint16_t optionWord = 1;
  MsColorTable colors;
  NameMap importLevelNames, exportLevelNames, exportLineStyleNames;
  std::vector<MsLineStyleNumber> lineStyles;
  std::map<std::uint64_t, MsReferenceNames> references;
  std::vector<MsTagSetDefinition> tagSets;
  KyString refusedTagSet;

  DgnFormat getFormatVersion() const override { return m_format; }
  const KyString& getFileName() const override { return m_fileName; }
  std::uint32_t addRef() override { return ++uses; }
  std::uint32_t getRefCount() const override { return uses; }
  // Only counts. The file isn't destroyed at 0, and neither `closeCount` nor `lostLastUse` takes
  // note of it, unlike with `close`.
  std::uint32_t release() override { return --uses; }
  bool canRelease() const override { return true; }
  Status save() override { return Status::Ok; }
  // With two uses, the first call leaves 1 and the flag false, the second leaves 0 and sets it.
  // `|=` keeps the flag set whatever follows.
  void close() override { ++closeCount, lostLastUse |= --uses == 0; }
  MsModelsBase& getModels() override { return *this; }
  MsModelBase* getActiveModel() override { return state.activeModel; }
  void setActiveModel(MsModelBase* model) override { state.activeModel = model; }
  std::uint32_t getLevelCount() const override { return static_cast<std::uint32_t>(levels.size()); }
  // An index past the end throws, whereas `getAt` for models returns null.
  MsLevelbase* getLevel(std::uint32_t index) const override { return levels.at(index).get(); }
  MsColorTableBase* getColorTable() override { return &colors; }
  bool getHeaderOption() const override { return true; }

  // Clears the active model too, as it is part of the state.
  void resetTransState() override { state = {}; }
  std::unique_ptr<MsTransStateSnapshot> snapshotTransState() override {
    auto snapshot = std::make_unique<Snapshot>();
    // A full copy, so later changes to the state don't reach the snapshot. The posted elements
    // themselves aren't copied, only the pointers to them.
    snapshot->state = state;
    return snapshot;
  }
  void restoreTransState(std::unique_ptr<MsTransStateSnapshot> snapshot) override {
    // The cast isn't checked: the snapshot must come from `snapshotTransState` of this class and
    // must not be null. Its state is moved out, and the snapshot is gone after the call.
    state = std::move(static_cast<Snapshot&>(*snapshot).state);
  }

  const MsDgnImportOptions& getSettingsRecord() const override { return settingsRecord; }
  void setSettingsRecord(const MsDgnImportOptions& options) override { settingsRecord = options; }
  const MsDgnExportOptions& getTransOptions() const override { return transOptions; }
  void setTransOptions(const MsDgnExportOptions& options) override { transOptions = options; }
  // Accepts any name without keeping it; `getSourceDrawing` stays empty.
  Status setSourceDrawing(const KyString&) override { return Status::Ok; }
  KyString getSourceDrawing() override { return {}; }
  std::uint16_t getOptionWord() const override { return optionWord; }
  void setOptionWord(std::uint16_t word) override { optionWord = word; }

  Status collectDwgSymbolNames(KyDbDatabase&) override { return Status::Ok; }
  // Independent of the list `posted`: `recordPostedObject` doesn't raise this count, only
  // `setPostedCount` changes it.
  std::uint64_t getPostedCount() const override { return state.elementCount; }
  void setPostedCount(std::uint64_t count) override { state.elementCount = count; }
  void recordPostedObject(MsPostedElement& element, KyDbObjectId id, PostForm) override {
    // Keeps the bare address of the element. A test that follows it later has to keep the element
    // alive; the id stays usable without it.
    state.posted.emplace_back(&element, id);
  }
  void addImportedText(KyDbObjectId id) override { state.importedTexts.append(id); }
  const KyDbObjectIdArray& getImportedTexts() const override { return state.importedTexts; }
  void setLineStyleForLinetype(KyDbObjectId linetype, std::uint32_t lineStyle) override {
    // A second call for the same linetype replaces the first number.
    m_lineStyles[linetype] = lineStyle;
  }
  // Ignored, so only the direction from linetype to line style can be looked up afterwards.
  void setLinetypeForLineStyle(std::uint32_t, KyDbObjectId) override {}
  std::optional<std::uint32_t> getLineStyleForLinetype(KyDbObjectId linetype) const override {
    auto found = m_lineStyles.find(linetype);
    // No value means that none was set, which differs from a line style set to 0.
    return found == m_lineStyles.end() ? std::nullopt : std::optional(found->second);
  }

  // Set by tests that need them.
  KyDbObjectId layerZero, byLayer, byBlock, continuous;
  std::map<KyDbObjectId, std::uint8_t> layerColors, layerWeights;
  std::map<KyDbObjectId, KyDbObjectId> layerLinetypes;
  KyDbObjectId getLayerZeroId() override { return layerZero; }
  KyDbObjectId getByLayerLinetypeId() override { return byLayer; }
  KyDbObjectId getByBlockLinetypeId() override { return byBlock; }
  KyDbObjectId getContinuousLinetypeId() override { return continuous; }
  // Colour and weight are 0 for a layer that the test didn't enter, so a missing entry can't be
  // told from a 0. The linetype below tells them apart.
  std::uint8_t getLayerColor(KyDbObjectId layer) const override { return valueOr(layerColors, layer); }
  std::uint8_t getLayerWeight(KyDbObjectId layer) const override { return valueOr(layerWeights, layer); }
  std::optional<KyDbObjectId> getLayerLinetype(KyDbObjectId layer) const override {
    auto found = layerLinetypes.find(layer);
    return found == layerLinetypes.end() ? std::nullopt : std::optional(found->second);
  }

  // Returns a copy; changes to it don't reach the fields of the file.
  NameMap getLevelNameMap(TransDirection direction) const override {
    return direction == TransDirection::Import ? importLevelNames : exportLevelNames;
  }
  NameMap getNameMapCopy(TransDirection direction) const override {
    // There are names for the export only; an import gets an empty map.
    return direction == TransDirection::Import ? NameMap() : exportLineStyleNames;
  }
  std::vector<MsLineStyleNumber> getLineStyleNumbers() const override { return lineStyles; }
  std::optional<MsReferenceNames> findReference(std::uint64_t id) const override {
    auto found = references.find(id);
    return found == references.end() ? std::nullopt : std::optional(found->second);
  }
  Status addTagSetDefinition(const MsTagSetDefinition& definition, std::uint64_t& id) override {
    // The id is written before the refusal. The first set gets 100, the next 101; a refused one
    // isn't stored, so the set after it gets the same number again.
    id = 100 + tagSets.size();
    if (definition.name == refusedTagSet) return Status::LinkageRefused;
    tagSets.push_back(definition);
    return Status::Ok;
  }

 private:
  struct Snapshot : MsTransStateSnapshot {
    TransState state;
  };
  static std::uint8_t valueOr(const std::map<KyDbObjectId, std::uint8_t>& values, KyDbObjectId id) {
    auto found = values.find(id);
    return found == values.end() ? 0 : found->second;
  }
  // The kind of models asked for makes no difference: count and access both cover the whole list,
  // so their indices agree.
  std::uint32_t getCount(HiddenModels) const override { return static_cast<std::uint32_t>(models.size()); }
  MsModelBase* getAt(HiddenModels, std::uint32_t index) const override {
    return index < models.size() ? models[index].get() : nullptr;
  }

  MsConversionData& allConversionData() override { return m_conversionData; }

  KyString m_fileName;
  DgnFormat m_format;
  MsConversionData m_conversionData;
  std::map<KyDbObjectId, std::uint32_t> m_lineStyles;
};

// Takes the place of the module's open-file list for as long as it lives. Opens what was added.
class FakeOpenFiles : public MsOpenFilesBase {
 public:
  // Remembers the list in place before taking over. Several of these may be nested if they are
  // destroyed in reverse order, as locals are; otherwise a list that is gone would be put back.
  FakeOpenFiles() : m_previous(moduleState().openFiles) { moduleState().openFiles = this; }
  ~FakeOpenFiles() override { moduleState().openFiles = m_previous; }

  // Not owned. Each file has to outlive its use through this list.
  std::vector<FakeDesignFile*> files;
  int openCount = 0;

  std::uint32_t getCount() const override { return static_cast<std::uint32_t>(files.size()); }
  MsDatabaseBase* getAt(std::uint32_t index) const override { return files.at(index); }
  Status openForReading(const KyString& path, MsDatabaseBase*& opened) override {
    // Paths are compared without regard to case, and of two files with the same name the one added
    // first is opened. Opening adds a use, which the caller gives back. For an unknown path
    // `opened` is left as it was and nothing is counted.
    for (FakeDesignFile* file : files) {
      if (!file->getFileName().equalsNoCase(path)) continue;
      opened = file;
      file->addRef();
      ++openCount;
      return Status::Ok;
    }
    return Status::InvalidInput;
  }
  Status createDatabase(const KyString&, const KyString&, bool, MsDatabaseBase*&) override {
    // New files can't be made here. The two ways of creating one fail with different codes, so a
    // test can tell from the status which of them was tried.
    return Status::NotAvailable;
  }
  Status createV7Database(KyDbDatabase*, KyDbObjectId, const KyString&, const KyString&, bool,
                          MsDatabaseBase*&) override {
    return Status::FileNotFound;
  }
  // Takes back the use that `openForReading` added; the file stays in the list and can be opened
  // again.
  void releaseDatabase(MsDatabaseBase* file) override { file->release(); }
  // A value that holds an empty name, not the absence of a value, for any path, even one that
  // isn't in the list.
  std::optional<KyString> readSourceDrawing(const KyString&) override { return KyString(); }
  double readDrawingScale(const KyString&) override { return 1.0; }

 private:
  // Put back by the destructor; it must still exist by then.
  MsOpenFilesBase* m_previous;
};
